/*
 * Builds the cursors and mappings that a task document describes. Mining data becomes a table
 * cursor with one column for each mining field, a name mapping a cursor over two columns, and a
 * category matrix a value mapping over either a table or weights written in the document. The
 * attributes are read and tested first, and a database cursor is made only from a complete
 * description. A failure comes back as null or as an empty list. Callers pass it on, and add a
 * message where they know more about the table concerned.
 */
#include "QRVTaskSources.h"

#include <algorithm>

#include "QRVDMatrixXML.h"
#include "QRVDMessages.h"
#include "QRVMatrix2DataCursor.h"
#include "QRVMessages.h"
#include "QRVTrace.h"

namespace {

using Columns = std::vector<QRVHRXDataCursorCS::Column>;
using TableCursor = std::unique_ptr<QRVHRXDataCursorCS>;
using NameMapping = std::unique_ptr<QRVDNameMapping>;
using ValueMapping = std::unique_ptr<QRVDValueMapping>;

void traceEntry(const char *operation) {
  QRVTRACE(QRV_DATA_ACCESS, QRVTRC_MOST, "Entering QRVMiningParameters::" << operation);
}
void traceName(const QRVString &name) {
  QRVTRACE(QRV_DATA_ACCESS, QRVTRC_MOST, "name=" << name);
}

// ---- Mining data ------------------------------------------------------------------------------------------

struct AliasedColumn {
  QRVString name, alias;
};
using AliasedColumns = std::vector<AliasedColumn>;

// The columns of the mining data; none after an error.
AliasedColumns readColumns(const QRVTaskElement &miningData) {
  AliasedColumns columns;
  for (const QRVTaskElement &element : miningData.all("Column")) {
    const std::optional<QRVString> name = element.name("name");
    if (!name) return taskFailure<AliasedColumns>(msg::miningDataIncomplete);
    // Neither a name nor an alias may occur twice. The unique alias means that the search in
    // readFields can find only one column.
    if (std::ranges::find(columns, *name, &AliasedColumn::name) != columns.end())
      return taskFailure<AliasedColumns>(msg::columnDefinedTwice, {*name});

    const std::optional<QRVString> alias = element.name("alias");
    if (!alias) return taskFailure<AliasedColumns>(msg::miningDataIncomplete);
    if (alias->isEmpty()) return taskFailure<AliasedColumns>(msg::columnAliasEmpty, {*name});
    if (std::ranges::find(columns, *alias, &AliasedColumn::alias) != columns.end())
      return taskFailure<AliasedColumns>(msg::columnAliasUsedTwice, {*alias});
    columns.push_back({*name, *alias});
  }
  // An empty list is the sign of an error for the caller, which raises no message itself. Mining
  // data without columns therefore has to raise one here.
  if (columns.empty()) return taskFailure<AliasedColumns>(msg::miningDataIncomplete);
  return columns;
}

// A mining field reads the column that has its name as alias.
struct MiningField {
  QRVString name;
  QRVHRXDataCursorCS::Column column;
};
using MiningFields = std::vector<MiningField>;

// Pairs each mining field with its column and keeps document order, on which newCursor relies when
// it matches fields by index. A bad field ends the reading, because skipping it would shift the
// ones behind it.
MiningFields readFields(const QRVTaskElement &logicalDataSpec, const AliasedColumns &columns) {
  MiningFields fields;
  for (const QRVTaskElement &element : logicalDataSpec.all("MiningField")) {
    const std::optional<QRVString> name = element.name("name");
    if (!name) return taskFailure<MiningFields>(msg::miningFieldIncomplete);
    if (name->isEmpty()) return taskFailure<MiningFields>(msg::miningFieldNameEmpty);
    const std::optional<QRVString> type = element.text("type");
    if (!type) return taskFailure<MiningFields>(msg::miningFieldIncomplete);
    const bool isNumerical = *type == "numerical";
    if (!isNumerical && *type != "categorical")
      return taskFailure<MiningFields>(msg::miningFieldTypeNotValid, {*type, *name});

    // The search goes by alias, not by column name: with name AGE_YRS and alias AGE, the field AGE
    // reads the column AGE_YRS. Columns that no field asks for do not get into the cursor.
    const auto column = std::ranges::find(columns, *name, &AliasedColumn::alias);
    if (column == columns.end()) return taskFailure<MiningFields>(msg::noColumnForField, {*name});
    fields.push_back({*name, {column->name, isNumerical ? QRV_NUMERIC : QRV_CATEGORICAL}});
  }
  if (fields.empty()) return taskFailure<MiningFields>(msg::miningFieldIncomplete);
  return fields;
}

// ---- Category matrices ------------------------------------------------------------------------------------

ValueMapping newValueMapping(std::unique_ptr<QRVDataSourceInput> source,
                             const QRVDataInput::Names &categories, const QRVString &number) {
  // The constructor reports through rc, and an object with a negative one is discarded. The
  // mapping takes over the source in either case.
  short rc = 0;
  auto mapping = std::make_unique<QRVDValueMapping>(rc, std::move(source), categories, number);
  // The move is needed: the conditional expression makes a new pointer, and a unique_ptr cannot be
  // copied into it.
  return rc < 0 ? nullptr : std::move(mapping);
}

// Reads weights that stand in the document itself. The categories give the size: three of them
// make a matrix of 3 by 3, with 9 weights.
ValueMapping newMatrixMapping(const QRVString &name, const QRVTaskElement &matrix,
                              const QRVArray<QRVString> &categories) {
  const long order = categories.numberOfElements();
  QRVDMatrix<double> weights(order, order);
  // A matrix with neither Array nor MatCell has no weights at all and is refused before loadXML is
  // tried.
  const bool isEmpty = matrix.all("Array").empty() && matrix.all("MatCell").empty();
  if (isEmpty || loadXML(weights, matrix.document(), matrix.node()) < 0)
    return taskFailure<ValueMapping>(msg::categoryMatrixNotReadable, {name});

  short rc = 0;
  auto cursor = std::make_unique<QRVMatrix2DataCursor>(
      rc, name, std::vector<QRVString>(categories.begin(), categories.end()), weights);
  // These names take the places that newTableMapping fills with its column names: two for the
  // categories, then one for the weight.
  return rc < 0 ? nullptr : newValueMapping(std::move(cursor), {"0", "1"}, "2");
}

ValueMapping newTableMapping(QRVHRXDatabaseDescrCS &database, const QRVString &name,
                             const QRVTaskElement &categoryTable) {
  // All four attributes are fetched before the test, so one message serves whichever of them is
  // missing.
  const std::optional<QRVTableLocator> table = categoryTable.table("tableName");
  const std::optional<QRVString> actual = categoryTable.name("actualValueCol"),
                                 predicted = categoryTable.name("predictedValueCol"),
                                 weight = categoryTable.name("weightCol");
  if (!table || !actual || !predicted || !weight)
    return taskFailure<ValueMapping>(msg::categoryMatrixIncomplete, {name});

  // The order is actual, predicted, weight. The weight names no type and so gets the default of
  // Column.
  const Columns columns = {{*actual, QRV_CATEGORICAL}, {*predicted, QRV_CATEGORICAL}, {*weight}};
  auto cursor = newTableCursor(database, name, *table, columns);
  if (!cursor)
    return taskFailure<ValueMapping>(msg::categoryMatrixTableNotUsable,
                                     {name, table->text(), *actual, *predicted, *weight});
  return newValueMapping(std::move(cursor), {*actual, *predicted}, *weight);
}

}  // namespace

