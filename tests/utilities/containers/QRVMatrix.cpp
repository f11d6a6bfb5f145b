/*
 * Checks a matrix with a fixed size, its return codes and its text form. QRVMatrix counts rows and
 * columns from one, QRVMatrix0 from zero; reading outside yields the init value, and writing
 * outside returns a code. The text has the rows, the columns and the symmetry flag in its first
 * line, and the values row by row in what follows. A failed construction or load leaves a matrix
 * without rows.
 */
#include "QRVMatrix.h"

#include <gtest/gtest.h>

#include <sstream>

#include "QRVString.h"

namespace {

template <class Matrix>
std::string textOf(const Matrix &matrix) {
  std::ostringstream out;
  matrix.save(out);
  return out.str();
}

TEST(QRVMatrix, TellsWhatIsWrongWithASize) {
  struct Case {
    long rows, columns;
    bool symmetric;
    long rc;
  };
  const Case cases[] = {
      {0, -1, false, 1030}, {1, 0, false, 1031}, {2, 3, true, 1034}, {1L << 40, 1L << 40, false, 1003}};
  for (const Case &c : cases) {
    long rc = 0;
    QRVMatrix<double> matrix(rc, c.rows, c.columns, 7.5, c.symmetric);
    EXPECT_EQ(rc, c.rc);
    EXPECT_EQ(matrix.getNbRows(), 0);
    EXPECT_EQ(matrix.getValue(1, 1), 7.5);
  }
}

TEST(QRVMatrix, CountsFromOneOrFromZero) {
  long rc = -1;
  QRVMatrix<double> one(rc, 3, 3, 7.5, true);
  EXPECT_EQ(rc, 0);
  EXPECT_EQ(one.setValue(1, 3, 2), 0);
  EXPECT_EQ(one.getValue(3, 1), 2);
  EXPECT_TRUE(one.isSymmetrical());
  // Row and column are both wrong here; the row is checked first.
  EXPECT_EQ(one.setValue(0, 9, 2), 1032);
  EXPECT_EQ(one.setValue(1, 0, 2), 1033);
  EXPECT_EQ(one.getValue(0, 0), 7.5);

  QRVMatrix0<double> zero(rc, 2, 2, 7.5, false);
  EXPECT_EQ(zero.setValue(0, 1, 2), 0);
  // Counted from zero, a matrix of two rows has no row 2.
  EXPECT_EQ(zero.setValue(2, 0, 2), 1032);
  EXPECT_EQ(textOf(zero), "2 2 0\n7.5 2 7.5 7.5\n");
}

TEST(QRVMatrix, ReadsWhatItWrites) {
  for (std::string text : {"2 2 1\n1 2.5 2.5 4\n", "0 0 0\n\n"}) {
    // The word behind the matrix shows that load() does not read too far.
    std::istringstream in(text + "next");
    QRVMatrix<double> matrix;
    EXPECT_EQ(matrix.load(in), 0);
    EXPECT_EQ(textOf(matrix), text);
    std::string rest;
    in >> rest;
    EXPECT_EQ(rest, "next");
  }
  // Texts take one line each and keep their blanks; an empty line is an empty text.
  std::istringstream in("2 1 0\n a b \n\n\n");
  long rc = -1;
  const QRVMatrix<QRVString> texts(rc, in);
  EXPECT_EQ(rc, 0);
  EXPECT_EQ(texts.getValue(1, 1), " a b ");
  EXPECT_EQ(texts.getValue(2, 1), "");
  EXPECT_EQ(textOf(texts), "2 1 0\n a b \n\n");
}

TEST(QRVMatrix, RefusesASizeThatTheTextDoesNotFill) {
  // The product of 2000000000 twice still fits into 64 bits, that of 4000000000000 does not; both
  // must fail by the missing values or the size and not by an attempt to allocate.
  for (const char *text : {"", "x", "-1 2 0\n1 2\n", "2 2 0\n1 2 3\n", "2000000000 2000000000 0\n1\n",
                           "4000000000000 4000000000000 0\n1\n", "2 1 0\n1 x\n"}) {
    std::istringstream in(text);
    QRVMatrix<double> matrix;
    EXPECT_EQ(matrix.load(in), 1003) << text;
    EXPECT_EQ(matrix.getNbRows(), 0);
  }
}

TEST(QRVMatrix, PrintsNumbersAsATable) {
  std::istringstream in("1 2 0\n1 2\n");
  QRVMatrix<double> matrix;
  matrix.load(in);
  testing::internal::CaptureStdout();
  matrix.print();
  QRVMatrix<long>().print();  // nothing
  // Four decimals and a tab behind each number, also behind the last one.
  EXPECT_EQ(testing::internal::GetCapturedStdout(), "\nA matrix of order 1 x 2 :\n\n1.0000\t2.0000\t\n");
}

}  // namespace
