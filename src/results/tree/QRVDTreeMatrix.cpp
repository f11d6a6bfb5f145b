/*
 * Fills, multiplies and sums matrices. The sums cut each cell to its whole part before adding, so
 * they agree with each other, but not with a sum of fractional cells.
 */
#include "QRVDTreeMatrix.h"

#include <algorithm>
#include <cstdio>

// Each source row must hold at least as many numbers as there are columns.
QRVDTreeMatrix::QRVDTreeMatrix(int rows, int columns, const double *const *sourceRows)
    : QRVDTreeMatrix(rows, columns) {
  for (int row = 0; row < rows; ++row) std::copy_n(sourceRows[row], columns, (*this)[row]);
}

std::optional<QRVDTreeMatrix> QRVDTreeMatrix::Multiply(const QRVDTreeMatrix &a, const QRVDTreeMatrix &b) {
  if (a.columns() != b.rows()) {
    std::printf("Error: cols of multiplicand (%d) != rows of multiplier (%d)", a.columns(), b.rows());
    return std::nullopt;
  }
  // The new cells start at 0, which the += below relies on.
  QRVDTreeMatrix product(a.rows(), b.columns());
  for (int row = 0; row < a.rows(); ++row)
    for (int column = 0; column < b.columns(); ++column)
      for (int k = 0; k < a.columns(); ++k) product[row][column] += a[row][k] * b[k][column];
  return product;
}

double QRVDTreeMatrix::rowMultiply(std::span<const float> weights, int row) const {
  if (row < 0 || row >= ivRows) {
    std::printf("ERROR: in rowMultiply, row (%d) not in bounds (1,%d)\n", row, ivRows);
    return 0;
  }
  double sum = 0;
  // Reads a weight for each column without a test, so a shorter span would be read past its end.
  for (int column = 0; column < ivColumns; ++column) sum += weights[column] * val(row, column);
  return sum;
}

long QRVDTreeMatrix::rowSum(int row) const {
  long sum = 0;
  // Cells of 2.7 and 1.6 add up to 3, not 4.
  for (int column = 0; column < ivColumns; ++column) sum += static_cast<long>(val(row, column));
  return sum;
}

long QRVDTreeMatrix::columnSum(int column) const {
  long sum = 0;
  for (int row = 0; row < ivRows; ++row) sum += static_cast<long>(val(row, column));
  return sum;
}

long QRVDTreeMatrix::matrixSum() const {
  long sum = 0;
  for (const double cell : ivCells) sum += static_cast<long>(cell);
  return sum;
}

long QRVDTreeMatrix::nonDiagonalSum() const {
  long sum = matrixSum();
  // With rows {5, 2} and {1, 7} this takes 5 and 7 from 15 and leaves 3. The shorter side ends the
  // diagonal of a matrix that is not square.
  for (int i = 0; i < std::min(ivRows, ivColumns); ++i) sum -= static_cast<long>(val(i, i));
  return sum;
}
