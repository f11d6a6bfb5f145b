// A filter that gathers the statistics of chosen fields while somebody else reads the records. Each rewind or
// close ends a pass; once the statistics are complete, records pass through without further work.
#pragma once

#include "QRVDataInput.h"

class QRV_EXPORT QRVInStatisticsFilter : public QRVInputFilter {
public:
  explicit QRVInStatisticsFilter(QRVDataInput &input) : QRVInputFilter(input) {}

  void setWithStatistics(const std::vector<QRVField *> &fields);  // without a call, all of them

  short open() override;
  bool getNextRecord() override;
  short rewind() override;
  void close() override;

  // Before the end of the first pass: whether it completes everything, as far as the fields can tell.
  bool completeStatsInNextPass() const;
  // At the end of the first pass, before the rewind: whether no field needs a second one.
  bool completedStatsInThisPass() const;

private:
  void updateStatistics();
  void moveContinuousFields();
  void endPass();

  std::vector<QRVNumericField *> ivContinuousFields;
  std::vector<QRVField *> ivDiscreteFields;
  bool ivFieldsChosen = false, ivStatsComplete = false;
  int ivNbPasses = 0;
};
