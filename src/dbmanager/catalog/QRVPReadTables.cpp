// What the catalog tells of a table or view, and of its columns.
#include "QRVMessages.h"
#include "QRVPCatalogReader.h"
#include "QRVPDbManager.h"
#include "QRVPOperation.h"

namespace {

constexpr QRVPCatalogReader tableReader = {"queryTable"};
constexpr QRVPCatalogReader columnReader = {.label = "getColumnDefsUsingQuery for non-ZYV-platform",
                                            .fetchLabel = "getColumnsDefsUsingQuery for non-ZYV-platform"};

// Turns one catalog row into the neutral form that processSQLColumnInfo takes, so that differences
// between servers in bit data and distinct types are settled here.
QRVPDeclaredColumn declaredColumnOf(const QRVPCatalogRow &row, const QRVPDbDialect &dialect) {
  enum { NAME = 1, TYPE, LENGTH, SCALE, NULLS, CCSID, CODEPAGE, SUBTYPE, NUMBER };
  // NUMBER is 9, so these are the positions 10, 11 and 12 of the select list.
  enum { TYPE_SCHEMA = NUMBER + 1, SOURCE, METATYPE };  // where there are distinct types
  constexpr int32_t ccsidOfBytes = 65535;
  QRVPDeclaredColumn column = {row.text(NAME), row.text(TYPE), row.number(LENGTH), row.number(SCALE),
                               row.letter(NULLS) == 'Y'};
  // Just one mark of bit data is used for a server. The code page goes first if the dialect sets
  // both flags; the subtype is the fallback when it sets neither.
  if (dialect.bitDataByCodepage) {
    column.isBitData = row.number(CODEPAGE) == 0;
  } else if (dialect.bitDataByCcsid) {
    column.isBitData = row.number(CCSID) == ccsidOfBytes;
  } else {
    column.isBitData = row.letter(SUBTYPE) == 'B';
  }
  // The dialect is asked first, so that METATYPE is not read from a row that may lack this column.
  if (dialect.supportsUdts && row.letter(METATYPE) == 'T') {
    // For a distinct type the TYPE column holds its own name. With type MONEY, schema FIN and
    // source DECIMAL, the names go to udtName and udtSchema, and typeName becomes DECIMAL, from
    // which the data type is found later.
    column.udtName = row.text(TYPE);
    column.udtSchema = row.text(TYPE_SCHEMA);
    column.typeName = row.text(SOURCE);
  }
  return column;
}

}  // namespace

// ---- Tables -----------------------------------------------------------------------------------------------

bool QRVPDbManager::queryTable(short &rc, QRVPTableInfo &table, QRVString name, QRVString schema,
                               bool commit) {
  // The schema has to be settled before the next line moves it into the table.
  rc = useDefaultSchema(schema);
  // Everything but the type is reset. The type passed in therefore survives when no row is found
  // and is replaced when one is.
  table = {.name = std::move(name), .schema = std::move(schema), .type = table.type};
  bool exists = false;
  if (rc >= 0) {
    const auto statement = statementFor(ivDialect.queries->sql4QueryTable, {table.schema, table.name});
    rc = QRV_ERROR;
    exists = statement && queryTableUsingQuery(rc, table, *statement);
  }
  // This further reading is done only for a table that was found. Its result replaces rc, while
  // exists stays true.
  if (exists) rc = moreTableInfo(table);
  rc = endQuestion({ClassName, "queryTable"}, rc, commit);
  return exists;
}

// For callers that need only the existence and rc: what is read goes into a local table and is
// dropped.
bool QRVPDbManager::queryTable(short &rc, const QRVString &name, const QRVString &schema, bool commit) {
  QRVPTableInfo table;
  return queryTable(rc, table, name, schema, commit);
}

bool QRVPDbManager::queryTableUsingQuery(short &rc, QRVPTableInfo &table, const QRVString &statement) {
  const auto rows = tableReader.read(ivConnection, statement);
  rc = rows ? 0 : QRV_ERROR;
  if (!rows || rows->empty()) return false;

  // After the type come the places that the server has.
  const QRVPCatalogRow &row = rows->front();
  // The position moves on only past columns that the dialect has, so the select list must hold
  // them in this order. With table spaces and node groups they are at 2 and 3; with databases
  // alone, the database is at 2 and the number of partitions at 3.
  size_t column = 1;
  table.type = row.letter(column++);
  if (ivDialect.supportsTablespaces) table.tablespace = row.text(column++);
  if (ivDialect.supportsNodeGroups) table.ngName = row.text(column++);
  if (ivDialect.supportsDatabases) {
    table.database = row.text(column++);
    table.numberOfPartitions = row.number(column);
  }
  return true;
}

