#include "valuetypes.h"

#include <algorithm>
#include <vector>

#include "columntype.h"
#include "compiled.h"
#include "dialect.h"
#include "functions.h"

namespace hrx {

std::string_view declarationOf(int valueType) {
  switch (valueType) {
    case SQLITE_INTEGER:
      return "INTEGER";
    case SQLITE_FLOAT:
      return "DOUBLE";
    case SQLITE_TEXT:
      return "VARCHAR";
    case SQLITE_BLOB:
      return "BLOB";
    default:
      return "";
  }
}

namespace {

// Goes up with each commit of another connection to any of the files: a temporary view may read them all.
int64_t commitsOfOthers(sqlite3 *database) {
  int64_t commits = 0;
  for (int i = 0; const char *const schema = sqlite3_db_name(database, i); ++i) {
    const CompiledStatement version =
        compile(database, ("PRAGMA " + delimited(schema) + ".data_version").c_str());
    if (sqlite3_step(version.get()) == SQLITE_ROW) commits += sqlite3_column_int(version.get(), 0);
  }
  return commits;
}

constexpr int enough = 1000;  // values of a column

struct OpenColumn {
  int number;
  bool isDeclared;
  int &type;
  int values = 0;
};

}  // namespace

std::string_view ValueTypes::typeOf(sqlite3 *database, const std::string &schema, const std::string &table,
                                    const std::string &column) {
  if (ivIsReading) return "";
  const Version version{ivChanges, commitsOfOthers(database)};
  std::string query = "SELECT * FROM " + delimited(schema) + "." + delimited(table);
  if (query != ivQuery || version != ivVersion) {
    ivQuery = std::move(query);
    ivVersion = version;
    // Nearly always the first rows are enough, and a view that sorts its rows gives these sooner than all.
    if (!read(database, ivQuery + " LIMIT " + std::to_string(enough))) read(database, ivQuery);
  }
  return declarationOf(ivTypes[column]);
}

// A column of several types has the one that can hold all its values; SQLite numbers its types in this order.
// Rows that cannot be read tell nothing: whoever reads the table hears why.
bool ValueTypes::read(sqlite3 *database, const std::string &query) {
  const struct Reading {
    explicit Reading(bool &flag) : isOn(flag) { isOn = true; }
    ~Reading() { isOn = false; }
    bool &isOn;
  } reading(ivIsReading);
  ivTypes.clear();
  const CompiledStatement statement = compile(database, query.c_str());
  std::vector<OpenColumn> columns;
  for (int i = 0; i < sqlite3_column_count(statement.get()); ++i) {
    const char *const declared = sqlite3_column_decltype(statement.get(), i);
    if (columnTypeOf(declared ? declared : "").isOpen)
      columns.push_back({i, declared != nullptr, ivTypes[sqlite3_column_name(statement.get(), i)]});
  }
  size_t left = columns.size();
  int rows = 0;
  for (; left > 0 && sqlite3_step(statement.get()) == SQLITE_ROW; ++rows) {
    for (OpenColumn &column : columns) {
      if (column.values == enough) continue;
      sqlite3_value *const value = sqlite3_column_value(statement.get(), column.number);
      const int type = sqlite3_value_type(value);
      // A blank text may be a category where no type is declared.
      if (type == SQLITE_NULL || (column.isDeclared && isGap(value))) continue;
      column.type = std::max(column.type, type);
      if (++column.values == enough) --left;
    }
  }
  return left == 0 || rows < enough;
}

}  // namespace hrx
