// How the system reads and writes numbers as text: in XML documents, SQL, parameter files and table columns.
//
// '.' is the decimal point, whatever the process's locale, unless a function says otherwise. A text is a valid
// number only when nothing but blanks follows the number; ok receives 1 then, else 0, and the part that could be
// read is returned either way. A real number that is too large is not valid, and reads as infinity.
#pragma once

#include <algorithm>
#include <cstdint>
#include <string>
#include <string_view>

#include "export.h"

// A whole number of 32 bits, also when it is written like "12.0". A text of blanks only is a valid 0.
QRV_EXPORT int32_t qrvStringToInteger(std::string_view text, int &ok);
QRV_EXPORT double qrvStringToRealC(std::string_view text, int &ok);
// The same for files written by people: the first '.' or ',' is the decimal point.
QRV_EXPORT double qrvStringToRealAll(std::string_view text, int &ok);

// The text with the most digits, at most precision, that fits in width characters; empty when there is none.
QRV_EXPORT std::string qrvRealToStringC(double value, unsigned int precision = 15, unsigned int width = 100);

// With the decimal point of the process's numeric locale.
QRV_EXPORT double qrvStringToReal(std::string_view text, int &ok);
QRV_EXPORT std::string qrvRealToString(double value, unsigned int precision = 15, unsigned int width = 100);

// Blanks are spaces and every other white space of Unicode, read in the thread's default code page.
QRV_EXPORT bool qrvIsNullOrOnlyBlanks(std::string_view text);

// White space as the C library knows it: blanks, tabs and line ends of any kind.
constexpr std::string_view qrvWhiteSpace = " \t\n\v\f\r";
inline std::string_view qrvSkipWhiteSpace(std::string_view text) {
  return text.substr(std::min(text.find_first_not_of(qrvWhiteSpace), text.size()));
}
// The text from where std::from_chars can read its number: behind white space and a plus sign.
inline std::string_view qrvSkipToNumber(std::string_view text) {
  text = qrvSkipWhiteSpace(text);
  if (text.starts_with('+') && !text.starts_with("+-")) text.remove_prefix(1);
  return text;
}

// The text without the spaces at its end, as it stands in fixed-width columns and fields.
inline std::string_view qrvRemoveTrailingBlanks(std::string_view text) {
  return text.substr(0, text.find_last_not_of(' ') + 1);
}
