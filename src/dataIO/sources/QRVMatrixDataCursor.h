// Reads a small table that stands in its description itself: a matrix of texts, of which each row is a record.
//
//   2 2 0                  rows, columns, symmetric or not; then each element on a line of its own
//   1
//   single
//   2
//   married
//   datafields 2
//   CODE
//   num single 1           the column, from 1; the field's par form follows (QRVFieldText.h)
//   STATUS
//   cat single 2
#pragma once

#include "QRVBuffer.h"
#include "QRVMatrix.h"
#include "QRVMatrixCursor.h"

class QRV_EXPORT QRVMatrixDataCursor : public QRVMatrixCursor {
public:
  // A negative rc has been raised.
  QRVMatrixDataCursor(short &rc, QRVBuffer &in, const QRVString &name,
                      QRV_CursorType type = QRV_CURSOR_PLAIN);

private:
  short readParameters(QRVBuffer &in);
  short readField(QRVBuffer &in);
  long getNbRecords() const override { return ivMatrix.getNbRows(); }
  void setValues(long record) override;

  QRVMatrix<std::string> ivMatrix;
};
