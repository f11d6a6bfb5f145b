// The statistics of a numeric field whose values are too many to count one by one: extremes, mean and variance, and
// a histogram.
//
// The histogram has n regular buckets, each from its lower limit up to but not including its upper one, and two open
// ones: 0 for the values below the lowest limit, n + 1 for those from the highest limit on. Its layout is given in the
// values themselves (ABSOLUTE) and then counted in the first pass over the data; or it depends on what the first pass
// finds, on the standard deviation or the range, and is counted in a second one:
//
//   update(...) for each record, complete(), update2(...) for each record again, complete2()
#pragma once

#include <span>
#include <vector>

#include "export.h"

// The unit of bucket widths and limits. The nice ones are rounded to 1, 2, 2.5 or 5 times a power of ten.
enum QRV_WidthUnit : int {
  QRV_ABSOLUTE,
  QRV_STAND_DEV,
  QRV_RANGE,
  QRV_NICE_ABSOLUTE,
  QRV_NICE_STAND_DEV,
  QRV_NICE_RANGE,
};

struct QRVBucketLayout {
  long nbBuckets = 10;     // 0: the width alone decides, counted from 0
  double width = 0;        // 0: the range in nbBuckets equal parts
  double lowestLimit = 0;  // the limits count when the lowest lies below the highest
  double highestLimit = 0;
  QRV_WidthUnit unit = QRV_ABSOLUTE;
  std::vector<double> limits = {};  // explicit limits, ascending; they override the rest
};

class QRV_EXPORT QRVContinuousStatistics {
public:
  explicit QRVContinuousStatistics(const QRVBucketLayout &layout = {});

  // ---- Counting ------------------------------------------------------------------------------------------------
  void update(double value, bool valid, long count = 1);
  void complete();
  void update2(double value, bool valid, long count = 1);
  bool complete2();  // false when the histogram needs another pass

  // ---- Results -------------------------------------------------------------------------------------------------
  long getTotalFrequency() const { return ivTotalFrequency; }  // records, with and without a value
  long getNbValidValues() const { return ivNbValidValues; }
  double getMinimum() const { return ivMinimum; }
  double getMaximum() const { return ivMaximum; }
  double getValuesSum() const { return ivValuesSum; }
  double getSquaresSum() const { return ivSquaresSum; }
  double getMean() const;
  double getVariance() const;  // of a sample

  // ---- The histogram -------------------------------------------------------------------------------------------
  bool isComplete() const { return ivBucketsComplete; }
  bool isCountedInFirstPass() const { return ivFreqInFirstPass; }
  const QRVBucketLayout &getLayout() const { return ivLayout; }
  long getNbBuckets() const { return ivLayout.nbBuckets; }

  struct Bucket {
    double lowerLimit, upperLimit;  // of the open ones: the extremes of the data
    long frequency;
    double valuesSum, squaresSum;
  };
  Bucket getBucket(long number) const;  // 0 to getNbBuckets() + 1
  long getHistoBucket(double value) const;

private:
  QRVBucketLayout ivLayout;
  bool ivFreqInFirstPass = false, ivBasicComplete = false, ivBucketsComplete = false;
  long ivTotalFrequency = 0, ivNbValidValues = 0;
  double ivMinimum = 0, ivMaximum = 0, ivValuesSum = 0, ivSquaresSum = 0;
};
