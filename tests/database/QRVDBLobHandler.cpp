#include "QRVDBLobHandler.h"

#include "messaging/failures.h"
#include "messaging/reportTables.h"

namespace {

using Rows = std::vector<std::string>;

class QRVDBLobHandlerTest : public MessagingTest {
protected:
  QRVDBLobHandlerTest() {
    database.run(
        "CREATE TABLE MODELS (ID DECIMAL(5, 2), MODEL DM_CLUSTERINGMODEL, PLAIN BLOB, TASK CLOB,"
        " CHECK (MODEL <> x'BAD0'))");
    database.run("CREATE TABLE PAIRS (ID DECIMAL(5, 2), MODEL DM_CLUSTERINGMODEL)");
    database.run(createErrorTable);
    EXPECT_TRUE(caller.DbConnect());
  }
  ~QRVDBLobHandlerTest() override { caller.DbTerminate(); }

  short write(std::string_view bytes, const char *table = "MODELS") {
    return handler.writeLOBFromBuffer({table, "MODEL", "ID", "1.50"}, bytes, QRV_DEMOGRAPHIC_CLUSTERING);
  }

  QRVHRXDatabaseDescrCS caller{QRVHRXDatabaseDescrCS::ofCaller};
  QRVDBLobHandler handler{caller};
  const QRVLobLocator locator{"MODELS", "MODEL", "ID", "1.50"};
};

TEST_F(QRVDBLobHandlerTest, ReadsWhatItHasWritten) {
  for (const size_t size : {0, 1, 8191, 8192, 8193, 20'000'000}) {
    std::string bytes(size, '\0');
    for (size_t i = 0; i < size; ++i) bytes[i] = static_cast<char>(i * 31 + i / 8192);
    EXPECT_EQ(write(bytes), 0);
    EXPECT_TRUE(handler.readLOBIntoBuffer(locator) == bytes) << size;
    EXPECT_EQ(sizesOfBoundObject(), std::pair(8192u, 8192));
  }
  const QRVLobLocator qualified{database.schema() + ".MODELS", "MODEL", "ID", "1.5"};
  EXPECT_EQ(handler.readLOBIntoBuffer(qualified, QRVDBLobHandler::XMLDATA)->size(), 20'000'000u);
}

TEST_F(QRVDBLobHandlerTest, KeepsARowThatItMayNotOverwrite) {
  const TraceFile trace(folder);
  for (const char *bytes : {"first", "second"})
    EXPECT_EQ(handler.writeLOBFromBuffer(locator, bytes, QRV_NO_RESULT, QRVDBLobHandler::KEEP_EXISTING), 0);
  EXPECT_EQ(handler.readLOBIntoBuffer(locator), "first");
  expectInOrder(
      trace.text(),
      {"lobId:1.50 overwrite:0\n", "Checking Table: Schema:  Table: MODELS\n", "Col. found: TASK\n",
       R"( SQL Stmt to execute: SELECT "ID" FROM "MODELS" WHERE "ID" = ?)",
       " Call to SQLFetch returns : 100\n", R"(INSERT INTO "MODELS" ( "ID","MODEL" ) VALUES ( ?, ? ))",
       " Call to SQLExecute returns : 99\n", " Call to SQLFetch returns : 0\n",
       "  Entering QRVDBLobHandler::readLOBIntoBuffer\n", " structType:0\n",
       "    Fetch BLOB data into buffer\n", "to get lob of size: 5\n"});
}

TEST_F(QRVDBLobHandlerTest, MovesObjectsBetweenFilesAndRows) {
  start();
  const std::string source = folder / "source", copy = folder / "copy",
                    bytes = std::string(20000, '\0') + "end";
  std::ofstream(source) << bytes;
  std::ofstream(copy) << bytes << " of an older file";
  EXPECT_EQ(write("old"), 0);
  EXPECT_EQ(handler.writeLOBFromFile(locator, source, QRV_DEMOGRAPHIC_CLUSTERING), 0);
  EXPECT_EQ(handler.readLOBIntoFile(locator, copy, QRVDBLobHandler::XMLDATA), 0);
  EXPECT_TRUE(contentOf(copy) == bytes);

  // No failure harms the row or the file.
  EXPECT_EQ(handler.writeLOBFromFile(locator, folder / "nowhere"), -2);
  EXPECT_EQ(handler.writeLOBFromFile(locator, source + std::string(65536, 'x')), -2);
  EXPECT_EQ(handler.readLOBIntoFile(locator, folder / "nowhere/copy"), -2);
  EXPECT_EQ(QRVMsg::getInstance()->currentError().number, 2303);
  EXPECT_TRUE(handler.readLOBIntoBuffer(locator) == bytes);
  database.run("INSERT INTO MODELS (ID) VALUES (7)");
  for (const char *id : {"8", "7"}) {  // no row, no value
    QRVMsg::getInstance()->iresetMessage();
    EXPECT_EQ(handler.readLOBIntoFile({"MODELS", "MODEL", "ID", id}, copy), -2);
    EXPECT_EQ(QRVMsg::getInstance()->currentError().number, 2355) << id;
    EXPECT_TRUE(contentOf(copy) == bytes) << id;
  }
}

TEST_F(QRVDBLobHandlerTest, LeavesTheOtherColumnsOfItsRows) {
  database.run(
      "CREATE TABLE NOTES (NOTE VARCHAR(9) NOT NULL, MODEL BLOB, TWICE AS (NOTE || NOTE), ID INTEGER)");
  database.run("INSERT INTO NOTES VALUES ('a', x'00', 1), ('b', x'00', 2), ('c', NULL, 1)");
  std::ofstream(folder / "source") << "new";
  const QRVLobLocator second{"NOTES", "MODEL", "ID", "2"};
  EXPECT_EQ(handler.writeLOBFromBuffer({"NOTES", "MODEL", "ID", "1"}, "all"), 0);
  EXPECT_EQ(handler.writeLOBFromFile(second, folder / "source"), 0);
  EXPECT_EQ(handler.writeLOBFromBuffer(second, "other", QRV_NO_RESULT, QRVDBLobHandler::KEEP_EXISTING), 0);
  caller.commit(true);
  EXPECT_EQ(rows("SELECT ID, TWICE, CAST(MODEL AS CLOB) FROM NOTES"),
            (Rows{"1|aa|all", "2|bb|new", "1|cc|all"}));
}

TEST_F(QRVDBLobHandlerTest, LeavesCommitAndRollbackToTheCaller) {
  EXPECT_EQ(write("old"), 0);
  caller.commit(true);
  EXPECT_EQ(write("new"), 0);
  EXPECT_EQ(rows("SELECT MODEL FROM MODELS"), Rows{"6F6C64"});
  database.run("ROLLBACK");
  EXPECT_EQ(*handler.readLOBIntoBuffer(locator), "old");
}

// The message about it commits its row in the error table.
TEST_F(QRVDBLobHandlerTest, KeepsTheOldModelWhenTheNewOneCannotBeWritten) {
  for (const char *errorTable : {"", "ERRORS"}) {
    start({.errorTable = errorTable, .connection = &caller});
    EXPECT_EQ(write("old"), 0);
    EXPECT_EQ(write("\xBA\xD0"), -2);
    EXPECT_TRUE(caller.commit(true));
    EXPECT_EQ(rows("SELECT MODEL FROM MODELS"), Rows{"6F6C64"}) << errorTable;
  }
  EXPECT_EQ(rows("SELECT EXCID FROM ERRORS"), Rows{"2303"});
}

// For the server a statement has succeeded also when a trigger has ignored it, and triggers may do its work.
TEST_F(QRVDBLobHandlerTest, FailsUnlessTheTriggersOfATableStoreTheModel) {
  const std::string ignoreInsert = "BEFORE INSERT ON PAIRS BEGIN SELECT RAISE(IGNORE); END",
                    ignoreDelete = "BEFORE DELETE ON PAIRS BEGIN SELECT RAISE(IGNORE); END",
                    update =
                        "BEFORE INSERT ON PAIRS BEGIN UPDATE PAIRS SET MODEL = NEW.MODEL; "
                        "SELECT RAISE(IGNORE); END";
  const struct {
    const char *table;
    std::vector<std::string> triggers;
    const char *model;
  } cases[] = {
      {"PAIRS", {ignoreInsert}, "old"},
      {"PAIRS", {ignoreDelete}, "old"},
      {"PAIRS", {ignoreInsert, ignoreDelete}, "old"},
      {"PAIRS", {"AFTER INSERT ON PAIRS BEGIN UPDATE PAIRS SET MODEL = NULL; END"}, "old"},
      {"PAIRS", {update, ignoreDelete}, "new"},
      {"MODELS", {"BEFORE UPDATE ON MODELS BEGIN SELECT RAISE(IGNORE); END"}, "old"},
      {"MODELS", {"AFTER UPDATE ON MODELS BEGIN UPDATE MODELS SET ID = 9; END"}, "old"},
      {"MODELS", {"AFTER UPDATE ON MODELS BEGIN INSERT INTO PAIRS VALUES (9, NEW.MODEL); END"}, "new"}};
  start({.errorTable = "ERRORS", .connection = &caller});
  for (const auto &[table, triggers, model] : cases) {
    EXPECT_EQ(write("old", table), 0);
    for (const std::string &trigger : triggers)
      database.run("CREATE TRIGGER T" + std::to_string(&trigger - triggers.data()) + " " + trigger);
    QRVMsg::getInstance()->iresetMessage();
    const bool isStored = model == std::string_view("new");
    EXPECT_EQ(write("new", table), isStored ? 0 : -2) << triggers.front();
    EXPECT_EQ(QRVMsg::getInstance()->currentError().number, isStored ? 0 : 2361);
    for (size_t i = 0; i < triggers.size(); ++i) database.run("DROP TRIGGER T" + std::to_string(i));
    EXPECT_EQ(handler.readLOBIntoBuffer({table, "MODEL", "ID", "1.5"}), model) << triggers.front();
  }
}

TEST_F(QRVDBLobHandlerTest, WritesThroughTheTriggersOfAView) {
  database.run("CREATE TABLE KEPT (ID VARCHAR(9) PRIMARY KEY, MODEL BLOB, NOTE CLOB)");
  database.run("CREATE VIEW SHOWN AS SELECT * FROM KEPT");
  database.run("CREATE TRIGGER NO_DELETE INSTEAD OF DELETE ON SHOWN BEGIN SELECT 1; END");
  database.run(
      "CREATE TRIGGER REPLACES INSTEAD OF INSERT ON SHOWN WHEN NEW.MODEL <> x'00' BEGIN "
      "REPLACE INTO KEPT VALUES (NEW.ID, NEW.MODEL, ''); END");
  const QRVLobLocator shown{"SHOWN", "MODEL", "ID", "m"};
  for (const char *bytes : {"old", "new"}) {
    EXPECT_EQ(handler.writeLOBFromBuffer(shown, bytes), 0);
    EXPECT_EQ(*handler.readLOBIntoBuffer(shown), bytes);
  }
  std::ofstream(folder / "source").put('\0');
  EXPECT_EQ(handler.writeLOBFromBuffer(shown, {"\0", 1}), -2);
  EXPECT_EQ(handler.writeLOBFromFile(shown, folder / "source"), -2);
}

TEST_F(QRVDBLobHandlerTest, FailsWhenItsOwnConnectionCannotCommit) {
  start();
  EXPECT_EQ(write("old"), 0);
  EXPECT_TRUE(caller.commit(true));
  std::ofstream(folder / "source") << "new";
  QRVHRXDatabaseDescrCS own(file.c_str());
  QRVDBLobHandler writer(own);
  const std::function<short()> writes[] = {
      [&] { return writer.writeLOBFromBuffer(locator, "new"); },
      [&] { return writer.writeLOBFromFile(locator, folder / "source"); }};
  for (const auto &writeNew : writes) {
    expectToFailAt({{"SQLTransact", 0, "COMMIT in DbTerminate failed."}}, [&] {
      const bool done = writeNew() == 0;
      EXPECT_EQ(rows("SELECT MODEL FROM MODELS"), Rows{done ? "6E6577" : "6F6C64"});
      database.run("UPDATE MODELS SET MODEL = CAST('old' AS BLOB)");
      return done;
    });
  }
}

TEST_F(QRVDBLobHandlerTest, TellsWhyATableDoesNotFit) {
  start();
  database.run("INSERT INTO MODELS (ID) VALUES (7)");
  const struct {
    QRVLobLocator locator;
    QRV_ResultType kind;
    const char *message;
  } cases[] = {
      {{"NOWHERE", "MODEL", "ID", "1"}, QRV_NO_RESULT, "2359: There is no table NOWHERE"},
      {{"MODELS", "model", "ID", "1"}, QRV_NO_RESULT, "2356: There is no column model in the table MODELS"},
      {{"MODELS", "MODEL", "id", "1"}, QRV_NO_RESULT, "2356: There is no column id in the table MODELS"},
      {{"MODELS", "A", "B", "1"},
       QRV_NO_RESULT,
       "2357: Two columns are missing: A and B in the table MODELS"},
      {{"MODELS", "TASK", "ID", "1"},
       QRV_NO_RESULT,
       "2358: The column cannot hold a task or model: TASK, table MODELS"},
      {{"MODELS", "PLAIN", "ID", "1"},
       QRV_DEMOGRAPHIC_CLUSTERING,
       "2360: The column must have the type DM_CLUSTERINGMODEL: PLAIN, table MODELS"},
      {{"MODELS", "MODEL", "PLAIN", "1"},
       QRV_NO_RESULT,
       "2322: A column cannot be read as string: PLAIN, type BLOB"},
  };
  for (const auto &[place, kind, message] : cases) {
    QRVMsg::getInstance()->iresetMessage();
    EXPECT_EQ(handler.writeLOBFromBuffer(place, "x", kind), -2);
    EXPECT_THAT(QRVMsg::getInstance()->currentError().text.c_str(), testing::HasSubstr(message));
  }
  for (const char *id : {"8", "7"}) {  // no row, no value
    EXPECT_FALSE(handler.readLOBIntoBuffer({"MODELS", "MODEL", "ID", id}));
    EXPECT_EQ(QRVMsg::getInstance()->currentError().number, 2355) << id;
    QRVMsg::getInstance()->iresetMessage();
  }
}

TEST_F(QRVDBLobHandlerTest, TellsTheCallAtWhichAModelIsNotReplaced) {
  start();
  EXPECT_EQ(write("old", "PAIRS"), 0);
  const auto replaces = [&] {
    if (write(std::string(10000, 'x'), "PAIRS") == 0) return true;
    EXPECT_EQ(handler.readLOBIntoBuffer({"PAIRS", "MODEL", "ID", "1.5"}), "old");
    return false;
  };
  expectToFailAt({{"SQLAllocHandle", 1, " SQLAllocHandle returned : -1\n"},
                  {"SQLPrepare", 0, " SQLPrepare returned : -1\n"},
                  {"SQLFetch", 3, " Call to SQLFetch returns : -1\n"},
                  {"SQLFreeStmt", 1, " SQLFreeStmt returned : -1\n"},
                  {"SQLAllocHandle", 2, "E 2303"},  // for the savepoint
                  {"SQLPrepare", 1, "E 2303"},
                  {"SQLBindParameter", 1, " SQLBindParameter returned : -1\n"},
                  {"SQLExecDirect", 2, "Execution of DELETE statement failed"},
                  {"SQLBindParameter", 2, " SQLBindParameter 1 returned : -1\n"},
                  {"SQLBindParameter", 3, " SQLBindParameter 2 returned : -1\n"},
                  {"SQLExecute", 1, " Call to SQLExecute returns : -1\n"},
                  {"SQLExecute", 2, " Call to SQLExecute returns : -1\n"},
                  {"SQLPutData", 1, " SQLPutData returned : -1\n"},
                  {"SQLParamData", 1, " SQLParamData returned : -1\n"},
                  {"SQLExecDirect", 3, "Execution of RELEASE statement failed"}},
                 replaces);
}

TEST_F(QRVDBLobHandlerTest, ReplacesAModelWhollyOrNotAtAllWhicheverCallFails) {
  start({.errorTable = "ERRORS", .connection = &caller});
  database.run("INSERT INTO MODELS (ID, TASK) VALUES (1.5, 'mine')");
  for (const std::string call :
       {"SQLAllocHandle", "SQLPrepare", "SQLBindParameter", "SQLExecDirect", "SQLExecute", "SQLParamData",
        "SQLPutData", "SQLFetch", "SQLGetData", "SQLFreeStmt"}) {
    bool hasFailed = true;
    for (int passing = 0; hasFailed; ++passing) {
      SCOPED_TRACE(call + std::to_string(passing));
      database.run("UPDATE MODELS SET MODEL = x'00'");
      QRVMsg::getInstance()->iresetMessage();
      short rc = 0;
      {
        const FailingCall failing(call, passing);
        rc = write("\1");
        hasFailed = failing.hasFailed();
      }
      EXPECT_EQ(rc, QRVMsg::getInstance()->currentError().severity);
      caller.commit(true);
      ASSERT_EQ(rows("SELECT MODEL, TASK FROM MODELS"), Rows{rc == 0 ? "01|mine" : "00|mine"});
    }
  }
}

TEST_F(QRVDBLobHandlerTest, TellsTheCallAtWhichAnObjectDoesNotArrive) {
  start();
  EXPECT_EQ(write(std::string(10000, 'x')), 0);
  constexpr int ofCatalog = 4 * 5;  // five texts of each column
  expectToFailAt({{"SQLGetData", ofCatalog, " SQLGetData 1 returned : -1\n"},
                  {"SQLGetData", ofCatalog + 1, " SQLGetData 2 returned : -1\n"}},
                 [&] { return handler.readLOBIntoBuffer(locator).has_value(); });
  expectToFailAt({{"SQLBindFileToCol", 0, " SQLBindFileToCol returned : -1\n"},
                  {"SQLBindFileToParam", 0, " SQLBindFileToParam returned : -1\n"}},
                 [&] {
                   return handler.readLOBIntoFile(locator, folder / "copy") == 0 &&
                          handler.writeLOBFromFile(locator, folder / "copy") == 0;
                 });
}

}  // namespace
