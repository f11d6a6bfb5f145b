// The statistics of a numeric field whose values are too many to count one by one: extremes, mean and
// variance, and a histogram, whose buckets are numbered as QRVHistogram tells.
//
// When the limits are given in the values themselves, buckets are counted in the first pass over the data.
// Limits that depend on the data (on the standard deviation, on the range) are known after it, and need a
// second pass:
//
//   update(...) for each record, complete()
//   if (!isComplete()) update2(...) for each record again, complete2()
#pragma once

#include <iosfwd>
#include <optional>

#include "QRVBucketLayout.h"
#include "QRVString.h"

class QRV_EXPORT QRVContinuousStatistics {
public:
  explicit QRVContinuousStatistics(const QRVBucketLayout &layout = {});

  // ---- Counting -------------------------------------------------------------------------------------------
  // A count below 1 is none.
  void update(double value, bool valid, long count = 1);
  void complete();
  // The value may be the mean of as many as are counted; their sum of squares is given then.
  void update2(double value, bool valid, long count = 1, double squares = 0);
  bool complete2();  // false: the buckets have changed on the way, and need one more pass
  void updateRemove(double value, bool valid);  // takes a record out again; the extremes stay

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
  bool freqInFirstPass() const { return ivFreqInFirstPass; }  // the buckets are counted there
  void setFreqInFirstPass(bool isCounted) { ivFreqInFirstPass = isCounted; }
  // What other statistics need for the same buckets.
  QRVBucketLayout getLayout() const;
  long getNbBuckets() const { return ivHistogram.exists() ? ivHistogram.getNbBuckets() : ivLayout.nbBuckets; }
  double getBucketWidth() const { return ivHistogram.exists() ? ivHistogram.getWidth() : ivLayout.width; }

  // Both are 0 as long as the limits depend on data that is not known yet.
  double getLowestLimit() const { return ivHistogram.getLowestLimit(); }
  double getHighestLimit() const { return ivHistogram.getHighestLimit(); }

  struct Bucket {
    double lowerLimit, upperLimit;  // of the open ones: the extremes of the data
    long frequency;
    double valuesSum, squaresSum;
  };
  Bucket getBucket(long number) const;                                  // 0 to getNbBuckets() + 1
  std::optional<QRVString> getBucketLimitsAsString(long number) const;  // [0.000000, 2.500000)
  long getHistoBucket(double value) const { return ivHistogram.bucketOf(value); }
  long getSumOfFrequencies() const { return ivHistogram.getSumOfFrequencies(); }
  // False when no bucket has values, or they were stored without these sums.
  bool hasValuesSums() const { return ivHasValuesSums && getSumOfFrequencies() > 0; }
  bool hasSquaresSums() const { return ivHasSquaresSums && getSumOfFrequencies() > 0; }

  // The numbers of the buckets that have values, in ascending order: all that there is to see of a histogram with
  // millions of them.
  std::vector<long> getFilledBuckets() const { return ivHistogram.getFilledBuckets(); }

  // The same for hot loops. Empty until the limits are known, and for more buckets than QRVHistogram lists.
  std::span<const double> getListedLimits() const { return ivHistogram.getListedLimits(); }
  std::span<const long> getListedFrequencies() const { return ivHistogram.getListedFrequencies(); }
  std::span<const double> getListedValuesSums() const { return ivHistogram.getListedValuesSums(); }
  std::span<const double> getListedSquaresSums() const { return ivHistogram.getListedSquaresSums(); }

  // ---- Other buckets --------------------------------------------------------------------------------------
  // A change drops what the buckets hold. Limits in the wrong order are raised and give -2; a width or a number
  // that is not above 0 changes nothing.
  short updateLimits(double lowest, double highest);
  void updateBucketLimits(std::vector<double> limits);
  void updateBucketWidth(double width);
  void updateNumberOfHistoBuckets(long number);
  void reset();     // drops what the buckets hold
  void resetAll();  // forgets all that was counted; the buckets stay where they are

  // ---- Stored statistics ----------------------------------------------------------------------------------
  // Lists go by bucket number; each may be shorter or empty.
  struct Totals {
    long records = 0, validValues = 0;
    double minimum = 0, maximum = 0;  // of the valid values, 0 without any
    double valuesSum = 0, squaresSum = 0;
    bool operator==(const Totals &) const = default;
  };
  struct Stored {
    Totals totals;
    double lowestLimit = 0, highestLimit = 0;  // of equal buckets, as many as the frequencies tell
    std::vector<double> limits = {};           // or these
    std::vector<long> frequencies = {};
    std::vector<double> valuesSums = {}, squaresSums = {};
    bool isComplete = true;  // the frequencies hold all valid values, and tell how many there are
  };
  // rc is -2 for numbers that cannot be right. The name is for that message; it may be empty.
  QRVContinuousStatistics(short &rc, const Stored &stored, const QRVString &fieldName);
  // Takes these numbers in place of everything that was counted, and ends the first pass. Returns -2 for
  // frequencies that cannot be right; the totals stay then.
  short set(const Totals &totals, std::span<const long> frequencies, std::span<const double> valuesSums,
            std::span<const double> squaresSums);
  // Takes the number of records and the three lists as they are, without a check; all else stays.
  void setBuckets(long records, std::span<const long> frequencies, std::span<const double> valuesSums,
                  std::span<const double> squaresSums);
  // Stored sums are rounded, and may have lost the variance in that. These two stand in for what the sums give,
  // until the totals change.
  void setMeanAndVariance(double mean, double variance) { ivStated = {ivTotals, mean, variance}; }

  // Adds what was counted of other records. After a second pass that is the buckets only: both know the totals
  // of all records by then.
  void mergeWith(const QRVContinuousStatistics &other, bool secondPass);

  // For people.
  friend QRV_EXPORT std::ostream &operator<<(std::ostream &out, const QRVContinuousStatistics &statistics);

private:
  void layOut(const QRVBucketLayout &layout);
  void changeLayout(const QRVBucketLayout &layout);
  void countAgain();
  void makeAbsoluteLimits();

  short set2(std::span<const long> frequencies, std::span<const double> valuesSums,
             std::span<const double> squaresSums, const QRVString &fieldName);
  void mergeFirstPass(const QRVContinuousStatistics &other);
  void mergeSecondPass(const QRVContinuousStatistics &other);
  void mergeTotals(const QRVContinuousStatistics &other);
  void widenTo(const QRVHistogram &other);
  QRVHistogram::Counts countsOf(long number) const;
  void addBucketsOf(const QRVContinuousStatistics &other);

  QRVBucketLayout ivLayout;  // as it was asked for
  QRVHistogram ivHistogram;  // without any bucket while the layout waits for the data
  // Its sums are those of the distances from the first value: huge numbers that are close together, such as
  // times in milliseconds, would lose their variance otherwise.
  Totals ivTotals;
  double ivOrigin = 0;
  long ivRecords2 = 0;  // of the second pass
  struct {
    Totals totals;  // for which they hold
    double mean = 0, variance = 0;
  } ivStated;

  bool ivFreqInFirstPass = false;
  bool ivPassNeeded = false;  // the buckets have lost values of the pass that is under way
  bool ivBasicComplete = false, ivIsComplete = false;  // the totals, the buckets
  bool ivHasValuesSums = true, ivHasSquaresSums = true;
};
