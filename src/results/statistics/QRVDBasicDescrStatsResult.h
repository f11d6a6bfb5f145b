// A result that divides the records into groups, and describes each group by the statistics of its records.
#pragma once

#include "QRVDResult.h"

// One group: statistics of every field of the result, in the order of the result's fields.
struct QRV_EXPORT QRVDBasicPartition {
  QRVString name;
  std::vector<QRVDiscreteStatistics> discreteStatistics;
  std::vector<QRVContinuousStatistics> continuousStatistics;

  long getFrequency() const;  // the number of its records
};

class QRV_EXPORT QRVDBasicDescrStatsResult : public QRVDResult {
protected:
  using QRVDResult::QRVDResult;

  // Refuses statistics that do not fit those of the result's fields.
  short checkPartition(const QRVDBasicPartition &partition) const;
  void savePartitionXML(QRVUXMLostream &out, const QRVDBasicPartition &partition) const;
};
