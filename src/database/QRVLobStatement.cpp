/*
 * Runs a statement whose large object may lie in a file, and traces its steps. The constructor
 * allocates the handle; start then prepares a text and binds its parameters, while run binds first
 * and executes at once. The file bindings hand out addresses of members, so the object must
 * outlive the execution or fetch that uses them.
 */
#include "QRVLobStatement.h"

#include <algorithm>
#include <limits>

#include "QRVTrace.h"

namespace {

// Gives 0 after a failure that was reported through the connection, as there is no statement to
// ask yet. The file bindings test for it.
SQLHANDLE allocate(QRVHRXDatabaseDescr &connection) {
  SQLHANDLE handle = 0;
  const SQLRETURN result = SQLAllocHandle(SQL_HANDLE_STMT, connection.getHdbc(), &handle);
  if (result == SQL_SUCCESS) return handle;
  QRVTRACE(QRV_DATA_ACCESS, QRVTRC_MOST, " SQLAllocHandle returned : " << result);
  connection.reportFailure();
  return 0;
}

void traceText(const std::string &text) {
  QRVTRACE(QRV_DATA_ACCESS, QRVTRC_BASIC, " SQL Stmt to execute: " << text);
}

}  // namespace

QRVLobStatement::QRVLobStatement(QRVHRXDatabaseDescr &connection, const char *name)
    : QRVStatement(connection, name, allocate(connection)) {}

bool QRVLobStatement::start(const std::string &text, std::vector<QRVSqlParameter> parameters) {
  traceText(text);
  return prepare(text) && bind(std::move(parameters));
}

bool QRVLobStatement::run(const std::string &text, std::vector<QRVSqlParameter> parameters) {
  traceText(text);
  return bind(std::move(parameters)) && execute(text);
}

// A name whose length does not fit stays too long for any file, and does not become that of another one.
void QRVLobStatement::setFile(const QRVString &name, SQLUINTEGER option) {
  // The name is copied, since the interface reads it only later, when the caller's string may be
  // gone. A second call overwrites the file of the first.
  ivFileName = name;
  // A length of 40000 becomes 32767; a plain cast to 16 bits would make it negative.
  ivFileNameLength =
      static_cast<SQLSMALLINT>(std::min<size_t>(name.length(), std::numeric_limits<SQLSMALLINT>::max()));
  ivFileOption = option;
}

bool QRVLobStatement::bindFileToParameter(SQLUSMALLINT number, const QRVString &fileName) {
  if (!ivHandle) return false;
  setFile(fileName, SQL_FILE_READ);
  const SQLRETURN result =
      SQLBindFileToParam(ivHandle, number, SQL_BLOB, ivFileName.c_str(), &ivFileNameLength, &ivFileOption,
                         ivFileNameLength, &ivIndicator);
  return check(called("SQLBindFileToParam", result), "Binding of a file to INSERT");
}

bool QRVLobStatement::bindFileToColumn(SQLUSMALLINT number, const QRVString &fileName) {
  if (!ivHandle) return false;
  setFile(fileName, SQL_FILE_OVERWRITE);
  const SQLRETURN result = SQLBindFileToCol(ivHandle, number, ivFileName.c_str(), &ivFileNameLength,
                                            &ivFileOption, ivFileNameLength, nullptr, &ivIndicator);
  return check(called("SQLBindFileToCol", result), "Binding of a file to SELECT");
}

void QRVLobStatement::traceCall(const char *name, SQLRETURN result, size_t number) const {
  // As a view, so that == compares the text and not the addresses. Executions and fetches are
  // traced with each result, other calls only when they fail, and SQLExecDirect not at all.
  const std::string_view call = name;
  if (call == "SQLExecute" || call == "SQLFetch") {
    QRVTRACE(QRV_DATA_ACCESS, QRVTRC_BASIC, " Call to " << call << " returns : " << result);
  } else if (call != "SQLExecDirect" && result != SQL_SUCCESS && result != SQL_NEED_DATA) {
    QRVTRACE(QRV_DATA_ACCESS, QRVTRC_MOST,
             " " << call << (number > 0 ? " " + std::to_string(number) : "") << " returned : " << result);
  }
}
