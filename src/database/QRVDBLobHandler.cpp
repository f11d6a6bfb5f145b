#include "QRVDBLobHandler.h"

#include <algorithm>
#include <fstream>

#include "QRVHRXColumnDescr.h"
#include "QRVLobStatement.h"
#include "QRVMessages.h"
#include "QRVMsg.h"
#include "QRVSqlName.h"
#include "QRVTrace.h"
#include "QRVUFile.h"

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
constexpr int32_t pieceSize = 8192;  // bytes: in such pieces a statement hands over an object

void fail(msg::Number message, const QRVInserts &inserts) {
  QRVMsg::exception(QRV_ERROR, QRV_DATA_ACCESS, message, inserts);
}

std::ostream &operator<<(std::ostream &out, const QRVLobLocator &locator) {
  return out << "Parameter tableName:" << locator.tableName << " lobColName:" << locator.lobColName
             << " lobIdColName:" << locator.lobIdColName << " lobId:" << locator.lobId;
}

std::string sqlTable(const QRVLobLocator &locator) {
  QRVString schema, table;
  qrvExtractSchemaAndTableName(locator.tableName, schema, table);
  return asSQLIdentifier(schema, table);
}

std::string sqlCondition(const QRVLobLocator &locator) {
  return " WHERE " + asSQLIdentifier(locator.lobIdColName) + " = ?";
}

std::string sqlFrom(const QRVLobLocator &locator) {
  return " FROM " + sqlTable(locator) + sqlCondition(locator);
}

std::string sqlSelect(const QRVLobLocator &locator, QRVDBLobHandler::Form form) {
  return "SELECT " + asSQLIdentifier(locator.lobColName) +
         (form == QRVDBLobHandler::XMLDATA ? "..XMLDATA()" : "") + sqlFrom(locator);
}

std::string sqlInsert(const QRVLobLocator &locator) {
  return "INSERT INTO " + sqlTable(locator) + " ( " + asSQLIdentifier(locator.lobIdColName) + "," +
         asSQLIdentifier(locator.lobColName) + " ) VALUES ( ?, ? )";
}

std::string sqlUpdate(const QRVLobLocator &locator) {
  return "UPDATE " + sqlTable(locator) + " SET " + asSQLIdentifier(locator.lobColName) + " = ?" +
         sqlCondition(locator);
}

// There is no such row, or its value is NULL.
void failToFind(const QRVLobLocator &locator, const char *record) {
  QRVTRACE(QRV_DATA_ACCESS, QRVTRC_ALL, record);
  fail(msg::noValueForId, {locator.lobId, locator.tableName, locator.lobColName});
}

bool canHold(const QRVCatalogColumn &column, QRV_ResultType kind, const QRVString &tableName) {
  if (column.type != "BLOB" && column.type != "STRUCT") {
    fail(msg::columnCannotHoldModel, {column.name, tableName});
    return false;
  }
  for (const auto &model : modelTypes) {
    if (model.kind != kind || column.udtName == model.columnType) continue;
    fail(msg::lobColumnOfWrongType, {column.name, tableName, model.columnType});
    return false;
  }
  return true;
}

}  // namespace

std::optional<QRVDBLobHandler::Row> QRVDBLobHandler::checkTable(const QRVLobLocator &locator,
                                                                QRV_ResultType kind) {
  QRVCatalogTable table(ivDatabase);
  const std::vector<QRVCatalogColumn> columns = table.lookUp(locator.tableName);
  if (columns.empty()) {
    fail(msg::lobTableNotFound, {locator.tableName});
    return std::nullopt;
  }
  const auto lobColumn = std::ranges::find(columns, locator.lobColName, &QRVCatalogColumn::name);
  const auto idColumn = std::ranges::find(columns, locator.lobIdColName, &QRVCatalogColumn::name);
  if (lobColumn == columns.end() && idColumn == columns.end()) {
    fail(msg::lobAndIdColumnNotFound, {locator.lobColName, locator.lobIdColName, locator.tableName});
    return std::nullopt;
  }
  if (lobColumn == columns.end() || idColumn == columns.end()) {
    fail(msg::lobColumnNotFound,
         {lobColumn == columns.end() ? locator.lobColName : locator.lobIdColName, locator.tableName});
    return std::nullopt;
  }
  QRVHRXColumnDescr id{*idColumn};
  if (!canHold(*lobColumn, kind, locator.tableName) || !id.setFieldType(QRV_CATEGORICAL)) return std::nullopt;
  return Row{locator,
             {{nullptr, SQL_C_CHAR, id.sqlType}, id.length, locator.lobId, id.scale},
             std::move(table),
             columns.size() > 2};
}

// ---- Reading ----------------------------------------------------------------------------------------------

