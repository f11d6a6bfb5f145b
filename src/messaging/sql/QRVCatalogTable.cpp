/*
 * Asks the database catalog whether a table exists, of what kind it is and which columns it has,
 * and builds the table's quoted name and DELETE statement. Each question is a CatalogQuery, which
 * sends its SELECT while it is constructed; the caller then fetches the rows and learns from the
 * query whether it failed. The questions use the schema and table held by the object, so setName()
 * and setSchema() come first, as in lookUp(). Databases before the second catalog get shorter
 * questions, without user-defined types and table spaces.
 */
#include "QRVCatalogTable.h"

#include "QRVDatabaseTrace.h"
#include "QRVMessages.h"
#include "QRVSqlName.h"
#include "QRVStatement.h"

namespace {

// The first release whose catalog knows user-defined types and table spaces.
constexpr std::string_view secondCatalog = "02.01.0000";

// A question to the catalog, with its records in the trace.
class CatalogQuery : public QRVStatement {
public:
  // ON_FAILURE is for a question that may be asked for each column: it is traced only when it fails, with its
  // text.
  enum Traced { ALWAYS, ON_FAILURE };

  CatalogQuery(QRVHRXDatabaseDescr &connection, const char *operation, std::string text,
               Traced traced = ALWAYS)
      : QRVStatement(connection, "SELECT"),
        ivOperation(operation),
        ivText(std::move(text)),
        ivTraced(traced) {
    if (traced == ALWAYS) trace("begin.");
    // The handle is allocated in the base constructor, where the traceCall() of this class cannot
    // be reached yet, so that failure is traced here.
    if (hasFailed()) {
      traceFailure("SQLAllocStmt");
      return;
    }
    if (traced == ALWAYS) traceWithText("SELECT statement being issued:");
    execute(ivText);
  }

  // A value of the current row, however long it is. NULL is the empty text.
  QRVString text(SQLUSMALLINT column) { return getData(column, SQL_C_CHAR).value_or("").c_str(); }

  // Callers need the result even after the last row, because a fetch that failed ends their loop
  // in the same way.
  bool end() {
    const bool done = freeStmt();
    if (done && ivTraced == ALWAYS) trace("end.");
    return done;
  }

  void traceWithText(const char *step, const char *outcome = "") const {
    trace(step, outcome);
    qrvTraceStep(ivText);
  }

private:
  void trace(const char *step, const char *outcome = "") const {
    qrvTraceStep("QRVHRXTableDescrCS::", ivOperation, " ", step, outcome);
  }
  // A query that is always traced has its text in the trace already; the other kind has to add it
  // now.
  void traceFailure(const char *call) const {
    if (ivTraced == ALWAYS)
      trace(call, " failed.");
    else
      traceWithText(call, " failed for SELECT:");
  }
  void traceCall(const char *name, SQLRETURN result, size_t) const final {
    if (result != SQL_SUCCESS && result != SQL_NO_DATA_FOUND) traceFailure(name);
  }

