#include "QRVTaskSources.h"

#include <algorithm>

#include "QRVDMatrixXML.h"
#include "QRVMatrix2DataCursor.h"
#include "QRVTrace.h"

namespace {

using Columns = std::vector<QRVHRXDataCursorCS::Column>;

void traceEntry(const char *operation) {
  QRVTRACE(QRV_DATA_ACCESS, QRVTRC_MOST, "Entering QRVMiningParameters::" << operation);
}
void traceName(const QRVString &name) {
  QRVTRACE(QRV_DATA_ACCESS, QRVTRC_MOST, "name=" << name);
}

// Null when the table cannot be read so, which has been raised.
std::unique_ptr<QRVHRXDataCursorCS> newTableCursor(QRVHRXDatabaseDescrCS &database, const QRVString &name,
                                                   const QRVTableLocator &table, const Columns &columns) {
  short rc = 0;
  auto cursor = std::make_unique<QRVHRXDataCursorCS>(rc, name, database, table.schema, table.table, columns);
  return rc < 0 ? nullptr : std::move(cursor);
}

// ---- Mining data ------------------------------------------------------------------------------------------

struct AliasedColumn {
  QRVString name, alias;
};

// The columns of the mining data; none after an error.
std::vector<AliasedColumn> readColumns(const QRVTaskElement &miningData) {
  std::vector<AliasedColumn> columns;
  for (const QRVTaskElement &element : miningData.all("Column")) {
    const std::optional<QRVString> name = element.name("name");
    if (!name) return taskError(2620);
    if (std::ranges::find(columns, *name, &AliasedColumn::name) != columns.end())
      return taskError(2622, {*name});

    const std::optional<QRVString> alias = element.name("alias");
    if (!alias) return taskError(2620);
    if (alias->isEmpty()) return taskError(2624, {*name});
    if (std::ranges::find(columns, *alias, &AliasedColumn::alias) != columns.end())
      return taskError(2623, {*alias});
    columns.push_back({*name, *alias});
  }
  if (columns.empty()) return taskError(2620);
  return columns;
}

// A mining field reads the column that has its name as alias.
struct MiningField {
  QRVString name;
  QRVHRXDataCursorCS::Column column;
};

std::vector<MiningField> readFields(const QRVTaskElement &logicalDataSpec,
                                    const std::vector<AliasedColumn> &columns) {
  std::vector<MiningField> fields;
  for (const QRVTaskElement &element : logicalDataSpec.all("MiningField")) {
    const std::optional<QRVString> name = element.name("name");
    if (!name) return taskError(2625);
    if (name->isEmpty()) return taskError(2626);
    const std::optional<QRVString> type = element.text("type");
    if (!type) return taskError(2625);
    const bool isNumerical = *type == "numerical";
    if (!isNumerical && *type != "categorical") return taskError(2627, {*type, *name});

    const auto column = std::ranges::find(columns, *name, &AliasedColumn::alias);
    if (column == columns.end()) return taskError(2628, {*name});
    fields.push_back({*name, {column->name, isNumerical ? QRV_NUMERIC : QRV_CATEGORICAL}});
  }
  if (fields.empty()) return taskError(2625);
  return fields;
}

// ---- Category matrices ------------------------------------------------------------------------------------

std::unique_ptr<QRVDataSourceInput> newMatrixCursor(const QRVString &name, const QRVTaskElement &matrix,
                                                    const QRVArray<QRVString> &categories) {
  const long order = categories.numberOfElements();
  QRVDMatrix<double> weights(order, order);
  const bool isEmpty = matrix.all("Array").empty() && matrix.all("MatCell").empty();
  if (isEmpty || loadXML(weights, matrix.document(), matrix.node()) < 0) return taskError(2606, {name});

  short rc = 0;
  auto cursor = std::make_unique<QRVMatrix2DataCursor>(
      rc, name, std::vector<QRVString>(categories.begin(), categories.end()), std::move(weights));
  return rc < 0 ? nullptr : std::move(cursor);
}

std::unique_ptr<QRVDataSourceInput> newCategoryTableCursor(QRVHRXDatabaseDescrCS &database,
                                                           const QRVString &name,
                                                           const QRVTaskElement &categoryTable) {
  const std::optional<QRVTableLocator> table = categoryTable.table("tableName");
  const std::optional<QRVString> actual = categoryTable.name("actualValueCol"),
                                 predicted = categoryTable.name("predictedValueCol"),
                                 weight = categoryTable.name("weightCol");
  if (!table || !actual || !predicted || !weight) return taskError(2605, {name});

  const Columns columns = {{*actual, QRV_CATEGORICAL}, {*predicted, QRV_CATEGORICAL}, {*weight}};
  auto cursor = newTableCursor(database, name, *table, columns);
  if (!cursor) return taskError(2607, {name, table->text(), *actual, *predicted, *weight});
  return cursor;
}

}  // namespace

