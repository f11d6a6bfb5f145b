/*
 * Checks the SQL that a table description writes for its columns, and how it looks up a column in
 * the catalog. Each test names table T, adds columns, which are read from the database, and
 * compares statements, messages or trace records.
 */
#include "QRVHRXTableDescr.h"

#include "messaging/failures.h"

namespace {

class TableDescrTest : public MessagingTest {
protected:
  TableDescrTest() {
    // The doubled quote in SQL makes the third column's name D followed by one quote, to see that
    // names are quoted correctly again.
    database.run("CREATE TABLE T (NAME VARCHAR(9), AGE INTEGER, \"D\"\"\" DATE, E TIME)");
    start();
  }
  QRVHRXTableDescr describe(const std::vector<QRVHRXTableDescr::Column> &columns) {
    QRVHRXTableDescr table(caller);
    EXPECT_TRUE(table.setName("", "T") && table.addColumns(columns));
    return table;
  }

  QRVHRXDatabaseDescrCS caller{QRVHRXDatabaseDescrCS::ofCaller};
  const QRVDatabaseUse connected{caller};
  // The schema is filled in even though the tests set an empty one.
  const std::string name = "\"" + database.schema() + "\".\"T\"";
};

TEST_F(TableDescrTest, WritesTheStatementsOverATable) {
  // Columns read as numbers come first in the SELECT, dates as DAYS and times as MIDNIGHT_SECONDS,
  // then the others. E is listed twice to get both forms. The INSERT keeps the order in which the
  // columns were added, so the two orders differ.
  QRVHRXTableDescr table = describe({{"NAME"}, {"AGE"}, {"D\"", QRV_NUMERIC}, {"E", QRV_CONTINUOUS}, {"E"}});
  EXPECT_EQ(table.getSelectStmt("AGE > 20", "ORDER BY AGE"),
            R"(SELECT "AGE", DAYS ("D"""), MIDNIGHT_SECONDS ("E"), "NAME", "E" FROM )" + name +
                "  WHERE AGE > 20 ORDER BY AGE FOR FETCH ONLY");
  EXPECT_EQ(table.getDeleteStmt({}), "DELETE FROM " + name + " ");
  EXPECT_EQ(table.getDeleteStmt("AGE > 20"), "DELETE FROM " + name + "  WHERE AGE > 20");
  EXPECT_EQ(table.getCountStmt("AGE > 20"), "SELECT COUNT(*) FROM " + name + "  WHERE AGE > 20 ");
  EXPECT_EQ(table.getInsertStmt(),
            "INSERT INTO " + name + R"(  ("NAME", "AGE", "D""", "E", "E"  ) VALUES ( ?, ?, ?, ?, ? ))");
  // A description without columns yields no statement.
  EXPECT_FALSE(describe({}).getDeleteStmt({}));
}

TEST_F(TableDescrTest, SelectsNoColumnWithoutAFieldType) {
  QRVHRXTableDescr table = describe({{"AGE"}});
  // A column added from its bare description has no field type yet, so the SELECT passes over it.
  table.addColumn(*table.describeColumn("NAME"));
  EXPECT_EQ(table.getSelectStmt({}, {}), "SELECT \"AGE\" FROM " + name + "  FOR FETCH ONLY");
}

TEST_F(TableDescrTest, AsksTheCatalogForASingleColumn) {
  QRVHRXTableDescr table(caller);
  ASSERT_TRUE(table.setName("", "T"));
  expectToFailAt({{"SQLAllocHandle", 0, "CS::addColumn SQLAllocStmt failed for SELECT:"},
                  {"SQLExecDirect", 0, "CS::addColumn SQLExecDirect failed for SELECT:"},
                  {"SQLFetch", 0, "CS::addColumn SQLFetch failed for SELECT:"}},
                 [&] { return table.addColumn("AGE  ", QRV_FROM_COLUMN); });

  const TraceFile trace(folder);
  // The apostrophe is doubled in the literal, so the query is valid and merely finds no row.
  EXPECT_FALSE(table.addColumn("IT'S", QRV_FROM_COLUMN));
  EXPECT_THAT(currentError(), testing::StartsWith("E 2308: "));
  expectInOrder(trace.text(), {"CS::addColumn SQLFetch returned no data for SELECT:", "= 'IT''S'"});
  // The attempts that failed have left no column behind, and the blanks after AGE did not prevent
  // the match.
  ASSERT_EQ(table.columns().size(), 1u);
  EXPECT_EQ(table.columns()[0].type, "INTEGER");
}

TEST_F(TableDescrTest, TakesNoNumberThatIsNoFieldType) {
  QRVHRXColumnDescr column = describe({{"AGE"}}).columns().at(0);
  // Both numbers lie just outside the field types. The column keeps the type it had, and no
  // message is written.
  for (const int type : {-1, 6}) EXPECT_FALSE(column.setFieldType(QRV_FieldType(type)));
  EXPECT_EQ(column.fieldType, QRV_NUMERIC);
  EXPECT_EQ(currentError(), "");
}

TEST_F(TableDescrTest, KeepsItsFirstQueriesAndTracesEachRequest) {
  QRVHRXTableDescr table = describe({{"AGE"}});
  const std::string select = table.getSelectStmt({}, {}), count = table.getCountStmt({});
  const TraceFile trace(folder);
  // The condition is ignored because the first statement is kept. Another condition needs a new
  // description.
  EXPECT_EQ(table.getSelectStmt("AGE > 20", {}), select);
  EXPECT_EQ(table.getCountStmt("AGE > 20"), count);
  const std::string insert = table.getInsertStmt();
  // A kept statement is traced again on each request, although it is not built again.
  expectInOrder(trace.text(),
                {"SELECT statement being issued:", select,
                 "Length of SELECT stmt: " + std::to_string(select.size()) + " bytes.",
                 "COUNT statement being issued:", count, "INSERT statement being issued:", insert,
                 "Length of INSERT stmt: " + std::to_string(insert.size()) + " bytes."});
}

}  // namespace
