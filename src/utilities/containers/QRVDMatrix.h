// QRVDMatrix is a matrix of numbers whose storage follows its contents. Every element starts as a default:
// one for the diagonal of a square matrix, one for all other positions. Values that differ from them are kept
// in an array for the diagonal and in a sorted list of single cells; once a third of the matrix is stored, it
// turns into a dense array and stays one. So the similarities of ten thousand values that are similar only to
// themselves need no storage.
//
// A symmetric matrix stores (i, j) and (j, i) as one element, in the lower triangle.
//
// Rows and columns count from 0. Callers stay within the matrix: only enlarge and setShape check what they
// are given.
#pragma once

#include <utility>
#include <vector>

#include "QRVArray.h"

// What a matrix stores; its PMML form depends on it.
enum QRVMATTYPE {
  QRVMAT_DEFAULT,      // nothing
  QRVMAT_DIAG,         // the diagonal
  QRVMAT_DIAG_SPARSE,  // the diagonal and cells off it
  QRVMAT_SPARSE,       // cells, also on the diagonal
  QRVMAT_SYMM_DENSE,   // the lower triangle of a symmetric matrix
  QRVMAT_DENSE,        // every element of any other matrix
};

template <class T>
class QRVDMatrix {
public:
  struct Cell {
    long row;
    long column;
    T value;
    std::pair<long, long> position() const { return {row, column}; }
  };

  QRVDMatrix(long rows, long columns) : ivRows(rows), ivColumns(columns) {}
  virtual ~QRVDMatrix() = default;

  long getNbRows() const { return ivRows; }
  long getNbColumns() const { return ivColumns; }
  bool isSymmetric() const { return ivSymmetric; }
  T getDiagDefault() const { return ivDiagDefault; }
  T getOffDiagDefault() const { return ivOffDiagDefault; }
  QRVMATTYPE getState() const;
  const std::vector<Cell> &getCells() const { return ivCells; }  // by row, then by column

  T getElement(long row, long column) const {
    if (ivSymmetric && row < column) std::swap(row, column);
    return ivDense.empty() ? sparseElement(row, column) : ivDense[denseIndex(row, column)];
  }
  void setElement(long row, long column, T value);
  void setDiagonal(const QRVArray<T> &values);  // also stores values that equal the default
  // The columns, in ascending order, whose element in this row differs from the value.
  QRVArray<long> getIndicesOfNonDefault(long row, T value) const;

  // A default changes only as long as nothing is stored.
  void setDiagDefault(T value) {
    if (getState() == QRVMAT_DEFAULT) ivDiagDefault = value;
  }
  void setOffDiagDefault(T value) {
    if (getState() == QRVMAT_DEFAULT) ivOffDiagDefault = value;
  }

  // Keeps all elements. -2 for a size that would lose some or that does not fit a symmetric matrix.
  short enlarge(long rows, long columns);
  // Gives a matrix that stores nothing another shape. -2 when it stores something or the shape is impossible.
  short setShape(long rows, long columns, bool symmetric);

private:
  // These take positions of the lower triangle when the matrix is symmetric.
  T defaultAt(long row, long column) const {
    return row == column && ivRows == ivColumns ? ivDiagDefault : ivOffDiagDefault;
  }
  long denseIndex(long row, long column) const {
    return ivSymmetric ? row * (row + 1) / 2 + column : row * ivColumns + column;
  }
  long denseSize() const { return ivSymmetric ? ivRows * (ivRows + 1) / 2 : ivRows * ivColumns; }
  long diagonalSize() const { return std::min(ivRows, ivColumns); }
  T sparseElement(long row, long column) const;
  bool mustBeDenseWith(long storedValues) const { return storedValues >= denseSize() / 3; }
  void makeDense();

  long ivRows;
  long ivColumns;
  bool ivSymmetric = false;
  T ivDiagDefault = 0;
  T ivOffDiagDefault = 0;
  // Either the dense array holds everything, or the diagonal array (if there is one) and the cells do.
  std::vector<T> ivDense;
  std::vector<T> ivDiagonal;
  std::vector<Cell> ivCells;
};

// Similarities: every value is similar to itself and to no other.
template <class T>
class QRVDSymmMatrix : public QRVDMatrix<T> {
public:
  explicit QRVDSymmMatrix(long order) : QRVDMatrix<T>(order, order) {
    this->setShape(order, order, true);
    this->setDiagDefault(1);
  }
};
