#include "QRVDMatrixXML.h"

#include "QRVArrayXML.h"

namespace {

void writeCell(QRVUXMLostream &out, long row, long column, double value) {
  out.startElem("MatCell");
  out.writeAttr("row", row);
  out.writeAttr("col", column);
  out.writePCDATA(value);
  out.endElem("MatCell");
}

void writeDiagonal(QRVUXMLostream &out, const QRVDMatrix<double> &matrix) {
  QRVArray<double> values;
  for (long i = 0; i < std::min(matrix.getNbRows(), matrix.getNbColumns()); ++i) {
    values.addAsLast(matrix.getElement(i, i));
  }
  qrvWriteArrayXML(out, &values);
}

void writeRows(QRVUXMLostream &out, const QRVDMatrix<double> &matrix) {
  QRVArray<double> values;
  for (long row = 0; row < matrix.getNbRows(); ++row) {
    values.removeAll();
    const long columns = matrix.isSymmetric() ? row + 1 : matrix.getNbColumns();
    for (long column = 0; column < columns; ++column) values.addAsLast(matrix.getElement(row, column));
    qrvWriteArrayXML(out, &values);
  }
}

void writeCells(QRVUXMLostream &out, const QRVDMatrix<double> &matrix) {
  if (matrix.getState() == QRVMAT_DIAG_SPARSE) {
    for (long i = 0; i < std::min(matrix.getNbRows(), matrix.getNbColumns()); ++i) {
      const double value = matrix.getElement(i, i);
      if (value != matrix.getDefault(i, i)) writeCell(out, i, i, value);
    }
  }
  for (long row = 0; row < matrix.getNbRows(); ++row) {
    for (const auto &[column, value] : matrix.getCells(row)) {
      if (column <= row || !matrix.isSymmetric()) writeCell(out, row, column, value);
    }
  }
}

}  // namespace

void saveXML(const QRVDMatrix<double> &matrix, QRVUXMLostream &out) {
  const QRVMATTYPE state = matrix.getState();
  const bool isDiagonal = state == QRVMAT_DIAG;
  const bool isDense = state == QRVMAT_DENSE || state == QRVMAT_SYMM_DENSE;

  out.startElem("Matrix");
  out.writeAttr("kind", isDiagonal ? "diagonal" : matrix.isSymmetric() ? "symmetric" : "any");
  out.writeAttr("nbRows", matrix.getNbRows());
  out.writeAttr("nbCols", matrix.getNbColumns());
  if (!isDense && !isDiagonal && matrix.getNbRows() == matrix.getNbColumns()) {
    out.writeAttr("diagDefault", matrix.getDiagDefault());
  }
  if (!isDense) out.writeAttr("offDiagDefault", matrix.getOffDiagDefault());

  if (isDiagonal) {
    writeDiagonal(out, matrix);
  } else if (isDense) {
    writeRows(out, matrix);
  } else {
    writeCells(out, matrix);
  }
  out.endElem("Matrix");
}
