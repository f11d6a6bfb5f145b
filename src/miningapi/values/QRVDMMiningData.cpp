/*
 * Keeps the description of a table to be mined: its name, its columns with their aliases, and a
 * condition on its rows. All of it is in the document of the base class, and completeParse lifts
 * the data out of a task so that the other methods find it in one place. Setters pass beginChange
 * before they touch the document and stop when it is negative. The lookups by name and by alias
 * guard new aliases, and genLogDataSpec hands the columns to qrvFieldsFor to make mining fields of
 * them.
 */
#include "QRVDMMiningData.h"

#include <set>

#include "QRVMessages.h"

namespace {

// Gives an empty string for a column that has neither alias nor name.
QRVString aliasOf(const QRVColumn &column) {
  const std::optional<QRVString> alias = column.alias.get();
  return alias ? *alias : column.name.get().value_or("");
}

}  // namespace

QRVDMValue::ParseRules QRVDMMiningData::parseRules() const {
  return {.emptyValue = "<DataMining><MiningData/></DataMining>", .tracesResult = false};
}

// Takes the training data out of the text of a task.
short QRVDMMiningData::completeParse() {
  if (ivDocument.miningTask.contains()) {
    // The copy comes before the reset, because its source lies inside the task.
    ivDocument.miningData.set(ivDocument.miningTask.get(0).miningData.get(0));
    ivDocument.miningTask.reset();
  }
  return 0;
}

short QRVDMMiningData::defMiningData(const QRVString &tableName) {
  if (beginChange() < 0) return QRV_ERROR;
  QRVMiningData &data = openMiningData();
  data.column.reset();
  data.tableName.set(tableName);
  return 0;
}

short QRVDMMiningData::setColumns(const QRVString &columns) {
  if (beginChange() < 0) return QRV_ERROR;
  short rc = 0;
  // The list is only a fragment, so it gets a MiningData element around it and is parsed as a
  // value of its own. The name "tmp" goes no further, as only the columns are taken from that
  // value.
  QRVDMMiningData given(rc, *this, R"(<MiningData name="tmp" tableName="tmp">)" + columns + " </MiningData>");
  if (rc < 0 || given.parse() < 0) return refuse(msg::columnListNotValid);

  // Changes a copy, so that a refusal further down leaves the columns in the document as they
  // were.
  QRVMiningData data = ivDocument.miningData.get();
  data.column = given.ivDocument.miningData.get().column;
  std::set<QRVString> taken;
  for (QRVColumn &column : data.column) {
    const QRVString name = column.name.get().value_or("");
    const QRVString alias = aliasOf(column);
    // Both are looked up before either is inserted, so a column whose alias is its own name
    // doesn't clash with itself. With A under the alias B, a later column B is refused, since B is
    // taken by then.
    if (taken.contains(name) || taken.contains(alias)) return refuse(msg::columnListNotValid);
    taken.insert({name, alias});
    column.alias.set(alias);
  }
  if (!data.compliesToDTD()) return refuse(msg::columnListNotValid);
  ivDocument.miningData.set(std::move(data));
  return 0;
}

short QRVDMMiningData::setWhereClause(const Text &condition) {
  if (beginChange() < 0) return QRV_ERROR;
  assign(openMiningData().whereClause, condition);
  return 0;
}

short QRVDMMiningData::setFldAlias(const QRVString &column, const Text &alias) {
  if (beginChange() < 0) return QRV_ERROR;
  QRVColumn *found = openMiningData().column.find(column);
  if (!found) return refuse(msg::noColumnInMiningData, {column});
  if (alias && (findCol(*alias) || findAlias(*alias))) return refuse(msg::aliasInUse, {*alias, column});
  // Without an alias the name is written as the alias. That needs no lookup, as no other column
  // may go by this name.
  found->alias.set(alias.value_or(column));
  return 0;
}

std::optional<QRVString> QRVDMMiningData::getWhereClause() const {
  return getMiningData().whereClause.get();
}

int32_t QRVDMMiningData::getNOColumns() const {
  return static_cast<int32_t>(getMiningData().column.get().size());
}

std::optional<QRVString> QRVDMMiningData::getColumnName(int32_t position) const {
  return nameAt(ivDocument.miningData.get().column, position, msg::noColumnAtPosition);
}

std::optional<QRVString> QRVDMMiningData::getFldAlias(const QRVString &column) const {
  if (parsedCheck() < 0) return std::nullopt;
  const QRVColumn *found = ivDocument.miningData.get().column.find(column);
  if (!found) return refuseAnswer(msg::noColumnInMiningData, {column});
  return aliasOf(*found);
}

std::optional<QRVDMXml> QRVDMMiningData::genLogDataSpec() const {
  if (parsedCheck() < 0) return std::nullopt;
  if (getNOColumns() == 0) return refuseAnswer(msg::miningDataWithoutColumns);
  return QRVDMXml::of(qrvFieldsFor(ivDocument.miningData.get(), QRVMiningField::CATEGORICAL));
}

std::optional<int32_t> QRVDMMiningData::findCol(const QRVString &name) const {
  return getMiningData().column.positionOf(name);
}

std::optional<int32_t> QRVDMMiningData::findAlias(const QRVString &alias) const {
  int32_t position = 0;
  for (const QRVColumn &column : getMiningData().column.get()) {
    ++position;
    // A column with an alias isn't found by its name here. With A under the alias X and then a
    // plain B, "A" gives nothing, "X" gives 1 and "B" gives 2.
    if ((column.alias.contains() ? column.alias : column.name).get() == alias) return position;
  }
  return std::nullopt;
}

short QRVDMMiningData::test() const {
  if (parsedCheck() < 0) return QRV_ERROR;
  return testOf(ivDocument.miningData);
}

QRVLogicalDataSpec qrvFieldsFor(const QRVMiningData &data, QRVMiningField::Type ofUnknownType) {
  QRVLogicalDataSpec spec;
  for (const QRVColumn &column : data.column.get()) {
    const std::optional<int32_t> sqlType = column.sqlType.get();
    QRVMiningField &field = spec.miningField.add();
    field.name.set(aliasOf(column));
    if (!sqlType) {
      field.type.set(ofUnknownType);
    } else {
      // Relies on the order of the type codes: SMALLINT and those above it count as numbers, those
      // below it as categories.
      field.type.set(*sqlType >= QRVColumn::SMALLINT ? QRVMiningField::NUMERICAL
                                                     : QRVMiningField::CATEGORICAL);
    }
  }
  return spec;
}
