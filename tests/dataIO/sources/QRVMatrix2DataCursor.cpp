#include "QRVMatrix2DataCursor.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

TEST(Matrix2DataCursor, EachCellIsARecord) {
  QRVDMatrix<double> matrix(2, 2);
  matrix.setShape(2, 2, true);
  matrix.setDiagDefault(1);
  matrix.setElement(1, 0, 0.5);
  short rc = -1;
  QRVMatrix2DataCursor cursor(rc, "M", {"A  ", ""}, matrix);
  EXPECT_EQ(rc, 0);
  EXPECT_EQ(cursor.getInputSize(), 4);

  std::vector<std::string> records;
  const auto read = [&] {
    std::string record;
    for (const QRVField *field : cursor.getFields())
      record += field->isValidValue() ? field->getStringValue().c_str() : "-";
    records.push_back(record);
  };
  EXPECT_EQ(cursor.forEachRecord(read), 0);
  EXPECT_THAT(records, ElementsAre("AA1", "A-0.5", "-A0.5", "--1"));

  records.clear();
  cursor.open();
  EXPECT_TRUE(cursor.skipRecord(3));
  EXPECT_TRUE(cursor.getNextRecord());
  read();
  EXPECT_THAT(records, ElementsAre("--1"));
  EXPECT_FALSE(cursor.getNextRecord());
}

TEST(Matrix2DataCursor, NeedsARowAndAColumnForEachName) {
  short rc = 0;
  QRVMatrix2DataCursor(rc, "M", {"A", "B", "C"}, {2, 2});
  EXPECT_EQ(rc, -2);
}
