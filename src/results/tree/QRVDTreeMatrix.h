// A small dense matrix, for tables of classes by classes. In a cost matrix the row is the actual class of a
// record and the column the predicted one. Indexes count from 0 and are not tested.
#pragma once

#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "export.h"

class QRV_EXPORT QRVDTreeMatrix {
public:
  QRVDTreeMatrix() = default;  // without cells
  QRVDTreeMatrix(int rows, int columns)
      : ivRows(rows), ivColumns(columns), ivCells(static_cast<size_t>(rows) * columns) {}
  QRVDTreeMatrix(int rows, int columns, const double *const *sourceRows);
  QRVDTreeMatrix(int columns, const double *onlyRow) : QRVDTreeMatrix(1, columns, &onlyRow) {}

  // Makes a large matrix row by row, since the system takes seconds to hand out a gigabyte.
  void reserveRows(int rows) { ivCells.reserve(static_cast<size_t>(rows) * ivColumns); }
  double *addRow(double value) {  // in all of its cells
    ivCells.resize(ivCells.size() + ivColumns, value);
    return (*this)[ivRows++];
  }

  int rows() const { return ivRows; }
  int columns() const { return ivColumns; }
  double *operator[](int row) { return ivCells.data() + static_cast<size_t>(row) * ivColumns; }
  const double *operator[](int row) const { return ivCells.data() + static_cast<size_t>(row) * ivColumns; }
  double &val(int row, int column) { return (*this)[row][column]; }
  double val(int row, int column) const { return (*this)[row][column]; }

  // When sizes or indexes do not fit, these say so on standard output, and return nothing or 0.
  static std::optional<QRVDTreeMatrix> Multiply(const QRVDTreeMatrix &a, const QRVDTreeMatrix &b);
  double rowMultiply(std::span<const float> weights, int row) const;  // a weight for each column

  // For matrices of counts: only the whole part of each cell is added.
  long rowSum(int row) const;
  long columnSum(int column) const;
  long matrixSum() const;
  long nonDiagonalSum() const;

  void print(std::string_view name) const;  // on standard output

private:
  int ivRows = 0, ivColumns = 0;
  std::vector<double> ivCells;  // row after row
};
