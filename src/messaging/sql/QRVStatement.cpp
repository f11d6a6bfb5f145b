/*
 * Runs one SQL statement through the call-level interface, from the allocation of its handle to
 * its release. Results pass through check, which reports a failure and drops the handle; a zero
 * ivHandle then makes later steps answer without a call. bind keeps values and indicators in
 * members, because the interface reads them during the execution and not while binding. Long
 * values travel in pieces: executed and send hand them over on request, and getData collects them.
 */
#include "QRVStatement.h"

#include "QRVTrace.h"

namespace {

constexpr size_t PieceSize = 8192;  // of a large object

// What the call-level interface is told of a value: where it lies, and its length or what stands for one.
struct Argument {
  const void *address;
  SQLINTEGER indicator;
};

// The values are taken by reference, since the address must be that of the value inside
// ivParameters. That of a copy would be dead before the execution reads it.
struct ArgumentOf {
  Argument operator()(std::monostate) const { return {nullptr, SQL_NULL_DATA}; }
  Argument operator()(const int32_t &number) const { return {&number, 0}; }
  Argument operator()(const double &number) const { return {&number, 0}; }
  Argument operator()(const TIMESTAMP_STRUCT &time) const { return {&time, 0}; }
  Argument operator()(const QRVString &text) const { return {text.c_str(), SQL_NTS}; }
  Argument operator()(const QRVCallId &id) const {
    return {id.getCallId(), id.getCallId() ? QRVCallId::Length : SQL_NULL_DATA};
  }
  // The server gives the address back when it wants the bytes.
  Argument operator()(const QRVLargeObject &object) const { return {&object, SQL_DATA_AT_EXEC}; }
};

}  // namespace

QRVStatement::QRVStatement(QRVHRXDatabaseDescr &connection, const char *name)
    : ivConnection(connection), ivName(name) {
  const SQLRETURN result = SQLAllocHandle(SQL_HANDLE_STMT, connection.getHdbc(), &ivHandle);
  if (result == SQL_SUCCESS) return;
  // Zero marks the statement as failed. There is no statement to ask for diagnostics, so the
  // report reads those of the connection.
  ivHandle = 0;
  connection.reportFailure();
  QRVTRACE(QRV_DATA_ACCESS, QRVTRC_MINIMUM,
           "Allocation of " << ivName << " statement handle failed (sqlrc = " << result
                            << ", hdbc = " << connection.getHdbc() << ")");
}

void QRVStatement::drop() {
  if (ivHandle) SQLFreeStmt(ivHandle, SQL_DROP);
  ivHandle = 0;
}

bool QRVStatement::freeStmt() {
  if (!ivHandle) return false;
  const SQLRETURN result = called("SQLFreeStmt", SQLFreeStmt(ivHandle, SQL_DROP));
  // On failure check has already reported and dropped the handle. A statement that failed earlier
  // has none and answers false above, so true covers the steps before as well.
  if (result != SQL_SUCCESS && !check(result, "Release of " + ivName)) return false;
  ivHandle = 0;
  return true;
}

bool QRVStatement::check(SQLRETURN result, const std::string &step) {
  if (result == SQL_SUCCESS) return true;
  // The diagnostics must be read before drop, which ends the handle that holds them.
  ivConnection.reportFailure(ivHandle);
  QRVTRACE(QRV_DATA_ACCESS, QRVTRC_MINIMUM,
           step << " statement failed (sqlrc = " << result << ", hstmt = " << ivHandle << ")");
  drop();
  return false;
}

bool QRVStatement::prepare(const std::string &text) {
  return ivHandle &&
         check(called("SQLPrepare", SQLPrepare(ivHandle, text.c_str(), SQL_NTS)), "Preparation of " + ivName);
}

bool QRVStatement::bind(std::vector<QRVSqlParameter> parameters) {
  ivParameters = std::move(parameters);
  // The full size is set before the loop: the interface keeps the address of each indicator, and
  // growing the vector later could move them.
  ivIndicators.resize(ivParameters.size());
  for (size_t i = 0; i < ivParameters.size(); ++i) {
    const auto &[type, size, value, scale] = ivParameters[i];
    const Argument argument = std::visit(ArgumentOf(), value);
    ivIndicators[i] = argument.indicator;
    // A text needs room for its NUL: a column of 10 bytes gets a buffer size of 11.
    const SQLINTEGER bufferSize = type.cType == SQL_C_CHAR ? size + 1 : size;
    if (!ivHandle) return false;
    const SQLRETURN result =
        SQLBindParameter(ivHandle, i + 1, SQL_PARAM_INPUT, type.cType, type.sqlType, size, scale,
                         const_cast<void *>(argument.address), bufferSize, &ivIndicators[i]);
    traceCall("SQLBindParameter", result, ivParameters.size() > 1 ? i + 1 : 0);
    if (!check(result, "Binding of parameter " + std::to_string(i + 1) + " to " + ivName)) return false;
  }
  return true;
}

