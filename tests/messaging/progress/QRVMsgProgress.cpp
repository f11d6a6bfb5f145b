// The progress table with the requests to cancel, and the progress file.
#include <sys/stat.h>

#include <thread>

#include "QRVKernelInfo.h"
#include "hostLocale.h"
#include "messaging/reports.h"

using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;
using testing::StartsWith;

namespace {

// Plays both sides of a cancellation: the task on the test's own thread, and the cancel procedure
// on a second one. They meet only in the progress table, through the id of the call.
class ProgressTest : public ReportTableTest {
protected:
  // The table has to be there before a task starts, because iinitStatus checks its columns.
  ProgressTest() { create("PROGRESS", progressColumns); }
  QRVMsg &startTask(unsigned char call = 1) {
    EXPECT_EQ(start({.name = "DM_buildClusModel", .id = id(call), .connection = &connection}), 0);
    // With true the call is the task itself: it removes the old rows of its id and writes the
    // start row. The cancelling side passes false, which leaves the rows alone.
    EXPECT_EQ(QRVMsg::getInstance()->iinitStatus("PROGRESS", true), 0);
    return *QRVMsg::getInstance();
  }
  // What the cancel procedure does on a connection and a thread of its own. Returns whether the task was
  // running.
  bool cancel(unsigned char call = 1) {
    bool isRunning = false;
    // Messaging has one instance for each thread, so a start on this thread would touch the task's
    // own. The join makes sure that the request is in the table before the caller goes on.
    std::thread([&] {
      Connection own(file.c_str());
      start({.id = id(call), .connection = &own});
      QRVMsg &messaging = *QRVMsg::getInstance();
      EXPECT_EQ(messaging.iinitStatus("PROGRESS", false), 0);
      // Two answers in one call: the return value tells whether the table could be asked, the
      // argument whether the task runs. A request is written only for a running task.
      EXPECT_EQ(messaging.itaskIsRunning(isRunning), 0);
      EXPECT_EQ(isRunning ? messaging.writeProgressTable(QRV_STATUS_CANCEL) : 0, 0);
      // Must come before the end of the block, where the connection that messaging uses is
      // destroyed.
      QRVMsg::exit();
    }).join();
    return isRunning;
  }
  // Start and end rows are told from the others by what they lack: a phase, kernel information and
  // a cancel request.
  std::vector<std::string> startAndEndRows() {
    return rows(
        "SELECT PROCNAME FROM PROGRESS WHERE KERNELPHASE IS NULL AND KERNELINFO IS NULL AND CANCELREQUEST "
        "IS NULL");
  }
};

TEST_F(ProgressTest, ATableThatCannotBeUsedIsRaised) {
  create("FEW", "CALLID CHAR(19)");
  // The first 15 characters are the definition of CALLID; the new one is a byte too short for an
  // id.
  create("SHORT", std::string(progressColumns).replace(0, 15, "CALLID CHAR(18)"));
  database.run("INSERT INTO PROGRESS (PROCNAME) VALUES ('old')");
  database.run("CREATE TRIGGER KEEP BEFORE DELETE ON PROGRESS BEGIN SELECT RAISE(ABORT, 'kept'); END");
  start({.connection = &connection});
  const std::pair<const char *, const char *> cases[] = {
      {"S.NOWHERE", "E 2760: The progress table was not found: S.NOWHERE"},
      {"FEW", "E 2763: Missing columns in the progress table: PROCNAME KERNELPHASEID "},
      {"SHORT", "E 2764: Progress table columns of wrong type or length: CALLID (CHAR 18), table SHORT"},
      {"PROGRESS", "E 2765: Old progress records cannot be removed: table PROGRESS"}};
  for (const auto &[table, message] : cases) {
    EXPECT_EQ(QRVMsg::getInstance()->iinitStatus(table, true), QRV_ERROR);
    // Only the beginning is compared, since the list of missing columns for FEW goes on.
    EXPECT_THAT(currentError(), StartsWith(message));
  }
  // The old row is still alone: a table that was refused gets no start row.
  EXPECT_THAT(startAndEndRows(), ElementsAre("old"));
}

TEST_F(ProgressTest, TellsATaskThatDoesNotRunFromATableThatCannotSay) {
  Connection own(file.c_str());
  start({.id = id(1), .connection = &own});
  QRVMsg &messaging = *QRVMsg::getInstance();
  EXPECT_EQ(messaging.iinitStatus("PROGRESS", false), 0);
  // Starts as true so that the check below proves that the call has set it.
  bool isRunning = true;
  EXPECT_EQ(messaging.itaskIsRunning(isRunning), 0);
  EXPECT_FALSE(isRunning);
  Client other(file.c_str());
  EXPECT_EQ(Statement(other).run("DROP TABLE PROGRESS"), SQL_SUCCESS);
  other.commit();
  EXPECT_EQ(messaging.itaskIsRunning(isRunning), -2);
  // The connection is local to the test and is gone before the fixture's destructor runs, so
  // messaging has to end here.
  QRVMsg::exit();
}

TEST_F(ProgressTest, ARunIsFramedByAStartRowAndAnEndRow) {
  // The second phase has no text in the catalog and is therefore named by its place in the
  // sequence, Phase 2.
  const std::vector<msg::Number> phases = {msg::Number{3051}, msg::Number{99998}};
  for (int run = 0; run < 2; ++run) {  // the second one replaces the rows of the first
    QRVMsg &task = startTask();
    EXPECT_EQ(task.iwriteKernelInfo({.phaseIds = phases, .maxExecTime = 30}), 0);
    // Only the start row is there while the task runs; exit adds the end row.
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
  // No phase is set yet, so the first row shows dashes for it. What an update leaves out is
  // carried over from the status so far, as the quality is in all later rows.
  task.iupdateStatusQuality(msg::Number{3060}, 0.75);
  task.iupdateStatusPhase(msg::Number{3052}, 4, 0.6);
  // 0.6 and 0.5 would make 1.1; progress stops at 1.
  task.iincrementStatusProgress(0.5);
  // A new iteration starts its progress at 0 again: iteration 4 at 1 becomes iteration 5 at 0.
  task.iincrementStatusIteration(1);
  task.iupdateStatusMessage(msg::Number{3071}, {2, 5, "0.5"});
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
  // Both requests are answered by this one update, so the next one reports none.
  EXPECT_EQ(task.iupdateStatusProgress(0.2), QRV_CANCEL_REQUESTED);
  EXPECT_EQ(task.iupdateStatusProgress(0.3), QRV_NO_CANCEL);

  EXPECT_TRUE(cancel());
  // The request found here is kept for the next status update, which can return it.
  task.iwriteKernelInfo({});  // finds the mark, and cannot tell
  EXPECT_EQ(task.iupdateStatusProgress(0.4), QRV_CANCEL_REQUESTED);
  QRVMsg::exit();
  // After the end row the task no longer counts as running, although its rows are still in the
  // table.
  EXPECT_FALSE(cancel());
}

TEST_F(ProgressTest, ProgressGoesOnWhenTheCallStartsMessagingAgain) {
  startTask().iupdateStatusPhase(msg::Number{3052}, 1, 0.5);
  // The inner start is given no connection, yet it goes on with the status and the progress table
  // of the outer one. Only the last exit writes the end row.
  start();
  EXPECT_EQ(QRVMsg::getInstance()->igetStatus().phase, 3052);
  QRVMsg::exit();
  EXPECT_EQ(startAndEndRows().size(), 1u);
  QRVMsg::exit();
  EXPECT_EQ(startAndEndRows().size(), 2u);

  startTask();
  Connection other(file.c_str());
  start({.connection = &other});  // another call takes the thread over
  // The task that lost the thread gets its end row at once, without waiting for an exit. The new
  // call has no progress table, so its update below writes nothing.
  EXPECT_EQ(startAndEndRows().size(), 2u);
  EXPECT_EQ(QRVMsg::getInstance()->iupdateStatusProgress(0.5), QRV_NO_CANCEL);
  EXPECT_THAT(rows("SELECT * FROM PROGRESS WHERE KERNELPHASE IS NOT NULL"), IsEmpty());
  while (QRVMsg::instanceExists()) QRVMsg::exit();
}

TEST_F(ProgressTest, AnEndRowThatFailsIsNoFailureOfTheCall) {
  QRVMsg &task = startTask();
  database.run("DROP TABLE PROGRESS");
  // The work is done by now, so a missing end row is only logged with the server's diagnostics:
  // the result is 0 and the current error stays empty.
  EXPECT_EQ(task.iendReports(), 0);
  EXPECT_EQ(currentError(), "");
  EXPECT_THAT(contentOf(errorLog), AllOf(HasSubstr("E 2303"), Not(HasSubstr("E 2756"))));
}

TEST_F(ProgressTest, OnlyTheInsertsOfAStatusAreTraced) {
  create("ERRORS", std::string(errorColumns) + errorInserts);
  // Adds PARG1 to PARG9, so that the inserts of a status message have columns to go to.
  for (const char number : std::string("123456789"))
    database.run(std::string("ALTER TABLE PROGRESS ADD PARG") + number + " VARCHAR(100)");
  const TraceFile trace(folder);
  start({.errorTable = "ERRORS", .connection = &connection});
  QRVMsg &task = startTask();
  task.iexception(QRV_ERROR, QRV_DATA_ACCESS, msg::Number{1004}, {"file"});
  // The error above had an insert too, but the trace shows no parameters for it.
  EXPECT_THAT(trace.text(), AllOf(HasSubstr("Deleting old records from error/progress table"),
                                  HasSubstr("WHERE CALLID = ?"), Not(HasSubstr("PARAMETER"))));
  // One insert for nine places: the trace shows the first with its value and the ninth as NULL.
  task.iupdateStatusMessage(msg::Number{1}, {"a"});
  EXPECT_THAT(trace.text(), AllOf(HasSubstr("PARAMETER 1: a\n"), HasSubstr("PARAMETER 9: NULL\n")));
}

TEST_F(ProgressTest, TheTraceShowsEachRowAndTheSearchForARequest) {
  QRVMsg &task = startTask();
  const TraceFile trace(folder);
  // A negative time means that there is no limit to tell, which becomes supported="no" without a
  // value.
  task.iwriteKernelInfo({.phaseIds = {}, .maxExecTime = -1});
  EXPECT_TRUE(cancel());
  task.iupdateStatusPhase(msg::Number{3052}, 4, 0.5);
  // Type 3 is the row with the kernel information, 4 the cancel request and 0 a status. The
  // request comes from the other thread, whose records go to the same trace. Only the order of the
  // pieces is checked, so other records may stand between them.
  expectInOrder(
      trace.text(),
      {"[Start] Writing record to progress table (type = 3)", "Insert Stmt: INSERT INTO ",
       "PROCNAME: DM_buildClusModel\n", "KERNELINFO: <KernelInfo>", "<MaxExecTime supported=\"no\"/>",
       "[End  ] Writing record to progress table", "Check for running task: SELECT COUNT(*) FROM ",
       "No. of records found: 1\n", "(type = 4)", "(type = 0)", "KERNELPHASEID: 3052\n", "ITERATION: 4\n",
       "PROGRESS: 0.5\n", "MESSAGE: Unknown Progress Message\n", "[Start] Checking for CancelRequest",
       "CancelRequest found (1 row updated)", "[End  ] Checking for CancelRequest"});
}

TEST_F(ProgressTest, ATableThatFailsIsGivenUp) {
  QRVMsg &task = startTask();
  database.run("DROP TABLE PROGRESS");
  EXPECT_EQ(task.iupdateStatusProgress(0.5), QRV_NO_CANCEL);
  EXPECT_EQ(currentError(), "E 2756: A record cannot be written to the table PROGRESS");
  // Clears the error so that the next check can tell whether the second update raises anything. It
  // does not, because the table is no longer used.
  task.iresetMessage();
  EXPECT_EQ(task.iupdateStatusProgress(0.6), QRV_NO_CANCEL);
  EXPECT_EQ(currentError(), "");
}

TEST_F(ProgressTest, AFileGetsFifteenLinesForEachUpdate) {
  start();
  QRVMsg &task = *QRVMsg::getInstance();
  const std::string path = folder / "progress.txt";
  // With no mask the file gets exactly the permissions that it is created with. The mask holds for
  // the whole process and is put back right after.
  const mode_t mask = umask(0);
  EXPECT_EQ(task.iinitStatus(path), 0);
  umask(mask);
  EXPECT_EQ(std::filesystem::status(path).permissions(), std::filesystem::perms(0664));
  task.iupdateStatusProgress(1.0 / 3);
  task.iwriteStatus({.phase = msg::Number{3052},
                     .iteration = 1,
                     .progress = 2,
                     .message = msg::Number{3071},
                     .inserts = {"a", nullptr, "c"}});
  // Each update takes fifteen lines, six for the numbers of the status and nine for the inserts,
  // so a reader can find a value by its line. An insert that is null or not given leaves an empty
  // line. The progress of 2 is written as 1.
  EXPECT_EQ(contentOf(path),
            "0\n0\n0.333333\n0\n0\n0\n\n\n\n\n\n\n\n\n\n"
            "3052\n1\n1\n0\n0\n3071\na\n\nc\n\n\n\n\n\n\n");
  // Setting up the same file again empties it.
  EXPECT_EQ(task.iinitStatus(path), 0);
  EXPECT_EQ(contentOf(path), "");
}

TEST_F(ProgressTest, TheHostsOwnFormOfNumbersShowsNowhere) {
  // Must come first, so that all numbers below are written while the host's locale is in force. A
  // grouping mark in 3051 or 1000, or a comma in 0.5, would break whoever reads the values.
  const HostLocale host;
  const TraceFile trace(folder);
  const std::string path = folder / "progress.txt";
  QRVMsg &task = startTask();
  task.iinitStatus(path);
  const std::vector<msg::Number> phases = {msg::Number{3051}};
  task.iwriteKernelInfo({.phaseIds = phases});
  task.iupdateStatusPhase(msg::Number{3052}, 1000, 0.5);
  EXPECT_THAT(rows("SELECT KERNELINFO FROM PROGRESS WHERE KERNELINFO IS NOT NULL"),
              ElementsAre(HasSubstr("id=\"3051\"")));
  EXPECT_THAT(contentOf(path), StartsWith("3052\n1000\n0.5\n"));
  EXPECT_THAT(trace.text(), AllOf(HasSubstr("KERNELPHASEID: 3052\n"), HasSubstr("PROGRESS: 0.5\n")));
}

TEST_F(ProgressTest, AFileThatFailsIsGivenUp) {
  start();
  QRVMsg &task = *QRVMsg::getInstance();
  EXPECT_EQ(task.iinitStatus(""), QRV_WARNING);
  EXPECT_THAT(currentError(), StartsWith("W 2187"));
  EXPECT_EQ(task.iinitStatus(folder / "missing/progress.txt"), QRV_ERROR);
  EXPECT_THAT(currentError(), AllOf(StartsWith("E 2186"), HasSubstr("error 2, No such file or directory")));
  // No file is open after the failed setup, so the first update already says that nothing more is
  // written.
  task.iupdateStatusProgress(0.5);
  EXPECT_THAT(currentError(), StartsWith("E 2188"));

  // This device can be opened, but each write to it fails for lack of space. The first update
  // therefore raises the cause, the second says that the file is given up, and the third is
  // silent.
  EXPECT_EQ(task.iinitStatus("/dev/full"), 0);
  for (const char *message :
       {"E 2190: The progress file cannot be written: error 28, No space left on device",
        "E 2188: The progress file has failed; nothing more is written to it.", ""}) {
    task.iresetMessage();
    task.iupdateStatusProgress(0.5);
    EXPECT_EQ(currentError(), message);
  }
}

}  // namespace
