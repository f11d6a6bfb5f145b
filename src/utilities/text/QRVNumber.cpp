/*
 * Turns text into numbers and numbers into text, mostly with from_chars and to_chars, which follow
 * no locale. Reading takes the longest number at the front, and ok then depends on what follows
 * it; hexadecimal and out-of-range reals go on to the system's reader. Writing makes a text with
 * '.' first, and a variant for a locale exchanges that character afterwards. The members of
 * QRVString pass their text to these functions and add their own limits.
 */
#include "QRVNumber.h"

#include <langinfo.h>
#include <unicode/uchar.h>
#include <unicode/ucnv.h>

#include <algorithm>
#include <cerrno>
#include <charconv>
#include <clocale>
#include <cstdlib>
#include <limits>
#include <utility>

#include "QRVPlainText.h"
#include "QRVString.h"

namespace {

// Reads the number that the text starts with, after blanks and a plus sign; rest receives what follows it.
// Without a number the value stays 0 and the rest is the text.
template <class Number>
Number readNumber(std::string_view text, std::string_view &rest, bool &inRange) {
  const std::string_view digits = qrvSkipToNumber(text);
  Number value = 0;
  // from_chars leaves the value alone on any error, so an out-of-range number gives 0 as well. Its
  // end still lies behind the digits: "99999999999 x" read as int32_t leaves " x" as the rest.
  const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), value);
  inRange = error != std::errc::result_out_of_range;
  rest = error == std::errc::invalid_argument ? text : digits.substr(end - digits.data());
  return value;
}

// The system's reader is slower than readNumber, but it knows hexadecimal numbers, and tells on which side of the
// range a number lies.
template <class Reader>
double readRealWith(Reader reader, std::string_view text, int &ok) {
  const std::string terminated(text);
  char *end = nullptr;
  // strtod sets errno only on an error, so it must be 0 before. The caller's value is put back
  // below.
  const int callersErrno = std::exchange(errno, 0);
  const double real = reader(terminated.c_str(), &end);
  const bool inRange = std::exchange(errno, callersErrno) != ERANGE;
  // Without a number end is the start of the text, so a blank text gives 0 with ok set.
  ok = inRange && qrvIsNullOrOnlyBlanks(text.substr(end - terminated.c_str()));
  return real;
}

double strtodC(const char *text, char **end) {
  static const locale_t plainC = newlocale(LC_ALL_MASK, "C", nullptr);
  return strtod_l(text, end, plainC);
}

std::string formatReal(double value, std::chars_format form, unsigned int precision) {
  std::string text(320 + precision, '\0');  // the largest number has 309 digits before its decimal point
  text.resize(std::to_chars(text.data(), text.data() + text.size(), value, form, precision).ptr -
              text.data());
  return text;
}

QRVString withDecimalSeparator(std::string text, const QRVLocale &locale) {
  std::replace(text.begin(), text.end(), '.', locale.decimalSeparator());
  return text;
}

}  // namespace

int32_t qrvStringToInteger(std::string_view text, int &ok) {
  std::string_view rest;
  bool inRange;
  const auto integer = readNumber<int32_t>(text, rest, inRange);
  ok = inRange && qrvIsNullOrOnlyBlanks(rest);
  if (!inRange) {
    using Limits = std::numeric_limits<int32_t>;
    return qrvSkipWhiteSpace(text).starts_with('-') ? Limits::min() : Limits::max();
  }
  if (ok) return integer;
  // The real number must equal the integer read before: "12.0" gives 12 with ok set, while "12.5"
  // gives 12 and "1e3" gives 1, both with ok 0.
  const double real = qrvStringToRealC(text, ok);  // such as "12.0"
  if (real != integer) ok = 0;
  return integer;
}

double qrvStringToRealC(std::string_view text, int &ok) {
  std::string_view rest;
  bool inRange;
  const auto real = readNumber<double>(text, rest, inRange);
  const bool mayBeHexadecimal = rest.starts_with('x') || rest.starts_with('X');
  // Of "0x1F" from_chars reads only the 0 and leaves "x1F"; the system's reader makes 31 of it.
  if (!inRange || mayBeHexadecimal) return readRealWith(strtodC, text, ok);
  ok = qrvIsNullOrOnlyBlanks(rest);
  return real;
}

double qrvStringToReal(std::string_view text, int &ok) {
  return readRealWith(std::strtod, text, ok);
}

double qrvStringToRealAll(std::string_view text, int &ok) {
  // Only the first separator counts, and only a comma is replaced. "1,5" gives 1.5; "1,234.5"
  // becomes "1.234.5", which is read as 1.234 with ok 0.
  const size_t point = text.find_first_of(".,");
  if (point == text.npos || text[point] == '.') return qrvStringToRealC(text, ok);
  std::string withPoint(text);
  withPoint[point] = '.';
  return qrvStringToRealC(withPoint, ok);
}

