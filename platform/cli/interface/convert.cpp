/*
 * Turns a cell of a result into the form that a caller's variable asks for. store() chooses by the
 * type of the variable: numbers and timestamps are read into a local value, checked and then
 * copied, while texts and bytes first pass through bytesOf() and, where text is wanted, textOf().
 * Those two answer a view of either the cell or the room passed in, so a view must be used before
 * the same room serves another value.
 */
#include "convert.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <limits>
#include <utility>

#include "moment.h"
#include "number.h"

namespace hrx {

namespace {

constexpr const char *cut = "01004", *tooLarge = "22003", *noSuchForm = "22005";

// The part of a text that std::from_chars understands: without blanks around it and without a plus sign.
std::string_view numberIn(std::string_view text) {
  const size_t first = std::min(text.find_first_not_of(' '), text.size());
  // For " 42 " first is 1 and the count 2 + 1 - 1 = 2. For blanks alone first is the size and the
  // count wraps around to a huge one, but at the end of the text substr still gives an empty view.
  text = text.substr(first, text.find_last_not_of(' ') + 1 - first);
  // "+-5" keeps its plus and is refused later; without it the text would pass as -5.
  if (text.starts_with('+') && !text.starts_with("+-")) text.remove_prefix(1);
  return text;
}

const char *readNumber(const Cell &cell, double &number) {
  switch (cell.kind) {
    case Kind::Integer:
    case Kind::Real:
      number = cell.asDouble();
      return nullptr;
    case Kind::Text:
      return hrx::readNumber(cell.text(), number);
    default:
      return noSuchForm;
  }
}

// A fraction is dropped.
const char *readInteger(const Cell &cell, int64_t &integer) {
  if (cell.kind == Kind::Integer) {
    integer = cell.word.integer;
    return nullptr;
  }
  // Tried before the way through double, which holds every whole number only up to 2^53. "12.7"
  // fails here and becomes 12 below.
  if (cell.kind == Kind::Text && hrx::readInteger(cell.text(), integer)) return nullptr;
  double number = 0;
  if (const char *const state = readNumber(cell, number)) return state;
  // The negated comparison refuses NaN as well. Beyond this range the cast would be undefined.
  if (!(std::abs(number) < 0x1p63)) return tooLarge;
  integer = static_cast<int64_t>(number);
  return nullptr;
}

template <class Integer>
const char *storeInteger(const Cell &cell, char *place) {
  int64_t integer = 0;
  if (const char *const state = readInteger(cell, integer)) return state;
  // Checked before narrowing: 40000 for a 16-bit variable answers 22003 instead of turning
  // negative.
  if (!std::in_range<Integer>(integer)) return tooLarge;
  put(place, static_cast<Integer>(integer));
  return nullptr;
}

const char *storeDouble(const Cell &cell, char *place) {
  double number = 0;
  const char *const state = readNumber(cell, number);
  if (!state) put(place, number);
  return state;
}

const char *storeTimestamp(const Cell &cell, char *place) {
  const std::optional<Moment> moment = cell.kind == Kind::Text ? momentOf(cell.text()) : std::nullopt;
  if (!moment || !moment->hasDate) return noSuchForm;
  put(place, moment->value);
  return nullptr;
}

const char *storeText(std::string_view text, bool isNumber, const Variable &variable) {
  const bool fits = text.size() < variable.size;
  // A number is refused rather than cut, since 12345 cut to 1234 would pass for another number.
  if (!fits && isNumber) return tooLarge;
  if (!fits) text = fitting(text, variable.size - 1);
  std::memcpy(variable.value, text.data(), text.size());
  variable.value[text.size()] = '\0';
  return fits ? nullptr : cut;
}

// There is no closing NUL, so a value exactly as large as the variable still fits.
const char *storeBytes(std::string_view bytes, const Variable &variable) {
  std::memcpy(variable.value, bytes.data(), std::min(bytes.size(), variable.size));
  return bytes.size() <= variable.size ? nullptr : cut;
}

size_t decimalsOf(const ColumnType &type) {
  return type.sqlType == SQL_DECIMAL ? static_cast<size_t>(std::clamp(type.scale, 0, 31)) : 0;
}

// Larger numbers are written like those of other columns.
constexpr double largestDecimal = 1e20;

// As SQLite's printf('%.2f') writes it, but 0.00 without a sign.
void appendDecimal(std::string &text, double number, size_t decimals) {
  char digits[350];  // the smallest number has 324 decimals
  char *const end = std::end(digits);
  // These are the shortest digits that read back as the same number, so they show a half as it was
  // written. With 2 decimals, 2.675 has its point at 1 and 1 + 2 + 2 = 5 characters, the last a 5.
  // One step away from zero lifts the binary value above the half, and the rounding below gives
  // 2.68; -2.675 gives -2.68.
  const std::string_view exact(digits, std::to_chars(digits, end, number, std::chars_format::fixed).ptr);
  const size_t point = exact.find('.');
  // A half is rounded away from zero, also 2.675, which is a little less in binary.
  if (point != std::string_view::npos && exact.size() == point + decimals + 2 && exact.ends_with('5'))
    number = std::nextafter(number, std::copysign(largestDecimal, number));
  std::string_view rounded(
      digits, std::to_chars(digits, end, number, std::chars_format::fixed, static_cast<int>(decimals)).ptr);
  const bool isZero = rounded.find_first_not_of("-0.") == std::string_view::npos;
  // With 2 decimals, -0.001 is rounded to "-0.00" and loses its sign here.
  if (isZero && rounded.starts_with('-')) rounded.remove_prefix(1);
  text += rounded;
}

void writeHexadecimal(std::string_view bytes, std::string &text) {
  constexpr char digits[] = "0123456789ABCDEF";
  for (const char byte : bytes) {
    // The cast keeps the index positive where char is signed: 0xAF gives 10 and 15, hence "AF".
    text += digits[static_cast<unsigned char>(byte) >> 4];
    text += digits[byte & 15];
  }
}

}  // namespace

size_t fixedSizeOf(SQLSMALLINT cType) {
  switch (cType) {
    case SQL_C_LONG:
      return sizeof(int32_t);
    case SQL_C_SHORT:
    case SQL_C_SSHORT:
      return sizeof(int16_t);
    case SQL_C_DOUBLE:
      return sizeof(double);
    case SQL_C_TIMESTAMP:
      return sizeof(TIMESTAMP_STRUCT);
    default:
      return 0;
  }
}

const char *store(const Cell &cell, const ColumnType &type, const Variable &variable, SQLINTEGER &length,
                  std::string &room) {
  // Holds for the fixed types even when the conversion fails; texts and bytes replace it below.
  length = static_cast<SQLINTEGER>(fixedSizeOf(variable.cType));
  switch (variable.cType) {
    case SQL_C_DOUBLE:
      return storeDouble(cell, variable.value);
    case SQL_C_LONG:
      return storeInteger<int32_t>(cell, variable.value);
    case SQL_C_SHORT:
    case SQL_C_SSHORT:
      return storeInteger<int16_t>(cell, variable.value);
    case SQL_C_TIMESTAMP:
      return storeTimestamp(cell, variable.value);
    default: {
      const std::string_view bytes = bytesOf(cell, type, variable.cType, room);
      length = static_cast<SQLINTEGER>(bytes.size());
      return variable.cType == SQL_C_CHAR ? storeText(bytes, cell.isNumber(), variable)
                                          : storeBytes(bytes, variable);
    }
  }
}

std::string_view textOf(const Cell &cell, const ColumnType &type, std::string &room) {
  room.clear();
  switch (cell.kind) {
    case Kind::Integer:
      appendNumber(room, cell.word.integer);
      // SQLite may keep a whole number in a DECIMAL column as an integer: 7 in DECIMAL(5,2)
      // becomes "7.00".
      if (const size_t decimals = decimalsOf(type)) room.append(1, '.').append(decimals, '0');
      return room;
    case Kind::Real:
      if (type.sqlType == SQL_DECIMAL && std::abs(cell.word.real) < largestDecimal) {
        appendDecimal(room, cell.word.real, decimalsOf(type));
      } else {
        appendNumber(room, cell.word.real);
      }
      return room;
    case Kind::Bytes:
      writeHexadecimal(cell.text(), room);
      return room;
    case Kind::Text: {
      const std::string_view text = cell.text();
      const auto width = static_cast<size_t>(type.length);
      if (type.sqlType != SQL_CHAR || text.size() >= width) return text;
      room.assign(text);
      room.resize(width, ' ');
      return room;
    }
    default:
      return {};
  }
}

size_t leastTextSize(const ColumnType &type) {
  const size_t number = longestNumber + 1 + decimalsOf(type);  // 1 for the point
  return std::max(number, type.sqlType == SQL_CHAR ? static_cast<size_t>(type.length) : 0);
}

std::string_view bytesOf(const Cell &cell, const ColumnType &type, SQLSMALLINT cType, std::string &room) {
  // A number becomes digits even for a binary variable. A text is filled up with blanks for
  // SQL_C_CHAR only: 'ab' in CHAR(5) takes 5 bytes there and 2 as binary.
  return cType == SQL_C_CHAR || cell.isNumber() ? textOf(cell, type, room) : cell.text();
}

const char *readNumber(std::string_view text, double &number) {
  text = numberIn(text);
  const char *const end = text.data() + text.size();
  auto read = std::from_chars(text.data(), end, number);
  // from_chars reports this for "1e400" and "1e-400" alike and leaves number unset. The second
  // reading, in a wider type, tells them apart: beyond 1 the number is too large, otherwise it
  // shrinks to the nearest double.
  if (read.ec == std::errc::result_out_of_range && read.ptr == end) {
    // A number next to zero is out of range as well.
    long double wide = 0;
    read = std::from_chars(text.data(), end, wide);
    if (read.ec != std::errc() || std::abs(wide) > 1) return tooLarge;
    number = static_cast<double>(wide);
  }
  // The finite check is needed because from_chars also accepts "inf" and "nan".
  return read.ec == std::errc() && read.ptr == end && std::isfinite(number) ? nullptr : noSuchForm;
}

bool readInteger(std::string_view text, int64_t &number) {
  text = numberIn(text);
  const auto read = std::from_chars(text.data(), text.data() + text.size(), number);
  return read.ec == std::errc() && read.ptr == text.data() + text.size();
}

std::string_view fitting(std::string_view text, size_t size) {
  // Past this line text[size] exists: it is the first byte to be dropped. While it continues a
  // UTF-8 character, the cut moves back: "aé" is 61 C3 A9, and a size of 2 would split the é, so
  // only "a" remains.
  if (text.size() <= size) return text;
  while (size > 0 && (text[size] & 0xc0) == 0x80) --size;
  return text.substr(0, size);
}

}  // namespace hrx
