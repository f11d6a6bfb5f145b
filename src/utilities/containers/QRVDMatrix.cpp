#include "QRVDMatrix.h"

#include <algorithm>

template <class T>
QRVMATTYPE QRVDMatrix<T>::getState() const {
  if (!ivDense.empty()) return ivSymmetric ? QRVMAT_SYMM_DENSE : QRVMAT_DENSE;
  if (ivDiagonal.empty()) return ivCells.empty() ? QRVMAT_DEFAULT : QRVMAT_SPARSE;
  return ivCells.empty() ? QRVMAT_DIAG : QRVMAT_DIAG_SPARSE;
}

template <class T>
T QRVDMatrix<T>::sparseElement(long row, long column) const {
  if (row == column && !ivDiagonal.empty()) return ivDiagonal[row];
  const std::pair position(row, column);
  auto cell = std::ranges::lower_bound(ivCells, position, {}, &Cell::position);
  return cell != ivCells.end() && cell->position() == position ? cell->value : defaultAt(row, column);
}

template <class T>
void QRVDMatrix<T>::setElement(long row, long column, T value) {
  if (ivSymmetric && row < column) std::swap(row, column);
  if (!ivDense.empty()) {
    ivDense[denseIndex(row, column)] = value;
    return;
  }
  if (row == column && !ivDiagonal.empty()) {
    ivDiagonal[row] = value;
    return;
  }

  const std::pair position(row, column);
  auto cell = std::ranges::lower_bound(ivCells, position, {}, &Cell::position);
  const bool isStored = cell != ivCells.end() && cell->position() == position;
  if (value == defaultAt(row, column)) {
    if (isStored) ivCells.erase(cell);
  } else if (isStored) {
    cell->value = value;
  } else if (mustBeDenseWith(ivDiagonal.size() + ivCells.size() + 1)) {
    makeDense();
    ivDense[denseIndex(row, column)] = value;
  } else if (row == column && ivCells.empty()) {
    ivDiagonal.assign(diagonalSize(), defaultAt(0, 0));
    ivDiagonal[row] = value;
  } else {
    ivCells.insert(cell, {row, column, value});
  }
}

template <class T>
void QRVDMatrix<T>::setDiagonal(const QRVArray<T> &values) {
  if (ivDense.empty() && ivDiagonal.empty()) {
    if (!ivCells.empty() && mustBeDenseWith(diagonalSize() + ivCells.size())) {
      makeDense();
    } else {
      std::erase_if(ivCells, [](const Cell &cell) { return cell.row == cell.column; });
      ivDiagonal.resize(diagonalSize());
    }
  }
  for (long i = 0; i < diagonalSize(); ++i) setElement(i, i, values[i]);
}

template <class T>
void QRVDMatrix<T>::makeDense() {
  std::vector<T> dense(denseSize(), ivOffDiagDefault);
  for (long i = 0; i < diagonalSize(); ++i) dense[denseIndex(i, i)] = sparseElement(i, i);
  for (const Cell &cell : ivCells) dense[denseIndex(cell.row, cell.column)] = cell.value;
  ivDense = std::move(dense);
  ivDiagonal = {};
  ivCells = {};
}

template <class T>
QRVArray<long> QRVDMatrix<T>::getIndicesOfNonDefault(long row, T value) const {
  QRVArray<long> columns;
  if (!ivDense.empty() || value != ivOffDiagDefault) {
    for (long column = 0; column < ivColumns; ++column) {
      if (getElement(row, column) != value) columns.addAsLast(column);
    }
    return columns;
  }
  // Off the diagonal only cells differ from the default, so a sparse row costs no walk over all its columns.
  if (row < ivColumns && getElement(row, row) != value) columns.addAsLast(row);
  for (const Cell &cell : ivCells) {
    if (cell.row == cell.column) continue;
    if (cell.row == row) columns.addAsLast(cell.column);
    if (ivSymmetric && cell.column == row) columns.addAsLast(cell.row);
  }
  std::sort(columns.begin(), columns.end());
  return columns;
}

template <class T>
short QRVDMatrix<T>::enlarge(long rows, long columns) {
  if (rows < ivRows || columns < ivColumns || (ivSymmetric && rows != columns)) return -2;
  const long oldRows = std::exchange(ivRows, rows);
  const long oldColumns = std::exchange(ivColumns, columns);

  if (!ivDiagonal.empty()) ivDiagonal.resize(diagonalSize(), defaultAt(0, 0));
  if (!ivDense.empty() && ivSymmetric) {  // the old triangle is the start of the new one
    ivDense.resize(denseSize(), ivOffDiagDefault);
    for (long i = oldRows; i < ivRows; ++i) ivDense[denseIndex(i, i)] = ivDiagDefault;
  } else if (!ivDense.empty()) {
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
  if (getState() != QRVMAT_DEFAULT || rows < 0 || columns < 0 || (symmetric && rows != columns)) return -2;
  ivRows = rows;
  ivColumns = columns;
  ivSymmetric = symmetric;
  return 0;
}

template class QRVDMatrix<double>;
template class QRVDMatrix<long>;
