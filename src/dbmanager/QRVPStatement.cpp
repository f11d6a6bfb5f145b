#include "QRVPStatement.h"

#include "QRVMsg.h"

bool QRVPStatement::check(SQLRETURN result, const std::string &) {
  if (result == SQL_SUCCESS || report(result) >= 0) return true;
  drop();
  return false;
}

short QRVPStatement::report(SQLRETURN result) {
  if (result == SQL_INVALID_HANDLE) return QRVMsg::exception(QRV_ERROR, QRV_PROCESSING_LIBRARY, 4795);
  if (result != SQL_ERROR && result != SQL_SUCCESS_WITH_INFO) return QRV_ERROR;

  const short severity = result == SQL_ERROR ? QRV_ERROR : QRV_WARNING;
  const auto [found, sqlState, text] = ivConnection.readDiagnostics(ivHandle);
  if (found == SQL_ERROR) return QRVMsg::exception(QRV_ERROR, QRV_PROCESSING_LIBRARY, 4793);
  if (found == SQL_INVALID_HANDLE) return QRVMsg::exception(QRV_ERROR, QRV_PROCESSING_LIBRARY, 4794);
  if (found != SQL_SUCCESS) return severity;
  return QRVMsg::exception(severity, QRV_PROCESSING_LIBRARY, 2303, {sqlState, text});
}
