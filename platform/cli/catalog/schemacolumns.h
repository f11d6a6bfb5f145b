// The table "hrx_columns": every column of every table and view of a connection, read from SQLite's live
// schema. The catalog stands on it.
#pragma once

#include <sqlite3.h>

namespace hrx {

// Throws DatabaseError.
void defineSchemaColumns(sqlite3 *database);

}  // namespace hrx
