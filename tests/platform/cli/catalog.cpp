/*
 * Checks the catalog views that hrx::Database offers on top of SQLite, by creating tables and
 * views and comparing the answers to catalog queries as text. Tables, indexes and keys are listed
 * from the schema. Column types come from the declaration where it settles them and otherwise from
 * the stored values, so many tests change values and ask again. The last tests use two connections
 * to one file, to see that changes from outside are noticed and that reading the catalog does not
 * block a writer.
 */
#include <gtest/gtest.h>

#include "answers.h"
#include "folder.h"
#include "prepared.h"

namespace {

using hrx::Database;

class Catalog : public testing::Test {
protected:
  // Every test of the fixture starts with this table, so answers that list all tables or columns
  // contain PEOPLE too. The primary key names its columns in another order than the table does,
  // which tells +NAME+ID from +ID+NAME.
  Catalog() {
    run("CREATE TABLE PEOPLE (ID INTEGER NOT NULL, NAME CHAR(10), INCOME DECIMAL(9, 2), SINCE TIMESTAMP, "
        "CALLID CHAR(19) FOR BIT DATA, MODEL MINING.DM_RULEMODEL, TASK DM_CLUSTASK, PRIMARY KEY (NAME, ID))");
    run("CREATE INDEX BYINCOME ON PEOPLE (INCOME DESC, NAME ASC)");
    run("INSERT INTO PEOPLE (ID, NAME, INCOME) VALUES (1, 'Ann', 1200.5)");
  }

  void run(const std::string &statement) { database.run(statement); }

  // %S stands for the user's schema.
  std::string answer(std::string statement) {
    // The search resumes where the schema was put in, so the schema's name must not contain %S
    // itself.
    for (size_t at = 0; (at = statement.find("%S", at)) != std::string::npos;) {
      statement.replace(at, 2, database.schema());
    }
    return answerOf(database, statement);
  }

  std::string typesOf(const std::string &table) {
    // The creator is not part of the condition: tables of the same name in different schemas would
    // be mixed.
    return answer("SELECT NAME, COLTYPE FROM SYSVYK.SYSCOLUMNS WHERE TBNAME = '" + table +
                  "' ORDER BY COLNO");
  }

