/*
 * Checks how a manager handles tables that are spread over nodes: how it reads the key and the
 * nodes, which clauses it adds to CREATE TABLE, and how it divides a table among parallel readers.
 * The fixture edits frozen catalog tables, so what a test expects follows from those rows and not
 * from real nodes. A test picks a dialect, calls the manager and then compares results, the
 * message or the sent statements. Reading a message uses it up, so such a check has to follow its
 * call directly.
 */
#include "dbmanager/manager.h"

namespace {

// SALES is partitioned by (NAME, ID), and OUT1 by ID. Both lie in the table space TS1, on the nodes 1 to 3 of the
// group NG1, whose fourth node is not in use.
class PDbMirelDovaneTest : public ManagerTest {
protected:
  PDbMirelDovaneTest() {
    run({"CREATE TABLE MINE.SALES (ID INTEGER NOT NULL, NAME VARCHAR(30))",
         "CREATE TABLE MINE.OUT1 (ID INTEGER)", "CREATE TABLE MINE.PLAIN (ID INTEGER)"});
    for (const char *name : {"SYSCAT.TABLES", "SYSCAT.COLUMNS", "SYSCAT.TABLESPACES", "SYSCAT.NODEGROUPDEF",
                             "SYSVYK.SYSTABLES", "SYSVYK.SYSCOLUMNS", "SYSVYK.SYSNODEGROUPDEF"}) {
      freeze(name);
    }
    // The nodes are entered out of order and with one not in use, so getNodes has to sort and
    // filter them to deliver three with 3 as the last.
    const std::string nodes =
        " (NGNAME, NODENUM, IN_USE)"
        " VALUES ('NG1', 3, 'Y'), ('NG1', 1, 'Y'), ('NG1', 4, 'N'), ('NG1', 2, 'Y')";
    // PARTKEYSEQ falls as COLNO rises, so NAME precedes ID in the key although it follows ID in
    // the table. The blanks after NG1 have to be gone when the name is quoted, as in IN "NG1".
    // Node names go into SYSVYK alone, which is why version5 is expected to find none.
    run({"UPDATE SYSCAT.TABLES SET TBSPACE = 'TS1' WHERE TABNAME <> 'PLAIN'",
         "UPDATE SYSVYK.SYSTABLES SET TBSPACE = 'TS1', NGNAME = 'NG1  ' WHERE NAME <> 'PLAIN'",
         "INSERT INTO SYSCAT.TABLESPACES VALUES ('TS1', 'NG1')",
         "UPDATE SYSCAT.COLUMNS SET PARTKEYSEQ = 2 - COLNO WHERE TABNAME <> 'PLAIN'",
         "UPDATE SYSVYK.SYSCOLUMNS SET PARTKEYSEQ = 2 - COLNO WHERE TBNAME <> 'PLAIN'",
         "INSERT INTO SYSCAT.NODEGROUPDEF" + nodes, "INSERT INTO SYSVYK.SYSNODEGROUPDEF" + nodes,
         "UPDATE SYSVYK.SYSNODEGROUPDEF SET NODENAME = 'N' || NODENUM"});
  }

