/*
 * Keeps the description of a table that serves as mining data: its name, its columns with their
 * aliases, and a condition on its rows. Columns arrive as a piece of XML, which setColumns parses
 * in a second object and checks before it stores them. The alias of a column is the name of its
 * field, so genLogDataSpec and qrvFieldsFor build the fields from the aliases and SQL types.
 */
#include "QRVDMMiningData.h"

#include <set>

namespace {

QRVString aliasOf(const QRVColumn &column) {
  const std::optional<QRVString> alias = column.alias.get();
  return alias ? *alias : column.name.get().value_or("");
}

}  // namespace

// Of a task this is the training data.
short QRVDMMiningData::completeParse() {
  if (ivDocument.miningTask.contains()) {
    ivDocument.miningData.set(ivDocument.miningTask.get(0).miningData.get(0));
    ivDocument.miningTask.reset();
  }
  return 0;
}

short QRVDMMiningData::defMiningData(const QRVString &tableName) {
  QRVMiningData &data = ivDocument.miningData.open();
  // The columns described the table named before, so they go when a table is named.
  data.column.reset();
  data.tableName.set(tableName);
  return 0;
}

// The text holds bare column elements, so it is wrapped in a temporary MiningData element to make
// it a document that can be parsed.
short QRVDMMiningData::setColumns(const QRVString &columns) {
  short rc = 0;
  QRVDMMiningData given(rc, *this, R"(<MiningData name="tmp" tableName="tmp">)" + columns + " </MiningData>");
  if (rc < 0 || given.parse() < 0) return refuse(1106);

  // The changes are made on a copy, so a refusal leaves the stored columns as they were.
  QRVMiningData data = ivDocument.miningData.get();
  data.column = given.ivDocument.miningData.get().column;
  std::set<QRVString> taken;
  for (QRVColumn &column : data.column) {
    const QRVString name = column.name.get().value_or("");
    const QRVString alias = aliasOf(column);
    // Names and aliases share one set, and both are looked up before either is inserted, so a
    // column may have its own name as alias. After column A without an alias, a column B with
    // alias A is refused.
    if (taken.contains(name) || taken.contains(alias)) return refuse(1106);
    taken.insert({name, alias});
    // The alias is written out even when it equals the name, because QRVDMMiningTask::test looks
    // columns up by this attribute alone.
    column.alias.set(alias);
  }
  if (!data.compliesToDTD()) return refuse(1106);
  ivDocument.miningData.set(std::move(data));
  return 0;
}

short QRVDMMiningData::setWhereClause(const std::optional<QRVString> &condition) {
  QRVMiningData &data = ivDocument.miningData.open();
  condition ? data.whereClause.set(*condition) : data.whereClause.reset();
  return 0;
}

short QRVDMMiningData::setFldAlias(const QRVString &column, const std::optional<QRVString> &alias) {
  auto &columns = ivDocument.miningData.open().column;
  QRVColumn *found = columns.find(column);
  if (!found) return refuse(1105, {column});
  for (const QRVColumn &other : columns) {
    if (alias && (other.name.get() == *alias || aliasOf(other) == *alias))
      return refuse(1101, {*alias, column});
  }
  // Without an alias the column gets its own name back.
  found->alias.set(alias.value_or(column));
  return 0;
}

std::optional<QRVString> QRVDMMiningData::getWhereClause() const {
  return ivDocument.miningData.get().whereClause.get();
}

int32_t QRVDMMiningData::getNOColumns() const {
  return static_cast<int32_t>(ivDocument.miningData.get().column.get().size());
}

std::optional<QRVString> QRVDMMiningData::getColumnName(int32_t position) const {
  return nameAt(ivDocument.miningData.get().column, position, 1103);
}

std::optional<QRVString> QRVDMMiningData::getFldAlias(const QRVString &column) const {
  const QRVColumn *found = ivDocument.miningData.get().column.find(column);
  if (!found) return refuse(1105, {column}), std::nullopt;
  return aliasOf(*found);
}

std::optional<QRVDMXml> QRVDMMiningData::genLogDataSpec() const {
  if (getNOColumns() == 0) return refuse(1102), std::nullopt;
  return QRVDMXml::of(qrvFieldsFor(ivDocument.miningData.get(), QRVMiningField::CATEGORICAL));
}

// Makes one field for each column, in the same order. A type from SMALLINT on gives a numerical
// field, a lower one a categorical field, and the caller decides about columns without a type.
QRVLogicalDataSpec qrvFieldsFor(const QRVMiningData &data, QRVMiningField::Type ofUnknownType) {
  QRVLogicalDataSpec spec;
  for (const QRVColumn &column : data.column.get()) {
    const std::optional<int32_t> sqlType = column.sqlType.get();
    QRVMiningField &field = spec.miningField.add();
    field.name.set(aliasOf(column));
    field.type.set(!sqlType                          ? ofUnknownType
                   : *sqlType >= QRVColumn::SMALLINT ? QRVMiningField::NUMERICAL
                                                     : QRVMiningField::CATEGORICAL);
  }
  return spec;
}