  Database database{":memory:", true};
};

// The odd blanks, the missing blank before one FOR and the clause FOR FETCH ONLY, which SQLite's
// own grammar lacks, are part of the test: such statements must run as they stand.
TEST_F(Catalog, AnswersTheQueriesOfAllDialects) {
  const std::string user = database.schema();
  const struct {
    const char *statement;
    std::string answer;
  } cases[] = {
      {" SELECT COUNT(*)  FROM SYSVYK.SYSCOLUMNS  WHERE TBNAME = 'PEOPLE'  AND   TBCREATOR = '%S' ", "7"},
      {" SELECT COUNT(*)  FROM SYSVYK.SYSCOLUMNS  WHERE TBNAME = 'people'  AND   TBCREATOR = '%S' ", "0"},
      {R"(SELECT NAME,COLNO FROM SYSVYK.SYSCOLUMNS WHERE TBNAME = 'PEOPLE' AND TBCREATOR = '%S'
          ORDER BY COLNO FOR FETCH ONLY)",
       "ID|0\nNAME|1\nINCOME|2\nSINCE|3\nCALLID|4\nMODEL|5\nTASK|6"},
      {"SELECT TYPE, TBSPACE FROM SYSVYK.SYSTABLES WHERE NAME = 'PEOPLE' AND CREATOR = '%S' FOR FETCH ONLY  ",
       "T|TABLES"},
      {R"(SELECT T.TYPE, T.TBSPACE, S.NGNAME FROM SYSCAT.TABLES T, SYSCAT.TABLESPACES S
          WHERE T.TABNAME = 'PEOPLE' AND T.TABSCHEMA = '%S' AND T.TBSPACE = S.TBSPACE AND T.TYPE = 'T'
          UNION SELECT T.TYPE, '', '' FROM SYSCAT.TABLES T
          WHERE T.TABNAME = 'PEOPLE' AND T.TABSCHEMA = '%S' AND T.TYPE <> 'T' FOR FETCH ONLY)",
       "T|TABLES|NODES"},
      {R"(SELECT C.COLNAME, C.TYPENAME, C.LENGTH, C.SCALE, C.NULLS, 0, C.CODEPAGE, 'X', C.COLNO, C.TYPESCHEMA,
                 T.TYPENAME, T.METATYPE
          FROM SYSCAT.COLUMNS C, SYSCAT.DATATYPES T
          WHERE T.METATYPE = 'S' AND C.TYPESCHEMA = T.TYPESCHEMA AND C.TYPENAME = T.TYPENAME
            AND C.TABSCHEMA = '%S' AND C.TABNAME = 'PEOPLE'
          UNION
          SELECT C.COLNAME, C.TYPENAME, T.LENGTH, T.SCALE, C.NULLS, 0, C.CODEPAGE, 'X', C.COLNO, C.TYPESCHEMA,
                 T.SOURCENAME, T.METATYPE
          FROM SYSCAT.COLUMNS C, SYSCAT.DATATYPES T
          WHERE T.METATYPE = 'T' AND C.TYPESCHEMA = T.TYPESCHEMA AND C.TYPENAME = T.TYPENAME
            AND C.TABSCHEMA = '%S' AND C.TABNAME = 'PEOPLE'
          ORDER BY COLNO FOR FETCH ONLY)",
       "ID|INTEGER|4|0|N|0|0|X|0|SYSVYK|INTEGER|S\n"
       "NAME|CHARACTER|10|0|N|0|1208|X|1|SYSVYK|CHARACTER|S\n"
       "INCOME|DECIMAL|9|2|Y|0|0|X|2|SYSVYK|DECIMAL|S\n"
       "SINCE|TIMESTAMP|10|0|Y|0|0|X|3|SYSVYK|TIMESTAMP|S\n"
       "CALLID|CHARACTER|19|0|Y|0|0|X|4|SYSVYK|CHARACTER|S"},
      {R"(SELECT INDNAME, INDSCHEMA, COLCOUNT, UNIQUERULE, COLNAMES, UNIQUE_COLCOUNT, INDEXTYPE, PCTFREE,
                 MINPCTUSED, REVERSE_SCANS
          FROM SYSCAT.INDEXES WHERE TABSCHEMA = '%S' AND TABNAME = 'PEOPLE'FOR FETCH ONLY)",
       "BYINCOME|" + user + "|2|D|-INCOME+NAME|-1|REG|-1|0|Y\nSQL_PEOPLE_1|" + user +
           "|2|P|+NAME+ID|-1|REG|-1|0|Y"},
      {R"(SELECT NAME, CREATOR, COLCOUNT, UNIQUERULE, COLNAMES FROM SYSVYK.SYSINDEXES
          WHERE TBNAME = 'PEOPLE' AND TBCREATOR = '%S')",
       "BYINCOME|" + user + "|2|D|-INCOME+NAME\nSQL_PEOPLE_1|" + user + "|2|P|+NAME+ID"},
      {"SELECT INDNAME FROM SYSCAT.INDEXES WHERE TABSCHEMA = '%S' FOR FETCH ONLY", "BYINCOME\nSQL_PEOPLE_1"},
      {"SELECT 0  FROM SYSVYK.SYSTABLESPACES WHERE TBSPACE = 'TABLES'", "0"},
      {R"(SELECT (SELECT COUNT(*) FROM SYSCAT.TABLESPACES S, SYSCAT.NODEGROUPDEF N
                  WHERE S.TBSPACE = 'TABLES' AND S.NGNAME = N.NGNAME)
          FROM SYSCAT.TABLESPACES S2 WHERE S2.TBSPACE = 'TABLES')",
       "1"},
      {R"(SELECT COLNAME, PARTKEYSEQ FROM SYSCAT.COLUMNS
          WHERE TABNAME='PEOPLE' AND TABSCHEMA='%S' AND PARTKEYSEQ <> 0 AND PARTKEYSEQ IS NOT NULL
          ORDER BY PARTKEYSEQ FOR FETCH ONLY)",
       ""},
  };
  // Names are compared with their case, so 'people' finds no columns. In COLNAMES a minus marks a
  // descending column and a plus an ascending one. CALLID has code page 0 where NAME has 1208,
  // because it is declared FOR BIT DATA. MODEL and TASK have structured types and match neither
  // half of the long UNION, which leaves five of the seven columns.
  for (const auto &expected : cases)
    EXPECT_EQ(answer(expected.statement), expected.answer) << expected.statement;
}

