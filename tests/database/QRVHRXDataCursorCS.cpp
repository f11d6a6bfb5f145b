/*
 * Checks how a cursor reads a table: which columns become fields, how values turn into texts or
 * numbers, and how a pass runs. A pass goes from open() through getNextRecord() or skipRecord() to
 * END_OF_DATA, and rewind() starts another. The fixture makes its cursors over one shared
 * description of the connection and collects their records as lines. Some tests change the
 * server's release or the sizes it tells, or make a chosen call fail.
 */
#include "QRVHRXDataCursorCS.h"

#include "messaging/failures.h"

using testing::ElementsAre;
using testing::HasSubstr;
using Column = QRVHRXDataCursorCS::Column;
using Columns = std::optional<std::vector<Column>>;

namespace {

class DataCursorTest : public MessagingTest {
protected:
  DataCursorTest() { start(); }

  // No list of columns means all that can be read, while an empty list is refused. A test that
  // wants the constructor to fail passes the return code as expected.
  std::unique_ptr<QRVHRXDataCursorCS> cursorOver(const QRVString &table,
                                                 const Columns &columns = std::nullopt, short expected = 0) {
    short rc = 0;
    auto cursor = std::make_unique<QRVHRXDataCursorCS>(rc, "test", caller, "", table, columns);
    EXPECT_EQ(rc, expected) << currentError();
    return cursor;
  }

  // The rest of a pass, a line for each record: "-" stands for a missing value.
  static std::vector<std::string> records(QRVDataInput &cursor) {
    std::vector<std::string> lines;
    while (cursor.getNextRecord()) {
      std::string line;
      for (const QRVField *field : cursor.getFields()) {
        if (field != cursor.getFields().front()) line += "|";
        line += field->isValidValue() ? field->getStringValue().c_str() : "-";
      }
      lines.push_back(line);
    }
    // getNextRecord() returns false at the end as well as on a failure, so the state has to show
    // that the pass was complete.
    EXPECT_EQ(cursor.getState(), QRVDataInput::END_OF_DATA) << currentError();
    return lines;
  }
  std::vector<std::string> recordsOf(const QRVString &table, const Columns &columns = std::nullopt) {
    const auto cursor = cursorOver(table, columns);
    EXPECT_EQ(cursor->open(), 0) << currentError();
    return records(*cursor);
  }
  void fill(const std::string &table, int rows) {
    database.run("CREATE TABLE " + table + " (N INTEGER, S VARCHAR(40))");
    // N runs from 1 to rows and S repeats it: 3 gives 'row 1', 'row 2' and 'row 3'. The first row
    // does not depend on the limit, so even 0 would give one.
    database.run("WITH RECURSIVE R(I) AS (SELECT 1 UNION ALL SELECT I + 1 FROM R WHERE I < " +
                 std::to_string(rows) + ") INSERT INTO " + table + " SELECT I, 'row ' || I FROM R");
  }

