// Where the buckets of a histogram are to lie: in the values themselves, or relative to the data.
#pragma once

#include <vector>

#include "QRVHistogram.h"

// The unit of limits and widths. Nice buckets get a width of 1, 2, 2.5 or 5 times a power of ten.
enum QRV_WidthUnit : int {
  QRV_ABSOLUTE,   // the values themselves
  QRV_STAND_DEV,  // standard deviations around the mean
  QRV_RANGE,      // parts of the range of the values, around the mean
  QRV_NICE_ABSOLUTE,
  QRV_NICE_STAND_DEV,
  QRV_NICE_RANGE,
};

// The first of these that is there counts:
//
//   limits      each bucket has its own
//   width       absolute: as many buckets from the lowest limit on as are asked for, or as reach the highest limit;
//               without either, a grid. In other units: buckets on both sides of the mean that hold all values
//   nbBuckets   equal ones between the two limits; unless the lowest is below the highest, between the extremes
//               of the data
//   nothing     ten buckets; two limits that are not absolute give a width of a tenth of their distance
struct QRV_EXPORT QRVBucketLayout {
  QRV_WidthUnit unit = QRV_ABSOLUTE;
  long nbBuckets = 0;
  double lowestLimit = 0, highestLimit = 0;
  std::vector<double> limits = {};  // ascending, one more than buckets
  double width = 0;

  bool hasRange() const { return lowestLimit < highestLimit; }
  bool isRelative() const { return unit != QRV_ABSOLUTE && unit != QRV_NICE_ABSOLUTE; }
  bool dependsOnData() const {
    return unit != QRV_ABSOLUTE || (limits.empty() && !(width > 0) && !hasRange());
  }
  QRVBucketLayout filledIn() const;  // with the number of buckets and the limits that follow from the rest

  struct Data {
    double minimum = 0, maximum = 0, mean = 0, deviation = 0;
  };
  QRVHistogram makeAbsoluteLimits(const Data &data) const;  // of a layout that is filled in
};
