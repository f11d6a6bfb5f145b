/*
 * Presents a square matrix as a table: the constructor makes the three fields and checks the size,
 * and setValues works out the cell from the record's number, which the base class counts up.
 */
#include "QRVMatrix2DataCursor.h"

#include "QRVDMessages.h"
#include "QRVMessages.h"

namespace {

constexpr long ValueWidth = 16;

template <class Field>
std::unique_ptr<Field> newField(long position, QRV_FieldType type, long width) {
  // The fields are named 0, 1 and 2, after their positions.
  return std::make_unique<Field>(QRVString::fromInt(position), type,
                                 std::make_unique<QRVMatrixFieldDescr>(width, position));
}

}  // namespace

QRVMatrix2DataCursor::QRVMatrix2DataCursor(short &rc, const QRVString &name,
                                           std::vector<QRVString> categories,
                                           const QRVDMatrix<double> &matrix, QRV_CursorType type)
    : QRVMatrixCursor(name, type), ivCategories(std::move(categories)), ivMatrix(matrix) {
  long width = 0;
  for (QRVString &category : ivCategories)
    width = std::max<long>(width, category.stripTrailingBlanks().length());
  ivRow = &addField(newField<QRVCategoricalField>(0, QRV_CATEGORICAL, width));
  ivColumn = &addField(newField<QRVCategoricalField>(1, QRV_CATEGORICAL, width));
  ivValue = &addField(newField<QRVNumericField>(2, QRV_NUMERIC, ValueWidth));

  const long order = std::ssize(ivCategories), rows = ivMatrix.getNbRows(), columns = ivMatrix.getNbColumns();
  // Without categories an empty matrix fits; it has no records, so setValues never divides by its
  // zero columns.
  const bool fits = rows == order && columns == order;
  rc = fits ? 0 : qrvRefuse(msg::matrixSizeDoesNotFit, {order, rows, columns, name});
}

void QRVMatrix2DataCursor::setValues(long record) {
  // With 3 columns, record 5 is in row 1 and column 2, both counted from 0.
  const long row = record / ivMatrix.getNbColumns(), column = record % ivMatrix.getNbColumns();
  ivRow->setValue(ivCategories[row].view());
  ivColumn->setValue(ivCategories[column].view());
  ivValue->setValue(ivMatrix.getElement(row, column));
}
