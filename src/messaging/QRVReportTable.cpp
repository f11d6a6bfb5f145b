/*
 * Writes rows into the two report tables, for errors and for progress, whose expected layouts
 * stand here as data and are compared with the database catalog at run time. A successful check
 * has to come first: it settles which columns the table at hand takes and builds the INSERT from
 * them, and insert binds its values in just that order. Both insert and deleteOldRecords finish
 * with a commit on the shared connection, so other pending work of the unit may be committed with
 * them. Failures of check and deleteOldRecords come back as a message number with inserts, for the
 * caller to raise; insert only answers false.
 */
#include "QRVReportTable.h"

#include <algorithm>
#include <ctime>

#include "QRVMessages.h"
#include "QRVSqlName.h"
#include "QRVTrace.h"

namespace {

// The catalog calls this type CHAR as well, but it is bound as binary, so the bytes of a call id
// pass without code page conversion.
constexpr QRVSqlType ID = {"CHAR", SQL_C_BINARY, SQL_BINARY};
constexpr QRVSqlType CHAR = {"CHAR", SQL_C_CHAR, SQL_CHAR};
constexpr QRVSqlType VARCHAR = {"VARCHAR", SQL_C_CHAR, SQL_VARCHAR};
constexpr QRVSqlType CLOB = {"CLOB", SQL_C_CHAR, SQL_CLOB};
constexpr QRVSqlType INTEGER = {"INTEGER", SQL_C_LONG, SQL_INTEGER};
constexpr QRVSqlType REAL = {"REAL", SQL_C_DOUBLE, SQL_REAL};
constexpr QRVSqlType TIMESTMP = {"TIMESTMP", SQL_C_TIMESTAMP, SQL_TIMESTAMP};

constexpr QRVColumnDefinition errorColumns[] = {
    {"CALLID", ID, QRVCallId::Length},
    {"RC", CHAR, 1},
    {"SQLSTATE", CHAR, 5},
    {"EXCID", INTEGER},
    {"PROCNAME", VARCHAR, 100},
    {"COMPNAME", VARCHAR, 100},
    {"TIMESTMP", TIMESTMP, 10},
    {"MESSAGE", VARCHAR, 1000},
};

constexpr QRVColumnDefinition progressColumns[] = {
    {"CALLID", ID, QRVCallId::Length},
    {"PROCNAME", VARCHAR, 100, "PROCNAME"},
    {"KERNELPHASEID", INTEGER, 0, "KERNELPHASEID"},
    {"KERNELPHASE", VARCHAR, 500, "KERNELPHASE"},
    {"KERNELINFO", CLOB, 32768, "KERNELINFO"},
    {"ITERATIONNO", INTEGER, 0, "ITERATION"},
    {"PROGRESS", REAL, 0, "PROGRESS"},
    {"QUALITYID", INTEGER, 0, "QUALITYID"},
    {"QUALITYMEASURE", VARCHAR, 500, "QUALITYMEASURE"},
    {"QUALITYVALUE", REAL, 0, "QUALITYVALUE"},
    {"TIMESTMP", TIMESTMP, 10},
    {"MESSAGEID", INTEGER, 0, "MESSAGEID"},
    {"MESSAGE", VARCHAR, 1000, "MESSAGE"},
    {"CANCELREQUEST", INTEGER},
};

// A row is read by position, so the arrays must list their columns in the order of QRVErrorColumn
// and QRVProgressColumn. These checks catch a wrong count, but not two entries that have changed
// places.
static_assert(std::size(errorColumns) == QRVErrorColumn::COUNT);
static_assert(std::size(progressColumns) == QRVProgressColumn::COUNT);

// The inserts of a message. The error table has the first six of them.
constexpr QRVColumnDefinition insertColumns[] = {
    {"PARG1", VARCHAR, 100, "PARAMETER 1"}, {"PARG2", VARCHAR, 100, "PARAMETER 2"},
    {"PARG3", VARCHAR, 100, "PARAMETER 3"}, {"PARG4", VARCHAR, 100, "PARAMETER 4"},
    {"PARG5", VARCHAR, 100, "PARAMETER 5"}, {"PARG6", VARCHAR, 100, "PARAMETER 6"},
    {"PARG7", VARCHAR, 100, "PARAMETER 7"}, {"PARG8", VARCHAR, 100, "PARAMETER 8"},
    {"PARG9", VARCHAR, 100, "PARAMETER 9"},
};

using Columns = std::span<const QRVColumnDefinition>;
using Catalog = std::vector<QRVCatalogColumn>;

// The result points into the catalog that is passed in and is valid only as long as that lives
// unchanged.
const QRVCatalogColumn *find(const Catalog &catalog, const char *name) {
  const auto column = std::ranges::find(catalog, QRVString(name), &QRVCatalogColumn::name);
  return column == catalog.end() ? nullptr : &*column;
}

// Both lists put a blank before each of their entries.
std::string missing(const Catalog &catalog, Columns columns) {
  std::string list;
  for (const QRVColumnDefinition &column : columns)
    if (!find(catalog, column.name)) list.append(" ").append(column.name);
  return list;
}

std::string unsuitable(const Catalog &catalog, Columns columns) {
  std::string list;
  for (const QRVColumnDefinition &column : columns) {
    // Dereferenced without a test: check calls this only after missing has found nothing absent
    // among the same columns.
    const QRVCatalogColumn &found = *find(catalog, column.name);
    // A longer column will do, a shorter one will not: a MESSAGE of VARCHAR 500, where 1000 is
    // wanted, is listed as " MESSAGE (VARCHAR 500)". Where the wanted length is 0, as for
    // KERNELPHASEID, the type decides.
    if (found.type == column.type.catalogName && found.length >= column.length) continue;
    list.append(" ").append(column.name).append(" (").append(found.type.view());
    list.append(" ").append(std::to_string(found.length)).append(")");
  }
  return list;
}

// Values of other kinds, such as a call id or a timestamp, leave no line in the trace.
void traceValue(const char *label, const QRVSqlValue &value) {
  if (const auto *number = std::get_if<int32_t>(&value))
    QRVTRACE(QRV_DATA_ACCESS, QRVTRC_ALL, label << ": " << *number);
  if (const auto *number = std::get_if<double>(&value))
    QRVTRACE(QRV_DATA_ACCESS, QRVTRC_ALL, label << ": " << *number);
  if (const auto *text = std::get_if<QRVString>(&value))
    QRVTRACE(QRV_DATA_ACCESS, QRVTRC_ALL, label << ": " << *text);
}

}  // namespace