// SQLite needs no index for such a key.
TEST_F(Catalog, ListsTheKeyThatIsTheNumberOfTheRow) {
  // ID is the row number here, so SQLite has an index for N only. The key is listed all the same,
  // with the number 0 that no index uses.
  run("CREATE TABLE T (N INTEGER UNIQUE, ID INTEGER PRIMARY KEY)");
  // Without a row number the key is a real index, and so it is listed with 1 and not with 0.
  run("CREATE TABLE U (ID INTEGER PRIMARY KEY) WITHOUT ROWID");
  run("CREATE TABLE V (ID INTEGER PRIMARY KEY, N INTEGER)");
  run("ALTER TABLE V ADD PRIMARY KEY (N)");  // takes the place of the other
  // V shows only PK_V: the key on ID is no longer listed once N has become the key.
  EXPECT_EQ(answer("SELECT TABNAME, INDNAME, UNIQUERULE, COLNAMES FROM SYSCAT.INDEXES "
                   "WHERE TABNAME IN ('T', 'U', 'V') ORDER BY 1, 2"),
            "T|SQL_T_0|P|+ID\nT|SQL_T_1|U|+N\nU|SQL_U_1|P|+ID\nV|PK_V|P|+N");
  // The key without an index must have its column listed here as well.
  EXPECT_EQ(answer("SELECT COLNAME, COLSEQ, ORDERING FROM SYSVYK.SYSKEYS WHERE IXNAME = 'SQL_T_0'"),
            "ID|1|A");
}

TEST_F(Catalog, DescribesOneColumn) {
  // The two halves exclude each other by COLTYPE, so a column gives one row at most. Both end in
  // AND, to which the condition for the column is added.
  const auto describe = [this](const std::string &name) {
    const std::string isTheColumn = "C.TBCREATOR = '%S' AND C.TBNAME = 'PEOPLE' AND C.NAME = '" + name + "'";
    const std::string ofPlainType = R"(
        SELECT COLTYPE, NULLS, LENGTH, SCALE, TYPENAME, TYPESCHEMA FROM SYSVYK.SYSCOLUMNS C
        WHERE COLTYPE <> 'DISTINCT' AND )";
    const std::string ofDistinctType = R"(
        SELECT T.SOURCETYPE, C.NULLS, T.LENGTH, T.SCALE, T.NAME, T.SCHEMA
        FROM SYSVYK.SYSCOLUMNS C, SYSVYK.SYSDATATYPES T
        WHERE T.NAME = C.TYPENAME AND T.SCHEMA = C.TYPESCHEMA AND C.COLTYPE = 'DISTINCT' AND )";
    return answer(ofPlainType + isTheColumn + " UNION " + ofDistinctType + isTheColumn + " FOR FETCH ONLY");
  };
  EXPECT_EQ(describe("INCOME"), "DECIMAL|Y|9|2|DECIMAL|SYSVYK");
  EXPECT_EQ(describe("SINCE"), "TIMESTMP|Y|10|0|TIMESTAMP|SYSVYK");
  // MODEL was declared with a schema and keeps it; TASK was declared without one and gets the
  // user's.
  EXPECT_EQ(describe("MODEL"), "STRUCT|Y|0|0|DM_RULEMODEL|MINING");
  EXPECT_EQ(describe("TASK"), "STRUCT|Y|0|0|DM_CLUSTASK|" + database.schema());
  EXPECT_EQ(describe("income"), "");
}

