// How the records of a node are spread over the values of one feature: a count for each category, or for each
// bucket of a histogram.
#pragma once

#include <cstddef>
#include <cstdint>
#include <iosfwd>
#include <limits>
#include <vector>

#include "export.h"

// The distributions of a whole tree as four flat lists. Saving appends to them; loading takes from them in
// the same order, into distributions of the same shapes.
struct QRVDTreeSavedDistributions {
  std::vector<int32_t> counts;
  std::vector<double> sums, maxima, minima;  // one for each histogram
  size_t countsLoaded = 0, histogramsLoaded = 0;
};

class QRV_EXPORT QRVDTreeDistribution {
public:
  explicit QRVDTreeDistribution(int numCounts) : ivCounts(numCounts) {}
  virtual ~QRVDTreeDistribution() = default;

  void addElem(int id) {  // an id without a count is ignored
    if (static_cast<size_t>(id) < ivCounts.size()) ++ivCounts[id];
  }
  virtual void save(QRVDTreeSavedDistributions &saved) const;
  virtual void load(QRVDTreeSavedDistributions &saved);
  // As a line of a text tree file.
  virtual void print(std::ostream &out) const;
  virtual void read(std::istream &in);

  std::vector<int32_t> ivCounts;
};

// Buckets of equal width from low to high; values beyond them are counted in the first or the last one.
class QRV_EXPORT QRVDTreeContDistribution : public QRVDTreeDistribution {
public:
  QRVDTreeContDistribution(float high, float low, int buckets)
      : QRVDTreeDistribution(buckets), ivHigh(high), ivLow(low) {}

  void addElem(float value);
  // The limits of the buckets, one more than there are. The outer ones reach as far as the values do.
  std::vector<float> limits() const;
  float avg() const { return ivCount > 0 ? static_cast<float>(ivSum / ivCount) : 0; }
  float mmax() const { return ivMax; }
  float mmin() const { return ivMin; }
  void save(QRVDTreeSavedDistributions &saved) const override;
  void load(QRVDTreeSavedDistributions &saved) override;
  void print(std::ostream &out) const override;
  void read(std::istream &in) override;

  // Of the values that were added.
  float ivMax = std::numeric_limits<float>::lowest(), ivMin = std::numeric_limits<float>::max();
  double ivSum = 0;
  int32_t ivCount = 0;

private:
  size_t bucketOf(float value) const;

  float ivHigh, ivLow;
};
