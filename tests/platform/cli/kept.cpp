// A repeated SELECT is answered from memory, and never with old data.
#include "kept.h"

#include "answers.h"
#include "client.h"

namespace {

class KeptResultsTest : public RoutineTest {
protected:
  KeptResultsTest() {
    hrx::Database(folder / "other.db", true).run("CREATE TABLE FAR (A INTEGER)");
    database.run("ATTACH '" + folder / "other.db" + "' AS S");
    for (const char *statement : {
             "CREATE TABLE T (A INTEGER, PARENT INTEGER REFERENCES P (ID) ON DELETE CASCADE)",
             "CREATE TABLE P (ID INTEGER PRIMARY KEY)",
             "CREATE TABLE LOG (A INTEGER)",
             "CREATE TRIGGER ONLOG AFTER INSERT ON LOG BEGIN UPDATE T SET A = 0; END",
             "CREATE TABLE J (A INTEGER)",
             "CREATE VIEW V AS SELECT A FROM T",
             "CREATE VIEW JOINED AS SELECT PARENT FROM T NATURAL JOIN J",
             "PRAGMA foreign_keys = ON",
             "INSERT INTO P VALUES (1)",
             "INSERT INTO T VALUES (1, 1), (2, NULL)",
             "INSERT INTO J VALUES (1)",
             "INSERT INTO S.FAR VALUES (1)",
         }) {
      database.run(statement);
    }
  }

  bool isKept(const std::string &select) { return database.keptResults().find(select) != nullptr; }

  Client client;
};

TEST_F(KeptResultsTest, ServesARepeatedSelectWhileOnlyOtherTablesChange) {
  Statement select(client);
  const std::string text = "SELECT A, DAYS('2000-01-01') FROM T WHERE abs(A) > 0 ORDER BY A";
  select.rows(text);
  database.run("CREATE TABLE PROGRESS (A INTEGER)");
  const auto rows = select.rows(text);
  ASSERT_EQ(Statement(client).run("INSERT INTO PROGRESS VALUES (1)"), SQL_SUCCESS);
  ASSERT_EQ(client.commit(), SQL_SUCCESS);
  EXPECT_TRUE(isKept(text));
  EXPECT_EQ(select.rows(text), rows);
}

TEST_F(KeptResultsTest, KeepsNothingWhoseChangesItMightMiss) {
  Statement select(client);
  select.rows("SELECT abs(A) FROM T");
  database.defineFunction("abs", 1, [](std::span<const hrx::Value>) { return hrx::Value{}; });
  for (const std::string text :
       {"SELECT random() FROM T", "SELECT date('now') FROM T", "SELECT CURRENT_TIMESTAMP FROM T",
        "SELECT abs(A) FROM T", "SELECT NAME FROM SYSVYK.SYSCOLUMNS", "SELECT name FROM sqlite_schema",
        "SELECT changes()", "EXPLAIN SELECT A FROM T"}) {
    select.rows(text);
    EXPECT_FALSE(isKept(text)) << text;
  }
}

TEST_F(KeptResultsTest, ReadsAgainWhatAnyStatementHasChanged) {
  struct Case {
    std::string select;
    std::vector<std::string> changes;
  };
  const Case cases[] = {
      {"SELECT A FROM T", {"UPDATE T SET A = A + 1"}},
      {"SELECT A FROM V", {"INSERT INTO T VALUES (9, NULL)"}},
      {"SELECT A FROM T", {"INSERT INTO LOG VALUES (1)"}},
      {"SELECT A FROM T", {"DELETE FROM P"}},
      {"SELECT COUNT(*) FROM t", {"INSERT INTO T VALUES (9, NULL)"}},
      {"SELECT PARENT FROM T JOIN J USING (A)", {"INSERT INTO J VALUES (1)"}},
      {"SELECT PARENT FROM JOINED", {"DELETE FROM J"}},
      {"SELECT A FROM S.FAR", {"INSERT INTO S.FAR VALUES (9)"}},
      {"SELECT A FROM T", {"DELETE FROM T"}},
      {"SELECT A FROM T",
       {"DROP VIEW V", "DROP TABLE T", "CREATE TABLE T (A INTEGER)", "INSERT INTO T VALUES (5)"}},
      {"SELECT * FROM T", {"ALTER TABLE T ADD COLUMN B INTEGER DEFAULT 7"}},
      {"SELECT A FROM S.FAR", {"DETACH S", "ATTACH ':memory:' AS S", "CREATE TABLE S.FAR (A INTEGER)"}},
  };
  Statement select(client);
  for (const Case &test : cases) {
    select.rows(test.select);
    EXPECT_TRUE(isKept(test.select)) << test.select;
    for (const std::string &change : test.changes) database.run(change);
    std::string answer;
    for (const std::string &row : select.rows(test.select)) answer += (answer.empty() ? "" : "\n") + row;
    EXPECT_EQ(answer, answerOf(database, test.select)) << test.changes.front();
  }
}

TEST_F(KeptResultsTest, ReadsAgainWhatWasRolledBack) {
  Statement select(client), change(client);
  const std::string text = "SELECT A FROM T";
  const auto rows = select.rows(text);
  for (const std::string undo : {"ROLLBACK TO MODEL", "ROLLBACK"}) {
    database.run("SAVEPOINT MODEL");
    ASSERT_EQ(change.run("UPDATE T SET A = 5"), SQL_SUCCESS);
    EXPECT_NE(select.rows(text), rows);
    database.run(undo);
    EXPECT_EQ(select.rows(text), rows) << undo;
  }
}

// Another session has changed it since the statement was prepared. Other statements may have read it since.
TEST_F(KeptResultsTest, ReadsATableWithTheColumnsThatItHasNow) {
  hrx::Database other(folder / "test.db");
  Statement statement(client);
  const std::string text = "SELECT * FROM V";
  const std::pair<std::string, int> cases[] = {{"A, A + 1, 'x' FROM T", 0},
                                               {"A FROM J", 0},
                                               {"PARENT, A FROM T", 0},
                                               {"A FROM T", 2},
                                               {"PARENT, A FROM T", 2}};
  for (const auto &[columns, readings] : cases) {
    SCOPED_TRACE(columns);
    ASSERT_EQ(SQLPrepare(statement.handle, text.c_str(), SQL_NTS), SQL_SUCCESS) << statement.error();
    other.run("DROP VIEW V");
    other.run("CREATE VIEW V AS SELECT " + columns + " LIMIT 1");
    for (int i = 0; i < readings; ++i) Statement(client).rows(text);
    EXPECT_EQ(isKept(text), readings > 0);
    for (const char *change : {"UPDATE J SET A = A + 1", "UPDATE T SET A = A + 1"}) {
      ASSERT_EQ(SQLExecute(statement.handle), SQL_SUCCESS) << statement.error();
      EXPECT_EQ(statement.rest(), std::vector{answerOf(other, text)});
      database.run(change);
    }
  }
}

TEST_F(KeptResultsTest, ReadsAgainWhatOthersHaveCommitted) {
  Statement select(client);
  for (const auto &[file, table] : {std::pair("test.db", "T"), std::pair("other.db", "FAR")}) {
    const std::string text = std::string("SELECT A FROM ") + (table[0] == 'F' ? "S." : "") + table;
    select.rows(text);
    ASSERT_TRUE(isKept(text));
    hrx::Database(folder / file).run(std::string("UPDATE ") + table + " SET A = 77");
    EXPECT_EQ(select.rows(text).front(), "77");
  }
}

}  // namespace
