#include "QRVCatalogTable.h"

#include "QRVDatabaseTrace.h"
#include "QRVSqlName.h"
#include "QRVStatement.h"

namespace {

// The first release whose catalog knows user-defined types and table spaces.
constexpr std::string_view secondCatalog = "02.01.0000";

// A question to the catalog, with its records in the trace.
class CatalogQuery : public QRVStatement {
public:
  CatalogQuery(QRVHRXDatabaseDescr &connection, const char *operation, const std::string &text)
      : QRVStatement(connection, "SELECT"), ivOperation(operation) {
    trace("begin.");
    if (hasFailed()) {
      trace("SQLAllocStmt", " failed.");
      return;
    }
    trace("SELECT statement being issued:");
    qrvTraceStep(text);
    execute(text);
  }

  // Of the current row, however long it is. NULL is the empty text.
  QRVString text(SQLUSMALLINT column) { return getData(column, SQL_C_CHAR).value_or("").c_str(); }

  bool end() {
    const bool done = finish();
    if (done) trace("end.");
    return done;
  }

private:
  void trace(const char *step, const char *outcome = "") const {
    qrvTraceStep("QRVHRXTableDescrCS::", ivOperation, " ", step, outcome);
  }
  void traceCall(const char *name, SQLRETURN result, size_t) const final {
    if (result != SQL_SUCCESS && result != SQL_NO_DATA_FOUND) trace(name, " failed.");
  }

  const char *ivOperation;
};

}  // namespace

void QRVCatalogTable::setName(const QRVString &name) {
  QRVString schema;
  qrvExtractSchemaAndTableName(name, schema, ivTable);
  if (!schema.isEmpty()) ivSchema = schema;
}

bool QRVCatalogTable::setSchema() {
  if (!ivSchema.isEmpty()) return true;
  ivSchema = ivConnection.userId();
  if (!ivSchema.isEmpty()) return true;
  const std::optional<QRVString> user = ivConnection.currentUser();
  if (user) ivSchema = *user;
  return user.has_value();
}

std::optional<std::vector<QRVCatalogColumn>> QRVCatalogTable::readColumns() const {
  const std::string owner = asSQLConstantName(ivSchema).c_str(), table = asSQLConstantName(ivTable).c_str();
  const std::string ofTable = "C.TBCREATOR = '" + owner + "' AND C.TBNAME = '" + table + "'";
  std::string text;
  const bool knowsUdts = ivConnection.isAtLeast(secondCatalog);
  if (knowsUdts) {
    text =
        "SELECT C.COLNO, C.NAME, C.COLTYPE, C.LENGTH, C.SCALE, C.NULLS, C.TYPENAME, C.TYPESCHEMA"
        " FROM SYSVYK.SYSCOLUMNS C WHERE " +
        ofTable +
        " AND C.COLTYPE <> 'DISTINCT'"
        " UNION "
        "SELECT C.COLNO, C.NAME, T.SOURCETYPE, T.LENGTH, T.SCALE, C.NULLS, T.NAME, T.SCHEMA"
        " FROM SYSVYK.SYSCOLUMNS C, SYSVYK.SYSDATATYPES T"
        " WHERE T.NAME = C.TYPENAME AND T.SCHEMA = C.TYPESCHEMA AND " +
        ofTable +
        " AND C.COLTYPE = 'DISTINCT'"
        " ORDER BY 1 FOR FETCH ONLY";
  } else {
    text =
        "SELECT C.COLNO, C.NAME, C.COLTYPE, C.LENGTH, C.SCALE, C.NULLS"
        " FROM SYSVYK.SYSCOLUMNS C WHERE " +
        ofTable + " ORDER BY 1 FOR FETCH ONLY";
  }

  int32_t length = 0;
  int16_t scale = 0;
  CatalogQuery select(ivConnection, "getAllColumnNames", text);
  const bool isBound = select.bindColumn(4, length) && select.bindColumn(5, scale);

  std::vector<QRVCatalogColumn> columns;
  while (isBound && select.fetch()) {
    QRVCatalogColumn column{select.text(2), select.text(3), length, scale, select.text(6) == "Y", {}, {}};
    column.type.stripTrailingBlanks();
    if (knowsUdts) {
      column.udtName = select.text(7);
      column.udtSchema = select.text(8).stripTrailingBlanks();
    }
    const bool isBuiltIn = column.udtSchema == "SYSVYK";
    if (isBuiltIn) column.udtName = column.udtSchema = "";
    QRVTRACE(QRV_DATA_ACCESS, QRVTRC_ALL,
             "column pColumn:" << column.name << " pType:" << column.type
                               << (isBuiltIn ? QRVString()
                                             : " pUdt:" + column.udtName + " pUdtSchema:" + column.udtSchema)
                               << " length:" << length << " scale:" << scale);
    columns.push_back(std::move(column));
  }
  if (!select.end()) return std::nullopt;
  return columns;
}

std::vector<QRVCatalogColumn> QRVCatalogTable::lookUp(const QRVString &name) {
  setName(name);
  QRVTRACE(QRV_DATA_ACCESS, QRVTRC_MOST, "Checking Table: Schema: " << ivSchema << " Table: " << ivTable);
  std::optional<std::vector<QRVCatalogColumn>> columns = setSchema() ? readColumns() : std::nullopt;
  if (!columns) return {};
  for (const QRVCatalogColumn &column : *columns)
    QRVTRACE(QRV_DATA_ACCESS, QRVTRC_ALL, "Col. found: " << column.name);
  return std::move(*columns);
}

bool QRVCatalogTable::getTableInfo(bool &exists) {
  const bool knowsSpaces = ivConnection.isAtLeast(secondCatalog);
  const QRVString text = QRVString(knowsSpaces ? " SELECT TYPE, TBSPACE" : " SELECT  TYPE") +
                         "    FROM SYSVYK.SYSTABLES   WHERE NAME    = '" + asSQLConstantName(ivTable) +
                         "'    AND   CREATOR = '" + asSQLConstantName(ivSchema) + "' FOR FETCH ONLY  ";
  ivTableSpace = "";
  CatalogQuery select(ivConnection, "getTableInfo", text.c_str());
  exists = select.fetch();
  if (!exists) return !select.hasFailed();
  ivTableType = *select.text(1).c_str();
  if (knowsSpaces) ivTableSpace = select.text(2);
  return select.end();
}

std::string QRVCatalogTable::sqlName() const {
  return asSQLIdentifier(ivSchema, ivTable).c_str();
}

std::string QRVCatalogTable::deleteStatement(const std::optional<QRVString> &condition) const {
  std::string text = "DELETE FROM " + sqlName() + " ";
  if (condition) text.append(" WHERE ").append(condition->view());
  QRVTRACE(QRV_DATA_ACCESS, QRVTRC_ALL, "DELETE statement being issued: " << text);
  return text;
}
