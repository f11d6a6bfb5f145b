/*
 * Compiles one HRX text with SQLite and steps through it, gathering in ivEffects what the compiler
 * reports and telling the kept results about changes. The constructor accepts a text only if one
 * statement uses it up; step resets at the end and after a failure, so that the statement can run
 * again.
 */
#include "prepared.h"

#include <new>

#include "dialect.h"
#include "errors.h"

namespace hrx {

Prepared::Prepared(Database &database, std::string_view statement) : ivKept(database.keptResults()) {
  const std::string text = asSQLite(statement, database.schema());
  const KeptResults::Watch watch(ivKept, ivEffects);
  sqlite3_stmt *compiled = nullptr;
  const char *tail = nullptr;
  if (sqlite3_prepare_v2(database.handle(), text.c_str(), static_cast<int>(text.size()) + 1, &compiled,
                         &tail)) {
    throw failureOf(database.handle());
  }
  ivStatement.reset(compiled);
  // SQLite compiles an empty text or a mere comment without an error, but to null.
  if (!compiled) throw DatabaseError("42601", "The text holds no statement.");
  if (tail != text.c_str() + text.size()) throw DatabaseError("42601", "Something follows the statement.");
}

bool Prepared::step() {
  const KeptResults::Watch watch(ivKept, ivEffects);
  const int code = sqlite3_step(handle());
  // Noted before the code is looked at, since a step that fails may still have changed something.
  if (ivEffects.changesRows() || ivEffects.changesAll) ivKept.note(ivEffects);
  if (code == SQLITE_ROW) return true;
  if (code == SQLITE_DONE) {
    reset();
    return false;
  }
  // The reset may end with an error of its own.
  const DatabaseError error = failureOf(sqlite3_db_handle(handle()));
  reset();
  throw error;
}

void Prepared::reset() {
  sqlite3_reset(handle());
}

std::string Prepared::nameOf(int column) const {
  const char *const name = sqlite3_column_name(handle(), column);
  if (!name) throw std::bad_alloc();
  return name;
}

ColumnType Prepared::declaredTypeOf(int column) const {
  const char *const declared = sqlite3_column_decltype(handle(), column);
  return columnTypeOf(declared ? declared : "");
}

}  // namespace hrx
