/*
 * Takes in the counts of a stored discrete field after checking them, prints such counts, and
 * offers the sum without overflow that those checks and the continuous statistics rely on.
 */
#include "QRVDiscreteStatistics.h"

#include <limits>
#include <ostream>

#include "QRVDMessages.h"
#include "QRVMessages.h"

short QRVDiscreteStatistics::set(std::vector<long> storedFrequencies, long storedOutOfRange, long total,
                                 const QRVString &fieldName) {
  *this = {.complete = true};
  const auto refuse = [&fieldName](msg::Number message, const QRVInserts &inserts) {
    if (!fieldName.isEmpty()) qrvRefuse(msg::discreteStatisticsNotUsable, {fieldName});
    return qrvRefuse(message, inserts);
  };
  for (const long frequency : storedFrequencies)
    if (frequency < 0) return refuse(msg::frequencyNegative, {frequency});
  if (storedOutOfRange < 0) return refuse(msg::outOfRangeCountNegative, {storedOutOfRange});
  // Comes after the sign checks, since a negative count could hide one that is too large. Counts 4
  // and 5 with 2 out of range give 11: a total of 10 is refused, while 12 leaves one record
  // without a value.
  const long sum = qrvSumOfCounts(storedFrequencies, storedOutOfRange);
  if (sum > total) return refuse(msg::discreteCountsAboveTotal, {sum, total});

  frequencies = std::move(storedFrequencies);
  outOfRange = storedOutOfRange;
  totalFrequency = total;
  return 0;
}

std::ostream &operator<<(std::ostream &out, const QRVDiscreteStatistics &statistics) {
  out << "Total frequency:    " << statistics.totalFrequency << '\n';
  out << "Sum of frequencies: " << statistics.getSumOfFrequencies() << '\n';
  out << "Complete:           " << statistics.complete << '\n';
  out << "Out of range freq.: " << statistics.outOfRange << '\n';
  out << "Most frequent index:" << statistics.getMode() << '\n';
  for (size_t i = 0; i < statistics.frequencies.size(); ++i)
    out << i << ": " << statistics.frequencies[i] << '\n';
  return out;
}

// Stops at the first overflow, as a wrapped sum could turn negative and pass for less than a
// total.
long qrvSumOfCounts(std::span<const long> counts, long start) {
  for (const long count : counts)
    if (__builtin_add_overflow(start, count, &start)) return std::numeric_limits<long>::max();
  return start;
}
