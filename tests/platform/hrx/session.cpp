/*
 * Runs SQL scripts through hrx::Session with the routines of the test extender and compares all
 * that it prints. Most tests hand pairs of script and expected output to check, which uses
 * answerTo to run each on a database of its own. Tests that need a second connection, several runs
 * or a broken input build their session themselves. The later ones cover transactions around a
 * call, exhausted memory and table functions. Environment, resource limits and the configuration
 * of SQLite belong to the whole process, so what one test sets there can reach the next.
 */
#include <gmock/gmock.h>
#include <session.h>
#include <sys/resource.h>

#include <ctime>
#include <sstream>

#include "folder.h"
#include "scarceMemory.h"

using testing::AnyOf;
using testing::StartsWith;

namespace {

// Runs a script on a fresh database with the routines of the folder extender/; gives results and messages in
// order.
std::string answerTo(const std::string &script, bool keepGoing = true, const std::string &errorLog = "NONE") {
  setenv("QRV_JW_ERRORFILE", errorLog.c_str(), true);
  const Folder folder;
  std::istringstream statements(script);
  std::ostringstream output;
  // Results and messages go to the same stream, so the answer also shows their order. The folder
  // is declared first and therefore outlives the session that has its database open.
  hrx::Session(folder / "test.db", TEST_EXTENDER, output, output).run(statements, {.keepGoing = keepGoing});
  return output.str();
}

struct Case {
  std::string script, output;
};

// The scripts keep going after errors, as answerTo does by default, so one expected output can
// hold several messages.
void check(std::initializer_list<Case> cases) {
  for (const auto &[script, output] : cases) EXPECT_EQ(answerTo(script), output) << script;
}

TEST(Session, printsEveryKindOfValue) {
  // NULL prints as nothing between two bars, and a text prints without quotes: 'a|b' looks like
  // two columns. Blobs come back in capital hexadecimal digits.
  check({{"SELECT 1, 2.0, 0.1, 1e300, 'a|b', NULL, x'00Ff';", "1|2.0|0.1|1.0e+300|a|b||x'00FF'\n"},
         {"VALUES (1), (2)", "1\n2\n"}});
}

TEST(Session, findsStatementsWhereverTheyEnd) {
  const std::string manyLines(9999, '\n');
  // A semicolon inside a text or a comment ends nothing, and an empty statement prints nothing.
  // The last statement needs no semicolon.
  check({{"SELECT 1; SELECT\n 'a;\n--b' -- c;\n; /* ; */ ; SELECT 3", "1\na;\n--b\n3\n"},
         {"SELECT ';" + manyLines + ";' <> ''; -- the end\nSELECT 2", "1\n2\n"},
         {"\n-- nothing\n", ""}});
}

TEST(Session, takesTimeInProportionToItsScript) {
  std::string lines, statements;
  for (int i = 0; i < 100'000; ++i) {
    lines += "-- ;\n";
    statements += ';';
  }
  // Scanning all that came before again at each semicolon would make the work grow with the square
  // of the script. std::clock counts processor time, so waiting for other processes does not
  // count.
  const std::clock_t start = std::clock();
  check({{lines + statements + "SELECT 1", "1\n"}});
  EXPECT_LT(std::clock() - start, 5 * CLOCKS_PER_SEC);
}

TEST(Session, stopsAtTheFirstErrorUnlessItKeepsGoing) {
  const std::string script = "SELECT 1; CALL nothing(); SELECT 2;";
  EXPECT_EQ(answerTo(script, false), "1\nSQLSTATE 42884: There is no procedure nothing.\n");
  EXPECT_EQ(answerTo(script), "1\nSQLSTATE 42884: There is no procedure nothing.\n2\n");
}

TEST(Session, givesAProcedureItsArguments) {
  const std::string zeros(19, '0');
  // The task holds a comma and a parenthesis, yet stays one argument. The 19 bytes of the second
  // argument print as one digit each, from 01 to 09. A NULL arrives as an empty text or zeros with
  // the indicator -1, while the indicator of the result stays 0. The name is found in capitals
  // too.
  check({{"CREATE TABLE t(task CLOB); INSERT INTO t VALUES ('<a,(b>');"
          "call QRV_TELL((SELECT task FROM t), x'01000000000000000000000000000000000009', 'a' || 'b', ?);",
          "<a,(b> 1000000000000000009 ab nulls 0 0 0 0 00000[] qrv_tell 1208\n"},
         {"CALL qrv_tell(NULL, NULL, NULL, ?);", " " + zeros + "  nulls -1 -1 -1 0 00000[] qrv_tell 1208\n"},
         {"CALL qrv_double('abcde', ?);", "abcdeabcde\n"}});
}

// The number of arguments, their direction, type, range and length are checked before the routine
// runs. For example, 3000000000 does not fit the 32 bits of "commit".
TEST(Session, refusesACallThatDoesNotFitTheDeclaration) {
  // In the last case, brackets quote a name in SQLite, so the parentheses within them do not
  // count. Counting them would carry the argument on past WHERE to the end of the statement.
  check({{"CALL qrv_double('a');", "SQLSTATE 42884: qrv_double takes 2 arguments instead of 1.\n"},
         {"CALL qrv_double(?, ?);",
          "SQLSTATE 42886: The argument \"text\" of qrv_double needs a value, not ?.\n"},
         {"CALL qrv_double('a', 'b');",
          "SQLSTATE 42886: The argument \"doubled\" of qrv_double is a result: write ?.\n"},
         {"CALL qrv_double(5, ?);", "SQLSTATE 42804: The argument \"text\" must be a text.\n"},
         {"CALL qrv_throw('a' || char(0));",
          "SQLSTATE 42804: The argument \"what\" must be a text without zero bytes.\n"},
         {"CALL qrv_tell('', x'01', '', ?);",
          "SQLSTATE 42804: The argument \"callId\" must be 19 bytes long.\n"},
         {"CALL qrv_run('', 3000000000, '');",
          "SQLSTATE 42804: The argument \"commit\" must be between -2147483648 and 2147483647.\n"},
         {"CALL qrv_throw('a') x;", "SQLSTATE 42601: expected the end instead of \"x\"\n"},
         {"CALL qrv_throw('a'", "SQLSTATE 42601: expected \")\" instead of the end\n"},
         {"CALL qrv_throw(CAST('a' AS [(])) WHERE 0 < CAST(1 AS [)]);",
          "SQLSTATE 42601: expected the end instead of \"WHERE\"\n"}});
}

TEST(Session, givesAMethodItsArguments) {
  // The integer 2 reaches the method as 2.000000. A NULL comes as an empty text or 0 with the
  // indicator -1, and a NULL result prints as nothing: "2.5||3".
  check({{"SELECT udf_tell('<self>', '<other>', 'name', 7, 2);",
          "<self> <other> name 7 2.000000 nulls 0 0 0 0 0 0 0 udf_tell\n"},
         {"SELECT udf_tell(NULL, NULL, NULL, NULL, NULL);",
          "   0 0.000000 nulls -1 -1 -1 -1 -1 -1 -1 udf_tell\n"},
         {"SELECT udf_half('', 5.0), udf_half('', NULL), udf_length('abc');", "2.5||3\n"}});
}

TEST(Session, hasRoomForALongMiningValue) {
  check({{"SELECT length(udf_repeat(printf('%.*c', 2000000, 'x'), 3));", "6000000\n"}});
}

TEST(Session, reportsHowARoutineEnds) {
  // A state of class 01 is a warning: its message comes first and the result "done" follows. With
  // an error no result is printed. The room for "doubled" holds the 10 characters made from
  // 'abcde' in an earlier test, but not the 12 from 'abcdef'.
  check(
      {{"CALL qrv_end('38M01', 'wrong', ?);", "SQLSTATE 38M01: wrong\n"},
       {"CALL qrv_end('01HM0', 'careful', ?);", "SQLSTATE 01HM0: careful\ndone\n"},
       {"CALL qrv_end(NULL, '', ?);", "SQLSTATE 38000: qrv_end failed with status -1.\n"},
       {"CALL qrv_double('abcdef', ?);", "SQLSTATE 39000: The result \"doubled\" is longer than its room.\n"},
       {"SELECT udf_end('', '38M01');", "SQLSTATE 38M01: as asked\n"},
       {"SELECT udf_end('', '01HM0');", "SQLSTATE 01HM0: as asked\ndone\n"}});
}

TEST(Session, namesTheErrorLogBehindAWarningToo) {
  const Folder folder;
  const std::string log = folder / "log";
  std::ofstream(log) << "all of it";
  // The log is named after the first message, although that is a warning, and not again after the
  // error.
  EXPECT_EQ(answerTo("CALL qrv_end('01HM0', 'careful', ?); CALL qrv_end('38M01', 'wrong', ?);", true, log),
            "SQLSTATE 01HM0: careful\nMore in the error log: " + log + "\ndone\nSQLSTATE 38M01: wrong\n");
}

TEST(Session, outlivesAnExceptionThatLeavesARoutine) {
  // The text of the exception becomes part of the message if there is one. SELECT 1 shows that the
  // session can still be used.
  check({{"CALL qrv_throw('oops'); CALL qrv_throw(NULL); SELECT 1;",
          "SQLSTATE 38000: qrv_throw ended with an exception: oops\n"
          "SQLSTATE 38000: qrv_throw ended with an exception.\n1\n"}});
}

TEST(Session, tellsWhichRoutineIsNotInstalled) {
  EXPECT_TRUE(
      answerTo("SELECT udf_missing('');").starts_with("SQLSTATE 39000: udf_missing is not installed: "));
}

// A routine leaves its work uncommitted (0) or commits it itself (1).
TEST(Session, commitsOrUndoesWhatARoutineDidByItself) {
  // BEGIN would fail if the call had left a transaction open, and ROLLBACK would undo what was not
  // committed. So the count shows what the call has really saved: work left open is kept after a
  // success and undone after an error, but what the routine committed stays.
  const std::string table = "CREATE TABLE t(a); ", count = "; ROLLBACK; SELECT count(*) FROM t;";
  check({{table + "CALL qrv_run('INSERT INTO t VALUES (1)', 0, '00000'); BEGIN" + count, "1\n"},
         {table + "CALL qrv_run('INSERT INTO t VALUES (1)', 0, '38M01'); BEGIN" + count,
          "SQLSTATE 38M01: as asked\n0\n"},
         {table + "CALL qrv_run('INSERT INTO t VALUES (1)', 1, '38M01'); BEGIN" + count,
          "SQLSTATE 38M01: as asked\n1\n"}});
}

TEST(Session, leavesTheUsersTransactionOpenAfterACall) {
  // The row 2 must vanish at ROLLBACK, which shows that a transaction is open after the call. The
  // row 1 vanishes with it unless the routine has committed.
  const std::string begin = "CREATE TABLE t(a); BEGIN; ",
                    end = "; INSERT INTO t VALUES (2); ROLLBACK; SELECT a FROM t;";
  check({{begin + "CALL qrv_run('INSERT INTO t VALUES (1)', 0, '00000')" + end, ""},
         {begin + "CALL qrv_run('INSERT INTO t VALUES (1)', 1, '00000')" + end, "1\n"}});
}

// A commit ends them all in SQLite.
TEST(Session, leavesTheUsersSavepointsOpenAfterACall) {
  const std::string table = "CREATE TABLE t(a); ",
                    call = "CALL qrv_run('INSERT INTO t VALUES (1)', 1, '00000'); ",
                    insert = "INSERT INTO t VALUES (2); ", newOne = "BEGIN; ROLLBACK; SELECT a FROM t;";
  // After the commit of the routine, the savepoints that were still open must be set again.
  // ROLLBACK TO s then undoes 2 but not 1, which is committed. The released u must not come back,
  // and of two savepoints s with one released, one must: a second would keep the transaction open,
  // and the BEGIN at the end would fail.
  check({{table + "SAVEPOINT s; " + call + insert + "RELEASE s; " + newOne, "1\n2\n"},
         {table + "SAVEPOINT s; " + call + insert + "ROLLBACK TO s; COMMIT; " + newOne, "1\n"},
         {table + "BEGIN; SAVEPOINT s; SAVEPOINT u; RELEASE SAVEPOINT u; " + call + insert +
              "ROLLBACK TRANSACTION TO S; RELEASE s; " + insert + "COMMIT; " + newOne,
          "1\n2\n"},
         {table + "SAVEPOINT s; SAVEPOINT s; RELEASE s; " + call + "RELEASE s; " + newOne, "1\n"}});
}

TEST(Session, locksTheDatabaseAnewAfterACall) {
  const Folder folder;
  std::istringstream script(
      "CREATE TABLE t(a); BEGIN IMMEDIATE; CALL qrv_run('INSERT INTO t VALUES (1)', 1, '00000');");
  std::ostringstream output;
  hrx::Session session(folder / "test.db", TEST_EXTENDER, output, output);
  EXPECT_TRUE(session.run(script, {})) << output.str();
  hrx::Database other(folder / "test.db");
  // With no time to wait, the other connection fails at once. It must find the write lock taken: a
  // plain BEGIN after the call would hold none yet.
  sqlite3_busy_timeout(other.handle(), 0);
  EXPECT_THROW(other.run("BEGIN IMMEDIATE"), hrx::DatabaseError);
}

// Another session, which a call can let in with the SQL function other_begins().
sqlite3 *otherSession = nullptr;
// SQLite calls this for each connection opened while it is registered. The function captures
// nothing, as a C callback must, and so finds the other connection in a global variable.
int defineOther(sqlite3 *database, const char **, const struct sqlite3_api_routines *) {
  const auto begin = [](sqlite3_context *, int, sqlite3_value **) {
    sqlite3_exec(otherSession, "BEGIN IMMEDIATE", nullptr, nullptr, nullptr);
  };
  return sqlite3_create_function(database, "other_begins", 0, SQLITE_UTF8, nullptr, begin, nullptr, nullptr);
}

TEST(Session, tellsThatATransactionCannotGoOnAfterACall) {
  const Folder folder;
  // Opened before the registration, so this connection does not get the function itself.
  hrx::Database other(folder / "test.db", true);
  otherSession = other.handle();
  // sqlite3_auto_extension wants a function without parameters but calls it with the three of an
  // extension, hence the cast.
  const auto define = reinterpret_cast<void (*)()>(defineOther);
  sqlite3_auto_extension(define);
  std::ostringstream output;
  hrx::Session session(folder / "test.db", TEST_EXTENDER, output, output);
  // The session has its connection by now. Without this line, connections opened by later tests
  // would get the function too.
  sqlite3_cancel_auto_extension(define);
  const auto run = [&](const std::string &script) {
    output.str("");
    std::istringstream text(script);
    session.run(text, {});
    return output.str();
  };
  // One millisecond keeps the session from waiting long for a lock that the other connection does
  // not give back meanwhile.
  run("PRAGMA busy_timeout = 1; CREATE TABLE t(a);");
  const std::string lost =
      "SQLSTATE HYT00: The call has committed the transaction, and none can begin anew: database is "
      "locked\n";
  for (const std::string sqlState : {"00000", "38001"}) {
    // The COMMIT of the routine saves 1 and 2, then other_begins() takes the write lock before the
    // session can begin anew.
    const std::string call =
        "CALL qrv_run('INSERT INTO t VALUES (2); COMMIT; SELECT other_begins()', 0, '" + sqlState + "');";
    EXPECT_EQ(run("BEGIN IMMEDIATE; INSERT INTO t VALUES (1);" + call),
              lost + (sqlState == "00000" ? "" : "SQLSTATE 38001: as asked\n"));
    // Releases the lock, so that the next script can read both rows and empty the table for the
    // second round.
    other.run("COMMIT");
    EXPECT_EQ(run("BEGIN; SELECT * FROM t; DELETE FROM t; COMMIT;"), "1\n2\n");
  }
}

TEST(Session, letsTheCommitFailOfWhatACallHasLost) {
  // INSERT OR ROLLBACK breaks the CHECK with 0 and undoes the whole transaction, with the 5 that
  // the user inserted. The later COMMIT must fail, or the user would believe the 5 saved. In the
  // second case the routine still saves 1, and even so COMMIT fails.
  const std::string begin =
                        "CREATE TABLE t(a CHECK (a <> 0)); BEGIN; INSERT INTO t VALUES (5);"
                        "CALL qrv_run('INSERT OR ROLLBACK INTO t VALUES (0)",
                    end = ", '00000'); COMMIT; SELECT a FROM t;",
                    messages =
                        "SQLSTATE 38999: the call-level interface failed\n"
                        "SQLSTATE 42601: cannot commit - no transaction is active\n";
  check(
      {{begin + "', 0" + end, messages}, {begin + "; INSERT INTO t VALUES (1)', 1" + end, messages + "1\n"}});
}

// As under "ulimit -d": the process may write to this many MiB more than now.
std::string answerWithRoomForData(size_t room) {
  size_t data = 0;  // kB
  std::ifstream status("/proc/self/status");
  for (std::string word; status >> word;) {
    if (word == "VmData:") status >> data;
  }
  rlimit usual{};
  getrlimit(RLIMIT_DATA, &usual);
  // VmData counts in kB and the room in MiB: 20000 kB and 8 MiB give 20480000 + 8388608 = 28868608
  // bytes. The upper limit stays as it was, so that the process may raise the lower one again.
  const rlimit lower = {(data << 10) + (room << 20), usual.rlim_max};
  setrlimit(RLIMIT_DATA, &lower);
  const std::string answer = answerTo("CALL qrv_double('a', ?);");
  setrlimit(RLIMIT_DATA, &usual);
  return answer;
}

TEST(Session, loadsTheExtenderWhereItsDataHasRoom) {
  EXPECT_EQ(answerWithRoomForData(32), "aa\n");
  EXPECT_EQ(answerWithRoomForData(8), "SQLSTATE HY001: The memory is exhausted.\n");
}

// Lets SQLite find no memory where ScarceMemory refuses some.
void shareScarceMemoryWithSQLite() {
  // Static, because the function below captures nothing and still has to reach the usual methods
  // of SQLite.
  static sqlite3_mem_methods own;
  // Taking the methods again would put the function below into "own", and it would call itself
  // without end.
  if (own.xMalloc) return;  // the test runs once more
  // sqlite3_config works only while SQLite is shut down, and for that no connection may be open.
  // The next use starts it again.
  sqlite3_shutdown();
  sqlite3_config(SQLITE_CONFIG_GETMALLOC, &own);
  sqlite3_mem_methods scarce = own;
  scarce.xMalloc = [](int size) -> void * {
    // The probe makes a request of SQLite count as one allocation in ScarceMemory and fail when
    // its turn comes. Its address is compared with null and not used otherwise.
    void *const probe = ::operator new(1, std::nothrow);
    ::operator delete(probe);
    return probe ? own.xMalloc(size) : nullptr;
  };
  sqlite3_config(SQLITE_CONFIG_MALLOC, &scarce);
}

// Whichever allocation fails: each statement tells a result or an error, and a call that fails changes nothing.
TEST(Session, goesOnBehindAStatementThatFindsNoMemory) {
  setenv("QRV_JW_ERRORFILE", "NONE", true);
  shareScarceMemoryWithSQLite();
  const Folder folder;
  std::ostringstream output;
  hrx::Session session(folder / "test.db", TEST_EXTENDER, output, output);
  long allocations = 0;
  const auto linesOf = [&](const std::string &script, long failing = -1) {
    // Writing starts at the front of these zero bytes. Reading back through c_str() stops at the
    // first one left, so the text must stay shorter than 1000 bytes.
    output.str(std::string(1000, '\0'));  // it takes no memory to write there
    std::istringstream statements(script);
    {
      // Lives in a block of its own, so that splitting the output into lines has memory again. The
      // count must be read before the block ends.
      const ScarceMemory memory(failing);
      session.run(statements, {.keepGoing = true});
      allocations = memory.allocations;
    }
    std::vector<std::string> lines;
    std::istringstream text(output.str().c_str());
    for (std::string line; std::getline(text, line);) lines.push_back(line);
    return lines;
  };

  const std::string text = "'a text that needs memory of its own'",
                    script = "CALL qrv_run('INSERT INTO t VALUES (1)', 0, '38M01'); CALL qrv_tell(" + text +
                             ", NULL, NULL, ?); SELECT udf_repeat(" + text +
                             ", 1); SELECT echo FROM qrvEcho(" + text + ", " + text + ");";
  linesOf("CREATE TABLE t(a);" + script);  // loads what a process loads once
  // Runs without a failure, once what loads a single time is there: the count then fits the runs
  // below, and the lines are what they are compared with.
  const std::vector<std::string> usual = linesOf(script);
  const long all = allocations;
  constexpr long first = 2;  // behind the room in which scripts are read
  for (long failing = first; failing < all; ++failing) {
    SCOPED_TRACE(failing);
    const std::vector<std::string> lines = linesOf(script, failing);
    // Each statement gives one line, be it a result or an error, so a missing line means a
    // statement that ended silently.
    ASSERT_EQ(lines.size(), usual.size());
    for (size_t i = 0; i < usual.size(); ++i)
      ASSERT_THAT(lines[i], AnyOf(usual[i], StartsWith("SQLSTATE HY001: "), StartsWith("SQLSTATE 38")));
    // The insert belongs to a call that ends with 38M01, so the table must stay empty whatever
    // failed. BEGIN also fails if a transaction was left open.
    ASSERT_EQ(linesOf("BEGIN; SELECT count(*) FROM t; ROLLBACK;"), std::vector<std::string>{"0"});
  }
}

// A text that cannot be read to its end.
struct BrokenText : std::streambuf {
  explicit BrokenText(std::string beginning) : text(std::move(beginning)) {}
  // The first call hands out the whole text, which must not be empty. The second finds the buffer
  // set and throws, which std::istream turns into a bad stream instead of an ordinary end.
  int underflow() override {
    if (eback()) throw std::bad_alloc();
    setg(text.data(), text.data(), text.data() + text.size());
    return text.front();
  }
  std::string text;
};

TEST(Session, runsNoHalfStatement) {
  const Folder folder;
  BrokenText text("CREATE TABLE t(a);\nINSERT INTO t VALUES (1)\n");
  std::istream script(&text);
  std::ostringstream output;
  hrx::Session session(folder / "test.db", TEST_EXTENDER, output, output);
  EXPECT_FALSE(session.run(script, {.keepGoing = true, .scriptName = "a"}));
  EXPECT_THAT(output.str(), StartsWith("a:2: SQLSTATE HY001: "));
  // The query also needs the table, so it shows that the finished first statement did run.
  hrx::Database(folder / "test.db").run("SELECT * FROM t", [](auto) { ADD_FAILURE(); });
}

const std::string words =
    "CREATE TABLE t(name, text); INSERT INTO t VALUES ('a', 'x'), ('b', NULL), ('a', 'z');";

TEST(Session, opensATableFunctionOnceInAStatement) {
  // The column life gives the first argument, the number of openings not yet closed and the uses
  // of this one. "m 1 3" is thus the third row from a single opening. Each name gets an opening of
  // its own: after b has come, the second row of a reads "a 2 2". The next statement counts from 1
  // again.
  check({{words + "SELECT text, quote(echo), life FROM t, qrvEcho('m', text);",
          "x|'x'|m 1 1\n|NULL|m 1 2\nz|'z'|m 1 3\n"},
         {words + "SELECT e.life FROM qrvEcho(t.name, t.text) e, t;", "a 1 1\nb 2 1\na 2 2\n"},
         {words + "SELECT (SELECT life FROM qrvEcho('m', text)) FROM t;", "m 1 1\nm 1 2\nm 1 3\n"},
         {words + "SELECT text FROM t, qrvEcho('m', text) WHERE echo = 'z' OR echo = 'x' OR life = '';",
          "x\nz\n"},
         {"SELECT * FROM qrvEcho('m', 'x'); SELECT * FROM qrvEcho('m', 'y');", "x|m 1 1\ny|m 1 1\n"}});
}

TEST(Session, comparesWhatATableFunctionGivesLikeTheColumnOfATable) {
  // The function gets texts, '1' and '0' for n, yet its columns must compare like SMALLINT and
  // CHAR(3). So number = 1 holds, and the text 'a ' equals 'a' in spite of its blank.
  const std::string view = R"(
      CREATE TABLE t(n SMALLINT, c CHAR(3));
      INSERT INTO t VALUES (1, 'a '), (0, 'b');
      CREATE VIEW v AS SELECT t.*, N.echo number, C.echo text
        FROM t, qrvEcho('m', n || '') N, qrvEcho('m', c) C;)";
  check({{view + "SELECT number = 1, number <> 1, number IN (1), number > 0, number = coalesce(n, 0) FROM v;",
          "1|0|1|1|1\n0|1|0|0|1\n"},
         {view + "SELECT CASE number WHEN 1 THEN 'one' ELSE 'none' END FROM v;", "one\nnone\n"},
         {view + "SELECT column2 FROM v JOIN (VALUES (1, 'go'), (0, 'keep')) ON number = column1;",
          "go\nkeep\n"},
         {view + "SELECT text = c, c = text, text = 'a', text IN ('a') FROM v;", "1|1|1|1\n1|1|0|0\n"}});
}