std::optional<std::string> QRVDBLobHandler::readLOBIntoBuffer(const QRVLobLocator &locator, Form form) {
  QRVTRACE(QRV_DATA_ACCESS, QRVTRC_BASIC, " Entering QRVDBLobHandler::readLOBIntoBuffer");
  QRVTRACE(QRV_DATA_ACCESS, QRVTRC_MOST, locator << " structType:" << form);
  const QRVDatabaseUse connected(ivDatabase);
  const std::optional<Row> row = connected ? checkTable(locator, QRV_NO_RESULT) : std::nullopt;
  if (!row) return std::nullopt;

  QRVLobStatement select(ivDatabase, "SELECT");
  if (!select.start(sqlSelect(locator, form), {row->id}) || !select.execute()) return std::nullopt;
  QRVTRACE(QRV_DATA_ACCESS, QRVTRC_MOST, "    Fetch BLOB data into buffer");
  std::optional<std::string> bytes = select.fetch() ? select.getData(1) : std::nullopt;
  if (bytes) {
    QRVTRACE(QRV_DATA_ACCESS, QRVTRC_MOST,
             "Buffer after first SQLGetData allocated to get lob of size: " << bytes->size());
    QRVTRACE(QRV_DATA_ACCESS, QRVTRC_BASIC, "Leaving QRVDBLobHandler::readLOBIntoBuffer with success");
  } else if (!select.hasFailed()) {
    failToFind(locator, " lob not found.");
  }
  return bytes;
}

short QRVDBLobHandler::readLOBIntoFile(const QRVLobLocator &locator, const QRVString &fileName, Form form) {
  QRVTRACE(QRV_DATA_ACCESS, QRVTRC_BASIC, "Entering QRVDBLobHandler::readLOBIntoTable");
  QRVTRACE(QRV_DATA_ACCESS, QRVTRC_MOST, locator << " filename:" << fileName << " structType:" << form);
  const QRVDatabaseUse connected(ivDatabase);
  const std::optional<Row> row = connected ? checkTable(locator, QRV_NO_RESULT) : std::nullopt;
  if (!row) return QRV_ERROR;

  QRVLobStatement select(ivDatabase, "SELECT");
  if (!select.start(sqlSelect(locator, form), {row->id}) || !select.bindFileToColumn(1, fileName) ||
      !select.execute())
    return QRV_ERROR;
  QRVTRACE(QRV_DATA_ACCESS, QRVTRC_MOST, "Fetch LOB data in the file '" << fileName << "'.");
  if (!select.fetch() || select.fetchedNull()) {
    if (!select.hasFailed()) failToFind(locator, "Lob not found in table.");
    return QRV_ERROR;
  }
  QRVTRACE(QRV_DATA_ACCESS, QRVTRC_BASIC, " Leaving QRVDBLobHandler::readLOBIntoTable with success");
  return 0;
}

// ---- Writing ----------------------------------------------------------------------------------------------

// What is stored: bytes in memory, or a file, which the server's interface reads.
struct QRVDBLobHandler::Object {
  std::string_view bytes;
  const QRVString *fileName = nullptr;  // in place of the bytes

  // Markers are bound in their order; bindFile puts the file in the place of the NULL that stands for it.
  QRVSqlParameter parameter() const {
    return {BLOB, pieceSize, fileName ? QRVSqlValue() : QRVSqlValue(QRVLargeObject{bytes})};
  }
  bool bindFile(QRVLobStatement &statement, SQLUSMALLINT marker) const {
    return !fileName || statement.bindFileToParameter(marker, *fileName);
  }

  bool equals(std::string_view stored) const {
    if (!fileName) return stored == bytes;
    std::ifstream file(fileName->c_str(), std::ios::binary);
    return stored == QRVUFile::getnewUntilEOF(file);
  }
};

short QRVDBLobHandler::writeLOBFromBuffer(const QRVLobLocator &locator, std::string_view bytes,
                                          QRV_ResultType kind, Overwrite overwrite) {
  QRVTRACE(QRV_DATA_ACCESS, QRVTRC_BASIC, "Entering QRVDBLobHandler::writeLOBFromBuffer");
  QRVTRACE(QRV_DATA_ACCESS, QRVTRC_MOST, locator << " overwrite:" << int{overwrite});
  const short rc = write(locator, kind, overwrite, {bytes});
  if (rc == 0)
    QRVTRACE(QRV_DATA_ACCESS, QRVTRC_BASIC, "Leaving QRVDBLobHandler::writeLOBFromBuffer with success");
  return rc;
}

