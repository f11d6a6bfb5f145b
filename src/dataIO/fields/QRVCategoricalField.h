// The field of a text column: its values are categories.
#pragma once

#include "QRVField.h"

class QRV_EXPORT QRVCategoricalField : public QRVField {
public:
  // Any type but QRV_BINARY is QRV_CATEGORICAL.
  explicit QRVCategoricalField(const QRVString &name, QRV_FieldType type = QRV_CATEGORICAL,
                               std::unique_ptr<QRVFieldDescr> descr = nullptr);
  // For output; a width below 1 is 10.
  QRVCategoricalField(const QRVString &name, long width, QRV_FieldType type);
  // Reads the field's par form. A negative rc has been raised.
  QRVCategoricalField(short &rc, QRVBuffer &in, const QRVString &name, QRV_FieldType type,
                      std::unique_ptr<QRVFieldDescr> descr = nullptr);
  // Without a name or value indexes.
  static std::unique_ptr<QRVCategoricalField> constant(std::string_view text);

  void setFieldType(QRV_FieldType type) { ivFieldType = type == QRV_BINARY ? QRV_BINARY : QRV_CATEGORICAL; }
  void setComputation(std::unique_ptr<QRVComputation<std::string>> computation) {
    computeWith(std::move(computation));
  }
  bool updateComputedValue(QRV_ComputationState state) override { return compute(ivText, state); }

  // ---- The value of the current record --------------------------------------------------------------------
  // Blank texts are missing values. A field with a descriptor has a width: setValue cuts a longer text, setValueN
  // widens the field.
  void setValue(std::string_view text);
  void setValueN(std::string_view text, bool trimTrailingBlanks);
  void setStringValue(std::string_view text);  // also a blank text is a value, as in the columns of a table
  void setColumnValue(std::string_view text);  // the same without the blanks at its end; a blank one is empty
  void setMissing();                           // or the replacement of missing values
  void setValueByIndex(long index);            // missing when no value has it

  std::string_view getValue() const { return ivText; }  // until the next one is set
  QRVString getStringValue() const override { return QRVString(getValue()); }
  double getRealValue() const override;  // of a text that is a number, else 0
  long putValue(std::span<char> place, bool cLocale) const override;

  // A value in four bytes, for whoever keeps records for later. Unlike a value index, every text gets a stable
  // index, and keeps it whatever happens to the value range. A missing value has MissingValue.
  int32_t getStableIndex();
  void setValueByStableIndex(int32_t stableIndex);  // missing when no text has it
  std::optional<QRVString> getStringValueStable();  // nothing for a missing value

  // ---- All values -----------------------------------------------------------------------------------------
  // The index that the text would get as the current value.
  long getRangeIndexValue(std::string_view text) const { return indexOf(text); }
  std::optional<QRVString> getStringWithIndex(long index) const;
  QRVString getDescriptionOfValue(const QRVString &text) const;  // or the text itself
  std::vector<QRVString> getAllStringValues() const override;
  std::vector<double> getAllRealValues() const override;
  // Closes the value range on these values, in this order.
  void setValueRange(const std::vector<QRVString> &values);

private:
  long findIndex() const override;
  short readParFormat(QRVBuffer &in);
  void writeSpecificMnbFormat(std::ostream &out) const override;

  std::string ivText;
  std::unique_ptr<QRVHashTable> ivStableValues;  // null until the first stable index
};
