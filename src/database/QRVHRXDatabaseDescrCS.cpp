#include "QRVHRXDatabaseDescrCS.h"

#include <pwd.h>
#include <unistd.h>

#include <vector>

#include "QRVBuffer.h"
#include "QRVDatabaseTrace.h"
#include "QRVMessages.h"
#include "QRVUNLS.h"

namespace {

void traceFailure(const char *operation, const char *call) {
  qrvTraceStep("QRVHRXDatabaseDescrCS::", operation, " ", call, " failed.");
}

// The name of the account that runs the process; empty when the system has none for it.
QRVString loginName() {
  std::vector<char> texts(16384);
  passwd entry{}, *found = nullptr;
  getpwuid_r(getuid(), &entry, texts.data(), texts.size(), &found);
  return found ? found->pw_name : "";
}

}  // namespace

// ---- The description --------------------------------------------------------------------------------------

QRVHRXDatabaseDescrCS::QRVHRXDatabaseDescrCS(const QRVString &dbName, const QRVString &userId,
                                             const QRVString &scrambledPassword)
    : ivDbName(dbName) {
  ivUserId = userId;
  if (!scrambledPassword.isEmpty()) ivPassword = QRVUNLS::decodeNLS(scrambledPassword);
}

QRVHRXDatabaseDescrCS::QRVHRXDatabaseDescrCS(short &rc, QRVBuffer &in) {
  rc = QRV_ERROR;
  if (!in.checkToken("dbname")) return;
  ivDbName = in.readToken();
  if (in.checkOptionalToken("userid")) ivUserId = in.readToken();
  if (in.checkOptionalToken("password")) ivPassword = QRVUNLS::decodeNLS(in.getWholeLine().value_or(""));
  if (in.checkToken("end-of-database-setting")) rc = 0;
}

std::shared_ptr<QRVHRXDatabaseDescrCS> QRVHRXDatabaseDescrCS::create(QRVBuffer &in) {
  short rc = 0;
  auto database = std::make_shared<QRVHRXDatabaseDescrCS>(rc, in);
  if (rc < 0) return nullptr;
  if (database->ivUserId.isEmpty()) database->ivUserId = loginName();
  if (!database->ivUserId.isEmpty()) return database;
  QRVMsg::exception(QRV_ERROR, QRV_DATA_ACCESS, msg::connectionFailed, {"HRX user unknown"});
  return nullptr;
}

void QRVHRXDatabaseDescrCS::drop(std::shared_ptr<QRVHRXDatabaseDescrCS> &database) {
  const auto trace = [](const char *step) { qrvTraceStep("QRVHRXDatabaseDescrCS::drop ", step); };
  if (!database) {
    trace("Multiple drop of same.");
  } else if (database.use_count() > 1) {
    trace("Connection is still in use.");
  } else {
    if (database->ivConnectCount > 0) trace("Connection is still open.");
    trace("Connection information is finally dropped.");
  }
  database.reset();
}

// ---- Connect and terminate --------------------------------------------------------------------------------

bool QRVHRXDatabaseDescrCS::DbConnect() {
  qrvTraceStep("QRVHRXDatabaseDescrCS::DbConnect begin.");
  if (ivConnectCount == 0 && !connect()) return false;
  qrvTraceStep(ivConnectCount == 0 ? "QRVHRXDatabaseDescrCS::DbConnect end."
                                   : "QRVHRXDatabaseDescrCS::DbConnect end connection exists.");
  ++ivConnectCount;
  return true;
}

bool QRVHRXDatabaseDescrCS::connect() {
  const auto failed = [this](const char *call) {
    qrvCleanUp([this] { reportFailure(); });
    freeHandles();
    traceFailure("DbConnect", call);
    return false;
  };
  if (SQLAllocEnv(&ivHenv) != SQL_SUCCESS) return failed("SQLAllocEnv");
  if (SQLAllocConnect(ivHenv, &ivHdbc) != SQL_SUCCESS) return failed("SQLAllocConnect");

  // A password that could not be unscrambled is empty. It is sent all the same, for the server to refuse it:
  // without a password no user id is sent either, and the connection is that of the process's own account.
  const char *database = ivCallerConnection ? nullptr : ivDbName.c_str();
  const char *user = ivPassword && !ivUserId.isEmpty() ? ivUserId.c_str() : nullptr;
  const char *password = ivPassword ? ivPassword->c_str() : nullptr;
  if (SQLConnect(ivHdbc, database, SQL_NTS, user, SQL_NTS, password, SQL_NTS) != SQL_SUCCESS)
    return failed("SQLConnect");
  return setUp();
}

