/*
 * Runs statements through the call-level interface and turns its return codes into messages and a
 * plain status. The constructor allocates the handle; when that fails it is 0, and the calls here
 * return false without asking the server. Otherwise their return codes go through check, which
 * raises what there is to tell and drops the statement after a failure.
 */
#include "QRVPStatement.h"

#include "QRVMessages.h"
#include "QRVPOperation.h"

namespace {

constexpr size_t longestName = 128;  // bytes

SQLHANDLE allocStmt(QRVHRXDatabaseDescr &connection) {
  SQLHANDLE handle = 0;
  return processSQLRETURN(connection, SQLAllocStmt(connection.getHdbc(), &handle)) == 0 ? handle : 0;
}

}  // namespace

short processSQLRETURN(QRVHRXDatabaseDescr &connection, SQLRETURN result, SQLHANDLE statement) {
  if (result == SQL_SUCCESS) return 0;
  if (result == SQL_INVALID_HANDLE) return qrvpError(msg::managerHandleNotValid);
  if (result == SQL_NO_DATA_FOUND) return qrvpError(msg::managerFoundNoData);
  // Other codes, such as SQL_NEED_DATA, fail with the status alone.
  if (result != SQL_ERROR && result != SQL_SUCCESS_WITH_INFO) return QRV_ERROR;

  const auto [found, sqlState, text] = connection.readDiagnostics(statement);
  if (found == SQL_ERROR) return qrvpError(msg::managerDiagnosticsNotReadable);
  if (found == SQL_INVALID_HANDLE) return qrvpError(msg::managerDiagnosticsWithoutHandle);
  if (result == SQL_ERROR)
    return found == SQL_SUCCESS ? qrvpError(msg::sqlStateFromServer, {sqlState, text}) : short{QRV_ERROR};
  if (found == SQL_SUCCESS) qrvpWarning(msg::sqlStateFromServer, {sqlState, text});
  return 0;
}

QRVPStatement::QRVPStatement(QRVHRXDatabaseDescr &connection)
    : QRVStatement(connection, "SQL", allocStmt(connection)) {}

bool QRVPStatement::check(SQLRETURN result, const std::string &) {
  // The diagnostics are read by means of the handle, so this must happen before drop.
  if (processSQLRETURN(ivConnection, result, ivHandle) != 0) drop();
  return !hasFailed();
}

bool QRVPStatement::executeDirect(const QRVString &text) {
  return ivHandle && check(SQLExecDirect(ivHandle, text.c_str(), static_cast<SQLINTEGER>(text.length())));
}

bool QRVPStatement::describe(SQLUSMALLINT number, QRVPResultColumn &column) {
  char name[longestName + 1] = "";
  SQLUINTEGER size = 0;
  // A name of more than 128 bytes is cut by the driver and reported as a warning, so the call
  // still succeeds. Only name and size wait for success; the driver writes straight into the other
  // fields.
  if (!ivHandle || !check(SQLDescribeCol(ivHandle, number, name, sizeof name, nullptr, &column.sqlType, &size,
                                         &column.scale, &column.nullability))) {
    return false;
  }
  column.name = name;
  column.size = static_cast<int32_t>(size);
  return true;
}

bool QRVPStatement::readAttribute(SQLUSMALLINT number, SQLUSMALLINT attribute, QRVString &text) {
  // 128 + 1 + 128 bytes and the closing null make 258.
  char value[2 * (longestName + 1)] = "";  // two names with a point between them
  if (!ivHandle ||
      !check(SQLColAttributes(ivHandle, number, attribute, value, sizeof value, nullptr, nullptr)))
    return false;
  text = value;
  return true;
}