const QRVReportTable::Definition QRVReportTable::errorTable = {
    .name = "error table",
    .columns = errorColumns,
    .optionalColumns = Columns(insertColumns).first(6),
    .tracesValues = false,
    .messages = {.notFound = msg::errorTableNotFound,
                 .columnsMissing = msg::errorTableLacksColumns,
                 .columnsUnsuitable = msg::errorTableColumnsUnsuitable,
                 .recordsNotRemoved = msg::errorRecordsNotRemoved}};
const QRVReportTable::Definition QRVReportTable::progressTable = {
    .name = "progress table",
    .columns = progressColumns,
    .optionalColumns = insertColumns,
    .tracesValues = true,
    .messages = {.notFound = msg::progressTableNotFound,
                 .columnsMissing = msg::progressTableLacksColumns,
                 .columnsUnsuitable = msg::progressTableColumnsUnsuitable,
                 .recordsNotRemoved = msg::progressRecordsNotRemoved}};

QRVReportTable::Failure QRVReportTable::check(const QRVString &name) {
  const Catalog catalog = ivTable.lookUp(name);
  if (catalog.empty()) return {ivDefinition.messages.notFound, {ivTable.schema(), ivTable.table()}};

  std::string faults = missing(catalog, ivDefinition.columns);
  if (!faults.empty()) return {ivDefinition.messages.columnsMissing, {faults, ivTable.table()}};
  faults = unsuitable(catalog, ivDefinition.columns);
  if (!faults.empty()) return {ivDefinition.messages.columnsUnsuitable, {faults, ivTable.table()}};

  // The optional columns are taken together or not at all: an error table that lacks only PARG6
  // gets none of the inserts, and that is no failure. They must stand behind the required ones,
  // since insert tells the two groups apart by position.
  ivColumns.assign(ivDefinition.columns.begin(), ivDefinition.columns.end());
  const std::string absent = missing(catalog, ivDefinition.optionalColumns);
  if (!absent.empty()) {
    QRVTRACE(QRV_DATA_ACCESS, QRVTRC_ALL, "Optional Columns not found: " << absent);
  } else if (unsuitable(catalog, ivDefinition.optionalColumns).empty()) {
    ivColumns.insert(ivColumns.end(), ivDefinition.optionalColumns.begin(),
                     ivDefinition.optionalColumns.end());
  }

  std::string names, markers;
  for (const QRVColumnDefinition &column : ivColumns) {
    names.append(names.empty() ? "" : ", ").append(column.name);
    markers.append(markers.empty() ? "?" : ", ?");
  }
  // There is one marker for each entry of ivColumns: 8 for an error table without the optional
  // columns and 14 with them, 14 or 23 for a progress table.
  ivInsertStatement = "INSERT INTO " + sqlName() + "  (" + names + ") VALUES (" + markers + ")";
  return {};
}

