/*
 * Counts records into one set of statistics per field, matched to the fields of the result by
 * index alone, so result and partition must keep the same fields in the same order from
 * construction to the last update.
 */
#include "QRVDBasicPartition.h"

QRVDBasicPartition::QRVDBasicPartition(QRVString itsName, std::vector<QRVDiscreteStatistics> discrete,
                                       std::vector<QRVContinuousStatistics> continuous)
    : name(std::move(itsName)),
      discreteStatistics(std::move(discrete)),
      continuousStatistics(std::move(continuous)) {}

QRVDBasicPartition::QRVDBasicPartition(QRVString itsName, const QRVDResult &result)
    : name(std::move(itsName)), discreteStatistics(result.getDiscreteFields().size()) {
  for (const auto &[field, usage] : result.getContinuousFields()) {
    const QRVContinuousStatistics *all = field->getContStatistics();
    // A field without statistics gets an empty layout instead of being skipped, which would shift
    // the statistics of all fields behind it.
    continuousStatistics.emplace_back(all ? all->getLayout() : QRVBucketLayout());
  }
}

void QRVDBasicPartition::updateStatistics(const QRVDResult &result) {
  for (size_t i = 0; i < discreteStatistics.size(); ++i) {
    const QRVField &field = *result.getDiscreteFields()[i].field;
    // Invalid values are passed on too, with the flag that marks them.
    discreteStatistics[i].update(field.getIndexValue(), field.isValidValue());
  }
  for (size_t i = 0; i < continuousStatistics.size(); ++i) {
    const QRVNumericField &field = *result.getContinuousFields()[i].field;
    continuousStatistics[i].update(field.getRealValue(), field.isValidValue());
  }
}

void QRVDBasicPartition::completeStatistics() {
  for (QRVDiscreteStatistics &statistics : discreteStatistics) statistics.complete = true;
  for (QRVContinuousStatistics &statistics : continuousStatistics) statistics.complete();
}

// Every field sees the same records, so the largest total is taken, not the sum; without
// statistics it is 0.
long QRVDBasicPartition::getFrequency() const {
  long frequency = 0;
  for (const auto &statistics : discreteStatistics)
    frequency = std::max(frequency, statistics.totalFrequency);
  for (const auto &statistics : continuousStatistics)
    frequency = std::max(frequency, statistics.getTotalFrequency());
  return frequency;
}
