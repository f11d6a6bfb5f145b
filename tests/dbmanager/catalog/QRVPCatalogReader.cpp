/*
 * Checks how the manager reads tables, columns, indexes and table spaces from the catalog of each
 * dialect. A query of the dialect is turned into SQL by statementFor, run, and its rows are made
 * into the info structures. The tests cover the wording of the SQL, the difference between
 * something absent and a failed read, and the conversion of types and index columns. Several
 * change the catalog itself to get answers that the database would not give.
 */
#include "dbmanager/manager.h"

namespace {

using PCatalogTest = ManagerTest;

TEST_F(PCatalogTest, AsksInTheWordsOfTheDialect) {
  // The names are chosen to need treatment: the blank after ADM is cut off and the apostrophe in
  // O'N is doubled. The column may be left empty.
  const auto text = [&](const QRVPCatalogQuery &query, const char *column = "") {
    return std::string(manager->statementFor(query, {"ADM ", "O'N", column}).value().c_str());
  };
  use(serial1);
  // A column name of one blank is trimmed but still counts as given, so the condition NAME = ''
  // remains. An empty name leaves the condition out and asks for all columns.
  EXPECT_EQ(
      text(serial1.queries->sql4ColumnDefs, " "),
      " SELECT NAME, COLTYPE, LENGTH, SCALE, NULLS , 0, CODEPAGE, 'X', COLNO FROM SYSVYK.SYSCOLUMNS  WHERE"
      " TBCREATOR = 'ADM' AND TBNAME = 'O''N' AND NAME = '' ORDER BY COLNO FOR FETCH ONLY");
  use(serial2);
  // The length stands for the whole text, which is too long to repeat, and notices any change in
  // it.
  EXPECT_EQ(manager->statementFor(serial2.queries->sql4ColumnDefs, {"ADM", "SALES", ""})->length(), 632u);
  EXPECT_THAT(trace(),
              HasSubstr("QRVPDbSMDVersion2 sql4ColumnDefs: SQL for table columns:   SELECT C.COLNAME"));
  use(version6);
  EXPECT_THAT(text(version6.queries->sql4Indexes),
              EndsWith(" FROM SYSCAT.INDEXES WHERE TABSCHEMA = 'ADM' AND  TABNAME  = 'O''N'FOR FETCH ONLY"));
  // This query needs a table as well as a schema; with too few names there is no statement.
  EXPECT_FALSE(manager->statementFor(version6.queries->sql4Indexes, {"ADM"}));
}

TEST_F(PCatalogTest, RefusesToAskForWhatTheServerLacks) {
  const std::pair<const QRVPCatalogQuery &, std::string> cases[] = {
      {serial2.queries->sql4IndexPart, "sql4IndexPart.  Partitioned indexes are"},
      {serial2.queries->sql4TableSpacePart, "sql4TableSpacePart.  Partitioned table spaces are"},
      {serial2.queries->sql4NGName, "sql4NGName.  Nodegroups are"},
      {serial2.queries->sql4Nodes, "sql4Nodes.  Nodegroups and node names are"},
  };
  for (const auto &[query, reason] : cases) {
    // The refusal comes before anything is sent, and its message names the query that was asked
    // for.
    EXPECT_FALSE(manager->statementFor(query, {"A", "B"}));
    EXPECT_THAT(message(), EndsWith("QRVPDbManager::" + reason + " not supported by this Db Manager."));
  }
}

TEST_F(PCatalogTest, AQueryOfColumnsMustFitWhatTheServerKnowsOfDistinctTypes) {
  for (const QRVPDbDialect *dialect : {&serial1, &version6, &mainframe}) {
    QRVPDbDialect odd = *dialect;
    // Turns the ability round but keeps the queries, so that the two no longer fit together. This
    // must fail instead of reading the columns wrongly.
    odd.supportsUdts = !odd.supportsUdts;
    QRVPDbManager::Columns columns;
    EXPECT_EQ(QRVPDbManager::create(connection, odd)->getColumnDefs(columns, "T", "MINE", false), -2);
    EXPECT_THAT(message(),
                EndsWith(odd.supportsUdts ? "UDT support was not expected." : "UDT support was expected."));
    // The record of the return code is expected from the mainframe dialect and from neither of the
    // other two.
    EXPECT_EQ(trace().find("sql4ColumnDefs: Return code = -2") != std::string::npos, dialect == &mainframe);
  }
}

TEST_F(PCatalogTest, AServerMayTellBitDataByTheCharacterSet) {
  QRVPDbDialect byCharacterSet = mainframe;
  byCharacterSet.bitDataByCcsid = true;
  QRVPDbManager::Columns columns;
  // The two rows contradict their last value on purpose: A has 65535 and no B, while B has the
  // mark but another character set. Only A becomes bit data, so the character set decides.
  const char *answer = "VALUES ('A', 'CHAR', 1, 0, 'Y', 65535, 0, ''), ('B', 'CHAR', 1, 0, 'Y', 500, 0, 'B')";
  EXPECT_EQ(QRVPDbManager::create(connection, byCharacterSet)->getColumnDefsUsingQuery(columns, answer), 0);
  EXPECT_THAT(definitionsOf(columns), ElementsAre("\"A\" CHARACTER(1) FOR BIT DATA", "\"B\" CHARACTER(1)"));
}

TEST_F(PCatalogTest, EveryDialectReadsTablesColumnsAndIndexes) {
  run(
      {"CREATE TABLE T (ID INTEGER NOT NULL, \"it's\" VARCHAR(30), CODE CHAR(8) FOR BIT DATA,"
       " PAY DECIMAL(9,2), SEEN TIMESTAMP, G VARGRAPHIC(20))",
       "CREATE INDEX PLAIN ON T (PAY)", "CREATE UNIQUE INDEX ONE ON T (CODE, ID DESC)",
       "CREATE VIEW V AS SELECT ID FROM T"});
  for (const QRVPDbDialect *dialect : allDialects) {
    SCOPED_TRACE(dialect->className);
    use(*dialect);
    QRVPTableInfo table;
    // The empty schema stands for that of the current user, which the next line finds filled in.
    EXPECT_TRUE(manager->queryTable(rc, table, "T", "", false));
    EXPECT_EQ(table.schema, database.schema().c_str());
    EXPECT_EQ(table.type, 'T');
    EXPECT_EQ(table.tablespace, dialect->supportsTablespaces ? "TABLES" : "");
    EXPECT_FALSE(table.isPartitioned);
    EXPECT_TRUE(manager->queryTable(rc, table, "V", "", false) && table.type == 'V');
    // The quotes must stay part of the name. No table is found, and rc shows that the query itself
    // did run.
    EXPECT_FALSE(manager->queryTable(rc, "' OR '1' = '1", "", false) || rc != 0);

    QRVPDbManager::Columns columns;
    EXPECT_EQ(manager->getColumnDefs(columns, "T", "", false), 0);
    EXPECT_THAT(
        definitionsOf(columns),
        ElementsAre("\"ID\" INTEGER NOT NULL", "\"it's\" VARCHAR(30)", "\"CODE\" CHARACTER(8) FOR BIT DATA",
                    "\"PAY\" DECIMAL(9, 2)", "\"SEEN\" TIMESTAMP", "\"G\" VARGRAPHIC(20)"));
    QRVPColumnInfo column;
    EXPECT_EQ(manager->getColumnDef(column, "PAY", "T", "", false), 0);
    EXPECT_EQ(column.scale, 2);
    QRVPDbManager::Names names;
    EXPECT_EQ(manager->getColumnNames(names, "V", "", false), 0);
    EXPECT_THAT(names, ElementsAre("ID"));
    // The query also returns the number of the column, which getColumnNames leaves out.
    const auto nameQuery = manager->statementFor(dialect->queries->sql4ColumnNames, {table.schema, "V"});
    EXPECT_THAT(select(nameQuery.value().c_str()), ElementsAre("ID|0"));

    // The list still holds ID from the call before and must be replaced, not extended.
    EXPECT_EQ(manager->getIndexNames(names, "", false), 0);
    EXPECT_THAT(names, testing::UnorderedElementsAre("PLAIN", "ONE"));
    QRVPIndexInfo key;
    // PLAIN is not unique, so ONE is the key. Its columns come in the order of the index, not of
    // the table.
    EXPECT_TRUE(manager->queryCandidateKey(rc, key, "T", "", false));
    EXPECT_EQ(columnsOf(key), "CODE ASC, ID DESC");
    QRVPTableSpaceInfo space;
    EXPECT_TRUE(manager->queryTableSpace(rc, space, "TABLES", "", false) && rc == 0);
    // False with rc 0 means that there is no such table space; a failed query would set rc.
    EXPECT_FALSE(manager->queryTableSpace(rc, space, "NOPE", "", false) || rc != 0);
    EXPECT_EQ(message(), "");
  }
}

TEST_F(PCatalogTest, TellsAMissingColumnFromAMissingTableAndFromAFailure) {
  run({"CREATE TABLE MINE.T (A INTEGER, B INTEGER, C INTEGER)"});
  QRVPColumnInfo column;
  QRVPDbManager::Columns columns;
  EXPECT_EQ(manager->getColumnDef(column, "X", "T", "MINE", true), -2);
  EXPECT_EQ(message(), "E 4773: There is no column X in the table MINE.T");
  // The commit that was asked for is sent even though the column was not found.
  EXPECT_THAT(statements(), ElementsAre("COMMIT"));
  // If the column is not found because the table itself is missing, the message has to say that
  // instead.
  EXPECT_EQ(manager->getColumnDef(column, "A", "U", "MINE", false), -2);
  EXPECT_THAT(message(), StartsWith("E 4792"));
  EXPECT_EQ(manager->getColumnDefs(columns, "U", "MINE", false), -2);
  EXPECT_THAT(message(), StartsWith("E 4792"));

  const auto all = manager->statementFor(serial2.queries->sql4ColumnDefs, {"MINE", "T", ""});
  // The result follows the order of the names given, and X, which does not exist, is passed over
  // without an error.
  EXPECT_EQ(manager->getColumnDefsUsingQuery(columns, *all, {"C", "X", "A"}), 0);
  EXPECT_THAT(definitionsOf(columns), ElementsAre("\"C\" INTEGER", "\"A\" INTEGER"));

  // The list is traced at the highest level alone, so the level is raised before the columns are
  // read again.
  EXPECT_THAT(trace(), Not(HasSubstr("Column definition list")));
  QRVTrace::getInstance()->setTraceLevel(QRVTRC_ALL);
  EXPECT_EQ(manager->getColumnDefs(columns, "T", "MINE", false), 0);
  EXPECT_THAT(trace(), HasSubstr("  Column definition list:\n    \"A\" INTEGER\n    \"B\" INTEGER\n"));

  // Without the view the query fails, and rc becomes -2, unlike the 0 of a table that is merely
  // absent.
  run({"DROP VIEW SYSVYK.SYSTABLES"});
  EXPECT_FALSE(manager->queryTable(rc, "T", "MINE", false));
  EXPECT_EQ(rc, -2);
  EXPECT_THAT(trace(), HasSubstr("queryTable: Call to SQLExecDirect failed."));
}

TEST_F(PCatalogTest, ReadsAColumnOfADistinctType) {
  run({"CREATE TABLE MINE.T (PAY \"FIN\".\"MONEY\" NOT NULL)"});
  // The catalog is frozen before the row is inserted, which describes the distinct type as a
  // DECIMAL(9, 2).
  freeze("SYSCAT.DATATYPES");
  run({"INSERT INTO SYSCAT.DATATYPES VALUES ('FIN', 'MONEY', 'DECIMAL ', 'T', 9, 2)"});
  use(version6);
  QRVPColumnInfo pay;
  ASSERT_EQ(manager->getColumnDef(pay, "PAY", "T", "MINE", false), 0);
  // The definition keeps the name of the distinct type, while type, length and scale are those of
  // the type beneath it.
  EXPECT_EQ(pay.definition, "\"PAY\" \"FIN\".\"MONEY\" NOT NULL");
  EXPECT_EQ(std::tuple(pay.dataType, pay.length, pay.scale), std::tuple(QRVP_DECIMAL, 9, 2));
}

TEST_F(PCatalogTest, TakesTheColumnsOfAnIndexFromOneText) {
  // A sign in front of each name gives the direction, and blanks inside a name are kept. With a
  // unique count of 2, the third column is merely included, whatever its sign. If the count
  // differs from the names found, the status is 1 with a warning; a text that does not start with
  // a sign gives -2.
  const struct {
    const char *text;
    int32_t count, uniqueCount;
    short status;
    const char *columns, *message;
  } cases[] = {
      {"+ FIRST NAME -CITY", 2, -1, 0, "FIRST NAME ASC, CITY DESC", ""},
      {"+A+B-C", 3, 2, 0, "A ASC, B ASC, C INC", ""},
      {"", 0, -1, 0, "", ""},
      {"+A-B", 1, -1, 1, "", "W 4797"},
      {" +A", 1, -1, -2, "", "E 4772"},
  };
  for (const auto &expected : cases) {
    SCOPED_TRACE(expected.text);
    QRVPIndexInfo index;
    EXPECT_EQ(manager->processIndexColNames(expected.text, expected.count, "T", index, expected.uniqueCount),
              expected.status);
    EXPECT_EQ(columnsOf(index), expected.columns);
    EXPECT_EQ(message().substr(0, 6), expected.message);
  }
}

TEST_F(PCatalogTest, PrefersThePrimaryKeyAndLeavesOutAnIndexThatItCannotRead) {
  // Much longer than names usually are, to see that the column of the key is still read whole.
  const std::string longName(700, 'L');
  run({"CREATE TABLE MINE.T (" + longName + " INTEGER PRIMARY KEY DESC, \"A-B\" INTEGER, C INTEGER)",
       "CREATE UNIQUE INDEX MINE.ODD ON T (\"A-B\")", "CREATE UNIQUE INDEX MINE.OTHER ON T (C)"});
  QRVPDbManager::Indexes indexes;
  EXPECT_EQ(manager->getIndexes(indexes, "T", "MINE", false), 0);
  // The text for ODD reads like the two columns A and B where one is expected. That index is left
  // out with a message, the other two are returned, and the status remains 0.
  EXPECT_EQ(indexes.size(), 2u);
  EXPECT_THAT(message(), HasSubstr("ODD, table T"));
  QRVPIndexInfo key;
  // OTHER is unique too, but the primary key goes first.
  EXPECT_TRUE(manager->queryCandidateKey(rc, key, "T", "MINE", false));
  EXPECT_EQ(columnsOf(key), longName + " DESC");
  EXPECT_FALSE(manager->queryCandidateKey(rc, key, "NONE", "MINE", false));
}

}  // namespace
