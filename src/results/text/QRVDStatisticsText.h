// The statistics of one field in a text result file: first those of all records, then those of each partition.
//
//   10 0 6 3                     discrete: records, invalid values, the frequency of each value
//
//   2 6 18                       continuous, once: the buckets and their lowest and highest limit,
//                                or "-3 6 12 18" for three limits, or "0 6" for a width; then perhaps the unit
//   5 23 103 1593.5              then for each: minimum, maximum, sum, sum of squares;
//   10 1 2 3 2 + 5 15.5 ... -    records; by bucket, with the two open ones, the frequencies, "+" and the sums
//                                or "-", the same for the squares. "-1 8" for the frequencies tells only that 8
//                                values are valid.
//
// Version 1 knows neither invalid values nor open buckets nor their sums, and only equal buckets. In 1.0 the
// numbers of records stand in the head of the section instead.
#pragma once

#include <span>

#include "QRVContinuousStatistics.h"
#include "QRVDTextStream.h"
#include "QRVDiscreteStatistics.h"

namespace QRVDStatisticsText {

QRV_EXPORT void saveFrequencies(std::ostream &out, std::span<const long> frequencies);  // without a line end
QRV_EXPORT void saveDiscrField(std::ostream &out, long nbValues,
                               std::span<const QRVDiscreteStatistics *const> statistics);
QRV_EXPORT void saveContField(std::ostream &out, long nbBuckets,
                              std::span<const QRVContinuousStatistics *const> statistics);
void saveLayout(std::ostream &out, const QRVBucketLayout &layout);

enum class Version { V1_0, V1_1, CURRENT };

// Reads the statistics of one field. An operation that returns -2 has raised why the numbers cannot be right;
// a text that is no statistics at all is a failure of the reader.
class Reader {
public:
  Reader(QRVDTextReader &in, Version version, const QRVString &fieldName)
      : ivIn(in), ivVersion(version), ivFieldName(fieldName) {}

  // The number of records counts where the version has none of its own.
  short readDiscrete(long nbValues, long records, QRVDiscreteStatistics &statistics);
  void readLayout();  // once, before the next two in turn
  void readTotals(long records);
  short readBuckets(QRVContinuousStatistics &statistics);

private:
  short readOldBuckets(QRVContinuousStatistics &statistics);
  double readValue();
  std::vector<double> readSums();

  QRVDTextReader &ivIn;
  Version ivVersion;
  QRVString ivFieldName;
  QRVBucketLayout ivLayout;
  QRVContinuousStatistics::Totals ivTotals;
};

}  // namespace QRVDStatisticsText
