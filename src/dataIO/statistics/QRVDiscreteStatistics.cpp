#include "QRVDiscreteStatistics.h"

#include <limits>
#include <ostream>

#include "QRVDMessages.h"

short QRVDiscreteStatistics::set(std::vector<long> storedFrequencies, long storedOutOfRange, long total,
                                 const QRVString &fieldName) {
  *this = {.complete = true};
  const auto refuse = [&fieldName](int32_t message, const QRVInserts &inserts) {
    if (!fieldName.isEmpty()) qrvRefuse(2110, {fieldName});
    return qrvRefuse(message, inserts);
  };
  for (const long frequency : storedFrequencies)
    if (frequency < 0) return refuse(2051, {frequency});
  if (storedOutOfRange < 0) return refuse(2082, {storedOutOfRange});
  const long sum = qrvSumOfCounts(storedFrequencies, storedOutOfRange);
  if (sum > total) return refuse(2083, {sum, total});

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

long qrvSumOfCounts(std::span<const long> counts, long start) {
  for (const long count : counts)
    if (__builtin_add_overflow(start, count, &start)) return std::numeric_limits<long>::max();
  return start;
}
