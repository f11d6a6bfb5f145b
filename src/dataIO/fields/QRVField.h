// A field holds one column of the current record. A cursor puts the values in, record by record; engines,
// filters and results read them: as text, as number, or as value index, which numbers the distinct values
// from 0 in the order in which they are met.
//
// A field also keeps what is learned of the whole column: its values, their statistics, and the texts that a
// name mapping gives them. The fields belong to the cursor that fills them.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

#include "QRVDiscreteStatistics.h"
#include "QRVHashTable.h"
#include "QRVString.h"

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
  QRV_FieldType getFieldType() const { return ivFieldType; }
  bool isNumeric() const { return qrvIsNumeric(ivFieldType); }
  static constexpr QRV_FieldDataType fieldTypeToDataType(QRV_FieldType type) {
    if (qrvIsNumeric(type)) return QRV_REAL_DATA;
    return type == QRV_CATEGORICAL || type == QRV_BINARY ? QRV_TEXT_DATA : QRV_OTHER_DATA;
  }

  // ---- The value of the current record --------------------------------------------------------------------
  bool isValidValue() const { return ivValid; }  // false: the value is missing
  void setValidity(bool valid) {  // no replacement takes the place of a value that is made missing so
    ivValid = valid;
    ivIndexCached = false;
  }
  virtual QRVString getStringValue() const = 0;
  virtual double getRealValue() const = 0;
  // Gives a new value the next index as long as the value range is open.
  long getIndexValue() const {
    if (!ivIndexCached) {
      ivIndex = ivValid ? findIndex() : MissingValue;
      ivIndexCached = true;
    }
    return ivIndex;
  }
  // Puts a text in the place of every missing value.
  void setReplacementOfMissingValues(std::optional<QRVString> text) { ivReplacement = std::move(text); }
  const std::optional<QRVString> &getReplacementOfMissingValues() const { return ivReplacement; }

  // ---- All values -----------------------------------------------------------------------------------------
  // At most so many values get an index; all others are out of range. A QRV_NUMERIC field turns continuous
  // instead.
  long getMaxNbOfDiscreteValues() const { return ivMaxNbOfDiscreteValues; }
  void setMaxNbOfDiscreteValues(long maximum) { ivMaxNbOfDiscreteValues = maximum; }
  long getNbValues() const;                       // that have an index; -1 without a table of values
  long lookupValue(const QRVString &text) const;  // its index, or UnknownValue
  virtual std::vector<QRVString> getAllStringValues() const = 0;  // by value index
  void closeValueRange() { ivValueRangeClosed = true; }           // new values get no index any more

  // ---- What people call the values ------------------------------------------------------------------------
  // Descriptions are given, or come from a name mapping. A value without one describes itself.
  void setNameMapping(const QRVDNameMapping *mapping);
  const QRVDNameMapping *getNameMapping() const { return ivNameMapping; }
  void setDescriptions(std::vector<QRVString> descriptions);  // by value index; they hold over the mapping
  std::optional<QRVString> getDescriptionOfIndex(long index) const;  // nothing: no value has the index
  std::vector<QRVString> getAllDescriptions() const;                 // by value index
  std::vector<QRVString> getAllDescriptionsOnly() const;             // empty for a field without descriptions

  // ---- Frequencies ----------------------------------------------------------------------------------------
  void initDiscrStatistics();
  // Counts the current value. Returns true when that made the field continuous.
  bool updateDiscrStatistics();
  void completeDiscrStatistics();  // and closes the value range
  const QRVDiscreteStatistics *getDiscrStatistics() const { return ivDiscrStatistics.get(); }  // null: none
  // Returns -2 and changes nothing when there are more frequencies than values.
  short setStatistics(const QRVDiscreteStatistics &statistics);

protected:
  QRVField(const QRVString &name, QRV_FieldType type) : ivName(name), ivFieldType(type) {}

  virtual long findIndex() const = 0;  // of the current value, which is valid
  virtual void forceContinuous() {}    // of a QRV_NUMERIC field with too many values

  // What findIndex answers: the index of a text or number among the field's values.
  template <class Value>
  long indexOf(const Value &value) const {
    if (!ivValues) return UnknownValue;
    if (ivValueRangeClosed || ivMaxNbExceeded) {
      const long index = ivValues->lookup(value);
      return ivMaxNbExceeded && index >= ivMaxNbOfDiscreteValues ? UnknownValue : index;
    }
    return ivValues->convert(value);
  }
  // Closes the value range on these values. Those that were counted keep their frequency under the new index.
  void replaceValues(std::unique_ptr<QRVHashTable> values);

  QRVString ivName;
  std::optional<QRVString> ivAlias;
  QRV_FieldType ivFieldType;

  bool ivValid = false;
  mutable bool ivIndexCached = false;
  mutable long ivIndex = MissingValue;
  std::optional<QRVString> ivReplacement;

  std::unique_ptr<QRVHashTable> ivValues;  // null: the field is continuous
  long ivMaxNbOfDiscreteValues = 100;
  bool ivMaxNbExceeded = false, ivValueRangeClosed = false;
  const QRVDNameMapping *ivNameMapping = nullptr;
  std::unique_ptr<QRVDiscreteStatistics> ivDiscrStatistics;

private:
  const std::vector<QRVString> &descriptions() const;

  std::vector<QRVString> ivGivenDescriptions;
  mutable std::vector<QRVString> ivMappedDescriptions;  // of the values that were known when it was read
};
