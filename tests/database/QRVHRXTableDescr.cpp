#include "QRVHRXTableDescr.h"

#include "messaging/messaging.h"

namespace {

TEST_F(MessagingTest, WritesTheStatementsOverATable) {
  database.run("CREATE TABLE T (NAME VARCHAR(9), AGE INTEGER, \"D\"\"\" DATE, E TIME)");
  QRVHRXDatabaseDescrCS caller(QRVHRXDatabaseDescrCS::ofCaller);
  const QRVDatabaseUse connected(caller);
  QRVHRXTableDescr table(caller);
  ASSERT_TRUE(table.setName("", "T"));
  EXPECT_FALSE(table.getDeleteStmt({}));
  ASSERT_TRUE(table.addColumns(std::vector<QRVHRXTableDescr::Column>{
      {"NAME"}, {"AGE"}, {"D\"", QRV_NUMERIC}, {"E", QRV_CONTINUOUS}, {"E"}}));
  const std::string name = std::string("\"") + table.schema().c_str() + "\".\"T\"";
  const std::string list =
      "SELECT \"AGE\", DAYS (\"D\"\"\"), MIDNIGHT_SECONDS (\"E\"), \"NAME\", \"E\" FROM " + name;
  EXPECT_EQ(table.getSelectStmt({}, {}), list + "  FOR FETCH ONLY");
  EXPECT_EQ(table.getSelectStmt("AGE > 20", "ORDER BY AGE"),
            list + "  WHERE AGE > 20 ORDER BY AGE FOR FETCH ONLY");
  EXPECT_EQ(table.getDeleteStmt({}), "DELETE FROM " + name + " ");
  EXPECT_EQ(table.getDeleteStmt("AGE > 20"), "DELETE FROM " + name + "  WHERE AGE > 20");
  EXPECT_EQ(table.getCountStmt("AGE > 20"), "SELECT COUNT(*) FROM " + name + "  WHERE AGE > 20 ");
  EXPECT_EQ(
      table.getInsertStmt(),
      "INSERT INTO " + name + "  (\"NAME\", \"AGE\", \"D\"\"\", \"E\", \"E\"  ) VALUES ( ?, ?, ?, ?, ? )");
}

TEST_F(MessagingTest, ReadsTypeAndTableSpaceOfATable) {
  database.run("CREATE TABLE T (A INTEGER)");
  database.run("CREATE VIEW V AS SELECT A FROM T");
  start();
  Connection caller;
  const auto infoOf = [&](const char *name) -> std::string {
    QRVCatalogTable table(caller);
    table.setName(name);
    bool exists = false;
    EXPECT_TRUE(table.setSchema() && table.getTableInfo(exists));
    return exists ? table.tableType() + std::string(table.tableSpace().isEmpty() ? "" : " in a space")
                  : "none";
  };
  EXPECT_EQ(infoOf("T"), "T in a space");
  EXPECT_THAT(infoOf("V"), testing::StartsWith("V"));
  EXPECT_EQ(infoOf("NOWHERE"), "none");
  EXPECT_EQ(QRVMsg::getInstance()->currentError().number, 0);
  caller.setRelease("01.02.0000");
  EXPECT_EQ(infoOf("T"), "T");
}

}  // namespace