std::unique_ptr<QRVHRXDataCursorCS> newMiningDataXML(QRVHRXDatabaseDescrCS &database,
                                                     const QRVTaskElement &miningData,
                                                     const QRVTaskElement &logicalDataSpec) {
  traceEntry("newMiningDataXML");
  const QRVString name = miningData.name("name").value_or("");
  traceName(name);
  const std::optional<QRVTableLocator> table = miningData.table("tableName");
  if (!table) return taskError(2620);
  const std::vector<AliasedColumn> columns = readColumns(miningData);
  if (columns.empty()) return nullptr;
  const std::vector<MiningField> fields = readFields(logicalDataSpec, columns);
  if (fields.empty()) return nullptr;

  Columns cursorColumns;
  for (const MiningField &field : fields) cursorColumns.push_back(field.column);
  auto cursor = newTableCursor(database, name, *table, cursorColumns);
  if (!cursor) return taskError(2621, {table->text()});

  const std::optional<QRVString> condition = miningData.name("whereClause");
  if (condition && !condition->isEmpty()) cursor->setWhereClause(condition);
  for (size_t i = 0; i < fields.size(); ++i) cursor->getFields()[i]->setAlias(fields[i].name);
  return cursor;
}

std::unique_ptr<QRVDNameMapping> newNameMappingXML(QRVHRXDatabaseDescrCS &database,
                                                   const QRVTaskElement &nameMapping) {
  traceEntry("newNameMappingXML");
  const std::optional<QRVString> name = nameMapping.name("name"), value = nameMapping.name("valueCol"),
                                 displayValue = nameMapping.name("displayValueCol");
  const std::optional<QRVTableLocator> table = nameMapping.table("tableName");
  if (!name || !table || !value || !displayValue)
    return taskError(2600, {nameMapping.text("name").value_or("")});
  traceName(*name);

  auto cursor =
      newTableCursor(database, *name, *table, {{*value, QRV_CATEGORICAL}, {*displayValue, QRV_CATEGORICAL}});
  if (!cursor) return taskError(2601, {*name, table->text(), *value, *displayValue});
  return std::make_unique<QRVDNameMapping>(std::move(cursor));
}

std::unique_ptr<QRVDValueMapping> newValueMappingXML(QRVHRXDatabaseDescrCS &database,
                                                     const QRVTaskElement &categoryMatrix) {
  traceEntry("newValueMappingXML");
  const std::optional<QRVString> name = categoryMatrix.name("name");
  if (!name) return taskError(2605);
  traceName(*name);

  // The element behind the categories says where the weights are; a table needs no categories.
  std::unique_ptr<QRVArray<QRVString>> categories;
  const QRVTaskElement list = categoryMatrix.child("MiningCategories");
  if (list && list.document().getContentArray(list.node(), categories, "") < 0)
    return taskError(2606, {*name});
  const QRVTaskElement body = list ? list.next() : categoryMatrix.firstChild();
  if (!body) return taskError(2605, {*name});

  std::unique_ptr<QRVDataSourceInput> source;
  if (body.is("CategoryTable")) {
    source = newCategoryTableCursor(database, *name, body);
  } else if (!body.is("Matrix")) {
    return taskError(2606, {*name});
  } else if (!categories) {
    return taskError(2605, {*name});
  } else {
    source = newMatrixCursor(*name, body, *categories);
  }
  return source ? std::make_unique<QRVDValueMapping>(std::move(source)) : nullptr;
}
