#include "QRVMatrix2DataCursor.h"

#include "QRVMsg.h"

QRVMatrix2DataCursor::QRVMatrix2DataCursor(short &rc, const QRVString &name,
                                           std::vector<QRVString> categories, QRVDMatrix<double> matrix)
    : QRVDataSourceInput(name),
      ivCategories(std::move(categories)),
      ivMatrix(std::move(matrix)),
      ivRow(addField(std::make_unique<QRVCategoricalField>("0"))),
      ivColumn(addField(std::make_unique<QRVCategoricalField>("1"))),
      ivValue(addField(std::make_unique<QRVNumericField>("2"))) {
  for (QRVString &category : ivCategories) category.stripTrailingBlanks();
  const long order = std::ssize(ivCategories), rows = ivMatrix.getNbRows(), columns = ivMatrix.getNbColumns();
  const bool fits = rows == order && columns == order;
  rc = fits ? 0 : QRVMsg::exception(QRV_ERROR, QRV_DATA_ACCESS, 2609, {order, rows, columns, name});
}

bool QRVMatrix2DataCursor::getNextRecord2() {
  if (ivNextCell == getInputSize()) {
    ivState = END_OF_DATA;
    return false;
  }
  const long row = ivNextCell / ivMatrix.getNbColumns(), column = ivNextCell % ivMatrix.getNbColumns();
  ++ivNextCell;
  ivRow.setValue(ivCategories[row].view());
  ivColumn.setValue(ivCategories[column].view());
  ivValue.setValue(ivMatrix.getElement(row, column));
  return true;
}

bool QRVMatrix2DataCursor::skipRecord2(long count) {
  if (count > getInputSize() - ivNextCell) return false;
  ivNextCell += count;
  return true;
}
