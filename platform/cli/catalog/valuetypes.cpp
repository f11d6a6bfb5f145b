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

constexpr int enough = 1000;  // rows at first, and values of a column

}  // namespace

std::string_view ValueTypes::typeOf(sqlite3 *database, const std::string &schema, const std::string &table,
                                    const std::string &column) {
  if (ivIsReading) return "";
  const Version version{ivChanges, commitsOfOthers(database)};
  std::string query = "SELECT * FROM " + delimited(schema) + "." + delimited(table);
  if (query != ivQuery || version != ivVersion) {
    ivQuery.clear();  // memory may run out before the answers are complete
    findOpenColumns(database, schema, table);
    ivHasReadAll = read(database, query + " LIMIT " + std::to_string(enough)) < enough;
    ivQuery = std::move(query);
    ivVersion = version;
  }
  // The column may have been added later. One pass tells the types of all such columns.
  if (ivColumns[column].values < enough && !ivHasReadAll) {
    read(database, ivQuery);
    ivHasReadAll = true;
  }
  return declarationOf(ivColumns[column].type);
}

void ValueTypes::findOpenColumns(sqlite3 *database, const std::string &schema, const std::string &table) {
  ivColumns.clear();
  const CompiledStatement columns = compile(database, "SELECT name, type FROM pragma_table_xinfo(?1, ?2)");
  sqlite3_bind_text(columns.get(), 1, table.c_str(), -1, SQLITE_STATIC);
  sqlite3_bind_text(columns.get(), 2, schema.c_str(), -1, SQLITE_STATIC);
  while (sqlite3_step(columns.get()) == SQLITE_ROW) {
    if (columnTypeOf(textOf(columns.get(), 1)).isOpen) ivColumns[textOf(columns.get(), 0)] = {};
  }
}

// A column of several types has the one that can hold all its values; SQLite numbers its types in this order.
// Rows that cannot be read tell nothing: whoever reads the table hears why.
int ValueTypes::read(sqlite3 *database, const std::string &query) {
  const struct Reading {
    explicit Reading(bool &flag) : isOn(flag) { isOn = true; }
    ~Reading() { isOn = false; }
    bool &isOn;
  } reading(ivIsReading);
  const CompiledStatement statement = compile(database, query.c_str());
  std::vector<std::pair<int, Column *>> columns;
  for (int i = 0; i < sqlite3_column_count(statement.get()); ++i) {
    const auto open = ivColumns.find(sqlite3_column_name(statement.get(), i));
    if (open == ivColumns.end()) continue;
    open->second = {};
    columns.emplace_back(i, &open->second);
  }
  int rows = 0;
  for (size_t left = columns.size(); left > 0 && sqlite3_step(statement.get()) == SQLITE_ROW; ++rows) {
    for (const auto &[i, column] : columns) {
      if (column->values == enough) continue;
      sqlite3_value *const value = sqlite3_column_value(statement.get(), i);
      const int type = sqlite3_value_type(value);
      // A column with a declared type has a gap where a text is blank; without one it may be a category.
      if (type == SQLITE_NULL || (isGap(value) && sqlite3_column_decltype(statement.get(), i))) continue;
      column->type = std::max(column->type, type);
      if (++column->values == enough) --left;
    }
  }
  return rows;
}

}  // namespace hrx
