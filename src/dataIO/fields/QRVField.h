// A field holds one column of the current record. A cursor puts the values in, record by record; engines,
// filters and results read them: as text, as number, or as value index, which numbers the distinct values
// from 0 in the order in which they are met.
//
// A field also keeps what is learned of the whole column: its values, their statistics, and the texts that a
// name mapping gives them. The fields belong to the cursor that fills them.
#pragma once

#include <cstdint>
#include <iosfwd>
#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "QRVDiscreteStatistics.h"
#include "QRVFieldDescr.h"
#include "QRVHashTable.h"
#include "QRVString.h"

class QRVBuffer;
class QRVDNameMapping;

// What a field's values are. The numbers stand in parameter files and never change.
enum QRV_FieldType : int32_t {
  QRV_CATEGORICAL = 0,
  QRV_CONTINUOUS = 1,
  QRV_DISCRETE_NUMERIC = 2,
  QRV_FROM_COLUMN = 3,  // the column's SQL type decides; no field has it
  QRV_NUMERIC = 4,      // the data decides: discrete as long as there are not too many values
  QRV_BINARY = 5,
};

// Fields of these types are QRVNumericField, all others QRVCategoricalField.
constexpr bool qrvIsNumeric(QRV_FieldType type) {
  return type == QRV_CONTINUOUS || type == QRV_DISCRETE_NUMERIC || type == QRV_NUMERIC;
}

// How the values of a field are held.
enum QRV_FieldDataType : int { QRV_TEXT_DATA, QRV_REAL_DATA, QRV_OTHER_DATA };

// How many values a record has in a field.
enum QRV_Cardinality : int { QRV_SINGLE, QRV_MULTIPLE };

class QRV_EXPORT QRVField {
public:
  static constexpr long MissingValue = -2;  // the index of a record without a value
  static constexpr long UnknownValue = -1;  // of a value that has no index of its own

  virtual ~QRVField() = default;
  QRVField(const QRVField &) = delete;
  QRVField &operator=(const QRVField &) = delete;

  const QRVString &getName() const { return ivName; }
  // What users call the field: its alias, or its name when it has none.
  const QRVString &getDisplayName() const { return ivAlias ? *ivAlias : ivName; }
  void setAlias(const QRVString &alias);  // the name itself is no alias
  const std::optional<QRVString> &getAlias() const { return ivAlias; }
  QRV_FieldType getFieldType() const { return ivFieldType; }
  bool isNumeric() const { return qrvIsNumeric(ivFieldType); }
  static constexpr QRV_FieldDataType fieldTypeToDataType(QRV_FieldType type) {
    if (qrvIsNumeric(type)) return QRV_REAL_DATA;
    return type == QRV_CATEGORICAL || type == QRV_BINARY ? QRV_TEXT_DATA : QRV_OTHER_DATA;
  }

  bool isOrdered() const { return isNumeric(); }
  QRV_Cardinality getCardinality() const { return ivCardinality; }
  void setCardinality(QRV_Cardinality cardinality) { ivCardinality = cardinality; }

  // ---- Where the values come from -------------------------------------------------------------------------
  QRVFieldDescr *getFieldDescr() const { return ivFieldDescr.get(); }  // null: none
  void setFieldDescr(std::unique_ptr<QRVFieldDescr> descr);            // in place of a computation, too
  long getFieldWidth() const { return ivFieldDescr ? ivFieldDescr->getWidth() : 0; }
  bool isComputed() const { return ivIsComputed; }
  bool nonLocalCompField() const { return ivIsNonLocal; }
  // Of a computed field; returns whether its value is valid now.
  virtual bool updateComputedValue(QRV_ComputationState state) = 0;

  // ---- The value of the current record --------------------------------------------------------------------
  bool isValidValue() const { return ivValid | ivAllValuesValid; }  // false: the value is missing
  void setValidity(bool valid) {  // a value that this makes missing is not replaced
    ivValid = valid;
    ivIndexCached = false;
  }
  // While this holds, a missing value counts as 0 or as the empty text.
  void allValuesAreValid(bool areValid) {
    ivAllValuesValid = areValid;
    ivIndexCached = false;
  }
  virtual QRVString getStringValue() const = 0;
  virtual double getRealValue() const = 0;
  // Gives a new value the next index as long as the value range is open.
  long getIndexValue() const {
    if (!ivIndexCached) {
      ivIndex = isValidValue() ? findIndex() : MissingValue;
      ivIndexCached = true;
    }
    return ivIndex;
  }
  // The index that the value of another field has among those of this one, which learns nothing by it.
  long getIndexValue(const QRVField &other) const;
  // Writes the value to the left of the field's width, or of as much of it as the place has, and fills up with
  // blanks. All is blank for a missing value and for one that does not fit. Returns the bytes written, or -1 for a
  // number that does not fit. cLocale: with '.' as the decimal point, and not that of the thread's locale.
  virtual long putValue(std::span<char> place, bool cLocale) const = 0;
  // Puts a text in the place of every missing value.
  void setReplacementOfMissingValues(std::optional<QRVString> text) { ivReplacement = std::move(text); }
  const std::optional<QRVString> &getReplacementOfMissingValues() const { return ivReplacement; }

