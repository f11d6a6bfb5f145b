// The field of a numeric column. Its values are discrete, each counted for itself, or continuous, with a
// histogram; a QRV_NUMERIC field starts as discrete and turns continuous with the first value too many.
#pragma once

#include <cmath>
#include <limits>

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
  // Where values are kept without their validity, as in work files, this one stands for a missing value.
  static constexpr double MissingMarker = std::numeric_limits<double>::min();

  // A type that is not numeric is QRV_NUMERIC.
  explicit QRVNumericField(const QRVString &name, QRV_FieldType type = QRV_NUMERIC,
                           std::unique_ptr<QRVFieldDescr> descr = nullptr);
  // For output, with as many digits as the width has; a width below 1 is 12.
  QRVNumericField(const QRVString &name, long width, QRV_FieldType type);
  // Reads the field's par form. A negative rc has been raised.
  QRVNumericField(short &rc, QRVBuffer &in, const QRVString &name, QRV_FieldType type,
                  std::unique_ptr<QRVFieldDescr> descr = nullptr);
  static std::unique_ptr<QRVNumericField> constant(double value);  // without a name or value indexes

  void setFieldType(QRV_FieldType type);  // the statistics stay as they are
  void forceDiscrete() { setFieldType(QRV_DISCRETE_NUMERIC); }
  void setComputation(std::unique_ptr<QRVComputation<double>> computation) {
    computeWith(std::move(computation));
  }
  bool updateComputedValue(QRV_ComputationState state) override;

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
  void setRealValue(double value, bool valid) {
    if (valid) {
      setValue(value);
    } else {
      setMissing();
    }
  }
  void setValueAndValidate(double value) { setRealValue(value, value != MissingMarker); }
  // Returns it; when no value has it, UnknownValue, and the value is missing.
  long setValueByIndex(long index);

  QRVString getStringValue() const override;
  double getRealValue() const final { return ivCycleLength > 0 ? onCycle(ivValue) : ivValue; }
  double getRealValueOriginal() const { return ivValue; }  // as it was set, whatever the cycle
  double getValueOrMarker() const { return ivValid ? ivValue : MissingMarker; }
  long putValue(std::span<char> place, bool cLocale) const override;
  void setPrecision(long digits) { ivPrecision = digits; }  // that putValue writes at most
  // The value after the outlier treatment; nothing for a missing one.
  std::optional<double> getOutlierValue() const {
    if (!isValidValue()) return std::nullopt;
    if (ivOutlierTreatment == QRV_AS_IS) return getRealValue();
    return getOutlierValueOfValue(getRealValue());
  }
  std::optional<double> getOutlierValueOfValue(double value) const;
  // What is below the first or above the second is an outlier: the limits of the field when it has absolute ones, else
  // those of its histogram. Equal ones are none.
  std::pair<double, double> getOutlierLimits() const;
  // The index of the value as it is; nothing when the value is missing, or counts so as an outlier.
  std::optional<long> getOutlierIndexValue() const {
    const long index = getIndexValue();
    return getOutlierValue() ? std::optional(index) : std::nullopt;
  }

  // ---- All values -----------------------------------------------------------------------------------------
  std::vector<QRVString> getAllStringValues() const override;
  std::vector<double> getAllRealValues() const override;
  QRVString getDescriptionOfValue(long value) const;      // or the number itself
  void setValueRange(const std::vector<double> &values);  // closes it on these values, in this order
  // Equal limits are none.
  void setLimits(double lower, double upper);
  bool hasLimits() const { return ivBuckets.hasRange(); }
  double getLowerLimit() const { return ivBuckets.lowestLimit; }
  double getUpperLimit() const { return ivBuckets.highestLimit; }
  void setOutlierTreatment(QRV_OutlierTreatment treatment) { ivOutlierTreatment = treatment; }
  QRV_OutlierTreatment getOutlierTreatment() const { return ivOutlierTreatment; }
  // Values that differ by the length are the same, such as hours of the day. 0: not cyclic.
  short setCycle(double begin, double length);
  double getCycleBegin() const { return ivCycleBegin; }
  double getCycleLength() const { return ivCycleLength; }

  // ---- Statistics of continuous values --------------------------------------------------------------------
  // They take one pass or two, as QRVContinuousStatistics tells. An update counts the current value.
  void initStatistics() override;
  void updateStatistics() override;
  void completeStatistics() override;
  // The buckets of the statistics to come. Their lowest and highest limit are the limits of the field.
  void setBucketLayout(QRVBucketLayout layout) { ivBuckets = std::move(layout); }
  const QRVBucketLayout &getBucketLayout() const { return ivBuckets; }
  bool hasOwnBuckets() const { return hasLimits() || !ivBuckets.limits.empty() || ivBuckets.width > 0; }
  QRVBucketLayout layoutByData() const;  // for a field that has none
  void initContStatistics();
  void updateContStatistics();
  void completeContStatistics();
  bool secondPassNeeded() const;  // as far as the first has seen the data
  void updateContStatistics2();
  bool completeContStatistics2();  // false: one more pass is needed
  const QRVContinuousStatistics *getContStatistics() const { return ivContStatistics.get(); }  // null: none
  QRVContinuousStatistics *getContStatistics() { return ivContStatistics.get(); }
  using QRVField::setStatistics;
  void setStatistics(const QRVContinuousStatistics &statistics);
  short setStatistics(const QRVContinuousStatistics::Stored &stored);  // -2 for numbers that cannot be right
  using QRVField::mergeWith;
  // Adds the continuous statistics of the other field; -2 when that has another name.
  short mergeWith(const QRVNumericField &other, bool secondPass);
  void forceContinuous();  // with the frequencies that were counted so far
  // What these frequencies would be in buckets. Values beyond the two count as missing.
  QRVContinuousStatistics countInBuckets(const QRVBucketLayout &layout, double lowest = -HUGE_VAL,
                                         double highest = HUGE_VAL) const;

  // Of either kind of statistics; nothing when there are none.
  struct Summary {
    long count = 0;
    double mean = 0, variance = 0, minimum = 0, maximum = 0;
  };
  std::optional<Summary> numericStats() const;
  // Of these values, as if the field had no others.
  Summary summarize(std::span<const double> values, std::span<const long> frequencies) const;
  // Begins anew, with buckets as these numbers need them, whatever the field's own.
  void initBucketsFor(const Summary &numbers);

  void writeFieldParFormat(std::ostream &out, bool noNameMapping) const override;

private:
  static constexpr double DefaultPrecision = 12;

  bool isContinuous() const { return ivFieldType == QRV_CONTINUOUS; }
  short readParFormat(QRVBuffer &in);
  short readBucketLayout(QRVBuffer &in);
  void writeSpecificMnbFormat(std::ostream &out) const override;
  long findIndex() const override;
  double onCycle(double value) const;

  double ivValue = 0;
  QRV_OutlierTreatment ivOutlierTreatment = QRV_AS_IS;
  double ivCycleBegin = 0, ivCycleLength = 0;
  std::unique_ptr<QRVContinuousStatistics> ivContStatistics;
  QRVBucketLayout ivBuckets;
  double ivPrecision = DefaultPrecision;
  mutable bool ivFormatWarningGiven = false;
};

// A numeric field that is declared with several values in a record. No source delivers such values.
class QRVMultiNumericField : public QRVNumericField {
public:
  explicit QRVMultiNumericField(const QRVString &name) : QRVNumericField(name) {
    setCardinality(QRV_MULTIPLE);
  }
  std::span<const double> getRealValues() const { return {}; }
};
