// A partition is a group of the records of a result, described by the statistics of every field. Clusters and
// the regions of a prediction are partitions.
#pragma once

#include "QRVDResult.h"

struct QRV_EXPORT QRVDBasicPartition {
  QRVDBasicPartition(QRVString itsName = {}, std::vector<QRVDiscreteStatistics> discrete = {},
                     std::vector<QRVContinuousStatistics> continuous = {});
  // A partition without records, whose histograms have the buckets of the result's fields.
  QRVDBasicPartition(QRVString itsName, const QRVDResult &result);

  QRVDBasicPartition(const QRVDBasicPartition &) = default;
  QRVDBasicPartition(QRVDBasicPartition &&) = default;
  QRVDBasicPartition &operator=(const QRVDBasicPartition &) = default;
  QRVDBasicPartition &operator=(QRVDBasicPartition &&) = default;
  virtual ~QRVDBasicPartition() = default;

  void updateStatistics(const QRVDResult &result);  // counts the record that the result's fields hold now
  void completeStatistics();                        // after the last one
  long getFrequency() const;                        // the number of its records

  QRVString name;
  // In the order of the result's fields.
  std::vector<QRVDiscreteStatistics> discreteStatistics;
  std::vector<QRVContinuousStatistics> continuousStatistics;
};
