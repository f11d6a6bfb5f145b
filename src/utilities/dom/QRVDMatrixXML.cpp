/*
 * Converts matrices to and from a Matrix element, in one of three forms: one array for the
 * diagonal, one array for each row, or single cells beside the defaults. What the matrix stores
 * decides the form that is written. Loading sets the shape first, then the defaults, then the
 * values, because a matrix takes a new shape or default only while it stores nothing. A load that
 * fails midway leaves in the matrix what was read until then.
 */
#include "QRVDMatrixXML.h"

#include "QRVArrayXML.h"

namespace {

// ---- Writing ----------------------------------------------------------------------------------------------

void writeCell(QRVUXMLostream &out, long row, long column, double value) {
  out.startElemCompact("MatCell");
  out.writeAttr("row", row);
  out.writeAttr("col", column);
  out.writePCDATA(value);
  out.endElem("MatCell");
}

// The diagonal state is tested before symmetry, so a symmetric matrix that stores only its
// diagonal is written as diagonal.
const char *kindOf(const QRVDMatrix<double> &matrix) {
  if (matrix.getState() == QRVMAT_DIAG) return "diagonal";
  return matrix.isSymmetric() ? "symmetric" : "any";
}

void writeDiagonal(QRVUXMLostream &out, const QRVDMatrix<double> &matrix) {
  qrvWriteArrayXML(out, matrix.diagonalSize(), [&](long i) { return matrix.getElement(i, i); });
}

void writeRows(QRVUXMLostream &out, const QRVDMatrix<double> &matrix) {
  for (long row = 0; row < matrix.getNbRows(); ++row) {
    // A symmetric matrix gives its lower triangle only: with three rows, the arrays hold 1, 2 and
    // 3 values.
    const long columns = matrix.isSymmetric() ? row + 1 : matrix.getNbColumns();
    qrvWriteArrayXML(out, columns, [&](long column) { return matrix.getElement(row, column); });
  }
}

void writeCells(QRVUXMLostream &out, const QRVDMatrix<double> &matrix) {
  // In this state the diagonal lies in an array of its own and getCells does not return it. Values
  // equal to the default are left out, since the written default restores them.
  if (matrix.getState() == QRVMAT_DIAG_SPARSE) {
    for (long i = 0; i < matrix.diagonalSize(); ++i) {
      const double value = matrix.getElement(i, i);
      if (value != matrix.getDefault(i, i)) writeCell(out, i, i, value);
    }
  }
  for (long row = 0; row < matrix.getNbRows(); ++row) {
    for (const auto &[column, value] : matrix.getCells(row)) {
      // A symmetric cell stands in two rows, (2, 0) also as (0, 2); only the one on or below the
      // diagonal is written.
      if (column <= row || !matrix.isSymmetric()) writeCell(out, row, column, value);
    }
  }
}

// ---- Reading ----------------------------------------------------------------------------------------------

// A document can claim any size with a few bytes, but a matrix needs storage for each row as soon as it has a value.
constexpr long cvMaxOrder = 1'000'000;

template <class T>
short readShape(QRVDMatrix<T> &matrix, const QRVDOMDocument &document, const DOM_Node &node, bool symmetric) {
  long rows = matrix.getNbRows();
  long columns = matrix.getNbColumns();
  document.getAttributeValue(node, "nbRows", rows);
  document.getAttributeValue(node, "nbCols", columns);
  // Tests the upper limit only, and exactly 1,000,000 still passes. Other impossible shapes are
  // left to setShape.
  if (std::max(rows, columns) > cvMaxOrder) return QRV_ERROR;
  return matrix.setShape(rows, columns, symmetric);
}

template <class T>
void readDefaults(QRVDMatrix<T> &matrix, const QRVDOMDocument &document, const DOM_Node &node) {
  T value;
  if (document.getAttributeValue(node, "diagDefault", value) >= 0) matrix.setDiagDefault(value);
  if (document.getAttributeValue(node, "offDiagDefault", value) >= 0) matrix.setOffDiagDefault(value);
}

template <class T>
short readDiagonal(QRVDMatrix<T> &matrix, const QRVDOMDocument &document, const DOM_NodeList &arrays) {
  std::unique_ptr<QRVArray<T>> values;
  if (arrays.size() != 1 || document.getContentArray(arrays[0], values, 0) < 0) return QRV_ERROR;
  matrix.setDiagonal(*values);
  return 0;
}

template <class T>
short readRows(QRVDMatrix<T> &matrix, const QRVDOMDocument &document, const DOM_NodeList &arrays) {
  if (std::ssize(arrays) != matrix.getNbRows()) return QRV_ERROR;
  for (long row = 0; row < matrix.getNbRows(); ++row) {
    std::unique_ptr<QRVArray<T>> values;
    if (document.getContentArray(arrays[row], values, 0) < 0) return QRV_ERROR;
    // setElement does not check its position, so a row that is too long must stop here. A shorter
    // one is fine: in a symmetric matrix, element (0, 2) arrives with row 2 as (2, 0).
    if (values->numberOfElements() > matrix.getNbColumns()) return QRV_ERROR;
    for (long column = 0; column < values->numberOfElements(); ++column) {
      matrix.setElement(row, column, (*values)[column]);
    }
  }
  return 0;
}

template <class T>
short readCell(QRVDMatrix<T> &matrix, const QRVDOMDocument &document, const DOM_Node &node) {
  // Starts outside the matrix, so an index that is never filled in fails the range test below.
  long row = -1;
  long column = -1;
  T value;
  document.getAttributeValue(node, "row", row);
  document.getAttributeValue(node, "col", column);
  if (row < 0 || row >= matrix.getNbRows() || column < 0 || column >= matrix.getNbColumns()) return QRV_ERROR;
  if (document.getContent(node, value) < 0) return QRV_ERROR;
  matrix.setElement(row, column, value);
  return 0;
}

}  // namespace