std::string qrvRealToStringC(double value, unsigned int precision, unsigned int width) {
  // Signed, since a step of two can lead from 1 to -1. With precision 0 the loop still runs once,
  // and the general form then takes one digit.
  int digits = std::min({precision, 100u, width});
  do {
    std::string text = formatReal(value, std::chars_format::general, digits);
    if (text.size() > width) {
      // Here digits counts decimals, above it counts significant digits. For 0.000012 at width 4
      // and precision 15 the general form stays "1.2e-05", while the fixed one shrinks from
      // "0.0000" to "0.00", which fits.
      std::string fixed = formatReal(value, std::chars_format::fixed, digits);
      if (fixed.size() < text.size()) text = std::move(fixed);
    }
    if (text.size() <= width) return text;
    // The length is that of the shorter form. 1234567.891 at width 8 first gives "1234567.9", one
    // character too long, so one digit goes and "1234568" is returned.
    digits -= text.size() < width + 3 ? 1 : 2;  // documents that are stored depend on these steps
  } while (digits > 0);
  return {};
}

std::string qrvRealToString(double value, unsigned int precision, unsigned int width) {
  std::string text = qrvRealToStringC(value, precision, width);
  // The separator of the C library's locale is a string and may have several bytes.
  if (const size_t point = text.find('.'); point != text.npos) text.replace(point, 1, nl_langinfo(RADIXCHAR));
  return text;
}

bool qrvIsNullOrOnlyBlanks(std::string_view text) {
  const std::string_view rest = qrvSkipWhiteSpace(text);
  if (rest.empty() || qrvIsPlain(rest.substr(0, 1))) return rest.empty();

  // The cursor asks this for each text that it reads. So no more is read than the first character that is no
  // blank.
  UConverter &native = QRVString::getDefaultConverter();
  // The thread's converter is shared, and an earlier use may have left it in a shifted state.
  ucnv_resetToUnicode(&native);
  UErrorCode error = U_ZERO_ERROR;
  for (const char *next = text.data(), *end = next + text.size(); next < end;) {
    // When no character is left, ICU returns 0xFFFF, which is no blank, and the error tells this
    // end from a real character.
    if (!u_isWhitespace(ucnv_getNextUChar(&native, &next, end, &error)))
      return error == U_INDEX_OUTOFBOUNDS_ERROR;  // only shift bytes were left
  }
  return true;
}

QRVString QRVString::fromInt(long value) {
  return std::to_string(value);
}
QRVString QRVString::fromSmallInt(short value) {
  return std::to_string(value);
}
QRVString QRVString::fromNumber(unsigned long value) {
  return std::to_string(value);
}

QRVString QRVString::fromRealC(double value, int &ok, unsigned int precision, unsigned int width) {
  std::string text = qrvRealToStringC(value, precision, width);
  // Empty means that no form fitted the width.
  ok = !text.empty();
  return text;
}

QRVString QRVString::fromRealNLS(double value, int &ok, const QRVLocale &locale, unsigned int precision,
                                 unsigned int width) {
  return withDecimalSeparator(fromRealC(value, ok, precision, width).ivText, locale);
}

QRVString QRVString::fromRealCDecimal(double value, unsigned int decimals) {
  return formatReal(value, std::chars_format::fixed, decimals);
}

QRVString QRVString::fromRealNLSDecimal(double value, const QRVLocale &locale, unsigned int decimals) {
  return withDecimalSeparator(formatReal(value, std::chars_format::fixed, decimals), locale);
}

int32_t QRVString::asInteger(int &ok) const {
  return qrvStringToInteger(ivText, ok);
}

int16_t QRVString::asSmallInt(int &ok) const {
  const int32_t value = asInteger(ok);
  // 40000 becomes -25536 as int16_t; the difference shows that it did not fit, and the wrapped
  // value is returned with ok 0.
  if (value != static_cast<int16_t>(value)) ok = 0;
  return static_cast<int16_t>(value);
}

uint32_t QRVString::asNumber(int &ok) const {
  std::string_view rest;
  bool inRange;
  const auto value = readNumber<uint32_t>(ivText, rest, inRange);
  // Stricter than asInteger: "12 " and "12.0" give 12 with ok 0. An empty text leaves an empty
  // rest too, so it is tested apart.
  ok = inRange && rest.empty() && !ivText.empty();
  return value;
}

double QRVString::asRealC(int &ok) const {
  return qrvStringToRealC(ivText, ok);
}

double QRVString::asRealNLS(int &ok, const QRVLocale &locale) const {
  std::string text = ivText;
  // With ',' as separator "1,5" is read as 1.5. A '.' in the text stays valid, so "1.5" gives the
  // same.
  std::replace(text.begin(), text.end(), locale.decimalSeparator(), '.');
  return qrvStringToRealC(text, ok);
}
