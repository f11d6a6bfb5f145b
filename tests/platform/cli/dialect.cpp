/*
 * Sends SQL in the dialect of the callers to a Database and compares the outcome with what plain
 * SQLite would often not give. stateOf reduces a statement to its SQLSTATE; answerOf gives the
 * rows as text, with '|' between columns and a line break between rows. Tests with a table of
 * cases run them in order on one database, so a case may depend on what an earlier one created or
 * changed. One test writes a file and opens it again with plain SQLite, and the last one needs no
 * database, as it looks for the end of statements in scripts.
 */
#include "dialect.h"

#include <gtest/gtest.h>

#include "answers.h"
#include "folder.h"

namespace {

using hrx::Database;
using hrx::DatabaseError;

// Success is "00000". Other exceptions than DatabaseError pass through and fail the test.
std::string stateOf(Database &database, std::string_view statement) {
  try {
    database.run(statement);
  } catch (const DatabaseError &error) {
    return error.sqlState;
  }
  return "00000";
}

TEST(Dialect, RunsTheStatementsOfTheExtender) {
  Database database(":memory:", true);
  // The name of the schema is known only at run time, so the cases give the text before and after
  // it.
  const std::string schema = "\"" + database.schema() + "\".";
  for (const char *table : {
           "T (ID VARCHAR(20) NOT NULL PRIMARY KEY, AGE INTEGER, BIRTH DATE, T1 TIME, NAME CHAR(10), MODEL "
           "DM_CLUSTERINGMODEL, TASK DM_CLUSTASK)",
           "E (CALLID CHAR(19) FOR BIT DATA, RC CHAR(1), SQLSTATE CHAR(5), EXCID INTEGER, PROCNAME "
           "VARCHAR(100), COMPNAME VARCHAR(100), TIMESTMP TIMESTAMP, MESSAGE VARCHAR(1000))",
           "P (CALLID CHAR(19) FOR BIT DATA, KERNELPHASE VARCHAR(500), KERNELINFO CLOB(32768), CANCELREQUEST "
           "INTEGER)",
       }) {
    database.run("CREATE TABLE " + schema + table);
  }
  // Written without the schema, these rows must reach the same tables. 24:00:00 is a valid end of
  // the day, and MIDNIGHT_SECONDS makes 86400 of it.
  database.run("INSERT INTO T VALUES ('a', 30, '2000-01-01', '24:00:00', 'Ann', x'00', '<task/>')");
  database.run("INSERT INTO P VALUES (x'00ff', NULL, NULL, 1)");

  // The order counts: the UPDATE sets CANCELREQUEST to 0 before it is read, and T is dropped last.
  // A ? without a value is NULL in SQLite, so the DELETE with "ID" = ? finds no row. DAYS counts
  // 0001-01-01 as day 1, which makes 2000-01-01 day 730120. 'a  ' finds the row 'a', as trailing
  // blanks do not count.
  const struct {
    const char *before, *after, *answer;  // around the schema
  } cases[] = {
      {"SELECT \"AGE\", DAYS (\"BIRTH\"), MIDNIGHT_SECONDS (\"T1\"), \"NAME\" FROM ",
       "\"T\"  WHERE name = 'Ann ' ORDER BY \"AGE\" FOR FETCH ONLY", "30|730120|86400|Ann"},
      {"SELECT \"AGE\" FROM ", "\"T\"  FOR FETCH ONLY", "30"},
      {"SELECT COUNT(*) FROM ", "\"T\"  WHERE AGE > 40 ", "0"},
      {"SELECT \"ID\" FROM ", "\"T\" WHERE \"ID\" = ?", ""},
      {"SELECT \"TASK\"..XMLDATA() FROM ", "\"T\" WHERE \"ID\" = 'a  '", "<task/>"},
      {"DELETE  FROM ", "\"T\" WHERE \"ID\" = ?", ""},
      {"UPDATE ", "\"P\" SET CANCELREQUEST = 0 WHERE (CANCELREQUEST > 0 AND CALLID = x'00ff')", ""},
      {"SELECT COUNT(*) FROM ",
       "\"P\" WHERE KERNELINFO IS NULL AND CANCELREQUEST IS NULL AND KERNELPHASE IS NULL AND CALLID = "
       "x'00ff'",
       "0"},
      {"SELECT CANCELREQUEST FROM ", "P", "0"},
      {"DELETE FROM ", "\"P\"  WHERE CALLID IS NULL", ""},
      {"INSERT INTO ",
       "\"E\"  (CALLID, RC, SQLSTATE, EXCID, PROCNAME, COMPNAME, TIMESTMP, MESSAGE) VALUES (?, ?, ?, ?, ?, "
       "?, ?, ?)",
       ""},
      {"COMMENT ON TABLE ", "\"T\" IS 'It''s new'", ""},
      {"CREATE UNIQUE INDEX ", "\"I\" ON \"T\" (\"AGE\" ASC, \"NAME\" DESC)", ""},
      {"ALTER TABLE ", "\"E\" ADD PRIMARY KEY (\"EXCID\", \"PROCNAME\")", ""},
      {"ALTER TABLE ", "\"E\" ADD COLUMN PARG1 VARCHAR(100)", ""},
      {"DROP TABLE ", "\"T\"", ""},
  };
  for (const auto &[before, after, answer] : cases) {
    SCOPED_TRACE(std::string(before) + after);
    EXPECT_EQ(answerOf(database, std::string(before) + schema + after), answer);
  }
  // This statement names no table and so has no place for the schema; it is accepted with an empty
  // answer.
  EXPECT_EQ(answerOf(database, "SET CURRENT DEGREE = 'ANY'"), "");
}

TEST(Dialect, DropsTheClausesOfStorage) {
  Database database(":memory:", true);
  // "00000" means that SQLite accepts what is left without the clauses. An IN that belongs to a
  // condition has to stay, as in CHECK (A IN (1)) and WHERE B IN (1, 2), and so does WITHOUT
  // ROWID. The ')' inside a literal must not end the list in parentheses. Clauses that break off
  // are 42601, and a table to be altered must exist even if nothing is changed in it.
  const struct {
    const char *statement, *state;
  } cases[] = {
      {"CREATE TABLE T (A INTEGER, B INTEGER) IN \"S\" PARTITIONING KEY(\"A\" ) NOT LOGGED INITIALLY",
       "00000"},
      {"CREATE TABLE U (A INTEGER CHECK (A IN (1))) IN DATABASE D", "00000"},
      {"CREATE TABLE V (A INTEGER PRIMARY KEY) IN D.S WITHOUT ROWID", "00000"},
      {"CREATE UNIQUE INDEX I ON T (A) INCLUDE ( B ) CLUSTER  PCTFREE 20 MINPCTUSED 5 ALLOW REVERSE SCANS ",
       "00000"},
      {"CREATE INDEX J ON T (B) CLUSTER ( PART 1 VALUES (')') USING STOGROUP G) BUFFERPOOL B CLOSE NO",
       "00000"},
      {"CREATE INDEX K ON T (B) USING STOGROUP G PRIQTY 4 SECQTY 4 WHERE B IN (1, 2)", "00000"},
      {"ALTER TABLE T ACTIVATE NOT LOGGED INITIALLY", "00000"},
      {"CREATE TABLESPACE S IN D NUMPARTS 1 ( PART 1 USING STOGROUP G) CLOSE YES;", "00000"},
      {"DROP TABLESPACE D.S", "00000"},
      {"INSERT INTO T VALUES (1, 1), (1, 2)", "23505"},  // the included column is no part of the key
      {"ALTER TABLE NONE ACTIVATE NOT LOGGED INITIALLY", "42704"},
      {"CREATE TABLE W (A INTEGER) IN", "42601"},
      {"CREATE TABLE W (A INTEGER) PARTITIONING KEY (A", "42601"},
      {"CREATE INDEX L ON T (A) PCTFREE", "42601"},
      {"CREATE TABLESPACE S SOMEWHERE", "42601"},
  };
  for (const auto &[statement, state] : cases) EXPECT_EQ(stateOf(database, statement), state) << statement;
}

TEST(Dialect, ConvertsValuesAsAllEditionsAskForIt) {
  Database database(":memory:", true);
  const struct {
    // DIGITS gives ten digits without the sign, so -65 becomes 0000000065. CHAR ("N") gives the
    // text 65, while char(65) remains the function of SQLite and gives A. FLOAT returns a text
    // that it cannot read, and blank texts count as NULL. G'...' is a literal whose enclosing
    // control characters disappear, but in g 'alias' the g is the column, followed by its new
    // name.
    const char *expression, *answer;
  } cases[] = {
      {"DIGITS (-N), FLOAT (N) / 2, CHAR (\"N\") || char(65), NODENUMBER(N)", "0000000065|32.5|65A|0"},
      {"HOUR (T), MINUTE (T), SECOND (T)", "10|11|12"},
      {"DIGITS (NULL), FLOAT (NULL), FLOAT ('x'), BLOB('ab'), DBCLOB('ab')", "||x|2 bytes|ab"},
      {"DAYS('') IS NULL, DAYS('  ') IS NULL, MIDNIGHT_SECONDS('') IS NULL, FLOAT('') IS NULL", "1|1|1|1"},
      {"G'\016it''s\017', g 'alias', TIMESTAMP('2001-02-03 10:11:12')", "it's|1|2001-02-03 10:11:12"},
  };
  for (const auto &[expression, answer] : cases) {
    // The subquery supplies the operands: a number N, a time T written with dots, and a column G
    // that looks like the prefix of a literal.
    const std::string from = " FROM (SELECT 65 AS N, '10.11.12' AS T, 1 AS G) FOR FETCH ONLY";
    EXPECT_EQ(answerOf(database, "SELECT " + (expression + from)), answer) << expression;
  }
}

// The day and the second are those that the text shows, whatever its zone.
TEST(Dialect, ReadsDatesAndTimesWithATimeZone) {
  Database database(":memory:", true);
  for (const std::string zone : {"Z", "z", " Z  ", "+00:00", "-05:00", " +01:00", "+0530", "+02", " UTC"}) {
    for (const std::string time : {"23:30:00", "23.30.00", "23:30:00.123456"}) {
      const std::string text = time + zone;
      // 23:30 is 23 * 3600 + 30 * 60 = 84600 seconds, and 2024-05-01 is day 739007. In UTC, 23:30
      // at -05:00 would already be the next day; the fixed answer shows that nothing is shifted
      // and that fractions of a second are dropped.
      EXPECT_EQ(
          answerOf(database, "SELECT DAYS('2024-05-01T" + text + "'), MIDNIGHT_SECONDS('" + text + "')"),
          "739007|84600")
          << text;
    }
  }
  // A text that is no date with a valid zone comes back unchanged. The offset needs two digits for
  // the hours, and 15:00 is already too far; a month 13 is not saved by a correct zone.
  for (const std::string text :
       {"2024-05-01T10:00:00+2", "2024-05-01T10:00:00+02:", "2024-05-01T10:00:00+15:00",
        "2024-05-01T10:00:00 PM", "2024-05-01T10:00:00ZZ", "2024-05-01T10:00-17:00", "2024-13-01T10:00:00Z",
        "2024-05-01 +02:00", "Z"})
    EXPECT_EQ(answerOf(database, "SELECT DAYS('" + text + "')"), text);
  // A span of hours resembles a time followed by an offset, but must not be converted as one.
  for (const std::string hours : {"08:00-12:00", "08:00-17:00", "08.00 -12", "08:00-12:00-14:00"})
    EXPECT_EQ(answerOf(database, "SELECT MIDNIGHT_SECONDS('" + hours + "')"), hours);
}

TEST(Dialect, LeavesLiteralsNamesAndCommentsAlone) {
  Database database(":memory:", true);
  // The words and signs of the dialect count only outside literals, quoted names and comments, so
  // a closing clause is removed while the same words in quotes remain. It may follow a literal
  // without a blank, as in 'T'FOR, and a quote inside a comment opens nothing. Doubled quotes
  // belong to the name or text, and 1.5e+3 is one number, 1500.
  const struct {
    const char *statement, *answer;
  } cases[] = {
      {"SELECT 'x FOR FETCH ONLY', 'it''s \"..XMLDATA()', '--', '/*' FOR FETCH ONLY",
       "x FOR FETCH ONLY|it's \"..XMLDATA()|--|/*"},
      {"SELECT \"for fetch only\" FROM (SELECT 1 AS \"for fetch only\") -- 'FOR FETCH ONLY", "1"},
      {"SELECT 1 /* ; \" */ + 1 WHERE 'T' = 'T'FOR FETCH ONLY;  -- the end", "2"},
      {"SELECT 3 <= 2, 1.5e+3, .5, 'a'||'b', x'0A'", "0|1500|0.5|ab|1 bytes"},
      {"SELECT [it's;] || `a``\"` FROM (SELECT 'x' AS [it's;], 'y' AS `a``\"`)", "xy"},
      {"SELECT char(\"N\") FROM (SELECT 65 AS N)", "A"},
  };
  for (const auto &[statement, answer] : cases) EXPECT_EQ(answerOf(database, statement), answer) << statement;
}

TEST(Dialect, RefusesWhatIsNotOneStatement) {
  Database database(":memory:", true);
  database.run("CREATE TABLE T (A INTEGER)");
  // A literal that is not closed is 42603, other faults of syntax are 42601. SQLite itself would
  // take the unknown "B" for a text and answer the query.
  const struct {
    const char *statement, *state;
  } cases[] = {
      {"SELECT 1; DROP TABLE T", "42601"},       {"SELECT 'open", "42603"},
      {"SELECT \"B\" FROM T", "42703"},          {"COMMENT ON TABLE NONE IS 'x'", "42704"},
      {"COMMENT ON TABLE T IS", "42601"},        {"CREATE INDEX I (A)", "42601"},
      {"SET CURRENT SCHEMA = 'OTHER'", "42601"}, {"", "42601"},
  };
  for (const auto &[statement, state] : cases) EXPECT_EQ(stateOf(database, statement), state) << statement;
  // T still exists, so nothing behind the semicolon of the first case was run.
  EXPECT_EQ(answerOf(database, "SELECT COUNT(*) FROM T"), "0");
}

TEST(Dialect, ComparesTextsByTheCollationOfTheirColumn) {
  Database database(":memory:", true);
  database.run("CREATE TABLE T (A CHAR(5) PRIMARY KEY, N TEXT COLLATE NOCASE)");
  // A temporary table is in a schema of its own, and its columns have to follow the same rule.
  database.run("CREATE TEMP TABLE U (A CHAR(5))");
  database.run("INSERT INTO T VALUES ('a', 'Yes')");
  database.run("INSERT INTO U VALUES ('a')");
  // The key ignores trailing blanks as well, so 'a  ' is a duplicate of 'a'.
  EXPECT_EQ(stateOf(database, "INSERT INTO T VALUES ('a  ', '')"), "23505");
  // Another tool knows nothing of trailing blanks.
  ASSERT_EQ(
      sqlite3_exec(database.handle(), "CREATE TABLE F (K TEXT PRIMARY KEY); INSERT INTO F VALUES ('k  ')",
                   nullptr, nullptr, nullptr),
      SQLITE_OK);
  const struct {
    const char *query, *answer;
  } cases[] = {
      {"SELECT A = 'a ', 'a ' = A, A IN ('b', 'a '), A BETWEEN 'a ' AND 'a ', A <> 'a ' FROM T", "1|1|1|1|0"},
      {"SELECT A = 'a ' FROM U", "1"},
      {"SELECT N = 'yes', 'YES' <> N, N NOT IN ('yes'), CASE N WHEN 'yes' THEN 1 END FROM T", "1|0|0|1"},
      {"SELECT K = 'k', K = 'k  ' FROM F", "0|1"},
      {"SELECT COUNT(*) FROM SYSCAT.COLUMNS WHERE TABNAME = 'T ' AND COLNAME = 'A '", "1"},
      {"PRAGMA page_size = '4096'", ""},
  };
  for (const auto &[query, answer] : cases) EXPECT_EQ(answerOf(database, query), answer) << query;
  // SQLite can use an index only for comparisons with the collation of the index. SEARCH in the
  // plan shows that the comparison with K was left alone; a foreign collation would mean reading
  // the whole table.
  EXPECT_NE(answerOf(database, "EXPLAIN QUERY PLAN SELECT * FROM F WHERE K = 'k'").find("SEARCH"),
            std::string::npos);
}

TEST(Dialect, JoinsTextsThatDifferInTrailingBlanks) {
  Database database(":memory:", true);
  database.run("CREATE TABLE A (K CHAR(5))");
  database.run("CREATE TABLE B (K CHAR(5))");
  database.run("INSERT INTO A VALUES ('a    ')");
  database.run("INSERT INTO B VALUES ('a')");
  // No literal takes part here: the rule must also hold between two columns, one with blanks
  // stored and one without.
  EXPECT_EQ(answerOf(database, "SELECT COUNT(*) FROM A JOIN B ON A.K = B.K"), "1");
}

// Whoever reads a group after the other compares bytes.
TEST(Dialect, OrdersTheRowsOfACursorByTheirBytes) {
  Database database(":memory:", true);
  database.run("CREATE TABLE T (G TEXT COLLATE NOCASE, N INTEGER)");
  database.run("INSERT INTO T VALUES ('ann', 10), ('Ann', 9), ('ann ', 8), ('Ann', 7)");
  // By bytes 'Ann' comes before 'ann', and 'ann' before 'ann ', which gives 9 and 7, then 10, then
  // 8. The NOCASE of the column would mix the two spellings, and a reader that compares bytes
  // would see the group Ann more than once.
  EXPECT_EQ(answerOf(database, "SELECT N FROM T ORDER BY \"G\" FOR FETCH ONLY"), "9\n7\n10\n8");
  // Numbers keep their own order; compared as texts, 10 would come before 7.
  EXPECT_EQ(answerOf(database, "SELECT N FROM T ORDER BY \"N\" FOR FETCH ONLY;"), "7\n8\n9\n10");
}

// Whatever stands in the select list.
TEST(Dialect, OrdersTheRowsOfACursorByTheColumnWithTheName) {
  Database database(":memory:", true);
  database.run("CREATE TABLE T (N INTEGER)");
  database.run("INSERT INTO T VALUES (2), (1), (3)");
  // The ORDER BY is added in the loop. It must follow the column called N, whatever expressions
  // stand before it: -"N" in the first case does not reverse the rows, and the subquery and the *
  // do not shift the position. If the list itself gives the name N to something, that is what
  // counts: with -"N" AS "N" the row 3|-3 comes first.
  const struct {
    const char *query, *answer;
  } cases[] = {
      {"SELECT -\"N\", \"N\" FROM T", "-1|1\n-2|2\n-3|3"},
      {"SELECT max(\"N\", 2), \"N\", -\"N\" FROM T", "2|1|-1\n2|2|-2\n3|3|-3"},
      {"SELECT (SELECT 0 FROM T), \"N\" FROM T", "0|1\n0|2\n0|3"},
      {"SELECT *, \"N\" FROM (SELECT N, -N FROM T)", "1|-1|1\n2|-2|2\n3|-3|3"},
      {"SELECT \"N\" AS M, -\"N\" AS \"N\" FROM T", "3|-3\n2|-2\n1|-1"},
      {"SELECT 0 AS M, 0 AS N UNION SELECT -\"N\", \"N\" FROM T", "0|0\n-1|1\n-2|2\n-3|3"},
      {"WITH W AS (SELECT 0, \"N\" FROM T) SELECT \"N\", -\"N\" FROM W", "1|-1\n2|-2\n3|-3"},
  };
  for (const auto &[query, answer] : cases)
    EXPECT_EQ(answerOf(database, std::string(query) + " ORDER BY \"N\" FOR FETCH ONLY"), answer) << query;
}

TEST(Dialect, KeepsTheMeaningOfDefinitions) {
  Database database(":memory:", true);
  const struct {
    const char *definition, *query, *answer;
  } cases[] = {
      {"\uFEFFcreate table bom (a char(5))", "SELECT name FROM sqlite_schema", "BOM"},
      {"CREATE TABLE [t 1] ([id] INTEGER, `text` TEXT, 'x' DEFAULT yes)",
       "SELECT [id], \"text\", X FROM `t 1`", ""},
      {"INSERT INTO \"t 1\"(ID) VALUES (1)", "SELECT * FROM 't 1'", "1||yes"},
      {"ALTER TABLE 't 1' ADD [a b] DEFAULT 2", "SELECT \"a b\" FROM [t 1]", "2"},
      {"CREATE UNIQUE INDEX 'i' ON [t 1](`text`)", "SELECT name FROM pragma_index_list('t 1')", "i"},
      {"CREATE TABLE P (ID INTEGER PRIMARY KEY)", "PRAGMA foreign_keys = ON", ""},
      {"CREATE TABLE C (ID INTEGER DEFAULT 1 REFERENCES P ON DELETE SET DEFAULT)",
       "INSERT INTO P VALUES (1), (2)", ""},
      {"INSERT INTO C VALUES (2)", "DELETE FROM P WHERE ID = 2", ""},
      {"CREATE INDEX J ON C (ID)", "SELECT ID FROM C", "1"},
      {"CREATE TABLE T (A CHAR(19) FOR BIT DATA NOT NULL, B BLOB(1K), \"C\" \"FIN\".\"MONEY\", CHECK (B IN "
       "(0, 1)))",
       "SELECT group_concat(type, ' ') FROM pragma_table_info('T')",
       "CHAR FOR BIT DATA(19) BLOB(1024) FIN.MONEY"},
      {"create virtual table mail using fts4(subject, Body, tokenize=porter)",
       "SELECT group_concat(name) FROM pragma_table_info('MAIL')", "subject,Body"},
      {"CREATE TABLE U (A \"big-int\", B [check](9))",
       "SELECT group_concat(type, ' ') FROM pragma_table_info('U')", "big-int check(9)"},
  };
  for (const auto &[definition, query, answer] : cases) {
    EXPECT_EQ(stateOf(database, definition), "00000") << definition;
    EXPECT_EQ(answerOf(database, query), answer) << query;
  }
}

TEST(Dialect, TakesTheTablesOfADumpAsTheyAre) {
  Database database(":memory:", true);
  database.run(
      "CREATE TABLE T (A CHAR(5), B TEXT NOT NULL COLLATE NOCASE, C CHECK (C COLLATE NOCASE <> 'x'))");
  database.run("ALTER TABLE T ADD D CHAR(5) DEFAULT 'd' COLLATE BINARY");
  // The stored definition already contains what was added for the dialect. Running it again must
  // change nothing, or a dump would differ after each round.
  const std::string definition = answerOf(database, "SELECT sql FROM sqlite_schema");
  database.run("DROP TABLE T");
  database.run(definition);
  EXPECT_EQ(answerOf(database, "SELECT sql FROM sqlite_schema"), definition);
  database.run("INSERT INTO T (A, B, C) VALUES ('a', 'b', 'c')");
  // The COLLATE in the CHECK of C belongs to the condition and not to the column, so C still
  // ignores trailing blanks. B and D name a collation of their own and keep it: B ignores case,
  // and D compares bytes, so 'd' is not 'd '.
  EXPECT_EQ(answerOf(database, "SELECT A = 'a ', B = 'B', C = 'c ', D = 'd ' FROM T"), "1|1|1|0");
}

// SQLite refuses a whole file when one of its views names a database that is not there.
TEST(Dialect, KeepsViewsReadableUnderAnotherUsersName) {
  // The folder outlives the inner block, at whose end the Database closes, so that the file can be
  // opened again below.
  const Folder folder;
  const std::string path = folder / "test.db";
  {
    Database database(path, true);
    const std::string schema = database.schema();
    database.run("CREATE TABLE T (A INTEGER)");
    database.run("CREATE INDEX I ON T (A)");
    database.run("INSERT INTO T VALUES (1), (2)");
    // SCHEMA.A may be a column as well.
    for (const std::string query : {
             "SELECT $.T.A FROM \"$\".\"T\"",
             "SELECT $.A FROM (T U, $.T $) WHERE $.A = U.A",
             "SELECT (SELECT COUNT(*) FROM T WHERE T.A = $.A) FROM T U JOIN $.T AS $ ON $.A = U.A",
             "SELECT $.A FROM T AS $ WHERE $.A IN $.T AND $.A IN (0, $.A) ORDER BY 0 + $.A, $.A",
             "SELECT 0 IS NOT DISTINCT FROM $.A, $.A FROM T JOIN T $ ON $.A = T.A, $.T V WHERE V.A = $.A",
             "SELECT V.A FROM T INDEXED BY I JOIN T U ON U.A IS NOT DISTINCT FROM T.A, $.T V WHERE V.A = T.A",
         }) {
      // The length of the query makes the name of the view, so no two queries may be equally long.
      std::string view = "CREATE VIEW $.V" + std::to_string(query.size()) + " AS " + query;
      // The search starts from the beginning after each replacement, so the name of the schema
      // must not contain a $ itself.
      for (size_t at; (at = view.find('$')) != view.npos;) view.replace(at, 1, schema);
      database.run(view);
      // T holds the rows 1 and 2, and each query keeps both. A qualifier resolved to the wrong
      // table would change the count or fail.
      EXPECT_EQ(answerOf(database, "SELECT COUNT(*) FROM V" + std::to_string(query.size())), "2") << query;
    }
    // SQLite allows no qualified table names in the statements of a trigger, so the schema must be
    // removed from its body as well.
    database.run("CREATE TRIGGER R AFTER INSERT ON " + schema + ".T BEGIN DELETE FROM " + schema +
                 ".T; UPDATE OR IGNORE " + schema + ".T SET A = 1; END");
  }
  sqlite3 *other = nullptr;
  ASSERT_EQ(sqlite3_open(path.c_str(), &other), SQLITE_OK);
  // To rename a column, SQLite reads all views and triggers of the file again. One that still
  // named the schema would make this fail, as no database of that name is attached here.
  EXPECT_EQ(sqlite3_exec(other, "ALTER TABLE T RENAME A TO B", nullptr, nullptr, nullptr), SQLITE_OK)
      << sqlite3_errmsg(other);
  sqlite3_close(other);
}

TEST(Dialect, FindsTheEndOfAStatementInAScript) {
  // Both parts are joined, and the length of the first is what must be found. An empty first part
  // means that no statement is complete and the answer is 0, be it for a missing semicolon or an
  // open literal. Inside a trigger a semicolon ends nothing until the END of its body, and the END
  // of a CASE is not that one.
  const struct {
    std::string first, rest;
  } cases[] = {
      {"SELECT ';' /* ; */;", "SELECT 2;"},
      {"-- one;\nSELECT \";\" -- two;\n;", " 'open"},
      {"CREATE TRIGGER R AFTER INSERT ON T BEGIN DELETE FROM T; DELETE FROM U; END;", "SELECT 1"},
      {"EXPLAIN CREATE /*\n;\n*/ TEMP TRIGGER R AFTER INSERT ON T BEGIN\nSELECT CASE A WHEN 1 THEN 2 END;\n"
       "end -- ;\n;",
       "END;"},
      {"SELECT 0xFE--;\n- 1e-2;", "/*\n;"},
      {"", "SELECT 1"},
      {"", "SELECT 'open; SELECT 1;"},
      {"SELECT 'a;\n''b'';\n''''' AS [c;\n'd], \"e\n\"\"\" /* ;\n */;", "SELECT '"},
      {"", ""},
  };
  for (const auto &[first, rest] : cases) {
    EXPECT_EQ(hrx::statementLength(first + rest), first.size()) << first + rest;
    // The same line by line.
    hrx::StatementSearch search;
    // The search is kept from line to line and receives the whole script read so far, not just the
    // new line. Comments, literals and names may run over several lines, so it must still give 0
    // while one of them is open, and the same length as above once the statement ends, even in the
    // middle of a line.
    std::istringstream lines(first + rest);
    std::string script;
    size_t length = 0;
    // getline drops the line break, so it is put back to keep the count of bytes right. The loop
    // stops at the first length found, which leaves the lines after it unread.
    for (std::string line; length == 0 && std::getline(lines, line);)
      length = search.lengthIn(script += line + '\n');
    EXPECT_EQ(length, first.size()) << first + rest;
  }
}

}  // namespace
