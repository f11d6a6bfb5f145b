#include "QRVHistogram.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>

#include "QRVDMessages.h"
#include "QRVMessages.h"

// ---- Where the buckets lie --------------------------------------------------------------------------------

QRVHistogram::QRVHistogram(std::vector<double> limits)
    : ivKind(OWN_LIMITS),
      ivNbBuckets(std::ssize(limits) - 1),
      ivLowest(limits.front()),
      ivHighest(limits.back()),
      ivLimits(std::move(limits)) {
  clear();
}

QRVHistogram::QRVHistogram(double lowest, double highest, long nbBuckets)
    : ivKind(EQUAL),
      ivNbBuckets(nbBuckets),
      ivLowest(lowest),
      ivHighest(highest),
      ivWidth((highest - lowest) / nbBuckets) {
  if (nbBuckets > MostListed) return;
  for (long i = 0; i <= nbBuckets; ++i) ivLimits.push_back(getLimit(i));
  clear();
}

QRVHistogram QRVHistogram::grid(double width) {
  QRVHistogram histogram;
  histogram.ivKind = GRID;
  histogram.ivWidth = width;
  return histogram;
}

void QRVHistogram::closeGrid(double minimum, double maximum) {
  const long first = cellOf(minimum, false), last = std::max(first, cellOf(maximum, false));
  QRVHistogram closed(first * ivWidth, (last + 1) * ivWidth, last - first + 1);
  closed.ivWidth = ivWidth;
  for (const auto &[cell, counts] : ivUnlisted)
    closed.add(std::clamp(cell, first - 1, last + 1) - first + 1, counts);
  *this = std::move(closed);
}

double QRVHistogram::getLimit(long number) const {
  if (ivKind == OWN_LIMITS) return ivLimits[number];
  return number == ivNbBuckets ? ivHighest : ivLowest + number * ivWidth;
}

// The numbers of cells have 32 bits; the outermost ones take all values beyond.
long QRVHistogram::cellOf(double value, bool warns) const {
  using Cell = std::numeric_limits<int32_t>;
  constexpr double largest = std::numeric_limits<float>::max(), beyond = -double{Cell::min()};
  const auto inWidths = [&](double distance) {
    return static_cast<float>(std::clamp(distance / ivWidth, -largest, largest));
  };
  const double position = inWidths(value);
  if (std::abs(position) >= beyond) {
    if (warns)
      qrvWarn(position < 0 ? msg::bucketNumberTooSmall : msg::bucketNumberTooLarge,
              {QRVString::fromRealCDecimal(position, 6), QRVString::fromRealCDecimal(value, 6),
               QRVString::fromRealCDecimal(ivWidth, 6)});
    return position < 0 ? Cell::min() : Cell::max();
  }
  const auto cell = static_cast<long>(position);
  if (position >= 0) return cell;
  // The conversion has cut towards 0. The value lies in the cell below, unless it is the limit between the
  // two.
  const long below = cell - 1;
  return below + static_cast<long>(inWidths(value - below * ivWidth));
}

// ---- Counts -----------------------------------------------------------------------------------------------

void QRVHistogram::addUnlisted(long number, long frequency, double valuesSum, double squaresSum) {
  Counts &counts = ivUnlisted[number];
  counts.frequency += frequency;
  counts.valuesSum += valuesSum;
  counts.squaresSum += squaresSum;
}

QRVHistogram::Counts QRVHistogram::at(long number) const {
  if (number >= 0 && number < std::ssize(ivFrequencies))
    return {ivFrequencies[number], ivValuesSums[number], ivSquaresSums[number]};
  const auto found = ivUnlisted.find(number);
  return found == ivUnlisted.end() ? Counts() : found->second;
}

std::vector<long> QRVHistogram::getFilledBuckets() const {
  std::vector<long> numbers;
  for (long number = 0; number < std::ssize(ivFrequencies); ++number)
    if (ivFrequencies[number] > 0) numbers.push_back(number);
  for (const auto &[number, counts] : ivUnlisted)
    if (counts.frequency > 0) numbers.push_back(number);
  return numbers;
}

long QRVHistogram::getSumOfFrequencies() const {
  long sum = std::reduce(ivFrequencies.begin(), ivFrequencies.end());
  for (const auto &[number, counts] : ivUnlisted) sum += counts.frequency;
  return sum;
}

void QRVHistogram::clear() {
  const size_t nbListed = ivLimits.empty() ? 0 : ivLimits.size() + 1;
  ivFrequencies.assign(nbListed, 0);
  ivValuesSums.assign(nbListed, 0);
  ivSquaresSums.assign(nbListed, 0);
  ivUnlisted.clear();
}
