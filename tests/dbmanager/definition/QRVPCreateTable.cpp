/*
 * Checks how the manager creates, replaces and drops output tables under different dialects, and
 * above all that a replacement happens wholly or not at all. The fixture reads the columns of
 * MINE.SALES, and most tests build MINE.OUT1 from them over a table with three rows or a view set
 * up by prepareOutput. After a failed attempt the old rows must still be there, even once a commit
 * has followed. Errors of the server, of memory and of the arguments are provoked in turn. The
 * manager writes into the table description it is given, so tests set it anew before another
 * attempt.
 */
#include "QRVHRXColumnDescr.h"
#include "QRVPStatement.h"
#include "dbmanager/manager.h"
#include "failingCall.h"
#include "scarceMemory.h"

namespace {

class PCreateTableTest : public ManagerTest {
protected:
  // Reads the definitions back from the catalog, so the tests start from columns in the form that
  // the manager itself produces.
  PCreateTableTest() {
    run({"CREATE TABLE MINE.SALES (ID INTEGER NOT NULL, NAME VARCHAR(30))"});
    manager->getColumnDefs(columns, "SALES", "MINE", false);
  }

  short createLikeSales(QRV_OutputOption option, const char *remark = "") {
    return manager->createTable(table, columns, "MINE", "SALES", option, QRV_PARTITION_BY_KEY, remark, true);
  }
  // Makes OUT1 a table with three rows, a view, or nothing.
  void prepareOutput(char type) {
    if (manager->queryTable(rc, table, "OUT1", "MINE", false)) manager->dropTableView(table, true);
    if (type == 'T')
      run({"CREATE TABLE MINE.OUT1 (OLD INTEGER)", "INSERT INTO MINE.OUT1 VALUES (1), (2), (3)"});
    if (type == 'V') run({"CREATE VIEW MINE.OUT1 AS SELECT 1 AS OLD"});
    table = tableNamed("OUT1");
    trace();
  }

