// The types of columns whose declaration leaves them open, such as the expressions of a view: the first values tell
// them.
#pragma once

#include <sqlite3.h>

#include <cstdint>
#include <map>
#include <string>
#include <string_view>

namespace hrx {

// The type that a value of SQLite has (SQLITE_INTEGER ...), in the words of a declaration; empty for NULL.
std::string_view declarationOf(int valueType);

class ValueTypes {
public:
  // The number "changes" goes up with each change that the connection makes or takes back.
  explicit ValueTypes(const uint64_t &changes) : ivChanges(changes) {}

  // The type in the words of a declaration; empty while there are no values. When the table is a view over
  // the catalog, reading its rows asks for types again: these inner questions get the empty answer.
  std::string_view typeOf(sqlite3 *database, const std::string &schema, const std::string &table,
                          const std::string &column);

private:
  struct Column {
    int type = 0;  // SQLITE_INTEGER, SQLITE_FLOAT, SQLITE_TEXT or SQLITE_BLOB; 0 without values
    int values = 0;
  };
  void findOpenColumns(sqlite3 *database, const std::string &schema, const std::string &table);
  // Returns the number of rows that it has read: until all these columns have enough values.
  int read(sqlite3 *database, const std::string &query);

  const uint64_t &ivChanges;
  bool ivIsReading = false;
  // The catalog is asked column by column, and a view may be slow to read: the answers for the last table are
  // kept until data changes.
  std::string ivQuery;
  struct Version {
    uint64_t changes;  // by this connection
    int64_t commits;   // by others
    bool operator==(const Version &) const = default;
  } ivVersion{};
  std::map<std::string, Column> ivColumns;  // whose declaration leaves the type open
  bool ivHasReadAll = false;
};

}  // namespace hrx
