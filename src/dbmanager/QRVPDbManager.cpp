#include "QRVPDbManager.h"

#include "QRVMsg.h"
#include "QRVNumber.h"
#include "QRVPStatement.h"
#include "QRVSqlName.h"

namespace {

void trace(const char *className, const std::string &operation, const std::string &text) {
  QRVMsg::trace(QRV_PROCESSING_LIBRARY, 1, 4891, {className, operation, text});
}
void trace(const char *operation, const std::string &text) {
  trace("QRVPDbManager", operation, text);
}
short traceReturnCode(const char *operation, bool done) {
  const short rc = done ? 0 : QRV_ERROR;
  trace(operation, "Return code = " + std::to_string(rc));
  return rc;
}

void traceConstruction(const QRVPDbDialect &dialect) {
  if (dialect.base) traceConstruction(*dialect.base);
  trace(dialect.className, dialect.className, dialect.description);
}

// The statement with the arguments in their places, as string constants.
std::string filledIn(const char *text, const char *sqlSysSchema, std::initializer_list<QRVString> arguments) {
  std::string statement;
  for (; *text; ++text) {
    if (*text != '%') {
      statement += *text;
    } else if (const int place = *++text - '0'; place == 0) {
      statement += sqlSysSchema;
    } else {
      statement.append("'").append(asSQLConstantName(arguments.begin()[place - 1]).view()).append("'");
    }
  }
  return statement;
}

}  // namespace

// ---- Rows of the catalog ----------------------------------------------------------------------------------

QRVString QRVPCatalogRow::text(size_t column) const {
  return QRVString(value(column)).stripLeadingBlanks().stripTrailingBlanks();
}

int32_t QRVPCatalogRow::number(size_t column) const {
  int ok = 0;
  return qrvStringToInteger(value(column), ok);
}

// ---- The manager ------------------------------------------------------------------------------------------

QRVPDbManager::QRVPDbManager(QRVConnection &connection, const QRVPDbDialect &dialect)
    : ivConnection(connection), ivDialect(dialect) {
  traceConstruction(dialect);
  if (!dialect.setupStatement) return;
  if (run(dialect.setupStatement)) {
    trace(dialect.className, dialect.className, dialect.setupDone);
  } else if (QRVMsg *messaging = QRVMsg::getInstance()) {
    messaging->itolerateError();
  }
}

QRVPDbManager::~QRVPDbManager() {
  qrvCleanUp([this] {
    for (const QRVPDbDialect *dialect = &ivDialect; dialect; dialect = dialect->base)
      trace(dialect->className, std::string("~") + dialect->className, "");
  });
}

std::optional<QRVString> QRVPDbManager::getCurrentUser() {
  if (ivCurrentUser.isEmpty()) {
    const std::optional<QRVString> user = ivConnection.currentUser();
    if (traceReturnCode("getCurrentUser", user.has_value()) != 0) return std::nullopt;
    ivCurrentUser = *user;
  }
  return ivCurrentUser;
}

short QRVPDbManager::executeSql(const std::string &statement, bool commit) {
  trace("executeSql", "Input parameters:\n  SQL statement = " + statement +
                          "\n  Commit flag   = " + std::to_string(commit));
  bool done = run(statement);
  if (!done) {
    ivConnection.rollback();
  } else if (commit) {
    done = ivConnection.commit(false);
  }
  return traceReturnCode("executeSql", done);
}

bool QRVPDbManager::run(const std::string &statement) {
  const bool done = QRVPStatement(ivConnection).execute(statement);
  if (!done) trace("executeSql", "Call to SQLExecDirect failed.");
  return done;
}

std::optional<std::vector<QRVPCatalogRow>> QRVPDbManager::readCatalog(
    QRVPCatalogQuery QRVPDbDialect::*query, std::initializer_list<QRVString> arguments) {
  const auto &[operation, subject, text, refusal] = ivDialect.*query;
  if (!text) {
    QRVMsg::exception(QRV_ERROR, QRV_PROCESSING_LIBRARY, 4799,
                      {std::string("QRVPDbManager::") + operation + ".  " + refusal});
    traceReturnCode(operation, false);
    return std::nullopt;
  }
  const QRVPDbDialect *author = &ivDialect;
  while (author->base && (author->base->*query).text == text) author = author->base;
  const std::string statement = filledIn(text, ivDialect.sqlSysSchema, arguments);
  trace(author->className, operation, std::string("SQL for ") + subject + ":  " + statement);

  std::vector<QRVPCatalogRow> rows;
  QRVPStatement select(ivConnection);
  const SQLUSMALLINT nbColumns = select.execute(statement) ? select.nbColumns() : 0;
  while (select.fetch()) {
    std::vector<std::string> values;
    for (SQLUSMALLINT column = 1; column <= nbColumns; ++column)
      values.push_back(select.getData(column, SQL_C_CHAR).value_or(""));
    rows.emplace_back(std::move(values));
  }
  if (traceReturnCode(operation, !select.hasFailed()) != 0) return std::nullopt;
  return rows;
}
