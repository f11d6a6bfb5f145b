/*
 * Checks how the database manager runs statements and reports on them: when it commits or rolls
 * back, which status and message a failing call gives, and what it traces. Most tests run an
 * operation on the manager of one dialect, then read its status, message() and trace(). A
 * FailingCall makes the named function of the call level interface fail while the object lives, so
 * its scope decides which operations are hit. Further tests compare the abilities that the
 * dialects report.
 */
#include "QRVPStatement.h"
#include "dbmanager/manager.h"
#include "failingCall.h"

namespace {

using PDbManagerTest = ManagerTest;

TEST_F(PDbManagerTest, CommitsWhenAskedAndRollsBackBeforeItTellsOfAFailure) {
  database.run("CREATE TABLE T (A INTEGER)");
  reportIntoErrorTable();
  EXPECT_EQ(manager->executeSql("INSERT INTO T VALUES (1)", true), 0);
  EXPECT_EQ(manager->executeSql("INSERT INTO T VALUES (2)", false), 0);
  // Row 2 is still pending, and rows() sees what is committed.
  EXPECT_THAT(rows("SELECT A FROM T"), ElementsAre("1"));
  // What the server tells of it is longer than a message.
  EXPECT_EQ(manager->executeSql("INSERT INTO " + std::string(2000, 'N') + " VALUES (3)", true), -2);
  // Though the text has to be cut, the message still holds part of what the server said.
  EXPECT_THAT(message(), HasSubstr("NNN"));
  EXPECT_EQ(manager->executeSql("INSERT INTO T VALUES (4)", false), 0);
  // A DELETE that finds no row counts as a failure, and its rollback takes the pending row 4 with
  // it.
  EXPECT_EQ(manager->executeSql("DELETE FROM T WHERE A = 9", true), -2);
  EXPECT_THAT(select("SELECT A FROM T"), ElementsAre("1"));
  // Both messages are in the table because they were written after the rollback; written before
  // it, they would have been undone with the rest.
  EXPECT_THAT(rows("SELECT EXCID, COMPNAME FROM ERRORS"),
              ElementsAre("2303|Processing Library", "4796|Processing Library"));
}

TEST_F(PDbManagerTest, RollsBackWhatItCannotCommitAndLeavesPendingWhatItMustNot) {
  database.run("CREATE TABLE T (A INTEGER)");
  reportIntoErrorTable();
  {
    // The object lives in a block of its own, so that the statements below commit normally again.
    const FailingCall commit("SQLTransact");
    EXPECT_EQ(manager->dropTableView({.name = "T", .type = 'T'}, true), -2);
  }
  EXPECT_THAT(message(), HasSubstr(FailingCall::text));
  // The failed commit is followed by a rollback. T must be back after it, since the insert below
  // needs the table.
  EXPECT_THAT(statements(), ElementsAre(R"(DROP TABLE "T")", "COMMIT", "ROLLBACK"));

  // With avoidCommits the call succeeds although the commit asked for is left out, so the row
  // stays pending and rows() finds none.
  QRVPDbDialect withoutCommits = serial2;
  withoutCommits.avoidCommits = true;
  EXPECT_EQ(QRVPDbManager::create(connection, withoutCommits)->executeSql("INSERT INTO T VALUES (2)", true),
            0);
  EXPECT_THAT(rows("SELECT A FROM T"), IsEmpty());
}

TEST_F(PDbManagerTest, TurnsEachAnswerOfTheServerIntoAStatus) {
  // A success with information needs the diagnostics of its statement. Without a statement it
  // passes as 0, but with a handle whose diagnostics cannot be read it becomes -2 with E 4794. A
  // plain error without a statement gives -2 and no message.
  const struct {
    SQLRETURN result;
    SQLHANDLE statement;
    short status;
    std::string message;
  } cases[] = {
      {SQL_SUCCESS, 0, 0, ""},
      {SQL_SUCCESS_WITH_INFO, 0, 0, ""},
      {SQL_ERROR, 0, -2, ""},
      {SQL_NEED_DATA, 0, -2, ""},
      {SQL_INVALID_HANDLE, 0, -2, "E 4795"},
      {SQL_SUCCESS_WITH_INFO, 987654, -2, "E 4794"},
  };
  for (const auto &expected : cases) {
    EXPECT_EQ(processSQLRETURN(connection, expected.result, expected.statement), expected.status)
        << expected.result;
    EXPECT_EQ(message().substr(0, 6), expected.message) << expected.result;
  }
}

TEST_F(PDbManagerTest, TellsAWarningOfTheServerAndGoesOn) {
  QRVPDbManager::Columns columns;
  // The label is one character longer than the 128 allowed. The server cuts it and warns with
  // state 01004, and the call goes on to deliver both columns.
  EXPECT_EQ(manager->getResultColumnDefs(columns, "SELECT 1 AS " + std::string(129, 'L') + ", 2 AS B", false),
            0);
  EXPECT_THAT(message(), testing::AllOf(StartsWith("W 2303"), HasSubstr("01004")));
  ASSERT_EQ(columns.size(), 2u);
  EXPECT_EQ(columns[0].name.length(), 128u);
}

TEST_F(PDbManagerTest, AConnectionThatIsGoneFailsEachOperation) {
  class Gone : public Connection {
  public:
    // Replaces the handle by one that belongs to no connection, so that the first call of each
    // operation fails.
    Gone() { ivHdbc = 987654; }
  } gone;
  const auto lost = QRVPDbManager::create(gone, version6);
  QRVPDbManager::Columns columns;
  std::vector<QRVPNodeInfo> nodes;
  // The record shows how far each attempt came. With an empty schema, getColumnDefs has to ask for
  // the current user first and fails there; with schema S it gets as far as allocating its
  // statement.
  const std::pair<const char *, std::function<short()>> attempts[] = {
      {"executeSql: Call to SQLAllocStmt failed.", [&] { return lost->executeSql("DROP TABLE T", true); }},
      {"Call to SQLGetInfo for SQL_USER_NAME failed.",
       [&] { return lost->getColumnDefs(columns, "T", "", false); }},
      {"platform: Call to SQLAllocStmt failed.",
       [&] { return lost->getColumnDefs(columns, "T", "S", false); }},
      {"Failed to allocate the SQL statement!", [&] { return lost->getNodes("G", nodes, false); }},
      {"getResultColumnDefs: Call to SQLAllocStmt failed.",
       [&] { return lost->getResultColumnDefs(columns, "VALUES (1)", false); }},
  };
  for (const auto &[record, attempt] : attempts) {
    EXPECT_EQ(attempt(), -2);
    EXPECT_THAT(trace(), HasSubstr(record));
    EXPECT_THAT(message(), StartsWith("E 4795"));
  }
}

TEST_F(PDbManagerTest, TellsWhichCallOfTheServerFailed) {
  // One column is enough: the second SQLFetch, which would find the end of the data, can then be
  // made to fail after a column has been read.
  run({"CREATE TABLE MINE.T (A INTEGER)"});
  use(version6);
  QRVPDbManager::Columns columns;
  QRVPDbManager::Indexes indexes;
  std::vector<QRVPNodeInfo> nodes;
  QRVPTableInfo table = tableNamed("T");
  const auto describe = [&] { return manager->getResultColumnDefs(columns, "SELECT A FROM MINE.T", false); };
  const auto readColumns = [&] { return manager->getColumnDefs(columns, "T", "MINE", false); };
  const auto readIndexes = [&] { return manager->getIndexes(indexes, "T", "MINE", false); };
  const auto readGroup = [&] { return manager->getNGName(table, false); };
  const auto readNodes = [&] { return manager->getNodes("G", nodes, false); };
  const struct {
    const char *call;
    // The number of calls that succeed before one fails. With 1 for SQLColAttributes, the type
    // name is still read and the question for the distinct type fails.
    int passing;
    std::function<short()> attempt;
    const char *record;
  } cases[] = {
      {"SQLNumResultCols", 0, describe, "getResultColumnDefs: Return code = -2"},
      {"SQLDescribeCol", 0, describe, "getResultColumnDefs: Call to SQLDescribeCol failed."},
      {"SQLColAttributes", 0, describe,
       "platform: Call to SQLColAttributes to get SQL_COLUMN_TYPE_NAME failed."},
      {"SQLColAttributes", 1, describe, "SQL_COLUMN_DISTINCT_TYPE failed."},
      {"SQLFetch", 1, readColumns, "getColumnsDefsUsingQuery for non-ZYV-platform: Call to SQLFetch failed."},
      {"SQLGetData", 2, readColumns, "Call to SQLFetch failed."},
      {"SQLFetch", 0, readIndexes, "_GEXNR52 for non-ZYV-platform: Call to SQLFetch failed."},
      {"SQLFetch", 0, readGroup, "No data was fetched."},
      {"SQLExecDirect", 0, readNodes, "Select statment execution failed!"},
  };
  for (const auto &[call, passing, attempt, record] : cases) {
    SCOPED_TRACE(record);
    const FailingCall failing(call, passing);
    EXPECT_EQ(attempt(), -2);
    // A list read in part is not handed out, not even in the case where the first row was fetched.
    EXPECT_THAT(columns, IsEmpty());
    EXPECT_THAT(message(), testing::AllOf(StartsWith("E 2303"), HasSubstr(FailingCall::text)));
    EXPECT_THAT(trace(), HasSubstr(record));
  }

  // When the diagnostics themselves cannot be read, there is no text of the server to pass on, and
  // E 4793 says so.
  const FailingCall diagnostics("SQLError");
  EXPECT_EQ(manager->executeSql("DROP TABLE NONE", false), -2);
  EXPECT_THAT(message(), StartsWith("E 4793"));
}

TEST_F(PDbManagerTest, AStatementThatCannotBeFreedIsReportedButHasRun) {
  QRVPDbManager::Columns declared, described;
  // The order matters: the first attempt creates the table that the other two read.
  const std::function<short()> attempts[] = {
      [&] { return manager->executeSql("CREATE TABLE MINE.T (A INTEGER)", true); },
      [&] { return manager->getColumnDefs(declared, "T", "MINE", false); },
      [&] { return manager->getResultColumnDefs(described, "SELECT A FROM MINE.T", false); },
  };
  for (const auto &attempt : attempts) {
    const FailingCall failing("SQLFreeStmt");
    // By the time the statement is freed its work is done, so the status stays 0 and the failure
    // shows in the message alone.
    EXPECT_EQ(attempt(), 0);
    EXPECT_THAT(message(), HasSubstr(FailingCall::text));
  }
  EXPECT_THAT(definitionsOf(declared), ElementsAre(R"("A" INTEGER)"));
  // The catalog and the description of a query must lead to the same definitions.
  EXPECT_EQ(definitionsOf(described), definitionsOf(declared));
}

TEST_F(PDbManagerTest, WorksWithAServerThatRefusesItsSetup) {
  // Leaves a transaction open with a pending row, which creating a manager must not disturb.
  run({"CREATE TABLE T (A INTEGER)", "BEGIN", "INSERT INTO T VALUES (1)"});
  QRVPDbManager::create(connection, mainframe);
  EXPECT_THAT(statements(), ElementsAre("SET CURRENT DEGREE = 'ANY'"));
  QRVPDbDialect refused = mainframe;
  // The server does not know this statement. Its refusal is neither reported nor answered with a
  // rollback, which would remove the row checked at the end.
  refused.setupStatement = "SET NOTHING = 'ANY'";
  QRVPDbManager::create(connection, refused);
  EXPECT_THAT(trace(), Not(HasSubstr("HRX parallelism enabled.")));
  EXPECT_EQ(message(), "");
  EXPECT_THAT(select("SELECT A FROM T"), ElementsAre("1"));
}

TEST_F(PDbManagerTest, TracesItsLifeAsThatOfAllItsDialects) {
  // The result is not kept, so each manager is gone before the next is made, and the records of
  // its end follow those of its start.
  QRVPDbManager::create(connection, parallel11);
  QRVPDbManager::create(connection, mainframe);
  Texts records;
  std::istringstream lines(trace());
  for (std::string line; std::getline(lines, line);) {
    // Cuts off whatever the trace puts in front of the text, so that the records can be compared
    // exactly.
    if (line.find("Constructing") != line.npos) records.push_back(line.substr(line.find("Constructing")));
    if (line.find('~') != line.npos) records.push_back(line.substr(line.find('~')));
  }
  // Construction is told from the general class to the special one, and destruction the other way
  // round. The records have to stay as they are even where a stage tells of its start and not of
  // its end.
  EXPECT_THAT(
      records,
      ElementsAre("Constructing a DataBase Manager Object.", "Constructing a Call Level Interface type dbms.",
                  "Constructing a Parallel Mirel Dovane Database", "Constructing a HRX ZKW V1.1 object.",
                  "~ QRVPDbZKWVersion11: ", "~QRVPDbParallelMirelDovane: ", "~QRVPDbManager: ",
                  "Constructing a DataBase Manager Object.", "Constructing an ZYV dbms.",
                  "~QRVPDbManager: "));
}

TEST_F(PDbManagerTest, EachDialectReportsItsOwnAbilities) {
  // Each text is the class name followed by the numbers of the report in their order; the last one
  // is the longest column name.
  const std::pair<const QRVPDbDialect &, const char *> cases[] = {
      {serial2, "QRVPDbSMDVersion2 0 1 1 1 0 1 1 1 0 0 0 1 18"},
      {version5, "QRVPDbXNRVersion5 1 1 1 1 1 1 1 1 0 0 0 0 18"},
      {version52, "QRVPDbXNRVersion52 1 1 1 1 1 1 1 1 0 0 1 0 18"},
      {version6, "QRVPDbXNRVersion6 1 1 1 1 1 1 1 1 0 0 1 1 30"},
      {parallel11, "QRVPDbZKWVersion11 0 0 0 0 1 1 0 0 0 0 0 0 18"},
      {mainframe, "QRVPDbZYV 0 0 0 1 1 0 0 0 0 0 0 0 18"},
  };
  for (const auto &[dialect, expected] : cases) {
    use(dialect);
    const std::string report = manager->asDebugInfo().c_str();
    std::string summary =
        report.substr(0, report.find(" debug Info: \n"));  // then the numbers in parentheses
    std::istringstream pieces(report);
    // Splitting at each opening parenthesis leaves a number at the front of a piece, so "18) "
    // gives 18. Pieces such as "ZT700 only)" or the empty user, which starts with ")", are passed
    // over.
    for (std::string piece; std::getline(pieces, piece, '(');)
      if (std::isdigit(piece.front())) summary += " " + piece.substr(0, piece.find(')'));
    EXPECT_EQ(summary, expected);
  }
}

TEST_F(PDbManagerTest, ReportsWhatTheServerCanDoAndAsksForTheUserOnce) {
  use(parallel12);
  // The report does not ask the server for the user, so the name is empty until getCurrentUser has
  // been called.
  EXPECT_EQ(manager->asDebugInfo(),
            "QRVPDbZKWVersion12 debug Info: \n  Current User() \n  Supports NLI(1) \n  Supports Udts(0) \n"
            " Supports Escape Chars(0) \n  Supports tablespaces(0) \n  Supports partitioning(1) \n"
            " Supports fullselect on INSERT INTO(1) \n Supports RAND function(0) \n"
            " Supports LCASE/UCASE functions(0) \n Avoids Commits (ZT700 only) - (0) \n"
            " Avoids Rollbacks (ZT700 only) = (0)   Supports Activate NLI(0) \n  Supports Jointrex (0) \n"
            "  MaxColumnNameLen (18) \n");

  use(serial1);
  QRVString user;
  EXPECT_EQ(manager->getCurrentUser(user), 0);
  EXPECT_THAT(trace(), HasSubstr("Return code = 0 ..Current user (" + database.schema() + ")"));
  // The second call answers from what the first one stored, hence no record of an update.
  EXPECT_EQ(manager->getCurrentUser(user), 0);
  EXPECT_THAT(trace(), Not(HasSubstr("updateCurrentUser")));
  // The name is now known and shown. For this dialect the report ends after the table spaces.
  EXPECT_EQ(manager->asDebugInfo(), "QRVPDbSMDVersion1 debug Info: \n  Current User(" + user +
                                        ") \n  Supports NLI(0) \n  Supports Udts(0) \n"
                                        " Supports Escape Chars(0) \n  Supports tablespaces(0) ");
}

}  // namespace
