// The statistics of a numeric field whose values are too many to count one by one: extremes, mean and
// variance, and a histogram.
//
// The histogram has n regular buckets, each from its lower limit up to but not including its upper one, and
// two open ones: 0 for the values below the lowest limit, n + 1 for those from the highest limit on.
//
// When the limits are given in the values themselves, buckets are counted in the first pass over the data.
// Limits that depend on the data (on the standard deviation, on the range) are known after it, and need a
// second pass:
//
//   update(...) for each record, complete()
//   if (!isComplete()) update2(...) for each record again, complete2()
#pragma once

#include <span>
#include <vector>

#include "QRVString.h"
#include "export.h"

// The unit of limits. Equal buckets with nice limits get a width of 1, 2, 2.5 or 5 times a power of ten.
enum QRV_WidthUnit : int {
  QRV_ABSOLUTE,   // the values themselves
  QRV_STAND_DEV,  // standard deviations around the mean
  QRV_RANGE,      // parts of the range of the values, around the mean
  QRV_NICE_ABSOLUTE,
  QRV_NICE_STAND_DEV,
  QRV_NICE_RANGE,
};

// Where the regular buckets lie: equal ones between the two limits, or each with limits of its own.
struct QRVBucketLayout {
  QRV_WidthUnit unit = QRV_ABSOLUTE;  // of all limits
  long nbBuckets = 10;
  // Unless the lowest is below the highest, the extremes of the data are taken.
  double lowestLimit = 0, highestLimit = 0;
  // Ascending, one more than buckets. When there are any, only they and their unit count.
  std::vector<double> limits = {};
};

class QRV_EXPORT QRVContinuousStatistics {
public:
  explicit QRVContinuousStatistics(const QRVBucketLayout &layout = {});

  // ---- Counting -------------------------------------------------------------------------------------------
  void update(double value, bool valid, long count = 1);
  void complete();
  void update2(double value, bool valid, long count = 1);
  void complete2();

  // Starts the first pass with values that were counted one by one. A histogram that depends on the data is
  // laid out by them, and stays if nearly all other values fit in.
  void startWith(std::span<const double> values, std::span<const long> frequencies);
  bool isSecondPassNeeded() const;  // as far as the first pass has seen the data

  // ---- Results --------------------------------------------------------------------------------------------
  long getTotalFrequency() const { return ivTotals.records; }
  long getNbValidValues() const { return ivTotals.validValues; }
  double getMinimum() const { return ivTotals.minimum; }
  double getMaximum() const { return ivTotals.maximum; }
  double getValuesSum() const { return ivTotals.valuesSum + ivTotals.validValues * ivOrigin; }
  double getSquaresSum() const {
    return ivTotals.squaresSum + ivOrigin * (2 * ivTotals.valuesSum + ivTotals.validValues * ivOrigin);
  }
  double getMean() const;
  double getVariance() const;  // of a sample

  // ---- The histogram --------------------------------------------------------------------------------------
  bool isComplete() const { return ivIsComplete; }
  bool isCountedInFirstPass() const;
  // What other statistics need for the same buckets.
  QRVBucketLayout getLayout() const;
  long getNbBuckets() const { return ivLimits.empty() ? ivLayout.nbBuckets : std::ssize(ivLimits) - 1; }

  // Both are 0 as long as the limits depend on data that is not known yet.
  double getLowestLimit() const { return ivLimits.empty() ? 0 : ivLimits.front(); }
  double getHighestLimit() const { return ivLimits.empty() ? 0 : ivLimits.back(); }

  struct Bucket {
    double lowerLimit, upperLimit;  // of the open ones: the extremes of the data
    long frequency;
    double valuesSum, squaresSum;
  };
  Bucket getBucket(long number) const;  // 0 to getNbBuckets() + 1
  long getHistoBucket(double value) const;

  // The same for hot loops; empty until the limits are known. Bucket n lies between the limits n - 1 and n;
  // the other lists go by bucket number.
  std::span<const double> getLimits() const { return ivLimits; }
  std::span<const long> getFrequencies() const { return ivFrequencies; }
  std::span<const double> getValuesSums() const { return ivValuesSums; }
  std::span<const double> getSquaresSums() const { return ivSquaresSums; }

  // ---- Stored statistics ----------------------------------------------------------------------------------
  struct Totals {
    long records = 0, validValues = 0;
    double minimum = 0, maximum = 0;  // of the valid values, 0 without any
    double valuesSum = 0, squaresSum = 0;
  };
  // Takes these numbers in place of everything that was counted, and completes them. The three lists go by
  // bucket number; each may be shorter or empty. Returns -2 for frequencies that cannot be right; the totals
  // stay then.
  short set(const Totals &totals, std::span<const long> frequencies, std::span<const double> valuesSums,
            std::span<const double> squaresSums);
  // Takes the number of records and the three lists as they are, without a check; all else stays.
  void setBuckets(long records, std::span<const long> frequencies, std::span<const double> valuesSums,
                  std::span<const double> squaresSums);
  void resetAll();  // forgets all that was counted; the buckets stay where they are

private:
  void setLimits(std::vector<double> limits, double width);
  void setEqualLimits(double lowest, double highest, long nbBuckets);
  void makeAbsoluteLimits();
  void countInBucket(double value, long count);

  QRVBucketLayout ivLayout;  // as it was asked for
  // Its sums are those of the distances from the first value: huge numbers that are close together, such as
  // times in milliseconds, would lose their variance otherwise.
  Totals ivTotals;
  double ivOrigin = 0;
  bool ivIsComplete = false;
  bool ivIsProvisional = false;  // the limits come from the first part of the data

  std::vector<double> ivLimits;  // of the regular buckets; empty until they are known
  double ivWidth = 0;            // of equal buckets; 0: each has its own
  // By bucket number.
  std::vector<long> ivFrequencies;
  std::vector<double> ivValuesSums, ivSquaresSums;
};
