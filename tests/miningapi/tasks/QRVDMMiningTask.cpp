/*
 * Runs mining tasks on a real connection and checks how they fail: with which message, with which
 * trace, and with which row in the error table that the task names. The tables are created before
 * the connection is opened, and each task gets that connection through setDBInfo before run. The
 * training table stays empty, so a run of the full document gets as far as the data and ends there
 * with 2320.
 */
#include "QRVDMMiningTask.h"

#include "messaging/messaging.h"
#include "messaging/reportTables.h"

using testing::ElementsAre;

namespace {

// trainData refers to the MiningData by its name, train, and that names the table. The task
// control names the error table that the fixture creates.
const std::string document = R"(<DataMining>
<MiningTask trainData="train">
 <MiningData name="train" tableName="PEOPLE"><Column alias="AGE" name="AGE"/></MiningData>
 <MiningSettings>
  <LogicalDataSpec><MiningField name="AGE" type="numerical"/></LogicalDataSpec>
  <ClusSettings/>
 </MiningSettings>
 <TaskControl errorTable="ERRORS"/>
</MiningTask></DataMining>)";

class MiningTaskTest : public MessagingTest {
protected:
  MiningTaskTest() {
    database.run("CREATE TABLE PEOPLE (AGE INTEGER)");
    database.run(createErrorTable);
    connection.DbConnect();
  }
  // Runs before the destructor of the base class, so the connection is closed while the fixture's
  // database is still there.
  ~MiningTaskTest() override { connection.DbTerminate(); }

  // The message with which the run fails.
  int32_t failureOf(const std::string &xml) {
    // Set by the constructor of the task. What counts here is the result of run, which has to be
    // negative and leave no model.
    short rc = 0;
    QRVDMClusTask task(rc, QRV_CALL_SQL, "DM_test", QRVString::getDefaultLocale(), "1208", xml);
    task.setDBInfo(connection);
    EXPECT_LT(task.run(), 0);
    EXPECT_EQ(task.getModel(), nullptr);
    return task.getErrorMsgId();
  }

  QRVHRXDatabaseDescrCS connection{QRVHRXDatabaseDescrCS::ofCaller};
};

TEST_F(MiningTaskTest, ARunTellsItsFailureAndReportsItIntoTheTableOfTheTask) {
  // This text breaks off before it could name an error table, so only the second run leaves a row
  // below, with the same number that the task returns.
  EXPECT_EQ(failureOf("<MiningTask"), 1259);
  EXPECT_EQ(failureOf(document), 2320);  // the table is empty
  EXPECT_THAT(rows("SELECT EXCID, RC, PROCNAME FROM ERRORS"), ElementsAre("2320|E|DM_test"));
}

TEST_F(MiningTaskTest, ARunDoesNotBeginWithoutTheTablesThatItNames) {
  const struct {
    std::string attribute, step;
    int32_t message;
  } cases[] = {{"errorTable", "error object", 2750}, {"progressTable", "progress indicator", 2760}};
  // NOWHERE is never created. The run has to stop while it sets up the reporting, with a message
  // for the kind of table that is missing.
  for (const auto &[attribute, step, message] : cases) {
    short rc = 0;
    QRVDMClusTask task(rc, QRV_CALL_SQL, "DM_test", QRVString::getDefaultLocale(), "1208",
                       "<MiningTask><TaskControl " + attribute + "='NOWHERE'/></MiningTask>");
    task.setDBInfo(connection);
    const TraceFile trace(folder);
    EXPECT_LT(task.run(), 0);
    EXPECT_EQ(task.getErrorMsgId(), message);
    EXPECT_THAT(trace.text(), testing::HasSubstr("could not initialize the " + step + "..."));
  }
}

TEST_F(MiningTaskTest, ATaskOfNoKindHasSettingsButNoEngine) {
  short rc = 0;
  // The base class reads the same document as the clustering task, so its settings are there after
  // the run, but it ends without a model.
  QRVDMMiningTask task(rc, QRV_CALL_SQL, "DM_test", QRVString::getDefaultLocale(), "1208", document);
  task.setDBInfo(connection);
  const TraceFile trace(folder);
  EXPECT_LT(task.run(), 0);
  EXPECT_EQ(task.getErrorMsgId(), 1054);
  EXPECT_THAT(trace.text(), testing::HasSubstr("Leaving QRVDMMiningTask::run()"));
  EXPECT_TRUE(task.getMiningSettings().logicalDataSpec.contains());
}

// Latin 1 has no euro sign, and the engine would read the usage of a field that is gone.
TEST_F(MiningTaskTest, WhatCannotBeWrittenForTheEngineIsNotParsed) {
  QRVString xml = document;
  // Adds a usage entry for GONE, a field that the logical data spec does not have. With PEOPLE as
  // the table name the parse still has to return 0.
  xml = xml.replaceAll("<ClusSettings/>", "<FieldUsageEntry field='GONE'/><ClusSettings/>");
  for (const auto &[tableName, expected] : {std::pair("PEOPLE", 0), {"&#8364;", -2}}) {
    short rc = 0;
    // The code page 819 is Latin 1. The character reference is plain ASCII in the document and
    // becomes the euro sign only when it is read, so the failure comes from writing the text
    // again.
    QRVDMClusTask task(rc, QRV_CALL_SQL, "DM_test", QRVString::getDefaultLocale(), "819",
                       QRVString(xml).replaceAll("PEOPLE", tableName));
    EXPECT_EQ(task.parse(), expected);
    EXPECT_EQ(task.getErrorMsgId(), expected < 0 ? 1180 : 0);
  }
}

TEST_F(MiningTaskTest, ARunKeepsWhatWasChanged) {
  // After this the ERRORS of the document no longer exists. A run that read the document afresh
  // and forgot the change would fail to find its table instead of writing the row into OTHERS.
  database.run("ALTER TABLE ERRORS RENAME TO OTHERS");
  short rc = 0;
  QRVDMClusTask task(rc, QRV_CALL_SQL, "DM_test", QRVString::getDefaultLocale(), "1208", document);
  ASSERT_EQ(task.setErrorTable("OTHERS"), 0);
  task.setDBInfo(connection);
  EXPECT_LT(task.run(), 0);
  EXPECT_EQ(task.getErrorTable(), "OTHERS");
  EXPECT_THAT(rows("SELECT EXCID FROM OTHERS"), ElementsAre("2320"));
}

}  // namespace
