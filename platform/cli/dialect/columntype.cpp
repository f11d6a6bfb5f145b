#include "columntype.h"

#include <algorithm>
#include <charconv>

#include "dialect.h"
#include "hrxcli.h"

namespace hrx {

namespace {

// What the catalog tells of texts without a declared length, enough for remarks. SQLite keeps texts of any length
// whatever their type, and they are read whole.
constexpr int textLength = 1000;
constexpr int longestChar = 254;
constexpr int longestLob = 2147483647;

struct KnownType {
  std::string_view declared, catalogName, longName;
  short sqlType;
  int length;  // unless the declaration gives another
  bool takesLength;
};
constexpr KnownType knownTypes[] = {
    {"CHAR", "CHAR", "CHARACTER", SQL_CHAR, 1, true},
    {"VARCHAR", "VARCHAR", "VARCHAR", SQL_VARCHAR, textLength, true},
    {"LONG VARCHAR", "LONGVAR", "LONG VARCHAR", SQL_LONGVARCHAR, 32700, false},
    {"GRAPHIC", "GRAPHIC", "GRAPHIC", SQL_GRAPHIC, 1, true},
    {"VARGRAPHIC", "VARG", "VARGRAPHIC", SQL_VARGRAPHIC, textLength, true},
    {"LONG VARGRAPHIC", "LONGVARG", "LONG VARGRAPHIC", SQL_LONGVARGRAPHIC, 16350, false},
    {"SMALLINT", "SMALLINT", "SMALLINT", SQL_SMALLINT, 2, false},
    {"INTEGER", "INTEGER", "INTEGER", SQL_INTEGER, 4, false},
    {"BIGINT", "BIGINT", "BIGINT", SQL_BIGINT, 8, false},
    {"REAL", "REAL", "REAL", SQL_REAL, 4, false},
    {"FLOAT", "FLOAT", "FLOAT", SQL_FLOAT, 8, false},
    {"DOUBLE", "DOUBLE", "DOUBLE", SQL_DOUBLE, 8, false},
    {"DECIMAL", "DECIMAL", "DECIMAL", SQL_DECIMAL, 0, true},
    {"DATE", "DATE", "DATE", SQL_DATE, 4, false},
    {"TIME", "TIME", "TIME", SQL_TIME, 3, false},
    {"TIMESTAMP", "TIMESTMP", "TIMESTAMP", SQL_TIMESTAMP, 10, false},
    {"BLOB", "BLOB", "BLOB", SQL_BLOB, longestLob, true},
    {"CLOB", "CLOB", "CLOB", SQL_CLOB, longestLob, true},
    {"DBCLOB", "DBCLOB", "DBCLOB", SQL_DBCLOB, longestLob, true},
};

struct Synonym {
  std::string_view declared, known;
};
constexpr Synonym synonyms[] = {
    {"CHARACTER", "CHAR"}, {"NCHAR", "CHAR"},  {"TINYINT", "SMALLINT"},   {"NUMERIC", "DECIMAL"},
    {"DEC", "DECIMAL"},    {"NUM", "DECIMAL"}, {"DATETIME", "TIMESTAMP"},
};

struct Meaning {
  std::string_view known;
  bool isOpen = false;
};
constexpr Meaning openNumber = {"DOUBLE", true};
// SQLite takes any word for a type: the first of these that it finds in it tells what to expect.
constexpr struct {
  std::string_view part;
  Meaning meaning;
} parts[] = {
    // Many programs write 't' or 'true'.
    {"BOOL", {"SMALLINT", true}},
    // No INT is meant there.
    {"POINT", openNumber},
    {"INTERVAL", openNumber},
    // SQLite's own rule.
    {"INT", {"INTEGER"}},
    {"CHAR", {"VARCHAR"}},
    {"CLOB", {"VARCHAR"}},
    {"TEXT", {"VARCHAR"}},
    {"BLOB", {"BLOB"}},
    {"REAL", {"DOUBLE"}},
    {"FLOA", {"DOUBLE"}},
    {"DOUB", {"DOUBLE"}},
};

Meaning meaningOf(std::string_view name) {
  if (name.empty()) return {"VARCHAR", true};
  if (std::ranges::find(knownTypes, name, &KnownType::declared) != std::end(knownTypes)) return {name};
  for (const auto &[part, meaning] : parts) {
    if (name.find(part) != name.npos) return meaning;
  }
  return openNumber;
}

// The words in upper case, one blank apart and without quotes.
std::string wordsOf(std::string_view text) {
  std::string words;
  for (const char c : text) {
    if (c == ' ' || (c >= '\t' && c <= '\r')) {
      if (!words.empty() && words.back() != ' ') words += ' ';
    } else if (c != '"') {
      words += upperCase(c);
    }
  }
  if (words.ends_with(' ')) words.pop_back();
  return words;
}

int takeNumber(std::string_view &text) {
  text.remove_prefix(std::min(text.find_first_of("0123456789"), text.size()));
  int number = 0;
  text.remove_prefix(
      static_cast<size_t>(std::from_chars(text.begin(), text.end(), number).ptr - text.begin()));
  return number;
}

}  // namespace

ColumnType columnTypeOf(std::string_view declared) {
  const size_t open = std::min(declared.find('('), declared.size());
  const size_t close = std::min(declared.find(')', open), declared.size());
  std::string_view numbers = declared.substr(open, close - open);
  const int length = takeNumber(numbers);
  const int scale = takeNumber(numbers);

  std::string name = wordsOf(std::string(declared.substr(0, open)) + ' ' +
                             std::string(declared.substr(std::min(close + 1, declared.size()))));
  const size_t codePage = std::min(name.find(" FOR "), name.size());
  const bool bitData = name.substr(codePage) == " FOR BIT DATA";
  name.resize(codePage);

  // CREATE TABLE ... AS SELECT declares numbers and dates alike as NUM: the values tell which they are.
  const bool isCopied = name == "NUM" && length == 0;
  const auto *synonym = std::ranges::find(synonyms, name, &Synonym::declared);
  if (synonym != std::end(synonyms) && !isCopied) name = synonym->known;
  // The server knows no such CHAR, and would have to fill up each value with blanks.
  if (name == "CHAR" && length > longestChar) name = "VARCHAR";
  // SQLite keeps the fraction of such a number.
  if (name == "DECIMAL" && length == 0) name = "DOUBLE";

  const size_t point = name.find('.');
  if (point != std::string::npos || name.starts_with("DM_")) {
    const std::string schema = point == std::string::npos ? "" : name.substr(0, point);
    return {"STRUCT", SQL_BLOB, 0, 0, false, name.substr(point + 1), schema};
  }
  const Meaning meaning = meaningOf(name);
  const auto *known = std::ranges::find(knownTypes, meaning.known, &KnownType::declared);
  return {known->catalogName,
          known->sqlType,
          known->takesLength && length != 0 ? length : known->length,
          known->takesLength ? scale : 0,
          bitData,
          std::string(known->longName),
          "",
          meaning.isOpen};
}

// Numbers of any kind leave a declared number as it is.
ColumnType settledType(const ColumnType &open, std::string_view ofValues) {
  if (ofValues.empty()) return open;
  ColumnType settled = columnTypeOf(ofValues);
  return isNumber(open.sqlType) && isNumber(settled.sqlType) ? open : settled;
}

bool isText(const ColumnType &type) {
  return !type.bitData &&
         (type.sqlType == SQL_CHAR || type.sqlType == SQL_VARCHAR || type.sqlType == SQL_LONGVARCHAR);
}

bool isNumber(short sqlType) {
  return (sqlType >= SQL_NUMERIC && sqlType <= SQL_DOUBLE) || sqlType == SQL_BIGINT;
}

bool isMoment(short sqlType) {
  return sqlType == SQL_DATE || sqlType == SQL_TIME || sqlType == SQL_TIMESTAMP;
}

bool isBlank(std::string_view text) {
  return text.find_first_not_of(' ') == text.npos;
}

std::string builtInTypes() {
  std::string values;
  for (const KnownType &type : knownTypes) {
    values += (values.empty() ? "('" : ", ('") + std::string(type.longName) + "')";
  }
  return values;
}

}  // namespace hrx
