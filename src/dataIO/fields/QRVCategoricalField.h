// The field of a text column: its values are categories.
#pragma once

#include "QRVField.h"

class QRV_EXPORT QRVCategoricalField : public QRVField {
public:
  explicit QRVCategoricalField(const QRVString &name, QRV_FieldType type = QRV_CATEGORICAL);

  void setValue(std::string_view text);        // blank texts are missing values
  void setStringValue(std::string_view text);  // also a blank text is a value, as in the columns of a table
  void setMissing();                           // or the replacement of missing values

  QRVString getStringValue() const override { return QRVString(std::string_view(ivText)); }
  double getRealValue() const override;  // of a text that is a number, else 0
  std::vector<QRVString> getAllStringValues() const override;
  // Closes the value range on these values, in this order.
  void setValueRange(const std::vector<QRVString> &values);

private:
  long findIndex() const override;

  std::string ivText;
};