short QRVDBLobHandler::writeLOBFromFile(const QRVLobLocator &locator, const QRVString &fileName,
                                        QRV_ResultType kind, Overwrite overwrite) {
  QRVTRACE(QRV_DATA_ACCESS, QRVTRC_BASIC, "Entering QRVDBLobHandler::writeLOBFromFile");
  QRVTRACE(QRV_DATA_ACCESS, QRVTRC_MOST,
           locator << " filename:" << fileName << " overwrite:" << int{overwrite});
  const short rc = write(locator, kind, overwrite, {{}, &fileName});
  if (rc == 0)
    QRVTRACE(QRV_DATA_ACCESS, QRVTRC_BASIC, "Leaving QRVDBLobHandler::writeLOBFromFile with success");
  return rc;
}

short QRVDBLobHandler::write(const QRVLobLocator &locator, QRV_ResultType kind, Overwrite overwrite,
                             const Object &object) {
  QRVDatabaseUse connected(ivDatabase);
  std::optional<Row> row = connected ? checkTable(locator, kind) : std::nullopt;
  bool exists = false;
  if (!row || !checkLobExistence(*row, exists)) return QRV_ERROR;
  const bool isKept = exists && overwrite == KEEP_EXISTING;
  const bool isDone = isKept || (ignoreFurtherColumnsOfView(*row) && replace(*row, overwrite, object));
  return isDone && connected.end() ? 0 : QRV_ERROR;
}

// A view counts as a table without further columns: what becomes of them is up to its triggers, which may know only
// DELETE and INSERT.
bool QRVDBLobHandler::ignoreFurtherColumnsOfView(Row &row) {
  if (!row.hasFurtherColumns) return true;
  bool exists = false;
  if (!row.table.getTableInfo(exists)) return false;
  row.hasFurtherColumns = row.table.tableType() != 'V';
  return true;
}

// A failure that is raised ends the savepoint, and nothing may be changed after that.
bool QRVDBLobHandler::replace(const Row &row, Overwrite overwrite, const Object &object) {
  bool isWritten = false;
  try {
    isWritten = ivDatabase.setSavepoint() && store(row, overwrite, object) && checkStored(row, object) &&
                ivDatabase.releaseSavepoint();
  } catch (const std::bad_alloc &) {
    ivDatabase.undoToSavepoint();
    throw;
  }
  if (!isWritten) ivDatabase.undoToSavepoint();
  return isWritten;
}

// The DELETE or UPDATE is sent also when there was no row: another session may have written one since, and from here on
// it has to wait.
bool QRVDBLobHandler::store(const Row &row, Overwrite overwrite, const Object &object) {
  if (overwrite == KEEP_EXISTING) return insertLob(row, object);
  if (!row.hasFurtherColumns) return deleteLob(row) && insertLob(row, object);
  bool isChanged = false, exists = false;
  if (!updateLob(row, object, isChanged)) return false;
  return isChanged || (checkLobExistence(row, exists) && (exists || insertLob(row, object)));
}

bool QRVDBLobHandler::checkLobExistence(const Row &row, bool &exists) {
  const std::string idColumn = asSQLIdentifier(row.locator.lobIdColName);
  QRVLobStatement select(ivDatabase, "SELECT");
  exists = select.start("SELECT " + idColumn + sqlFrom(row.locator), {row.id}) && select.execute() &&
           select.fetch();
  return select.freeStmt();
}

// For the server a change has succeeded also when a trigger has ignored it. Nor does the number of rows tell: it is 0
// where triggers do the work. So what can now be read under the id shows whether the object is stored.
bool QRVDBLobHandler::checkStored(const Row &row, const Object &object) {
  QRVLobStatement select(ivDatabase, "SELECT");
  std::optional<std::string> stored;
  if (select.start(sqlSelect(row.locator, STORED), {row.id}) && select.execute() && select.fetch())
    stored = select.getData(1);
  if (!select.freeStmt()) return false;
  if (stored && object.equals(*stored)) return true;
  fail(msg::tableDoesNotKeepModel, {row.locator.lobId, row.locator.tableName});
  return false;
}

bool QRVDBLobHandler::deleteLob(const Row &row) {
  return QRVLobStatement(ivDatabase, "DELETE").run("DELETE " + sqlFrom(row.locator), {row.id});
}

bool QRVDBLobHandler::insertLob(const Row &row, const Object &object) {
  QRVLobStatement insert(ivDatabase, "INSERT");
  return insert.start(sqlInsert(row.locator), {row.id, object.parameter()}) && object.bindFile(insert, 2) &&
         insert.execute();
}

bool QRVDBLobHandler::updateLob(const Row &row, const Object &object, bool &isChanged) {
  QRVLobStatement update(ivDatabase, "UPDATE");
  if (!update.start(sqlUpdate(row.locator), {object.parameter(), row.id}) || !object.bindFile(update, 1) ||
      !update.execute())
    return false;
  isChanged = update.rowCount() > 0;
  return true;
}
