// Reads a square matrix as if it were a table. Its rows and columns have names, and each cell is a record
// with three fields: the name of its row, that of its column, and the value. The cells come row by row.
#pragma once

#include "QRVDMatrix.h"
#include "QRVDataInput.h"

class QRV_EXPORT QRVMatrix2DataCursor : public QRVDataSourceInput {
public:
  // rc is negative when the matrix has not a row and a column for each category, which has been raised.
  QRVMatrix2DataCursor(short &rc, const QRVString &name, std::vector<QRVString> categories,
                       QRVDMatrix<double> matrix);

  InputType getInputType() const override { return MATRIX_CURSOR; }
  BaseTableType getBaseTableType() const override { return MATRIX; }
  long getInputSize() override { return ivMatrix.getNbRows() * ivMatrix.getNbColumns(); }

private:
  short open2() override { return rewind2(); }
  bool getNextRecord2() override;
  bool skipRecord2(long count) override;
  short rewind2() override {
    ivNextCell = 0;
    ivState = OPEN;
    return 0;
  }
  void close2() override {}

  std::vector<QRVString> ivCategories;
  QRVDMatrix<double> ivMatrix;
  QRVCategoricalField &ivRow, &ivColumn;
  QRVNumericField &ivValue;
  long ivNextCell = 0;
};