  QRVHRXDatabaseDescrCS caller{QRVHRXDatabaseDescrCS::ofCaller};
};

TEST_F(DataCursorTest, ReadsEveryTypeAsItsOwnKind) {
  database.run(
      "CREATE TABLE T (A CHAR(4), B VARCHAR(9), C LONG VARCHAR, D DATE, E TIME, F TIMESTAMP, G SMALLINT, "
      "H INTEGER, I BIGINT, J REAL, K FLOAT, L DOUBLE, M DECIMAL(7,2), N BLOB(9))");
  database.run(
      "INSERT INTO T VALUES ('a', 'b', 'c', '2000-01-01', '01:00:05', '2000-01-01 01:00:05', 1, 2, 3, 0.5, "
      "1.5, 2.5, -12345.25, x'00')");
  const auto cursor = cursorOver("T");
  EXPECT_THAT(currentError(), HasSubstr("2307"));  // the BLOB is left out
  ASSERT_EQ(cursor->getFields().size(), 13u);
  // The columns are named so that one comparison parts them: A to F hold texts and times, G to M
  // numbers.
  for (const QRVField *field : cursor->getFields())
    EXPECT_EQ(field->isNumeric(), field->getName().view() >= "G") << field->getName().c_str();

  std::vector<Column> numbers, texts;
  for (const char *name : {"D", "E", "F", "G", "H", "I", "J", "K", "L", "M"}) {
    numbers.push_back({name, QRV_CONTINUOUS});
    texts.push_back({name, QRV_CATEGORICAL});
  }
  EXPECT_THAT(recordsOf("T", texts), ElementsAre(rows("SELECT D, E, F, G, H, I, J, K, L, M FROM T").front()));
  const auto asNumbers = cursorOver("T", numbers);
  ASSERT_EQ(asNumbers->open(), 0);
  ASSERT_TRUE(asNumbers->getNextRecord());
  std::vector<double> values;
  for (const QRVField *field : asNumbers->getFields()) values.push_back(field->getRealValue());
  // A time counts its seconds, 1 * 3600 + 5 = 3605. A date counts days with 0001-01-01 as day 1:
  // 1999 years of 365 days and 484 leap days make 730119, so 2000-01-01 is 730120. The timestamp
  // gives the same number, without its time of day.
  EXPECT_THAT(values, ElementsAre(730120, 3605, 730120, 1, 2, 3, 0.5, 1.5, 2.5, -12345.25));
}

TEST_F(DataCursorTest, TellsMissingValuesFromBlanks) {
  database.run("CREATE TABLE T (S CHAR(10), N INTEGER)");
  database.run(
      "INSERT INTO T VALUES ('AB', 0), ('  C ', NULL), ('          ', 1), (x'09' || ' ', 2), (NULL, 3)");
  // Blanks and tabs at the end are cut but blanks in front stay, and a text of nothing else is an
  // empty value, not a missing one. In these two columns it takes a NULL to give the "-".
  EXPECT_THAT(recordsOf("T"), ElementsAre("AB|0", "  C|-", "|1", "|2", "-|3"));
}

// No tool that fills an SQLite file has to keep to the declared length.
TEST_F(DataCursorTest, ReadsCategoriesWholeWhateverTheirColumnDeclares) {
  database.run("CREATE TABLE T (A CHAR, B VARCHAR(6), C DATE, D INTEGER, E DECIMAL(5,2))");
  database.run(
      "INSERT INTO T VALUES ('order-0001', '𝄞𝄢𝄞𝄢𝄞𝄢𝄞', '2020-01-01 10:00', 4006381333931, 1234567),"
      " ('', '', '', 1, 1)");
  const std::string longText(40000, 'x');
  database.run("INSERT INTO T VALUES ('', '" + longText + "', '', 2, 2)");
  // Declared sizes do not limit a category: seven signs of four bytes each come whole from a
  // VARCHAR(6), and DECIMAL(5,2) gives 1234567 its two decimals without cutting it. An empty text
  // is a value in A and B but counts as missing in the date column.
  const Columns columns = {{{"A"}, {"B"}, {"C"}, {"D", QRV_CATEGORICAL}, {"E", QRV_CATEGORICAL}}};
  EXPECT_THAT(recordsOf("T", columns),
              ElementsAre("order-0001|𝄞𝄢𝄞𝄢𝄞𝄢𝄞|2020-01-01 10:00|4006381333931|1234567.00", "||-|1|1.00",
                          "|" + longText + "|-|2|2.00"));
}

TEST_F(DataCursorTest, ReadsTextsWholeFromAServerThatTellsDeclaredSizes) {
  database.run("CREATE TABLE T (A VARCHAR(6), B CHAR(2), C DATE)");
  database.run(
      "INSERT INTO T VALUES ('Bern', 'BE', '2020-01-01'), ('Zürich', '𝄞𝄢', NULL), ('𝄞𝄢𝄞𝄢𝄞𝄢', 'GE', '')");
  const std::vector<std::string> expected = recordsOf("T");
  const DeclaredSizes told({6, 2, 10});
  EXPECT_EQ(recordsOf("T"), expected);
  // A text with more bytes than its column can hold is cut, which is not taken for a NUL in it.
  database.run("INSERT INTO T VALUES ('" + std::string(99, 'x') + "', '', '')");
  // Room is kept for four bytes a character, so the 6 declared characters let 24 of the 99 letters
  // through.
  EXPECT_EQ(recordsOf("T").back(), std::string(24, 'x') + "||-");
}

TEST_F(DataCursorTest, MakesItsFieldsAsWideAsTheirValues) {
  database.run("CREATE TABLE T (S CHAR(2))");
  database.run("INSERT INTO T VALUES ('" + std::string(50, 'x') + "')");
  const auto cursor = cursorOver("T");
  // The declared 2 characters give a width of 3. Opening widens that to 50 + 1 for the value
  // found, so whoever sizes something by the width has to ask after open().
  EXPECT_EQ(cursor->getFields()[0]->getFieldWidth(), 3);
  ASSERT_EQ(cursor->open(), 0);
  EXPECT_EQ(cursor->getFields()[0]->getFieldWidth(), 51);
}

TEST_F(DataCursorTest, FailsOnATextThatEndsBeforeItsEnd) {
  database.run("CREATE TABLE T (N INTEGER, S VARCHAR(9))");
  database.run("INSERT INTO T VALUES (1, 'a'), (2, 'a' || char(0) || 'b'), (3, 'c')");
  const auto cursor = cursorOver("T");
  ASSERT_EQ(cursor->open(), 0);
  EXPECT_TRUE(cursor->getNextRecord());
  // A NUL inside the text fails at its own row: the row before is still delivered, and the bad one
  // is neither shortened to 'a' nor left out.
  EXPECT_FALSE(cursor->getNextRecord());
  EXPECT_EQ(cursor->getState(), QRVDataInput::FAILED);
  EXPECT_THAT(currentError(), HasSubstr("column S"));
}

TEST_F(DataCursorTest, TakesNamesAsTheyStand) {
  database.run(
      "CREATE TABLE \"it's \"\"T\"\"\" (\"a \"\"b\"\"\" INTEGER, \"c'd\" VARCHAR(9), \"A \" INTEGER)");
  database.run("INSERT INTO \"it's \"\"T\"\"\" VALUES (1, 'x', 2)");
  EXPECT_THAT(recordsOf("it's \"T\""), ElementsAre("1|x|2"));
  // In the order of the list, and as often as it names them.
  EXPECT_THAT(recordsOf("it's \"T\"", {{{"c'd"}, {"A"}, {"a \"b\""}, {"A", QRV_CATEGORICAL}}}),
              ElementsAre("x|2|1|2"));
}

TEST_F(DataCursorTest, FindsNamesOfAnyLengthAndWithWhiteSpaceBehindThem) {
  const std::string question(9000, 'Q');
  database.run("CREATE TABLE T (A INTEGER, " + question + " INTEGER)");
  database.run("INSERT INTO T VALUES (1, 2)");
  EXPECT_THAT(recordsOf("T\n", {{{"A\t\n"}}}), ElementsAre("1"));
  EXPECT_EQ(cursorOver("T")->getFields().at(1)->getName().view(), question);
}

TEST_F(DataCursorTest, CountsNoMoreRecordsThanItMayDeliver) {
  fill("T", 4);
  const TraceFile trace(folder);
  for (const long maximum : {0, 3, 5}) {
    const auto cursor = cursorOver("T");
    cursor->setMaxNbRecords(maximum);
    // The maximum cuts the count: of 4 rows, 0 gives 0, 3 gives 3 and 5 gives 4. So 0 is a limit
    // like the others and does not stand for no limit.
    EXPECT_EQ(cursor->getInputSize(), std::min(maximum, 4L));
    EXPECT_TRUE(cursor->open() == 0 && cursor->rewind() == 0);
  }
  expectInOrder(trace.text(),
                {"setInputSize() begin.", "setInputSize() end.", "open2() end.", "rewind2() end."});
}

TEST_F(DataCursorTest, CountsTheRecordsThatItSkipped) {
  fill("T", 4);
  const auto cursor = cursorOver("T");
  ASSERT_EQ(cursor->open(), 0);
  ASSERT_TRUE(cursor->skipRecord(2));
  EXPECT_EQ(records(*cursor).size(), 2u);
  EXPECT_EQ(cursor->getInputSize(), 4);

  ASSERT_EQ(cursor->rewind(), 0);
  EXPECT_FALSE(cursor->skipRecord(5));
  EXPECT_THAT(currentError(), HasSubstr("2318"));  // the end of the data, not a table without rows
}

TEST_F(DataCursorTest, RefusesWhatItCannotRead) {
  database.run("CREATE TABLE T (A INTEGER, B BLOB(9))");
  database.run("CREATE TABLE U (B BLOB(9))");
  // {} asks for all columns and {{}} for none. Both end in 2306 if nothing readable is left, as
  // with U, whose one column is a BLOB.
  const struct {
    const char *table;
    Columns columns;
    const char *message;
  } cases[] = {
      {"NOWHERE", {}, "2305"},
      {"t", {}, "2305"},
      {"U", {}, "2306"},
      {"T", {{}}, "2306"},
      {"T", {{{"A"}, {"C"}}}, "2308"},
      {"T", {{{"B"}}}, "2307"},
      {"T", {{{"B", QRV_CATEGORICAL}}}, "2322"},
  };
  for (const auto &[table, columns, message] : cases) {
    QRVMsg::getInstance()->iresetMessage();
    cursorOver(table, columns, -2);
    EXPECT_THAT(currentError(), HasSubstr(message)) << table;
  }
}

TEST_F(DataCursorTest, DoesNotOpenOverATableWithoutRows) {
  database.run("CREATE TABLE T (A INTEGER)");
  const auto cursor = cursorOver("T");
  EXPECT_EQ(cursor->open(), -2);
  EXPECT_THAT(currentError(), HasSubstr("2320"));
  EXPECT_EQ(cursor->getState(), QRVDataInput::FAILED);
  EXPECT_FALSE(cursor->getNextRecord());
  EXPECT_EQ(cursor->open(), -2);
}

TEST_F(DataCursorTest, StaysOnItsRowWhenOpenedAgain) {
  fill("T", 3);
  const auto cursor = cursorOver("T");
  ASSERT_EQ(cursor->open(), 0);
  ASSERT_TRUE(cursor->getNextRecord());
  // On an open cursor this succeeds and changes nothing, so 2 of the 3 rows are left.
  EXPECT_EQ(cursor->open(), 0);
  EXPECT_EQ(records(*cursor).size(), 2u);
}

TEST_F(DataCursorTest, PassesEachRowOnceWhereverTheBlocksEnd) {
  fill("T", 5000);
  const auto cursor = cursorOver("T");
  EXPECT_EQ(cursor->getInputSize(), 5000);
  ASSERT_EQ(cursor->open(), 0);
  const std::vector<std::string> all = records(*cursor);
  ASSERT_EQ(all.size(), 5000u);
  EXPECT_EQ(all, rows("SELECT N, S FROM T"));
  EXPECT_THAT(currentError(), HasSubstr("2318"));

  // Steps of all lengths leave a cursor on the same row as reading does.
  ASSERT_EQ(cursor->rewind(), 0);
  long row = 0;
  // Each turn skips step rows and reads one more, so row grows by step + 1: 2, 6, 16, 44, 126,
  // 370, 1100, 3288. N numbers the rows from 1 and must equal it. The next step, 6561, would pass
  // the end, and 5000 - 3288 = 1712 rows are left.
  for (long step = 1; row + step < 5000; step *= 3) {
    ASSERT_TRUE(cursor->skipRecord(step));
    ASSERT_TRUE(cursor->getNextRecord());
    row += step + 1;
    EXPECT_EQ(cursor->getFields()[0]->getRealValue(), row);
  }
  EXPECT_FALSE(cursor->skipRecord(5000));
  EXPECT_EQ(cursor->getState(), QRVDataInput::END_OF_DATA);
}

TEST_F(DataCursorTest, FetchesManyRowsAtOnceWhateverTheirColumnDeclares) {
  fill("T", 60);
  std::string columns = "S VARCHAR(32000)";
  for (int i = 0; i < 100; ++i) columns += ", T" + std::to_string(i) + " TEXT";
  database.run("CREATE TABLE WIDE (" + columns + ")");
  database.run("INSERT INTO WIDE (S, T99) SELECT S, N FROM T");
  // T99 is a TEXT column, so SQLite compares its content with '60'. One huge value in the last row
  // must not make the fetches smaller.
  database.run("UPDATE WIDE SET T0 = printf('%.*c', 100000, 'x') WHERE T99 = 60");
  // With the third call failing, all 60 rows have to arrive in the first.
  const FailingCall third("SQLExtendedFetch", 2);  // the second one finds the end
  EXPECT_EQ(recordsOf("WIDE").size(), 60u);
}

TEST_F(DataCursorTest, GoesOnInItsRowsWhenTheTaskCommits) {
  fill("T", 5000);
  const auto cursor = cursorOver("T");
  ASSERT_EQ(cursor->open(), 0);
  ASSERT_TRUE(cursor->getNextRecord());
  database.run("DELETE FROM T WHERE N > 10");
  ASSERT_TRUE(caller.commit(true));
  // The pass under way keeps the rows it was opened over, 5000 less the one read. Rewinding runs
  // the query again and finds the 10 that the deletion left.
  EXPECT_EQ(records(*cursor).size(), 4999u);
  ASSERT_EQ(cursor->rewind(), 0);
  EXPECT_EQ(records(*cursor).size(), 10u);
}

TEST_F(DataCursorTest, ReadsTheChosenRowsInTheirOrder) {
  fill("T", 4);
  const auto cursor = cursorOver("T", {{{"N"}}});
  cursor->setWhereClause("N > 1");
  cursor->setOrderByClause("ORDER BY N DESC");
  EXPECT_EQ(cursor->getInputSize(), 3);
  ASSERT_EQ(cursor->open(), 0);
  EXPECT_THAT(records(*cursor), ElementsAre("4", "3", "2"));
  // The condition is fixed by the first open, so even rewinding keeps to N > 1.
  cursor->setWhereClause("N > 2");  // too late
  ASSERT_EQ(cursor->rewind(), 0);
  EXPECT_THAT(records(*cursor), ElementsAre("4", "3", "2"));
}

TEST_F(DataCursorTest, ACommentBehindTheConditionLeavesTheOrder) {
  fill("T", 4);
  for (const char *condition : {"N > 1 -- all", "N > 1 /* all", "N > 1 /* all *", "N > 1 -- /* all",
                                "N > 1 /* all -- */ AND S <> '/*'"}) {
    const auto cursor = cursorOver("T", {{{"N"}}});
    cursor->setWhereClause(condition);
    cursor->setOrderByClause("ORDER BY N DESC -- the newest first");
    EXPECT_EQ(cursor->getInputSize(), 3);
    ASSERT_EQ(cursor->open(), 0) << condition;
    EXPECT_THAT(records(*cursor), ElementsAre("4", "3", "2")) << condition;
  }
}

// A server before release 2.1 gives its rows one by one.
TEST_F(DataCursorTest, LeavesOutRowsWithAFault) {
  database.run("CREATE TABLE T (S VARCHAR(9))");
  database.run("INSERT INTO T VALUES ('1'), ('two'), ('3'), ('1e999')");
  // Both ways of fetching, in blocks and row by row, must reject the same two rows: 'two' is no
  // number and 1e999 overflows a double.
  for (const char *release : {"02.01.0000", "01.02.0000"}) {
    setenv("HRX_RELEASE", release, true);
    EXPECT_THAT(recordsOf("T", {{{"S", QRV_CONTINUOUS}}}), ElementsAre("1", "3")) << release;
    unsetenv("HRX_RELEASE");
  }
  EXPECT_THAT(contentOf(errorLog), HasSubstr("Records read: 4, rejected: 2"));
}

// Else the rest of the table would be taken for all of it.
TEST_F(DataCursorTest, LeavesOutNoRowThatTheServerFailsToGive) {
  fill("T", 3);
  setenv("HRX_RELEASE", "01.02.0000", true);  // a fetch for each row
  const auto cursor = cursorOver("T");
  EXPECT_EQ(cursor->open(), 0);
  unsetenv("HRX_RELEASE");
  // open() has fetched the first row already, so the call set to fail is the one for the second.
  const FailingCall next("SQLFetch");
  EXPECT_TRUE(cursor->getNextRecord());
  EXPECT_FALSE(cursor->getNextRecord());
  EXPECT_EQ(cursor->getState(), QRVDataInput::FAILED);
}

TEST_F(DataCursorTest, TellsTheStepAtWhichItFails) {
  fill("T", 4);
  // The number tells how many calls of that name succeed first. SQLConnect with 2 lies in open(),
  // since the connections made before it were not kept. Of the fetches, 0 belongs to open(), 1
  // looks for the end and 2 belongs to rewind().
  expectToFailAt({{"SQLConnect", 0, "End constructor after DbConnect."},
                  {"SQLConnect", 2, "open2() end after DbConnect."},
                  {"SQLExecDirect", 1, "setInputSize() end after SELECT COUNT(*)."},
                  {"SQLFreeStmt", 1, "setInputSize() end after SELECT COUNT(*)."},
                  {"SQLSetStmtOption", 1, "DbOpenCursor() end after SELECT."},
                  {"SQLBindCol", 4, "Binding of column 2 to SELECT statement failed"},
                  {"SQLExtendedFetch", 0, "DbOpenCursor() end after DbFetchRecords."},
                  {"SQLExtendedFetch", 1, "DbCloseCursor() end."},
                  {"SQLExtendedFetch", 2, "rewind2() end after DbOpenCursor."}},
                 [&] {
                   short rc = 0;
                   QRVHRXDataCursorCS cursor(rc, "test", caller, "", "T");
                   if (rc < 0 || cursor.getInputSize() != 4 || cursor.open() < 0) return false;
                   while (cursor.getNextRecord()) {
                   }
                   return cursor.getState() == QRVDataInput::END_OF_DATA && cursor.rewind() == 0;
                 });
}

}  // namespace
