/*
 * Runs SQL through the call-level interface on one statement handle. A step that fails fetches the
 * error message, traces the step and drops the handle. After that, prepare, execute, bindColumn
 * and fetch return false without calling the interface, so callers can chain them and look at the
 * outcome once.
 */
#include "QRVStatement.h"

#include "QRVTrace.h"

namespace {

// What the call-level interface is told of a value: where it lies, and its length or what stands for one.
struct Argument {
  const void *address;
  SQLINTEGER indicator;
};

// The values are taken by reference so that the address is that of the value inside the variant,
// not of a copy that ends with the call.
struct ArgumentOf {
  Argument operator()(std::monostate) const { return {nullptr, SQL_NULL_DATA}; }
  Argument operator()(const int32_t &number) const { return {&number, 0}; }
  Argument operator()(const double &number) const { return {&number, 0}; }
  Argument operator()(const TIMESTAMP_STRUCT &time) const { return {&time, 0}; }
  Argument operator()(const QRVString &text) const { return {text.c_str(), SQL_NTS}; }
  Argument operator()(const QRVCallId &id) const {
    return {id.getCallId(), id.getCallId() ? QRVCallId::Length : SQL_NULL_DATA};
  }
};

}  // namespace

QRVStatement::QRVStatement(QRVConnection &connection, const char *name)
    : ivConnection(connection), ivName(name) {
  const SQLRETURN result = SQLAllocHandle(SQL_HANDLE_STMT, connection.getHdbc(), &ivHandle);
  if (result == SQL_SUCCESS) return;
  // A handle of 0 marks the statement as failed for the methods below.
  ivHandle = 0;
  connection.getSqlErrorMsg();
  QRVTRACE(QRV_DATA_ACCESS, QRVTRC_MINIMUM,
           "Allocation of " << ivName << " statement handle failed (sqlrc = " << result
                            << ", hdbc = " << connection.getHdbc() << ")");
}

void QRVStatement::drop() {
  if (ivHandle) SQLFreeStmt(ivHandle, SQL_DROP);
  ivHandle = 0;
}

// Anything but SQL_SUCCESS ends the statement, a success with information too.
bool QRVStatement::check(SQLRETURN result, const std::string &step) {
  if (result == SQL_SUCCESS) return true;
  // The message has to be fetched before drop(), because the diagnostics belong to the handle.
  ivConnection.getSqlErrorMsg(ivHandle);
  QRVTRACE(QRV_DATA_ACCESS, QRVTRC_MINIMUM,
           step << " statement failed (sqlrc = " << result << ", hstmt = " << ivHandle << ")");
  drop();
  return false;
}

bool QRVStatement::prepare(const std::string &text) {
  return ivHandle && check(SQLPrepare(ivHandle, text.c_str(), SQL_NTS), "Preparation of " + ivName);
}

bool QRVStatement::bind(std::vector<QRVSqlParameter> parameters) {
  // The interface reads the values only when the statement is executed, so the object keeps them
  // until then.
  ivParameters = std::move(parameters);
  // Sized before the loop: growing later could move indicators whose addresses are already bound.
  ivIndicators.resize(ivParameters.size());
  for (size_t i = 0; i < ivParameters.size(); ++i) {
    const auto &[type, size, value] = ivParameters[i];
    const Argument argument = std::visit(ArgumentOf(), value);
    ivIndicators[i] = argument.indicator;
    // Text needs one more byte for its terminator, so a size of 30 gives a buffer of 31.
    const SQLINTEGER bufferSize = type.cType == SQL_C_CHAR ? size + 1 : size;
    if (!ivHandle ||
        !check(SQLBindParameter(ivHandle, i + 1, SQL_PARAM_INPUT, type.cType, type.sqlType, size, 0,
                                const_cast<void *>(argument.address), bufferSize, &ivIndicators[i]),
               "Binding of parameter " + std::to_string(i + 1) + " to " + ivName)) {
      return false;
    }
  }
  return true;
}

bool QRVStatement::execute() {
  return ivHandle && executed(SQLExecute(ivHandle));
}

bool QRVStatement::execute(const std::string &text) {
  return ivHandle && executed(SQLExecDirect(ivHandle, text.c_str(), SQL_NTS));
}

bool QRVStatement::executed(SQLRETURN result) {
  // An UPDATE or DELETE that meets no row is a success: the handle stays, and rowCount() gives 0.
  ivFoundRows = result != SQL_NO_DATA_FOUND;
  return !ivFoundRows || check(result, "Execution of " + ivName);
}

int32_t QRVStatement::rowCount() {
  SQLINTEGER rows = 0;
  if (ivHandle && ivFoundRows) SQLRowCount(ivHandle, &rows);
  return rows;
}

bool QRVStatement::bindColumn(SQLUSMALLINT column, SQLSMALLINT type, void *value, SQLINTEGER size) {
  return ivHandle && check(SQLBindCol(ivHandle, column, type, value, size, nullptr),
                           "Execution of Binding Column on " + ivName);
}

bool QRVStatement::fetch() {
  if (!ivHandle) return false;
  const SQLRETURN result = SQLFetch(ivHandle);
  // The end of the rows and a failure both give false, but only a failure drops the handle.
  return result != SQL_NO_DATA_FOUND && check(result, "Execution of Fetching Result on " + ivName);
}
