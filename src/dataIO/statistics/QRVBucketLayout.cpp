/*
 * Turns a description of histogram buckets into actual limits, in two steps. filledIn() works
 * without data and settles number, width and limits as far as they follow from each other.
 * makeAbsoluteLimits() expects that result, adds extremes, mean and deviation, and builds a
 * histogram from listed limits, as a grid, around the mean or between two limits. Nice units have
 * their equal buckets rounded last. Several conditions are negated comparisons, so that a NaN
 * takes the fallback as well.
 */
#include "QRVBucketLayout.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <limits>

namespace {

using Data = QRVBucketLayout::Data;

constexpr long cvDefaultNbBuckets = 10;
// Keeps the casts from double to long in range, even where long has 32 bits.
constexpr double cvMostBuckets = std::numeric_limits<int32_t>::max();

struct EqualBuckets {
  double lowest, highest;
  long number;
};

bool isNice(QRV_WidthUnit unit) {
  return unit == QRV_NICE_ABSOLUTE || unit == QRV_NICE_STAND_DEV || unit == QRV_NICE_RANGE;
}

// The length of one unit in values.
double lengthOf(QRV_WidthUnit unit, const Data &data) {
  if (unit == QRV_STAND_DEV || unit == QRV_NICE_STAND_DEV) return data.deviation;
  return unit == QRV_RANGE || unit == QRV_NICE_RANGE ? data.maximum - data.minimum : 1;
}

// Buckets from the minimum to just above the maximum, so that the last one holds that too.
EqualBuckets betweenExtremes(const Data &data, long number) {
  // The margin is relative, 100 becomes 100.00001, and would vanish for a maximum of 0.
  return {data.minimum, data.maximum == 0 ? 1e-7 : data.maximum + std::abs(data.maximum) * 1e-7, number};
}

EqualBuckets aroundMean(const Data &data, double width) {
  // A deviation or range of 0 makes the width 0, which would be divided by below.
  if (!(width > 0)) width = 1;
  // With mean 10, values from 3 to 18 and width 4, one whole width fits below and a second is
  // added to reach 3. Above there are 3, as the extra 1 puts a maximum that falls on a limit into
  // a bucket of its own. That gives 5 buckets from 2 to 22.
  double below = std::max(0.0, std::trunc((data.mean - data.minimum) / width));
  if (data.mean - below * width > data.minimum) ++below;
  const double above = std::max(1.0, std::trunc((data.maximum - data.mean) / width + 1));
  if (!(below + above <= cvMostBuckets)) return betweenExtremes(data, cvDefaultNbBuckets);
  return {data.mean - below * width, data.mean + above * width, static_cast<long>(below + above)};
}

// The width near the given one that people like to read: 1, 2, 2.5, 5 or 10 times a power of ten.
double niceWidth(double width) {
  constexpr struct {
    double end, nice;  // what lies below the end becomes nice
  } steps[] = {{1.4999, 1}, {2.4999, 2}, {3.7499, 2.5}, {7.4999, 5}};
  // Splits the width into a power of ten and a factor from 1 up to 10: 0.037 is 3.7 times 0.01,
  // and becomes 0.025.
  const double power = std::pow(10, std::floor(std::log10(width)));
  const double digits = width / power;
  for (const auto &[end, nice] : steps)
    if (digits < end) return power * nice;
  return power * 10;
}

EqualBuckets makeNiceBuckets(const EqualBuckets &buckets) {
  const double width = niceWidth((buckets.highest - buckets.lowest) / buckets.number);
  // Both limits move outwards to multiples of the width, so nothing is lost. Ten buckets from 3 to
  // 47 are 4.4 wide, which becomes 5, and they then reach from 0 to 50.
  const double first = std::floor(buckets.lowest / width), last = std::ceil(buckets.highest / width);
  const double number = last - first;
  // Any other number comes out when the width is lost in the precision of the limits.
  if (!(number >= 1 && number <= 2 * buckets.number + 2)) return buckets;
  return {first * width, last * width, static_cast<long>(number)};
}

EqualBuckets cutToData(const EqualBuckets &buckets, const Data &data) {
  const EqualBuckets cut = {std::max(buckets.lowest, data.minimum), std::min(buckets.highest, data.maximum),
                            buckets.number};
  // The number stays, so cut buckets are narrower. If the two ranges do not overlap, the uncut
  // ones remain.
  return cut.lowest < cut.highest ? cut : buckets;
}

}  // namespace

QRVBucketLayout QRVBucketLayout::filledIn() const {
  if (!limits.empty()) return {unit, std::ssize(limits) - 1, limits.front(), limits.back(), limits};
  QRVBucketLayout layout = {.unit = unit,
                            .nbBuckets = std::clamp<long>(nbBuckets, 0, cvMostBuckets),
                            .width = width > 0 ? width : 0};
  // Limits that are not in ascending order are dropped, and both stay 0.
  if (hasRange()) {
    layout.lowestLimit = lowestLimit;
    layout.highestLimit = highestLimit;
  }
  const double range = layout.highestLimit - layout.lowestLimit;
  if (width > 0) {
    if (nbBuckets <= 0) {
      // From 0 to 10 with width 3, three buckets end at 9, so a fourth is added and the highest
      // limit moves to 12.
      layout.nbBuckets = static_cast<long>(std::min(range / width, cvMostBuckets));
      if (layout.lowestLimit + layout.nbBuckets * width < layout.highestLimit) ++layout.nbBuckets;
    }
    if (nbBuckets <= 0 || unit == QRV_ABSOLUTE)
      layout.highestLimit = layout.lowestLimit + layout.nbBuckets * width;
  } else if (nbBuckets <= 0) {
    layout.nbBuckets = cvDefaultNbBuckets;
    if (unit != QRV_ABSOLUTE) layout.width = range / cvDefaultNbBuckets;
  }
  return layout;
}

QRVHistogram QRVBucketLayout::makeAbsoluteLimits(const Data &data) const {
  const double length = lengthOf(unit, data);
  const auto absolute = [&](double limit) { return isRelative() ? data.mean + limit * length : limit; };
  if (!limits.empty()) {
    std::vector<double> values = limits;
    std::ranges::transform(values, values.begin(), absolute);
    return QRVHistogram(std::move(values));
  }
  // filledIn() leaves a number of 0 beside a width when there is no range to divide.
  if (width > 0 && unit == QRV_ABSOLUTE && nbBuckets == 0) return QRVHistogram::grid(width);

  EqualBuckets buckets = {absolute(lowestLimit), absolute(highestLimit), nbBuckets};
  // The order of these cases matters: a relative width goes before the limits, and the limits
  // count only if no earlier case applies.
  if (width > 0 && unit != QRV_ABSOLUTE)
    buckets = aroundMean(data, width * length);
  else if (isRelative() && data.minimum == data.maximum)
    buckets = {data.minimum, data.minimum + 1, 1};
  else if (!(buckets.lowest < buckets.highest))
    buckets = betweenExtremes(data, nbBuckets);

  if (isNice(unit) && data.deviation > 0)
    buckets = makeNiceBuckets(isRelative() ? cutToData(buckets, data) : buckets);
  return {buckets.lowest, buckets.highest, buckets.number};
}
