/*
 * Turns the declared type of a column into its catalog names, SQL type code, length and scale. The
 * declaration is split into tokens: its words form a name that is looked up in a fixed table, and
 * its first two numbers can serve as length and scale. A name that the table lacks passes for a
 * structured type.
 */
#include <algorithm>
#include <charconv>

#include "catalog.h"
#include "dialect.h"
#include "hrxcli.h"

namespace hrx {

namespace {

// The types of the server. A length of 0 is taken from the declaration.
struct KnownType {
  std::string_view declared, catalogName, longName;
  short sqlType;
  int length;
};
// The entry with an empty name makes a column declared without a type a VARCHAR.
constexpr KnownType knownTypes[] = {
    {"CHAR", "CHAR", "CHARACTER", SQL_CHAR, 0},
    {"CHARACTER", "CHAR", "CHARACTER", SQL_CHAR, 0},
    {"VARCHAR", "VARCHAR", "VARCHAR", SQL_VARCHAR, 0},
    {"CHARACTER VARYING", "VARCHAR", "VARCHAR", SQL_VARCHAR, 0},
    {"TEXT", "VARCHAR", "VARCHAR", SQL_VARCHAR, 0},
    {"", "VARCHAR", "VARCHAR", SQL_VARCHAR, 0},
    {"LONG VARCHAR", "LONGVAR", "LONG VARCHAR", SQL_LONGVARCHAR, 32700},
    {"SMALLINT", "SMALLINT", "SMALLINT", SQL_SMALLINT, 2},
    {"INTEGER", "INTEGER", "INTEGER", SQL_INTEGER, 4},
    {"INT", "INTEGER", "INTEGER", SQL_INTEGER, 4},
    {"BIGINT", "BIGINT", "BIGINT", SQL_BIGINT, 8},
    {"REAL", "REAL", "REAL", SQL_REAL, 4},
    {"FLOAT", "FLOAT", "FLOAT", SQL_FLOAT, 8},
    {"DOUBLE", "DOUBLE", "DOUBLE", SQL_DOUBLE, 8},
    {"DOUBLE PRECISION", "DOUBLE", "DOUBLE", SQL_DOUBLE, 8},
    {"DECIMAL", "DECIMAL", "DECIMAL", SQL_DECIMAL, 0},
    {"NUMERIC", "DECIMAL", "DECIMAL", SQL_DECIMAL, 0},
    {"DATE", "DATE", "DATE", SQL_DATE, 4},
    {"TIME", "TIME", "TIME", SQL_TIME, 3},
    {"TIMESTAMP", "TIMESTMP", "TIMESTAMP", SQL_TIMESTAMP, 10},
    {"BLOB", "BLOB", "BLOB", SQL_BLOB, 0},
    {"CLOB", "CLOB", "CLOB", SQL_CLOB, 0},
};

// Gives 0 for a number too large for an int: from_chars then leaves the variable untouched.
int numberOf(const Token &token) {
  int number = 0;
  std::from_chars(token.text.data(), token.text.data() + token.text.size(), number);
  return number;
}

}  // namespace

ColumnType columnTypeOf(std::string_view declared) {
  std::string name;
  int numbers[2] = {0, 0};
  int count = 0;
  for (const Token &token : tokensOf(declared)) {
    // Words and numbers are gathered apart, so CHAR(19) FOR BIT DATA and CHAR FOR BIT DATA(19)
    // read alike.
    if (token.kind == Token::Word) {
      if (!name.empty()) name += ' ';
      for (const char c : token.text) name += c >= 'a' && c <= 'z' ? static_cast<char>(c - 'a' + 'A') : c;
    }
    if (token.kind == Token::Number && count < 2) numbers[count++] = numberOf(token);
  }
  const std::string_view suffix = " FOR BIT DATA";
  const bool bitData = name.ends_with(suffix);
  // The table holds bare names only, so the suffix must go before the search.
  if (bitData) name.resize(name.size() - suffix.size());
  const auto known = std::ranges::find(knownTypes, name, &KnownType::declared);
  if (known == std::end(knownTypes)) return {"STRUCT", "STRUCT", SQL_BLOB, 0, 0, false, name};
  // DECIMAL(9,2) has length 0 in the table and gets 9 with scale 2; INTEGER keeps its 4.
  return {known->catalogName, known->longName, known->sqlType, known->length ? known->length : numbers[0],
          numbers[1],         bitData,         std::string(known->longName)};
}

}  // namespace hrx
