#include "QRVDTreeDistribution.h"

#include <algorithm>

void QRVDTreeDistribution::save(QRVDTreeSavedDistributions &saved) const {
  saved.counts.insert(saved.counts.end(), ivCounts.begin(), ivCounts.end());
}

void QRVDTreeDistribution::load(QRVDTreeSavedDistributions &saved) {
  for (int32_t &count : ivCounts) count = saved.counts.at(saved.countsLoaded++);
}

size_t QRVDTreeContDistribution::bucketOf(float value) const {
  const size_t last = ivCounts.size() - 1;
  if (ivHigh == ivLow) return last;
  if (value <= ivLow) return 0;
  if (value >= ivHigh) return last;
  const double low = ivLow;
  const double position = (value - low) * static_cast<double>(ivCounts.size()) / (ivHigh - low);
  return position < static_cast<double>(last) ? static_cast<size_t>(position) : last;  // also for no number
}

void QRVDTreeContDistribution::addElem(float value) {
  ++ivCounts[bucketOf(value)];
  ivSum += value;
  ++ivCount;
  ivMax = std::max(ivMax, value);
  ivMin = std::min(ivMin, value);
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