  // ---- All values -----------------------------------------------------------------------------------------
  // At most this many values get an index; all others are out of range. A QRV_NUMERIC field turns continuous
  // instead.
  long getMaxNbOfDiscreteValues() const { return ivMaxNbOfDiscreteValues; }
  void setMaxNbOfDiscreteValues(long maximum) { ivMaxNbOfDiscreteValues = maximum; }
  long getNbValues() const;                       // that have an index; -1 without a table of values
  long lookupValue(const QRVString &text) const;  // its index, or UnknownValue
  virtual std::vector<QRVString> getAllStringValues() const = 0;  // by value index
  virtual std::vector<double> getAllRealValues() const = 0;       // of categories: their indexes
  void closeValueRange() { ivValueRangeClosed = true; }           // new values get no index any more
  void openValueRange() {
    ivValueRangeClosed = false;
    ivIndexCached = false;
  }
  bool valueRangeIsClosed() const { return ivValueRangeClosed; }
  const QRVHashTable *getHashTable() const { return ivValues.get(); }  // null: continuous, or a constant
  void updateHashTable(const QRVHashTable &table);                     // takes its values with their indexes

  // ---- What people call the values ------------------------------------------------------------------------
  // Descriptions are given, or come from a name mapping. A value without one describes itself.
  void setNameMapping(const QRVDNameMapping *mapping);
  const QRVDNameMapping *getNameMapping() const { return ivNameMapping; }
  void setDescriptions(std::vector<QRVString> descriptions);  // by value index; they hold over the mapping
  std::optional<QRVString> getDescriptionOfIndex(long index) const;  // nothing: no value has the index
  std::vector<QRVString> getAllDescriptions() const;                 // by value index
  std::vector<QRVString> getAllDescriptionsOnly() const;             // empty for a field without descriptions

  // ---- Statistics -----------------------------------------------------------------------------------------
  // A pass gathers the kind of statistics that the field's type calls for. Only its init makes some to update.
  virtual void initStatistics() { initDiscrStatistics(); }
  virtual void updateStatistics() { updateDiscrStatistics(); }
  virtual void completeStatistics() { completeDiscrStatistics(); }

  void initDiscrStatistics();
  // Counts the current value. Returns true when that made the field continuous.
  bool updateDiscrStatistics();
  void completeDiscrStatistics();  // and closes the value range
  const QRVDiscreteStatistics *getDiscrStatistics() const { return ivDiscrStatistics.get(); }  // null: none
  bool hasCompleteStatistics() const { return !ivMaxNbExceeded; }  // no value was one too many
  // Both return -2 and change nothing when there are more frequencies than values. Other counts that cannot be right
  // give -2 and empty statistics.
  short setStatistics(const QRVDiscreteStatistics &statistics);
  short setStatistics(std::vector<long> frequencies, long outOfRange, long total);
  short mergeWith(const QRVField &other);  // adds its frequencies; -2 when it has another name

  // ---- As text; QRVFieldText.h tells the forms ------------------------------------------------------------
  virtual void writeFieldParFormat(std::ostream &out, bool noNameMapping) const;
  void writeFieldMnbFormat(std::ostream &out) const;

protected:
  QRVField(const QRVString &name, QRV_FieldType type, std::unique_ptr<QRVFieldDescr> descr)
      : ivName(name), ivFieldType(type), ivFieldDescr(std::move(descr)) {}
  template <class Value>
  void computeWith(std::unique_ptr<QRVComputation<Value>> computation) {
    ivIsComputed = true;
    ivIsNonLocal = computation->isNonLocal();
    ivFieldDescr = std::move(computation);
  }
  template <class Value>
  bool compute(Value &value, QRV_ComputationState state) {
    if (ivIsComputed) setValidity(static_cast<QRVComputation<Value> &>(*ivFieldDescr).eval(value, state));
    return ivValid;
  }
  long putText(std::span<char> place, std::string_view text) const;
  short checkSameName(const QRVField &other) const;
  virtual void writeSpecificMnbFormat(std::ostream &out) const = 0;

  virtual long findIndex() const = 0;  // of the current value, which is valid

  // What findIndex answers: the index of a text or number among the field's values.
  template <class Value>
  long indexOf(const Value &value) const {
    if (!ivValues) return UnknownValue;
    return ivValueRangeClosed || ivMaxNbExceeded ? unlessTooMany(ivValues->lookup(value))
                                                 : ivValues->convert(value);
  }
  long unlessTooMany(long index) const {
    return ivMaxNbExceeded && index >= ivMaxNbOfDiscreteValues ? UnknownValue : index;
  }
  // Closes the value range on these values. Those that were counted keep their frequency under the new index.
  void replaceValues(std::unique_ptr<QRVHashTable> values);

  QRVString ivName;
  std::optional<QRVString> ivAlias;
  QRV_FieldType ivFieldType;

  bool ivValid = false, ivAllValuesValid = false;
  mutable bool ivIndexCached = false;
  mutable long ivIndex = MissingValue;
  std::optional<QRVString> ivReplacement;

  std::unique_ptr<QRVHashTable> ivValues;  // null: the field is continuous
  long ivMaxNbOfDiscreteValues = 100;
  bool ivMaxNbExceeded = false, ivValueRangeClosed = false;
  const QRVDNameMapping *ivNameMapping = nullptr;
  std::unique_ptr<QRVDiscreteStatistics> ivDiscrStatistics;
  std::vector<long> ivIndexMap;  // by stable index: the value index, where it is known

private:
  const std::vector<QRVString> &descriptions() const;
  void takeValues(std::unique_ptr<QRVHashTable> values);
  void exceedMaximum();
  short checkHashTable(long nbFrequencies) const;

  QRV_Cardinality ivCardinality = QRV_SINGLE;
  std::unique_ptr<QRVFieldDescr> ivFieldDescr;
  // The descriptor is a QRVComputation of the field's values.
  bool ivIsComputed = false, ivIsNonLocal = false;

  std::vector<QRVString> ivGivenDescriptions;
  mutable std::vector<QRVString> ivMappedDescriptions;  // of the values that were known when it was read
};
