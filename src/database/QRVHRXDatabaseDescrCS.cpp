#include "QRVHRXDatabaseDescrCS.h"

#include <cstdio>

#include "QRVMsg.h"
#include "QRVUNLS.h"

namespace {

void traceStep(const char *step) {
  QRVMsg::trace(QRV_DATA_ACCESS, 1, 2099, {step});
}

void traceFailure(const char *operation, const char *call) {
  char step[120];
  std::snprintf(step, sizeof step, "QRVHRXDatabaseDescrCS::%s %s failed.", operation, call);
  traceStep(step);
}

}  // namespace

QRVHRXDatabaseDescrCS::QRVHRXDatabaseDescrCS(const QRVString &dbName, const QRVString &userId,
                                             const QRVString &scrambledPassword)
    : ivDbName(dbName), ivPassword(QRVUNLS::decodeNLS(scrambledPassword)) {
  ivUserId = userId;
}

bool QRVHRXDatabaseDescrCS::DbConnect() {
  traceStep("QRVHRXDatabaseDescrCS::DbConnect begin.");
  if (ivConnectCount == 0 && !connect()) return false;
  traceStep(ivConnectCount == 0 ? "QRVHRXDatabaseDescrCS::DbConnect end."
                                : "QRVHRXDatabaseDescrCS::DbConnect end connection exists.");
  ++ivConnectCount;
  return true;
}

bool QRVHRXDatabaseDescrCS::connect() {
  const auto failed = [this](const char *call) {
    qrvCleanUp([this] { getSqlErrorMsg(); });
    disconnect();
    traceFailure("DbConnect", call);
    return false;
  };
  if (SQLAllocEnv(&ivHenv) != SQL_SUCCESS) return failed("SQLAllocEnv");
  if (SQLAllocConnect(ivHenv, &ivHdbc) != SQL_SUCCESS) return failed("SQLAllocConnect");

  const bool hasPassword = !ivCallerConnection && !ivPassword.isEmpty();
  const char *database = ivCallerConnection ? nullptr : ivDbName.c_str();
  const char *user = hasPassword && !ivUserId.isEmpty() ? ivUserId.c_str() : nullptr;
  const char *password = hasPassword ? ivPassword.c_str() : nullptr;
  if (SQLConnect(ivHdbc, database, SQL_NTS, user, SQL_NTS, password, SQL_NTS) != SQL_SUCCESS)
    return failed("SQLConnect");
  // Training data is read as it is, without waiting for the writers of other rows.
  if (SQLSetConnectOption(ivHdbc, SQL_TXN_ISOLATION, SQL_TXN_READ_UNCOMMITTED) != SQL_SUCCESS)
    return failed("SQLSetConnectOption(SQL_TXN_ISOLATION)");
  if (SQLSetConnectOption(ivHdbc, SQL_AUTOCOMMIT, SQL_AUTOCOMMIT_OFF) != SQL_SUCCESS)
    return failed("SQLSetConnectOption(SQL_AUTOCOMMIT)");
  return readProduct() || failed("setDbProdRelease");
}

bool QRVHRXDatabaseDescrCS::readProduct() {
  char name[18] = "", release[11] = "";
  SQLGetInfo(ivHdbc, SQL_DBMS_NAME, name, sizeof name, nullptr);  // a server may have none
  const bool done = SQLGetInfo(ivHdbc, SQL_DBMS_VER, release, sizeof release, nullptr) == SQL_SUCCESS;
  ivDbProdName = name;
  ivDbProdRelease = release;
  return done;
}

// Destructors call it: no exception leaves it.
bool QRVHRXDatabaseDescrCS::DbTerminate() {
  traceStep("QRVHRXDatabaseDescrCS::DbTerminate begin.");
  if (ivConnectCount == 0) return true;
  if (--ivConnectCount > 0) {
    traceStep("QRVHRXDatabaseDescrCS::DbTerminate end more than one connection exist.");
    return true;
  }
  bool committed = false;
  qrvCleanUp([&] { committed = commit(false); });  // or rolled back
  traceStep(committed ? "COMMIT in DbTerminate successful executed." : "COMMIT in DbTerminate failed.");
  const bool disconnected = disconnect();
  traceStep("QRVHRXDatabaseDescrCS::DbTerminate end.");
  return disconnected;
}

// Frees whatever connect has got, also half of it.
bool QRVHRXDatabaseDescrCS::disconnect() {
  bool done = true;
  const auto check = [&](SQLRETURN result, const char *call) {
    if (result == SQL_SUCCESS) return;
    qrvCleanUp([this] { getSqlErrorMsg(); });
    traceFailure("DbTerminate", call);
    done = false;
  };
  if (ivHdbc) {
    check(SQLDisconnect(ivHdbc), "SQLDisconnect");
    check(SQLFreeConnect(ivHdbc), "SQLFreeConnect");
    ivHdbc = 0;
  }
  if (ivHenv) {
    check(SQLFreeEnv(ivHenv), "SQLFreeEnv");
    ivHenv = 0;
  }
  return done;
}
