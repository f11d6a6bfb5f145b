// Category matrices are found by name, the first of several with the same one. Fields may go on naming a
// matrix that is gone: the definition of a task refuses such settings.
#include "QRVDMMiningSettings.h"
#include "QRVMessages.h"

short QRVDMMiningSettings::addCmx(const Text &name, const Text &table, const Text &actualCol,
                                  const Text &predictedCol, const Text &weightCol) {
  if (beginChange() < 0) return QRV_ERROR;
  // All five are tested before add, so a refused call leaves no half-filled matrix behind.
  if (!name || !table || !actualCol || !predictedCol || !weightCol) return refuse(msg::matrixArgumentNull);
  // Uses findCmx and not getCmxPosition, which would raise an error for a missing name, and here
  // that is the good case.
  if (findCmx(*name)) return refuse(msg::categoryMatrixExists);

  QRVCategoryMatrix &matrix = openMiningSettings().categoryMatrix.add();
  matrix.name.set(*name);
  // Only the name of the table and of its three columns are stored; the weights themselves are not
  // read here.
  QRVCategoryTable &columns = matrix.categoryTable.open();
  columns.tableName.set(*table);
  columns.actualValueCol.set(*actualCol);
  columns.predictedValueCol.set(*predictedCol);
  columns.weightCol.set(*weightCol);
  return 0;
}

short QRVDMMiningSettings::remCmx(const QRVString &name) {
  if (beginChange() < 0) return QRV_ERROR;
  const Position position = getCmxPosition(name);
  // getCmxPosition has raised the error already, so only the code is passed on.
  if (!position) return QRV_ERROR;
  // Positions count from 1 and the list from 0: the matrix at position 3 is removed at index 2.
  return openMiningSettings().categoryMatrix.remove(*position - 1);
}

QRVDMMiningSettings::Position QRVDMMiningSettings::getCmxPosition(const QRVString &name) const {
  if (parsedCheck() < 0) return std::nullopt;
  const Position position = findCmx(name);
  if (!position) return refuseAnswer(msg::noCategoryMatrix, {name});
  return position;
}

QRVDMMiningSettings::Text QRVDMMiningSettings::getCmxName(int32_t position) const {
  if (parsedCheck() < 0) return std::nullopt;
  // With two matrices, 1 and 2 are allowed, while 0 and 3 are refused. The test comes first
  // because the list is read at position - 1 below.
  if (position < 1 || position > getNOCmx()) return refuseAnswer(msg::noCategoryMatrixAtPosition, {position});
  const Text name = settings().categoryMatrix.get(position - 1).name.get();
  // A matrix without a name still has a position, so this refusal differs from the one for a wrong
  // position.
  if (!name) return refuseAnswer(msg::partMissingInElement, {"name", "CategoryMatrix"});
  return name;
}

QRVDMMiningSettings::Text QRVDMMiningSettings::getCmxTable(const QRVString &name) const {
  return getCmxColumn(name, &QRVCategoryTable::tableName, "table name");
}

QRVDMMiningSettings::Text QRVDMMiningSettings::getCmxActCol(const QRVString &name) const {
  return getCmxColumn(name, &QRVCategoryTable::actualValueCol, "actual value column");
}

QRVDMMiningSettings::Text QRVDMMiningSettings::getCmxPredCol(const QRVString &name) const {
  return getCmxColumn(name, &QRVCategoryTable::predictedValueCol, "predicted value column");
}

QRVDMMiningSettings::Text QRVDMMiningSettings::getCmxWeightCol(const QRVString &name) const {
  return getCmxColumn(name, &QRVCategoryTable::weightCol, "weight column");
}

// A matrix that is written out in the document has no table.
QRVDMMiningSettings::Text QRVDMMiningSettings::getCmxColumn(const QRVString &name,
                                                            QRVXMLText QRVCategoryTable::*column,
                                                            const char *words) const {
  const Position position = getCmxPosition(name);
  if (!position) return std::nullopt;
  // The member pointer picks which text of the table is read, so the four getters share the lookup
  // and its refusals. For a matrix without a table the text is absent, and the message then uses
  // the words of the getter, such as "weight column".
  const Text text = (settings().categoryMatrix.get(*position - 1).categoryTable.get().*column).get();
  if (!text) return refuseAnswer(msg::partMissingInElement, {words, "CategoryTable"});
  return text;
}
