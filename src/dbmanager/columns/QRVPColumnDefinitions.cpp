// The definition of a column, as CREATE TABLE takes it:
//
//   "PRICE" DECIMAL(10, 2) NOT NULL      "CODE" CHARACTER(8) FOR BIT DATA      "PAY" "FIN"."MONEY"
//
// It is made from a row of the catalog, from a column that is mined, or from a column of a query's result.
#include "QRVHRXColumnDescr.h"
#include "QRVMessages.h"
#include "QRVPDbManager.h"
#include "QRVPOperation.h"
#include "QRVPStatement.h"
#include "QRVSqlName.h"

namespace {

// It also serves as a test: processSQLColumnInfo takes a type with digits other than none as
// numeric.
constexpr int32_t none = -1;  // the length or scale of a type that has none

constexpr QRVPTypeSet declaredWithLength = {QRVP_CHARACTER, QRVP_VARCHAR, QRVP_GRAPHIC, QRVP_VARGRAPH,
                                            QRVP_BLOB,      QRVP_CLOB,    QRVP_DBCLOB};
constexpr QRVPTypeSet longTexts = {QRVP_LVARCHAR, QRVP_LVARGRAPH};

// Maps the short names to the full ones, so that the type sets and comparisons below need to know
// only one value for each type. Types not listed come back unchanged.
QRVP_SQL_DATA_TYPE fullTypeOf(QRVP_SQL_DATA_TYPE type) {
  static constexpr std::pair<QRVP_SQL_DATA_TYPE, QRVP_SQL_DATA_TYPE> shortNames[] = {
      {QRVP_LONGVAR, QRVP_LVARCHAR},
      {QRVP_LONGVARG, QRVP_LVARGRAPH},
      {QRVP_TIMESTMP, QRVP_TIMESTAMP},
      {QRVP_VARG, QRVP_VARGRAPH},
      {QRVP_CHAR, QRVP_CHARACTER}};
  for (const auto &[shortType, fullType] : shortNames)
    if (type == shortType) return fullType;
  return type;
}

// The digits of a number whose length the catalog tells in bytes.
int32_t digitsOf(QRVP_SQL_DATA_TYPE type, int32_t bytes) {
  switch (type) {
    case QRVP_SMALLINT:
      return 5;
    case QRVP_INTEGER:
      return 10;
    case QRVP_BIGINT:
      return 19;
    case QRVP_FLOAT:
    case QRVP_DOUBLE:
      // The catalog may call a single-precision number FLOAT or DOUBLE, and then only its size in
      // bytes tells it apart.
      return bytes == qrvpBytesOfReal ? 7 : 15;
    default:
      return none;
  }
}

// Adds the definition to a column that has all the rest.
void define(QRVPColumnInfo &column, std::string_view typeName, bool isBitData) {
  QRVString text = asSQLIdentifier(column.name) + " ";
  // A distinct type is written by its qualified name alone. Length, scale and bit data belong to
  // its source type and are left out, and lacksType is not set.
  if (column.udtName.isEmpty()) {
    column.lacksType = typeName.empty();
    const QRVString length = QRVString::fromInt(column.length);
    text += typeName;
    if (declaredWithLength.contains(column.dataType)) text.append("(" + length + ")");
    // Length 10 and scale 2 give DECIMAL(10, 2). The scale is written even when it is 0.
    if (column.dataType == QRVP_DECIMAL)
      text.append("(" + length + ", " + QRVString::fromInt(column.scale) + ")");
    // The mark is added only to types in qrvpTexts, so a bit data flag on a number or a date has
    // no effect on the definition.
    if (isBitData && qrvpTexts.contains(column.dataType)) text += " FOR BIT DATA";
  } else {
    text.append(asSQLIdentifier(column.udtSchema, column.udtName));
  }
  column.definition = column.isNullable ? text : text + " NOT NULL";
}

QRVString stripped(QRVString text) {
  return text.stripLeadingBlanks().stripTrailingBlanks();
}

}  // namespace

// Makes the column from its declared form, for catalog rows as well as for mined columns. Names
// and type are stripped of blanks first, since the type is looked up by its text and the names go
// into the definition.
QRVPColumnInfo QRVPDbManager::processSQLColumnInfo(const QRVPDeclaredColumn &declared) const {
  const QRVP_SQL_DATA_TYPE type = fullTypeOf(ivDialect.sqlDataType(stripped(declared.typeName)));
  // The test uses the full type and the length in bytes, before the length is replaced by digits
  // below.
  const bool isReal = (type == QRVP_FLOAT || type == QRVP_DOUBLE) && declared.length == qrvpBytesOfReal;
  const bool hasLength =
      declaredWithLength.contains(type) || longTexts.contains(type) || type == QRVP_DECIMAL;
  const int32_t digits = digitsOf(type, declared.length);

  QRVPColumnInfo column;
  column.name = stripped(declared.name);
  column.dataType = isReal ? QRVP_REAL : type;
  column.udtName = stripped(declared.udtName);
  if (!column.udtName.isEmpty()) column.udtSchema = stripped(declared.udtSchema);
  // Types with a declared length keep it, numbers get their digits, and the rest get none: VARCHAR
  // of 20 gives 20, INTEGER of 4 bytes gives 10, DATE gives -1.
  column.length = hasLength ? declared.length : digits;
  column.scale = type == QRVP_DECIMAL ? declared.scale : none;
  column.isNullable = declared.isNullable;
  column.isNumeric = type == QRVP_DECIMAL || digits != none;
  // A server without REAL has the wider type.
  const char *typeName = ivDialect.dataType(ivDialect.hasType(column.dataType) ? column.dataType : type);
  // This comes last because define reads the name, types, length, scale and nullability set above.
  define(column, typeName, declared.isBitData);
  return column;
}