// ---- Columns ----------------------------------------------------------------------------------------------

short QRVPDbManager::getColumnDefs(Columns &columns, const QRVString &table, QRVString schema, bool commit) {
  const QRVPOperation operation(ClassName, "getColumnDefs");
  short rc = readColumnDefs(columns, schema, table, "");
  // readColumnDefs takes no rows as success, so the missing table is noticed here. It gets schema
  // by reference, and the message uses the value it leaves there.
  if (rc >= 0 && columns.empty()) rc = qrvpError(msg::tableNotInCatalog, {schema, table});
  // The list is put together only when it will be traced, which spares the work for wide tables.
  if (rc >= 0 && QRVPOperation::isTraced(QRVTRC_ALL)) {
    std::string list = "Output parameters:\n  Column definition list:";
    for (const QRVPColumnInfo &column : columns) list.append("\n    ").append(column.definition.view());
    operation.trace(list);
  }
  return endQuestion(operation, rc, commit);
}

short QRVPDbManager::getColumnDef(QRVPColumnInfo &column, const QRVString &name, const QRVString &table,
                                  QRVString schema, bool commit) {
  const QRVPOperation operation(ClassName, "getColumnDef");
  Columns found;
  short rc = readColumnDefs(found, schema, table, name);
  if (rc >= 0 && found.empty()) {
    // A second query tells a missing column from a missing table. It passes false for commit, as
    // the whole question is ended once, by endQuestion below.
    const bool hasTable = queryTable(rc, table, schema, false);
    rc = hasTable ? qrvpError(msg::managerFoundNoColumn, {name, schema, table})
                  : qrvpError(msg::tableNotInCatalog, {schema, table});
  }
  // The errors set above must be negative, since any other rc leads to front(), which needs a
  // column in found. On failure the caller's column is not touched.
  if (rc >= 0) {
    column = found.front();
    operation.trace("Output parameters:\n  Column definition:\n    ", column.definition);
  }
  return endQuestion(operation, rc, commit);
}

// Unlike getColumnDefs, this does not report a table without columns as an error: names is then
// empty and rc tells only whether the reading worked.
short QRVPDbManager::getColumnNames(Names &names, const QRVString &table, QRVString schema, bool commit) {
  Columns columns;
  const short rc = readColumnDefs(columns, schema, table, "");
  names.clear();
  for (const QRVPColumnInfo &column : columns) names.push_back(column.name);
  return endQuestion({ClassName, "getColumnNames for non-ZYV-platform"}, rc, commit);
}

// Reads the definition of the column of that name, or without a name those of all columns.
short QRVPDbManager::readColumnDefs(Columns &columns, QRVString &schema, const QRVString &table,
                                    const QRVString &column) {
  // Clearing comes before the first possible failure, so callers never see columns of an earlier
  // call.
  columns.clear();
  if (useDefaultSchema(schema) < 0) return QRV_ERROR;
  const auto statement = statementFor(ivDialect.queries->sql4ColumnDefs, {schema, table, column});
  if (!statement) return QRV_ERROR;
  return getColumnDefsUsingQuery(columns, *statement);
}

// With wanted names, only those columns remain, in the order of the names.
short QRVPDbManager::getColumnDefsUsingQuery(Columns &columns, const QRVString &statement,
                                             const Names &wanted) {
  const auto rows = columnReader.read(ivConnection, statement);
  if (!rows) return QRV_ERROR;
  Columns all;
  for (const QRVPCatalogRow &row : *rows)
    all.push_back(processSQLColumnInfo(declaredColumnOf(row, ivDialect)));
  // Without wanted names the columns are added behind those already in the list; with them the
  // list is replaced.
  if (wanted.empty()) {
    columns.insert(columns.end(), all.begin(), all.end());
    return 0;
  }
  columns.clear();
  for (const QRVString &name : wanted) {
    const auto column = std::ranges::find(all, name, &QRVPColumnInfo::name);
    // A wanted name that is not in the result is passed over without an error, so the list can be
    // shorter than wanted.
    if (column == all.end()) continue;
    columns.push_back(std::move(*column));
    // A column that was taken is removed and cannot be found twice. From A, B, C and the wanted
    // names C, A, C come C and A.
    all.erase(column);
  }
  return 0;
}
