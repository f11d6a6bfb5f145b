/*
 * Checks that a table description can create, append to, replace and drop an output table, and
 * give it indexes, with columns, key and indexes taken from another table. A test connects to a
 * server edition first, then describes a source and an output, calls createTablePDb and after it
 * createIndexPDb, and compares the SQL sent, the message and the rows left. MINE.SALES with its
 * indexes BY_ID and BY_PRICE is the usual source. A second database file serves the tests where
 * source and output lie apart.
 */
#include "QRVHRXDataCursorCS.h"
#include "output.h"

using testing::Contains;

namespace {

class OutputTableTest : public OutputTest {
protected:
  // The member for this file is initialized before this body runs, so it is described first and
  // connected to later, by the tests that need it.
  OutputTableTest() { hrx::Database created(folder / "other.db", true); }

  // Gives one text per index, such as "BY_ID: ID ASC", sorted so that the order in which the
  // catalog returns them does not matter.
  static Texts indexesOf(QRVHRXTableDescr &table) {
    QRVPDbManager::Indexes indexes;
    EXPECT_EQ(table.manager().getIndexes(indexes, table.table(), table.schema(), false), 0);
    Texts texts;
    for (const QRVPIndexInfo &index : indexes)
      texts.push_back(index.name.c_str() + (": " + columnsOf(index)));
    std::ranges::sort(texts);
    return texts;
  }

