// Statistics of partitions, with the quantiles of some fields. This kind of result has only the text form.
#pragma once

#include "QRVDBasicDescrStatsResult.h"

class QRVDDescrStatsQuantResult;

using QRVDPartition = QRVDBasicPartition;

// The quantiles of one field. Any list may be empty.
struct QRV_EXPORT QRVDQuantileResult {
  QRVString fieldName;
  std::vector<double> levels = {};  // from 0 on, increasing
  std::vector<double> values = {};  // one for each level, never decreasing
  std::vector<double> furtherValues1 = {}, furtherValues2 = {};

  // Raises the first of these rules that is broken. Of a continuous field of the owner, all values lie between
  // its extremes.
  short checkParameters(const QRVDDescrStatsQuantResult *owner) const;

  // In a text result file: a line for the name, and one for each list.
  short save(std::ostream &out) const;
  static QRVDQuantileResult read(QRVDTextReader &in);  // from the end of the line before; unchecked

  bool operator==(const QRVDQuantileResult &) const = default;
};

class QRV_EXPORT QRVDDescrStatsQuantResult : public QRVDBasicDescrStatsResult {
public:
  QRVDDescrStatsQuantResult() : QRVDBasicDescrStatsResult(QRV_QUANTILE_STATISTICS) {}
  QRVDDescrStatsQuantResult(short &rc, const QRVString &name, const QRVString &resultFile);
  QRVDDescrStatsQuantResult(short &rc, const QRVString &resultFile);  // reads it
  void resetMembers() override;

  const Partitions &getPartitions() const { return ivPartitions; }
  // Counts the record that the fields hold now. The number behind the last partition's makes a new one.
  short updateStatsWithCreate(const QRVString &partitionName, long partition);

  short addQuantileResult(QRVDQuantileResult quantiles);  // checks them; one for a field
  void removeQuantileResult(const QRVString &fieldName);
  const std::vector<QRVDQuantileResult> &getQuantileResults() const { return ivQuantileResults; }
  const QRVDQuantileResult *getQuantileResult(const QRVString &fieldName) const;  // null for none

  // The field by whose values the records were divided; empty for none.
  const QRVString &getBivarStatsField() const { return ivBivarStatsField; }
  short setBivarStatsField(const QRVString &fieldName);

  using QRVDBasicDescrStatsResult::saveResults;
  using QRVDBasicDescrStatsResult::saveResultsV6;
  short saveResults(QRVUXMLostream &) const override { return QRV_ERROR; }
  short saveResults(std::ostream &out) const { return saveResultsV6(out); }
  short saveResultsV6(std::ostream &out) const override;

private:
  short readText(QRVDTextReader &in) override;

  std::vector<QRVDQuantileResult> ivQuantileResults;
  QRVString ivBivarStatsField;
};
