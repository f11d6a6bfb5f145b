#include "parameter.h"

#include <cmath>
#include <cstring>
#include <fstream>
#include <iterator>
#include <limits>

#include "convert.h"
#include "errors.h"
#include "moment.h"

namespace hrx {

namespace {

// The largest value of an integer type, 0 for all others.
int64_t largestOf(SQLSMALLINT sqlType) {
  switch (sqlType) {
    case SQL_SMALLINT:
      return std::numeric_limits<int16_t>::max();
    case SQL_INTEGER:
      return std::numeric_limits<int32_t>::max();
    case SQL_BIGINT:
      return std::numeric_limits<int64_t>::max();
    default:
      return 0;
  }
}

int bindNumber(sqlite3_stmt *statement, int number, SQLSMALLINT sqlType, std::string_view text) {
  const int64_t largest = largestOf(sqlType);
  const std::string where = "Parameter " + std::to_string(number) + ": " + std::string(text) + " ";
  int64_t integer = 0;
  if (readInteger(text, integer)) {
    if (largest && (integer > largest || integer < -largest - 1)) {
      throw DatabaseError("22003", where + "is too large for its type.");
    }
    return sqlite3_bind_int64(statement, number, integer);
  }
  double real = 0;
  const char *const state = readNumber(text, real);
  if (state || (largest && real != std::trunc(real))) {
    throw DatabaseError(state ? state : "22005", where + "is no number of its type.");
  }
  return sqlite3_bind_double(statement, number, real);
}

void checkMoment(int number, SQLSMALLINT sqlType, std::string_view text) {
  const std::optional<Moment> moment = momentOf(text);
  if (!moment || (sqlType != SQL_TIME && !moment->hasDate) || (sqlType != SQL_DATE && !moment->hasTime)) {
    throw DatabaseError("22007", "Parameter " + std::to_string(number) + ": " + std::string(text) +
                                     " is no date or time of its type.");
  }
}

template <class Number>
Number read(const void *place) {
  Number number;
  std::memcpy(&number, place, sizeof number);
  return number;
}

}  // namespace

std::string NamedFile::path() const {
  return nameLength && *nameLength >= 0 ? std::string(name, static_cast<size_t>(*nameLength)) : name;
}

std::string NamedFile::read() const {
  std::ifstream file(path(), std::ios::binary);
  std::string bytes{std::istreambuf_iterator<char>(file), {}};
  if (!file) throw DatabaseError("58030", "The file " + path() + " cannot be read.");
  return bytes;
}

void NamedFile::write(std::string_view bytes) const {
  std::ofstream file(path(), std::ios::binary | std::ios::trunc);
  file.write(bytes.data(), static_cast<std::streamsize>(bytes.size()));
  file.close();
  if (!file) throw DatabaseError("58030", "The file " + path() + " cannot be written.");
}

bool Parameter::isNull() const {
  if (ivFile.name || isSentLater()) return false;
  return !ivValue || (ivIndicator && *ivIndicator == SQL_NULL_DATA);
}

std::string_view Parameter::bytes() const {
  if (ivFile.name || isSentLater()) return ivData;
  const char *const text = static_cast<const char *>(ivValue);
  if (ivIndicator && *ivIndicator >= 0) return {text, static_cast<size_t>(*ivIndicator)};
  return {text, ivCType == SQL_C_CHAR ? std::strlen(text) : static_cast<size_t>(ivSize)};
}

void Parameter::bindTo(sqlite3_stmt *statement, int number) {
  if (ivFile.name) ivData = ivFile.read();
  int code = SQLITE_OK;
  if (isNull()) {
    code = sqlite3_bind_null(statement, number);
  } else if (ivCType == SQL_C_LONG) {
    code = sqlite3_bind_int64(statement, number, read<int32_t>(ivValue));
  } else if (ivCType == SQL_C_SHORT || ivCType == SQL_C_SSHORT) {
    code = sqlite3_bind_int64(statement, number, read<int16_t>(ivValue));
  } else if (ivCType == SQL_C_DOUBLE) {
    code = sqlite3_bind_double(statement, number, read<double>(ivValue));
  } else if (ivCType == SQL_C_TIMESTAMP) {
    const std::string text = textOf(read<TIMESTAMP_STRUCT>(ivValue));
    code = sqlite3_bind_text(statement, number, text.c_str(), -1, SQLITE_TRANSIENT);
  } else if (ivCType == SQL_C_CHAR) {
    code = bindText(statement, number, bytes());
  } else {
    // A null pointer would bind NULL for a value without bytes.
    code = sqlite3_bind_blob64(statement, number, bytes().empty() ? "" : bytes().data(), bytes().size(),
                               SQLITE_STATIC);
  }
  if (code) throw failureOf(sqlite3_db_handle(statement));
}

int Parameter::bindText(sqlite3_stmt *statement, int number, std::string_view text) {
  if (isNumber(ivSqlType)) return bindNumber(statement, number, ivSqlType, text);
  switch (ivSqlType) {
    case SQL_DATE:
    case SQL_TIME:
    case SQL_TIMESTAMP:
      checkMoment(number, ivSqlType, text);
      break;
    case SQL_CHAR:  // its blanks come back when it is fetched
      text = text.substr(0, text.find_last_not_of(' ') + 1);
      break;
  }
  return sqlite3_bind_text64(statement, number, text.empty() ? "" : text.data(), text.size(), SQLITE_STATIC,
                             SQLITE_UTF8);
}

}  // namespace hrx
