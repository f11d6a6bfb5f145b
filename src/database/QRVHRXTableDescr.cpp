/*
 * Reads the columns of a table from the catalog, keeps those that are wanted and writes the SQL
 * over them. setName chooses the table and empties ivCatalog, readCatalog fills it, and the add
 * methods turn its entries into ivColumns, from which the SELECT and INSERT lists are made. The
 * texts of SELECT and COUNT are stored at the first request, and neither a new name nor new
 * columns renew them, so both must be settled before. The manager for the server's dialect is also
 * made here.
 */
#include "QRVHRXTableDescr.h"

#include <algorithm>

#include "QRVDatabaseTrace.h"
#include "QRVMessages.h"
#include "QRVNumber.h"
#include "QRVSqlName.h"

namespace {

void append(std::string &list, std::string_view entry) {
  if (!list.empty()) list += ", ";
  list += entry;
}

// Each list ends with a blank, unless it is empty.
std::string ended(const std::string &list) {
  // The callers put the next word directly behind the list: "A, B" becomes "A, B ", so that FROM
  // stands apart.
  return list.empty() ? list : list + " ";
}

// SQL of the caller within a statement. A comment at its end, with "--" or with a "/*" that is never closed, must not
// swallow what follows.
std::string enclosed(const QRVString &sql) {
  std::string text(sql.view());
  // The line break ends a "--" comment: after "AGE > 20 -- adults" the next clause starts on a new
  // line. Where the dashes are only part of a literal, it is mere white space.
  if (text.find("--") != text.npos) text += '\n';
  // Added also when the comment is already closed; then it is an empty comment of its own.
  if (text.find("/*") != text.npos) text += " /**/";
  return text;
}

// Shows a statement in the trace before somebody runs it.
void traceIssue(const char *kind, const std::string &statement) {
  qrvTraceStep(kind, " statement being issued:");
  qrvTraceStep(statement);
}

void traceIssueAndLength(const char *kind, const std::string &statement) {
  traceIssue(kind, statement);
  qrvTraceStep("Length of ", kind, " stmt: ", statement.size(), " bytes.");
}

// Unless a column has just this name, white space behind it does not count, nor do blanks behind that of a column.
const QRVCatalogColumn *findColumn(const std::vector<QRVCatalogColumn> &columns, const QRVString &name) {
  // The exact name goes first, so that a column whose name differs only in its blanks can still be
  // reached. Otherwise "AGE  " finds "AGE". The result points into the vector and is valid only
  // while that stays unchanged.
  auto column = std::ranges::find(columns, name, &QRVCatalogColumn::name);
  if (column == columns.end()) {
    column = std::ranges::find(columns, qrvTrimName(name.view()), [](const QRVCatalogColumn &candidate) {
      return qrvRemoveTrailingBlanks(candidate.name.view());
    });
  }
  return column == columns.end() ? nullptr : &*column;
}

}  // namespace

bool QRVHRXTableDescr::setName(const QRVString &schema, const QRVString &table) {
  ivSchema = schema;
  ivTable = table;
  // Otherwise describeColumn would find the columns of the former table under the new name.
  ivCatalog.clear();
  return setSchema();
}

// ---- Columns ----------------------------------------------------------------------------------------------

bool QRVHRXTableDescr::readCatalog() {
  // No value means that the reading failed, and ivCatalog stays as it was; an empty list means
  // that there is no such table, which is raised here.
  std::optional<std::vector<QRVCatalogColumn>> catalog = readColumns();
  if (!catalog) return false;
  ivCatalog = std::move(*catalog);
  if (ivCatalog.empty())
    QRVMsg::exception(QRV_ERROR, QRV_DATA_ACCESS, msg::tableNotFound, {ivSchema, ivTable});
  return !ivCatalog.empty();
}

bool QRVHRXTableDescr::checkHasColumns() const {
  if (ivColumns.empty()) QRVMsg::exception(QRV_ERROR, QRV_DATA_ACCESS, msg::tableWithoutUsableColumn, {0});
  return !ivColumns.empty();
}

bool QRVHRXTableDescr::addAllColumns() {
  if (!readCatalog()) return false;
  // Cleared only after the catalog was read, so a failed reading keeps the former columns. As
  // unusable columns are skipped, the answer may be true with no column left; checkHasColumns
  // tells.
  ivColumns.clear();
  for (const QRVCatalogColumn &column : ivCatalog) {
    QRVHRXColumnDescr description{column};
    if (description.setFieldType(QRV_FROM_COLUMN)) addColumn(std::move(description));
  }
  return true;
}

