/*
 * Attaches two empty in-memory databases under the names of the catalog schemas, or throws a
 * DatabaseError.
 */
#include "catalog.h"

#include "database.h"

namespace hrx {

void attachCatalog(sqlite3 *database, const std::string &) {
  if (sqlite3_exec(database, "ATTACH ':memory:' AS SYSVYK; ATTACH ':memory:' AS SYSCAT", nullptr, nullptr, nullptr)) {
    throw DatabaseError("58004", sqlite3_errmsg(database));
  }
}

}  // namespace hrx