TEST_F(Catalog, TakesTheTypeOfAnExpressionFromItsValues) {
  // NAME keeps its declared type, while the other columns are expressions. 1200.5 / 7 is a
  // fraction and gives DOUBLE, the count gives INTEGER, and MAX(TASK) is null in the only row,
  // which leaves VARCHAR.
  run("CREATE VIEW V AS SELECT NAME, INCOME / 7 AS WEEKLY, COUNT(*) AS N, MAX(TASK) AS M FROM PEOPLE GROUP "
      "BY NAME");
  EXPECT_EQ(typesOf("V"), "NAME|CHAR\nWEEKLY|DOUBLE\nN|INTEGER\nM|VARCHAR");
  // The transaction stays open, so the second answer must take in rows that are not committed.
  run("BEGIN");
  run("CREATE TABLE RAW (A, B ANY)");
  EXPECT_EQ(typesOf("RAW"), "A|VARCHAR\nB|DOUBLE");
  // A gets its type from the 1, since the null tells nothing. B holds a whole number and a
  // fraction, and DOUBLE covers both.
  run("INSERT INTO RAW VALUES (1, 1), (NULL, 2.5)");
  EXPECT_EQ(typesOf("RAW"), "A|INTEGER\nB|DOUBLE");
}

TEST_F(Catalog, TakesTheTypeOfAForeignColumnFromItsValues) {
  // While the table is empty, the unknown type names give DOUBLE and the two truth types SMALLINT.
  // The view must answer like its table, before and after the insertion.
  run("CREATE TABLE SHOP (PRICE MONEY, AMOUNT NUMBER(9,2), ZIP STRING, TAGS JSON, PHOTO IMAGE, RATE "
      "REAL(4), IS_OPEN BOOLEAN, IS_OLD BOOL)");
  run("CREATE VIEW V AS SELECT * FROM SHOP");
  for (const std::string table : {"SHOP", "V"})
    EXPECT_EQ(typesOf(table),
              "PRICE|DOUBLE\nAMOUNT|DOUBLE\nZIP|DOUBLE\nTAGS|DOUBLE\nPHOTO|DOUBLE\nRATE|REAL\nIS_OPEN|"
              "SMALLINT\nIS_OLD|SMALLINT");
  // An empty text does not count against numbers, so PRICE and AMOUNT stay DOUBLE. One real text
  // is enough for VARCHAR, as with 1010 and 'A-1010' in ZIP. RATE has a type that is known and
  // stays REAL although it holds 'a'.
  run("INSERT INTO SHOP VALUES (1, '', 1010, NULL, NULL, 'a', 't', 1), ('', 2.5, 'A-1010', '{}', x'00', 1, "
      "'f', 0)");
  for (const std::string table : {"SHOP", "V"})
    EXPECT_EQ(typesOf(table),
              "PRICE|DOUBLE\nAMOUNT|DOUBLE\nZIP|VARCHAR\nTAGS|VARCHAR\nPHOTO|BLOB\nRATE|REAL\nIS_OPEN|"
              "VARCHAR\nIS_OLD|SMALLINT");
}

