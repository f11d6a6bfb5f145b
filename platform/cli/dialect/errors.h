// How a failure crosses SQLite: SQLite's codes as the SQLSTATEs that the server reports, and the errors of
// our own functions carried whole through a running statement.
#pragma once

#include "compiled.h"
#include "database.h"

namespace hrx {

// The failure of the last SQLite call on the connection, ready to be thrown.
HRX_EXPORT DatabaseError failureOf(sqlite3 *database);

// The compiled text. Throws what SQLite has against it.
inline CompiledStatement compiled(sqlite3 *database, const std::string &text) {
  CompiledStatement statement = compile(database, text.c_str());
  if (!statement) throw failureOf(database);
  return statement;
}

// Ends the statement that calls a function with the exception that is being handled: failureOf gives it back unchanged.
void endWithException(sqlite3_context *call) noexcept;
// The same for a virtual table, which returns the result to SQLite.
int endWithException(sqlite3_vtab *table) noexcept;

// Nothing may be thrown through SQLite: returns the code of the work of a virtual table, or of its failure.
int guarded(sqlite3_vtab *table, const auto &work) {
  try {
    return work();
  } catch (...) {
    return endWithException(table);
  }
}

}  // namespace hrx
