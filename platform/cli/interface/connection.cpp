/*
 * Ties a connection handle to a SQLite database that is either owned through ivOwn or borrowed
 * from the caller, ivDatabase pointing at the one in use. BEGIN, COMMIT and ROLLBACK reach it
 * through database(), which checks a borrowed pointer anew at each call. Whether a unit of work is
 * open is asked of SQLite itself, so no flag here can disagree with it.
 */
#include "connection.h"

#include "dialect.h"
#include "errors.h"

namespace hrx {

namespace {

bool isInUnitOfWork(const Database &database) {
  return !sqlite3_get_autocommit(database.handle());
}

}  // namespace

void Connection::attachToCaller() {
  if (isOpen()) throw DatabaseError("08002", "The connection is already in use.");
  if (!Database::ofCaller()) throw DatabaseError("08001", "No caller lends its connection to this thread.");
  ivDatabase = Database::ofCaller();
}

// A file knows no users: the operating system has decided whether this one may read it.
void Connection::open(const std::string &path, std::string_view user) {
  if (isOpen()) throw DatabaseError("08002", "The connection is already in use.");
  // Stays in a local until the user is checked, so that a refusal leaves the connection unopened.
  auto database = std::make_unique<Database>(path);
  if (!user.empty() && !Token{Token::Word, user}.is(database->schema())) {
    throw DatabaseError("28000", "The user " + std::string(user) +
                                     " cannot be checked: the database belongs to " + database->schema() +
                                     ", who runs this process.");
  }
  ivOwn = std::move(database);
  ivDatabase = ivOwn.get();
}

void Connection::close() {
  // Work on a borrowed database is not looked at: its caller ends it.
  if (ivOwn && isInUnitOfWork(*ivOwn)) {
    throw DatabaseError("25000", "The unit of work is neither committed nor rolled back.");
  }
  ivOwn.reset();
  ivDatabase = nullptr;
}

Database &Connection::database() const {
  if (!ivDatabase || (!ivOwn && ivDatabase != Database::ofCaller())) {
    throw DatabaseError("08003", "There is no connection.");
  }
  return *ivDatabase;
}

void Connection::setAutocommit(bool isOn) {
  // Comes first, so that a failed commit leaves the mode as it was.
  if (isOn) commit();
  ivAutocommit = isOn;
}

bool Connection::beginWork() {
  if (ivAutocommit || isInUnitOfWork(database())) return false;
  database().run("BEGIN");
  return true;
}

void Connection::commit() {
  if (isInUnitOfWork(database())) database().run("COMMIT");
}

// Goes straight to SQLite: the way back must be open to a routine whose memory has run out.
void Connection::rollback() {
  sqlite3 *const handle = database().handle();
  if (isInUnitOfWork(database()) && sqlite3_exec(handle, "ROLLBACK", nullptr, nullptr, nullptr))
    throw failureOf(handle);
}

}  // namespace hrx