QRVReportTable::Failure QRVReportTable::deleteOldRecords(const QRVCallId &callId) {
  QRVTRACE(QRV_DATA_ACCESS, QRVTRC_ALL, "Deleting old records from error/progress table");
  std::vector<QRVSqlParameter> id;
  // In SQL nothing equals NULL, so a call without an id needs IS NULL. That condition has no
  // marker, and the parameter list stays empty to match.
  if (callId.getCallId()) id.push_back({ID, QRVCallId::Length, callId});
  const std::string text = ivTable.deleteStatement(id.empty() ? "CALLID IS NULL" : "CALLID = ?");
  QRVStatement remove(connection(), "DELETE");
  // The chain stops at the first step that fails, so nothing is committed unless the DELETE has
  // run.
  if (remove.prepare(text) && remove.bind(std::move(id)) && remove.execute() && connection().commit(true))
    return {};
  return {ivDefinition.messages.recordsNotRemoved, {ivTable.table(), ""}};
}

bool QRVReportTable::insert(const QRVReportRow &row, const QRVInserts *inserts) {
  QRVTRACE(QRV_DATA_ACCESS, QRVTRC_ALL, "Insert Stmt: " << ivInsertStatement);
  if (!connection().undoToSavepoint()) return false;  // the commit below would keep half of a change

  const size_t required = ivDefinition.columns.size();
  std::vector<QRVSqlParameter> parameters;
  for (const QRVColumnDefinition &column : ivColumns) {
    // The number of parameters so far is the index of the current column. Behind the required ones
    // it leads to the inserts: in an error table PARG1 has position 8 and takes insert 8 - 8 = 0.
    const size_t position = parameters.size();
    QRVSqlValue value;
    if (position < required) {
      value = row[position];
    } else if (inserts && (*inserts)[position - required]) {
      value = *(*inserts)[position - required];
    } else if (inserts && ivDefinition.tracesValues) {
      traceValue(column.label, "NULL");
    }
    // Text is cut to the length in the definition, even if the table has a longer column; a CLOB
    // is passed on whole. This comes before the trace, which therefore shows the text as it is
    // bound.
    if (auto *text = std::get_if<QRVString>(&value); text && column.type.sqlType != SQL_CLOB)
      *text = text->upToBytes(column.length);
    if (column.label && ivDefinition.tracesValues) traceValue(column.label, value);
    parameters.push_back({column.type, column.length, std::move(value)});
  }

  QRVStatement insert(connection(), "INSERT");
  if (!insert.prepare(ivInsertStatement) || !insert.bind(std::move(parameters)) || !insert.execute())
    return false;
  // A row that was inserted but could not be committed counts as not written.
  const bool committed = connection().commit(true);
  QRVTRACE(QRV_DATA_ACCESS, QRVTRC_ALL, "[End  ] Writing record to " << ivDefinition.name);
  return committed;
}

// The id becomes a hexadecimal literal, so the condition can stand in a statement that has no
// parameter to bind.
std::string QRVReportTable::sqlCondition(const QRVCallId &callId) {
  return callId.getCallId() ? "CALLID = x'" + callId.asHexadecimal() + "'" : "CALLID IS NULL";
}

TIMESTAMP_STRUCT QRVReportTable::now() {
  const std::time_t seconds = std::time(nullptr);
  std::tm time;
  localtime_r(&seconds, &time);
  // The tm structure counts years from 1900 and months from 0: March 2024 arrives as 124 and 2 and
  // leaves as 2024 and 3. The fraction is 0, so rows written within one second can carry the same
  // time.
  return {static_cast<int16_t>(time.tm_year + 1900),
          static_cast<uint16_t>(time.tm_mon + 1),
          static_cast<uint16_t>(time.tm_mday),
          static_cast<uint16_t>(time.tm_hour),
          static_cast<uint16_t>(time.tm_min),
          static_cast<uint16_t>(time.tm_sec),
          0};
}
