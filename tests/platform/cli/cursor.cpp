// How values reach the variables of the caller.
#include <cstring>

#include "client.h"
#include "kept.h"

namespace {

// The client has no path and so shares the connection of database: tables made there are visible
// to select at once. The statement is built from the client and must be declared after it, which
// also ends it first.
class FetchTest : public RoutineTest {
protected:
  Client client;
  Statement select{client};
};

// Type and value are pasted into the SQL as they stand, so a text brings its own quotes. The
// expected text is not compared when the fetch ends in an error.
struct TextCase {
  const char *type, *value, *text;
  SQLINTEGER size = 0;  // of the variable, without the closing NUL; 0: as the server tells it
  const char *sqlState = "";
};

// SQLite enforces no length.
TEST_F(FetchTest, WritesEveryTypeAsTextAndTellsTheRoomForIt) {
  // CHAR is filled with blanks up to its declared length, but not at 2147483647, and a longer
  // value stays whole. DECIMAL is rounded as it is written: 2.675 becomes 2.68, although the
  // nearest double lies below it. -0.001 becomes 0.00 without a sign, and -1e300 keeps its
  // exponent instead of 300 digits.
  const TextCase cases[] = {
      {"CHAR(5)", "'Ann'", "Ann  "},
      {"CHAR(30)", "'Ann'", "Ann                           "},
      {"CHAR", "'order-0001'", "order-0001"},
      {"CHAR(2147483647)", "'Ann'", "Ann"},
      {"VARCHAR(5)", "'Ann '", "Ann "},
      {"VARCHAR(5)", "'the longest of all texts, by far'", "the longest of all texts, by far"},
      {"VARCHAR(5)", "'Jörg Maß'", "J", 2, "01004"},
      {"SMALLINT", "-1234567", "-1234567"},
      {"INTEGER", "4006381333931", "4006381333931"},
      {"INTEGER", "123456789012", "", 11, "22003"},
      {"BIGINT", "-9223372036854775808", "-9223372036854775808"},
      {"REAL", "0.1", "0.1"},
      {"FLOAT", "-2.2250738585072014e-308", "-2.2250738585072014e-308"},
      {"DOUBLE", "5", "5"},
      {"DOUBLE", "-0.0", "0"},
      {"DECIMAL(5,2)", "5", "5.00"},
      {"DECIMAL(4,2)", "2.5", "2.50"},
      {"DECIMAL(4,2)", "2.675", "2.68"},
      {"DECIMAL(5,2)", "-1234567.891", "-1234567.89"},
      {"DECIMAL(5,2)", "-0.001", "0.00"},
      {"DECIMAL(5,2)", "9223372036854775807", "9223372036854775807.00"},
      {"DECIMAL(5,2)", "-1e300", "-1e+300"},
      {"DECIMAL(31,31)", "-99999999999999.5", "-99999999999999.5000000000000000000000000000000"},
      {"DECIMAL(2,2)", "-0.25", "-0.25"},
      {"DECIMAL(5)", "-99999", "-99999"},
      {"DATE", "'2001-02-03 04:05'", "2001-02-03 04:05"},
      {"TIMESTAMP", "'2001-02-03 04:05:06.123456789'", "2001-02-03 04:05:06.123456789"},
      {"BLOB(2)", "x'0aff102030405060708090a0b0c0d0'", "0AFF102030405060708090A0B0C0D0"},
  };
  for (const TextCase &test : cases) {
    SCOPED_TRACE(std::string(test.type) + " " + test.value);
    // The table is made anew for each case, because the declared type of the column is what is
    // being tested.
    database.run("DROP TABLE IF EXISTS T");
    database.run(std::string("CREATE TABLE T (A ") + test.type + ")");
    database.run(std::string("INSERT INTO T VALUES (") + test.value + ")");
    SQLINTEGER size = 0, length = 0;
    ASSERT_EQ(select.run("SELECT A FROM T"), SQL_SUCCESS);
    // The told size must hold the actual value, not just the declared one: the long text in
    // VARCHAR(5) is read into exactly this room and must come without 01004.
    ASSERT_EQ(SQLColAttributes(select.handle, 1, SQL_COLUMN_DISPLAY_SIZE, nullptr, 0, nullptr, &size),
              SQL_SUCCESS);
    // A smaller room cuts a text but refuses a number. Of 'Jörg Maß' 2 bytes keep just "J", as the
    // ö takes two bytes in UTF-8 and is not split. The 12 digits of 123456789012 do not fit into
    // 11, and a shortened number would be a wrong one, so this is 22003.
    if (test.size != 0) size = test.size;
    std::string text(static_cast<size_t>(size) + 1, '#');
    ASSERT_EQ(SQLBindCol(select.handle, 1, SQL_C_CHAR, text.data(), size + 1, &length), SQL_SUCCESS);
    const SQLRETURN code = SQLFetch(select.handle);
    const std::string error = select.error();
    EXPECT_EQ(error.substr(0, 5), test.sqlState);
    // After an error there is no text to compare; its state has been checked above.
    if (code == SQL_ERROR) continue;
    // A cut text is still delivered, with a warning in place of plain success.
    EXPECT_EQ(code, error.empty() ? SQL_SUCCESS : SQL_SUCCESS_WITH_INFO);
    EXPECT_STREQ(text.c_str(), test.text);
  }
}

// Stands for NULL in the table of cases, so no case may expect the number -1 itself.
constexpr double missing = -1;

struct NumberCase {
  const char *value;
  SQLSMALLINT cType;
  double number;
  const char *sqlState = "";
};

TEST_F(FetchTest, ReadsNumbersFromNumbersAndTexts) {
  // Texts convert with blanks, sign and exponent, so ' +1.5e2 ' is 150, and a blank text is NULL.
  // What is too small becomes 0 (1e-400), what is too large is 22003 (1e400, or 2147483648 for 32
  // bits). Decimals are cut off, not rounded: -3.9 gives -3. A blob is no number even if its byte
  // is a digit. DAYS hands back a text that it cannot read, which then fails to convert.
  const NumberCase cases[] = {
      {"7", SQL_C_DOUBLE, 7},
      {"' +1.5e2 '", SQL_C_DOUBLE, 150},
      {"'1e-400'", SQL_C_DOUBLE, 0},
      {"'1e400'", SQL_C_DOUBLE, 0, "22003"},
      {"'12 km'", SQL_C_DOUBLE, 0, "22005"},
      {"''", SQL_C_DOUBLE, missing},
      {"' '", SQL_C_LONG, missing},
      {"'inf'", SQL_C_DOUBLE, 0, "22005"},
      {"x'31'", SQL_C_DOUBLE, 0, "22005"},
      {"DAYS('yesterday')", SQL_C_DOUBLE, 0, "22005"},
      {"2147483647", SQL_C_LONG, 2147483647},
      {"2147483648", SQL_C_LONG, 0, "22003"},
      {"-3.9", SQL_C_LONG, -3},
      {"'12'", SQL_C_SHORT, 12},
      {"32768", SQL_C_SSHORT, 0, "22003"},
  };
  for (const NumberCase &test : cases) {
    SCOPED_TRACE(test.value);
    // One place serves all C types of the cases; it is aligned and sized for the widest, the
    // double.
    alignas(double) char place[sizeof(double)];
    SQLINTEGER length = 0;
    ASSERT_EQ(select.run(std::string("SELECT ") + test.value), SQL_SUCCESS) << select.error();
    ASSERT_EQ(SQLBindCol(select.handle, 1, test.cType, place, 0, &length), SQL_SUCCESS);
    const SQLRETURN code = SQLFetch(select.handle);
    EXPECT_EQ(select.error().substr(0, 5), test.sqlState);
    EXPECT_EQ(code, *test.sqlState ? SQL_ERROR : SQL_SUCCESS);
    if (code != SQL_SUCCESS) continue;
    // The indicator is looked at before the place, which need not hold a number when the value is
    // NULL.
    const double number = length == SQL_NULL_DATA      ? missing
                          : test.cType == SQL_C_DOUBLE ? *reinterpret_cast<double *>(place)
                          : test.cType == SQL_C_LONG   ? *reinterpret_cast<int32_t *>(place)
                                                       : *reinterpret_cast<int16_t *>(place);
    EXPECT_EQ(number, test.number);
  }
}

// The layout of the data cursor: indicators and values side by side, at odd addresses.
TEST_F(FetchTest, FillsBlocksOfRowsAndMarksFaultyOnes) {
  database.run("CREATE TABLE T (AGE VARCHAR(5), NAME VARCHAR(5))");
  database.run("INSERT INTO T VALUES ('1', 'a'), ('two', 'b'), (NULL, 'c'), ('4', 'd'), ('5', NULL)");
  // Indicator, double, indicator and a text of two letters with its NUL make 19 bytes, so the
  // second row begins at byte 19 and its double at 23.
  constexpr size_t rowWidth = 4 + 8 + 4 + 3, blockRows = 3;
  char buffer[rowWidth * blockRows];
  SQLUSMALLINT status[blockRows];
  SQLUINTEGER rows = 0;
  // Writes a block as text: a good row as age and name with "-" for NULL, any other row as the
  // number of its status. The values are copied out with memcpy because a double at byte 23 must
  // not be read in place.
  const auto describe = [&] {
    std::string text;
    for (size_t i = 0; i < blockRows; ++i) {
      const char *const row = buffer + i * rowWidth;
      SQLINTEGER ageLength = 0, nameLength = 0;
      double age = 0;
      std::memcpy(&ageLength, row, 4);
      std::memcpy(&age, row + 4, 8);
      std::memcpy(&nameLength, row + 12, 4);
      if (status[i] != SQL_ROW_SUCCESS) {
        text += std::to_string(status[i]) + ";";
      } else {
        text += (ageLength == SQL_NULL_DATA ? "-" : std::to_string(static_cast<int>(age))) +
                (nameLength == SQL_NULL_DATA ? "-" : row + 16) + ";";
      }
    }
    return text;
  };

  ASSERT_EQ(select.run("SELECT AGE, NAME FROM T"), SQL_SUCCESS);
  ASSERT_EQ(SQLSetStmtOption(select.handle, SQL_ROWSET_SIZE, blockRows), SQL_SUCCESS);
  // Binding by row: for each further row the driver moves the addresses of values and indicators
  // on by rowWidth, so the two bindings below name the places of the first row alone.
  ASSERT_EQ(SQLSetStmtOption(select.handle, SQL_BIND_TYPE, rowWidth), SQL_SUCCESS);
  const auto indicatorAt = [&](size_t offset) { return reinterpret_cast<SQLINTEGER *>(buffer + offset); };
  ASSERT_EQ(SQLBindCol(select.handle, 1, SQL_C_DOUBLE, buffer + 4, 8, indicatorAt(0)), SQL_SUCCESS);
  ASSERT_EQ(SQLBindCol(select.handle, 2, SQL_C_CHAR, buffer + 16, 3, indicatorAt(12)), SQL_SUCCESS);

  // 'two' is no number. Its row gets the status 5 and counts among the three, while the rows
  // around it are delivered; the block as a whole ends with a warning.
  EXPECT_EQ(SQLExtendedFetch(select.handle, SQL_FETCH_NEXT, 0, &rows, status), SQL_SUCCESS_WITH_INFO);
  EXPECT_EQ(rows, 3u);
  EXPECT_EQ(describe(), "1a;5;-c;");
  EXPECT_EQ(select.error().substr(0, 5), "22005");
  EXPECT_EQ(SQLExtendedFetch(select.handle, SQL_FETCH_NEXT, 0, &rows, status), SQL_SUCCESS);
  EXPECT_EQ(rows, 2u);
  // Two rows were left, so the third place of the block is marked 3, for no row.
  EXPECT_EQ(describe(), "4d;5-;3;");
  EXPECT_EQ(SQLExtendedFetch(select.handle, SQL_FETCH_NEXT, 0, &rows, status), SQL_NO_DATA);
}

// As SQLite imports a line without values: only a text can be empty.
TEST_F(FetchTest, ABlankTextIsAValueOnlyAmongTexts) {
  database.run("CREATE TABLE T (A SMALLINT, B DATE, C TIME, D TIMESTAMP, E MONEY, F VARCHAR(5), G STRING)");
  database.run("INSERT INTO T VALUES ('', '', '', '', '', '', ''), (' ', ' ', ' ', ' ', ' ', ' ', 'x')");
  char value[7][6];
  SQLINTEGER length[7];
  ASSERT_EQ(select.run("SELECT * FROM T"), SQL_SUCCESS);
  for (SQLUSMALLINT i = 0; i < 7; ++i)
    ASSERT_EQ(SQLBindCol(select.handle, i + 1, SQL_C_CHAR, value[i], sizeof value[i], &length[i]),
              SQL_SUCCESS);
  // In the first line the two texts are empty, length 0; in the second F holds one blank and G one
  // letter, length 1. The five other columns are NULL in both lines, even E with its unknown type.
  for (const SQLINTEGER blanks : {0, 1}) {
    ASSERT_EQ(SQLFetch(select.handle), SQL_SUCCESS);
    for (SQLUSMALLINT i = 0; i < 7; ++i) {
      const SQLINTEGER expected = i < 5 ? SQL_NULL_DATA : blanks;
      EXPECT_EQ(length[i], expected) << i;
      // SQLGetData must give the same answer for a column that the fetch has already written to
      // its variable.
      EXPECT_EQ(SQLGetData(select.handle, i + 1, SQL_C_CHAR, value[i], sizeof value[i], &length[i]),
                SQL_SUCCESS);
      EXPECT_EQ(length[i], expected) << i;
    }
  }
}

// The first line of the log that tells why a row is missing.
TEST_F(FetchTest, NamesTheColumnOfAValueThatDoesNotConvert) {
  database.run("CREATE TABLE T (ID INTEGER, AGE SMALLINT, \"Since\" DATE)");
  // SQLite stores a text that does not convert even in a SMALLINT column, so the fault comes to
  // light at the fetch.
  database.run("INSERT INTO T VALUES (1, 'NA', '31.01.2008')");
  // If the expression uses one column, the message names that column, even inside a function. With
  // two of them, as in max, it cannot tell which is meant and shows the whole expression.
  const struct {
    const char *expression, *error;
  } cases[] = {
      {"\"AGE\"", "22005 Row 1, column AGE: the value does not convert: NA"},
      {"DAYS (\"Since\")", "22005 Row 1, column Since: the value does not convert: 31.01.2008"},
      {"max(\"AGE\", \"Since\")",
       "22005 Row 1, column max(\"AGE\", \"Since\"): the value does not convert: NA"},
  };
  for (const auto &[expression, error] : cases) {
    double number = 0;
    SQLINTEGER length = 0;
    ASSERT_EQ(select.run(std::string("SELECT ID, ") + expression + " FROM T"), SQL_SUCCESS);
    ASSERT_EQ(SQLBindCol(select.handle, 2, SQL_C_DOUBLE, &number, 0, &length), SQL_SUCCESS);
    EXPECT_EQ(SQLFetch(select.handle), SQL_ERROR);
    EXPECT_EQ(select.error(), error);
  }
}

TEST_F(FetchTest, GoesOnBehindAFaultyRow) {
  double number = 0;
  ASSERT_EQ(select.run("VALUES ('x'), (NULL), (3)"), SQL_SUCCESS);
  // There is no indicator, so a NULL could not be told from a value and has to be an error. Each
  // failed fetch still moves on by a row, which is how the third one reaches the 3.
  ASSERT_EQ(SQLBindCol(select.handle, 1, SQL_C_DOUBLE, &number, 0, nullptr), SQL_SUCCESS);
  EXPECT_EQ(SQLFetch(select.handle), SQL_ERROR);
  EXPECT_EQ(SQLFetch(select.handle), SQL_ERROR);  // a NULL that nobody would notice
  EXPECT_EQ(SQLFetch(select.handle), SQL_SUCCESS);
  EXPECT_EQ(number, 3);
}

TEST_F(FetchTest, ReadsTextsOfFilesThatKeepThemInUtf16) {
  // The file is made with plain SQLite, as the encoding can be chosen only before the first table
  // exists.
  const std::string file = folder / "wide.db";
  sqlite3 *wide = nullptr;
  ASSERT_EQ(sqlite3_open(file.c_str(), &wide), SQLITE_OK);
  sqlite3_exec(wide,
               "PRAGMA encoding = 'UTF-16'; CREATE TABLE T (A VARCHAR(9)); INSERT INTO T VALUES ('Jörg')",
               nullptr, nullptr, nullptr);
  sqlite3_close(wide);
  EXPECT_EQ(Statement(Client(file.c_str())).rows("SELECT A FROM T"), std::vector<std::string>{"Jörg"});
}

// Mapped files of the process that have no name any more.
size_t unnamedFiles() {
  std::ifstream maps("/proc/self/maps");
  size_t count = 0;
  for (std::string line; std::getline(maps, line);) count += line.ends_with("(deleted)");
  return count;
}

TEST_F(FetchTest, KeepsWhatExceedsTheMemoryLimitInAnUnnamedFile) {
  // The variable is needed while the statement runs, for that is when the result is stored. 20000
  // rows of 200 digits are 4,000,000 bytes of text alone.
  setenv("HRX_RESULT_MEMORY", "1", 1);
  const size_t before = unnamedFiles();
  ASSERT_EQ(select.run("WITH RECURSIVE N(I) AS (SELECT 1 UNION ALL SELECT I + 1 FROM N WHERE I < 20000)"
                       " SELECT I, printf('%0200d', I) FROM N"),
            SQL_SUCCESS)
      << select.error();
  unsetenv("HRX_RESULT_MEMORY");
  EXPECT_GT(unnamedFiles(), before);
  SQLINTEGER number = 0, length = 0, rows = 0;
  char text[201];
  SQLBindCol(select.handle, 1, SQL_C_LONG, &number, 0, &length);
  SQLBindCol(select.handle, 2, SQL_C_CHAR, text, sizeof text, &length);
  // Both columns are compared with the number of rows read so far, so a lost, repeated or
  // misplaced row would stop the test at once. The leading zeros do not disturb stoi.
  while (SQLFetch(select.handle) == SQL_SUCCESS) {
    ++rows;
    ASSERT_EQ(number, rows);
    ASSERT_EQ(std::stoi(text), rows);
  }
  EXPECT_EQ(rows, 20000);
  // The count is back only when nobody holds the result any more, so both the cursor and the
  // results that the database keeps have to let go of it.
  ASSERT_EQ(SQLCloseCursor(select.handle), SQL_SUCCESS);
  database.keptResults().clear();
  EXPECT_EQ(unnamedFiles(), before);
}

TEST_F(FetchTest, LeavesNoLockWhenAResultFindsNoRoom) {
  database.run("CREATE TABLE T (A VARCHAR(9))");
  database.run("INSERT INTO T VALUES ('a')");
  // With no memory allowed and a directory that does not exist, the result has nowhere to go. Both
  // variables are unset before the checks, so that other tests do not inherit them.
  setenv("HRX_RESULT_MEMORY", "0", 1);
  setenv("TMPDIR", "/nowhere", 1);
  EXPECT_EQ(select.run("SELECT A, zeroblob(2000000) FROM T"), SQL_ERROR);
  unsetenv("TMPDIR");
  unsetenv("HRX_RESULT_MEMORY");
  EXPECT_EQ(select.error().substr(0, 5), "58030");
  // A lock left behind by the failed SELECT would make this DELETE throw after 20 ms and so fail
  // the test.
  hrx::Database other(folder / "test.db");
  sqlite3_busy_timeout(other.handle(), 20);
  other.run("DELETE FROM T");
}

}  // namespace
