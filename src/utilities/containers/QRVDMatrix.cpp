/*
 * Stores a matrix in which elements equal to a default can go without a place of their own. Values
 * lie in cells, sorted by column within their row, in a separate diagonal vector, or in one dense
 * vector; which of these are filled is the state. Setters change to the dense form when
 * mustBeDenseWith asks for it, and none of them changes back. While ivDense is filled, cells and
 * diagonal are empty.
 */
#include "QRVDMatrix.h"

#include <cmath>
#include <utility>

#include "QRVSeverity.h"

template <class T>
QRVMATTYPE QRVDMatrix<T>::getState() const {
  if (!ivDense.empty()) return ivSymmetric ? QRVMAT_SYMM_DENSE : QRVMAT_DENSE;
  if (ivDiagonal.empty()) return ivNumberOfCells == 0 ? QRVMAT_DEFAULT : QRVMAT_SPARSE;
  return ivNumberOfCells == 0 ? QRVMAT_DIAG : QRVMAT_DIAG_SPARSE;
}

template <class T>
const typename QRVDMatrix<T>::Cell *QRVDMatrix<T>::findCell(long row, long column) const {
  const std::span<const Cell> cells = getCells(row);
  auto cell = std::ranges::lower_bound(cells, column, {}, &Cell::column);
  return cell != cells.end() && cell->column == column ? &*cell : nullptr;
}

template <class T>
T QRVDMatrix<T>::sparseElement(long row, long column) const {
  if (row == column && !ivDiagonal.empty()) return ivDiagonal[row];
  const Cell *cell = findCell(row, column);
  return cell ? cell->value : getDefault(row, column);
}

template <class T>
void QRVDMatrix<T>::setElement(long row, long column, T value) {
  if (!ivDense.empty()) {
    ivDense[denseIndex(row, column)] = value;
  } else if (row == column && !ivDiagonal.empty()) {
    ivDiagonal[row] = value;
  } else if (value == getDefault(row, column)) {
    removeCell(row, column);
  } else if (!findCell(row, column) && mustBeDenseWith(ivDiagonal.size() + ivNumberOfCells + 1)) {
    makeDense();
    ivDense[denseIndex(row, column)] = value;
  } else if (row == column && ivNumberOfCells == 0) {
    // The first value on the diagonal of a matrix without cells creates the whole diagonal: 5 at
    // (1, 1) of a 3 by 3 matrix with default 0 gives 0, 5, 0. Once there are cells but no such
    // vector, diagonal values become cells too.
    ivDiagonal.assign(diagonalSize(), getDefault(0, 0));
    ivDiagonal[row] = value;
  } else {
    putCell(row, column, value);
  }
}

template <class T>
void QRVDMatrix<T>::putCell(long row, long column, T value) {
  ivCells.resize(ivRows);
  auto putInRow = [value](std::vector<Cell> &cells, long at) {
    auto cell = std::ranges::lower_bound(cells, at, {}, &Cell::column);
    const bool isNew = cell == cells.end() || cell->column != at;
    if (isNew) cell = cells.insert(cell, {at, value});
    cell->value = value;
    return isNew;
  };
  // A symmetric matrix holds the cell in both rows but counts it once, so the second result is
  // dropped. On the diagonal the second call finds the cell just put there.
  ivNumberOfCells += putInRow(ivCells[row], column);
  if (ivSymmetric) putInRow(ivCells[column], row);
}

template <class T>
void QRVDMatrix<T>::removeCell(long row, long column) {
  if (!findCell(row, column)) return;
  std::erase_if(ivCells[row], [column](const Cell &cell) { return cell.column == column; });
  if (ivSymmetric) std::erase_if(ivCells[column], [row](const Cell &cell) { return cell.column == row; });
  --ivNumberOfCells;
}

