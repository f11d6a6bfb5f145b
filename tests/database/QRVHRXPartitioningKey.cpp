/*
 * Checks what is done with the partitioning key that the catalog holds for a table: comparing it
 * with a list of columns, completing a list of names, and adding its columns to the fields of a
 * cursor. The tests set the key through partitionBy before they describe SALES, as the description
 * reads it from there.
 */
#include "QRVBuffer.h"
#include "QRVHRXDataCursorCS.h"
#include "output.h"

namespace {

using Names = QRVHRXTableDescr::Names;
using PartitioningKeyTest = OutputTest;

TEST_F(PartitioningKeyTest, IsComparedWithColumnsAndCompletesFields) {
  // PRICE comes first in the key and ID second; NAME matches no branch, gets null and stays
  // outside.
  partitionBy("CASE NAME WHEN 'PRICE' THEN 1 WHEN 'ID' THEN 2 END");
  QRVHRXTableDescr sales = describe("SALES", {{"ID"}, {"PRICE"}});
  EXPECT_TRUE(sales.outPartKeyInInputTable(sales.columns()));
  // Every column of the key must be present, and below, "id" does not count as ID.
  EXPECT_FALSE(sales.outPartKeyInInputTable(describe("SALES", {{"PRICE"}}).columns()));
  EXPECT_TRUE(sales.outPartKeyInInputTable(Names{"ID", "MORE", "PRICE"}));
  EXPECT_FALSE(sales.outPartKeyInInputTable(Names{"id", "PRICE"}));

  Names some = {"NAME", "ID"}, none;
  // Just the missing columns are added, in key order: {NAME, ID} gains PRICE, and an empty list
  // becomes PRICE, ID.
  sales.appendPartitioningKey(some);
  sales.appendPartitioningKey(none);
  EXPECT_THAT(some, ElementsAre("NAME", "ID", "PRICE"));
  EXPECT_THAT(none, ElementsAre("PRICE", "ID"));

  // A table in a nodegroup without any key column is an error, unlike a table that is not
  // partitioned.
  run({"UPDATE SYSVYK.SYSCOLUMNS SET PARTKEYSEQ = 0"});
  EXPECT_FALSE(sales.determinePartitioningKey());
  EXPECT_THAT(message(), StartsWith("E 4800: "));
}

TEST_F(PartitioningKeyTest, ATableThatIsNotPartitionedHasNone) {
  for (const Server &server : {serial2Server, version6Server, mainframeServer}) {
    connectTo(server);
    for (const char *name : {"SALES", "NOWHERE"}) {
      QRVHRXTableDescr table = describe(name, {{"ID"}});
      EXPECT_TRUE(table.determinePartitioningKey());
      // Having no key gives false here, not a match with nothing to compare.
      EXPECT_FALSE(table.outPartKeyInInputTable(table.columns()) ||
                   table.outPartKeyInInputTable(Names{"ID"}));
    }
  }
  EXPECT_EQ(message(), "");
}

TEST_F(PartitioningKeyTest, ACursorReadsItsColumnsBehindTheListedOnes) {
  // Gives all three columns a place, in the order of the table.
  partitionBy("COLNO + 1");
  QRVHRXDataCursorCS cursor(rc, "", caller, "MINE", "SALES", {{{"NAME"}}});
  ASSERT_TRUE(cursor.getTableDescr()->determinePartitioningKey());
  // No column is described in the input, so the fields come from the cursor's own list and the
  // key. NAME is in both and appears once, in front.
  std::istringstream stream("numberOfColumns 0");
  QRVBuffer in(stream);
  ASSERT_TRUE(cursor.readColumnDescr(in));
  std::vector<std::pair<std::string, QRV_FieldType>> fields;
  for (const QRVField *field : cursor.getFields())
    fields.emplace_back(field->getName().c_str(), field->getFieldType());
  EXPECT_THAT(fields, ElementsAre(std::pair("NAME", QRV_CATEGORICAL), std::pair("ID", QRV_CATEGORICAL),
                                  std::pair("PRICE", QRV_CONTINUOUS)));

  Names output = {"PRICE"};
  cursor.appendPartitioningKey(output);
  EXPECT_THAT(output, ElementsAre("PRICE", "ID", "NAME"));
}

}  // namespace