  QRVPTableInfo read(const char *name) {
    QRVPTableInfo table;
    EXPECT_TRUE(manager->queryTable(rc, table, name, "MINE", false) && rc == 0) << name;
    return table;
  }
};

TEST_F(PDbMirelDovaneTest, ReadsHowATableIsPartitioned) {
  for (const QRVPDbDialect *dialect : {&version5, &parallel11}) {
    SCOPED_TRACE(dialect->className);
    use(*dialect);
    QRVPTableInfo sales = read("SALES"), plain = read("PLAIN");
    EXPECT_TRUE(sales.isPartitioned && !plain.isPartitioned);
    // The 4 counts the unused node too, while getNodes below leaves it out. With parallel11 the
    // number is 0 even for SALES, so isPartitioned has to be asked instead.
    EXPECT_EQ(sales.numberOfPartitions, dialect == &version5 ? 4 : 0);
    EXPECT_EQ(plain.numberOfPartitions, dialect == &version5 ? 1 : 0);
    QRVPIndexInfo key;
    EXPECT_EQ(manager->getPartitioningKey(sales, key, false), 0);
    EXPECT_EQ(columnsOf(key), "NAME, ID");
    // The columns may come in another order and with others among them, but both key columns must
    // be there in the same case: "name" does not stand for NAME.
    EXPECT_TRUE(manager->isPartitioningKeyOK(sales, {"ID", "MORE", "NAME"}, key, false));
    EXPECT_FALSE(manager->isPartitioningKeyOK(sales, {"ID", "name"}, key, false));

    QRVPTableInfo named = tableNamed("SALES");
    EXPECT_EQ(manager->getNGName(named, false), 0);
    std::vector<QRVPNodeInfo> nodes;
    EXPECT_EQ(manager->getNodes(named.ngName, nodes, false), 0);
    ASSERT_EQ(nodes.size(), 3u);
    EXPECT_EQ(nodes[2].nodeNumber, 3);
    EXPECT_EQ(nodes[2].nodeName, dialect == &version5 ? "" : "N3");

    EXPECT_EQ(manager->getNodes("", nodes, false), -2);
    EXPECT_THAT(message(), EndsWith("without a NODEGROUP name!"));
    named.name = "";
    EXPECT_EQ(manager->getNGName(named, false), -2);
    EXPECT_THAT(message(), EndsWith("NGName without a table name!"));
    EXPECT_EQ(manager->getNodes("NONE", nodes, false), -2);
    EXPECT_THAT(message(), StartsWith("E 4796"));
    named.name = "NONE";
    EXPECT_EQ(manager->getNGName(named, false), -2);
    EXPECT_THAT(message(), StartsWith("E 4796"));
    EXPECT_EQ(manager->getPartitioningKey(plain, key, false), -2);
    EXPECT_THAT(message(),
                HasSubstr("QRVPDbMirelDovane::getPartitioningKey.  Partitioning keys cannot be queried"));
    // With the flag set by hand the call gets past the first refusal and looks for key columns, of
    // which PLAIN has none.
    plain.isPartitioned = true;
    EXPECT_EQ(manager->getPartitioningKey(plain, key, false), -2);
    EXPECT_THAT(message(), StartsWith("E 4800"));
  }
}

TEST_F(PDbMirelDovaneTest, ASerialServerRefusesWhatNeedsNodes) {
  QRVPTableInfo table = read("SALES");
  table.isPartitioned = true;
  std::vector<QRVPNodeInfo> nodes;
  QRVPIndexInfo key;
  QRVString clause;
  // These are functions so that each call runs in the loop, right before its message is read. The
  // qualified call bypasses the override, whose own message is expected one entry earlier.
  const std::pair<const char *, std::function<short()>> refusals[] = {
      {"QRVPDbManager::getNGName.  Nodegroups are not", [&] { return manager->getNGName(table, true); }},
      {"QRVPDbManager::getNodes.  Nodegroups and node",
       [&] { return manager->getNodes("NG1", nodes, true); }},
      {"QRVPDbManager::sql4PartitioningKey.  Partioning",
       [&] { return manager->getPartitioningKey(table, key, true); }},
      {"QRVPDbMirelDovane::getParallelWhereClause.  Parallel",
       [&] { return manager->getParallelWhereClause(table, "ID", "", 2, 0, clause); }},
      {"QRVPDbManager::getParallelWhereClause.  Parallel",
       [&] { return manager->QRVPDbManager::getParallelWhereClause(table, "ID", "", 2, 0, clause); }},
      {"on non-partitioned tables.",
       [&] { return manager->createPartitioningKey({}, key, QRV_INDEX_PLAIN); }},
      {"QRVPDbMirelDovane::createTableSpace.  Table spaces", [&] { return manager->createTableSpace({}); }},
      {"on tables in this dbms.",
       [&] { return manager->createPartitioningKey(table, key, QRV_INDEX_PLAIN); }},
  };
  for (const auto &[reason, attempt] : refusals) {
    EXPECT_EQ(attempt(), -2);
    EXPECT_THAT(message(), HasSubstr(reason));
  }
  EXPECT_THAT(statements(), IsEmpty());
  EXPECT_EQ(manager->checkPartDefault(table, QRV_PARTINFO_NONE, {}), 0);
  EXPECT_FALSE(table.isPartitioned);
}

TEST_F(PDbMirelDovaneTest, ANewTableTakesOverThePlaceAndAKeyThatFits) {
  const std::string inSpace = R"( IN "TS1")", inGroup = R"( IN "NG1")", unlogged = " NOT LOGGED INITIALLY";
  const std::string oldKey = R"( PARTITIONING KEY("ID" ))", salesKey = R"( PARTITIONING KEY("NAME", "ID" ))";
  // A key is taken from basedOn or from the table being replaced, provided that the new columns
  // contain it. With ID alone, the key (NAME, ID) of SALES does not fit, so OUT1 keeps its own key
  // (ID); with NAME alone neither fits and the clause is left out. The place is found likewise:
  // OUT1 stays in TS1 though it is based on PLAIN, and NEW follows SALES.
  const struct {
    const QRVPDbDialect &dialect;
    const char *name, *basedOn;
    QRVPDbManager::Names columns;
    QRV_PARTITION_OPTION option;
    std::string clauses;
  } cases[] = {
      {version6, "OUT1", "PLAIN", {"ID"}, QRV_PARTITION_NONE, inSpace + unlogged},
      {version6, "OUT1", "PLAIN", {"ID"}, QRV_PARTITION_BY_KEY, inSpace + oldKey + unlogged},
      {version6, "OUT1", "SALES", {"ID"}, QRV_PARTITION_BY_KEY, inSpace + oldKey + unlogged},
      {version6, "OUT1", "SALES", {"NAME"}, QRV_PARTITION_BY_KEY, inSpace + unlogged},
      {version6, "NEW", "SALES", {"ID", "NAME"}, QRV_PARTITION_BY_KEY, inSpace + salesKey + unlogged},
      {version6, "NEW", "PLAIN", {"ID"}, QRV_PARTITION_BY_KEY, unlogged},
      {serial2, "OUT1", "SALES", {"ID"}, QRV_PARTITION_BY_KEY, inSpace},
      {parallel12, "OUT1", "PLAIN", {"ID"}, QRV_PARTITION_NONE, inGroup + unlogged},
      {parallel11, "NEW", "SALES", {"ID", "NAME"}, QRV_PARTITION_BY_KEY, inGroup + salesKey},
  };
  for (const auto &expected : cases) {
    SCOPED_TRACE(&expected - cases);
    use(expected.dialect);
    QRVPDbManager::Columns columns;
    for (const QRVString &name : expected.columns)
      columns.push_back(manager->processSQLColumnInfo({name, "DATE", 4, 0, true}));
    QRVPTableInfo table = tableNamed(expected.name);
    EXPECT_EQ(manager->createTable(table, columns, "MINE", expected.basedOn, QRV_REPLACE_TABLE,
                                   expected.option, "", false),
              0);
    EXPECT_THAT(statements(), testing::Contains(EndsWith("DATE)" + expected.clauses)));
    // The first case asks for no key, yet the table is reported as partitioned: that follows from
    // TS1 and not from a clause.
    if (&expected == cases) {
      EXPECT_EQ(std::pair(table.isPartitioned, table.numberOfPartitions), std::pair(true, 4));
    }
    manager->doRollback();
  }
}

TEST_F(PDbMirelDovaneTest, AGivenKeyServesWhereItFitsAndThereAreSeveralNodes) {
  use(version5);
  // "ID" fits and is written. "id" does not match the column ID, so the clause is dropped, but in
  // TS1 the table is partitioned all the same; in TABLES it is not.
  const struct {
    const char *tablespace, *keyColumn, *end;
    bool isPartitioned;
  } cases[] = {
      {"TS1", "ID", R"( PARTITIONING KEY("ID" ) NOT LOGGED INITIALLY)", true},
      {"TS1", "id", R"( IN "TS1" NOT LOGGED INITIALLY)", true},
      {"TABLES", "id", R"( IN "TABLES" NOT LOGGED INITIALLY)", false},
  };
  for (const auto &[tablespace, keyColumn, end, isPartitioned] : cases) {
    QRVPTableInfo table = tableNamed("NEW", tablespace);
    table.ngName = "ANY";  // so that the catalog is not asked for it
    QRVPIndexInfo key;
    key.columns = {{keyColumn}};
    const QRVPDbManager::Columns columns = {manager->processSQLColumnInfo({"ID", "DATE"})};
    EXPECT_EQ(
        manager->createTable(table, columns, key, {}, QRV_CREATE_NEW_TABLE, QRV_PARTITION_BY_KEY, "", false),
        0);
    EXPECT_THAT(statements(), testing::Contains(EndsWith(end)));
    EXPECT_EQ(table.isPartitioned, isPartitioned);
    manager->doRollback();
  }
}

TEST_F(PDbMirelDovaneTest, ReadersShareTheNodes) {
  use(version6);
  const QRVPTableInfo sales = read("SALES");
  const auto clauseOf = [&](const char *where, int32_t readers, int32_t reader) {
    QRVString clause;
    rc = manager->getParallelWhereClause(sales, "ID", where, readers, reader, clause);
    return std::string(clause.c_str());
  };
  // The nodes are dealt out in turn: of 1, 2, 3, reader 0 of 2 gets the first and the third. With
  // 0 readers, reader 2 gets node 3, as if there were one reader per node. After a given condition
  // the nodes stand in parentheses, since AND binds more tightly than OR.
  EXPECT_EQ(clauseOf("", 2, 0), R"( WHERE  NODENUMBER("ID")=1 OR  NODENUMBER("ID")=3 )");
  EXPECT_EQ(clauseOf("ID > 0", 0, 2), R"( AND (  NODENUMBER("ID")=3 ) )");
  clauseOf("", 2, -1);
  EXPECT_EQ(rc, -2);

  database.defineFunction("NODENUMBER", 1,
                          [](std::span<const hrx::Value> id) { return std::get<int64_t>(id[0]) % 3 + 1; });
  run({"INSERT INTO MINE.SALES (ID) VALUES (0), (1), (2), (3), (4)"});
  // Four or five readers exceed the three nodes, so the surplus ones need a clause that selects
  // nothing; an empty clause would read the rows again.
  for (int32_t readers = 1; readers <= 5; ++readers) {
    Texts all;
    for (int32_t reader = 0; reader < readers; ++reader)
      std::ranges::copy(
          select("SELECT ID FROM MINE.SALES WHERE ID > 0" + clauseOf("ID > 0", readers, reader)),
          std::back_inserter(all));
    EXPECT_THAT(all, testing::UnorderedElementsAre("1", "2", "3", "4")) << readers;
  }
}

}  // namespace