  // Only the pointer is kept, so the name must outlive the query; the callers pass literals.
  const char *ivOperation;
  const std::string ivText;
  const Traced ivTraced;
};

std::string sqlConstant(const QRVString &name) {
  return "'" + asSQLConstantName(name) + "'";
}

// Asks for the columns of a table, or for those of them that meet a further condition.
std::string selectColumns(const QRVCatalogTable &table, const std::string &further = "") {
  // Both halves of the UNION below use this condition, so each must call SYSCOLUMNS by the name C.
  const std::string wanted = "C.TBCREATOR = " + sqlConstant(table.schema()) +
                             " AND C.TBNAME = " + sqlConstant(table.table()) + further;
  if (!table.connection().isAtLeast(secondCatalog)) {
    return "SELECT C.COLNO, C.NAME, C.COLTYPE, C.LENGTH, C.SCALE, C.NULLS FROM SYSVYK.SYSCOLUMNS C WHERE " +
           wanted + " ORDER BY 1 FOR FETCH ONLY";
  }
  // The conditions on COLTYPE exclude each other, so a column comes from just one half of the
  // UNION.
  const std::string ofOwnType =
      "SELECT C.COLNO, C.NAME, C.COLTYPE, C.LENGTH, C.SCALE, C.NULLS, C.TYPENAME, C.TYPESCHEMA"
      " FROM SYSVYK.SYSCOLUMNS C WHERE " +
      wanted + " AND C.COLTYPE <> 'DISTINCT'";
  // A column of a distinct type is described by its source type. If MONEY is based on DECIMAL with
  // length 9 and scale 2, the row shows DECIMAL, 9 and 2, and MONEY as the name of the user's
  // type.
  const std::string ofSourceType =
      "SELECT C.COLNO, C.NAME, T.SOURCETYPE, T.LENGTH, T.SCALE, C.NULLS, T.NAME, T.SCHEMA"
      " FROM SYSVYK.SYSCOLUMNS C, SYSVYK.SYSDATATYPES T"
      " WHERE T.NAME = C.TYPENAME AND T.SCHEMA = C.TYPESCHEMA AND " +
      wanted + " AND C.COLTYPE = 'DISTINCT'";
  // Sorting by the column number gives the order of definition, on which getAllColumnNames()
  // relies.
  return ofOwnType + " UNION " + ofSourceType + " ORDER BY 1 FOR FETCH ONLY";
}

// Reads the answer to selectColumns.
std::optional<std::vector<QRVCatalogColumn>> fetchColumns(CatalogQuery &select, bool knowsUdts) {
  int32_t length = 0;
  int16_t scale = 0;
  // These two variables are overwritten by each fetch, so the loop copies them into the column.
  const bool isBound = select.bindColumn(4, length) && select.bindColumn(5, scale);

  std::vector<QRVCatalogColumn> columns;
  while (isBound && select.fetch()) {
    // The braces make sure that the values are read from left to right, in the order of the
    // columns.
    QRVCatalogColumn column{select.text(2), select.text(3), length, scale, select.text(6) == "Y", {}, {}};
    column.type.stripTrailingBlanks();
    if (knowsUdts) {
      column.udtName = select.text(7);
      column.udtSchema = select.text(8).stripTrailingBlanks();
    }
    const bool isBuiltIn = column.udtSchema == "SYSVYK";
    // Types of the system have a name and schema here too. Both are cleared, so that a name is
    // left only for a type of the user.
    if (isBuiltIn) column.udtName = column.udtSchema = "";
    QRVTRACE(QRV_DATA_ACCESS, QRVTRC_ALL,
             "column pColumn:" << column.name << " pType:" << column.type
                               << (isBuiltIn ? QRVString()
                                             : " pUdt:" + column.udtName + " pUdtSchema:" + column.udtSchema)
                               << " length:" << length << " scale:" << scale);
    columns.push_back(std::move(column));
  }
  // A failed fetch ends the loop like the last row does, and this keeps a partial list from
  // passing for the whole.
  if (!select.end()) return std::nullopt;
  return columns;
}

}  // namespace

void QRVCatalogTable::setName(const QRVString &name) {
  QRVString schema;
  qrvExtractSchemaAndTableName(name, schema, ivTable);
  // A name without a schema leaves the one set before in force.
  if (!schema.isEmpty()) ivSchema = schema;
}

// Takes the schema that was named, else the user id the connection knows, and asks the database
// for the current user only as a last resort. False means that this last question failed.
bool QRVCatalogTable::setSchema() {
  if (!ivSchema.isEmpty()) return true;
  ivSchema = ivConnection.userId();
  if (!ivSchema.isEmpty()) return true;
  const std::optional<QRVString> user = ivConnection.currentUser();
  if (user) ivSchema = *user;
  return user.has_value();
}

std::optional<std::vector<QRVCatalogColumn>> QRVCatalogTable::readColumns() const {
  CatalogQuery select(ivConnection, "getAllColumnNames", selectColumns(*this));
  return fetchColumns(select, ivConnection.isAtLeast(secondCatalog));
}

// No result means that the question failed; an empty list means that there is no such column.
std::optional<std::vector<QRVCatalogColumn>> QRVCatalogTable::readColumnsNamed(const QRVString &name) const {
  CatalogQuery select(ivConnection, "addColumn",
                      selectColumns(*this, " AND RTRIM(C.NAME) = " + sqlConstant(name)),
                      CatalogQuery::ON_FAILURE);
  auto columns = fetchColumns(select, ivConnection.isAtLeast(secondCatalog));
  if (columns && columns->empty()) select.traceWithText("SQLFetch returned no data for SELECT:");
  return columns;
}

