#include "prepared.h"

#include <new>
#include <utility>

#include "dialect.h"
#include "errors.h"

namespace hrx {

Prepared::Prepared(Database &database, std::string_view statement) : ivKept(database.keptResults()) {
  const std::string text = asSQLite(statement, database.schema());
  const KeptResults::Watch watch(ivKept, ivEffects);
  sqlite3_stmt *compiled = nullptr;
  const char *tail = nullptr;
  const int code = sqlite3_prepare_v2(database.handle(), text.c_str(), static_cast<int>(text.size()) + 1,
                                      &compiled, &tail);
  ivStatement.reset(compiled);
  if (ivEffects.isIncomplete) throw std::bad_alloc();
  if (code) throw failureOf(database.handle());
  if (!compiled) throw DatabaseError("42601", "The text holds no statement.");
  if (tail != text.c_str() + text.size()) throw DatabaseError("42601", "Something follows the statement.");
}

bool Prepared::step() {
  const KeptResults::Watch watch(ivKept, ivEffects);
  const int code = sqlite3_step(handle());
  if (!ivEffects.writes.empty() || ivEffects.changesAll) ivKept.note(ivEffects);
  if (code == SQLITE_ROW && !ivEffects.isIncomplete) return true;
  // The reset comes last, since it may end with an error of its own; and always, also without memory for the error.
  const struct End {
    ~End() { ended.reset(); }
    Prepared &ended;
  } end{*this};
  if (std::exchange(ivEffects.isIncomplete, false)) throw std::bad_alloc();
  if (code != SQLITE_DONE) throw failureOf(sqlite3_db_handle(handle()));
  return false;
}

void Prepared::reset() {
  sqlite3_reset(handle());
}

}  // namespace hrx
