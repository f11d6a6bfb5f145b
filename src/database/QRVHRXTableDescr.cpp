#include "QRVHRXTableDescr.h"

#include <algorithm>

#include "QRVMsg.h"
#include "QRVNumber.h"
#include "QRVSqlName.h"

namespace {

void append(std::string &list, std::string_view entry) {
  if (!list.empty()) list += ", ";
  list += entry;
}

// Shows a statement in the trace before somebody runs it.
std::string issued(const std::string &kind, std::string statement) {
  QRVMsg::trace(QRV_DATA_ACCESS, 1, 2099, {kind + " statement being issued:"});
  QRVMsg::trace(QRV_DATA_ACCESS, 1, 2099, {statement});
  return statement;
}

std::string issuedWithLength(const std::string &kind, std::string statement) {
  statement = issued(kind, std::move(statement));
  QRVMsg::trace(QRV_DATA_ACCESS, 1, 2099,
                {"Length of " + kind + " stmt: " + std::to_string(statement.size()) + " bytes."});
  return statement;
}

}  // namespace

bool QRVHRXTableDescr::setName(const QRVString &schema, const QRVString &table) {
  ivSchema = schema;
  ivTable = table;
  return setSchema();
}

// ---- Columns ----------------------------------------------------------------------------------------------

std::optional<std::vector<QRVCatalogColumn>> QRVHRXTableDescr::readTable() const {
  std::optional<std::vector<QRVCatalogColumn>> catalog = readColumns();
  if (!catalog || !catalog->empty()) return catalog;
  QRVMsg::exception(QRV_ERROR, QRV_DATA_ACCESS, 2305, {ivSchema, ivTable});
  return std::nullopt;
}

bool QRVHRXTableDescr::hasColumns() const {
  if (ivColumns.empty()) QRVMsg::exception(QRV_ERROR, QRV_DATA_ACCESS, 2306, {0});
  return !ivColumns.empty();
}

bool QRVHRXTableDescr::addAllColumns() {
  ivColumns.clear();
  const auto catalog = readTable();
  if (!catalog) return false;
  for (const QRVCatalogColumn &column : *catalog) {
    QRVHRXColumnDescr description{column};
    if (description.setFieldType(QRV_FROM_COLUMN)) ivColumns.push_back(std::move(description));
  }
  return hasColumns();
}

bool QRVHRXTableDescr::addColumns(std::span<const Column> wanted) {
  ivColumns.clear();
  const auto catalog = readTable();
  if (!catalog) return false;
  for (const auto &[name, type] : wanted) {
    const auto column = std::ranges::find(
        *catalog, qrvRemoveTrailingBlanks(name.view()),
        [](const auto &candidate) { return qrvRemoveTrailingBlanks(candidate.name.view()); });
    if (column == catalog->end()) {
      QRVMsg::exception(QRV_ERROR, QRV_DATA_ACCESS, 2308, {ivSchema, ivTable, name});
      return false;
    }
    if (!ivColumns.emplace_back(QRVHRXColumnDescr{*column}).setFieldType(type)) return false;
  }
  return hasColumns();
}

// ---- Statements -------------------------------------------------------------------------------------------

std::string QRVHRXTableDescr::getSelectStmt(const std::optional<QRVString> &condition,
                                            const std::optional<QRVString> &order) const {
  std::string numbers, texts;
  for (const QRVHRXColumnDescr &column : ivColumns)
    append(qrvIsNumeric(column.fieldType) ? numbers : texts, asColumnExpression(column).view());
  if (!texts.empty()) append(numbers, texts);
  std::string text = "SELECT " + numbers + " FROM " + asSQLIdentifier(ivSchema, ivTable).c_str() + " ";
  if (condition) text.append(" WHERE ").append(condition->view());
  if (order) text.append(" ").append(order->view());
  return issuedWithLength("SELECT", text + " FOR FETCH ONLY");
}

std::string QRVHRXTableDescr::getCountStmt(const std::optional<QRVString> &condition) const {
  std::string text = std::string("SELECT COUNT(*) FROM ") + asSQLIdentifier(ivSchema, ivTable).c_str() + " ";
  if (condition) text.append(" WHERE ").append(condition->view()).append(" ");
  return issued("COUNT", text);
}

std::string QRVHRXTableDescr::getInsertStmt() const {
  std::string names, markers;
  for (const QRVHRXColumnDescr &column : ivColumns) {
    append(names, asSQLIdentifier(column.name).view());
    append(markers, "?");
  }
  return issuedWithLength("INSERT", std::string("INSERT INTO ") + asSQLIdentifier(ivSchema, ivTable).c_str() +
                                        "  (" + names + "  ) VALUES ( " + markers + " )");
}

QRVPDbManager &QRVHRXTableDescr::initPDbManager() {
  ivPDbManager.reset();
  QRVMsg::trace(QRV_DATA_ACCESS, 1, 2099, {"QRVHRXTableDescrCS::initPDbManager begin."});
  ivPDbManager = QRVPDbManager::create(
      ivDatabase, QRVPDbDialect::of(ivDatabase.productName(), ivDatabase.productRelease()));
  QRVMsg::trace(QRV_DATA_ACCESS, 1, 2099, {"QRVHRXTableDescrCS::initPDbManager end."});
  return *ivPDbManager;
}
