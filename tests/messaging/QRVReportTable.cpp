#include <sys/wait.h>
#include <unistd.h>

#include <thread>

#include "QRVKernelInfo.h"
#include "messaging.h"

using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;
using testing::StartsWith;

namespace {

const char errorColumns[] =
    "CALLID CHAR(19) FOR BIT DATA, RC CHAR(1), SQLSTATE CHAR(5), EXCID INTEGER, PROCNAME VARCHAR(100), "
    "COMPNAME VARCHAR(100), TIMESTMP TIMESTAMP, MESSAGE VARCHAR(1000)";
const char errorInserts[] =
    ", PARG1 VARCHAR(100), PARG2 VARCHAR(100), PARG3 VARCHAR(100), PARG4 VARCHAR(100), PARG5 VARCHAR(100), "
    "PARG6 VARCHAR(100)";
const char progressColumns[] =
    "CALLID CHAR(19) FOR BIT DATA, PROCNAME VARCHAR(100), KERNELPHASEID INTEGER, KERNELPHASE VARCHAR(500), "
    "KERNELINFO CLOB(1M), ITERATIONNO INTEGER, PROGRESS REAL, QUALITYID INTEGER, QUALITYMEASURE "
    "VARCHAR(500), "
    "QUALITYVALUE REAL, TIMESTMP TIMESTAMP, MESSAGEID INTEGER, MESSAGE VARCHAR(1000), CANCELREQUEST INTEGER";

QRVCallId id(unsigned char last) {
  unsigned char bytes[QRVCallId::Length] = {};
  bytes[QRVCallId::Length - 1] = last;
  return QRVCallId(bytes);
}

class ReportTableTest : public MessagingTest {
protected:
  ~ReportTableTest() override {
    while (QRVMsg::instanceExists()) QRVMsg::exit();  // before the connection goes
  }
  void create(const std::string &table, const std::string &columns) {
    database.run("CREATE TABLE " + table + " (" + columns + ")");
  }
  std::string currentError() { return QRVMsg::getInstance()->currentError().text.c_str(); }