// Such is a column that was added later, perhaps with a trial value or two.
TEST_F(Catalog, TakesTheTypeOfALateColumnFromItsFirstValues) {
  // The column name with a blank and a quote must survive being put into the statements that look
  // for its values.
  run(R"(CREATE TABLE LATE (ID INTEGER, TAGS JSON, "a ""b" UUID, IS_OPEN BOOLEAN, CODE, TRIED JSON,
                            NONE JSON, BLANK JSON))");
  // The telling values come late: TAGS has its only one in row 1001, IS_OPEN in row 5000, and the
  // UUID column has nothing but blanks before row 4000. TRIED starts with the number 1 in row 7,
  // but its texts from row 1201 on decide. NONE and BLANK never get a telling value and stay
  // DOUBLE.
  run(R"(INSERT INTO LATE WITH N(I) AS (SELECT 1 UNION ALL SELECT I + 1 FROM N WHERE I < 5000)
         SELECT I, iif(I = 1001, '{}', NULL), iif(I < 4000, '  ', 'a' || I), iif(I = 5000, 'true', ''),
                iif(I > 3000, I, NULL), CASE WHEN I = 7 THEN 1 WHEN I > 1200 THEN '{}' END, NULL, ' '
         FROM N)");
  // HALF is null up to row 1500 and then holds fractions such as 750.5.
  run("CREATE VIEW V AS SELECT *, iif(ID > 1500, ID / 2.0, NULL) AS HALF FROM LATE");
  const std::string types =
      "ID|INTEGER\nTAGS|VARCHAR\na \"b|VARCHAR\nIS_OPEN|VARCHAR\nCODE|INTEGER\nTRIED|VARCHAR\n"
      "NONE|DOUBLE\nBLANK|DOUBLE";
  EXPECT_EQ(typesOf("LATE"), types);
  EXPECT_EQ(typesOf("V"), types + "\nHALF|DOUBLE");
  // The second half adds 5000 integers, yet the single text '{}' in the first half still makes the
  // column VARCHAR.
  run("CREATE VIEW BOTH AS SELECT TAGS FROM LATE UNION ALL SELECT ID FROM LATE");
  EXPECT_EQ(typesOf("BOTH"), "TAGS|VARCHAR");
}

// To read all of a view may take long, and a column with a declared type may be empty throughout.
TEST_F(Catalog, ReadsAViewNoFurtherThanItsOpenColumnsNeed) {
  int64_t rows = 0;
  // The function returns its argument unchanged and counts its calls, which shows how many rows of
  // the view were really computed.
  database.defineFunction("SALES_OF", 1, [&](std::span<const hrx::Value> arguments) {
    ++rows;
    return arguments[0];
  });
  run("CREATE TABLE CUSTOMER (ID INTEGER, FAX VARCHAR(20))");
  run("INSERT INTO CUSTOMER (ID) WITH N(I) AS (SELECT 1 UNION ALL SELECT I + 1 FROM N WHERE I < 5000) "
      "SELECT I FROM N");
  // SALES has no declared type and must be looked up in the rows; its null for customer 7 must not
  // disturb that. FAX is null everywhere, but its declared type answers for it.
  run("CREATE VIEW V AS SELECT SALES_OF(nullif(ID, 7)) AS SALES, FAX FROM CUSTOMER "
      "UNION ALL SELECT 1, FAX FROM CUSTOMER");
  EXPECT_EQ(typesOf("V"), "SALES|INTEGER\nFAX|VARCHAR");
  // Reading the whole view would call the function for all 5000 customers.
  EXPECT_LT(rows, 3000);
}

TEST_F(Catalog, ForgetsTheTypesOfChangesThatAreTakenBack) {
  run("CREATE TABLE RAW (A)");
  run("INSERT INTO RAW VALUES ('a')");
  run("BEGIN");
  run("SAVEPOINT S");
  // ROLLBACK TO keeps the transaction open, so the second pass still runs inside it and its
  // ROLLBACK ends it.
  for (const std::string undo : {"ROLLBACK TO S", "ROLLBACK"}) {
    run("UPDATE RAW SET A = 1");
    // This query also makes sure that a type of the changed value was worked out, which the
    // undoing must then make invalid.
    EXPECT_EQ(typesOf("RAW"), "A|INTEGER");
    run(undo);
    EXPECT_EQ(typesOf("RAW"), "A|VARCHAR") << undo;
  }
}

// To find the types of COLS its rows are read, and these come from the very catalog that is being
// listed. The answer must be complete and must not go round in circles.
TEST_F(Catalog, ListsAViewOverItself) {
  run("CREATE TABLE RAW (A)");
  run("INSERT INTO RAW VALUES (1)");
  run("CREATE TEMP VIEW COLS AS SELECT TBNAME || '.' || NAME AS COL, COLTYPE FROM SYSVYK.SYSCOLUMNS");
  run("CREATE TEMP VIEW LONGEST AS SELECT max(length(COL)) AS N FROM COLS");
  EXPECT_EQ(answer("SELECT * FROM COLS WHERE COL NOT LIKE 'PEOPLE%' ORDER BY COL"),
            "COLS.COL|VARCHAR\nCOLS.COLTYPE|VARCHAR\nLONGEST.N|INTEGER\nRAW.A|INTEGER");
}

