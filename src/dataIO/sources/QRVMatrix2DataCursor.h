// Reads a square matrix as if it were a table. Its rows and columns have names, and each cell is a record
// with three fields: the name of its row, that of its column, and the value. The cells come row by row.
#pragma once

#include "QRVDMatrix.h"
#include "QRVMatrixCursor.h"

class QRV_EXPORT QRVMatrix2DataCursor : public QRVMatrixCursor {
public:
  // rc is negative when the matrix has not a row and a column for each category, which has been raised.
  QRVMatrix2DataCursor(short &rc, const QRVString &name, std::vector<QRVString> categories,
                       const QRVDMatrix<double> &matrix, QRV_CursorType type = QRV_CURSOR_PLAIN);

private:
  long getNbRecords() const override { return ivMatrix.getNbRows() * ivMatrix.getNbColumns(); }
  void setValues(long record) override;

  std::vector<QRVString> ivCategories;
  QRVDMatrix<double> ivMatrix;
  QRVCategoricalField *ivRow, *ivColumn;
  QRVNumericField *ivValue;
};