void saveXML(const QRVDMatrix<double> &matrix, QRVUXMLostream &out) {
  const QRVMATTYPE state = matrix.getState();
  const bool isDiagonal = state == QRVMAT_DIAG;
  const bool isDense = state == QRVMAT_DENSE || state == QRVMAT_SYMM_DENSE;

  out.startElemCompact("Matrix");
  out.writeAttr("kind", kindOf(matrix));
  out.writeAttr("nbRows", matrix.getNbRows());
  out.writeAttr("nbCols", matrix.getNbColumns());
  // The diagonal default counts only in a square matrix, so one of 3 x 4 gets no such attribute.
  // The diagonal form lists its whole diagonal and needs none either.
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

template <class T>
short loadXML(QRVDMatrix<T> &matrix, const QRVDOMDocument &document, const DOM_Node &node) {
  DOM_NodeList arrays, cells;
  if (document.getElementsByTagName(node, "Array", arrays) < 0) return QRV_ERROR;
  QRVString kind;
  document.getAttributeValue(node, "kind", kind);
  if (readShape(matrix, document, node, kind == "symmetric") < 0) return QRV_ERROR;
  readDefaults(matrix, document, node);

  if (kind == "diagonal") return readDiagonal(matrix, document, arrays);
  // The other kinds do not tell rows from cells; the presence of an array does. With neither, the
  // matrix keeps only its defaults and the load succeeds.
  if (!arrays.empty()) return readRows(matrix, document, arrays);
  document.getElementsByTagName(node, "MatCell", cells);
  for (const DOM_Node &cell : cells) {
    if (readCell(matrix, document, cell) < 0) return QRV_ERROR;
  }
  return 0;
}

// The template body is visible in this file only, so callers elsewhere can link to just these two
// element types.
template short loadXML(QRVDMatrix<double> &, const QRVDOMDocument &, const DOM_Node &);
template short loadXML(QRVDMatrix<long> &, const QRVDOMDocument &, const DOM_Node &);

template <class T>
short QRVDOMDocument::getContentMatrix(const DOM_Node &node, QRVDMatrix<T> &matrix) const {
  return loadXML(matrix, *this, node);
}

template short QRVDOMDocument::getContentMatrix(const DOM_Node &, QRVDMatrix<double> &) const;
template short QRVDOMDocument::getContentMatrix(const DOM_Node &, QRVDMatrix<long> &) const;