TEST(Session, closesATableFunctionAfterAnError) {
  // Answers "n 1 1" only if the failed statement has closed its function: one still open would
  // make the second number 2.
  const std::string next = "SELECT life FROM qrvEcho('n', '');";
  check({{"SELECT echo FROM qrvEcho('38001', 'x');" + next, "SQLSTATE 38001: as asked\nn 1 1\n"},
         {"SELECT echo FROM (VALUES ('01002'), ('x'), ('38002')), qrvEcho('m', column1);" + next,
          "SQLSTATE 01002: as asked\n01002\nx\nSQLSTATE 38002: as asked\nn 1 1\n"},
         {"SELECT echo FROM qrvEcho('m', 1);", "SQLSTATE 42804: The argument \"text\" must be a text.\n"},
         {"SELECT echo FROM qrvEcho('m');", "SQLSTATE 42884: qrvEcho takes 2 arguments.\n"}});
}

TEST(Session, writesARecordWithoutLoss) {
  // A fraction gets as many digits as it takes to read back the same number, and an integer keeps
  // all of its digits. Names are escaped like values. A record given as the first argument is
  // continued, so the nested call equals the flat one.
  check({{"SELECT qrv_record('A<', 0.1 + 0.2, 'B', -9223372036854775807, 'C', '\"&''>', 'D', NULL);",
          "<row><column name=\"A&lt;\">0.30000000000000004</column><column "
          "name=\"B\">-9223372036854775807</column>"
          "<column name=\"C\">&quot;&amp;&apos;&gt;</column><column name=\"D\" null=\"true\"/></row>\n"},
         {"SELECT qrv_record(qrv_record('A', 1), 'B', 2) = qrv_record('A', 1, 'B', 2);", "1\n"},
         {"SELECT qrv_record('A');", "SQLSTATE 42884: qrv_record takes a value for each name.\n"},
         {"SELECT qrv_record(NULL, 1);", "SQLSTATE 42804: Argument 1 of qrv_record must be a name.\n"},
         {"SELECT qrv_record('A', x'00');",
          "SQLSTATE 42804: The value of \"A\" must be a text or a number.\n"}});
}

}  // namespace
