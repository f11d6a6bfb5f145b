// How often each value of a discrete field occurs, by the index that the field gives its values.
#pragma once

#include <algorithm>
#include <iosfwd>
#include <numeric>
#include <span>
#include <vector>

#include "QRVString.h"
#include "export.h"

struct QRV_EXPORT QRVDiscreteStatistics {
  std::vector<long> frequencies = {};  // by value index; may end before the field's last value
  long outOfRange = 0;                 // values without an index
  long totalFrequency = 0;             // records, with and without a value
  bool complete = false;

  void update(long index, bool valid, long count = 1) {
    totalFrequency += count;
    if (!valid) return;
    if (index < 0) {
      outOfRange += count;
      return;
    }
    if (static_cast<size_t>(index) >= frequencies.size()) frequencies.resize(index + 1);
    frequencies[index] += count;
  }

  void updateRemove(long index, bool valid, long count = 1) { update(index, valid, -count); }

  // Takes the counts of a stored model, which are complete. Returns -2 and stays empty when they cannot be
  // right. The name is for that message; it may be empty.
  short set(std::vector<long> storedFrequencies, long storedOutOfRange, long total,
            const QRVString &fieldName);

  long getFrequency(long index) const {
    return static_cast<size_t>(index) < frequencies.size() ? frequencies[index] : 0;
  }
  long getSumOfFrequencies() const { return std::accumulate(frequencies.begin(), frequencies.end(), 0L); }
  long getNumberOfValues() const {  // that occur
    return std::count_if(frequencies.begin(), frequencies.end(),
                         [](long frequency) { return frequency > 0; });
  }
  long missing() const { return totalFrequency - outOfRange - getSumOfFrequencies(); }
  // The index of the most frequent value, the first one of equals; -1 without values.
  long getMode() const {
    return frequencies.empty()
               ? -1
               : std::max_element(frequencies.begin(), frequencies.end()) - frequencies.begin();
  }
};

// For people.
QRV_EXPORT std::ostream &operator<<(std::ostream &out, const QRVDiscreteStatistics &statistics);

// The sum of counts from outside, which may be anything: the largest number stands for all beyond it.
QRV_EXPORT long qrvSumOfCounts(std::span<const long> counts, long start = 0);
