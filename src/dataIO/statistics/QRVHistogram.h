// Buckets, and what was counted in each of them.
//
// There are n regular buckets, each from its lower limit up to but not including its upper one, and two open
// ones: 0 for the values below the lowest limit, n + 1 for those from the highest limit on.
//
// A grid has a width only. Its cells are numbered from the value 0 in both directions, until closeGrid makes
// buckets of those that the data has reached.
//
// The counts lie in flat lists. Only grids and histograms of more than MostListed equal buckets keep nothing but
// the buckets that have values; their lists are empty.
#pragma once

#include <algorithm>
#include <map>
#include <span>
#include <vector>

#include "export.h"

class QRV_EXPORT QRVHistogram {
public:
  static constexpr long MostListed = 100'000;

  struct Counts {
    long frequency = 0;
    double valuesSum = 0, squaresSum = 0;
  };

  QRVHistogram() = default;                           // without any bucket
  explicit QRVHistogram(std::vector<double> limits);  // ascending, at least one
  QRVHistogram(double lowest, double highest, long nbBuckets);
  static QRVHistogram grid(double width);
  void closeGrid(double minimum, double maximum);

  // ---- Where the buckets lie ------------------------------------------------------------------------------
  bool exists() const { return ivKind != NONE; }
  bool isGrid() const { return ivKind == GRID; }
  bool hasOwnLimits() const { return ivKind == OWN_LIMITS; }
  long getNbBuckets() const { return ivNbBuckets; }
  double getWidth() const { return ivWidth; }  // 0 for buckets with limits of their own
  double getLowestLimit() const { return ivLowest; }
  double getHighestLimit() const { return ivHighest; }
  double getLimit(long number) const;  // between this bucket and the next: 0 to getNbBuckets()
  long bucketOf(double value) const;

  // ---- Counts ---------------------------------------------------------------------------------------------
  void count(double value, long frequency);
  void add(long number, Counts counts);
  Counts at(long number) const;                // zeros for a number without a bucket
  std::vector<long> getFilledBuckets() const;  // the numbers of those that have values, of any histogram
  long getSumOfFrequencies() const;
  void clear();

  // For hot loops: the flat lists, if there are any. Bucket n lies between the limits n - 1 and n; the other
  // lists go by bucket number.
  std::span<const double> getListedLimits() const { return ivLimits; }
  std::span<const long> getListedFrequencies() const { return ivFrequencies; }
  std::span<const double> getListedValuesSums() const { return ivValuesSums; }
  std::span<const double> getListedSquaresSums() const { return ivSquaresSums; }

private:
  long cellOf(double value, bool warns) const;
  void addUnlisted(long number, long frequency, double valuesSum, double squaresSum);

  enum { NONE, EQUAL, OWN_LIMITS, GRID } ivKind = NONE;
  long ivNbBuckets = 0;
  double ivLowest = 0, ivHighest = 0, ivWidth = 0;

  std::vector<double> ivLimits;
  std::vector<long> ivFrequencies;
  std::vector<double> ivValuesSums, ivSquaresSums;
  std::map<long, Counts> ivUnlisted;  // by number
};

// Every continuous value of every record goes through these three.

// In single precision a decimal limit such as 0.3 belongs to the bucket above it, as it should.
inline long QRVHistogram::bucketOf(double value) const {
  if (ivKind == GRID) [[unlikely]]
    return cellOf(value, false);
  if (ivKind == NONE || value < ivLowest) return 0;
  if (value >= ivHighest) return ivNbBuckets + 1;
  if (ivKind == OWN_LIMITS)
    return std::upper_bound(ivLimits.begin(), ivLimits.end(), value) - ivLimits.begin();
  const auto position = static_cast<float>((value - ivLowest) / ivWidth);
  return position < ivNbBuckets ? 1 + static_cast<long>(position) : ivNbBuckets;
}

inline void QRVHistogram::add(long number, Counts counts) {
  if (ivLimits.empty()) [[unlikely]]
    return addUnlisted(number, counts.frequency, counts.valuesSum, counts.squaresSum);
  ivFrequencies[number] += counts.frequency;
  ivValuesSums[number] += counts.valuesSum;
  ivSquaresSums[number] += counts.squaresSum;
}

inline void QRVHistogram::count(double value, long frequency) {
  const long number = ivKind == GRID ? cellOf(value, true) : bucketOf(value);
  add(number, {frequency, value * frequency, value * value * frequency});
}
