// A table as a data source in a parameter text. Behind the description of its database (QRVHRXDatabaseDescrCS.h)
// these follow, in this order; all but the table and the last word may be left out, but a cursor without columns does
// not open:
//
//   schema SALES                as the catalog spells it; without it the userid counts, or the login name, as it stands
//   table ORDERS OF MAY         the rest of the line
//   allcolumns                  all that can be mined, each as the kind of field that its type calls for
//   numberOfColumns 1
//   AMOUNT                      a line with the name,
//   cont single nb-buckets 5      the declaration of its field and the par form (QRVFieldText.h)
//   whereClause 2               this many lines of SQL
//   AMOUNT > 0
//   OR KIND = 'A'
//   orderClause 1
//   ORDER BY AMOUNT
//   endofHRXsettings
//
// Behind a list of columns come those of the table's partitioning key that it lacks.
#include "QRVDatabaseTrace.h"
#include "QRVFieldText.h"
#include "QRVHRXDataCursorCS.h"
#include "QRVMessages.h"

namespace {

// The types of key columns that are read as numbers.
constexpr QRVPTypeSet continuousKeyTypes = {QRVP_DECIMAL,   QRVP_DOUBLE,  QRVP_FLOAT, QRVP_LVARCHAR,
                                            QRVP_LVARGRAPH, QRVP_NUMERIC, QRVP_REAL};

// A count and as many lines, which become one with blanks between them. Only the end of a line with a comment stays, to
// end that too. Without lines there is no text.
bool readLines(QRVBuffer &in, std::optional<QRVString> &text) {
  const std::optional<long> count = in.readInteger();
  if (!count) return false;
  QRVString lines;
  for (long i = 0; i < *count; ++i) {
    const std::optional<QRVString> line = in.getLine();
    if (!line) return false;
    const bool hasComment = line->view().find("--") != std::string_view::npos;
    lines.append(*line).append(hasComment ? "\n" : " ");
  }
  if (*count > 0) text = lines;
  return true;
}

}  // namespace

QRVHRXDataCursorCS::QRVHRXDataCursorCS(short &rc, QRVBuffer &in, const QRVString &name, QRV_CursorType type)
    : QRVDataSourceInput(name, type) {
  qrvTraceStep("QRVHRXDataCursorCS::Begin constructor.");
  rc = QRV_ERROR;
  ivOwnDatabase = QRVHRXDatabaseDescrCS::create(in);
  ivDatabase = ivOwnDatabase.get();
  if (!succeeded("create", ivDatabase != nullptr)) return;
  const QRVDatabaseUse connected(*ivDatabase);
  if (!succeeded("DbConnect", static_cast<bool>(connected))) return;

  QRVHRXTableDescr &table = ivTable.emplace(*ivDatabase);
  if (!succeeded("readTable", readTable(in)) || !succeeded("tableExist", table.readCatalog())) return;
  table.initPDbManager();
  if (!succeeded("determinePartitioningKey", table.determinePartitioningKey())) return;
  if (!succeeded("readColumnDescr", readColumnDescr(in)) ||
      !succeeded("readWhereClause", readWhereClause(in)))
    return;
  rc = 0;
  qrvTraceStep("QRVHRXDataCursorCS::End constructor. No error has occurred.");
}

bool QRVHRXDataCursorCS::readTable(QRVBuffer &in) {
  const QRVString schema = in.checkOptionalToken("schema") ? in.readToken() : QRVString();
  if (!in.checkToken("table")) return false;
  bool exists = false;
  if (!ivTable->setName(schema, in.getLine().value_or("")) || !ivTable->getTableInfo(exists)) return false;
  if (!exists) QRVMsg::exception(QRV_ERROR, QRV_DATA_ACCESS, msg::tableNotFound, {getSchema(), getTable()});
  return exists;
}

bool QRVHRXDataCursorCS::readColumnDescr(QRVBuffer &in) {
  if (in.checkOptionalToken("allcolumns")) {
    if (!ivTable->addAllColumns()) return false;
    for (const QRVHRXColumnDescr &column : ivTable->columns()) setFieldDescription(column);
  }
  if (!in.checkOptionalToken("numberOfColumns")) return true;
  const std::optional<long> count = in.readInteger();
  if (!count) return false;
  for (long i = 0; i < *count; ++i)
    if (!readColumn(in)) return false;
  addKeyColumns();
  return true;
}

bool QRVHRXDataCursorCS::readColumn(QRVBuffer &in) {
  std::optional<QRVHRXColumnDescr> column = ivTable->describeColumn(in.getLine().value_or(""));
  QRV_FieldType type = QRV_FROM_COLUMN;
  QRV_Cardinality cardinality = QRV_SINGLE;  // a column has one value, whatever is declared
  if (!column || qrvReadFieldParams(in, type, cardinality) < 0 || !column->setFieldType(type)) return false;
  if (!setFieldDescription(in, *column)) return false;
  ivTable->addColumn(std::move(*column));
  return true;
}

// Adds the columns of the partitioning key that the list lacks, unless they cannot be mined.
void QRVHRXDataCursorCS::addKeyColumns() {
  for (const QRVPIndexColumnInfo &key : ivTable->partitioningKey().columns) {
    if (QRVHRXTableDescr::partKeyInFields(key.name, ivTable->columns())) continue;
    QRVPColumnInfo definition;
    if (ivTable->manager().getColumnDef(definition, key.name, getTable(), getSchema(), false) < 0) continue;
    const QRV_FieldType type =
        continuousKeyTypes.contains(definition.dataType) ? QRV_CONTINUOUS : QRV_CATEGORICAL;
    if (ivTable->addColumn(key.name, type)) setFieldDescription(ivTable->columns().back());
  }
}

bool QRVHRXDataCursorCS::readWhereClause(QRVBuffer &in) {
  if (in.checkOptionalToken("whereClause") && !readLines(in, ivWhereClause)) return false;
  if (in.checkOptionalToken("orderClause") && !readLines(in, ivOrderClause)) return false;
  return in.checkToken("endofHRXsettings");
}
