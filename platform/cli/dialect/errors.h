// How a failure crosses SQLite: SQLite's codes as the SQLSTATEs that the server reports, and the errors of
// our own functions carried whole through a running statement.
#pragma once

#include <new>

#include "database.h"

namespace hrx {

// The failure of the last SQLite call on the connection, ready to be thrown.
DatabaseError failureOf(sqlite3 *database);

// Ends the statement that calls a function with this error: failureOf gives it back unchanged.
void endWithError(sqlite3_context *call, const DatabaseError &error) noexcept;
// The same for a virtual table, which returns the result to SQLite.
int endWithError(sqlite3_vtab *table, const DatabaseError &error) noexcept;

// Nothing may be thrown through SQLite: returns the code of the work of a virtual table, or of its failure.
int guarded(sqlite3_vtab *table, const auto &work) {
  try {
    return work();
  } catch (const DatabaseError &error) {
    return endWithError(table, error);
  } catch (const std::bad_alloc &) {
    return SQLITE_NOMEM;
  }
}

}  // namespace hrx
