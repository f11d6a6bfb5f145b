/*
 * Ends units of work on one connection, goes back to a savepoint and raises the server's
 * diagnostics as messages. The shared state is ivUndo: setSavepoint fills it with a prepared
 * rollback statement, and a release, an undo or a successful transact frees it, so a nonzero
 * handle means an open savepoint. Messages pass through raise, which reportFailure calls with a
 * fixed error severity and getSqlErrorMsg with one chosen by SQLSTATE.
 */
#include "QRVHRXDatabaseDescr.h"

#include <utility>

#include "QRVDatabaseTrace.h"
#include "QRVMessages.h"
#include "QRVStatement.h"

SQLRETURN QRVHRXDatabaseDescr::transact(SQLUSMALLINT completion) {
  // When the call fails the handle is kept, since the unit of work and its savepoint may still be
  // open.
  const SQLRETURN result = SQLTransact(ivHenv, ivHdbc, completion);
  // A savepoint ends with its unit of work.
  if (result == SQL_SUCCESS && ivUndo) SQLFreeStmt(std::exchange(ivUndo, 0), SQL_DROP);
  return result;
}

bool QRVHRXDatabaseDescr::endUnitOfWork(SQLUSMALLINT completion, const char *operation) {
  const bool done = transact(completion) == SQL_SUCCESS;
  if (!done) reportFailure();
  qrvTraceStep("QRVHRXDatabaseDescrCS::", operation, done ? " executed." : " SQLTansact failed.");
  return done;
}

bool QRVHRXDatabaseDescr::commit(bool force) {
  if (ivCallerConnection && !force) return true;
  // Building the report can itself run out of memory. The rollback has to come before the
  // exception goes on, or the uncommitted changes would stay open on the connection.
  try {
    if (endUnitOfWork(SQL_COMMIT, "commit")) return true;
  } catch (const std::bad_alloc &) {  // the report of a failed commit lacked memory
    rollback();
    throw;
  }
  rollback();
  return false;
}

bool QRVHRXDatabaseDescr::rollback() {
  return ivCallerConnection || endUnitOfWork(SQL_ROLLBACK, "rollback");
}

// The way back is prepared first: it has to work when memory is gone.
bool QRVHRXDatabaseDescr::setSavepoint() {
  SQLHANDLE undo = 0;
  if (SQLAllocHandle(SQL_HANDLE_STMT, ivHdbc, &undo) != SQL_SUCCESS) {
    reportFailure();
    return false;
  }
  // Both steps use one handle, and it reaches ivUndo only when both succeeded: undoToSavepoint
  // executes it without preparing anything.
  if (SQLExecDirect(undo, "SAVEPOINT QRV", SQL_NTS) == SQL_SUCCESS &&
      SQLPrepare(undo, "ROLLBACK TO SAVEPOINT QRV", SQL_NTS) == SQL_SUCCESS) {
    ivUndo = undo;
    return true;
  }
  // The report comes before the release of the handle, because the diagnostics belong to it.
  reportFailure(undo);
  SQLFreeStmt(undo, SQL_DROP);
  return false;
}

bool QRVHRXDatabaseDescr::releaseSavepoint() {
  // Without a savepoint this answers false, unlike undoToSavepoint, which has nothing to do then
  // and answers true. If the server refuses the release, ivUndo stays, and the changes can still
  // be undone.
  if (!ivUndo || !QRVStatement(*this, "RELEASE").execute("RELEASE SAVEPOINT QRV")) return false;
  SQLFreeStmt(std::exchange(ivUndo, 0), SQL_DROP);
  return true;
}

// A server that cannot write ends the whole unit of work, and the savepoint with it: nothing is left to undo then.
bool QRVHRXDatabaseDescr::undoToSavepoint() noexcept {
  if (!ivUndo) return true;
  if (SQLExecute(ivUndo) == SQL_SUCCESS) {
    // The changes are already undone here, so the result of the release doesn't alter the answer.
    SQLExecDirect(ivUndo, "RELEASE SAVEPOINT QRV", SQL_NTS);
  } else {
    char state[6] = "", text[256] = "";
    SQLINTEGER nativeError = 0;
    SQLSMALLINT length = 0;
    SQLError(ivHenv, ivHdbc, ivUndo, state, &nativeError, text, sizeof text, &length);
    QRVTRACE(QRV_DATA_ACCESS, QRVTRC_MINIMUM, "Rollback to the savepoint failed: " << state << " " << text);
    const bool lacksMemory = !*state || std::string_view(state) == "HY001";
    // The handle is kept, so the undo can be tried again once there is memory.
    if (lacksMemory) return false;
  }
  SQLFreeStmt(std::exchange(ivUndo, 0), SQL_DROP);
  return true;
}

std::optional<QRVString> QRVHRXDatabaseDescr::currentUser() {
  char user[129] = "";
  SQLSMALLINT length = 0;
  if (SQLGetInfo(ivHdbc, SQL_USER_NAME, user, sizeof user, &length) != SQL_SUCCESS) {
    reportFailure();
    return std::nullopt;
  }
  for (char &character : user)
    if (character >= 'a' && character <= 'z') character -= 'a' - 'A';
  return QRVString(user);
}

QRVHRXDatabaseDescr::Diagnostics QRVHRXDatabaseDescr::readDiagnostics(SQLHANDLE statement) {
  char state[6] = "", text[1024] = "";
  SQLINTEGER nativeError = 0;
  SQLSMALLINT length = 0;
  const SQLRETURN result =
      SQLError(ivHenv, ivHdbc, statement, state, &nativeError, text, sizeof text, &length);
  // A longer text was cut.
  return {result == SQL_SUCCESS_WITH_INFO ? SQLRETURN(SQL_SUCCESS) : result, state, text};
}

short QRVHRXDatabaseDescr::getSqlErrorMsg(SQLHANDLE statement, QRVString *sqlState) {
  const Diagnostics diagnostics = readDiagnostics(statement);
  // The state is handed over before the message is raised, so the caller has it even if raising
  // throws.
  if (sqlState) *sqlState = diagnostics.sqlState;
  const bool isWarning = diagnostics.sqlState == "01004" || diagnostics.sqlState == "01S01";
  return raise(diagnostics, isWarning ? QRV_WARNING : QRV_ERROR);
}

short QRVHRXDatabaseDescr::reportFailure(SQLHANDLE statement) {
  return raise(readDiagnostics(statement), QRV_ERROR);
}

// The given severity counts only when diagnostics were read. If reading them failed or found none,
// the result is an error, even where the caller asked for a warning.
short QRVHRXDatabaseDescr::raise(const Diagnostics &diagnostics, short severity) {
  switch (diagnostics.result) {
    case SQL_SUCCESS:
      return QRVMsg::exception(severity, QRV_DATA_ACCESS, msg::sqlStateFromServer,
                               {diagnostics.sqlState, diagnostics.text});
    case SQL_ERROR:
      return QRVMsg::exception(QRV_ERROR, QRV_DATA_ACCESS, msg::diagnosticsNotReadable);
    case SQL_INVALID_HANDLE:
      return QRVMsg::exception(QRV_ERROR, QRV_DATA_ACCESS, msg::noTestTaskOrDiagnostics);
    case SQL_NO_DATA_FOUND:
      return QRVMsg::exception(QRV_ERROR, QRV_DATA_ACCESS, msg::noDiagnostics);
    default:
      return QRV_ERROR;
  }
}
