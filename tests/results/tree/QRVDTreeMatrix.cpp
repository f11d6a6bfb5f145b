/*
 * Checks sums, products and printed errors of a small matrix, with entries chosen so that cutting
 * off a fraction and rounding it give different answers.
 */
#include "QRVDTreeMatrix.h"

#include <gmock/gmock.h>

TEST(TreeMatrix, SumsWholePartsAndMultipliesWhatFits) {
  const double first[] = {5.9, 1}, second[] = {2, 7}, *rows[] = {first, second};
  const QRVDTreeMatrix square(2, 2, rows), row(2, second);
  // All entries add up to 15.9 and give 15, and column 0 gives 7 from 7.9. The outer parentheses
  // keep the macro from splitting the array at its commas.
  EXPECT_THAT(
      (std::array{square.matrixSum(), square.nonDiagonalSum(), square.rowSum(1), square.columnSum(0)}),
      testing::ElementsAre(15, 3, 9, 7));
  QRVDTreeMatrix changed = square;
  changed.val(0, 1) = square.val(0, 1) + 1;
  EXPECT_EQ(changed.rowSum(0), 7);
  const float weights[] = {1, 2};
  EXPECT_EQ(square.rowMultiply(weights, 1), 16);
  const std::optional<QRVDTreeMatrix> product = QRVDTreeMatrix::Multiply(row, square);
  ASSERT_TRUE(product && product->rows() == 1 && product->columns() == 2);
  // Row times column 1 is 2 * 1 + 7 * 7.
  EXPECT_EQ(product->val(0, 1), 51);

  testing::internal::CaptureStdout();
  // Two columns meet one row, so there is no product; row 2 below lies past the last index, 1.
  EXPECT_FALSE(QRVDTreeMatrix::Multiply(square, row));
  EXPECT_EQ(square.rowMultiply(weights, 2), 0);
  EXPECT_EQ(testing::internal::GetCapturedStdout(),
            "Error: cols of multiplicand (2) != rows of multiplier (1)"
            "ERROR: in rowMultiply, row (2) not in bounds (1,2)\n");
}