  Connection connection;
};

// ---- Error table ----------------------------------------------------------------------------------------

TEST_F(ReportTableTest, EachMessageIsARowOfTheErrorTable) {
  create("ERRORS", std::string(errorColumns) + errorInserts);
  ASSERT_EQ(
      start({.name = "DM_buildClusModel", .id = id(7), .errorTable = "ERRORS", .connection = &connection}),
      0);
  const std::string longText(99, 'x');
  QRVMsg::exception(QRV_ERROR, QRV_DATA_ACCESS, 2303, {"42704", longText + "\u00E9 and more"});
  QRVMsg::exception(QRV_WARNING, QRV_KERNEL, 3106);
  EXPECT_THAT(
      rows("SELECT hex(CALLID), RC, SQLSTATE, EXCID, PROCNAME, COMPNAME, PARG1, PARG2, PARG3 FROM ERRORS"),
      ElementsAre("00000000000000000000000000000000000007|E|38M01|2303|DM_buildClusModel|Data Access API|"
                  "42704|" +
                      longText + "|",
                  "00000000000000000000000000000000000007|W|01HM0|3106|DM_buildClusModel|Kernel|||"));
  EXPECT_THAT(rows("SELECT MESSAGE FROM ERRORS WHERE EXCID = 3106"),
              ElementsAre("W 3106: A numeric field has no spread; a default unit is used."));
  EXPECT_THAT(rows("SELECT COUNT(*) FROM ERRORS WHERE TIMESTMP > '2020-01-01'"), ElementsAre("2"));
}

TEST_F(ReportTableTest, AnotherProcessSeesARowAtOnce) {
  create("ERRORS", errorColumns);
  start({.errorTable = "ERRORS", .connection = &connection});
  QRVMsg::exception(QRV_ERROR, QRV_DATA_ACCESS, 2024);
  const pid_t reader = fork();
  if (reader == 0) {
    int found = 0;
    hrx::Database(file).run("SELECT * FROM ERRORS WHERE EXCID = 2024", [&](auto) { ++found; });
    _exit(found);
  }
  int status = 0;
  waitpid(reader, &status, 0);
  EXPECT_EQ(WEXITSTATUS(status), 1);
}

TEST_F(ReportTableTest, OnlyRowsOfAnEarlierRunAreRemoved) {
  create("ERRORS", errorColumns);
  database.run("INSERT INTO ERRORS (CALLID, EXCID) VALUES (x'00000000000000000000000000000000000001', 1)");
  database.run("INSERT INTO ERRORS (CALLID, EXCID) VALUES (x'00000000000000000000000000000000000002', 2)");
  database.run("INSERT INTO ERRORS (CALLID, EXCID) VALUES (NULL, 3)");
  const QRVCallSetup setup = {.id = id(1), .errorTable = "ERRORS", .connection = &connection};
  start(setup);
  QRVMsg::exception(QRV_ERROR, QRV_DATA_ACCESS, 2024);
  start();  // another object of the same call, which knows nothing of the table
  start(setup);
  QRVMsg::exception(QRV_ERROR, QRV_DATA_ACCESS, 2031);
  EXPECT_THAT(rows("SELECT EXCID FROM ERRORS ORDER BY EXCID"), ElementsAre("2", "3", "2024", "2031"));
}

TEST_F(ReportTableTest, AnUnsuitableTableIsRaisedAndNotUsed) {
  create("\"callid\"", "\"callid\" CHAR(19)");
  create("SHORT",
         "CALLID VARCHAR(19), RC CHAR(5), SQLSTATE CHAR(5), EXCID INTEGER, PROCNAME VARCHAR(100), "
         "COMPNAME VARCHAR(100), TIMESTMP TIMESTAMP, MESSAGE VARCHAR(80)");
  const struct {
    const char *table, *message;
  } cases[] = {
      {"A.B.C", "E 2750: The error table was not found: A.B.C"},
      {"callid",
       "E 2753: Missing columns in the error table: CALLID RC SQLSTATE EXCID PROCNAME COMPNAME TIMESTMP "
       "MESSAGE, table callid"},
      {"SHORT",
       "E 2754: Error table columns of wrong type or length: CALLID (VARCHAR 19) MESSAGE (VARCHAR 80), "
       "table SHORT"},
  };
  for (const auto &[table, message] : cases) {
    EXPECT_EQ(start({.errorTable = table, .connection = &connection}), QRV_ERROR);
    EXPECT_EQ(currentError(), message);
    QRVMsg::exit();
  }
}

TEST_F(ReportTableTest, InsertColumnsAreLeftAloneUnlessAllOfThemFit) {
  std::string oneTooShort = errorInserts;
  oneTooShort.replace(oneTooShort.find("PARG3 VARCHAR(100)"), 18, "PARG3 VARCHAR(50)");
  create("ERRORS", errorColumns + oneTooShort);
  EXPECT_EQ(start({.errorTable = "ERRORS", .connection = &connection}), 0);
  QRVMsg::exception(QRV_ERROR, QRV_DATA_ACCESS, 1004, {"file"});
  EXPECT_THAT(rows("SELECT EXCID, PARG1 FROM ERRORS"), ElementsAre("1004|"));
}

TEST_F(ReportTableTest, NamesAreTakenAsTheyStand) {
  create("\"Bob's \"\"own\"\".T\"", errorColumns);
  connection.setRelease("01.02.0000");  // the catalog of an old server knows less of a column
  start({.errorTable = database.schema() + ".Bob's \"own\".T", .connection = &connection});
  QRVMsg::exception(QRV_ERROR, QRV_DATA_ACCESS, 2024);
  EXPECT_THAT(rows("SELECT EXCID FROM \"Bob's \"\"own\"\".T\""), ElementsAre("2024"));
}

TEST_F(ReportTableTest, ARowThatCannotBeWrittenIsAnErrorOfItsOwn) {
  create("ERRORS", errorColumns);
  start({.errorTable = "ERRORS", .connection = &connection});
  database.run("DROP TABLE ERRORS");
  QRVMsg::exception(QRV_WARNING, QRV_KERNEL, 3106);
  EXPECT_EQ(currentError(), "E 2756: A record cannot be written to the table ERRORS");
  create("ERRORS", errorColumns);
  QRVMsg::exception(QRV_ERROR, QRV_DATA_ACCESS, 2024);
  EXPECT_THAT(rows("SELECT EXCID FROM ERRORS"), ElementsAre("2024"));
}

TEST_F(ReportTableTest, IsToldWhyItsOldRowsStay) {
  create("ERRORS", errorColumns);
  database.run("INSERT INTO ERRORS (EXCID) VALUES (1)");
  database.run("CREATE TRIGGER KEEP BEFORE DELETE ON ERRORS BEGIN SELECT RAISE(ABORT, 'kept'); END");
  EXPECT_EQ(start({.errorTable = "ERRORS", .connection = &connection}), QRV_ERROR);
  EXPECT_THAT(currentError(), StartsWith("E 2755"));
  EXPECT_THAT(rows("SELECT EXCID FROM ERRORS"), ElementsAre("1", "2303"));
}

TEST_F(ReportTableTest, TheRowOfALackOfMemoryWaitsUntilTheHandlerIsLeft) {
  create("ERRORS", errorColumns);
  start({.errorTable = "ERRORS", .connection = &connection});
  EXPECT_THROW(QRVMsg::newHandlerExtended(), QRVMemoryException);
  EXPECT_THAT(rows("SELECT EXCID FROM ERRORS"), IsEmpty());
  QRVMsg::exit();
  EXPECT_THAT(rows("SELECT RC, EXCID FROM ERRORS"), ElementsAre("S|1003"));
}

// ---- Progress table -------------------------------------------------------------------------------------

class ProgressTest : public ReportTableTest {
protected:
  ProgressTest() { create("PROGRESS", progressColumns); }
  QRVMsg &startTask(unsigned char call = 1) {
    EXPECT_EQ(start({.name = "DM_buildClusModel", .id = id(call), .connection = &connection}), 0);
    EXPECT_EQ(QRVMsg::getInstance()->iinitStatus("PROGRESS", true), 0);
    return *QRVMsg::getInstance();
  }
  // What the cancel procedure does on a connection and a thread of its own. Returns whether the task was
  // running.
  bool cancel(unsigned char call = 1) {
    bool isRunning = false;
    std::thread([&] {
      Connection own(file.c_str());
      start({.id = id(call), .connection = &own});
      QRVMsg &messaging = *QRVMsg::getInstance();
      EXPECT_EQ(messaging.iinitStatus("PROGRESS", false), 0);
      EXPECT_EQ(messaging.itaskIsRunning(isRunning), 0);
      EXPECT_EQ(isRunning ? messaging.writeProgressTable(QRV_STATUS_CANCEL) : 0, 0);
      QRVMsg::exit();
    }).join();
    return isRunning;
  }
  std::vector<std::string> startAndEndRows() {
    return rows(
        "SELECT PROCNAME FROM PROGRESS WHERE KERNELPHASE IS NULL AND KERNELINFO IS NULL AND CANCELREQUEST "
        "IS NULL");
  }
};

TEST_F(ProgressTest, TellsATaskThatDoesNotRunFromATableThatCannotSay) {
  Connection own(file.c_str());
  start({.id = id(1), .connection = &own});
  QRVMsg &messaging = *QRVMsg::getInstance();
  EXPECT_EQ(messaging.iinitStatus("PROGRESS", false), 0);
  bool isRunning = true;
  EXPECT_EQ(messaging.itaskIsRunning(isRunning), 0);
  EXPECT_FALSE(isRunning);
  Client other(file.c_str());
  EXPECT_EQ(Statement(other).run("DROP TABLE PROGRESS"), SQL_SUCCESS);
  other.commit();
  EXPECT_EQ(messaging.itaskIsRunning(isRunning), -2);
  QRVMsg::exit();
}

TEST_F(ProgressTest, ARunIsFramedByAStartRowAndAnEndRow) {
  const std::vector<int32_t> phases = {3051, 99998};
  for (int run = 0; run < 2; ++run) {  // the second one replaces the rows of the first
    QRVMsg &task = startTask();
    EXPECT_EQ(task.iwriteKernelInfo({.phaseIds = phases, .maxExecTime = 30}), 0);
    EXPECT_EQ(startAndEndRows().size(), 1u);
    QRVMsg::exit();
    EXPECT_THAT(startAndEndRows(), ElementsAre("DM_buildClusModel", "DM_buildClusModel"));
  }
  EXPECT_THAT(rows("SELECT KERNELINFO FROM PROGRESS WHERE KERNELINFO IS NOT NULL"),
              ElementsAre("<KernelInfo><KernelPhaseList size=\"2\">"
                          "<KernelPhase id=\"3051\" sequence=\"1\">Gathering statistics</KernelPhase>"
                          "<KernelPhase id=\"99998\" sequence=\"2\">Phase 2</KernelPhase></KernelPhaseList>"
                          "<SubPhaseType id=\"0\">Subphase</SubPhaseType>"
                          "<MaxExecTime supported=\"yes\" value=\"30\"/></KernelInfo>"));
}

TEST_F(ProgressTest, EachUpdateWritesTheWholeStatusOnce) {
  QRVMsg &task = startTask();
  task.iupdateStatusQuality(3060, 0.75);
  task.iupdateStatusPhase(3052, 4, 0.6);
  task.iincrementStatusProgress(0.5);
  task.iincrementStatusIteration(1);
  task.iupdateStatusMessage(3071, {2, 5, "0.5"});
  EXPECT_THAT(
      rows("SELECT KERNELPHASEID, KERNELPHASE, ITERATIONNO, PROGRESS, QUALITYMEASURE, QUALITYVALUE, "
           "MESSAGEID, "
           "MESSAGE FROM PROGRESS WHERE KERNELPHASE IS NOT NULL"),
      ElementsAre("|---|0|0|Condorcet value|0.75|0|Unknown Progress Message",
                  "3052|Building clusters|4|0.6|Condorcet value|0.75|0|Unknown Progress Message",
                  "3052|Building clusters|4|1|Condorcet value|0.75|0|Unknown Progress Message",
                  "3052|Building clusters|5|0|Condorcet value|0.75|0|Unknown Progress Message",
                  "3052|Building clusters|5|0|Condorcet value|0.75|3071|Pass 2: 5 clusters, quality 0.5"));
}

TEST_F(ProgressTest, ACancelRequestIsAnsweredOnce) {
  QRVMsg &task = startTask();
  EXPECT_FALSE(cancel(2));  // no such task
  EXPECT_EQ(task.iupdateStatusProgress(0.1), QRV_NO_CANCEL);
  EXPECT_TRUE(cancel());
  EXPECT_TRUE(cancel());
  EXPECT_EQ(task.iupdateStatusProgress(0.2), QRV_CANCEL_REQUESTED);
  EXPECT_EQ(task.iupdateStatusProgress(0.3), QRV_NO_CANCEL);

  EXPECT_TRUE(cancel());
  task.iwriteKernelInfo({});  // finds the mark, and cannot tell
  EXPECT_EQ(task.iupdateStatusProgress(0.4), QRV_CANCEL_REQUESTED);
  QRVMsg::exit();
  EXPECT_FALSE(cancel());
}

TEST_F(ProgressTest, ProgressGoesOnWhenTheCallStartsMessagingAgain) {
  startTask().iupdateStatusPhase(3052, 1, 0.5);
  start();
  EXPECT_EQ(QRVMsg::getInstance()->igetStatus().phase, 3052);
  QRVMsg::exit();
  EXPECT_EQ(startAndEndRows().size(), 1u);
  QRVMsg::exit();
  EXPECT_EQ(startAndEndRows().size(), 2u);

  startTask();
  Connection other(file.c_str());
  start({.connection = &other});  // another call takes the thread over
  EXPECT_EQ(startAndEndRows().size(), 2u);
  EXPECT_EQ(QRVMsg::getInstance()->iupdateStatusProgress(0.5), QRV_NO_CANCEL);
  EXPECT_THAT(rows("SELECT * FROM PROGRESS WHERE KERNELPHASE IS NOT NULL"), IsEmpty());
  while (QRVMsg::instanceExists()) QRVMsg::exit();
}

TEST_F(ProgressTest, AnEndRowThatFailsIsNoFailureOfTheCall) {
  QRVMsg &task = startTask();
  database.run("DROP TABLE PROGRESS");
  EXPECT_EQ(task.iendReports(), 0);
  EXPECT_EQ(currentError(), "");
  EXPECT_THAT(contentOf(errorLog), AllOf(HasSubstr("E 2303"), Not(HasSubstr("E 2756"))));
}

TEST_F(ProgressTest, OnlyTheInsertsOfAStatusAreTraced) {
  create("ERRORS", std::string(errorColumns) + errorInserts);
  for (const char number : std::string("123456789"))
    database.run(std::string("ALTER TABLE PROGRESS ADD PARG") + number + " VARCHAR(100)");
  const TraceFile trace(folder);
  start({.errorTable = "ERRORS", .connection = &connection});
  QRVMsg &task = startTask();
  task.iexception(QRV_ERROR, QRV_DATA_ACCESS, 1004, {"file"});
  EXPECT_THAT(trace.text(), AllOf(HasSubstr("Deleting old records from error/progress table"),
                                  HasSubstr("WHERE CALLID = ?"), Not(HasSubstr("PARAMETER"))));
  task.iupdateStatusMessage(1, {"a"});
  EXPECT_THAT(trace.text(), AllOf(HasSubstr("PARAMETER 1: a\n"), HasSubstr("PARAMETER 9: NULL\n")));
}

TEST_F(ProgressTest, ATableThatFailsIsGivenUp) {
  QRVMsg &task = startTask();
  database.run("DROP TABLE PROGRESS");
  EXPECT_EQ(task.iupdateStatusProgress(0.5), QRV_NO_CANCEL);
  EXPECT_EQ(currentError(), "E 2756: A record cannot be written to the table PROGRESS");
  task.iresetMessage();
  EXPECT_EQ(task.iupdateStatusProgress(0.6), QRV_NO_CANCEL);
  EXPECT_EQ(currentError(), "");
}

TEST_F(ProgressTest, AFileGetsFifteenLinesForEachUpdate) {
  start();
  QRVMsg &task = *QRVMsg::getInstance();
  const std::string path = folder / "progress.txt";
  ASSERT_EQ(task.iinitStatus(path), 0);
  task.iupdateStatusProgress(1.0 / 3);
  task.iwriteStatus(
      {.phase = 3052, .iteration = 1, .progress = 2, .message = 3071, .inserts = {"a", nullptr, "c"}});
  EXPECT_EQ(contentOf(path),
            "0\n0\n0.333333\n0\n0\n0\n\n\n\n\n\n\n\n\n\n"
            "3052\n1\n1\n0\n0\n3071\na\n\nc\n\n\n\n\n\n\n");
  EXPECT_EQ(task.iinitStatus(""), QRV_WARNING);
  EXPECT_EQ(task.iinitStatus(folder / "missing/progress.txt"), QRV_ERROR);
  EXPECT_THAT(currentError(), HasSubstr("error 2, No such file or directory"));
  task.iupdateStatusProgress(0.5);
  EXPECT_THAT(currentError(), StartsWith("E 2188"));
}

}  // namespace
