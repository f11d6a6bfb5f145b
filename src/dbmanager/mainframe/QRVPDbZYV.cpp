// The mainframe's own expressions, and how its catalog tells of partitioning.
#include "QRVPDbZYV.h"

#include "QRVHRXColumnDescr.h"
#include "QRVMessages.h"
#include "QRVPOperation.h"
#include "QRVSqlName.h"

namespace {

// How the server converts a column, which stands for each '?'. Other types come as they are.
struct Conversion {
  QRVPTypeSet types;
  const char *toText, *toNumber;
};
// The first row whose types contain the column's is used, and the name replaces each '?' in its
// text. A TIME of 01:02:03 becomes 1 * 3600 + 2 * 60 + 3 = 3723 seconds; a timestamp becomes a
// number of days and so loses its time of day.
constexpr Conversion conversions[] = {
    {{QRVP_DECIMAL}, "CHAR (?)", "FLOAT (?)"},
    {{QRVP_INTEGER, QRVP_SMALLINT}, "DIGITS (?)", "FLOAT (?)"},
    {{QRVP_DATE, QRVP_TIMESTAMP}, "CHAR (?)", "FLOAT(DAYS (?))"},
    {{QRVP_TIME}, "CHAR (?)", "FLOAT ( HOUR (?) * 3600 + MINUTE (?) * 60 + SECOND (?))"},
};

}  // namespace

// Characters of two bytes stand between two control characters.
QRVString QRVPDbZYV::asSQLConstant(const QRVString &value, QRVP_SQL_DATA_TYPE type) const {
  constexpr const char *shiftOut = "\x0E", *shiftIn = "\x0F";
  if (!qrvpGraphics.contains(type)) return QRVPDbManager::asSQLConstant(value, type);
  // The blanks at the end go first, or they would end up inside the control characters.
  return QRVPDbManager::asSQLConstant(shiftOut + QRVString(value).stripTrailingBlanks() + shiftIn, type);
}

QRVString QRVPDbZYV::asColumnExpression(const QRVHRXColumnDescr &column) const {
  const QRVString name = asSQLIdentifier(column.name);
  const bool isText = column.fieldType == QRV_CATEGORICAL || column.fieldType == QRV_BINARY;
  if (!isText && !qrvIsNumeric(column.fieldType)) return name;
  for (const auto &[types, toText, toNumber] : conversions) {
    if (types.contains(sqlDataTypeFromColDescr(column.sqlType).type))
      return QRVString(isText ? toText : toNumber).replaceAll("?", name);
  }
  // A text or numeric column whose SQL type is in no row is selected unconverted, under its plain
  // name.
  return name;
}

short QRVPDbZYV::moreTableInfo(QRVPTableInfo &table) {
  // The flag is only ever set here. Whatever is not of type 'T' keeps the value it came with.
  if (table.type == 'T' && table.numberOfPartitions > 0) table.isPartitioned = true;
  return 0;
}

bool QRVPDbZYV::isImplicitTableSpace(const QRVString &database, const QRVString &name) {
  short rc = 0;
  QRVPTableSpaceInfo space;
  return queryTableSpace(rc, space, name, database, false) && space.isImplicit;
}

// The key is the table's partitioned index.
short QRVPDbZYV::getPartitioningKey(const QRVPTableInfo &table, QRVPIndexInfo &key, bool commit) {
  const QRVPOperation operation(ClassName, "getPartitioningKey");
  if (const char *reason = whyNoPartitioningKey(table))
    return operation.rejectWith(msg::managerError, operation.because(reason));
  // A copy, because the table is const and useDefaultSchema works on the schema it is given. Both
  // the search and the message below use the result.
  QRVString schema = table.schema;
  Indexes indexes;
  if (useDefaultSchema(schema) < 0 || getIndexes(indexes, table.name, schema, false) < 0)
    return endQuestion(operation, QRV_ERROR, commit);
  const auto index = std::ranges::find_if(indexes, &QRVPIndexInfo::isPartitioned);
  if (index == indexes.end())
    return endQuestion(operation, qrvpError(msg::noPartitioningKey, {schema, table.name}), commit);
  // The caller's key is written only on success; after an error it still holds what it held
  // before.
  key = *index;
  return endQuestion(operation, 0, commit);
}
