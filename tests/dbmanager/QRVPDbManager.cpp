#include "QRVPDbManager.h"

#include "QRVStatement.h"
#include "messaging/messaging.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

class PDbManagerTest : public MessagingTest {
protected:
  PDbManagerTest() { start(); }

  static std::string currentError() { return QRVMsg::getInstance()->currentError().text.c_str(); }
  static std::vector<std::string> names(const std::optional<std::vector<QRVPCatalogRow>> &rows) {
    std::vector<std::string> all;
    for (const QRVPCatalogRow &row : rows.value()) all.push_back(row.text(1).c_str());
    return all;
  }

  const QRVPDbDialect &version2 = QRVPDbDialect::of("HRX/TEST", "02.01.0000");
};

TEST_F(PDbManagerTest, AFailureUndoesOnlyWorkOnAConnectionOfItsOwn) {
  database.run("CREATE TABLE T (A INTEGER)");
  {
    Connection own(file.c_str());
    QRVPDbManager manager(own, version2);
    EXPECT_EQ(manager.executeSql("INSERT INTO T VALUES (1)", true), 0);
    EXPECT_EQ(manager.executeSql("INSERT INTO T VALUES (2)", false), 0);
    // What the server tells of it is longer than a message.
    EXPECT_EQ(manager.executeSql("INSERT INTO " + std::string(2000, 'N') + " VALUES (3)", true), -2);
    EXPECT_THAT(currentError(), HasSubstr("NNN"));
    EXPECT_EQ(manager.executeSql("INSERT INTO T VALUES (4)", true), 0);
  }
  EXPECT_THAT(rows("SELECT A FROM T"), ElementsAre("1", "4"));

  Connection caller;
  QRVPDbManager manager(caller, version2);
  EXPECT_EQ(manager.executeSql("INSERT INTO T VALUES (5)", true), 0);
  EXPECT_EQ(manager.executeSql("INSERT INTO NOWHERE VALUES (6)", true), -2);
  EXPECT_THAT(rows("SELECT A FROM T"), ElementsAre("1", "4"));  // the caller has not committed
  database.run("COMMIT");
  EXPECT_THAT(rows("SELECT A FROM T"), ElementsAre("1", "4", "5"));
}

TEST_F(PDbManagerTest, ReadsTheCatalogInTheWordsOfTheDialect) {
  database.run("CREATE TABLE T (A INTEGER)");
  database.run("CREATE INDEX \"it's\" ON T (A)");
  database.run("CREATE INDEX I2 ON T (A)");
  Connection caller;
  QRVPDbManager manager(caller, version2);
  const std::optional<QRVString> user = manager.getCurrentUser();
  ASSERT_TRUE(user);
  EXPECT_THAT(names(manager.readCatalog(&QRVPDbDialect::sql4IndexNames, {*user + "  "})),
              testing::UnorderedElementsAre("it's", "I2"));
  EXPECT_THAT(names(manager.readCatalog(&QRVPDbDialect::sql4IndexNames, {"' OR '1' = '1"})), ElementsAre());

  EXPECT_FALSE(manager.readCatalog(&QRVPDbDialect::sql4Nodes, {"NODES"}));
  EXPECT_THAT(
      currentError(),
      HasSubstr(
          "QRVPDbManager::sql4Nodes.  Nodegroups and node names are not supported by this Db Manager."));
}

TEST_F(PDbManagerTest, TakesTheValuesOfARowAsTheyAreNeeded) {
  QRVPDbDialect dialect = version2;
  dialect.sql4Nodes.text = "SELECT ' a  ', NULL, -7, 'Y'";
  Connection caller;
  QRVPDbManager manager(caller, dialect);
  const auto rows = manager.readCatalog(&QRVPDbDialect::sql4Nodes, {});
  ASSERT_TRUE(rows);
  const QRVPCatalogRow &row = rows->at(0);
  EXPECT_EQ(row.text(1), "a");
  EXPECT_EQ(row.value(1), " a  ");
  EXPECT_EQ(row.text(2), "");
  EXPECT_EQ(row.number(2), 0);
  EXPECT_EQ(row.number(3), -7);
  EXPECT_EQ(row.letter(4), 'Y');
  EXPECT_EQ(row.letter(5), '\0');
}

TEST_F(PDbManagerTest, WorksWithAServerThatRefusesItsSetup) {
  QRVPDbDialect mainframe = QRVPDbDialect::of("HRX", "05.01.0000");
  database.run("CREATE TABLE T (A INTEGER)");
  Connection own(file.c_str());
  QRVStatement(own, "INSERT").execute("INSERT INTO T VALUES (1)");
  QRVPDbManager(own, mainframe);
  EXPECT_EQ(currentError(), "");
  mainframe.setupStatement = "SET NOTHING = 'ANY'";
  QRVPDbManager(own, mainframe);
  EXPECT_TRUE(own.commit(false));
  EXPECT_THAT(rows("SELECT A FROM T"), ElementsAre("1"));
}

}  // namespace