TEST_F(Catalog, FollowsTheSchemaWithinATransaction) {
  run("ATTACH ':memory:' AS S");
  run("BEGIN");
  run("CREATE TABLE NEW (A REAL)");
  EXPECT_EQ(typesOf("NEW"), "A|REAL");
  // The second pass does the same with a view in the attached database. W is temporary because
  // SQLite lets only temporary views refer to objects of another database.
  for (const std::string view : {"V", "S.FAR"}) {
    run("CREATE VIEW " + view + " AS SELECT 1 AS X");
    run("CREATE TEMP VIEW W AS SELECT X FROM " + view);
    EXPECT_EQ(typesOf("W"), "X|INTEGER");
    run("DROP VIEW " + view);
    // W itself is not touched: its text is the same, but the view below it now gives a text where
    // it gave a number.
    run("CREATE VIEW " + view + " AS SELECT 'a' AS X");
    EXPECT_EQ(typesOf("W"), "X|VARCHAR") << view;
    run("DROP VIEW W");
  }
  run("ROLLBACK");
  // The table was created in the transaction and is gone with it, so no column is left.
  EXPECT_EQ(typesOf("NEW"), "");
}

// V still exists but can no longer be read. It is left out of the list, and the query must not
// fail because of it.
TEST_F(Catalog, ListsTheOtherTablesWhenAViewHasLostItsOwn) {
  run("CREATE TABLE GONE (A REAL)");
  run("CREATE VIEW V AS SELECT A FROM GONE");
  run("DROP TABLE GONE");
  EXPECT_EQ(answer("SELECT NAME FROM SYSVYK.SYSTABLES"), "PEOPLE");
}

// Results of the user's tables are kept until something changes.
TEST_F(Catalog, IsReadWithoutASignOfChange) {
  run("CREATE VIEW V AS SELECT 1 AS X");
  // The view gives the catalog a column whose type must be worked out. The effects are looked at
  // after the last row, when all the work is done.
  hrx::Prepared query(database, "SELECT * FROM SYSVYK.SYSCOLUMNS");
  while (query.step()) continue;
  EXPECT_FALSE(query.effects().changesAll);
  EXPECT_TRUE(query.effects().writes.empty());
}

// A second connection plays the other process. The schema stays the same and only the value in T
// changes, from 1 to 'a', so the reader cannot rely on a schema change to notice it.
TEST(CatalogOfAFile, FollowsTheValuesOfAnotherProcess) {
  const Folder folder;
  Database reader(folder / "test.db", true), writer(folder / "test.db");
  reader.run("CREATE TABLE T (A)");
  reader.run("INSERT INTO T VALUES (1)");
  reader.run("CREATE TEMP VIEW V AS SELECT A FROM T");
  const std::string typeOfV = "SELECT COLTYPE FROM SYSVYK.SYSCOLUMNS WHERE TBNAME = 'V'";
  EXPECT_EQ(answerOf(reader, typeOfV), "INTEGER");
  writer.run("UPDATE T SET A = 'a'");
  EXPECT_EQ(answerOf(reader, typeOfV), "VARCHAR");
}

TEST(CatalogLocks, LetAnotherProcessWrite) {
  const Folder folder;
  Database reader(folder / "test.db", true), writer(folder / "test.db");
  reader.run("CREATE TABLE T (A)");
  reader.run("SELECT * FROM SYSVYK.SYSCOLUMNS");
  // With no waiting time the writer fails at once if the reader's catalog query has left a lock on
  // the file, instead of hiding it by waiting.
  sqlite3_busy_timeout(writer.handle(), 0);
  writer.run("CREATE TABLE U (B REAL)");
  EXPECT_EQ(answerOf(reader, "SELECT COUNT(*) FROM SYSVYK.SYSTABLES"), "2");
}

}  // namespace