bool QRVStatement::execute() {
  return ivHandle && executed(called("SQLExecute", SQLExecute(ivHandle)));
}

bool QRVStatement::execute(const std::string &text) {
  return ivHandle && executed(called("SQLExecDirect", SQLExecDirect(ivHandle, text.c_str(), SQL_NTS)));
}

bool QRVStatement::executed(SQLRETURN result) {
  void *object = nullptr;
  // SQLParamData returns the address given at binding, here a QRVLargeObject. Once its bytes are
  // sent, the next call either names another object or gives the result of the execution itself,
  // which ends the loop.
  while (result == SQL_NEED_DATA) {
    // This also tells that the object before is complete.
    result = called("SQLParamData", SQLParamData(ivHandle, &object));
    if (result == SQL_NEED_DATA) result = send(*static_cast<const QRVLargeObject *>(object));
  }
  // Finding no row is remembered and not treated as a failure; rowCount then answers 0 without
  // asking the server.
  ivFoundRows = result != SQL_NO_DATA_FOUND;
  // The statement has been executed: it must not fail now because there is no memory for the name of the
  // step.
  if (result == SQL_SUCCESS || !ivFoundRows) return true;
  return check(result, "Execution of " + ivName);
}

// The statement goes on needing data until the server has been told that this was all.
SQLRETURN QRVStatement::send(const QRVLargeObject &object) {
  // An object of 20000 bytes goes in pieces of 8192, 8192 and 3616.
  for (std::string_view rest = object.bytes; !rest.empty();) {
    const std::string_view piece = rest.substr(0, PieceSize);
    const SQLRETURN result =
        called("SQLPutData", SQLPutData(ivHandle, piece.data(), static_cast<SQLINTEGER>(piece.size())));
    if (result != SQL_SUCCESS) return result;
    rest.remove_prefix(piece.size());
  }
  return SQL_NEED_DATA;
}

int32_t QRVStatement::rowCount() {
  SQLINTEGER rows = 0;
  if (ivHandle && ivFoundRows) SQLRowCount(ivHandle, &rows);
  return rows;
}

bool QRVStatement::bindColumn(SQLUSMALLINT column, SQLSMALLINT type, void *value, SQLINTEGER size) {
  return ivHandle && check(called("SQLBindCol", SQLBindCol(ivHandle, column, type, value, size, nullptr)),
                           "Execution of Binding Column on " + ivName);
}

bool QRVStatement::fetch() {
  if (!ivHandle) return false;
  const SQLRETURN result = called("SQLFetch", SQLFetch(ivHandle));
  // The end of the rows bypasses check, so the handle stays and hasFailed tells it from an error.
  return result != SQL_NO_DATA_FOUND && check(result, "Execution of Fetching Result on " + ivName);
}

SQLUSMALLINT QRVStatement::nbColumns() {
  SQLSMALLINT columns = 0;
  return ivHandle && check(SQLNumResultCols(ivHandle, &columns), "Counting the columns of " + ivName)
             ? columns
             : 0;
}

// The server tells with each piece how much was still to come before it: the rest is read at once. Each piece
// of a text ends with a NUL.
std::optional<std::string> QRVStatement::getData(SQLUSMALLINT column, SQLSMALLINT type) {
  const size_t end = type == SQL_C_CHAR ? 1 : 0;
  std::string value(PieceSize, '\0');
  // For a text of 10000 bytes the first call has room for 8192 and reports 10000 left. It delivers
  // 8191 and a NUL, so value grows to 10001 and read becomes 8191. The second call overwrites that
  // NUL, reports 1809 left, and value is cut to 10000 without the final NUL.
  for (size_t read = 0; ivHandle;) {
    const size_t room = value.size() - read;
    SQLINTEGER left = SQL_NULL_DATA;
    const SQLRETURN result =
        SQLGetData(ivHandle, column, type, value.data() + read, static_cast<SQLINTEGER>(room), &left);
    // SQL_SUCCESS_WITH_INFO is accepted only when more bytes are to come than fitted; otherwise
    // check treats it as a failure.
    const bool hasMore = result == SQL_SUCCESS_WITH_INFO && left > static_cast<SQLINTEGER>(room - end);
    traceCall("SQLGetData", hasMore ? SQLRETURN(SQL_SUCCESS) : result, read == 0 ? 1 : 2);
    if (!hasMore && !check(result, "Reading a value of " + ivName)) break;
    // A negative length stands for NULL. The handle is still there, so hasFailed separates this
    // from an error.
    if (left < 0) break;
    value.resize(read + left + (hasMore ? end : 0));
    if (!hasMore) return value;
    read += room - end;
  }
  return std::nullopt;
}
