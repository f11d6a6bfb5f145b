// QRVDMatrix is a matrix of numbers whose storage follows its contents. Every element starts as a default:
// one for the diagonal of a square matrix, one for all other positions. Values that differ from them are kept
// in an array for the diagonal and in lists of single cells, one a row; once a third of the matrix is stored,
// it turns into a dense array and stays one. So the similarities of ten thousand values that are similar only
// to themselves need no storage.
//
// In a symmetric matrix (i, j) and (j, i) are one element. The dense array holds it once, in the lower
// triangle; a cell stands in both rows, so that a row can be read without looking at any other.
//
// Rows and columns count from 0. Callers stay within the matrix: only enlarge and setShape check what they
// are given.
#pragma once

#include <algorithm>
#include <span>
#include <vector>

#include "QRVArray.h"
#include "export.h"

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
class QRV_EXPORT QRVDMatrix {
public:
  struct Cell {
    long column;
    T value;
  };

  QRVDMatrix(long rows, long columns) : ivRows(rows), ivColumns(columns) {}
  virtual ~QRVDMatrix() = default;

  long getNbRows() const { return ivRows; }
  long getNbColumns() const { return ivColumns; }
  long diagonalSize() const { return std::min(ivRows, ivColumns); }
  bool isSymmetric() const { return ivSymmetric; }
  T getDiagDefault() const { return ivDiagDefault; }
  T getOffDiagDefault() const { return ivOffDiagDefault; }
  T getDefault(long row, long column) const {
    return row == column && ivRows == ivColumns ? ivDiagDefault : ivOffDiagDefault;
  }
  QRVMATTYPE getState() const;

  T getElement(long row, long column) const {
    return ivDense.empty() ? sparseElement(row, column) : ivDense[denseIndex(row, column)];
  }
  // The single cells of a row by column; none in a matrix that is dense.
  std::span<const Cell> getCells(long row) const {
    return ivCells.empty() ? std::span<const Cell>() : std::span<const Cell>(ivCells[row]);
  }
  void setElement(long row, long column, T value);
  void setDiagonal(const QRVArray<T> &values);  // also stores values that equal the default
  // The columns, in ascending order, whose element in this row differs from the value, which is the
  // init value of the array.
  QRVArray<long> getIndicesOfNonDefault(long row, T value) const;

  // A default changes only as long as nothing is stored.
  void setDiagDefault(T value) {
    if (getState() == QRVMAT_DEFAULT) ivDiagDefault = value;
  }
  void setOffDiagDefault(T value) {
    if (getState() == QRVMAT_DEFAULT) ivOffDiagDefault = value;
  }

  // Keeps what is stored; the defaults follow the new shape. -2 for a size that would lose elements or that does not
  // fit a symmetric matrix.
  short enlarge(long rows, long columns);
  // Gives a matrix that stores nothing another shape. -2 when it stores something or the shape is impossible.
  short setShape(long rows, long columns, bool symmetric);

private:
  long denseIndex(long row, long column) const {
    if (!ivSymmetric) return row * ivColumns + column;
    return row < column ? column * (column + 1) / 2 + row : row * (row + 1) / 2 + column;
  }
  long denseSize() const { return ivSymmetric ? ivRows * (ivRows + 1) / 2 : ivRows * ivColumns; }
  T sparseElement(long row, long column) const;
  const Cell *findCell(long row, long column) const;  // null when there is none
  void putCell(long row, long column, T value);
  void removeCell(long row, long column);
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
  std::vector<std::vector<Cell>> ivCells;  // a list for each row, or none at all
  long ivNumberOfCells = 0;                // a cell and its mirror image count once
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

// Any other matrix.
template <class T>
using QRVDNonSymmMatrix = QRVDMatrix<T>;
