// A filter that gathers the statistics of chosen fields while somebody else reads the records. Each rewind or
// close ends a pass; once the statistics are complete, records pass through without further work.
//
//   if (filter.open() < 0) ...
//   for (bool isComplete = false; !isComplete; filter.rewind()) {
//     while (filter.getNextRecord()) {}
//     isComplete = filter.completedStatsInThisPass();
//   }
#pragma once

#include "QRVDataInput.h"
#include "QRVFieldsStatistics.h"

class QRV_EXPORT QRVInStatisticsFilter : public QRVInputFilter {
public:
  using QRVInputFilter::QRVInputFilter;

  // ---- Before the open ------------------------------------------------------------------------------------
  void defineStatsFields(const std::vector<QRVField *> &fields);  // without a call, all of them
  void setWithStatistics(const Names &names);
  void setWithStatistics(bool gathers) { ivWithStatistics = gathers; }
  // The open leaves the statistics that the fields have, and the first pass adds to them.
  void setStatsAreInitialized(bool areInitialized) { ivStatsAreInitialized = areInitialized; }

  // ---- Passes ---------------------------------------------------------------------------------------------
  short open() override;
  bool getNextRecord() override;
  short rewind() override;
  void close() override;

  // Before the end of the first pass: whether it completes everything, as far as the fields can tell.
  bool completeStatsInNextPass() const;
  // At the end of the first pass, before the rewind: whether no field needs a second one.
  bool completedStatsInThisPass() const;

  // ---- Fields ---------------------------------------------------------------------------------------------
  const std::vector<QRVNumericField *> &getContStatisticsFields() const { return ivContinuousFields; }
  const std::vector<QRVField *> &getDiscrStatisticsFields() const { return ivDiscreteFields; }
  // Tells the filter that the caller has made this field continuous, or any fields. Buckets that are not complete
  // are counted in the next pass.
  void stateChangedToCont(QRVNumericField &field);
  void cleanupChangesToCont();
  short updateStatsFields(QRVFieldsStatistics &statistics);  // copies them into the fields

  // ---- Between processes; each gives null or -2, as QRVFieldsStatistics does ------------------------------
  std::unique_ptr<QRVFieldsStatistics> gatherMergeStatsFromSlaves(int a, int b, int c) const {
    return QRVFieldsStatistics::gatherMergeNewStatsFromSlaves(a, b, c);
  }
  std::unique_ptr<QRVFieldsStatistics> allgatherMergeStats(int a, int b, int c) const {
    return QRVFieldsStatistics::allgatherMergeStatsNew(nullptr, a, b, c);
  }
  short sendStatsToMaster(int a) const { return QRVFieldsStatistics().sendStatsToMaster(a); }
  short broadcastMergedStats(int a, QRVFieldsStatistics &statistics) const {
    return statistics.broadcastMergedStats(a);
  }
  std::unique_ptr<QRVFieldsStatistics> receiveMergedStats(int a) const {
    return QRVFieldsStatistics::receiveMergedStats(a);
  }

private:
  bool isGathering() const { return ivWithStatistics && !ivStatsComplete; }
  void initStatistics();
  void updateStatistics();
  void gatherStats();  // ends a pass

  std::vector<QRVNumericField *> ivContinuousFields;
  std::vector<QRVField *> ivDiscreteFields;
  bool ivWithStatistics = true, ivStatsFieldsDefined = false, ivStatsAreInitialized = false;
  bool ivStatsComplete = true;  // until the open: there is nothing to do
  int ivNbPasses = 0;
};
