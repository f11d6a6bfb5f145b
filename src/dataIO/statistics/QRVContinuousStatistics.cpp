#include "QRVContinuousStatistics.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "QRVMsg.h"

namespace {

// More records than this part of all in the open buckets, and the limits do not fit the data.
constexpr double maxOutside = 0.02;

// The width near the given one that people like to read: 1, 2, 2.5, 5 or 10 times a power of ten.
double niceWidth(double width) {
  const double power = std::pow(10, std::floor(std::log10(width)));
  const double digits = width / power;
  return power * (digits < 1.4999   ? 1
                  : digits < 2.4999 ? 2
                  : digits < 3.7499 ? 2.5
                  : digits < 7.4999 ? 5
                                    : 10);
}

}  // namespace

QRVContinuousStatistics::QRVContinuousStatistics(const QRVBucketLayout &layout) : ivLayout(layout) {
  if (isCountedInFirstPass()) makeAbsoluteLimits();
}

bool QRVContinuousStatistics::isCountedInFirstPass() const {
  return ivLayout.unit == QRV_ABSOLUTE &&
         (!ivLayout.limits.empty() || ivLayout.lowestLimit < ivLayout.highestLimit);
}

void QRVContinuousStatistics::update(double value, bool valid, long count) {
  ivTotals.records += count;
  if (!valid) return;
  if (ivTotals.validValues == 0) ivOrigin = ivTotals.minimum = ivTotals.maximum = value;
  ivTotals.validValues += count;
  ivTotals.minimum = std::min(ivTotals.minimum, value);
  ivTotals.maximum = std::max(ivTotals.maximum, value);
  const double distance = value - ivOrigin;
  ivTotals.valuesSum += distance * count;
  ivTotals.squaresSum += distance * distance * count;
  if (!ivLimits.empty()) countInBucket(value, count);
}

void QRVContinuousStatistics::startWith(std::span<const double> values, std::span<const long> frequencies) {
  for (size_t i = 0; i < frequencies.size(); ++i) update(values[i], true, frequencies[i]);
  if (!ivLimits.empty() || ivTotals.validValues == 0) return;
  makeAbsoluteLimits();
  ivIsProvisional = true;
  for (size_t i = 0; i < frequencies.size(); ++i) countInBucket(values[i], frequencies[i]);
}

bool QRVContinuousStatistics::isSecondPassNeeded() const {
  if (ivIsComplete) return false;
  if (ivLimits.empty()) return true;
  return ivIsProvisional && ivFrequencies.front() + ivFrequencies.back() > maxOutside * ivTotals.records;
}

void QRVContinuousStatistics::complete() {
  ivIsComplete = !isSecondPassNeeded();
}

void QRVContinuousStatistics::update2(double value, bool valid, long count) {
  if (ivIsComplete) return;
  if (ivLimits.empty() || ivIsProvisional) makeAbsoluteLimits();
  if (valid) countInBucket(value, count);
}

void QRVContinuousStatistics::complete2() {
  if (ivLimits.empty()) makeAbsoluteLimits();
  ivIsComplete = true;
}

double QRVContinuousStatistics::getMean() const {
  return ivTotals.validValues > 0 ? ivOrigin + ivTotals.valuesSum / ivTotals.validValues : 0;
}

double QRVContinuousStatistics::getVariance() const {
  if (ivTotals.validValues < 2) return 0;
  const double meanDistance = ivTotals.valuesSum / ivTotals.validValues;
  return std::max(0.0,
                  (ivTotals.squaresSum - meanDistance * ivTotals.valuesSum) / (ivTotals.validValues - 1));
}

QRVBucketLayout QRVContinuousStatistics::getLayout() const {
  if (ivLimits.empty()) return ivLayout;
  QRVBucketLayout layout = {
      .nbBuckets = getNbBuckets(), .lowestLimit = ivLimits.front(), .highestLimit = ivLimits.back()};
  if (ivWidth == 0) layout.limits = ivLimits;
  return layout;
}

QRVContinuousStatistics::Bucket QRVContinuousStatistics::getBucket(long number) const {
  Bucket bucket = {ivTotals.minimum, ivTotals.maximum, 0, 0, 0};
  if (!ivLimits.empty()) {
    const bool isLowest = number == 0, isHighest = number == std::ssize(ivLimits);
    bucket.lowerLimit = isLowest ? std::min(ivTotals.minimum, ivLimits.front()) : ivLimits[number - 1];
    bucket.upperLimit = isHighest ? std::max(ivTotals.maximum, ivLimits.back()) : ivLimits[number];
  }
  if (!ivFrequencies.empty()) {
    bucket.frequency = ivFrequencies[number];
    bucket.valuesSum = ivValuesSums[number];
    bucket.squaresSum = ivSquaresSums[number];
  }
  return bucket;
}

long QRVContinuousStatistics::getHistoBucket(double value) const {
  if (ivLimits.empty() || value < ivLimits.front()) return 0;
  if (value >= ivLimits.back()) return std::ssize(ivLimits);
  if (ivWidth == 0) return std::ranges::upper_bound(ivLimits, value) - ivLimits.begin();
  // In single precision a decimal limit such as 0.3 belongs to the bucket above it, as it should.
  const auto position = static_cast<float>((value - ivLimits.front()) / ivWidth);
  const float last = std::ssize(ivLimits) - 2;
  return 1 + static_cast<long>(position < last ? position : last);
}

