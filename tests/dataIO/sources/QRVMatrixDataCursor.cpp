/*
 * Reads a small matrix from a description text, hands out its rows as records and checks that
 * wrong descriptions are refused.
 */
#include "QRVMatrixDataCursor.h"

#include "dataIO/texts.h"

TEST(MatrixDataCursor, EachRowIsARecord) {
  short rc = -1;
  // The fields pick their columns by number: THE WORD takes column 2 and N column 1. The cell x is
  // no number and so a missing one.
  Text text("3 2 0;1; one  ;x;  ;3 ;three;datafields 2;THE WORD;cat single 2;N;num single 1");
  QRVMatrixDataCursor matrix(rc, text, "M");
  ASSERT_EQ(rc, 0);
  EXPECT_EQ(matrix.getInputSize(), 3);
  EXPECT_EQ(matrix.getInputType(), QRVDataInput::MATRIX_CURSOR);
  EXPECT_EQ(QRVInputFilter(matrix).getBaseTableType(), QRVDataInput::MATRIX);
  EXPECT_EQ(matrix.getLocator(), "");
  EXPECT_EQ(matrix.findField("N")->getFieldDescr()->fieldDescrType(), QRVFieldDescr::SOURCE);
  matrix.needMultiplePasses(false);  // a matrix can be rewound all the same
  // The longest cell of the column is " one  ", with its blanks.
  EXPECT_EQ(matrix.findField("THE WORD")->getFieldWidth(), 6);
  EXPECT_EQ(pass(matrix), " one,1 -,- three,3");

  matrix.getFields()[0]->setReplacementOfMissingValues("none");
  matrix.getFields()[1]->setReplacementOfMissingValues("0.5");
  matrix.rewind();
  // A skip beyond the end does not move the cursor: the next one still starts before the first
  // record.
  EXPECT_FALSE(matrix.skipRecord(4));
  EXPECT_TRUE(matrix.skipRecord(1));
  EXPECT_EQ(rest(matrix), "none,0.5 three,3");
}

TEST(MatrixDataCursor, RefusesAWrongDescription) {
  Messages messages;
  // In the last two cases the matrix has one column, so there is no column 0 or 2.
  const std::pair<const char *, int32_t> cases[] = {
      {"99999999 9 0;a;", 1003},
      {"99999999999 0 0;datafields 0", 2037},
      {"1 1 0;a;b;datafields 1", 2001},
      {"1 1 0;a;datafields 1;C;text single 1", 2002},
      {"1 1 0;a;datafields 1;C;cat single 0", 2037},
      {"1 1 0;a;datafields 1;C;cat single 2", 2037},
  };
  for (const auto &[description, message] : cases) {
    short rc = 0;
    Text text(description);
    QRVMatrixDataCursor(rc, text, "M");
    EXPECT_EQ(rc, -2) << description;
    EXPECT_EQ(messages.take(), message) << description;
  }
}