// The common way to a cursor over a table, for mining data, name mappings and category matrices.
// It raises no message of its own when rc is negative: the callers do that, as they know what the
// table was for.
TableCursor newTableCursor(QRVHRXDatabaseDescrCS &database, const QRVString &name,
                           const QRVTableLocator &table, const Columns &columns) {
  short rc = 0;
  auto cursor = std::make_unique<QRVHRXDataCursorCS>(rc, name, database, table.schema, table.table, columns);
  return rc < 0 ? nullptr : std::move(cursor);
}

short refuseMiningData(const QRVInsert &table) {
  // The text of the current error becomes an insert of the new one, so it is fetched before
  // qrvRefuse is called. Without a message object, or with an empty text, the fixed sentence
  // stands in.
  const QRVMsg *messaging = QRVMsg::getInstance();
  const std::string_view reason = messaging ? messaging->currentError().withoutNumber() : "";
  return qrvRefuse(msg::miningDataNotUsable,
                   {table, reason.empty() ? "The mining data cannot be read." : reason});
}

// Works from the table name through columns and fields to the cursor, and sets the filter and the
// aliases last, when the cursor exists.
TableCursor newMiningDataXML(QRVHRXDatabaseDescrCS &database, const QRVTaskElement &miningData,
                             const QRVTaskElement &logicalDataSpec) {
  traceEntry("newMiningDataXML");
  // A missing name is no error here and becomes an empty one. findMiningData has already insisted
  // on a name where data is looked up by it.
  const QRVString name = miningData.name("name").value_or("");
  traceName(name);
  const std::optional<QRVTableLocator> table = miningData.table("tableName");
  if (!table) return taskFailure<TableCursor>(msg::miningDataIncomplete);
  const AliasedColumns columns = readColumns(miningData);
  // No message is needed here or after readFields, since both have raised one before they return
  // an empty list.
  if (columns.empty()) return nullptr;
  const MiningFields fields = readFields(logicalDataSpec, columns);
  if (fields.empty()) return nullptr;

  Columns cursorColumns;
  // The cursor gets its columns in the order of the fields, which lets the loop at the end set the
  // aliases by index.
  for (const MiningField &field : fields) cursorColumns.push_back(field.column);
  QRVTRACE(QRV_DATA_ACCESS, QRVTRC_ALL, "Before creating a HRX data cursor out of MiningData");
  auto cursor = newTableCursor(database, name, *table, cursorColumns);
  QRVTRACE(QRV_DATA_ACCESS, QRVTRC_ALL,
           "Creating a HRX data cursor out of MiningData returned " << (cursor ? 0 : QRV_ERROR));
  if (!cursor) {
    refuseMiningData(table->text());
    return nullptr;
  }

  const std::optional<QRVString> condition = miningData.name("whereClause");
  // The clause is read with name, which removes trailing blanks, so one made of blanks alone
  // counts as none.
  if (condition && !condition->isEmpty()) cursor->setWhereClause(condition);
  // The cursor was made with column names. Here each of its fields gets the name of its mining
  // field.
  for (size_t i = 0; i < fields.size(); ++i) cursor->getFields()[i]->setAlias(fields[i].name);
  return cursor;
}

