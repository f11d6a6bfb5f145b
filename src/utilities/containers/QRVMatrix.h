// Dense matrices of numbers or texts with a fixed size. QRVMatrix counts rows and columns from 1, QRVMatrix0
// from 0. A read outside the matrix yields its default value.
//
// Text form: a line with the rows, the columns and the symmetric flag, then the elements row by row, numbers
// separated by blanks on one line, texts each on a line of its own, and a line end.
//
//   2 2 0
//   1 2.5 3 4
#pragma once

#include <cstdio>
#include <cstdlib>
#include <istream>
#include <ostream>
#include <string>
#include <type_traits>
#include <utility>
#include <vector>

#include "QRVMessages.h"

template <class T, long First>
class QRVBaseMatrix {
public:
  QRVBaseMatrix() = default;
  // rc is 0 or the number of the message that tells what is wrong with the size. The matrix is then empty.
  QRVBaseMatrix(long &rc, long rows, long columns, T defaultValue, bool symmetric);
  QRVBaseMatrix(long &rc, std::istream &in) { rc = load(in); }

  long getNbRows() const { return ivRows; }
  long getNbColumns() const { return ivColumns; }
  bool isSymmetrical() const { return ivSymmetric; }

  T getValue(long row, long column) const {
    return hasRow(row) && hasColumn(column) ? ivElements[index(row, column)] : ivDefaultValue;
  }
  // Sets the mirrored element of a symmetric matrix too. Returns 0, msg::rowOutsideMatrix or
  // msg::columnOutsideMatrix.
  msg::Number setValue(long row, long column, T value);

  void save(std::ostream &out) const;
  // Returns 0, or msg::noMemory when the size or the elements are not there; the matrix is then empty.
  msg::Number load(std::istream &in);
  void print() const;  // a matrix of doubles as a table on standard output; nothing for other types

private:
  static constexpr bool cvIsText = !std::is_arithmetic_v<T>;

  static bool canHold(long rows, long columns) {
    return columns == 0 || static_cast<unsigned long>(rows) <= std::vector<T>().max_size() / columns;
  }
  bool hasRow(long row) const { return row >= First && row - First < ivRows; }
  bool hasColumn(long column) const { return column >= First && column - First < ivColumns; }
  long index(long row, long column) const { return (row - First) * ivColumns + (column - First); }

  long ivRows = 0;
  long ivColumns = 0;
  T ivDefaultValue{};
  bool ivSymmetric = false;
  std::vector<T> ivElements;  // row by row
};

template <class T>
using QRVMatrix = QRVBaseMatrix<T, 1>;
template <class T>
using QRVMatrix0 = QRVBaseMatrix<T, 0>;

template <class T, long First>
QRVBaseMatrix<T, First>::QRVBaseMatrix(long &rc, long rows, long columns, T defaultValue, bool symmetric)
    : ivDefaultValue(defaultValue), ivSymmetric(symmetric) {
  rc = 0;
  if (rows < 1) {
    rc = msg::matrixWithoutRows;
  } else if (columns < 1) {
    rc = msg::matrixWithoutColumns;
  } else if (symmetric && rows != columns) {
    rc = msg::matrixNotSquare;
  } else if (!canHold(rows, columns)) {
    rc = msg::noMemory;
  }
  if (rc != 0) return;
  ivElements.assign(rows * columns, defaultValue);
  ivRows = rows;
  ivColumns = columns;
}

template <class T, long First>
msg::Number QRVBaseMatrix<T, First>::setValue(long row, long column, T value) {
  if (!hasRow(row)) return msg::rowOutsideMatrix;
  if (!hasColumn(column)) return msg::columnOutsideMatrix;
  if (ivSymmetric) ivElements[index(column, row)] = value;
  ivElements[index(row, column)] = std::move(value);
  return msg::none;
}

template <class T, long First>
void QRVBaseMatrix<T, First>::save(std::ostream &out) const {
  out << ivRows << ' ' << ivColumns << ' ' << ivSymmetric << '\n';
  const char *separator = "";
  for (const T &element : ivElements) {
    out << separator << element;
    separator = cvIsText ? "\n" : " ";
  }
  out << '\n';
}

template <class T, long First>
msg::Number QRVBaseMatrix<T, First>::load(std::istream &in) {
  ivElements.clear();
  ivRows = ivColumns = 0;
  long rows = 0;
  long columns = 0;
  std::string flag;
  std::getline(in >> rows >> columns, flag);
  if (!in || rows < 0 || columns < 0 || !canHold(rows, columns)) return msg::noMemory;

  // The size is only what the text claims, so storage grows with the elements that are really there.
  std::vector<T> elements;
  for (long missing = rows * columns; missing > 0; --missing) {
    T element{};
    if constexpr (cvIsText) {
      getline(in, element, '\n');
    } else {
      in >> element;
    }
    if (!in) return msg::noMemory;
    elements.push_back(std::move(element));
  }
  if (in.good() && in.peek() == '\n') in.get();

  ivRows = rows;
  ivColumns = columns;
  ivSymmetric = rows == columns && std::strtol(flag.c_str(), nullptr, 10) != 0;
  ivElements = std::move(elements);
  return msg::none;
}

template <class T, long First>
void QRVBaseMatrix<T, First>::print() const {
  if constexpr (std::is_same_v<T, double>) {
    std::printf("\nA matrix of order %ld x %ld :\n\n", ivRows, ivColumns);
    for (long row = First; hasRow(row); ++row) {
      for (long column = First; hasColumn(column); ++column) std::printf("%.4f\t", getValue(row, column));
      std::printf("\n");
    }
    std::fflush(stdout);
  }
}
