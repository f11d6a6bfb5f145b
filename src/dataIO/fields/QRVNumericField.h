// The field of a numeric column. Its values are discrete, each counted for itself, or continuous, with a
// histogram; a QRV_NUMERIC field starts as discrete and turns continuous with the first value too many.
#pragma once

#include <cmath>

#include "QRVContinuousStatistics.h"
#include "QRVField.h"

// What happens to values outside the field's limits.
enum QRV_OutlierTreatment : int {
  QRV_AS_IS = 0,
  QRV_INCREASING_BUCKET = 1,  // as they are, in buckets that grow outwards; only stored results have it
  QRV_AS_MISSING = 2,
  QRV_AS_EXTREME = 3,  // they become the nearer limit
};

class QRV_EXPORT QRVNumericField : public QRVField {
public:
  explicit QRVNumericField(const QRVString &name, QRV_FieldType type = QRV_NUMERIC);

  // Numbers further from 0 would make the sums of squares infinite: they are no values, and no limits.
  static bool canHold(double value) { return std::abs(value) <= 1e140; }

  // ---- The value of the current record --------------------------------------------------------------------
  void setValue(double value) {
    if (!canHold(value)) return setMissing();
    ivValue = value;
    ivValid = true;
    ivIndexCached = false;
  }
  void setMissing();  // or the replacement of missing values

  QRVString getStringValue() const override;
  double getRealValue() const override { return ivCycleLength > 0 ? onCycle(ivValue) : ivValue; }
  // The value after the outlier treatment; nothing for a missing one.
  std::optional<double> getOutlierValue() const {
    return ivValid ? getOutlierValueOfValue(getRealValue()) : std::nullopt;
  }
  std::optional<double> getOutlierValueOfValue(double value) const;

  // ---- All values -----------------------------------------------------------------------------------------
  std::vector<QRVString> getAllStringValues() const override;
  std::vector<double> getAllRealValues() const;           // by value index
  void setValueRange(const std::vector<double> &values);  // closes it on these values, in this order
  // What is below the lower or above the upper limit is an outlier. Equal limits are none.
  void setLimits(double lower, double upper);
  bool hasLimits() const { return ivLowerLimit < ivUpperLimit; }
  double getLowerLimit() const { return ivLowerLimit; }
  double getUpperLimit() const { return ivUpperLimit; }
  void setOutlierTreatment(QRV_OutlierTreatment treatment) { ivOutlierTreatment = treatment; }
  QRV_OutlierTreatment getOutlierTreatment() const { return ivOutlierTreatment; }
  // Values that differ by the length are the same, such as hours of the day. 0: not cyclic.
  short setCycle(double begin, double length);
  double getCycleBegin() const { return ivCycleBegin; }
  double getCycleLength() const { return ivCycleLength; }

  // ---- Statistics of continuous values --------------------------------------------------------------------
  // They take one pass or two, as QRVContinuousStatistics tells. An update counts the current value.
  void initContStatistics();
  void updateContStatistics();
  void completeContStatistics();
  bool secondPassNeeded() const;  // as far as the first has seen the data
  void updateContStatistics2();
  void completeContStatistics2();
  const QRVContinuousStatistics *getContStatistics() const { return ivContStatistics.get(); }  // null: none
  using QRVField::setStatistics;
  void setStatistics(const QRVContinuousStatistics &statistics);
  void forceContinuous() override;  // with the frequencies that were counted so far

  // Of either kind of statistics; nothing when there are none.
  struct Summary {
    long count = 0;
    double mean = 0, variance = 0, minimum = 0, maximum = 0;
  };
  std::optional<Summary> numericStats() const;

private:
  long findIndex() const override;
  double onCycle(double value) const;

  double ivValue = 0;
  double ivLowerLimit = 0, ivUpperLimit = 0;
  QRV_OutlierTreatment ivOutlierTreatment = QRV_AS_IS;
  double ivCycleBegin = 0, ivCycleLength = 0;
  std::unique_ptr<QRVContinuousStatistics> ivContStatistics;
};