  QRVHRXDatabaseDescrCS other{QRVString(folder / "other.db")};
};

TEST_F(OutputTableTest, IsCreatedAppendedToReplacedAndDroppedOnEachServer) {
  // All servers share one database, so each round has to end with OUT1 dropped and committed;
  // otherwise the next server would start with a table to replace.
  for (const Server &server : {serial1Server, serial2Server, version5Server, version52Server, version6Server,
                               parallel11Server, parallel12Server, mainframeServer}) {
    SCOPED_TRACE(std::string(server.product) + " " + server.release);
    connectTo(server);
    QRVHRXTableDescr sales = describe("SALES", {}), output = describe("OUT1", {{"ID"}, {"NAME"}});
    trace();
    ASSERT_TRUE(output.createTablePDb(sales)) << message();
    // Where the dialect can switch off logging, that statement has to follow the commit of the new
    // table and is the last one sent.
    EXPECT_EQ(statements().back(), output.manager().dialect().supportsActivateNLI
                                       ? R"(ALTER TABLE "MINE"."OUT1" ACTIVATE NOT LOGGED INITIALLY)"
                                       : "COMMIT");
    EXPECT_TRUE(output.createIndexPDb(&sales));
    // BY_PRICE is left out because OUT1 has no column PRICE. The name BY_ID is taken in this
    // schema by the index of SALES, so a number is added to it.
    EXPECT_THAT(indexesOf(output), ElementsAre("BY_ID_1: ID ASC"));
    QRVPDbManager::Columns columns;
    EXPECT_EQ(output.manager().getColumnDefs(columns, "OUT1", "MINE", false), 0);
    EXPECT_THAT(definitionsOf(columns), ElementsAre(R"("ID" INTEGER NOT NULL)", R"("NAME" VARCHAR(30))"));

    EXPECT_TRUE(caller.executeStmt("INSERT INTO MINE.OUT1 VALUES (1, 'kept')"));
    output.setAppend(true);
    // When appending, the existing table stays as it is and its index is recognized, so no BY_ID_2
    // appears below.
    EXPECT_TRUE(output.checkForAppend() && output.createTablePDb(sales) && output.createIndexPDb(&sales));
    EXPECT_THAT(select("SELECT * FROM MINE.OUT1"), ElementsAre("1|kept"));
    EXPECT_THAT(indexesOf(output), ElementsAre("BY_ID_1: ID ASC"));
    output.setAppend(false);
    EXPECT_TRUE(output.createTablePDb(sales));
    EXPECT_THAT(select("SELECT * FROM MINE.OUT1"), IsEmpty());

    EXPECT_EQ(output.manager().dropTableView(tableNamed("OUT1"), true), 0);
    // A table that is not there is an ordinary answer and leaves no message.
    EXPECT_FALSE(output.manager().queryTable(rc, "OUT1", "MINE", false));
    EXPECT_EQ(message(), "");
  }
}

TEST_F(OutputTableTest, LiesWhereItIsToldTo) {
  connectTo(mainframeServer);
  QRVHRXTableDescr sales = describe("SALES", {}), output = describe("OUT1", {{"ID"}});
  // Both names must be set before the table is created, since they end up in the IN clause of that
  // one statement.
  output.setCreateDatabase("DB1");
  output.setCreateTableSpace("TS1");
  EXPECT_TRUE(output.createTablePDb(sales)) << message();
  EXPECT_THAT(statements(), Contains(R"(CREATE TABLE "MINE"."OUT1" ("ID" INTEGER NOT NULL) IN "DB1"."TS1")"));
}

TEST_F(OutputTableTest, AReplacementThatFailsLeavesTheRows) {
  run({"CREATE TABLE MINE.OUT1 (A INTEGER)", "INSERT INTO MINE.OUT1 VALUES (1)",
       "ALTER TABLE MINE.SALES ADD BIG BIGINT"});
  reportIntoErrorTable();
  connectTo(serial2Server);
  // In turn: no columns at all, a type that this server lacks, a statement that the server itself
  // refuses, a source that does not exist, and a source that is the output itself.
  const struct {
    const char *basedOn;
    std::vector<QRVHRXTableDescr::Column> columns;
    const char *message;
  } cases[] = {
      {"SALES", {}, "E 4770"},         {"SALES", {{"BIG"}}, "E 4799"}, {"SALES", {{"ID"}, {"ID"}}, "E 2303"},
      {"NOWHERE", {{"ID"}}, "E 4792"}, {"OUT1", {{"ID"}}, "E 4771"},
  };
  for (const auto &[name, columns, expected] : cases) {
    QRVHRXTableDescr basedOn = describe(name, {});
    EXPECT_FALSE(describe("OUT1", columns).createTablePDb(basedOn));
    EXPECT_THAT(message(), StartsWith(expected));
    // This commit would make a pending drop permanent. The old row is still there afterwards only
    // if the failed call has already undone its work.
    caller.commit(true);
    EXPECT_THAT(select("SELECT A FROM MINE.OUT1"), ElementsAre("1")) << expected;
  }
}

TEST_F(OutputTableTest, NeverReplacesTheTableThatItsRecordsComeFrom) {
  run({"INSERT INTO MINE.SALES VALUES (1, 'kept', 2)"});
  connectTo(serial2Server);
  QRVHRXDataCursorCS input(rc, "", caller, "MINE", "SALES");
  // The filter hides the cursor behind another input, and the source table must still be
  // recognized through it.
  QRVInputFilter filtered(input);
  QRVHRXTableDescr output = describe("SALES", {{"ID"}});
  // The element type is spelled out because the two pointers have different types, from which none
  // could be deduced.
  for (const QRVDataInput *records : std::initializer_list<const QRVDataInput *>{&input, &filtered}) {
    EXPECT_FALSE(output.createTablePDb(*records));
    EXPECT_THAT(message(), StartsWith("E 4771"));
  }
  // Appending drops nothing, so here the source may also be the output.
  output.setAppend(true);
  EXPECT_TRUE(output.createTablePDb(input));
  EXPECT_THAT(select("SELECT NAME FROM MINE.SALES"), ElementsAre("kept"));

  // Names of databases have no case.
  std::filesystem::create_symlink(folder / "other.db", folder / "OTHER.db");
  QRVHRXDatabaseDescrCS alias{QRVString(folder / "OTHER.db")};
  const QRVDatabaseUse connected(other), connectedToAlias(alias);
  // Without the commit, the second connection could not see T.
  ASSERT_TRUE(other.executeStmt("CREATE TABLE T (ID INTEGER)") && other.commit(true));
  QRVHRXTableDescr same = describe(alias, "", "T", {{"ID"}});
  // Source and output reach the same table through names that differ in case alone, which must
  // count as the same table.
  EXPECT_FALSE(describe(other, "", "T", {{"ID"}}).createTablePDb(same));
  EXPECT_THAT(message(), StartsWith("E 4771"));
}

TEST_F(OutputTableTest, TakesKeyAndIndexesFromATableInAnotherDatabase) {
  // The comparison yields 1 for ID and 0 for the other columns, so the key is ID alone. It has to
  // come before the connection to the other database, which then finds the parallel server too.
  partitionBy("NAME = 'ID'");
  const QRVDatabaseUse connected(other);
  QRVHRXTableDescr sales = describe("SALES", {}), nowhere = describe("NOWHERE", {});
  QRVHRXTableDescr output = describe(other, "", "OUT1", {{"ID"}, {"PRICE"}});
  EXPECT_FALSE(output.createTablePDb(nowhere));
  EXPECT_THAT(message(), StartsWith("E 4792: "));
  EXPECT_TRUE(output.createIndexPDb(&sales));  // there is no table to have any

  EXPECT_TRUE(output.createTablePDb(sales));
  // The key follows the columns directly: it is taken over from SALES, but the nodegroup NG1 of
  // the source's database is not.
  EXPECT_THAT(statements(), ElementsAre(EndsWith(R"(DECIMAL(7, 2)) PARTITIONING KEY("ID" ))"), "COMMIT"));
  // The second round finds both indexes in place and adds none. Their names need no number, as
  // they are free in this database.
  for (int time = 0; time < 2; ++time) {
    EXPECT_TRUE(output.createIndexPDb(&sales));
    EXPECT_THAT(indexesOf(output), ElementsAre("BY_ID: ID ASC", "BY_PRICE: PRICE DESC"));
  }
  // Creating indexes leaves the commit to the caller. The COMMIT of createTablePDb was already
  // taken by the earlier call of statements().
  EXPECT_THAT(statements(), Not(Contains("COMMIT")));
}

TEST_F(OutputTableTest, KeepsTheKeyOfTheTableThatItReplacesWhenTheInputHasItsColumns) {
  // OUT1 must exist before partitionBy, which gives a key and a nodegroup to the tables that there
  // are at that moment.
  run({"CREATE TABLE MINE.OUT1 (ID INTEGER)"});
  partitionBy("NAME = 'ID'");
  const QRVDatabaseUse connected(other);
  // Changed after the first connection is made, so that just the next one meets a serial server,
  // whose table PLAIN has no key to offer.
  setenv("HRX_PRODUCT", serial2Server.product, true);
  QRVHRXDatabaseDescrCS serial(other.dbName());
  const QRVDatabaseUse connectedToSerial(serial);
  ASSERT_TRUE(serial.executeStmt("CREATE TABLE PLAIN (ID INTEGER)"));

  for (const char *column : {"ID", "NAME"}) {
    const QRVHRXDataCursorCS input(rc, "", caller, "MINE", "SALES", {{{column}}});
    QRVHRXTableDescr output = describe("OUT1", {{"ID"}}), foreign = describe(serial, "", "PLAIN", {{column}});
    // The old key ID is kept if the input has a column ID to fill it. With NAME as the input the
    // key is dropped, while the nodegroup stays in both cases. The comparison is with a
    // std::string because two char pointers would compare addresses.
    const char *end = column == std::string("ID") ? R"( IN "NG1" PARTITIONING KEY("ID" ))" : R"( IN "NG1")";
    EXPECT_TRUE(output.createTablePDb(input));
    EXPECT_THAT(statements(), ElementsAre(StartsWith("DROP TABLE"), EndsWith(end), "COMMIT"));
    EXPECT_TRUE(output.createTablePDb(foreign));
    EXPECT_THAT(statements(), ElementsAre(StartsWith("DROP TABLE"), EndsWith(end), "COMMIT"));
  }
}

TEST_F(OutputTableTest, TriesEachIndexOfItsOwnListAndWarnsOfThoseThatFail) {
  run({"CREATE TABLE MINE.OUT1 (ID INTEGER)"});
  connectTo(serial2Server);
  QRVHRXTableDescr output = describe("OUT1", {{"ID"}});
  // The first index fails on its column, yet the two behind it are still tried. They ask for the
  // same name, which SALES already uses, and so become BY_ID_1 and BY_ID_2.
  for (const char *column : {"MISSING", "ID", "ID"}) {
    QRVPIndexInfo index;
    index.name = "BY_" + QRVString(column);
    index.columns = {{column, "ASC"}};
    output.addIndex(index);
  }
  // Without a source table the list added above is used. One failure makes the result false,
  // although two indexes were created.
  EXPECT_FALSE(output.createIndexPDb(nullptr));
  EXPECT_EQ(message(), "W 2321: An index could not be created: BY_MISSING on MINE.OUT1");
  EXPECT_THAT(indexesOf(output), ElementsAre("BY_ID_1: ID ASC", "BY_ID_2: ID ASC"));
}

TEST_F(OutputTableTest, IndexesThatCannotBeReadAreNoSuccess) {
  run({"CREATE TABLE MINE.OUT1 (ID INTEGER)", "DROP VIEW SYSVYK.SYSINDEXES"});
  connectTo(serial2Server);
  QRVHRXTableDescr sales = describe("SALES", {}), output = describe("OUT1", {{"ID"}});
  EXPECT_FALSE(output.createIndexPDb(&sales));
  // Even with no source and no index added, the existing indexes are read first, so the broken
  // catalog shows here as well.
  EXPECT_FALSE(output.createIndexPDb(nullptr));
}

TEST_F(OutputTableTest, TellsWhyRowsCannotBeAppended) {
  connectTo(serial2Server);
  // Columns are matched by exact name, so their order and type may differ, as in the first case.
  // The number of columns is checked before the names, and a further column is accepted if it can
  // be null.
  const std::pair<std::string, const char *> cases[] = {
      {"NAME INTEGER, MORE INTEGER, ID INTEGER NOT NULL", ""},
      {"ID INTEGER", "E 2323: The table has too few columns to append to: MINE.OUT1"},
      {"ID INTEGER, \"name\" INTEGER NOT NULL", "E 2325: There is no column NAME in the table MINE.OUT1"},
      {"ID INTEGER, NAME INTEGER, MORE INTEGER NOT NULL",
       "E 2326: A further column does not accept nulls: MORE in MINE.OUT1"},
  };
  // One description serves all rounds, so each check has to read the columns that the table has at
  // that time.
  QRVHRXTableDescr output = describe("OUT1", {{"ID"}, {"NAME"}});
  for (const auto &[columns, expected] : cases) {
    run({"CREATE TABLE MINE.OUT1 (" + columns + ")"});
    EXPECT_EQ(output.checkForAppend(), !*expected);
    EXPECT_EQ(message(), expected);
    run({"DROP TABLE MINE.OUT1"});
  }
  EXPECT_FALSE(output.checkForAppend());
  EXPECT_THAT(message(), StartsWith("E 4792: "));
}

}  // namespace
