// A field as a number on a common scale, such as a coordinate of the cluster centres. A category is 1 for the
// records that have it and 0 for all others. Numbers are mapped along straight lines from point to point.
#pragma once

#include "QRVField.h"

struct QRV_EXPORT QRVDNormalizedField {
  struct Point {
    double orig, mapval;
  };

  const QRVField *field = nullptr;
  std::optional<QRVString> category = {};  // either this,
  std::vector<Point> points = {};          // or these, by ascending orig

  void setNumMap(double orig, double mapval);  // adds a point in its place, behind those with the same orig

  // Both return -2 with fewer than two points. Beyond the points, normNum answers the nearer end and returns
  // 1; normNumInvert goes on along the line at that end.
  short normNum(double value, double &normalized) const;
  short normNumInvert(double &value, double normalized) const;
  short normCat(const QRVString &value, double &normalized) const;  // -2 without a category
};
