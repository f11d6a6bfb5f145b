// Functions that statements call: those that HRX has and SQLite lacks, and those that a program defines.
#pragma once

#include <new>

#include "database.h"

namespace hrx {

void defineFunction(sqlite3 *database, const std::string &name, int argumentCount,
                    Database::Function function);

// Those of HRX: the parts of dates and times, and conversions such as FLOAT and DIGITS.
void defineServerFunctions(sqlite3 *database);

// The bytes of a blob, as long as SQLite lends the value. Throws std::bad_alloc when SQLite has no memory to lay them out.
inline std::string_view blobIn(sqlite3_value *value) {
  const void *const bytes = sqlite3_value_blob(value);
  const auto size = static_cast<size_t>(sqlite3_value_bytes(value));
  if (size == 0) return "";
  if (!bytes) throw std::bad_alloc();
  return {static_cast<const char *>(bytes), size};
}
// The same for a text, in UTF-8. To give it out as a text, SQLite copies it and puts a NUL behind it: that is left to
// texts which it has to convert.
inline std::string_view textIn(sqlite3_value *value) {
  if (sqlite3_value_encoding(value) != SQLITE_UTF8 && !sqlite3_value_text(value)) throw std::bad_alloc();
  return blobIn(value);
}

// Whether a value is not there: NULL, or the blank text that SQLite's import leaves for it.
bool isGap(sqlite3_value *value);
// A value that SQLite lends, as a value of our own.
Value valueOf(sqlite3_value *value);
// Hands a value to SQLite as the result of a call.
void answer(sqlite3_context *call, const Value &value);

}  // namespace hrx