bool QRVHRXTableDescr::addColumns(std::span<const Column> wanted) {
  if (!readCatalog()) return false;
  ivColumns.clear();
  // Stops at the first failure: of A, X and B with X unknown, A stays in ivColumns and B is not
  // tried.
  return std::ranges::all_of(wanted,
                             [this](const Column &column) { return addColumn(column.name, column.type); });
}

std::optional<QRVHRXColumnDescr> QRVHRXTableDescr::describeColumn(const QRVString &name) const {
  if (const QRVCatalogColumn *known = findColumn(ivCatalog, name)) return QRVHRXColumnDescr{*known};
  // Reached also when the catalog has not been read: ivCatalog is then empty and the search above
  // finds nothing.
  const std::optional<std::vector<QRVCatalogColumn>> candidates = readColumnsNamed(name);
  if (!candidates) return std::nullopt;
  if (const QRVCatalogColumn *column = findColumn(*candidates, name)) return QRVHRXColumnDescr{*column};
  QRVMsg::exception(QRV_ERROR, QRV_DATA_ACCESS, msg::noColumnInTable, {ivSchema, ivTable, name});
  return std::nullopt;
}

bool QRVHRXTableDescr::addColumn(const QRVString &name, QRV_FieldType type) {
  std::optional<QRVHRXColumnDescr> column = describeColumn(name);
  if (!column || !column->setFieldType(type)) return false;
  addColumn(std::move(*column));
  return true;
}

QRVHRXTableDescr::Names QRVHRXTableDescr::namesOf(const Columns &columns) {
  Names names;
  for (const QRVHRXColumnDescr &column : columns) names.push_back(column.name);
  return names;
}

// ---- Statements -------------------------------------------------------------------------------------------

std::string QRVHRXTableDescr::selectList() const {
  std::string list;
  // One pass for each kind, in the order of ivColumns within it: text A, numeric B and text C are
  // selected as B, A, C. Whoever fetches must count the columns in this order; the INSERT keeps
  // that of ivColumns.
  for (const QRV_FieldDataType kind : {QRV_REAL_DATA, QRV_TEXT_DATA}) {
    for (const QRVHRXColumnDescr &column : ivColumns)
      if (QRVField::fieldTypeToDataType(column.fieldType) == kind)
        append(list, asColumnExpression(column).view());
  }
  return ended(list);
}

const std::string &QRVHRXTableDescr::getSelectStmt(const std::optional<QRVString> &condition,
                                                   const std::optional<QRVString> &order) {
  // Once the text exists, the condition and order of later calls have no effect.
  if (ivSelectStmt.empty()) {
    std::string text = "SELECT " + selectList() + "FROM " + sqlName() + " ";
    if (condition) text.append(" WHERE ").append(enclosed(*condition));
    if (order) text.append(" ").append(enclosed(*order));
    ivSelectStmt = text + " FOR FETCH ONLY";
  }
  traceIssueAndLength("SELECT", ivSelectStmt);
  return ivSelectStmt;
}

const std::string &QRVHRXTableDescr::getCountStmt(const std::optional<QRVString> &condition) {
  if (ivCountStmt.empty()) {
    std::string text = "SELECT COUNT(*) FROM " + sqlName() + " ";
    // Needs no enclosed, as only a blank follows the condition.
    if (condition) text.append(" WHERE ").append(condition->view()).append(" ");
    ivCountStmt = std::move(text);
  }
  traceIssue("COUNT", ivCountStmt);
  return ivCountStmt;
}

// Values must be bound in the order of ivColumns. Two columns give the markers "?, ?".
std::string QRVHRXTableDescr::getInsertStmt() const {
  std::string names, markers;
  for (const QRVHRXColumnDescr &column : ivColumns) {
    append(names, asSQLIdentifier(column.name));
    append(markers, "?");
  }
  const std::string text =
      "INSERT INTO " + sqlName() + "  (" + ended(names) + " ) VALUES ( " + ended(markers) + ")";
  traceIssueAndLength("INSERT", text);
  return text;
}

std::optional<std::string> QRVHRXTableDescr::getDeleteStmt(const std::optional<QRVString> &condition) const {
  if (ivColumns.empty()) return std::nullopt;
  return deleteStatement(condition);
}

// ---- The dialect ------------------------------------------------------------------------------------------

QRVPDbManager &QRVHRXTableDescr::initPDbManager() {
  // The old manager goes before the new one is made, so references that manager() gave out earlier
  // end here.
  ivPDbManager.reset();
  qrvTraceStep("QRVHRXTableDescrCS::initPDbManager begin.");
  ivPDbManager = QRVPDbManager::create(
      ivDatabase, QRVPDbDialect::of(ivDatabase.productName(), ivDatabase.productRelease()));
  qrvTraceStep("QRVHRXTableDescrCS::initPDbManager end.");
  return *ivPDbManager;
}
