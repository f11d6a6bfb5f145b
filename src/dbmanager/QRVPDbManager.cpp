// The life of a manager, and the statements and units of work on which all its operations stand.
#include "QRVPDbManager.h"

#include "QRVPDbMirelDovane.h"
#include "QRVPDbZYV.h"
#include "QRVPOperation.h"
#include "QRVPStatement.h"
#include "QRVPUnitOfWork.h"

namespace {

constexpr QRVPOperation executing(QRVPDbManager::ClassName, "executeSql");

// Calls itself for the base first, so the trace runs from the most general dialect to the chosen
// one, such as QRVPDbManager, QRVPDbMirelDovane, QRVPDbSerialMirelDovane, QRVPDbSMDVersion1. The
// chain ends at the row whose base is null.
void traceConstruction(const QRVPDbDialect &dialect) {
  if (dialect.base) traceConstruction(*dialect.base);
  QRVPOperation(dialect.className, dialect.className).trace(dialect.description);
}

// The other way round, from the chosen dialect down to the first one. A dialect that does not
// trace its end is passed over, but its bases still get their turn.
void traceDestruction(const QRVPDbDialect &dialect) {
  if (dialect.tracesItsEnd)
    QRVPOperation(dialect.className, (std::string("~") + dialect.className).c_str()).trace("");
  if (dialect.base) traceDestruction(*dialect.base);
}

}  // namespace

std::unique_ptr<QRVPDbManager> QRVPDbManager::create(QRVHRXDatabaseDescr &connection,
                                                     const QRVPDbDialect &dialect) {
  // The family alone decides on the class; finer differences are read from the dialect, which both
  // classes get.
  if (dialect.family == QRVPDbDialect::MAINFRAME) return std::make_unique<QRVPDbZYV>(connection, dialect);
  return std::make_unique<QRVPDbMirelDovane>(connection, dialect);
}

QRVPDbManager::QRVPDbManager(QRVHRXDatabaseDescr &connection, const QRVPDbDialect &dialect)
    : ivConnection(connection), ivDialect(dialect) {
  traceConstruction(dialect);
  if (!dialect.setupStatement) return;
  // Must live until the setup statement has run. A refusal does not stop the construction: the
  // status only decides whether success is traced.
  const QRVPHeldMessages neverRaised;
  // Calls run and not executeSql, so that setting up a connection opens no QRVPUnitOfWork.
  if (executing.end(run(dialect.setupStatement, false)) == 0)
    QRVPOperation(dialect.className, dialect.className).trace(dialect.setupDone);
}

QRVPDbManager::~QRVPDbManager() {
  // The check spares an untraced run the walk along the bases and the strings built on the way.
  if (QRVPOperation::isTraced()) qrvCleanUp([this] { traceDestruction(ivDialect); });
}

// Asks the server nothing: the user is blank until getCurrentUser or updateCurrentUser has fetched
// it. Flags appear as 1 or 0, as in "  Supports NLI(1) ".
QRVString QRVPDbManager::asDebugInfo() const {
  std::ostringstream report;
  const auto line = [&](const char *label, const auto &value, const char *end = "\n") {
    report << label << '(' << value << ") " << end;
  };
  report << QRVString(ivDialect.className).stripLeadingBlanks() << " debug Info: \n";
  line("  Current User", ivCurrentUser);
  line("  Supports NLI", ivDialect.supportsNLI);
  line("  Supports Udts", ivDialect.supportsUdts);
  line(" Supports Escape Chars", ivDialect.supportsEscapeChars);
  line("  Supports tablespaces", ivDialect.supportsTablespaces, ivDialect.hasShortReport ? "" : "\n");
  // A short report ends here, which is why the line before it then has no line break.
  if (ivDialect.hasShortReport) return report.str();
  line("  Supports partitioning", ivDialect.supportsPartitioning);
  line(" Supports fullselect on INSERT INTO", ivDialect.supportsFullselectOnInsert);
  line(" Supports RAND function", ivDialect.supportsRANDFunction);
  line(" Supports LCASE/UCASE functions", ivDialect.supportsLUCASEFunction);
  line(" Avoids Commits (ZT700 only) - ", ivDialect.avoidCommits);
  line(" Avoids Rollbacks (ZT700 only) = ", ivDialect.avoidRollbacks, "");
  line("  Supports Activate NLI", ivDialect.supportsActivateNLI);
  line("  Supports Jointrex ", ivDialect.supportsJointrex);
  line("  MaxColumnNameLen ", ivDialect.maxColumnNameLen);
  return report.str();
}

// ---- Statements and units of work -------------------------------------------------------------------------

short QRVPDbManager::executeSql(const QRVString &statement, bool commit) {
  // Begun before the statement runs, and ended with its status. A dialect that avoids commits
  // overrides the wish of the caller here.
  QRVPUnitOfWork work(*this);
  return executing.end(work.end(run(statement, commit), commit && !ivDialect.avoidCommits));
}

// The commit flag is only traced; ending the unit of work is left to the caller.
short QRVPDbManager::run(const QRVString &statement, bool commit) {
  executing.trace("Input parameters:\n  SQL statement = ", statement, "\n  Commit flag   = ", commit);
  QRVPStatement change(ivConnection);
  if (change.hasFailed()) {
    executing.trace("Call to SQLAllocStmt failed.");
    return QRV_ERROR;
  }
  if (!change.executeDirect(statement)) {
    executing.trace("Call to SQLExecDirect failed.");
    return QRV_ERROR;
  }
  change.freeStmt();
  return 0;
}

short QRVPDbManager::doCommit() {
  return endUnitOfWork("doCommit", "COMMIT", SQL_COMMIT);
}

short QRVPDbManager::doRollback() {
  return endUnitOfWork("doRollback", "ROLLBACK", SQL_ROLLBACK);
}

// The completion code decides what happens; the operation and the word only serve the trace.
short QRVPDbManager::endUnitOfWork(const char *operation, const char *word, SQLUSMALLINT completion) {
  QRVPOperation(ClassName, operation).trace(word, " being issued.");
  return processSQLRETURN(ivConnection, ivConnection.transact(completion));
}

// A failed commit turns a good answer into an error, but a successful one does not hide an earlier
// failure: a status of 1 stays 1.
short QRVPDbManager::endQuestion(const QRVPOperation &operation, short rc, bool commit) {
  if (commit && doCommit() < 0) rc = QRV_ERROR;
  return operation.end(rc);
}

// ---- The current user -------------------------------------------------------------------------------------

short QRVPDbManager::getCurrentUser(QRVString &user) {
  // An empty name means not yet known, so only the first successful call asks the server. After a
  // failure the caller's variable keeps its value.
  const short rc = ivCurrentUser.isEmpty() ? updateCurrentUser() : short{0};
  if (rc >= 0) user = ivCurrentUser;
  return QRVPOperation(ClassName, "getCurrentUser").end(rc);
}

// Asks the server even if the name is known, and replaces it. On failure the old name stays.
short QRVPDbManager::updateCurrentUser() {
  const QRVPOperation operation(ClassName, "updateCurrentUser");
  // Room for 128 characters and the NUL.
  char user[129] = "";
  const short rc = processSQLRETURN(
      ivConnection, SQLGetInfo(ivConnection.getHdbc(), SQL_USER_NAME, user, sizeof user, nullptr));
  if (rc < 0) {
    operation.trace("Call to SQLGetInfo for SQL_USER_NAME failed.");
  } else {
    ivCurrentUser = QRVString(user).toUpper(QRVString::getDefaultLocale());
  }
  operation.trace("Return code = ", rc, " ..Current user (", ivCurrentUser, ")");
  return rc;
}
