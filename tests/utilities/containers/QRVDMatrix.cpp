/*
 * Checks a matrix that chooses its storage by its contents: defaults alone, a diagonal, single
 * cells or a dense table. setElement() may switch the storage, while getElement() has to give the
 * same values in each of them. One test pins the switches, another compares random changes with a
 * plain table. Shape and diagonal default are fixed as soon as an element has been stored.
 */
#include "QRVDMatrix.h"

#include <gmock/gmock.h>

#include <limits>
#include <random>

using testing::ElementsAre;

namespace {

TEST(QRVDMatrix, StorageFollowsTheContents) {
  struct Step {
    long row, column;
    double value;
    QRVMATTYPE state;
  };
  struct Case {
    long order;
    std::vector<Step> steps;
  };
  // Each step gives the state after it. Writing a default into an untouched matrix stores nothing,
  // and a dense matrix stays dense even when 0 is written back. With order 7 the first cell off
  // the diagonal is kept singly and the second makes the matrix dense; with order 3 the first one
  // already does. Clearing the last single cell returns to the diagonal or to the defaults.
  const Case cases[] = {
      {2, {{0, 0, 1, QRVMAT_DEFAULT}, {0, 1, 5, QRVMAT_SYMM_DENSE}, {0, 1, 0, QRVMAT_SYMM_DENSE}}},
      {3, {{0, 0, 5, QRVMAT_DIAG}, {0, 0, 1, QRVMAT_DIAG}, {1, 0, 5, QRVMAT_SYMM_DENSE}}},
      {7, {{0, 0, 5, QRVMAT_DIAG}, {1, 0, 5, QRVMAT_DIAG_SPARSE}, {2, 0, 5, QRVMAT_SYMM_DENSE}}},
      {7, {{0, 0, 5, QRVMAT_DIAG}, {1, 0, 5, QRVMAT_DIAG_SPARSE}, {0, 1, 0, QRVMAT_DIAG}}},
      {7,
       {{1, 0, 5, QRVMAT_SPARSE},
        {1, 1, 5, QRVMAT_SPARSE},
        {1, 1, 1, QRVMAT_SPARSE},
        {1, 0, 0, QRVMAT_DEFAULT}}},
  };
  for (const Case &c : cases) {
    QRVDSymmMatrix<double> matrix(c.order);
    for (const Step &step : c.steps) {
      matrix.setElement(step.row, step.column, step.value);
      EXPECT_EQ(matrix.getState(), step.state) << c.order << ": " << step.row << ',' << step.column;
      // Row and column are swapped on purpose, to read the mirrored element.
      EXPECT_EQ(matrix.getElement(step.column, step.row), step.value);
    }
  }
}

// Writes random elements, diagonals and sizes and compares each element with a plain table after every step.
TEST(QRVDMatrix, HoldsEveryElementWhateverItsStorage) {
  // The fixed seed makes each run repeat the same steps.
  std::mt19937 random(7);
  auto below = [&](long n) { return static_cast<long>(random() % n); };
  for (int round = 0; round < 300; ++round) {
    const bool symmetric = round % 2;
    long rows = 1 + below(9);
    // Rows and columns are chosen separately in every fourth round, which is never a symmetric
    // one.
    long columns = symmetric || round % 4 ? rows : 1 + below(9);
    QRVDMatrix<long> matrix(rows, columns);
    ASSERT_EQ(matrix.setShape(rows, columns, symmetric), 0);
    matrix.setDiagDefault(1);
    std::vector<std::vector<long>> expected(rows, std::vector<long>(columns, 0));
    // The diagonal default counts for square matrices; in others the diagonal starts at 0.
    for (long i = 0; i < rows && rows == columns; ++i) expected[i][i] = 1;

    for (int step = 0; step < 25; ++step) {
      const long action = below(20);
      if (action == 0) {
        // One element with init value 3: the first diagonal place gets 1, the others get 3, also
        // when the matrix is not square.
        QRVArray<long> diagonal(3);
        diagonal.addAsLast(1);
        matrix.setDiagonal(diagonal);
        for (long i = 0; i < std::min(rows, columns); ++i) expected[i][i] = i == 0 ? 1 : 3;
      } else if (action == 1 && rows == columns) {
        rows = columns = rows + 1 + below(2);
        ASSERT_EQ(matrix.enlarge(rows, columns), 0);
        for (auto &row : expected) row.resize(columns, 0);
        while (std::ssize(expected) < rows) {
          expected.emplace_back(columns, 0);
          // New diagonal places get the default 1, even after setDiagonal() has changed the older
          // ones.
          expected.back()[expected.size() - 1] = 1;
        }
      } else {
        const long row = below(rows), column = below(columns), value = below(3);
        matrix.setElement(row, column, value);
        expected[row][column] = value;
        if (symmetric) expected[column][row] = value;
      }
      // Reading from a copy checks the copying of each storage as well.
      const QRVDMatrix<long> copy = matrix;
      for (long row = 0; row < rows; ++row) {
        QRVArray<long> nonZero;
        for (long column = 0; column < columns; ++column) {
          ASSERT_EQ(copy.getElement(row, column), expected[row][column]) << round << ' ' << step;
          if (expected[row][column] != 0) nonZero.addAsLast(column);
        }
        ASSERT_THAT(copy.getIndicesOfNonDefault(row, 0), testing::ElementsAreArray(nonZero))
            << round << ' ' << step;
      }
    }
  }
}

TEST(QRVDMatrix, RefusesShapesThatLoseElements) {
  QRVDSymmMatrix<double> matrix(5);
  EXPECT_EQ(matrix.enlarge(4, 4), -2);
  EXPECT_EQ(matrix.enlarge(6, 7), -2);
  EXPECT_EQ(matrix.setShape(5, 6, true), -2);
  EXPECT_EQ(matrix.setShape(-1, -1, true), -2);
  matrix.setElement(1, 0, 0.5);
  // With one element stored another size is refused, but the present size is still accepted.
  EXPECT_EQ(matrix.setShape(6, 6, true), -2);
  EXPECT_EQ(matrix.setShape(5, 5, true), 0);
  // Too late to have an effect: the diagonal keeps reading 1.
  matrix.setDiagDefault(9);
  EXPECT_EQ(matrix.getElement(4, 4), 1);
  EXPECT_EQ(matrix.getNbRows(), 5);
}

TEST(QRVDMatrix, StoresWhatIsNotANumber) {
  const double nan = std::numeric_limits<double>::quiet_NaN();
  QRVDMatrix<double> matrix(4, 4);
  matrix.setOffDiagDefault(nan);
  // NaN is unequal to itself, so it never matches the default and is stored as a cell.
  matrix.setElement(2, 1, nan);
  matrix.setElement(2, 1, nan);
  EXPECT_EQ(matrix.getState(), QRVMAT_SPARSE);
  EXPECT_THAT(matrix.getIndicesOfNonDefault(0, 0), ElementsAre(1, 2, 3));
  // The value compared with becomes the init value of the list, converted to its integer type: 5.5
  // gives 5.
  EXPECT_EQ(matrix.getIndicesOfNonDefault(0, 5.5).initValue(), 5);
}

}  // namespace