  QRVPDbManager::Columns columns;
  QRVPTableInfo table = tableNamed("OUT1");
  const std::string create = R"(CREATE TABLE "MINE"."OUT1" ("ID" INTEGER NOT NULL, "NAME" VARCHAR(30)))";
};

TEST_F(PCreateTableTest, EveryDialectCreatesReplacesAndDropsATableWithAnyName) {
  // In a quoted name the double quote is doubled and the apostrophe stays single. In the remark,
  // which is a string constant, it is the apostrophe that is doubled.
  const std::string name = R"("MINE"."O'N""L")";
  const std::string head = "CREATE TABLE " + name + R"( ("ID" INTEGER NOT NULL, "NAME" VARCHAR(30)))";
  for (const QRVPDbDialect *dialect : allDialects) {
    SCOPED_TRACE(dialect->className);
    use(*dialect);
    const std::string logging = dialect->supportsNLI ? " NOT LOGGED INITIALLY" : "";
    table = tableNamed("O'N\"L");
    EXPECT_EQ(createLikeSales(QRV_CREATE_NEW_TABLE, "It's new "), 0);
    EXPECT_THAT(statements(),
                ElementsAre(head + logging, "COMMENT ON TABLE " + name + " IS 'It''s new'", "COMMIT"));
    // The caller named no table space; createTable reports the one that the server chose.
    EXPECT_EQ(table.tablespace, dialect->supportsTablespaces ? "TABLES" : "");

    run({"INSERT INTO " + name + " VALUES (1, 'old')"});
    table = tableNamed("O'N\"L");
    EXPECT_EQ(createLikeSales(QRV_REPLACE_TABLE), 0);
    // The new table goes where the dropped one was, although the fresh description names no table
    // space. No remark is given this time, so there is no COMMENT statement.
    Texts expected = {"DROP TABLE " + name,
                      head + (dialect->supportsTablespaces ? R"( IN "TABLES")" : "") + logging, "COMMIT"};
    // Here the DROP is committed by itself before the CREATE, and the table space is qualified
    // with its database.
    if (dialect == &mainframe)
      expected = {expected[0], "COMMIT", head + R"( IN "HRXDB04"."TABLES")", "COMMIT"};
    EXPECT_EQ(statements(), expected);
    EXPECT_THAT(select("SELECT * FROM " + name), IsEmpty());
    QRVPDbManager::Columns readBack;
    EXPECT_EQ(manager->getColumnDefs(readBack, table.name, "MINE", false), 0);
    EXPECT_EQ(definitionsOf(readBack), definitionsOf(columns));

    EXPECT_EQ(manager->activateNotLoggedInitially(table), dialect->supportsActivateNLI ? 0 : -2);
    EXPECT_EQ(message().substr(0, 6), dialect->supportsActivateNLI ? "" : "E 4799");
    EXPECT_EQ(manager->dropTableView(table, true), 0);
    // Just the source table is left, so the next dialect starts without an object in its way.
    EXPECT_THAT(select("SELECT NAME FROM SYSVYK.SYSTABLES"), ElementsAre("SALES"));
  }
}

TEST_F(PCreateTableTest, TheOutputOptionDecidesWhatBecomesOfAnExistingObject) {
  use(serial1);
  const std::string dropView = R"(DROP VIEW "MINE"."OUT1")", dropTable = R"(DROP TABLE "MINE"."OUT1")";
  // The existing type 0 means that there is no such object. A view gives way to a table when
  // replacing and also when appending, whereas appending to a table sends no statement at all.
  // Refusals are decided before anything is sent, hence their empty lists.
  const struct {
    QRV_OutputOption option;
    char existing, wanted;
    Texts statements;
    std::string message;
  } cases[] = {
      {QRV_CREATE_NEW_TABLE, 0, 'T', {create, "COMMIT"}, ""},
      {QRV_CREATE_NEW_TABLE, 'V', 'T', {}, "E 4771"},
      {QRV_CREATE_NEW_TABLE, 'T', 'T', {}, "E 4771"},
      {QRV_REPLACE_TABLE, 0, 'T', {create, "COMMIT"}, ""},
      {QRV_REPLACE_TABLE, 'V', 'T', {dropView, create, "COMMIT"}, ""},
      {QRV_REPLACE_TABLE, 'T', 'T', {dropTable, create, "COMMIT"}, ""},
      {QRV_REPLACE_TABLE, 'T', 'V', {}, "E 4708"},
      {QRV_APPEND_TO_TABLE, 0, 'T', {create, "COMMIT"}, ""},
      {QRV_APPEND_TO_TABLE, 'V', 'T', {dropView, create, "COMMIT"}, ""},
      {QRV_APPEND_TO_TABLE, 'T', 'T', {}, ""},
      {QRV_APPEND_TO_TABLE, 0, 'V', {}, "E 4788"},
  };
  for (const auto &expected : cases) {
    // The distance from the start of the array is the number of the case.
    SCOPED_TRACE(&expected - cases);
    prepareOutput(expected.existing);
    table.type = expected.wanted;
    EXPECT_EQ(createLikeSales(expected.option), expected.message.empty() ? 0 : -2);
    EXPECT_EQ(statements(), expected.statements);
    EXPECT_EQ(message().substr(0, 6), expected.message);
  }
}

TEST_F(PCreateTableTest, ATableMayReplaceOneOfTheSameNameInAnotherSchema) {
  for (const QRVPDbDialect *dialect : allDialects) {
    use(*dialect);
    run({"CREATE TABLE SALES (OLD INTEGER)"});
    // No schema is given, so the name alone equals that of the source table MINE.SALES, which must
    // not count as replacing a table by itself. createTable then fills in the schema, and without
    // it the drop below could not tell which SALES is meant.
    table = {.name = "SALES", .type = 'T'};
    EXPECT_EQ(createLikeSales(QRV_REPLACE_TABLE), 0) << message();
    EXPECT_EQ(table.schema, database.schema()) << dialect->className;
    EXPECT_EQ(manager->dropTableView(table, true), 0);
  }
}

TEST_F(PCreateTableTest, ATableThatCannotBeReplacedKeepsItsRows) {
  reportIntoErrorTable();
  const auto from = [&](std::vector<QRVHRXColumnDescr> descriptions) {
    return manager->createTable(table, descriptions, QRV_REPLACE_TABLE, QRV_PARTITION_NONE, "", true);
  };
  const QRVHRXColumnDescr id = {{"ID", "INTEGER", 4, 0, false, "", ""}, QRV_NUMERIC, SQL_INTEGER};
  const auto like = [&](const char *basedOn) {
    return manager->createTable(table, columns, "MINE", basedOn, QRV_REPLACE_TABLE, QRV_PARTITION_NONE, "",
                                true);
  };
  // The DROP and CREATE succeed here and it is the final commit that fails, so the manager must
  // still undo both.
  const auto uncommitted = [&] {
    refuseCommit();
    return from({id});
  };
  // The empty description has the SQL type 0, which no type matches.
  const std::vector<QRVHRXColumnDescr> twice = {id, id}, withUnknownType = {id, {}};
  const std::pair<const char *, std::function<short()>> failures[] = {
      {"E 2303", [&] { return from(twice); }},
      {"E 4799", [&] { return from(withUnknownType); }},
      {"E 4770", [&] { return from({}); }},
      {"E 4792", [&] { return like("NONE"); }},
      {"E 4771", [&] { return like("OUT1"); }},
      {"E 4792", [&] { return like("out1"); }},  // the same table to the small server, but not to its catalog
      {"E 2303", uncommitted},
  };
  for (const auto &[number, attempt] : failures) {
    SCOPED_TRACE(number);
    prepareOutput('T');
    EXPECT_EQ(attempt(), -2);
    EXPECT_THAT(message(), StartsWith(number));
    // Commits on purpose instead of rolling back: had the manager left its DROP pending, this
    // would make it permanent and the rows would be gone.
    EXPECT_EQ(manager->doCommit(), 0);
    EXPECT_THAT(select("SELECT OLD FROM MINE.OUT1"), ElementsAre("1", "2", "3"));
  }
  // Each failure has left one row in the error table, and undoing the table's replacement did not
  // take that row along.
  EXPECT_EQ(rows("SELECT * FROM ERRORS").size(), std::size(failures));
  // The same call works once nothing is in its way, so the failures have left no lasting trouble
  // behind.
  EXPECT_EQ(from({id}), 0);
  EXPECT_THAT(select("SELECT ID FROM MINE.OUT1"), IsEmpty());
}

TEST_F(PCreateTableTest, ColumnsThatTheServerCannotTakeAreRefusedBeforeTheDrop) {
  use(mainframe);  // which commits a DROP at once
  prepareOutput('T');
  const QRVPDbManager::Columns good = columns;
  // The trailing blank is dropped from a name, so both spellings collide with the ID that is
  // already there.
  for (const char *name : {"ID", "ID "}) {
    columns.push_back(manager->processSQLColumnInfoFromCLI({name, SQL_INTEGER, 4, 0, SQL_NULLABLE, "", ""}));
    EXPECT_EQ(createLikeSales(QRV_REPLACE_TABLE), -2);
    EXPECT_THAT(message(), EndsWith("Two columns have the same name."));
    // A DROP in this list would mean that the old table is lost, since a rollback cannot bring it
    // back on this server.
    EXPECT_THAT(statements(), ElementsAre("ROLLBACK"));
    columns = good;
  }

  // The missing type has to be noticed whether or not NOT NULL follows the gap in the definition.
  // The third column has a type that is known by its code but that this server lacks.
  const QRVPColumnInfo withoutType[] = {
      manager->processSQLColumnInfo({"C", "DATALINK", 1, 0, true}),
      manager->processSQLColumnInfo({"C", "DATALINK", 1, 0, false}),
      manager->processSQLColumnInfoFromCLI({"C", SQL_BLOB, 1024, 0, SQL_NULLABLE, "BLOB", ""}),
  };
  for (const QRVPColumnInfo &column : withoutType) {
    SCOPED_TRACE(column.definition);
    columns.back() = column;
    EXPECT_EQ(createLikeSales(QRV_REPLACE_TABLE), -2);
    EXPECT_THAT(message(), EndsWith("The column's data type cannot be determined."));
    EXPECT_THAT(statements(), ElementsAre("ROLLBACK"));
  }
}

TEST_F(PCreateTableTest, ATableIsReplacedWhollyOrNotAtAllWhenMemoryRunsOut) {
  long allocations = 0;
  // Tries the replacement while allocations fail and tells whether it went through. An exception
  // and a negative result both count as failure. The shortage ends with the lambda, so the checks
  // afterwards have memory again, and the table description is built before it starts.
  const auto replaces = [&](long failing, ScarceMemory::Way way) {
    table = tableNamed("OUT1");
    const ScarceMemory memory(failing, way);
    try {
      if (createLikeSales(QRV_REPLACE_TABLE, "A remark") < 0) return false;
    } catch (const std::bad_alloc &) {
      return false;
    }
    if (failing < 0) allocations = memory.allocations;
    return true;
  };
  prepareOutput('T');
  // A negative number lets all allocations succeed, and this run merely counts them. It replaces
  // the table, so the rows have to be set up again.
  ASSERT_TRUE(replaces(-1, ScarceMemory::FAILS_ONCE));
  prepareOutput('T');

  // Spreads at most 40 attempts over the run: 1000 allocations give a step of 26 and thus 39
  // attempts. Adding 1 keeps the step above zero when there are fewer than 40.
  const long step = allocations / 40 + 1;
  for (const ScarceMemory::Way way : {ScarceMemory::FAILS_ONCE, ScarceMemory::STAYS_AWAY}) {
    for (long failing = 0; failing < allocations; failing += step) {
      // Either outcome is allowed, as a single failed allocation may be overcome. What counts is
      // that the result agrees with the table: empty if replaced, three rows if not.
      const bool isReplaced = replaces(failing, way);
      ASSERT_EQ(manager->doCommit(), 0);  // as the report of the failure would
      const Texts expected = isReplaced ? Texts() : Texts{"1", "2", "3"};
      ASSERT_EQ(select("SELECT * FROM MINE.OUT1"), expected)
          << way << ": " << failing << " of " << allocations;
      if (isReplaced) prepareOutput('T');
    }
  }
}

TEST_F(PCreateTableTest, ATableIsReplacedWhollyOrNotAtAllWhenACallOfTheServerFails) {
  use(version6);
  prepareOutput('T');
  for (const char *call : {"SQLAllocStmt", "SQLExecDirect", "SQLFetch", "SQLTransact"}) {
    // Each round lets one more call through before the failure, so the fault moves along all steps
    // until a round ends without meeting it. The remark adds a statement after the CREATE, which
    // must be able to undo everything as well.
    for (int passing = 0;; ++passing) {
      SCOPED_TRACE(call + std::to_string(passing));
      table = tableNamed("OUT1");
      // This is still in force during the commit and the query below, which must succeed, so it
      // may make just one call fail.
      const FailingCall failing(call, passing);
      rc = createLikeSales(QRV_REPLACE_TABLE, "A remark");
      ASSERT_EQ(rc, failing.hasFailed() ? -2 : 0);
      if (rc == 0) break;
      ASSERT_EQ(manager->doCommit(), 0);  // as the report of the failure would
      ASSERT_THAT(select("SELECT * FROM MINE.OUT1"), ElementsAre("1", "2", "3"));
    }
    EXPECT_THAT(select("SELECT ID FROM MINE.OUT1"), IsEmpty());
    // The round that succeeded has emptied the table, and the next kind of call needs the old
    // rows.
    prepareOutput('T');
  }
}

TEST_F(PCreateTableTest, TakesAStatementOfAnyLength) {
  // The number keeps the names distinct, as equal ones would be refused. Together the definitions
  // make a statement of more than 41,000 characters, which reading the columns back shows to have
  // arrived whole.
  for (int number = 0; number < 800; ++number)
    columns.push_back(manager->processSQLColumnInfo(
        {QRVString(std::string(40, 'C')) + QRVString::fromInt(number), "DATE"}));
  ASSERT_EQ(createLikeSales(QRV_CREATE_NEW_TABLE), 0);
  QRVPDbManager::Columns readBack;
  EXPECT_EQ(manager->getColumnDefs(readBack, "OUT1", "MINE", false), 0);
  EXPECT_EQ(definitionsOf(readBack), definitionsOf(columns));
}

TEST_F(PCreateTableTest, WithoutACommitTheCallerDecides) {
  prepareOutput('T');
  // Without the commit both the DROP and the CREATE stay pending, so the rollback must bring back
  // the old rows.
  EXPECT_EQ(manager->createTable(table, columns, QRVPIndexInfo(), {}, QRV_REPLACE_TABLE, QRV_PARTITION_NONE,
                                 "", false),
            0);
  EXPECT_EQ(manager->doRollback(), 0);
  EXPECT_EQ(select("SELECT OLD FROM MINE.OUT1").size(), 3u);
}

TEST_F(PCreateTableTest, EachFormTracesWhatItIsAskedAndWhatItHasMade) {
  // Reads the trace once and looks for the texts in any order. The line end after each text makes
  // sure that a value is complete: 0 does not match a line that goes on after it.
  const auto expectRecords = [&](std::initializer_list<std::string> texts) {
    const std::string records = trace();
    for (const std::string &text : texts) EXPECT_THAT(records, HasSubstr(text + "\n"));
  };
  prepareOutput('V');
  createLikeSales(QRV_APPEND_TO_TABLE, "New");
  expectRecords({":   aNewTable.type         = T", ":   aBasedOnTableName      = SALES",
                 ":   New table's remark     = New", "we will drop the existing view and create a table.",
                 ":   aNewTable.tablespace         = TABLES", ":   aNewTable.numberOfPartitions = 0",
                 "createTable using based on table: Return code = 0"});

  QRVPIndexInfo key;
  key.columns = {{"ID"}, {"NAME"}};
  manager->createTable(table, columns, key, {}, QRV_REPLACE_TABLE, QRV_PARTITION_NONE, "", false);
  expectRecords({":   aPartitioningKey            = < ID NAME >", ":   Output option               = 1",
                 "createTable using 'based on' table space: Return code = 0"});

  // Without columns the creation fails, but the trace must still show the arguments and the return
  // code.
  manager->createTable(table, {}, QRV_CREATE_NEW_TABLE, QRV_PARTITION_NONE, "", true);
  expectRecords({":   aNewTableColList count = 0", ":   Commit                 = 1",
                 "createTable with NO based on information: Return code = -2"});
}

TEST_F(PCreateTableTest, OnlyAServerThatKnowsAllItsTableSpacesRefusesAnUnknownOne) {
  for (const QRVPDbDialect *dialect : {&serial2, &version5, &version52, &version6}) {
    use(*dialect);
    // The old description would carry over what the last dialect filled in, so the unknown table
    // space is named afresh.
    table = tableNamed("OUT1", "NOPE");
    const bool isRefused = dialect == &version5 || dialect == &version52;
    EXPECT_EQ(createLikeSales(QRV_REPLACE_TABLE), isRefused ? -2 : 0);
    EXPECT_EQ(message(), isRefused ? "E 4803: The table space was not found: \"NOPE\"" : "");
    // The refusal comes before any statement is sent, so not even a rollback is expected.
    EXPECT_EQ(statements().empty(), isRefused);
  }
}

TEST_F(PCreateTableTest, AnIndexThatCannotBeCopiedFailsTheWholeCreation) {
  // The copy of IX would be called IX_1, a name that this table occupies. Copying indexes through
  // alterTable gives just a warning in such a case, but here the new table must go too and the
  // dropped view must come back.
  run({"CREATE INDEX MINE.IX ON SALES (ID)", "CREATE TABLE MINE.IX_1 (IN_THE_WAY INTEGER)"});
  reportIntoErrorTable();
  prepareOutput('V');
  EXPECT_EQ(createLikeSales(QRV_APPEND_TO_TABLE), -2);
  EXPECT_THAT(message(), StartsWith("E 2303"));
  EXPECT_THAT(select("SELECT OLD FROM MINE.OUT1"), ElementsAre("1"));

  run({"DROP TABLE MINE.IX_1"});
  EXPECT_EQ(createLikeSales(QRV_APPEND_TO_TABLE), 0);
  EXPECT_THAT(select("SELECT NAME FROM SYSVYK.SYSINDEXES WHERE TBNAME = 'OUT1'"), ElementsAre("IX_1"));
}

TEST_F(PCreateTableTest, DropsAndAltersOnlyWhatItKnows) {
  use(version6);
  EXPECT_EQ(manager->activateNotLoggedInitially(tableNamed("SALES")), 0);
  EXPECT_THAT(statements(), ElementsAre(R"(ALTER TABLE "MINE"."SALES" ACTIVATE NOT LOGGED INITIALLY)"));
  // Neither a table nor a view, so there is no statement to choose and the call ends before the
  // server is asked.
  table.type = 'A';
  EXPECT_EQ(manager->dropTableView(table, true), -2);
  EXPECT_THAT(message(), testing::AllOf(StartsWith("E 4810"), EndsWith(R"("MINE"."OUT1", type A)")));
  EXPECT_EQ(manager->activateNotLoggedInitially(table), -2);
  EXPECT_THAT(message(), StartsWith("E 4708"));
  // A blank schema counts as none, so the name is sent unqualified. The object does not exist, and
  // the failed DROP is followed by a rollback.
  EXPECT_EQ(manager->dropTableView({.name = "NONE", .schema = "  ", .type = 'V'}, true), -2);
  EXPECT_THAT(statements(), ElementsAre("DROP VIEW \"NONE\"", "ROLLBACK"));
}

}  // namespace