void QRVContinuousStatistics::resetAll() {
  *this = QRVContinuousStatistics(getLayout());
}

short QRVContinuousStatistics::set(const Totals &totals, std::span<const long> frequencies,
                                   std::span<const double> valuesSums, std::span<const double> squaresSums) {
  resetAll();
  ivTotals = totals;
  frequencies = frequencies.first(std::min<size_t>(frequencies.size(), getNbBuckets() + 2));
  const auto negative = std::ranges::find_if(frequencies, [](long frequency) { return frequency < 0; });
  if (negative != frequencies.end()) return QRVMsg::exception(QRV_ERROR, QRV_DATA_ACCESS, 2051, {*negative});
  const long sum = std::reduce(frequencies.begin(), frequencies.end());
  if (sum > totals.records) return QRVMsg::exception(QRV_ERROR, QRV_DATA_ACCESS, 2052, {sum, totals.records});

  if (!frequencies.empty()) setBuckets(totals.records, frequencies, valuesSums, squaresSums);
  if (ivTotals.validValues == 0) ivTotals.validValues = sum;
  ivIsComplete = true;
  return 0;
}

void QRVContinuousStatistics::setBuckets(long records, std::span<const long> frequencies,
                                         std::span<const double> valuesSums,
                                         std::span<const double> squaresSums) {
  ivTotals.records = records;
  const auto take = [this](const auto &from, auto &to) {
    to.assign(from.begin(), from.end());
    to.resize(getNbBuckets() + 2);
  };
  take(frequencies, ivFrequencies);
  take(valuesSums, ivValuesSums);
  take(squaresSums, ivSquaresSums);
}

void QRVContinuousStatistics::setLimits(std::vector<double> limits, double width) {
  ivLimits = std::move(limits);
  ivWidth = width;
  ivIsProvisional = false;
  ivFrequencies.assign(ivLimits.size() + 1, 0);
  ivValuesSums.assign(ivLimits.size() + 1, 0);
  ivSquaresSums.assign(ivLimits.size() + 1, 0);
}

void QRVContinuousStatistics::setEqualLimits(double lowest, double highest, long nbBuckets) {
  const double width = (highest - lowest) / nbBuckets;
  std::vector<double> limits(nbBuckets + 1, highest);
  for (long i = 0; i < nbBuckets; ++i) limits[i] = lowest + i * width;
  setLimits(std::move(limits), width);
}

void QRVContinuousStatistics::countInBucket(double value, long count) {
  const long bucket = getHistoBucket(value);
  ivFrequencies[bucket] += count;
  ivValuesSums[bucket] += value * count;
  ivSquaresSums[bucket] += value * value * count;
}

// Turns the layout that was asked for into limits, with what is known of the data.
void QRVContinuousStatistics::makeAbsoluteLimits() {
  const double minimum = ivTotals.minimum, maximum = ivTotals.maximum, deviation = std::sqrt(getVariance());
  const bool isRelative = ivLayout.unit != QRV_ABSOLUTE && ivLayout.unit != QRV_NICE_ABSOLUTE;
  const bool isByRange = ivLayout.unit == QRV_RANGE || ivLayout.unit == QRV_NICE_RANGE;
  const double origin = isRelative ? getMean() : 0;
  const double unit = !isRelative ? 1 : isByRange ? maximum - minimum : deviation;
  const auto absolute = [=](double limit) { return origin + limit * unit; };

  if (!ivLayout.limits.empty()) {
    std::vector<double> limits = ivLayout.limits;
    std::ranges::transform(limits, limits.begin(), absolute);
    return setLimits(std::move(limits), 0);
  }
  if (isRelative && minimum == maximum) return setEqualLimits(minimum, minimum + 1, 1);

  double lowest = absolute(ivLayout.lowestLimit), highest = absolute(ivLayout.highestLimit);
  if (!(lowest < highest)) {
    lowest = minimum;
    // Just above the maximum, which so lies in the last bucket.
    highest = maximum == 0 ? 1e-7 : maximum + std::abs(maximum) * 1e-7;
  }
  if (ivLayout.unit < QRV_NICE_ABSOLUTE || deviation == 0)
    return setEqualLimits(lowest, highest, ivLayout.nbBuckets);

  if (isRelative) {
    lowest = std::max(lowest, minimum);
    highest = std::min(highest, maximum);
  }
  const double width = niceWidth((highest - lowest) / ivLayout.nbBuckets);
  const double first = std::floor(lowest / width), last = std::ceil(highest / width);
  const double nbBuckets = last - first;
  // Any other number comes out when the width is lost in the precision of the limits.
  if (nbBuckets >= 1 && nbBuckets <= 2 * ivLayout.nbBuckets + 2)
    setEqualLimits(first * width, last * width, static_cast<long>(nbBuckets));
  else
    setEqualLimits(lowest, highest, ivLayout.nbBuckets);
}
