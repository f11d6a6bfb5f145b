/*
 * Checks how a data cursor is built from a text of settings. read() puts the lines of the
 * connection before the given text and lets the constructor parse the whole; the result code lands
 * in rc, and the tests then look at the fields, the records or the current error. The stream, its
 * buffer and rc belong to the fixture, so a test can read on in the buffer where the constructor
 * stopped.
 */
#include "QRVBuffer.h"
#include "QRVHRXDataCursorCS.h"
#include "messaging/messaging.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

class CursorTextTest : public MessagingTest {
protected:
  // The blanks in the names force the text and the SELECT to take them whole, and PHOTO has a type
  // that cannot become a field.
  CursorTextTest() {
    database.run(
        "CREATE TABLE \"MY T\" (\"THE KIND\" VARCHAR(30) NOT NULL, AMOUNT DECIMAL(7, 2), PHOTO BLOB)");
    database.run(
        "INSERT INTO \"MY T\" VALUES ('a', 1, NULL), ('b', 2.5, NULL), ('c', 3, NULL), ('d', 4, NULL)");
    start();
  }

  std::unique_ptr<QRVHRXDataCursorCS> read(const std::string &table) {
    // Assigning to the stream keeps the object that the buffer was made over, so one test can
    // parse several texts.
    stream = std::istringstream("dbname " + file + "\nuserid " + database.schema() +
                                "\nend-of-database-setting\n" + table);
    return std::make_unique<QRVHRXDataCursorCS>(rc, in, "source");
  }

  // Must stand before the buffer, which is built from it.
  std::istringstream stream;
  QRVBuffer in{stream};
  short rc = 0;
};

TEST_F(CursorTextTest, ReadsTheListedColumnsOfTheChosenRows) {
  // The 2 behind whereClause counts the two lines with text and not the empty one between them.
  // Line breaks have to survive, since the comment at the end of the first line would otherwise
  // swallow the OR part and only 'a' would be found.
  const auto cursor = read("schema " + database.schema() + R"(
      table  MY T
      numberOfColumns 2
      AMOUNT
      cont multiple nb-buckets 5
      THE KIND
      cat single
      whereClause 2 AMOUNT = 1  -- and

      OR "THE KIND" = 'b'
      orderClause 1
      ORDER BY AMOUNT DESC
      endofHRXsettings next)");
  ASSERT_EQ(rc, 0) << currentError();
  EXPECT_EQ(in.readToken(), "next");
  EXPECT_EQ(cursor->getTableDescr()->tableType(), 'T');
  const std::vector<QRVField *> &fields = cursor->getFields();
  ASSERT_EQ(fields.size(), 2u);
  EXPECT_EQ(fields[0]->getFieldType(), QRV_CONTINUOUS);
  EXPECT_TRUE(fields[1]->isValidValue());
  EXPECT_EQ(cursor->getInputSize(), 2);

  std::vector<std::pair<double, std::string>> records;
  EXPECT_EQ(cursor->forEachRecord([&] {
    records.emplace_back(fields[0]->getRealValue(), fields[1]->getStringValue().c_str());
  }),
            0);
  EXPECT_THAT(records, ElementsAre(std::pair(2.5, "b"), std::pair(1.0, "a")));
}

TEST_F(CursorTextTest, AllColumnsAreThoseThatCanBeMinedAndTheirFieldsTellOfThem) {
  const auto cursor = read("table\nMY T\nallcolumns whereClause 0 endofHRXsettings");
  ASSERT_EQ(rc, 0) << currentError();
  EXPECT_EQ(cursor->getLocator().c_str(), database.schema() + ".MY T");
  EXPECT_EQ(cursor->getInputType(), QRVDataInput::TABLE_CURSOR);
  EXPECT_EQ(cursor->getBaseTableType(), QRVDataInput::DATABASE_TABLE);
  std::vector<std::string> columns;
  for (const QRVField *field : cursor->getFields()) {
    const QRVFieldDescr &descr = *field->getFieldDescr();
    std::ostringstream text;
    text << descr.fieldDescrType() << '|' << descr.getName() << '|' << descr.getType() << '|'
         << descr.getLength() << '|' << descr.getScale() << '|' << descr.getNullInd() << '|'
         << descr.getFCType() << '|' << descr.getFSqlType() << '|' << descr.getWidth() << '|'
         << descr.getUdtSchema() << descr.getUdt();
    columns.push_back(text.str());
  }
  // PHOTO is left out without an error, and the VARCHAR(30) gets a width of 31, one more than its
  // length.
  EXPECT_THAT(columns, ElementsAre("1|THE KIND|VARCHAR|30|0|N|1|12|31|", "1|AMOUNT|DECIMAL|7|2|Y|8|3|23|"));
}

TEST_F(CursorTextTest, ATableWithoutColumnsIsReadButDoesNotOpen) {
  const auto cursor = read("table MY T\nendofHRXsettings");
  EXPECT_EQ(rc, 0);
  EXPECT_EQ(cursor->open(), -2);
  EXPECT_THAT(currentError(), HasSubstr("E 2303: "));
}

TEST_F(CursorTextTest, TellsWhatIsWrongWithTheText) {
  const TraceFile trace(folder);
  // The count 99999999999 exceeds 32 bits as well as the entries given, so the parser has to fail
  // at the end of the text.
  const std::pair<const char *, const char *> cases[] = {
      {"allcolumns", "allcolumns; expected: table"},
      {"table NOWHERE\nendofHRXsettings", "E 2305"},
      {"table MY T\nschema S\nendofHRXsettings", "schema; expected: endofHRXsettings"},
      {"table MY T\nnumberOfColumns many", "many; expected: number"},
      {"table MY T\nnumberOfColumns 99999999999\nAMOUNT\nnum single\n", "E 2308"},
      {"table MY T\nnumberOfColumns 1\nAMOUNT\ncontinuous single", "cont, num, cat, discr-num, bin"},
      {"table MY T\nnumberOfColumns 1\nAMOUNT\ncont one", "single, multiple"},
      {"table MY T\nnumberOfColumns 1\nAMOUNT\ncont single nb-buckets x", "x; expected: number"},
      {"table MY T\nnumberOfColumns 1\nPHOTO\ncat single", "E 2322"},
      {"table MY T\nwhereClause 99999999999\nA = 1\n", "W 2006"},
  };
  for (const auto &[text, message] : cases) {
    // Without this a message of the case before could satisfy the check.
    QRVMsg::getInstance()->iresetMessage();
    read(text);
    EXPECT_EQ(rc, -2) << text;
    EXPECT_THAT(currentError(), HasSubstr(message)) << text;
  }
  expectInOrder(trace.text(), {"End constructor after readTable.", "getTableInfo end.",
                               "End constructor after readColumnDescr."});

  // Without connection settings the constructor fails before it knows a table, hence the empty
  // locator.
  stream = std::istringstream("table MY T");
  QRVHRXDataCursorCS withoutDatabase(rc, in, "source");
  EXPECT_EQ(rc, -2);
  EXPECT_EQ(withoutDatabase.getLocator(), "");
}

}  // namespace