// Turns a mined column into a column definition by sending it through processSQLColumnInfo, just
// like a catalog row. On failure the caller's column is unchanged.
short QRVPDbManager::asColumnInfo(QRVPColumnInfo &column, const QRVHRXColumnDescr &description) const {
  const QRVPOperation operation(ClassName, "asColumnInfo");
  const auto [type, isBitData] = sqlDataTypeFromColDescr(description.sqlType);
  // A type that the server lacks is accepted for a distinct type, as its definition names only the
  // distinct type.
  if (type == QRVP_NONE || (description.udtName.isEmpty() && !ivDialect.hasType(type)))
    return operation.failWith(msg::managerError,
                              operation.because("The column's data type cannot be determined."));
  column =
      processSQLColumnInfo({description.name, ivDialect.dataType(type), description.length, description.scale,
                            description.acceptsNulls, isBitData, description.udtName, description.udtSchema});
  return operation.end(0);
}

// Works from what the driver reports on a result column. The length is the reported size, not
// digits derived from bytes as in processSQLColumnInfo, so the two can differ for the same number
// type.
QRVPColumnInfo QRVPDbManager::processSQLColumnInfoFromCLI(const QRVPResultColumn &described) const {
  auto [type, isBitData] = sqlDataTypeFromColDescr(described.sqlType);
  // A code missing from the table leaves the type name as the only hint. It is raised to upper
  // case for the lookup in the dialect.
  if (type == QRVP_NONE)
    type = ivDialect.sqlDataType(QRVString(described.typeName).toUpper(QRVString::getDefaultLocale()));

  QRVPColumnInfo column;
  column.name = described.name;
  column.dataType = type;
  qrvExtractSchemaAndTableName(described.distinctType, column.udtSchema, column.udtName);
  // Dates and times have a display size but take no length in a definition.
  column.length = qrvpMoments.contains(type) ? none : described.size;
  column.scale = type == QRVP_DECIMAL ? described.scale : none;
  column.isNullable = described.nullability == SQL_NULLABLE;
  // The table in sqlDataTypeFromColDescr yields neither QRVP_FLOAT nor QRVP_NUMERIC, so the two
  // exceptions matter only for a type found by its name.
  column.isNumeric = qrvpNumbers.contains(type) && type != QRVP_FLOAT && type != QRVP_NUMERIC;
  define(column, ivDialect.dataType(type), isBitData);
  return column;
}

// Prepares the query without executing it and describes its result columns one by one. After a
// failure, columns holds those described up to then, so rc must be checked before the list is
// used.
short QRVPDbManager::getResultColumnDefs(Columns &columns, const QRVString &query, bool commit) {
  const QRVPOperation operation(ClassName, "getResultColumnDefs");
  const QRVPOperation attributes(ClassName, "getResultColumnDefs for non-ZYV-platform");
  columns.clear();
  QRVPStatement statement(ivConnection);
  if (statement.hasFailed()) {
    operation.trace("Call to SQLAllocStmt failed.");
  } else if (!statement.prepare(query.c_str())) {
    operation.trace("Call to SQLPrepare failed.");
  }

  const SQLUSMALLINT count = statement.nbColumns();
  // Each step that fails marks the statement, and this condition then ends the loop. It also keeps
  // the loop from running after a failed allocation or prepare.
  for (SQLUSMALLINT number = 1; number <= count && !statement.hasFailed(); ++number) {
    QRVPResultColumn column;
    if (!statement.describe(number, column)) {
      operation.trace("Call to SQLDescribeCol failed.");
    } else if (!statement.readAttribute(number, SQL_COLUMN_TYPE_NAME, column.typeName)) {
      attributes.trace("Call to SQLColAttributes to get SQL_COLUMN_TYPE_NAME failed.");
    } else if (!statement.readAttribute(number, SQL_COLUMN_DISTINCT_TYPE, column.distinctType)) {
      attributes.trace("Call to SQLColAttributes to get SQL_COLUMN_DISTINCT_TYPE failed.");
    } else {
      columns.push_back(processSQLColumnInfoFromCLI(column));
    }
  }
  // The state is read before the statement is freed, and the statement is freed before endQuestion
  // may commit.
  const short rc = statement.hasFailed() ? QRV_ERROR : 0;
  statement.freeStmt();
  return endQuestion(operation, rc, commit);
}