bool QRVHRXDatabaseDescrCS::setUp() {
  const auto failed = [this](const char *call) {
    qrvCleanUp([this] { reportFailure(); });
    qrvTraceStep("QRVHRXDatabaseDescrCS::DbTerminate begin.");
    terminate(false);
    traceFailure("DbConnect", call);
    return false;
  };
  // Training data is read as it is, without waiting for the writers of other rows.
  if (SQLSetConnectOption(ivHdbc, SQL_TXN_ISOLATION, SQL_TXN_READ_UNCOMMITTED) != SQL_SUCCESS)
    return failed("SQLSetConnectOption(SQL_TXN_ISOLATION)");
  if (SQLSetConnectOption(ivHdbc, SQL_AUTOCOMMIT, SQL_AUTOCOMMIT_OFF) != SQL_SUCCESS)
    return failed("SQLSetConnectOption(SQL_AUTOCOMMIT)");
  return setDbProdRelease() || failed("setDbProdRelease");
}

bool QRVHRXDatabaseDescrCS::setDbProdRelease() {
  char name[18] = "", release[11] = "";
  SQLGetInfo(ivHdbc, SQL_DBMS_NAME, name, sizeof name, nullptr);  // a server may have none
  const bool done = SQLGetInfo(ivHdbc, SQL_DBMS_VER, release, sizeof release, nullptr) == SQL_SUCCESS;
  if (!done) traceFailure("setDbProdRelease", "SQLGetInfo(SQL_DBMS_VER)");
  ivDbProdName = name;
  ivDbProdRelease = release;
  return done;
}

// Destructors call it: no exception leaves it.
bool QRVHRXDatabaseDescrCS::DbTerminate() {
  qrvTraceStep("QRVHRXDatabaseDescrCS::DbTerminate begin.");
  if (ivConnectCount == 0) return true;
  if (--ivConnectCount > 0) {
    qrvTraceStep("QRVHRXDatabaseDescrCS::DbTerminate end more than one connection exist.");
    return true;
  }
  bool committed = false;
  qrvCleanUp([&] { committed = commit(false); });
  qrvTraceStep(committed ? "COMMIT in DbTerminate successful executed." : "COMMIT in DbTerminate failed.");
  return terminate(committed) && committed;
}

bool QRVHRXDatabaseDescrCS::terminate(bool isUsable) {
  if (!isUsable) {
    qrvCleanUp([this] { rollback(); });
    qrvTraceStep("ROLLBACK in DbTerminate executed.");
  }
  const bool disconnected = checkRelease(SQLDisconnect(ivHdbc), "SQLDisconnect");
  const bool freed = freeHandles();
  qrvTraceStep(isUsable ? "QRVHRXDatabaseDescrCS::DbTerminate end."
                        : "QRVHRXDatabaseDescrCS::DbTerminate end ivState=QRV_FAIL.");
  return disconnected && freed;
}

// Frees the handles that connect has allocated: both, or the first one only.
bool QRVHRXDatabaseDescrCS::freeHandles() {
  const bool connectionIsFree = !ivHdbc || checkRelease(SQLFreeConnect(ivHdbc), "SQLFreeConnect");
  ivHdbc = 0;
  const bool environmentIsFree = !ivHenv || checkRelease(SQLFreeEnv(ivHenv), "SQLFreeEnv");
  ivHenv = 0;
  return connectionIsFree && environmentIsFree;
}

bool QRVHRXDatabaseDescrCS::checkRelease(SQLRETURN result, const char *call) {
  if (result == SQL_SUCCESS) return true;
  qrvCleanUp([this] { reportFailure(); });
  traceFailure("DbTerminate", call);
  return false;
}

// ---- Statements -------------------------------------------------------------------------------------------

bool QRVHRXDatabaseDescrCS::executeStmt(const QRVString &statement) {
  qrvTraceStep("QRVHRXDatabaseDescrCS::executeStmt begin.");
  SQLHANDLE handle = 0;
  const auto failed = [&](const char *call) {
    qrvCleanUp([&] { reportFailure(handle); });
    if (handle) SQLFreeStmt(handle, SQL_DROP);
    traceFailure("executeStmt", call);
    return false;
  };
  if (SQLAllocStmt(ivHdbc, &handle) != SQL_SUCCESS) return failed("SQLAllocStmt");
  const SQLRETURN result = SQLExecDirect(handle, statement.c_str(), SQL_NTS);
  if (result != SQL_SUCCESS && result != SQL_SUCCESS_WITH_INFO) return failed("SQLExecDirect");
  if (SQLFreeStmt(handle, SQL_DROP) != SQL_SUCCESS) return failed("SQLFreeStmt");
  qrvTraceStep("QRVHRXDatabaseDescrCS::executeStmt end.");
  return true;
}
