// How a text of a flat file or a matrix becomes the value of a field. Blanks at its end do not count. A blank text
// is a missing value, and so is one that is no number in a numeric field.
#pragma once

#include "QRVArguments.h"
#include "QRVNumber.h"

inline void qrvSetValueFromText(QRVField &field, std::string_view text) {
  text = qrvRemoveTrailingBlanks(text);
  if (field.isNumeric()) {
    const double number = stringToReal(text).value_or(QRVNumericField::MissingMarker);
    static_cast<QRVNumericField &>(field).setValueAndValidate(number);
  } else if (text.empty()) {
    static_cast<QRVCategoricalField &>(field).setMissing();
  } else {
    static_cast<QRVCategoricalField &>(field).setStringValue(text);
  }
}
