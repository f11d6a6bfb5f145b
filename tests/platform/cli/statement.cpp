// What the extender sends to the server, statement by statement, with its own bindings.
#include <sys/wait.h>
#include <unistd.h>

#include "client.h"

namespace {

using Rows = std::vector<std::string>;

class StatementTest : public RoutineTest {
protected:
  StatementTest() {
    database.run(
        R"(CREATE TABLE DATA (NAME VARCHAR(10), AGE INTEGER, BIRTH DATE, START TIME, CODE CHAR(4)))");
    database.run(R"(INSERT INTO DATA VALUES ('Ann', 31, '2000-01-01', '10:00:01', 'A'),
                                            ('Bob', NULL, NULL, '24:00:00', 'B'))");
    database.run("CREATE TABLE MODELS (ID INTEGER NOT NULL, MODEL DM_CLUSTERINGMODEL)");
  }
  const std::string schema = database.schema();

  std::string named(std::string text) const {
    for (size_t at; (at = text.find("%s")) != std::string::npos;) text.replace(at, 2, schema);
    return text;
  }
};

TEST_F(StatementTest, AnswersTheCatalogQueriesOfTheExtender) {
  Client client;
  Statement statement(client);
  EXPECT_EQ(statement.rows(named(
                " SELECT COUNT(*)  FROM SYSVYK.SYSCOLUMNS  WHERE TBNAME = 'DATA'  AND   TBCREATOR = '%s' ")),
            Rows{"5"});
  EXPECT_EQ(statement.rows(named(R"(
      SELECT NAME,COLNO FROM SYSVYK.SYSCOLUMNS WHERE TBNAME = 'MODELS' AND TBCREATOR = '%s'
      ORDER BY COLNO FOR FETCH ONLY)")),
            (Rows{"ID|0", "MODEL|1"}));
  EXPECT_EQ(statement.rows(named(R"(
      SELECT COLTYPE, NULLS, LENGTH, SCALE, TYPENAME, TYPESCHEMA FROM SYSVYK.SYSCOLUMNS
      WHERE TBCREATOR = '%s' AND TBNAME = 'DATA' AND NAME = 'CODE' AND COLTYPE <> 'DISTINCT'
      UNION
      SELECT T.SOURCETYPE, C.NULLS, T.LENGTH, T.SCALE, T.NAME, T.SCHEMA
      FROM SYSVYK.SYSCOLUMNS C, SYSVYK.SYSDATATYPES T
      WHERE T.NAME = C.TYPENAME AND T.SCHEMA = C.TYPESCHEMA AND C.TBCREATOR = '%s' AND C.TBNAME = 'DATA'
        AND C.NAME = 'CODE' AND C.COLTYPE = 'DISTINCT' FOR FETCH ONLY )")),
            Rows{"CHAR|Y|4|0|CHARACTER|SYSVYK"});
}

TEST_F(StatementTest, ReadsTheMiningData) {
  Client client;
  Statement statement(client);
  EXPECT_EQ(statement.rows(
                named(R"(SELECT "AGE", DAYS ("BIRTH"), MIDNIGHT_SECONDS ("START"), "NAME" FROM "%s"."DATA")"
                      R"(  WHERE "CODE" < 'C' ORDER BY "NAME" FOR FETCH ONLY)")),
            (Rows{"31|730120|36001|Ann", "||86400|Bob"}));
  EXPECT_EQ(statement.rows(named(R"(SELECT COUNT(*) FROM "%s"."DATA"  WHERE "AGE" > 30 )")), Rows{"1"});
}

// Writes a model as the extender does: the row is there when its last piece has come.
void insertModel(Statement &statement, const std::string &id, const std::string &model) {
  constexpr size_t pieceSize = 8192;
  SQLINTEGER later = SQL_DATA_AT_EXEC;
  std::string idText = id, token = model;
  ASSERT_EQ(SQLPrepare(statement.handle, R"(INSERT INTO "MODELS" ( "ID","MODEL" ) VALUES ( ?, ? ))", SQL_NTS),
            SQL_SUCCESS);
  ASSERT_EQ(SQLBindParameter(statement.handle, 1, SQL_PARAM_INPUT, SQL_C_CHAR, SQL_INTEGER, 4, 0,
                             idText.data(), static_cast<SQLINTEGER>(idText.size()), nullptr),
            SQL_SUCCESS);
  ASSERT_EQ(SQLBindParameter(statement.handle, 2, SQL_PARAM_INPUT, SQL_C_BINARY, SQL_BLOB, pieceSize, 0,
                             token.data(), pieceSize, &later),
            SQL_SUCCESS);
  void *asked = nullptr;
  ASSERT_EQ(SQLExecute(statement.handle), SQL_NEED_DATA) << statement.error();
  ASSERT_EQ(SQLParamData(statement.handle, &asked), SQL_NEED_DATA);
  EXPECT_EQ(asked, token.data());
  for (size_t start = 0; start < model.size(); start += pieceSize) {
    const size_t length = std::min(pieceSize, model.size() - start);
    ASSERT_EQ(SQLPutData(statement.handle, model.data() + start, static_cast<SQLINTEGER>(length)),
              SQL_SUCCESS);
  }
  ASSERT_EQ(SQLParamData(statement.handle, &asked), SQL_SUCCESS) << statement.error();
}

// Reads it back piece by piece; the indicator tells what was left before each call.
std::string readModel(Statement &statement, std::string id) {
  EXPECT_EQ(SQLBindParameter(statement.handle, 1, SQL_PARAM_INPUT, SQL_C_CHAR, SQL_INTEGER, 4, 0, id.data(),
                             static_cast<SQLINTEGER>(id.size()), nullptr),
            SQL_SUCCESS);
  EXPECT_EQ(statement.run(R"(SELECT "MODEL"..XMLDATA() FROM "MODELS" WHERE "ID" = ?)"), SQL_SUCCESS)
      << statement.error();
  EXPECT_EQ(SQLFetch(statement.handle), SQL_SUCCESS);
  std::string model;
  char piece[8192];
  SQLINTEGER left = 0;
  for (;;) {
    const SQLRETURN code = SQLGetData(statement.handle, 1, SQL_C_BINARY, piece, sizeof piece, &left);
    if (code == SQL_NO_DATA) break;
    EXPECT_EQ(code, left > 8192 ? SQL_SUCCESS_WITH_INFO : SQL_SUCCESS);
    model.append(piece, static_cast<size_t>(std::min(left, 8192)));
  }
  EXPECT_EQ(SQLCloseCursor(statement.handle), SQL_SUCCESS);
  return model;
}

TEST_F(StatementTest, StoresAndReadsModelsOfAnySizeInPieces) {
  Client client;
  Statement insert(client), select(client), exists(client), remove(client);
  for (const size_t size : {0, 1, 8192, 8193, 16384, 100'000}) {
    std::string model(size, '\0');
    for (size_t i = 0; i < size; ++i) model[i] = static_cast<char>(i * 31);
    insertModel(insert, "7", model);
    EXPECT_EQ(readModel(select, "7"), model);

    char id[] = "7";
    for (const Statement *statement : {&exists, &remove}) {
      SQLBindParameter(statement->handle, 1, SQL_PARAM_INPUT, SQL_C_CHAR, SQL_INTEGER, 4, 0, id, 1, nullptr);
    }
    ASSERT_EQ(exists.run(named(R"(SELECT "ID" FROM "%s"."MODELS" WHERE "ID" = ?)")), SQL_SUCCESS);
    EXPECT_EQ(SQLFetch(exists.handle), SQL_SUCCESS);
    EXPECT_EQ(remove.run(named(R"(DELETE  FROM "%s"."MODELS" WHERE "ID" = ?)")), SQL_SUCCESS);
    EXPECT_EQ(remove.run(named(R"(DELETE  FROM "%s"."MODELS" WHERE "ID" = ?)")), SQL_NO_DATA);
  }
}

TEST_F(StatementTest, ForgetsAnInsertWhoseDataNeverCame) {
  Client client;
  {
    Statement insert(client);
    SQLINTEGER later = SQL_DATA_AT_EXEC;
    char value = 0;
    void *asked = nullptr;
    SQLBindParameter(insert.handle, 1, SQL_PARAM_INPUT, SQL_C_BINARY, SQL_BLOB, 8192, 0, &value, 8192,
                     &later);
    ASSERT_EQ(insert.run("INSERT INTO MODELS (ID, MODEL) VALUES (1, ?)"), SQL_NEED_DATA);
    ASSERT_EQ(SQLParamData(insert.handle, &asked), SQL_NEED_DATA);
    ASSERT_EQ(SQLPutData(insert.handle, &value, 1), SQL_SUCCESS);
  }
  EXPECT_EQ(Statement(client).rows("SELECT COUNT(*) FROM MODELS"), Rows{"0"});
}

TEST_F(StatementTest, RefusesToInsertForASessionThatHasEnded) {
  auto session = std::make_unique<hrx::Database>(folder / "other.db", true);
  auto lent = std::make_unique<hrx::Database::Loan>(*session);
  session->run("CREATE TABLE T (A BLOB)");
  Client client;
  ASSERT_EQ(SQLSetConnectOption(client.dbc, SQL_AUTOCOMMIT, SQL_AUTOCOMMIT_ON), SQL_SUCCESS);
  Statement insert(client);
  SQLINTEGER later = SQL_DATA_AT_EXEC;
  char value = 0;
  void *asked = nullptr;
  SQLBindParameter(insert.handle, 1, SQL_PARAM_INPUT, SQL_C_BINARY, SQL_BLOB, 1, 0, &value, 1, &later);
  ASSERT_EQ(insert.run("INSERT INTO T VALUES (?)"), SQL_NEED_DATA);
  ASSERT_EQ(SQLParamData(insert.handle, &asked), SQL_NEED_DATA);
  lent.reset();
  session.reset();
  EXPECT_EQ(SQLParamData(insert.handle, &asked), SQL_ERROR);
  EXPECT_EQ(insert.error(), "08003 There is no connection.");
}

TEST_F(StatementTest, KeepsWhatFollowsASavepointInTheUnitOfWork) {
  Client client;
  Statement statement(client);
  for (const char *text : {"SAVEPOINT S", "DELETE FROM DATA", "RELEASE SAVEPOINT S"})
    EXPECT_EQ(statement.run(text), SQL_SUCCESS) << text;
  EXPECT_EQ(client.rollback(), SQL_SUCCESS);
  EXPECT_EQ(statement.rows("SELECT COUNT(*) FROM DATA"), Rows{"2"});
}

TEST_F(StatementTest, CarriesModelsBetweenFilesAndColumns) {
  Client client;
  const std::string source = folder / "source", target = folder / "target";
  const std::string model = std::string("a\0b", 3) + std::string(20'000, 'x');
  std::ofstream(source) << model;
  Statement insert(client), select(client);
  SQLSMALLINT length = static_cast<SQLSMALLINT>(source.size());
  SQLUINTEGER option = SQL_FILE_READ;
  SQLINTEGER indicator = 0;
  ASSERT_EQ(
      SQLBindFileToParam(insert.handle, 1, SQL_BLOB, source.c_str(), &length, &option, length, &indicator),
      SQL_SUCCESS);
  ASSERT_EQ(insert.run("INSERT INTO MODELS VALUES (1, ?)"), SQL_SUCCESS) << insert.error();

  option = SQL_FILE_OVERWRITE;
  ASSERT_EQ(select.run("SELECT MODEL FROM MODELS"), SQL_SUCCESS);
  ASSERT_EQ(SQLBindFileToCol(select.handle, 1, target.c_str(), &length, &option, length, nullptr, &indicator),
            SQL_SUCCESS);
  ASSERT_EQ(SQLFetch(select.handle), SQL_SUCCESS);
  EXPECT_EQ(contentOf(target), model);

  std::filesystem::remove(source);
  EXPECT_EQ(insert.run("INSERT INTO MODELS VALUES (2, ?)"), SQL_ERROR);
}

// The progress table, as the messaging layer writes it and as a cancel request changes it.
class ProgressTest : public StatementTest {
protected:
  ProgressTest() {
    database.run(
        R"(CREATE TABLE P (CALLID CHAR(19) FOR BIT DATA, PROCNAME VARCHAR(128), KERNELINFO CLOB(32768),
                    PROGRESS REAL, TIMESTMP TIMESTAMP, CANCELREQUEST INTEGER))");
  }

  static void insertProgress(Statement &insert, double progress) {
    SQLINTEGER ignored = 0, callIdLength = 19, noValue = SQL_NULL_DATA, textEnds = SQL_NTS, cancel = 0;
    unsigned char callId[19] = {0x30, 0, 0xff};
    char name[] = "DM_buildClusModel";
    TIMESTAMP_STRUCT now = {2026, 2, 3, 4, 5, 6, 789'000'000};
    const auto bind = [&](SQLUSMALLINT number, SQLSMALLINT cType, SQLSMALLINT sqlType, void *value,
                          SQLINTEGER length, SQLINTEGER *indicator) {
      ASSERT_EQ(SQLBindParameter(insert.handle, number, SQL_PARAM_INPUT, cType, sqlType, 0, 0, value, length,
                                 indicator),
                SQL_SUCCESS);
    };
    bind(1, SQL_C_BINARY, SQL_BINARY, callId, 19, &callIdLength);
    bind(2, SQL_C_CHAR, SQL_VARCHAR, name, sizeof name, &textEnds);
    bind(3, SQL_C_CHAR, SQL_CLOB, name, 32769, &noValue);
    bind(4, SQL_C_DOUBLE, SQL_REAL, &progress, 0, &ignored);
    bind(5, SQL_C_TIMESTAMP, SQL_TIMESTAMP, &now, 10, &ignored);
    bind(6, SQL_C_LONG, SQL_INTEGER, &cancel, 0, &ignored);
    ASSERT_EQ(insert.run("INSERT INTO P  (CALLID, PROCNAME, KERNELINFO, PROGRESS, TIMESTMP, CANCELREQUEST)"
                         " VALUES (?, ?, ?, ?, ?, ?)"),
              SQL_SUCCESS)
        << insert.error();
  }

  const std::string callId = "x'3000ff00000000000000000000000000000000'";
};

TEST_F(ProgressTest, KeepsEveryKindOfParameter) {
  Client client;
  Statement insert(client), select(client);
  insertProgress(insert, 0.25);
  EXPECT_EQ(
      select.rows("SELECT PROCNAME, KERNELINFO, PROGRESS, TIMESTMP, CANCELREQUEST FROM P WHERE CALLID = " +
                  callId),
      Rows{"DM_buildClusModel||0.25|2026-02-03 04:05:06.789000|0"});
}

TEST_F(ProgressTest, FindsAndRemovesTheRowsOfACall) {
  Client client;
  Statement insert(client), select(client), remove(client);
  insertProgress(insert, 0.25);
  EXPECT_EQ(
      select.rows(named(R"(SELECT COUNT(*) FROM "%s"."P" WHERE KERNELINFO IS NULL AND CANCELREQUEST = 0)"
                        " AND CALLID = " +
                        callId)),
      Rows{"1"});
  unsigned char id[19] = {0x30, 0, 0xff};
  SQLINTEGER length = sizeof id;
  ASSERT_EQ(
      SQLBindParameter(remove.handle, 1, SQL_PARAM_INPUT, SQL_C_BINARY, SQL_BINARY, 19, 0, id, 19, &length),
      SQL_SUCCESS);
  EXPECT_EQ(remove.run(named(R"(DELETE FROM "%s"."P"  WHERE CALLID IS NULL)")), SQL_NO_DATA);
  EXPECT_EQ(remove.run(named(R"(DELETE FROM "%s"."P"  WHERE CALLID = ?)")), SQL_SUCCESS);
}

// The data cursor of a task, its progress rows and the cancel request of another process.
TEST_F(ProgressTest, ReadsOnWhileItCommitsAndAnotherProcessWrites) {
  Client client;
  Statement data(client), insert(client), update(client);
  SQLINTEGER age = 0, length = 0;
  ASSERT_EQ(data.run("SELECT AGE FROM DATA ORDER BY AGE"), SQL_SUCCESS);
  ASSERT_EQ(SQLBindCol(data.handle, 1, SQL_C_LONG, &age, 0, &length), SQL_SUCCESS);
  ASSERT_EQ(SQLFetch(data.handle), SQL_SUCCESS);
  EXPECT_EQ(length, SQL_NULL_DATA);

  insertProgress(insert, 0.5);
  ASSERT_EQ(client.commit(), SQL_SUCCESS) << client.error();

  const pid_t other = fork();
  if (other == 0) {  // it has no use for what it inherits, and must not end it either
    try {
      hrx::Database(folder / "test.db").run("UPDATE P SET CANCELREQUEST = 1");
      _exit(0);
    } catch (const hrx::DatabaseError &error) {
      std::cerr << error.what() << '\n';
      _exit(1);
    }
  }
  int status = -1;
  ASSERT_EQ(waitpid(other, &status, 0), other);
  ASSERT_EQ(status, 0);

  const std::string reset =
      "UPDATE \"P\" SET CANCELREQUEST = 0 WHERE (CANCELREQUEST > 0 AND CALLID = " + callId + ")";
  SQLINTEGER rows = 0;
  ASSERT_EQ(update.run(reset), SQL_SUCCESS) << update.error();
  ASSERT_EQ(SQLRowCount(update.handle, &rows), SQL_SUCCESS);
  EXPECT_EQ(rows, 1);
  ASSERT_EQ(client.commit(), SQL_SUCCESS);
  EXPECT_EQ(update.run(reset), SQL_NO_DATA);

  ASSERT_EQ(SQLFetch(data.handle), SQL_SUCCESS);
  EXPECT_EQ(age, 31);
  EXPECT_EQ(SQLFetch(data.handle), SQL_NO_DATA);
}

}  // namespace