template <class T>
void QRVDMatrix<T>::setDiagonal(const QRVArray<T> &values) {
  if (ivDense.empty() && ivDiagonal.empty()) {
    if (ivNumberOfCells > 0 && mustBeDenseWith(diagonalSize() + ivNumberOfCells)) {
      makeDense();
    } else {
      // Once the vector exists, sparseElement passes over diagonal cells, but makeDense would
      // still copy their old values over it.
      for (long i = 0; i < diagonalSize(); ++i) removeCell(i, i);
      ivDiagonal.resize(diagonalSize());
    }
  }
  for (long i = 0; i < diagonalSize(); ++i) setElement(i, i, values[i]);
}

template <class T>
void QRVDMatrix<T>::makeDense() {
  // Built aside, because sparseElement and getCells still need the old containers.
  std::vector<T> dense(denseSize(), ivOffDiagDefault);
  for (long i = 0; i < diagonalSize(); ++i) dense[denseIndex(i, i)] = sparseElement(i, i);
  for (long row = 0; row < ivRows; ++row) {
    for (const Cell &cell : getCells(row)) dense[denseIndex(row, cell.column)] = cell.value;
  }
  ivDense = std::move(dense);
  ivDiagonal = {};
  ivCells = {};
  ivNumberOfCells = 0;
}

template <class T>
QRVArray<long> QRVDMatrix<T>::getIndicesOfNonDefault(long row, T value) const {
  const bool fitsLong = std::abs(static_cast<double>(value)) < 0x1p63;  // neither infinity nor NaN does
  QRVArray<long> columns(fitsLong ? static_cast<long>(value) : 0);
  // Elements without a cell can be skipped only when the value asked about is their default.
  if (!ivDense.empty() || value != ivOffDiagDefault) {
    for (long column = 0; column < ivColumns; ++column) {
      if (getElement(row, column) != value) columns.addAsLast(column);
    }
    return columns;
  }
  // Off the diagonal only cells differ from the default.
  for (const Cell &cell : getCells(row)) {
    if (cell.column != row) columns.addAsLast(cell.column);
  }
  if (row < ivColumns && getElement(row, row) != value) {
    // Cells at columns 0 and 4 and a differing diagonal element in row 2 give 0, 4, 2 before
    // sorting.
    columns.addAsLast(row);
    std::sort(columns.begin(), columns.end());
  }
  return columns;
}

template <class T>
short QRVDMatrix<T>::enlarge(long rows, long columns) {
  if (rows < ivRows || columns < ivColumns || (ivSymmetric && rows != columns)) return QRV_ERROR;
  const long oldRows = std::exchange(ivRows, rows);
  const long oldColumns = std::exchange(ivColumns, columns);

  if (!ivCells.empty()) ivCells.resize(ivRows);
  if (!ivDiagonal.empty()) ivDiagonal.resize(diagonalSize(), getDefault(0, 0));
  if (!ivDense.empty() && ivSymmetric) {  // the old triangle is the start of the new one
    ivDense.resize(denseSize(), ivOffDiagDefault);
    for (long i = oldRows; i < ivRows; ++i) ivDense[denseIndex(i, i)] = ivDiagDefault;
  } else if (!ivDense.empty()) {
    // With ivDense emptied, makeDense yields nothing but defaults in the new shape. The old rows
    // are then copied by their old length: row 1 of a 2 by 2 matrix starts at 2.
    const std::vector<T> old = std::exchange(ivDense, {});
    makeDense();
    for (long row = 0; row < oldRows; ++row) {
      std::copy_n(&old[row * oldColumns], oldColumns, &ivDense[denseIndex(row, 0)]);
    }
  }
  return 0;
}

template <class T>
short QRVDMatrix<T>::setShape(long rows, long columns, bool symmetric) {
  if (rows == ivRows && columns == ivColumns && symmetric == ivSymmetric) return 0;
  if (getState() != QRVMAT_DEFAULT || rows < 0 || columns < 0 || (symmetric && rows != columns))
    return QRV_ERROR;
  ivRows = rows;
  ivColumns = columns;
  ivSymmetric = symmetric;
  // removeCell leaves empty rows behind, and their number belongs to the old shape.
  ivCells = {};
  return 0;
}

// The member bodies above are compiled for these two element types only; another type needs its
// own line here.
template class QRVDMatrix<double>;
template class QRVDMatrix<long>;
