/*
 * Checks two duties of QRVStpManager: committing on the caller's connection when asked, and
 * turning a task that ends without a model into an error for the caller, with SQLSTATE and message
 * text.
 */
#include "QRVStpManager.h"

#include "QRVDMMiningTask.h"
#include "messaging/messaging.h"

namespace {

using StpManagerTest = MessagingTest;

TEST_F(StpManagerTest, CommitsTheCallersWorkOnlyWhenAsked) {
  database.run("CREATE TABLE NOTES (N INTEGER)");
  Client caller;
  short rc = 0;
  EXPECT_EQ(QRVStpManager(rc, "DM_test", "1208", {}, {}, QRVStpManager::WITHOUT_DATABASE).stpCommit(),
            QRV_ERROR);
  {
    QRVStpManager manager(rc, "DM_test", "1208", {}, {}, QRVStpManager::ON_CALLER_CONNECTION);
    EXPECT_EQ(Statement(caller).run("INSERT INTO NOTES VALUES (1)"), SQL_SUCCESS);
    EXPECT_EQ(manager.stpCommit(), 0);
    // This row comes after the commit and the manager goes without another one, so the rollback
    // below removes it and only row 1 stays.
    EXPECT_EQ(Statement(caller).run("INSERT INTO NOTES VALUES (2)"), SQL_SUCCESS);
  }
  caller.rollback();
  EXPECT_THAT(rows("SELECT N FROM NOTES"), testing::ElementsAre("1"));
}

TEST_F(StpManagerTest, ARunWithoutAModelIsAFailure) {
  struct Idle : QRVDMMiningTask {
    using QRVDMMiningTask::QRVDMMiningTask;
    // Returns the chosen status and makes no model. Even status 0 has to end as an error.
    short buildModel() override { return status; }
    short status = 0;
  };
  for (const short status : {0, -2}) {  // neither with a message of its own
    // The buffers hold five characters of SQLSTATE and 70 of message text, each with its
    // terminator.
    char sqlState[6] = "00000", text[71] = "";
    short rc = 0;
    QRVStpManager manager(rc, "DM_test", "1208", {}, {sqlState, text}, QRVStpManager::ON_CALLER_CONNECTION);
    Idle task(rc, manager, "<MiningTask/>");
    task.status = status;
    EXPECT_EQ(manager.run(task, {"MODELS", "MODEL", "ID", "m"}), QRV_ERROR);
    EXPECT_STREQ(sqlState, "38M01");
    EXPECT_THAT(text, testing::StartsWith("E 1054: "));
  }
}

}  // namespace
