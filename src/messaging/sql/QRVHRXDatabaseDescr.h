// One connection to the database, as everything that runs statements on it sees it: its handles, the end of a
// unit of work, and the server's diagnostics as messages. Opening and closing it is the business of the layer
// above, which derives from this class.
#pragma once

#include <optional>

#include "QRVString.h"
#include "hrxcli.h"

class QRV_EXPORT QRVHRXDatabaseDescr {
public:
  QRVHRXDatabaseDescr(const QRVHRXDatabaseDescr &) = delete;
  QRVHRXDatabaseDescr &operator=(const QRVHRXDatabaseDescr &) = delete;

  SQLHANDLE getHdbc() const { return ivHdbc; }
  // The name that the schema of unqualified tables comes from; empty when the connection was made without
  // one.
  const QRVString &userId() const { return ivUserId; }
  // Whether the server has this release, such as "02.01.0000", or a later one.
  bool isAtLeast(std::string_view release) const { return ivDbProdRelease.view() >= release; }

  // The connected user in upper case, as the schema of tables without one. Nothing when the server cannot
  // tell, which has been reported.
  std::optional<QRVString> currentUser();

  // Both answer whether the unit of work ended as asked. The connection of the routine's caller holds the
  // caller's own work: it is committed only with force, and never rolled back.
  bool commit(bool force);
  bool rollback();
  // The bare call, SQL_COMMIT or SQL_ROLLBACK, on whatever connection: for those who report it themselves.
  SQLRETURN transact(SQLUSMALLINT completion);

  // Several changes as one: after setSavepoint they are either released together or undone. Whoever commits a
  // row of his own in between, as a message does in the error table, undoes first what is unfinished.
  bool setSavepoint();
  bool releaseSavepoint();
  // Raises nothing: the failure that it follows is the one to be told. False when the changes are still there,
  // and nothing may be committed.
  bool undoToSavepoint() noexcept;

  // Raises the oldest diagnostics of a statement, or of the connection itself, as msg::sqlStateFromServer.
  // Returns its severity: a warning for a text that was cut or a faulty row in a block, else an error.
  // sqlState receives the SQLSTATE.
  short getSqlErrorMsg(SQLHANDLE statement = 0, QRVString *sqlState = nullptr);
  // The same for a call whose failure ends an operation: always as an error, or the failure would reach the
  // caller of the routine as a warning.
  short reportFailure(SQLHANDLE statement = 0);
  // The same diagnostics for those who raise messages of their own.
  struct Diagnostics {
    SQLRETURN result;  // SQL_SUCCESS when there are any
    QRVString sqlState, text;
  };
  Diagnostics readDiagnostics(SQLHANDLE statement = 0);

protected:
  QRVHRXDatabaseDescr() = default;
  ~QRVHRXDatabaseDescr() = default;

  SQLHANDLE ivHenv = 0;
  SQLHANDLE ivHdbc = 0;
  bool ivCallerConnection = false;
  QRVString ivUserId;
  QRVString ivDbProdRelease;  // as the server gives it: "05.02.0000"

private:
  bool endUnitOfWork(SQLUSMALLINT completion, const char *operation);
  static short raise(const Diagnostics &diagnostics, short severity);

  SQLHANDLE ivUndo = 0;  // while there is a savepoint: the statement that goes back to it
};
