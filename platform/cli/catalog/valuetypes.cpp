#include "valuetypes.h"

#include <algorithm>

#include "columntype.h"
#include "compiled.h"
#include "dialect.h"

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

// A column with a declared type has a gap where a text is blank; without one it may be a category.
bool isGap(sqlite3_stmt *row, int column) {
  if (sqlite3_column_type(row, column) != SQLITE_TEXT || !sqlite3_column_decltype(row, column)) return false;
  const auto *text = reinterpret_cast<const char *>(sqlite3_column_text(row, column));
  return text && isBlank(text);
}

}  // namespace

std::string_view ValueTypes::typeOf(sqlite3 *database, const std::string &schema, const std::string &table,
                                    const std::string &column) {
  if (ivIsReading) return "";
  const Version version{ivChanges, commitsOfOthers(database)};
  std::string query = "SELECT * FROM " + delimited(schema) + "." + delimited(table) + " LIMIT 1000";
  if (query != ivQuery || version != ivVersion) {
    ivQuery = std::move(query);
    ivVersion = version;
    read(database);
  }
  return declarationOf(ivTypes[column]);
}

// A column of several types has the one that can hold all its values; SQLite numbers its types in this order.
// Rows that cannot be read tell nothing: whoever reads the table hears why.
void ValueTypes::read(sqlite3 *database) {
  const struct Reading {
    explicit Reading(bool &flag) : isOn(flag) { isOn = true; }
    ~Reading() { isOn = false; }
    bool &isOn;
  } reading(ivIsReading);
  ivTypes.clear();
  const CompiledStatement rows = compile(database, ivQuery.c_str());
  while (sqlite3_step(rows.get()) == SQLITE_ROW) {
    for (int i = 0; i < sqlite3_column_count(rows.get()); ++i) {
      const int type = sqlite3_column_type(rows.get(), i);
      if (type == SQLITE_NULL || isGap(rows.get(), i)) continue;
      int &highest = ivTypes[sqlite3_column_name(rows.get(), i)];
      highest = std::max(highest, type);
    }
  }
}

}  // namespace hrx
