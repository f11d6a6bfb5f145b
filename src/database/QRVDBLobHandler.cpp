#include "QRVDBLobHandler.h"

#include <algorithm>

#include "QRVHRXColumnDescr.h"
#include "QRVMsg.h"
#include "QRVSqlName.h"
#include "QRVStatement.h"
#include "QRVTrace.h"

namespace {

// The kinds of models that have column types of their own.
constexpr struct {
  QRV_ResultType kind;
  const char *columnType;
} modelTypes[] = {
    {QRV_ASSOCIATION_RULES, "DM_RULEMODEL"},
    {QRV_TREE_CLASSIFICATION, "DM_CLASMODEL"},
    {QRV_TREE_CLASSIFICATION_TEST, "DM_CLASTESTRESULT"},
    {QRV_DEMOGRAPHIC_CLUSTERING, "DM_CLUSTERINGMODEL"},
};

constexpr QRVSqlType BLOB = {"BLOB", SQL_C_BINARY, SQL_BLOB};

void fail(int32_t message, const QRVInserts &inserts) {
  QRVMsg::exception(QRV_ERROR, QRV_DATA_ACCESS, message, inserts);
}

void traceCall(const char *operation, const QRVLobLocator &locator) {
  QRVTRACE(QRV_DATA_ACCESS, QRVTRC_BASIC, "Entering QRVDBLobHandler::" << operation);
  QRVTRACE(QRV_DATA_ACCESS, QRVTRC_MOST,
           "Parameter tableName:" << locator.tableName << " lobColName:" << locator.lobColName
                                  << " lobIdColName:" << locator.lobIdColName << " lobId:" << locator.lobId);
}

std::string sqlTable(const QRVLobLocator &locator) {
  QRVString schema, table;
  qrvExtractSchemaAndTableName(locator.tableName, schema, table);
  return asSQLIdentifier(schema, table).c_str();
}

std::string sqlCondition(const QRVLobLocator &locator) {
  return " FROM " + sqlTable(locator) + " WHERE " + asSQLIdentifier(locator.lobIdColName).c_str() + " = ?";
}

bool run(QRVStatement &statement, const std::string &text, std::vector<QRVSqlParameter> parameters) {
  QRVTRACE(QRV_DATA_ACCESS, QRVTRC_BASIC, " SQL Stmt to execute: " << text);
  return statement.prepare(text) && statement.bind(std::move(parameters)) && statement.execute();
}

bool canHold(const QRVCatalogColumn &column, QRV_ResultType kind, const QRVString &tableName) {
  if (column.type != "BLOB" && column.type != "STRUCT") {
    fail(2358, {column.name, tableName});
    return false;
  }
  for (const auto &model : modelTypes) {
    if (model.kind != kind || column.udtName == model.columnType) continue;
    fail(2360, {column.name, tableName, model.columnType});
    return false;
  }
  return true;
}

}  // namespace

std::optional<QRVSqlParameter> QRVDBLobHandler::checkTable(const QRVLobLocator &locator,
                                                           QRV_ResultType kind) {
  QRVCatalogTable table(ivDatabase);
  table.setName(locator.tableName);
  const auto columns = table.setSchema() ? table.readColumns() : std::nullopt;
  if (!columns || columns->empty()) {
    fail(2359, {locator.tableName});
    return std::nullopt;
  }
  const auto lobColumn = std::ranges::find(*columns, locator.lobColName, &QRVCatalogColumn::name);
  const auto idColumn = std::ranges::find(*columns, locator.lobIdColName, &QRVCatalogColumn::name);
  if (lobColumn == columns->end() && idColumn == columns->end()) {
    fail(2357, {locator.lobColName, locator.lobIdColName, locator.tableName});
    return std::nullopt;
  }
  if (lobColumn == columns->end() || idColumn == columns->end()) {
    fail(2356, {lobColumn == columns->end() ? locator.lobColName : locator.lobIdColName, locator.tableName});
    return std::nullopt;
  }
  QRVHRXColumnDescr id{*idColumn};
  if (!canHold(*lobColumn, kind, locator.tableName) || !id.setFieldType(QRV_CATEGORICAL)) return std::nullopt;
  return QRVSqlParameter{{nullptr, SQL_C_CHAR, id.sqlType}, id.length, locator.lobId, id.scale};
}

std::optional<std::string> QRVDBLobHandler::readLOBIntoBuffer(const QRVLobLocator &locator, Form form) {
  traceCall("readLOBIntoBuffer", locator);
  const QRVDatabaseUse connected(ivDatabase);
  const auto id = connected ? checkTable(locator, QRV_NO_RESULT) : std::nullopt;
  if (!id) return std::nullopt;

  QRVStatement select(ivDatabase, "SELECT");
  const std::string column = asSQLIdentifier(locator.lobColName).c_str();
  if (!run(select, "SELECT " + column + (form == XMLDATA ? "..XMLDATA()" : "") + sqlCondition(locator),
           {*id}))
    return std::nullopt;
  auto bytes = select.fetch() ? select.getData(1) : std::nullopt;
  if (bytes) {
    QRVTRACE(QRV_DATA_ACCESS, QRVTRC_BASIC, "Leaving QRVDBLobHandler::readLOBIntoBuffer with success");
  } else if (!select.hasFailed()) {  // there is no such row, or its value is NULL
    fail(2355, {locator.lobId, locator.tableName, locator.lobColName});
  }
  return bytes;
}

short QRVDBLobHandler::writeLOBFromBuffer(const QRVLobLocator &locator, std::string_view bytes,
                                          QRV_ResultType kind) {
  traceCall("writeLOBFromBuffer", locator);
  const QRVDatabaseUse connected(ivDatabase);
  const auto id = connected ? checkTable(locator, kind) : std::nullopt;
  if (!id) return QRV_ERROR;

  bool isWritten = false;
  try {
    isWritten = ivDatabase.setSavepoint() && replace(locator, *id, bytes) && ivDatabase.releaseSavepoint();
  } catch (const std::bad_alloc &) {
    ivDatabase.undoToSavepoint();
    throw;
  }
  if (!isWritten) {
    ivDatabase.undoToSavepoint();
    return QRV_ERROR;
  }
  QRVTRACE(QRV_DATA_ACCESS, QRVTRC_BASIC, "Leaving QRVDBLobHandler::writeLOBFromBuffer with success");
  return 0;
}

bool QRVDBLobHandler::replace(const QRVLobLocator &locator, const QRVSqlParameter &id,
                              std::string_view bytes) {
  const std::string columns =
      (asSQLIdentifier(locator.lobIdColName) + "," + asSQLIdentifier(locator.lobColName)).c_str();
  // One after the other: a failure that is raised ends the savepoint, and nothing may be changed after that.
  QRVStatement remove(ivDatabase, "DELETE");
  if (!run(remove, "DELETE " + sqlCondition(locator), {id})) return false;
  QRVStatement insert(ivDatabase, "INSERT");
  return run(insert, "INSERT INTO " + sqlTable(locator) + " ( " + columns + " ) VALUES ( ?, ? )",
             {id, {BLOB, 0, QRVLargeObject{bytes}}});
}
