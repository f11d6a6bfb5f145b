/*
 * Turns a square matrix into records of row name, column name and cell, row by row.
 */
#include "QRVMatrix2DataCursor.h"

#include "dataIO/texts.h"

TEST(Matrix2DataCursor, EachCellIsARecord) {
  QRVDMatrix<double> matrix(2, 2);
  matrix.setShape(2, 2, true);
  matrix.setDiagDefault(1);
  matrix.setElement(1, 0, 0.5);
  short rc = -1;
  // Blanks at the end of a name are cut, and an empty name becomes a missing category.
  QRVMatrix2DataCursor cursor(rc, "M", {"A  ", ""}, matrix);
  EXPECT_EQ(rc, 0);
  EXPECT_EQ(cursor.getInputSize(), 4);
  EXPECT_EQ(pass(cursor), "A,A,1 A,-,0.5 -,A,0.5 -,-,1");
  cursor.rewind();
  EXPECT_TRUE(cursor.skipRecord(3));
  EXPECT_EQ(rest(cursor), "-,-,1");
}

TEST(Matrix2DataCursor, NeedsARowAndAColumnForEachName) {
  short rc = 0;
  QRVMatrix2DataCursor(rc, "M", {"A", "B", "C"}, {2, 2});
  EXPECT_EQ(rc, -2);
}
