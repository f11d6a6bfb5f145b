// The table "hrx_columns": every column of every table and view of a connection, read from SQLite's live
// schema. The catalog stands on it.
#pragma once

#include <sqlite3.h>

#include <cstdint>

namespace hrx {

// The number "changes" goes up with each change that the connection makes or takes back. Throws DatabaseError.
void defineSchemaColumns(sqlite3 *database, const uint64_t &changes);

}  // namespace hrx
