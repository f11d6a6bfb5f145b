// The server's catalog, SYSVYK and SYSCAT: read-only tables that answer from the live schema and the declared
// column types, so that they are never out of step with the tables.
#pragma once

#include <sqlite3.h>

#include <cstdint>

namespace hrx {

// Attaches both catalog schemas to an open connection. The creator of a table is the name of the database
// that holds it. The number "changes" goes up with each change that the connection makes or takes back. Throws
// DatabaseError.
void attachCatalog(sqlite3 *database, const uint64_t &changes);

}  // namespace hrx
