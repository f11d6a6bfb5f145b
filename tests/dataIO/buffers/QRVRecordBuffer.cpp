/*
 * Stores, overwrites and reads back records by position, in memory, in a ring and in a temporary
 * file. The buffers take a record from the current values of the fixture's two fields and put it
 * back there, so reading a record replaces what the fields held. A typical test sets the fields,
 * stores them, and compares the text of the records that a cursor finds.
 */
#include "QRVRecordBuffer.h"

#include "dataIO/texts.h"

namespace {

struct RecordBuffer : testing::Test {
  void set(int value) {
    number.setValue(value);
    word.setValue("w" + std::to_string(value));
  }
  // The cursor comes by value, so the caller's own does not move. A final '!' tells a failure from
  // the ordinary end.
  std::string walk(QRVRecBufCursor cursor) {
    std::string all;
    while (cursor.getNextAvailableRecord()) all += currentRecord(records) + ' ';
    return cursor.hasFailed() ? all + '!' : all;
  }

  Messages messages;
  Folder folder;
  // Members are initialised in this order, so records must stand before the two references into
  // it.
  Records records;
  QRVNumericField &number = records.add<QRVNumericField>("N", QRV_NUMERIC);
  QRVCategoricalField &word = records.add<QRVCategoricalField>("W", QRV_CATEGORICAL);
};

TEST_F(RecordBuffer, KeepsRecordsAtTheirPositions) {
  QRVRecordBuffer buffer(records.getFields(), 6);
  EXPECT_FALSE(buffer.isConsistentAndOpen());
  ASSERT_EQ(buffer.open(), 0);
  EXPECT_EQ(buffer.storeRecord(4), 0);  // with missing values
  set(1);
  EXPECT_EQ(buffer.storeRecord(1), 0);
  EXPECT_EQ(buffer.storeRecord(6), -2);
  EXPECT_EQ(buffer.retrieveRecord(2), -2);
  EXPECT_EQ(walk(buffer.newCursor()), "1,w1 -,- ");

  // The saved record survives the overwriting of its position.
  buffer.saveRecord(1);
  set(2);
  buffer.storeRecord(1);
  buffer.retrieveSavedRecord();
  EXPECT_EQ(currentRecord(records), "1,w1");
  number.setReplacementOfMissingValues("0.5");
  QRVRecBufCursor aroundTheEnd(buffer);
  // Five positions from 3 on, wrapping at 6: 3, 4, 5, 0 and 1.
  aroundTheEnd.setRange(3, 5);
  EXPECT_EQ(walk(aroundTheEnd), "0.5,- 2,w2 ");
  aroundTheEnd.getNextAvailableRecord();
  // The start is 3 again but the count is not renewed, so only 3, 4 and 5 are visited.
  aroundTheEnd.setToFirst();  // with three positions left to visit
  EXPECT_EQ(walk(aroundTheEnd), "0.5,- ");
  buffer.clearData();
  EXPECT_EQ(walk(QRVRecBufCursor(buffer)), "");
}

TEST_F(RecordBuffer, ARingHoldsTheLastRecords) {
  // With three places the fourth record overwrites place 0, so the fifth goes to place 1.
  for (const auto &[capacity, held, next] :
       {std::tuple{3, "2,w2 3,w3 4,w4 ", 1}, {5, "1,w1 2,w2 3,w3 4,w4 ", 4}, {0, "", -1}}) {
    QRVRecordBufferFIFO ring(records.getFields(), capacity);
    ASSERT_EQ(ring.open(), 0);
    for (int i = 1; i <= 4; ++i) {
      set(i);
      ring.putRecord();
    }
    EXPECT_EQ(walk(ring.newCursor()), held);
    EXPECT_EQ(ring.putRecord(), next);
  }
}

TEST_F(RecordBuffer, SpillsWhatIsBeyondItsLimit) {
  QRVRecordBuffer buffer(records.getFields(), 1000);
  buffer.limitMemSizeKB(1);  // 85 records
  buffer.setTempSpaceDirectory(folder.path());
  ASSERT_EQ(buffer.open(), 0);
  for (const int position : {0, 84, 900, 200, 1}) {
    // At 12 bytes a record, 1024 bytes hold positions 0 to 84. Storing 900 creates the file, which
    // is therefore there before 200 and 1.
    EXPECT_EQ(std::filesystem::is_empty(folder.path()), position != 200 && position != 1);
    set(position);
    ASSERT_EQ(buffer.storeRecord(position), 0);
  }
  EXPECT_EQ(walk(buffer.newCursor()), "0,w0 1,w1 84,w84 200,w200 900,w900 ");

  // The file ends at byte 1020 now, so record 200 cannot be read, while those in memory still
  // come.
  std::filesystem::resize_file(*std::filesystem::directory_iterator(folder.path()), 85 * 12);
  EXPECT_EQ(walk(buffer.newCursor()), "0,w0 1,w1 84,w84 !");
  EXPECT_EQ(messages.take(), 2200);
  buffer.close();
  EXPECT_TRUE(std::filesystem::is_empty(folder.path()));
}

TEST_F(RecordBuffer, FailsWithoutRoom) {
  QRVRecordBuffer buffer(records.getFields(), 1000);
  buffer.limitMemSizeKB(1);
  buffer.setTempSpaceDirectory(folder / "gone");
  buffer.open();
  set(1);
  buffer.storeRecord(0);
  // Position 200 needs a file, which cannot be created in a directory that does not exist. Record
  // 0 stays readable.
  EXPECT_EQ(buffer.storeRecord(200), -2);
  EXPECT_EQ(messages.take(), 2191);
  EXPECT_EQ(walk(buffer.newCursor()), "1,w1 ");

  QRVRecordBuffer larger(records.getFields(), 100000);
  larger.limitMemSizeMB(1);  // 87381 records
  larger.setTempSpaceDirectory(folder / "gone");
  larger.open();
  EXPECT_EQ(larger.storeRecord(80000), 0);
  EXPECT_EQ(larger.storeRecord(90000), -2);
  EXPECT_EQ(messages.take(), 2191);

  EXPECT_EQ(QRVRecordBuffer(records.getFields(), 1L << 60).open(), -2);
  EXPECT_EQ(messages.take(), 2201);
}

}  // namespace
