#include "QRVDiscreteStatistics.h"

#include "QRVMsg.h"

short QRVDiscreteStatistics::set(std::vector<long> storedFrequencies, long storedOutOfRange, long total,
                                 const QRVString &fieldName) {
  *this = {.complete = true};
  const auto refuse = [&fieldName](int32_t message, const QRVInserts &inserts) {
    if (!fieldName.isEmpty()) QRVMsg::exception(QRV_ERROR, QRV_DATA_ACCESS, 2110, {fieldName});
    return QRVMsg::exception(QRV_ERROR, QRV_DATA_ACCESS, message, inserts);
  };
  for (const long frequency : storedFrequencies)
    if (frequency < 0) return refuse(2051, {frequency});
  if (storedOutOfRange < 0) return refuse(2082, {storedOutOfRange});
  const long sum = std::reduce(storedFrequencies.begin(), storedFrequencies.end(), storedOutOfRange);
  if (sum > total) return refuse(2083, {sum, total});

  frequencies = std::move(storedFrequencies);
  outOfRange = storedOutOfRange;
  totalFrequency = total;
  return 0;
}
