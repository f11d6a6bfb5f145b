// How a text of a description, a flat file or a matrix becomes a number, or the value of a field.
#pragma once

#include "QRVCategoricalField.h"
#include "QRVNumber.h"
#include "QRVNumericField.h"

// A number may have white space before it, and nothing but blanks behind it; a tab is no blank. '.' is the decimal
// point.
QRV_EXPORT std::optional<long> stringToInteger(std::string_view text);
QRV_EXPORT std::optional<double> stringToReal(std::string_view text);
inline bool onlyBlanks(std::string_view text) {
  return text.find_first_not_of(' ') == std::string_view::npos;
}

// Blanks at its end do not count. A blank text is a missing value, and so is one that is no number in a numeric
// field.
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
