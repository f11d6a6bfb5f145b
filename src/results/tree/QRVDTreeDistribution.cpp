/*
 * Counts the values of one feature and moves the counts to and from the flat lists of a whole
 * tree. A histogram puts its total before the counts of its buckets, and its extremes and sum into
 * lists of their own. Each load moves on the shared positions in these lists, and a list that is
 * too short makes at() throw.
 */
#include "QRVDTreeDistribution.h"

#include <algorithm>
#include <cmath>

void QRVDTreeDistribution::save(QRVDTreeSavedDistributions &saved) const {
  saved.counts.insert(saved.counts.end(), ivCounts.begin(), ivCounts.end());
}

void QRVDTreeDistribution::load(QRVDTreeSavedDistributions &saved) {
  for (int32_t &count : ivCounts) count = saved.counts.at(saved.countsLoaded++);
}

size_t QRVDTreeContDistribution::bucketOf(float value) const {
  const size_t last = ivCounts.size() - 1;
  // Without a width the division below would be by zero.
  if (ivHigh == ivLow) return last;
  if (value <= ivLow) return 0;
  if (value >= ivHigh) return last;
  const double low = ivLow;
  // With 4 buckets from 0 to 10 the value 2.5 gives the position 1, so a value on an inner limit
  // belongs to the bucket above it.
  const double position = (value - low) * static_cast<double>(ivCounts.size()) / (ivHigh - low);
  return position < static_cast<double>(last) ? static_cast<size_t>(position) : last;  // also for NaN
}

void QRVDTreeContDistribution::addElem(float value) {
  ++ivCounts[bucketOf(value)];
  ivSum += value;
  ++ivCount;
  ivMax = std::max(ivMax, value);
  ivMin = std::min(ivMin, value);
}

// In single precision, like the values.
std::vector<float> QRVDTreeContDistribution::limits() const {
  const size_t buckets = ivCounts.size();
  const auto divisor = static_cast<float>(buckets);
  float width = (ivHigh - ivLow) / divisor;
  // From -3e38 to 3e38 the difference overflows a float; for two buckets the separate quotients
  // still give a width of 3e38.
  if (std::isinf(width)) width = ivHigh / divisor - ivLow / divisor;
  std::vector<float> limits = {ivLow};
  while (limits.size() <= buckets)
    limits.push_back(std::isinf(limits.back() + width) ? ivHigh : limits.back() + width);
  // Without a width, all values are in the last bucket.
  if (ivHigh == ivLow && ivMin < ivLow) std::fill_n(limits.begin(), buckets, ivMin);
  // The first bucket begins with the lowest value, or a reader would add one more for what lies below it.
  if (ivMin < limits[1]) limits.front() = ivMin;
  if (ivMax > ivHigh) limits.back() = ivMax;
  // Four buckets from 0 to 10 with values from -1 to 12 give -1, 2.5, 5, 7.5, 12.
  return limits;
}

void QRVDTreeContDistribution::save(QRVDTreeSavedDistributions &saved) const {
  saved.maxima.push_back(ivMax);
  saved.minima.push_back(ivMin);
  saved.sums.push_back(ivSum);
  saved.counts.push_back(ivCount);
  QRVDTreeDistribution::save(saved);
}

void QRVDTreeContDistribution::load(QRVDTreeSavedDistributions &saved) {
  const size_t histogram = saved.histogramsLoaded++;
  ivMax = static_cast<float>(saved.maxima.at(histogram));
  ivMin = static_cast<float>(saved.minima.at(histogram));
  ivSum = saved.sums.at(histogram);
  ivCount = saved.counts.at(saved.countsLoaded++);
  QRVDTreeDistribution::load(saved);
}
