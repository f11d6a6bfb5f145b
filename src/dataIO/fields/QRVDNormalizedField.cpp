/*
 * Maps a number to the common scale and back by choosing two neighbouring points and following the
 * straight line through them; setNumMap keeps the ascending orig on which normNum relies.
 */
#include "QRVDNormalizedField.h"

#include <algorithm>

#include "QRVMsg.h"

namespace {

using Point = QRVDNormalizedField::Point;

// The point at which the line for the value begins; the next one ends it.
const Point *lineOf(const std::vector<Point> &points, double Point::*coordinate, double value) {
  // Needs at least two points, which the callers check. A value on an inner point belongs to the
  // line that ends there.
  size_t i = points.size() - 2;
  while (i > 0 && value <= points[i].*coordinate) --i;
  return &points[i];
}

}  // namespace

void QRVDNormalizedField::setNumMap(double orig, double mapval) {
  points.insert(std::ranges::upper_bound(points, orig, {}, &Point::orig), {orig, mapval});
}

short QRVDNormalizedField::normNum(double value, double &normalized) const {
  if (points.size() < 2) return QRV_ERROR;
  if (value < points.front().orig || value > points.back().orig) {
    normalized = value < points.front().orig ? points.front().mapval : points.back().mapval;
    return QRV_WARNING;
  }
  const Point *line = lineOf(points, &Point::orig, value);
  const double length = line[1].orig - line[0].orig;
  // A length of 0 is met only at the first point, where the offset is 0 too and the slope does not
  // matter. From (10, 0.5) to (30, 1), the value 20 gives 0.5 + 10 * 0.025 = 0.75.
  const double slope = length == 0 ? 1 : (line[1].mapval - line[0].mapval) / length;
  normalized = line[0].mapval + (value - line[0].orig) * slope;
  return 0;
}

short QRVDNormalizedField::normNumInvert(double &value, double normalized) const {
  if (points.size() < 2) return QRV_ERROR;
  const Point *line = lineOf(points, &Point::mapval, normalized);
  // The part may exceed 1: on a last line from (0, 0) to (10, 0.5), 0.75 is part 1.5 and gives 15.
  const double part = (normalized - line[0].mapval) / (line[1].mapval - line[0].mapval);
  value = line[0].orig + part * (line[1].orig - line[0].orig);
  return 0;
}

short QRVDNormalizedField::normCat(const QRVString &value, double &normalized) const {
  if (!category) return QRV_ERROR;
  normalized = value == *category ? 1 : 0;
  return 0;
}