NameMapping newNameMappingXML(QRVHRXDatabaseDescrCS &database, const QRVTaskElement &nameMapping) {
  traceEntry("newNameMappingXML");
  const std::optional<QRVString> name = nameMapping.name("name"), value = nameMapping.name("valueCol"),
                                 displayValue = nameMapping.name("displayValueCol");
  const std::optional<QRVTableLocator> table = nameMapping.table("tableName");
  // The name itself may be what is missing, so the message reads the attribute again and falls
  // back to an empty text.
  if (!name || !table || !value || !displayValue)
    return taskFailure<NameMapping>(msg::nameMappingIncomplete, {nameMapping.text("name").value_or("")});
  traceName(*name);

  // Value and display value are both read as categories, whatever the column holds.
  auto cursor =
      newTableCursor(database, *name, *table, {{*value, QRV_CATEGORICAL}, {*displayValue, QRV_CATEGORICAL}});
  if (!cursor)
    return taskFailure<NameMapping>(msg::nameMappingTableNotUsable,
                                    {*name, table->text(), *value, *displayValue});
  short rc = 0;
  auto mapping = std::make_unique<QRVDNameMapping>(rc, std::move(cursor), *value, *displayValue);
  return rc < 0 ? nullptr : std::move(mapping);
}

// Accepts two layouts: MiningCategories followed by the element with the weights, or that element
// alone as the first child.
ValueMapping newValueMappingXML(QRVHRXDatabaseDescrCS &database, const QRVTaskElement &categoryMatrix) {
  traceEntry("newValueMappingXML");
  const std::optional<QRVString> name = categoryMatrix.name("name");
  if (!name) return taskFailure<ValueMapping>(msg::categoryMatrixIncomplete);
  traceName(*name);

  // The element behind the categories says where the weights are; a table needs no categories.
  std::unique_ptr<QRVArray<QRVString>> categories;
  const QRVTaskElement list = categoryMatrix.child("MiningCategories");
  // The categories stay null when there is no list, which is tested further down. A list that is
  // there but cannot be read is an error at once.
  if (list && list.document().getContentArray(list.node(), categories, "") < 0)
    return taskFailure<ValueMapping>(msg::categoryMatrixNotReadable, {*name});
  // With a list the body is the element right behind it, otherwise the first child. A lone
  // CategoryTable is found in the second way.
  const QRVTaskElement body = list ? list.next() : categoryMatrix.firstChild();
  if (!body) return taskFailure<ValueMapping>(msg::categoryMatrixIncomplete, {*name});

  // The table comes before the test for categories because it does without them; if a list was
  // given too, it is not used.
  if (body.is("CategoryTable")) return newTableMapping(database, *name, body);
  if (!body.is("Matrix")) return taskFailure<ValueMapping>(msg::categoryMatrixNotReadable, {*name});
  // A matrix cannot do without the list, which gives both its size and the names of its rows and
  // columns.
  if (!categories) return taskFailure<ValueMapping>(msg::categoryMatrixIncomplete, {*name});
  return newMatrixMapping(*name, body, *categories);
}
