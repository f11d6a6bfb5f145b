#include "QRVStpManager.h"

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
    EXPECT_EQ(Statement(caller).run("INSERT INTO NOTES VALUES (2)"), SQL_SUCCESS);
  }
  caller.rollback();
  EXPECT_THAT(rows("SELECT N FROM NOTES"), testing::ElementsAre("1"));
}

}  // namespace
