/*
 * Ends units of work, keeps one named savepoint and turns the server's diagnostics into messages.
 * commit and rollback share endUnitOfWork, and both leave a caller's connection alone unless a
 * commit is forced. setSavepoint sets a flag that releaseSavepoint lowers and undoToSavepoint
 * tests, so an undo without a savepoint makes no call to the server. Apart from the undo, failures
 * are read by readDiagnostics, and getSqlErrorMsg maps them to a message and a severity.
 */
#include "QRVConnection.h"

#include "QRVMsg.h"
#include "QRVStatement.h"
#include "QRVTrace.h"

bool QRVConnection::endUnitOfWork(SQLUSMALLINT completion, const char *operation) {
  const bool done = SQLTransact(ivHenv, ivHdbc, completion) == SQL_SUCCESS;
  if (!done) getSqlErrorMsg();
  QRVMsg::trace(
      QRV_DATA_ACCESS, 1, 2099,
      {QRVString("QRVHRXDatabaseDescrCS::") + operation + (done ? " executed." : " SQLTansact failed.")});
  return done;
}

// A failed commit is followed by a rollback, so that no half-ended work stays open. On a caller's
// connection with force, that rollback returns at once, and the work is left to the caller.
bool QRVConnection::commit(bool force) {
  if (ivCallerConnection && !force) return true;
  if (endUnitOfWork(SQL_COMMIT, "commit")) return true;
  rollback();
  return false;
}

bool QRVConnection::rollback() {
  return ivCallerConnection || endUnitOfWork(SQL_ROLLBACK, "rollback");
}

bool QRVConnection::setSavepoint() {
  ivHasSavepoint = QRVStatement(*this, "SAVEPOINT").execute("SAVEPOINT QRV");
  return ivHasSavepoint;
}

bool QRVConnection::releaseSavepoint() {
  // After a failed release the flag stays set, so undoToSavepoint can still go back.
  if (!QRVStatement(*this, "RELEASE").execute("RELEASE SAVEPOINT QRV")) return false;
  ivHasSavepoint = false;
  return true;
}

// It needs no memory of its own. A server that cannot write ends the whole unit of work, and the savepoint with
// it: nothing is left to undo then.
bool QRVConnection::undoToSavepoint() noexcept {
  if (!ivHasSavepoint) return true;
  SQLHANDLE undo = 0;
  if (SQLAllocHandle(SQL_HANDLE_STMT, ivHdbc, &undo) != SQL_SUCCESS) return false;
  if (SQLExecDirect(undo, "ROLLBACK TO SAVEPOINT QRV", SQL_NTS) == SQL_SUCCESS) {
    SQLExecDirect(undo, "RELEASE SAVEPOINT QRV", SQL_NTS);
    ivHasSavepoint = false;
  } else {
    char state[6] = "", text[256] = "";
    SQLINTEGER nativeError = 0;
    SQLSMALLINT length = 0;
    SQLError(ivHenv, ivHdbc, undo, state, &nativeError, text, sizeof text, &length);
    QRVTRACE(QRV_DATA_ACCESS, QRVTRC_MINIMUM, "Rollback to the savepoint failed: " << state << " " << text);
    // An empty state means that SQLError gave no diagnostics. It is treated like HY001, lack of
    // memory: the flag stays set and the answer is false, because the changes may still be there.
    // With another state the flag falls and the answer is true.
    const bool lacksMemory = !*state || std::string_view(state) == "HY001";
    ivHasSavepoint = lacksMemory;
  }
  SQLFreeStmt(undo, SQL_DROP);
  return !ivHasSavepoint;
}

std::optional<QRVString> QRVConnection::currentUser() {
  char user[129] = "";
  SQLSMALLINT length = 0;
  if (SQLGetInfo(ivHdbc, SQL_USER_NAME, user, sizeof user, &length) != SQL_SUCCESS) {
    getSqlErrorMsg();
    return std::nullopt;
  }
  for (char &character : user)
    if (character >= 'a' && character <= 'z') character -= 'a' - 'A';
  return QRVString(user);
}

QRVConnection::Diagnostics QRVConnection::readDiagnostics(SQLHANDLE statement) {
  char state[6] = "", text[1024] = "";
  SQLINTEGER nativeError = 0;
  SQLSMALLINT length = 0;
  const SQLRETURN result =
      SQLError(ivHenv, ivHdbc, statement, state, &nativeError, text, sizeof text, &length);
  // A longer text was cut.
  return {result == SQL_SUCCESS_WITH_INFO ? SQLRETURN(SQL_SUCCESS) : result, state, text};
}

short QRVConnection::getSqlErrorMsg(SQLHANDLE statement, QRVString *sqlState) {
  const auto [result, state, text] = readDiagnostics(statement);
  if (sqlState) *sqlState = state;

  switch (result) {
    case SQL_SUCCESS: {
      // A warning by its SQLSTATE class is not enough: apart from these two, diagnostics are
      // raised as errors.
      const bool isWarning = state == "01004" || state == "01S01";
      return QRVMsg::exception(isWarning ? QRV_WARNING : QRV_ERROR, QRV_DATA_ACCESS, 2303, {state, text});
    }
    case SQL_ERROR:
      return QRVMsg::exception(QRV_ERROR, QRV_DATA_ACCESS, 1283);
    case SQL_INVALID_HANDLE:
      return QRVMsg::exception(QRV_ERROR, QRV_DATA_ACCESS, 1281);
    case SQL_NO_DATA_FOUND:
      return QRVMsg::exception(QRV_ERROR, QRV_DATA_ACCESS, 1282);
    default:
      return QRV_ERROR;
  }
}
