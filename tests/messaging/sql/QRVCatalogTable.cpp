/*
 * Asks the database catalog about single tables: their type, table space, column count and column
 * names. Each test creates its tables first, then calls start() and opens the Connection that
 * QRVCatalogTable works on. The object has to know its table before it is asked, either through
 * setName and setSchema or through lookUp. Answers come back as results, while failures are read
 * from the message object or provoked call by call with expectToFailAt.
 */
#include "QRVCatalogTable.h"

#include "messaging/failures.h"

namespace {

using CatalogTableTest = MessagingTest;

TEST_F(CatalogTableTest, ReadsTypeAndTableSpaceOfATable) {
  database.run("CREATE TABLE T (A INTEGER)");
  database.run("CREATE VIEW V AS SELECT A FROM T");
  start();
  Connection caller;
  const auto infoOf = [&](const char *name) -> std::string {
    QRVCatalogTable table(caller);
    table.setName(name);
    bool exists = false;
    // The call succeeds for a missing table as well and only exists tells the difference, which is
    // why NOWHERE leaves error number 0.
    EXPECT_TRUE(table.setSchema() && table.getTableInfo(exists));
    return exists ? table.tableType() + std::string(table.tableSpace().isEmpty() ? "" : " in a space")
                  : "none";
  };
  EXPECT_EQ(infoOf("T"), "T in a space");
  EXPECT_THAT(infoOf("V"), testing::StartsWith("V"));
  EXPECT_EQ(infoOf("NOWHERE"), "none");
  EXPECT_EQ(QRVMsg::getInstance()->currentError().number, 0);
  // With this release on the connection the same table T reports an empty table space, so only its
  // type is left of the answer.
  caller.setRelease("01.02.0000");
  EXPECT_EQ(infoOf("T"), "T");
}

TEST_F(CatalogTableTest, CountsAndNamesTheColumnsOfATable) {
  database.run("CREATE TABLE \"it's\" (B INTEGER, A INTEGER, C INTEGER)");
  start();
  Connection caller;
  QRVCatalogTable table(caller);
  // The table was created with a quote and without the trailing blank, so the lookup has to keep
  // the one within its SQL text and drop the other.
  table.setName("it's ");
  ASSERT_TRUE(table.setSchema());
  const TraceFile trace(folder);
  EXPECT_EQ(table.getNumberOfColumns(), 3);
  expectInOrder(trace.text(), {"::getNumberOfColumns begin.",
                               "::getNumberOfColumns SELECT statement being issued:", "SELECT COUNT(*)",
                               "::getNumberOfColumns end."});
  // Names come in the order of the CREATE TABLE statement, B before A, and a smaller number gives
  // just the first ones. Asking for 4 of 3 columns is error 2305.
  EXPECT_THAT(table.getAllColumnNames(2), testing::Optional(testing::ElementsAre("B", "A")));
  EXPECT_FALSE(table.getAllColumnNames(4));
  EXPECT_THAT(currentError(), testing::StartsWith("E 2305: "));

  bool exists = false;
  EXPECT_TRUE(table.tableExist(exists) && exists);
  // Case counts: IT'S is not it's. Its absence is an answer in exists, not a failure of the call.
  table.setName("IT'S");
  EXPECT_TRUE(table.tableExist(exists) && !exists);
}

TEST_F(CatalogTableTest, TellsTheCallAtWhichAQuestionFails) {
  database.run("CREATE TABLE T (A INTEGER)");
  start();
  Connection caller;
  // The number in an entry is how many calls of that function still succeed before one fails, so
  // SQLFetch with 1 breaks the second fetch.
  expectToFailAt({{"SQLGetInfo", 0, "Checking Table: Schema:  Table: T"},
                  {"SQLAllocHandle", 0, "::getAllColumnNames SQLAllocStmt failed."},
                  {"SQLExecDirect", 0, "::getAllColumnNames SQLExecDirect failed."},
                  {"SQLBindCol", 1, "::getAllColumnNames SQLBindCol failed."},
                  {"SQLGetData", 2, "::getAllColumnNames SQLGetData failed."},
                  {"SQLFetch", 1, "::getAllColumnNames SQLFetch failed."},
                  {"SQLFreeStmt", 0, "::getAllColumnNames SQLFreeStmt failed."}},
                 [&] { return !QRVCatalogTable(caller).lookUp("T").empty(); });

  QRVCatalogTable table(caller);
  // This undisturbed lookup leaves T in the object for the questions below.
  table.lookUp("T");
  bool exists = false;
  expectToFailAt({{"SQLAllocHandle", 0, "::getTableInfo SQLAllocStmt failed."},
                  {"SQLExecDirect", 0, "::getTableInfo SQLExecDirect failed."},
                  {"SQLFetch", 0, "::getTableInfo SQLFetch failed."},
                  {"SQLFreeStmt", 0, "::getTableInfo SQLFreeStmt failed."}},
                 [&] { return table.getTableInfo(exists); });
  // tableExist gets its answer by counting columns, so its failures carry the name of
  // getNumberOfColumns.
  expectToFailAt({{"SQLAllocHandle", 0, "::getNumberOfColumns SQLAllocStmt failed."},
                  {"SQLExecDirect", 0, "::getNumberOfColumns SQLExecDirect failed."},
                  {"SQLBindCol", 0, "::getNumberOfColumns SQLBindCol failed."},
                  {"SQLFetch", 0, "::getNumberOfColumns SQLFetch failed."},
                  {"SQLFreeStmt", 0, "::getNumberOfColumns SQLFreeStmt failed."}},
                 [&] { return table.tableExist(exists); });
}

}  // namespace