// A table has at least one column, so 0 stands for a table that does not exist.
std::optional<int32_t> QRVCatalogTable::getNumberOfColumns() const {
  CatalogQuery select(ivConnection, "getNumberOfColumns",
                      " SELECT COUNT(*)  FROM SYSVYK.SYSCOLUMNS  WHERE TBNAME = " + sqlConstant(ivTable) +
                          "  AND   TBCREATOR = " + sqlConstant(ivSchema) + " ");
  int32_t count = 0;
  if (!select.bindColumn(1, count) || !select.fetch() || !select.end()) return std::nullopt;
  return count;
}

bool QRVCatalogTable::tableExist(bool &exists) const {
  const std::optional<int32_t> count = getNumberOfColumns();
  // After a failure exists is true, although nothing is known; it counts only when the method
  // returns true.
  exists = !count || *count > 0;
  return count.has_value();
}

std::optional<std::vector<QRVString>> QRVCatalogTable::getAllColumnNames(size_t count) const {
  const std::optional<std::vector<QRVCatalogColumn>> columns = readColumns();
  if (!columns) return std::nullopt;
  // A table with fewer columns than the caller needs is reported as not found, just like a missing
  // one.
  if (columns->size() < count) {
    QRVMsg::exception(QRV_ERROR, QRV_DATA_ACCESS, msg::tableNotFound, {ivSchema, ivTable});
    return std::nullopt;
  }
  std::vector<QRVString> names;
  for (size_t i = 0; i < count; ++i) names.push_back((*columns)[i].name);
  return names;
}

// The list is empty for a missing table and for a failed question alike.
std::vector<QRVCatalogColumn> QRVCatalogTable::lookUp(const QRVString &name) {
  setName(name);
  QRVTRACE(QRV_DATA_ACCESS, QRVTRC_MOST, "Checking Table: Schema: " << ivSchema << " Table: " << ivTable);
  // The schema has to be settled first, because it goes into the text of the question.
  std::optional<std::vector<QRVCatalogColumn>> columns = setSchema() ? readColumns() : std::nullopt;
  if (!columns) return {};
  for (const QRVCatalogColumn &column : *columns)
    QRVTRACE(QRV_DATA_ACCESS, QRVTRC_ALL, "Col. found: " << column.name);
  return std::move(*columns);
}

bool QRVCatalogTable::getTableInfo(bool &exists) {
  const bool knowsSpaces = ivConnection.isAtLeast(secondCatalog);
  const std::string text = std::string(knowsSpaces ? " SELECT TYPE, TBSPACE" : " SELECT  TYPE") +
                           "    FROM SYSVYK.SYSTABLES   WHERE NAME    = " + sqlConstant(ivTable) +
                           "    AND   CREATOR = " + sqlConstant(ivSchema) + " FOR FETCH ONLY  ";
  // Cleared so that the space of a table asked for earlier does not remain when this one yields
  // none.
  ivTableSpace = "";
  CatalogQuery select(ivConnection, "getTableInfo", text);
  exists = select.fetch();
  // No row is a valid answer, so the method returns true with exists false unless the query
  // failed.
  if (!exists) return !select.hasFailed();
  ivTableType = *select.text(1).c_str();
  if (knowsSpaces) ivTableSpace = select.text(2);
  return select.end();
}

std::string QRVCatalogTable::sqlName() const {
  return asSQLIdentifier(ivSchema, ivTable);
}

// Without a condition the statement empties the whole table. A condition is put in as it stands,
// so its names and constants must already be quoted.
std::string QRVCatalogTable::deleteStatement(const std::optional<QRVString> &condition) const {
  std::string text = "DELETE FROM " + sqlName() + " ";
  if (condition) text.append(" WHERE ").append(condition->view());
  QRVTRACE(QRV_DATA_ACCESS, QRVTRC_ALL, "DELETE statement being issued: " << text);
  return text;
}
