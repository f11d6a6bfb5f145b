// The error table, and with it what it has in common with the progress table.
#include <sys/wait.h>
#include <unistd.h>

#include "reports.h"

using testing::ElementsAre;
using testing::IsEmpty;
using testing::StartsWith;

namespace {

TEST_F(ReportTableTest, EachMessageIsARowOfTheErrorTable) {
  create("ERRORS", std::string(errorColumns) + errorInserts);
  ASSERT_EQ(
      start({.name = "DM_buildClusModel", .id = id(7), .errorTable = "ERRORS", .connection = &connection}),
      0);
  // The next character takes two bytes after these 99, so it does not fit into 100 whole. The
  // column then ends with the last x instead of half a character.
  const std::string longText(99, 'x');
  QRVMsg::exception(QRV_ERROR, QRV_DATA_ACCESS, msg::Number{2303}, {"42704", longText + "\u00E9 and more"});
  QRVMsg::exception(QRV_WARNING, QRV_KERNEL, msg::Number{3106});
  // CALLID has 19 bytes, hence 38 hex digits with the 7 of the call in the last byte. Columns
  // without an insert stay empty.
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
  QRVMsg::exception(QRV_ERROR, QRV_DATA_ACCESS, msg::Number{2024});
  // A process of its own can see only what has been committed, so the row must not wait until
  // messaging ends.
  const pid_t reader = fork();
  if (reader == 0) {
    int found = 0;
    hrx::Database(file).run("SELECT * FROM ERRORS WHERE EXCID = 2024", [&](auto) { ++found; });
    // Hands the number of rows over as the exit status. Leaving this way runs no destructors in
    // the child, which would otherwise end the messaging and connections that it shares with the
    // parent.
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
  // Rows 2 and 3 must stay: one belongs to another call, and a NULL in CALLID equals no id.
  const QRVCallSetup setup = {.id = id(1), .errorTable = "ERRORS", .connection = &connection};
  start(setup);
  QRVMsg::exception(QRV_ERROR, QRV_DATA_ACCESS, msg::Number{2024});
  start();  // another object of the same call, which knows nothing of the table
  // Naming the table again within the same call must not remove its rows a second time, or 2024
  // would be lost.
  start(setup);
  QRVMsg::exception(QRV_ERROR, QRV_DATA_ACCESS, msg::Number{2031});
  EXPECT_THAT(rows("SELECT EXCID FROM ERRORS ORDER BY EXCID"), ElementsAre("2", "3", "2024", "2031"));
}

// Only the first dot separates the schema, so A.B.C is table B.C in schema A. Column names must
// match in case, which is why the quoted lower-case callid counts as missing. In SHORT, the RC of
// 5 characters passes because wider is enough, while CALLID has the wrong type and MESSAGE is too
// short.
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
    // Ends this instance so that the next case starts with an empty current error and no table.
    QRVMsg::exit();
  }
}

TEST_F(ReportTableTest, InsertColumnsAreLeftAloneUnlessAllOfThemFit) {
  std::string oneTooShort = errorInserts;
  // 18 is the length of the text that is replaced. One column of 50 is enough to leave PARG1 empty
  // too, yet the table itself is still used.
  oneTooShort.replace(oneTooShort.find("PARG3 VARCHAR(100)"), 18, "PARG3 VARCHAR(50)");
  create("ERRORS", errorColumns + oneTooShort);
  EXPECT_EQ(start({.errorTable = "ERRORS", .connection = &connection}), 0);
  QRVMsg::exception(QRV_ERROR, QRV_DATA_ACCESS, msg::Number{1004}, {"file"});
  EXPECT_THAT(rows("SELECT EXCID, PARG1 FROM ERRORS"), ElementsAre("1004|"));
}

TEST_F(ReportTableTest, NamesAreTakenAsTheyStand) {
  create("\"Bob's \"\"own\"\".T\"", errorColumns);
  connection.setRelease("01.02.0000");  // the catalog of an old server knows less of a column
  // The name is given without quotes around it. Its apostrophe, its quotes and its second dot all
  // belong to the table name and have to be escaped wherever a statement contains it.
  start({.errorTable = database.schema() + ".Bob's \"own\".T", .connection = &connection});
  QRVMsg::exception(QRV_ERROR, QRV_DATA_ACCESS, msg::Number{2024});
  EXPECT_THAT(rows("SELECT EXCID FROM \"Bob's \"\"own\"\".T\""), ElementsAre("2024"));
}

TEST_F(ReportTableTest, ARowThatCannotBeWrittenIsAnErrorOfItsOwn) {
  create("ERRORS", errorColumns);
  start({.errorTable = "ERRORS", .connection = &connection});
  database.run("DROP TABLE ERRORS");
  QRVMsg::exception(QRV_WARNING, QRV_KERNEL, msg::Number{3106});
  // The failed write is an error and so replaces the warning that caused it.
  EXPECT_EQ(currentError(), "E 2756: A record cannot be written to the table ERRORS");
  create("ERRORS", errorColumns);
  // The error table is tried again with each message, unlike a progress table, which is given up
  // after a failure. The warning's row is not made up for.
  QRVMsg::exception(QRV_ERROR, QRV_DATA_ACCESS, msg::Number{2024});
  EXPECT_THAT(rows("SELECT EXCID FROM ERRORS"), ElementsAre("2024"));
}

TEST_F(ReportTableTest, IsToldWhyItsOldRowsStay) {
  create("ERRORS", errorColumns);
  // Neither this row nor the call below has an id, so the row counts as an old one and start tries
  // to delete it, which sets off the trigger.
  database.run("INSERT INTO ERRORS (EXCID) VALUES (1)");
  database.run("CREATE TRIGGER KEEP BEFORE DELETE ON ERRORS BEGIN SELECT RAISE(ABORT, 'kept'); END");
  EXPECT_EQ(start({.errorTable = "ERRORS", .connection = &connection}), QRV_ERROR);
  EXPECT_THAT(currentError(), StartsWith("E 2755"));
  // The table stays in use although it could not be cleared: 2303, with the server's diagnostics,
  // is already a row in it.
  EXPECT_THAT(rows("SELECT EXCID FROM ERRORS"), ElementsAre("1", "2303"));
}

TEST_F(ReportTableTest, TheRowOfALackOfMemoryWaitsUntilTheHandlerIsLeft) {
  create("ERRORS", errorColumns);
  start({.errorTable = "ERRORS", .connection = &connection});
  // The row is held back while the handler runs, and exit writes it at the latest.
  EXPECT_THROW(QRVMsg::newHandlerExtended(), QRVMemoryException);
  EXPECT_THAT(rows("SELECT EXCID FROM ERRORS"), IsEmpty());
  QRVMsg::exit();
  EXPECT_THAT(rows("SELECT RC, EXCID FROM ERRORS"), ElementsAre("S|1003"));
}

}  // namespace
