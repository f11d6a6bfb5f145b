// Connections, units of work and errors.
#include <pwd.h>
#include <unistd.h>

#include <thread>

#include "client.h"

namespace {

using Rows = std::vector<std::string>;

// Each test of this fixture begins with an empty table T. Connections opened through the path in
// file see what has been committed to it. NOT NULL and UNIQUE on A are there to be violated: they
// give the tests their 23502 and 23505.
class ConnectionTest : public RoutineTest {
protected:
  ConnectionTest() { database.run("CREATE TABLE T (A INTEGER NOT NULL UNIQUE, B CHAR(3))"); }
  const std::string file = folder / "test.db";
};

// The size includes the closing NUL. The text is cut at the length the driver reports and the rest
// of the buffer is '#', so a wrong length shows up as missing or stray characters.
std::string informationOf(const Client &client, SQLUSMALLINT what, SQLSMALLINT size) {
  std::string text(static_cast<size_t>(size), '#');
  SQLSMALLINT length = 0;
  EXPECT_EQ(SQLGetInfo(client.dbc, what, text.data(), size, &length), SQL_SUCCESS);
  return text.substr(0, static_cast<size_t>(length));
}

TEST_F(ConnectionTest, TellsProductReleaseAndUser) {
  Client client;
  EXPECT_EQ(informationOf(client, SQL_DBMS_NAME, 18), "HRX/TEST");
  EXPECT_EQ(informationOf(client, SQL_DBMS_VER, 11), "02.01.0000");
  // The client is already connected and has answered once with the defaults, so the new answers
  // prove that the variables are read at each call and not remembered.
  setenv("HRX_PRODUCT", "HRX/8800 ZKW", 1);
  setenv("HRX_RELEASE", "01.02.0000", 1);
  EXPECT_EQ(informationOf(client, SQL_DBMS_NAME, 18), "HRX/8800 ZKW");
  EXPECT_EQ(informationOf(client, SQL_DBMS_VER, 11), "01.02.0000");
  unsetenv("HRX_PRODUCT");
  unsetenv("HRX_RELEASE");

  std::string user = getpwuid(getuid())->pw_name;
  for (char &c : user) c = static_cast<char>(std::toupper(c));
  // Room for 31 bytes leaves 30 for the name, so a longer one is expected cut, and still with
  // SQL_SUCCESS.
  EXPECT_EQ(informationOf(client, SQL_USER_NAME, 31), user.substr(0, 30));
}

// The work of a routine on its caller's connection is the caller's to end; on its own connection it must be
// ended.
TEST_F(ConnectionTest, LeavesTheCallersWorkOpen) {
  {
    // A Client without a path works on the connection of the fixture, as a routine does on that of
    // its caller. Its end must neither commit nor roll back.
    Client routine;
    ASSERT_EQ(Statement(routine).run("INSERT INTO T VALUES (1, 'a')"), SQL_SUCCESS);
  }
  // Without autocommit a transaction is still open, the one in which the INSERT ran. The COMMIT
  // then keeps row 1 and releases the write lock that the next client needs.
  EXPECT_FALSE(sqlite3_get_autocommit(database.handle()));
  database.run("COMMIT");

  Client own(file.c_str());
  ASSERT_EQ(Statement(own).run("INSERT INTO T VALUES (2, 'b')"), SQL_SUCCESS);
  // A refused disconnect leaves the connection usable, which the rollback below relies on.
  EXPECT_EQ(SQLDisconnect(own.dbc), SQL_ERROR);
  EXPECT_EQ(own.error().substr(0, 5), "25000");
  ASSERT_EQ(own.rollback(), SQL_SUCCESS);
  EXPECT_EQ(Statement(own).rows("SELECT A FROM T"), Rows{"1"});
}

TEST_F(ConnectionTest, WaitsForALockAndThenFails) {
  // The writer has a connection of its own, while other shares that of the fixture. That is why
  // the timeout below is set on database: it belongs to the connection that has to wait.
  Client writer(file.c_str()), other;
  Statement insert(writer), second(other);
  ASSERT_EQ(insert.run("INSERT INTO T VALUES (1, 'a')"), SQL_SUCCESS);
  sqlite3_busy_timeout(database.handle(), 20);
  // The uncommitted row of the writer holds the write lock, so this waits 20 ms and reports the
  // timeout as HYT00.
  EXPECT_EQ(second.run("INSERT INTO T VALUES (2, 'b')"), SQL_ERROR);
  EXPECT_EQ(second.error().substr(0, 5), "HYT00");
  EXPECT_EQ(second.rows("SELECT A FROM T"), Rows{});  // readers see what is committed, without waiting
  ASSERT_EQ(writer.commit(), SQL_SUCCESS);
  EXPECT_EQ(second.run("INSERT INTO T VALUES (2, 'b')"), SQL_SUCCESS);
  EXPECT_EQ(other.commit(), SQL_SUCCESS);
}

TEST_F(ConnectionTest, OpensADatabaseThatIsJustBeingWritten) {
  // The lock is taken before the thread starts, so it is in place whenever the opening begins. The
  // pause gives the thread time to run into it, and the opening has to wait instead of throwing.
  database.run("BEGIN EXCLUSIVE");
  std::thread opener([&] { EXPECT_NO_THROW(hrx::Database{file}); });
  std::this_thread::sleep_for(std::chrono::milliseconds(50));
  database.run("COMMIT");
  opener.join();
}

TEST_F(ConnectionTest, NamesTheErrorOfAStatement) {
  // An error thrown inside a function passes through SQLite on its way to the caller. Both its
  // state and its text must arrive, hence "38M01 No." below.
  database.defineFunction("REFUSE", 0, [](auto) -> hrx::Value { throw hrx::DatabaseError("38M01", "No."); });
  // The second text is the beginning of the expected error, mostly just the state. SQLite by
  // itself would read the unknown "NOWHERE" in double quotes as a text; here it has to be a
  // missing column, 42703.
  const std::pair<const char *, const char *> cases[] = {
      {"SELEC A FROM T", "42601"},
      {"SELECT A FROM T; DELETE FROM T", "42601"},
      {"", "42601"},
      {"SELECT \"NOWHERE\" FROM T", "42703"},
      {"SELECT A FROM NOWHERE", "42704"},
      {"SELECT REFUSE()", "38M01 No."},
      {"INSERT INTO T VALUES (NULL, 'a')", "23502"},
      {"INSERT INTO T VALUES (1, 'a'), (1, 'b')", "23505"},
      {"SELECT A FROM T WHERE A = ?", "07002"},
  };
  Client client;
  Statement statement(client);
  for (const auto &[text, error] : cases) {
    EXPECT_EQ(statement.run(text), SQL_ERROR) << text;
    const std::string told = statement.error();
    EXPECT_TRUE(told.starts_with(error)) << told;
    // Asking for an error takes it away, so the second call finds none.
    EXPECT_EQ(statement.error(), "");
  }
  // The INSERT that failed on its second row must not leave its first one behind.
  EXPECT_EQ(statement.rows("SELECT COUNT(*) FROM T"), Rows{"0"});
}

TEST_F(ConnectionTest, ConvertsAnIdToTheTypeOfItsColumn) {
  struct Case {
    const char *id;
    SQLSMALLINT type;
    const char *answer;
  };
  // The declared type decides what becomes of the text, and typeof shows what SQLite received. "
  // 12 " as INTEGER arrives as the integer 12, 40000 is beyond the 32767 of a SMALLINT and gives
  // 22003, and 30 February gives 22007. CHAR loses its trailing blanks, VARCHAR keeps them.
  const Case cases[] = {
      {" 12 ", SQL_INTEGER, "integer|12"},    {"12.50", SQL_DECIMAL, "real|12.5"},
      {"12x", SQL_INTEGER, "22005"},          {"1.5", SQL_INTEGER, "22005"},
      {"40000", SQL_SMALLINT, "22003"},       {"ab  ", SQL_CHAR, "text|ab"},
      {"ab  ", SQL_VARCHAR, "text|ab  "},     {"2001-02-03", SQL_DATE, "text|2001-02-03"},
      {"2001-02-30", SQL_DATE, "22007"},      {"04:05:06", SQL_TIME, "text|04:05:06"},
      {"2001-02-03", SQL_TIMESTAMP, "22007"},
  };
  Client client;
  Statement statement(client);
  for (const Case &test : cases) {
    // The bound buffer is read when the statement runs, so this copy has to live until then.
    std::string id = test.id;
    ASSERT_EQ(SQLBindParameter(statement.handle, 1, SQL_PARAM_INPUT, SQL_C_CHAR, test.type, 0, 0, id.data(),
                               static_cast<SQLINTEGER>(id.size()), nullptr),
              SQL_SUCCESS);
    const SQLRETURN code = statement.run("SELECT typeof(V), V FROM (SELECT ? AS V)");
    EXPECT_EQ(code == SQL_SUCCESS ? statement.rest().front() : statement.error().substr(0, 5), test.answer)
        << id;
  }
}

TEST_F(ConnectionTest, RefusesWhatItCannotOpen) {
  // The temporary stream is closed at the end of the statement, so the text is in the file before
  // the first connect.
  std::ofstream(folder / "text") << "This is no database, whatever its name says.";
  struct Case {
    std::string file;
    const char *user, *sqlState;
  };
  // SQLite would by default create a missing file; here it has to be refused. The user is null in
  // the first three cases, so that the file alone is the reason.
  for (const Case &test :
       {Case{folder / "missing", nullptr, "08001"}, Case{folder / "text", nullptr, "08001"},
        Case{"", nullptr, "08001"}, Case{file, "SOMEBODY ELSE", "28000"}}) {
    SQLHANDLE env = 0, dbc = 0;
    char state[6] = "";
    SQLAllocEnv(&env);
    SQLAllocConnect(env, &dbc);
    EXPECT_EQ(SQLConnect(dbc, test.file.c_str(), SQL_NTS, test.user, SQL_NTS, "secret", SQL_NTS), SQL_ERROR);
    // The failed connect leaves its error at the connection, which stays allocated until it is
    // freed below. The second free must notice that the handle is gone.
    EXPECT_EQ(SQLError(env, dbc, 0, state, nullptr, nullptr, 0, nullptr), SQL_SUCCESS);
    EXPECT_STREQ(state, test.sqlState) << test.file;
    EXPECT_EQ(SQLFreeConnect(dbc), SQL_SUCCESS);
    EXPECT_EQ(SQLFreeConnect(dbc), SQL_INVALID_HANDLE);
    SQLFreeEnv(env);
  }
}

TEST_F(ConnectionTest, DescribesTheColumnsOfAPreparedStatement) {
  database.run(
      "CREATE TABLE M (ID DECIMAL(7,2) NOT NULL, MODEL MINING.DM_RULEMODEL, CALLID CHAR(19) FOR BIT DATA)");
  Client client;
  Statement statement(client);
  ASSERT_EQ(
      SQLPrepare(statement.handle, "SELECT ID, MODEL, CALLID, COUNT(*) AS N FROM M WHERE ID = ?", SQL_NTS),
      SQL_SUCCESS);
  // Name, type, size, scale, nullability, type name and distinct type, in this order. ID is
  // DECIMAL (3) with 7 digits, 2 of them decimals, and takes no NULL (0). Nobody can tell this of
  // COUNT(*), hence its 2. A text that ends in a blank has no distinct type.
  const std::string expected[] = {"ID 3 7 2 0 DECIMAL ", "MODEL -98 0 0 1 DM_RULEMODEL MINING.DM_RULEMODEL",
                                  "CALLID -2 19 0 1 CHARACTER ", "N 4 4 0 2 INTEGER "};
  SQLSMALLINT columns = 0;
  ASSERT_EQ(SQLNumResultCols(statement.handle, &columns), SQL_SUCCESS);
  ASSERT_EQ(columns, 4);
  for (SQLUSMALLINT i = 1; i <= 4; ++i) {
    char name[129], typeName[129], distinctType[258];
    SQLSMALLINT type = 0, scale = 0, nullable = 0;
    SQLUINTEGER size = 0;
    EXPECT_EQ(SQLDescribeCol(statement.handle, i, name, 129, nullptr, &type, &size, &scale, &nullable),
              SQL_SUCCESS);
    EXPECT_EQ(SQLColAttributes(statement.handle, i, SQL_COLUMN_TYPE_NAME, typeName, 129, nullptr, nullptr),
              SQL_SUCCESS);
    EXPECT_EQ(
        SQLColAttributes(statement.handle, i, SQL_COLUMN_DISTINCT_TYPE, distinctType, 258, nullptr, nullptr),
        SQL_SUCCESS);
    std::ostringstream described;
    described << name << ' ' << type << ' ' << size << ' ' << scale << ' ' << nullable << ' ' << typeName
              << ' ' << distinctType;
    EXPECT_EQ(described.str(), expected[i - 1]);
  }
}

TEST_F(ConnectionTest, DescribesAColumnThatHasGoneAsFarAsItCan) {
  // The second connection changes the schema while the statement of the client stays prepared.
  hrx::Database other(file);
  other.run("CREATE VIEW V AS SELECT 1 AS A, 2 AS B");
  Client client;
  Statement statement(client);
  SQLSMALLINT nullable = 0, columns = 0;
  const auto describe = [&] {
    return SQLDescribeCol(statement.handle, 2, nullptr, 0, nullptr, nullptr, nullptr, nullptr, &nullable);
  };
  ASSERT_EQ(SQLPrepare(statement.handle, "SELECT * FROM V", SQL_NTS), SQL_SUCCESS);
  other.run("DROP VIEW V");
  other.run("CREATE VIEW V AS SELECT 1 AS A");
  EXPECT_EQ(describe(), SQL_ERROR);  // only a value would tell its type
  EXPECT_EQ(statement.error(), "07009 There is no such column.");
  // The count follows the new view, which has one column where the prepared one had two.
  EXPECT_EQ(SQLNumResultCols(statement.handle, &columns), SQL_SUCCESS);
  EXPECT_EQ(columns, 1);

  ASSERT_EQ(SQLPrepare(statement.handle, "SELECT * FROM T", SQL_NTS), SQL_SUCCESS);
  database.run("ALTER TABLE T DROP COLUMN B");
  // B can still be described after it has been dropped; just whether it took NULL can no longer be
  // told.
  EXPECT_EQ(describe(), SQL_SUCCESS) << statement.error();
  EXPECT_EQ(nullable, SQL_NULLABLE_UNKNOWN);
}

TEST_F(ConnectionTest, FailsWithoutMemoryForAnotherDatabase) {
  // The limit holds for the whole process, so any further allocation of SQLite fails. It must be
  // lifted before the fixture is taken down, and EXPECT_THROW, unlike ASSERT_THROW, goes on to
  // that line in any case.
  sqlite3_hard_heap_limit64(1);
  EXPECT_THROW(hrx::Database{file}, hrx::DatabaseError);
  sqlite3_hard_heap_limit64(0);
}

}  // namespace
