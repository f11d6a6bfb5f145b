/*
 * Runs one SQL text, from its bound parameters to a cursor over its rows. execute answers from the
 * kept results where it can; otherwise it checks the bindings and either runs at once or returns
 * SQL_NEED_DATA. Then nextData and putData take turns until no parameter is left, and the last
 * nextData runs the statement. run binds the values and hands over to read, which opens a complete
 * result, or to change, which counts rows.
 */
#include "statement.h"

#include <utility>

#include "result.h"

namespace hrx {

void Statement::prepare(std::string_view text) {
  close();
  ivPrepared.reset();
  ivText = text;
  prepared();
}

Prepared &Statement::prepared() {
  if (!ivPrepared) ivPrepared = std::make_unique<Prepared>(ivConnection.database(), ivText);
  return *ivPrepared;
}

SQLRETURN Statement::executeDirect(std::string_view text) {
  ivPrepared.reset();
  ivText = text;
  return execute();
}

SQLRETURN Statement::execute() {
  close();
  // A hit needs no look at the parameters: read keeps results only for texts without any.
  if (auto kept = ivConnection.database().keptResults().find(ivText)) {
    ivPrepared.reset();  // its columns may be older
    open(std::move(kept));
    return SQL_SUCCESS;
  }
  for (size_t i = 0; i < parameterCount(); ++i) {
    if (i >= ivParameters.size() || !ivParameters[i].isBound()) {
      throw DatabaseError("07002", "Parameter " + std::to_string(i + 1) + " has no value.");
    }
    ivNeedsData = ivNeedsData || ivParameters[i].isSentLater();
  }
  if (ivNeedsData) return SQL_NEED_DATA;
  return run();
}

size_t Statement::parameterCount() {
  return static_cast<size_t>(sqlite3_bind_parameter_count(prepared().handle()));
}

// ivAsked ends one past the parameter asked for, so putData uses ivAsked - 1. If 1 and 3 of three
// are sent later, the first call stops with ivAsked at 1, the second passes 2 and stops at 3, and
// the third runs the statement.
SQLRETURN Statement::nextData(void **token) {
  if (!ivNeedsData) throw DatabaseError("HY010", "No statement waits for data.");
  ivConnection.database();  // there must be one
  while (ivAsked < parameterCount()) {
    const Parameter &parameter = ivParameters[ivAsked++];
    if (!parameter.isSentLater()) continue;
    if (token) *token = const_cast<void *>(parameter.token());
    return SQL_NEED_DATA;
  }
  ivNeedsData = false;
  return run();
}

void Statement::putData(std::string_view piece) {
  if (!ivNeedsData || ivAsked == 0) throw DatabaseError("HY010", "No parameter waits for data.");
  ivParameters[ivAsked - 1].send(piece);
}

SQLRETURN Statement::run() {
  Prepared &statement = prepared();
  for (size_t i = 0; i < parameterCount(); ++i) {
    ivParameters[i].bindTo(statement.handle(), static_cast<int>(i + 1));
  }
  // SQLite calls a SAVEPOINT read-only, so its effects must tell that it counts as a change.
  const bool changes = !sqlite3_stmt_readonly(statement.handle()) || statement.effects().setsSavepoint;
  const bool beginsWork = changes && ivConnection.beginWork();
  try {
    if (statement.columns() > 0) return read();
    return change();
  } catch (...) {
    // Nothing was done, but its locks would stay.
    statement.reset();
    if (beginsWork) ivConnection.rollback();
    throw;
  }
}

SQLRETURN Statement::read() {
  KeptResults &kept = ivConnection.database().keptResults();
  sqlite3_stmt *const statement = prepared().handle();
  // Taken before the rows are read, so that any later write makes it out of date. Kept results are
  // found by text alone, which would mix up different parameter values.
  auto state = parameterCount() == 0 ? kept.stateFor(statement, prepared().effects()) : std::nullopt;
  auto result = std::make_shared<const Result>(prepared());
  // Where a schema has changed, SQLite compiles the statement anew: then it may have read other tables.
  const bool isCompiledAnew = sqlite3_stmt_status(statement, SQLITE_STMTSTATUS_REPREPARE, true) > 0;
  if (state && !isCompiledAnew) kept.keep(ivText, std::move(*state), result);
  open(std::move(result));
  return SQL_SUCCESS;
}

SQLRETURN Statement::change() {
  Prepared &statement = prepared();
  while (statement.step()) {
  }
  // SQLite holds on to the count of the last INSERT, UPDATE or DELETE; after a CREATE TABLE it
  // would be a stale number.
  if (!statement.effects().changesRows()) return SQL_SUCCESS;
  ivRowCount = static_cast<size_t>(sqlite3_changes64(ivConnection.database().handle()));
  return ivRowCount == 0 ? SQL_NO_DATA : SQL_SUCCESS;
}

void Statement::open(std::shared_ptr<const Result> result) {
  ivRowCount = result->rows();
  cursor.open(std::move(result));
}

void Statement::close() {
  cursor.close();
  ivRowCount = 0;
  ivNeedsData = false;
  ivAsked = 0;
  for (Parameter &parameter : ivParameters) parameter.forgetData();
}

void Statement::bind(SQLUSMALLINT number, const Parameter &parameter) {
  if (number == 0) throw DatabaseError("07009", "Parameters are counted from 1.");
  // Binding 3 first leaves 1 and 2 unbound, which execute refuses with 07002.
  if (ivParameters.size() < number) ivParameters.resize(number);
  ivParameters[number - 1] = parameter;
}

}  // namespace hrx
