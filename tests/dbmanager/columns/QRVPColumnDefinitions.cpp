/*
 * Checks how the manager turns columns, values and queries into SQL that a given server accepts.
 * Most tests walk a table of cases: each case first switches the dialect with use(), since the
 * same input gives other text on another server, and then compares what the manager returns.
 * Constants and column expressions are also run in a SELECT, so the expected text is shown to work
 * and not just to match. Failures come back as -2, with the reason in message() or trace().
 */
#include "QRVHRXColumnDescr.h"
#include "QRVPStatement.h"
#include "dbmanager/manager.h"

namespace {

using PColumnsTest = ManagerTest;

// The definition, then type, length, scale and whether it is numeric.
std::string summaryOf(const QRVPColumnInfo &column) {
  // The type appears as its number and isNumeric as 0 or 1, so a wrong type shows up even where
  // the definition reads the same.
  std::ostringstream text;
  text << column.definition << "; " << column.dataType << ' ' << column.length << ' ' << column.scale << ' '
       << column.isNumeric;
  return text.str();
}

// Describes a nullable column of length 8 and scale 2. The type's name stays empty, which leaves
// the manager just the SQL type code to go by.
QRVHRXColumnDescr described(const char *name, SQLSMALLINT sqlType,
                            QRV_FieldType fieldType = QRV_CATEGORICAL) {
  return {{name, "", 8, 2, true, "", ""}, fieldType, sqlType};
}

TEST_F(PColumnsTest, DefinesAColumnOfTheCatalog) {
  // Outer blanks of a name go and a quote inside it is doubled. A byte length becomes a number of
  // digits for integers: INTEGER with 4 gives 10, SMALLINT with 2 gives 5. DATALINK finds no type
  // here, so its number is 0 and the definition has a gap before NOT NULL; createTable refuses
  // such a column.
  const struct {
    const QRVPDbDialect &dialect;
    QRVPDeclaredColumn declared;
    const char *summary;
  } cases[] = {
      {serial2, {" my\"col ", "INTEGER", 4, 0, false}, R"("my""col" INTEGER NOT NULL; 11 10 -1 1)"},
      {serial2, {"C", "SMALLINT", 2, 0, true}, R"("C" SMALLINT; 16 5 -1 1)"},
      {serial2, {"C", "CLOB", 1024, 0, true, true}, R"("C" CLOB(1024); 3 1024 -1 0)"},
      {serial2, {"C", "DOUBLE", 8, 0, true}, R"("C" DOUBLE; 8 15 -1 1)"},
      {serial2, {"C", "FLOAT", 4, 0, true}, R"("C" FLOAT; 15 7 -1 1)"},  // it has no name for REAL
      {version6, {"C", "REAL", 4, 0, true}, R"("C" REAL; 15 -1 -1 0)"},
      {version6, {"C", "BIGINT", 8, 0, true}, R"("C" BIGINT; 17 19 -1 1)"},
      {version6, {"C", "VARCHAR", 8, 0, true, true, "ID"}, R"("C" "ID"; 20 8 -1 0)"},
      {mainframe, {"C", "FLOAT", 4, 0, true}, R"("C" REAL; 15 7 -1 1)"},
      {mainframe, {"C", "LONGVAR ", 900, 0, true, true}, R"("C" LONG VARCHAR FOR BIT DATA; 12 900 -1 0)"},
      {mainframe, {"C", "DATALINK", 1, 0, false}, R"("C"  NOT NULL; 0 -1 -1 0)"},
  };
  for (const auto &[dialect, declared, summary] : cases) {
    use(dialect);
    EXPECT_EQ(summaryOf(manager->processSQLColumnInfo(declared)), summary);
  }
}

TEST_F(PColumnsTest, DefinesAColumnThatIsMinedUnlessTheServerLacksItsType) {
  QRVPColumnInfo column;
  EXPECT_EQ(manager->asColumnInfo(column, described("C", SQL_NUMERIC)), 0);
  EXPECT_EQ(summaryOf(column), R"("C" DECIMAL(8, 2); 6 8 2 1)");
  EXPECT_EQ(manager->asColumnInfo(column, described("C", SQL_VARBINARY)), 0);
  EXPECT_EQ(column.definition, R"("C" VARCHAR(8) FOR BIT DATA)");
  for (const SQLSMALLINT sqlType : std::initializer_list<SQLSMALLINT>{0, SQL_BIGINT}) {
    EXPECT_EQ(manager->asColumnInfo(column, described("X", sqlType)), -2);
    EXPECT_THAT(message(),
                EndsWith("QRVPDbManager::asColumnInfo.  The column's data type cannot be determined."));
    // A failing call leaves its output alone, so the column still has the name from the last
    // success and not "X".
    EXPECT_EQ(column.name, "C");
  }
}

TEST_F(PColumnsTest, DefinesTheColumnsOfAQueryWithoutRunningIt) {
  run({"CREATE TABLE T (A DECIMAL(9,2) NOT NULL, B CHAR(16) FOR BIT DATA, C DATE, D FIN.MONEY, E INTEGER)"});
  QRVPDbManager::Columns columns;
  EXPECT_EQ(manager->getResultColumnDefs(columns, "SELECT * FROM T", false), 0);
  ASSERT_THAT(definitionsOf(columns),
              ElementsAre("\"A\" DECIMAL(9, 2) NOT NULL", "\"B\" CHARACTER(16) FOR BIT DATA", "\"C\" DATE",
                          "\"D\" \"FIN\".\"MONEY\"", "\"E\" INTEGER"));
  // INTEGER has length 4 when it is read from a query, but 10 when it comes through
  // processSQLColumnInfo.
  EXPECT_EQ(summaryOf(columns[4]), R"("E" INTEGER; 11 4 -1 1)");
  EXPECT_EQ(manager->getResultColumnDefs(columns, "SELECT COUNT(*) AS N FROM T", false), 0);
  EXPECT_THAT(definitionsOf(columns), ElementsAre("\"N\" INTEGER NOT NULL"));
  // A statement without a result is no error. It gives 0 and must empty the list, which still
  // holds N from the query before.
  EXPECT_EQ(manager->getResultColumnDefs(columns, "DROP TABLE T", false), 0);
  EXPECT_THAT(columns, IsEmpty());
  // T is still there, so the DROP was prepared but not executed.
  EXPECT_TRUE(manager->queryTable(rc, "T", "", false));
  EXPECT_EQ(manager->getResultColumnDefs(columns, "SELECT NOTHING FROM T", false), -2);
  EXPECT_THAT(trace(), HasSubstr("Call to SQLPrepare failed."));

  // A code that is unknown is looked up by the type's name.
  EXPECT_EQ(
      summaryOf(manager->processSQLColumnInfoFromCLI({"C", 91, 10, 0, SQL_NULLABLE_UNKNOWN, "date", ""})),
      R"("C" DATE NOT NULL; 4 -1 -1 0)");
}

TEST_F(PColumnsTest, WritesValuesAsTheServerTakesThem) {
  // A constant loses trailing white space, keeps leading blanks and has its quotes doubled.
  // Without a type, asCompatibleValue hands the value back as it is, blanks included. The octal
  // escapes end after three digits; a hexadecimal escape would take the letters AB as further
  // digits.
  const struct {
    const QRVPDbDialect &dialect;
    const char *value;
    QRVP_SQL_DATA_TYPE type;
    const char *constant, *compatible;
  } cases[] = {
      {serial1, " O'NEIL \t\n", QRVP_NONE, "' O''NEIL'", " O'NEIL \t\n"},
      {serial1, "A'", QRVP_VARCHAR, "'A'''", "'A'''"},
      {serial1, "12.5 ", QRVP_DECIMAL, "12.5", "12.5 "},
      {serial1, "AB", QRVP_VARGRAPH, "G'AB'", "G'AB'"},
      {serial1, "2001-02-03", QRVP_DATE, "'2001-02-03'", "DATE('2001-02-03')"},
      {serial1, "1", QRVP_TIMESTMP, "'1'", "1"},
      {serial1, "1", QRVP_BLOB, "'1'", "1"},
      {serial2, "A'", QRVP_BLOB, "'A'''", "BLOB('A''')"},
      {version6, "x ", QRVP_CLOB, "'x'", "'x'"},
      {version6, "", QRVP_DBCLOB, "''", "DBCLOB('')"},
      {mainframe, "AB ", QRVP_VARGRAPH, "G'\016AB\017'", "G'\016AB\017'"},
      {mainframe, "1", QRVP_TYPE_COUNT, "'1'", "1"},
  };
  for (const auto &[dialect, value, type, constant, compatible] : cases) {
    use(dialect);
    EXPECT_EQ(manager->asSQLConstant(value, type), constant);
    EXPECT_EQ(manager->asCompatibleValue(value, type), compatible);
    EXPECT_THAT(select(std::string("SELECT ") + manager->asSQLConstant(value, type).c_str()),
                testing::SizeIs(1));
    // An argument is passed beside the statement and not inside its text, so neither quotes nor
    // blanks may change.
    EXPECT_EQ(manager->asCLIArgument(value), value);
  }
}

TEST_F(PColumnsTest, LetsTheServerConvertAColumnForItsField) {
  // The question mark stays inside the quoted name, where it is no parameter marker. Days count
  // from 1 at 0001-01-01, so 0001-01-02 reads 2, and 01:01:01 gives 3600 + 60 + 1 = 3661. DIGITS
  // pads the 7 to ten places.
  const struct {
    const QRVPDbDialect &dialect;
    SQLSMALLINT sqlType;
    QRV_FieldType fieldType;
    const char *expression, *stored, *read;
  } cases[] = {
      {serial2, SQL_DATE, QRV_CONTINUOUS, R"(DAYS ("C?"))", "'0001-01-02'", "2"},
      {serial2, SQL_TIME, QRV_NUMERIC, R"(MIDNIGHT_SECONDS ("C?"))", "'00:01:01'", "61"},
      {serial2, SQL_TIME, QRV_BINARY, R"("C?")", "'00:01:01'", "00:01:01"},
      {mainframe, SQL_INTEGER, QRV_BINARY, R"(DIGITS ("C?"))", "7", "0000000007"},
      {mainframe, SQL_NUMERIC, QRV_CATEGORICAL, R"(CHAR ("C?"))", "65.5", "65.5"},
      {mainframe, SQL_TIMESTAMP, QRV_NUMERIC, R"(FLOAT(DAYS ("C?")))", "'0001-01-02 10:00:00'", "2"},
      {mainframe, SQL_TIME, QRV_CONTINUOUS,
       R"(FLOAT ( HOUR ("C?") * 3600 + MINUTE ("C?") * 60 + SECOND ("C?")))", "'01:01:01'", "3661"},
      {mainframe, SQL_INTEGER, QRV_FROM_COLUMN, R"("C?")", "7", "7"},
      {mainframe, SQL_REAL, QRV_CONTINUOUS, R"("C?")", "1.5", "1.5"},
  };
  for (const auto &[dialect, sqlType, fieldType, expression, stored, read] : cases) {
    use(dialect);
    EXPECT_EQ(manager->asColumnExpression(described("C? ", sqlType, fieldType)), expression);
    // The inner SELECT names its value C?, so that the expression has a column to work on.
    // Comparing just the start lets a floating result such as 2.0 pass for 2.
    EXPECT_THAT(select(std::string("SELECT ") + expression + " FROM (SELECT " + stored +
                       " AS \"C?\") FOR FETCH ONLY"),
                ElementsAre(StartsWith(read)));
  }
}

}  // namespace
