/*
 * Makes data sources from keyword texts and compares the records they deliver with lists written
 * out by hand. A text can hold several sections: mappings and discretizations take theirs from the
 * front, and the source is made from what is left. recordsOf makes the source and lists its
 * records, or gives "refused". Matrices, flat files, pipes and database tables serve as sources.
 */
#include "QRVDDiscretization.h"
#include "QRVDNameMapping.h"
#include "QRVDValueMapping.h"
#include "QRVFlatFileOutputCursor.h"
#include "QRVLookasideBuffer.h"
#include "QRVSampleFilter.h"
#include "descriptions.h"
#include "messaging/messaging.h"

// TOTAL is PRICE times COUNT. Cake gives 4 * 3 = 12, which is not below 5 and so large; soup has
// no price, takes the default 1 and gives 1 * 2 = 2, small. The last tea has a count of 0, so its
// TOTAL fails the filter > 0 and the record is dropped.
TEST(Factory, OneTextMapsComputesAndFilters) {
  const Folder folder;
  Text text("PRICES;" + matrix({"ITEM;cat", "PRICE;num"}, {"tea;2.5", "cake;4"}) + plain +
            "argument-fields 1;ITEM;value-field PRICE;"
            "SIZES;" +
            matrix({"UP TO;cont", "FLAG;cat", "SIZE;cat"}, {"5;<;small", ";;large"}) + plain +
            "boundary-field UP TO;interval-flag-field FLAG;value-field SIZE;"
            "ORDERS;datatype UQXFILE file-offset 1 datafiles 1;" +
            written(folder / "orders", "item count;tea  1;cake 3;soup 2;tea  0;") + R"(
      recllen 6 datafields 2
      ITEM
      cat single 1 1 5
      COUNT
      num single 1 6 6
      computed-fields 3
      PRICE
      num single value PRICES
      default-value 1
      FITEM
      TOTAL
      cont single function product 2
      FPRICE
      FCOUNT
      nb-buckets 3
      SIZE
      cat single discr SIZES
      FTOTAL
      record-filter-disjunctions 1
      conjunctions 1 + > 2
      FTOTAL
      Cnum0)");
  short rc = -1;
  // Both objects have to outlive the pass, as the computed fields look their values up in them.
  const QRVDValueMapping prices(rc, text);
  ASSERT_EQ(rc, 0);
  const QRVDDiscretization sizes(rc, text);
  ASSERT_EQ(rc, 0);
  EXPECT_EQ(recordsOf(text), "tea,1,2.5,2.5,small cake,3,4,12,large soup,2,1,2,small");
}

TEST(Factory, ReadsWhatTheOutputCursorHasWritten) {
  const Folder folder;
  Text text("NAMES;" + matrix({"A;cat", "B;cat"}, {}) + plain + "argument-field A;description-field B;" +
            "M;" + matrix({"WORD;cat", "N;num"}, {"a b;1.5", ";-20"}) + plain);
  short rc = 0;
  const QRVDNameMapping names(rc, text);
  QRVDataCursorAux::Source source;
  ASSERT_EQ(QRVDataCursorAux::createDataSourceInput(text, source), 0);
  source->findField("WORD")->setNameMapping(&names);

  QRVFlatFileOutputCursor output("OUT", folder / "data", folder / "par");
  // Hands over the fields themselves: putRecord has no argument and writes what they hold at the
  // current record of the source.
  output.initRecord(source->getFields());
  output.open(2);
  source->forEachRecord([&] { output.putRecord(); });
  ASSERT_EQ(output.close(), 0);
  // abs turns -20 into 20. A count of -1 means no filter, so both records return, the empty WORD
  // as a missing value.
  EXPECT_EQ(recordsOf("BACK;output-parameter-file " + folder / "par" +
                      ";computed-fields 1;A;num single function abs 1;FN;record-filter-disjunctions -1"),
            "a b,1.5,1.5 -,-20,20");
}

TEST(Factory, ASourceCanBeSampledAndBuffered) {
  Text text("M;" + matrix({"N;num"}, {"1", "2", "3"}) + plain);
  QRVDataCursorAux::Source source;
  ASSERT_EQ(QRVDataCursorAux::createDataSourceInput(text, source), 0);
  QRVInSampleFilter sample(*source);
  sample.setSampleLastN(2);
  QRVLookasideBuffer buffer(sample, nullptr);
  buffer.setInputBufferFields(buffer.getNumericFields(), {});
  buffer.open();
  buffer.rewind();
  // The records are asked for after this, so open and rewind must have brought the last two of 1,
  // 2, 3 into the buffer.
  source->close();
  EXPECT_EQ(rest(buffer), "2 3");
}

TEST(Factory, MakesPipes) {
  EXPECT_EQ(recordsOf("P;datatype PIPE command seq 2;recllen 1 datafields 1;N;num single 1 1 1;" + plain),
            "1 2");
}

using FactoryWithDatabase = MessagingTest;

// The minus before the operator negates the predicate, the 2 after it counts the operands, and
// Cnum2 is the constant 2. The roots are 1, 2 and 3, so the row with 4 is left out.
TEST_F(FactoryWithDatabase, MakesTableCursors) {
  database.run("CREATE TABLE T (N INTEGER)");
  database.run("INSERT INTO T VALUES (1), (4), (9)");
  start();
  EXPECT_EQ(recordsOf("T;datatype HRX dbname " + file + ";userid " + database.schema() +
                      ";end-of-database-setting table T;allcolumns endofHRXsettings;"
                      "computed-fields 1;ROOT;num single function sqrt 1;FN;"
                      "record-filter-disjunctions 1 conjunctions 1 - = 2;FROOT;Cnum2"),
            "1,1 9,3");
}

TEST(Factory, RefusesAWrongText) {
  Messages messages;
  const Folder folder;
  const std::string source = "M;" + matrix({"N;num"}, {"1"});
  // Each text is paired with a part of the message it must lead to. computed-fields has to stand
  // before the record filter, and 99999999999, which does not fit into 32 bits, is refused like
  // the empty text.
  const std::pair<std::string, const char *> cases[] = {
      {"", "W 2006"},
      {"M;type MATRIX", "type; expected: datatype"},
      {"M;datatype TAPE", "UQXFILE, PIPE, MATRIX, HRX"},
      {"M;output-parameter-file " + folder / "none", "E 2087"},
      {"M;output-parameter-file " + written(folder / "far", "999 datatype"), "expected: datatype"},
      {source + "record-filter-disjunctions 0", "expected: computed-fields"},
      {source + "computed-fields 0", "expected: record-filter-disjunctions"},
      {source + "computed-fields 99999999999;A;num single rules", "W 2006"},
      {source + "computed-fields 1;A;num one rules", "single, multiple"},
      {source + "computed-fields 1;A;bin single function abs 1;FN", "result type QRVCHAR*"},
      {source + "computed-fields 1;A;num single function abs 1;FA", "E 2009"},
      {source + "computed-fields 1;A;num single rules nb-buckets -1", "E 1292"},
      {source + "computed-fields 0 record-filter-disjunctions 1 conjunctions 1 + like", "E 2066"},
  };
  for (const auto &[description, message] : cases) {
    EXPECT_EQ(recordsOf(description), "refused") << description;
    EXPECT_THAT(messages.text(), testing::HasSubstr(message));
    messages.take();
  }
}
