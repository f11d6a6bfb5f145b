/*
 * Checks a manager on a server whose tables are partitioned by ranges of key values. The fixture
 * writes such a table into frozen catalog tables: a table space with its parts, the index PIX and
 * a limit key per partition. The tests read it back, create and replace tables after its model,
 * and turn the limit keys into WHERE clauses for parallel readers. What the manager sends does not
 * alter the frozen rows, so a table space can still be read there after its DROP. The readers are
 * also judged by the rows that their clauses select.
 */
#include "QRVPDbZYV.h"

#include "dbmanager/manager.h"

namespace {

// The table MINE.SALES in the table space DBA.TSA, with the storage groups SGA and SGB.
class PDbZYVTest : public ManagerTest {
protected:
  PDbZYVTest() {
    database.run(
        "CREATE TABLE MINE.SALES (K INTEGER NOT NULL, A INTEGER NOT NULL, B INTEGER NOT NULL,"
        " N INTEGER, M INTEGER)");
    for (const std::string name :
         {"INDEXPART", "INDEXES", "KEYS", "TABLES", "COLUMNS", "TABLESPACE", "TABLEPART", "STOGROUP"})
      freeze("SYSVYK.SYS" + name);
    // SG is the prefix itself and serves unpartitioned objects, SGA and SGB serve partitions in
    // turn, and OTHER does not match. The trailing blanks must not show up in a statement.
    run({"UPDATE SYSTABLES SET DBNAME = 'DBA', TSNAME = 'TSA'",
         "INSERT INTO SYSSTOGROUP VALUES ('SG      '), ('SGA     '), ('SGB     '), ('OTHER   ')"});
    partition({{"K", "A"}}, {"10", "20"});
    setenv("QRV_STOGROUP_PREFIX", "SG", 1);
    use(mainframe);
  }
  ~PDbZYVTest() override { unsetenv("QRV_STOGROUP_PREFIX"); }

  // By its primary key PIX, on columns with their orderings.
  void partition(const std::vector<std::pair<std::string, std::string>> &columns, const Texts &limitKeys) {
    run({"DELETE FROM SYSINDEXES", "DELETE FROM SYSKEYS", "DELETE FROM SYSINDEXPART",
         "DELETE FROM SYSTABLEPART", "DELETE FROM SYSTABLESPACE",
         "INSERT INTO SYSTABLESPACE VALUES ('TSA', 'DBA', " + std::to_string(limitKeys.size()) +
             ", 1, 'BP2 ', 'N', 'N')"});
    addIndex("PIX", "P", columns);
    // Partitions count from 1. The quantities reappear multiplied by four in the statements: 180
    // and 36 as PRIQTY 720 and SECQTY 144, and for the index 12 and 6 as 48 and 24. The blanks
    // after a limit key have to be removed in reading.
    for (size_t i = 0; i < limitKeys.size(); ++i) {
      const std::string number = std::to_string(i + 1);
      run({"INSERT INTO SYSINDEXPART VALUES ('MINE', 'PIX', " + number + ", 12, 6)",
           "INSERT INTO SYSTABLEPART VALUES ('DBA', 'TSA', " + number + ", 180, 36, 'MINE', 'PIX', '" +
               limitKeys[i] + "  ')"});
    }
  }
  void addIndex(const std::string &name, const std::string &rule,
                const std::vector<std::pair<std::string, std::string>> &columns) {
    run({"INSERT INTO SYSINDEXES (NAME, CREATOR, TBNAME, TBCREATOR, UNIQUERULE, BPOOL, CLOSERULE) VALUES ('" +
         name + "', 'MINE', 'SALES', 'MINE', '" + rule + "', 'BP1', 'Y')"});
    for (const auto &[column, ordering] : columns) {
      // COUNT(*) over the rows so far gives the next position: a first index on A and B gets 0 and
      // 1. A further index goes on from there, so positions rise within an index but need not
      // start at 0.
      run({"INSERT INTO SYSKEYS SELECT 'MINE', '" + name + "', '" + column + "', COUNT(*), '" + ordering +
           "' FROM SYSKEYS"});
    }
  }

  QRVPDbZYV &zyv() { return dynamic_cast<QRVPDbZYV &>(*manager); }
  QRVPTableInfo sales() {
    QRVPTableInfo table;
    EXPECT_TRUE(manager->queryTable(rc, table, "SALES", "MINE", false));
    return table;
  }
  std::string clauseOf(int32_t readers, int32_t reader, const char *where = "") {
    QRVString clause;
    rc = manager->getParallelWhereClause(sales(), "", where, readers, reader, clause);
    return clause.c_str();
  }
  QRVPDbManager::Columns columnK() { return {manager->processSQLColumnInfo({"K", "INTEGER"})}; }

  static std::string createSpace(const std::string &name) {
    return "CREATE TABLESPACE \"" + name +
           R"(" IN "DBA" NUMPARTS 2 ( PART 1 USING STOGROUP "SGA" PRIQTY 720 SECQTY 144,)"
           R"( PART 2 USING STOGROUP "SGB" PRIQTY 720 SECQTY 144) BUFFERPOOL BP2 CLOSE NO)";
  }
  // The index starts with SGB where the table space starts with SGA, so partitions of the same
  // number lie in different storage groups.
  const std::string indexClauses =
      R"( ("K" ASC) CLUSTER ( PART 1 VALUES (10) USING STOGROUP "SGB" PRIQTY 48 SECQTY 24,)"
      R"( PART 2 VALUES (20) USING STOGROUP "SGA" PRIQTY 48 SECQTY 24) BUFFERPOOL BP1 CLOSE YES)";
};

// ---- The catalog ------------------------------------------------------------------------------------------

TEST_F(PDbZYVTest, ReadsAPartitionedTableWithItsIndexesAndItsTableSpace) {
  // R is not accepted as an ordering: ODD is reported and left out, but getIndexes still returns 0
  // and delivers the other two. OTHER is expected before PIX although it is added later.
  addIndex("ODD", "D", {{"A", "R"}});
  addIndex("OTHER", "U", {{"B", "A"}, {"A", "D"}});
  run({"INSERT INTO SYSINDEXPART VALUES ('MINE', 'ODD', 0, 1, 1), ('MINE', 'OTHER', 0, 1, 1)"});
  const QRVPTableInfo table = sales();
  EXPECT_EQ(std::tie(table.database, table.tablespace, table.isPartitioned, table.numberOfPartitions),
            std::tuple(QRVString("DBA"), QRVString("TSA"), true, 2));

  QRVPDbManager::Indexes indexes;
  EXPECT_EQ(manager->getIndexes(indexes, "SALES", "MINE", false), 0);
  EXPECT_EQ(message(), "E 4772: The definition of an index is not valid: ODD");
  ASSERT_EQ(indexes.size(), 2u);
  EXPECT_EQ(columnsOf(indexes[0]), "B ASC, A DESC");
  EXPECT_TRUE(indexes[0].isUnique && !indexes[0].isPrimaryKey && !indexes[0].isPartitioned);
  QRVPIndexInfo key;
  ASSERT_EQ(manager->getPartitioningKey(table, key, false), 0);
  ASSERT_EQ(key.numberOfPartitions, 2);
  EXPECT_EQ(key.partitions.back().limitKey, "20");

  QRVPTableSpaceInfo space;
  EXPECT_TRUE(manager->queryTableSpace(rc, space, "TSA", "DBA", false));
  EXPECT_TRUE(manager->isPartitioningInfoOK(key, space));
  EXPECT_FALSE(manager->isImplicitTableSpace("DBA", "TSA"));
  run({"UPDATE SYSTABLESPACE SET IMPLICIT = 'Y'", "UPDATE SYSTABLES SET TYPE = 'V'"});
  EXPECT_TRUE(manager->isImplicitTableSpace("DBA", "TSA"));
  EXPECT_FALSE(sales().isPartitioned);
  // Without the row of its table space the table counts as not found: queryTable returns false,
  // but rc is 0, so this is no error.
  run({"DELETE FROM SYSTABLESPACE"});
  EXPECT_FALSE(manager->queryTable(rc, "SALES", "MINE", false) || rc != 0);
}

TEST_F(PDbZYVTest, ReportsPartitionsThatDoNotMatch) {
  const std::pair<const char *, const char *> cases[] = {
      {"UPDATE SYSTABLESPACE SET PARTITIONS = 3", R"("DBA"."TSA", 2 found, 3 expected)"},
      {"UPDATE SYSTABLESPACE SET PARTITIONS = 0", "1 found, 0 expected"},
      {"UPDATE SYSTABLEPART SET PARTITION = 7", "E 4807"},
      {"DELETE FROM SYSTABLEPART", "E 4796"},
  };
  for (const auto &[change, text] : cases) {
    run({change});
    QRVPTableSpaceInfo space;
    // The result true says merely that the table space exists; rc tells that its partitions are
    // inconsistent. The changes add up from case to case, as nothing is undone in between.
    EXPECT_TRUE(manager->queryTableSpace(rc, space, "TSA", "DBA", false));
    EXPECT_EQ(rc, -2);
    EXPECT_THAT(message(), HasSubstr(text));
  }
  QRVPDbManager::Indexes indexes;
  EXPECT_EQ(manager->getIndexes(indexes, "SALES", "MINE", false), -2);
}

// ---- Definitions ------------------------------------------------------------------------------------------

TEST_F(PDbZYVTest, CreatesAMissingTableSpaceLikeThatOfTheOtherTable) {
  const std::string createTable = R"(CREATE TABLE "MINE"."NEW" ("K" INTEGER NOT NULL) IN "DBA"."TSN")";
  const std::string index = R"(INDEX "MINE"."PIX_1" ON "MINE"."NEW")" + indexClauses;
  // With QRV_PARTITION_BY_KEY the unique index is created before the ALTER TABLE that makes K the
  // primary key. The plain variant has neither UNIQUE nor a primary key. With QRV_PARTITION_NONE
  // the table space gets a single storage group, but the quantities of a partition of TSA.
  const std::pair<QRV_PARTITION_OPTION, Texts> cases[] = {
      {QRV_PARTITION_BY_KEY,
       {createSpace("TSN"), "COMMIT", createTable, "CREATE UNIQUE " + index,
        R"(ALTER TABLE "MINE"."NEW" PRIMARY KEY ("K"))"}},
      {QRV_PARTITION_BY_KEY_PLAIN_INDEX, {createSpace("TSN"), "COMMIT", createTable, "CREATE " + index}},
      {QRV_PARTITION_NONE,
       {R"(CREATE TABLESPACE "TSN" IN "DBA" USING STOGROUP "SG" PRIQTY 720 SECQTY 144 BUFFERPOOL BP2 CLOSE NO)",
        "COMMIT", createTable}},
  };
  for (const auto &[option, sent] : cases) {
    QRVPTableInfo table = tableNamed("NEW", "TSN");
    table.database = "DBA";
    // The lists are compared as a whole, so the ROLLBACK of the previous round has to be taken out
    // of the trace first.
    trace();
    EXPECT_EQ(
        manager->createTable(table, columnK(), "MINE", "SALES", QRV_CREATE_NEW_TABLE, option, "", false), 0);
    EXPECT_EQ(statements(), sent);
    manager->doRollback();
  }
}

TEST_F(PDbZYVTest, CreatesATableSpaceFromAGivenModel) {
  QRVPTableSpaceInfo model, space;
  model.name = "MODEL";
  model.bufferPool = "BP9";
  model.closeRule = 'Y';
  const QRVPTableInfo table = tableNamed("NEW", "TSN");
  const auto check = [&](const QRVPTableSpaceInfo &given, const QRVPTableInfo &basedOn = {}) {
    rc = manager->checkTableSpace(table, QRV_PARTITION_BY_KEY, given, basedOn, space);
    return rc == 0 ? statements().at(0) : message();
  };
  EXPECT_EQ(check(model), R"(CREATE TABLESPACE "TSN" IN "HRXDB04" USING STOGROUP "SG" CLOSE YES)");
  EXPECT_EQ(check({}), R"(E 4803: The table space was not found: "TSN")");
  EXPECT_EQ(check({}, tableNamed("OTHER", "GONE")), R"(E 4803: The table space was not found: "GONE")");
  model.isPartitioned = true;
  EXPECT_THAT(check(model), StartsWith("E 4804"));
  model.partitions = {{1, 720, 0}};
  EXPECT_EQ(check(model), R"(E 4809: A partition lacks a space quantity: "MODEL")");
  model.numberOfPartitions = 3;
  model.partitions = {{1, 720, 144}, {2, 0, 0}};
  trace();
  EXPECT_EQ(manager->createTableSpace(model), 0);
  EXPECT_THAT(statements(),
              ElementsAre(R"(CREATE TABLESPACE "MODEL" IN "HRXDB04" NUMPARTS 3 ( PART 1 USING STOGROUP "SGA")"
                          R"( PRIQTY 720 SECQTY 144, PART 2 USING STOGROUP "SGB") BUFFERPOOL BP9 CLOSE YES)",
                          "COMMIT"));

  QRVString clause;
  manager->addCreateTableInfo(clause, {.database = "DBA"}, {}, QRV_PARTITION_NONE);
  manager->addCreateTableInfo(clause, {.tablespace = "TSA"}, {}, QRV_PARTITION_NONE);
  EXPECT_EQ(clause, R"( IN DATABASE "DBA" IN "TSA")");
}

TEST_F(PDbZYVTest, ReplacesAPartitionedTableTogetherWithItsTableSpace) {
  run({"DROP TABLE MINE.SALES"});  // the small server drops nothing with a table space
  QRVPTableInfo table = tableNamed("SALES");
  EXPECT_EQ(manager->createTable(table, columnK(), QRVPIndexInfo(), {}, QRV_REPLACE_TABLE,
                                 QRV_PARTITION_BY_KEY, "", true),
            0);
  // The new table names no table space, so it returns to TSA, which is recreated with its
  // partitions. The drop and the new table space are each committed before the table is created;
  // the COMMIT at the end comes with the last argument, true.
  EXPECT_THAT(statements(),
              ElementsAre(R"(DROP TABLESPACE "DBA"."TSA")", "COMMIT", createSpace("TSA"), "COMMIT",
                          R"(CREATE TABLE "MINE"."SALES" ("K" INTEGER NOT NULL) IN "DBA"."TSA")",
                          EndsWith(indexClauses), StartsWith("ALTER TABLE"), "COMMIT"));
  EXPECT_TRUE(table.isPartitioned);
}

TEST_F(PDbZYVTest, ATableDoesNotFollowItsPredecessorIntoAnImplicitTableSpace) {
  // Both numbers change together, since 0 partitions with numbered parts would be reported as a
  // mismatch.
  run({"UPDATE SYSTABLESPACE SET PARTITIONS = 0, IMPLICIT = 'Y'", "UPDATE SYSTABLEPART SET PARTITION = 0"});
  QRVPTableInfo table = tableNamed("SALES");
  EXPECT_EQ(manager->createTable(table, columnK(), QRVPIndexInfo(), {}, QRV_REPLACE_TABLE, QRV_PARTITION_NONE,
                                 "", false),
            0);
  EXPECT_THAT(statements(), ElementsAre(R"(DROP TABLE "MINE"."SALES")", "COMMIT",
                                        R"(CREATE TABLE "MINE"."SALES" ("K" INTEGER NOT NULL))"));
}

TEST_F(PDbZYVTest, DropsNothingWhenItCanForeseeAFailure) {
  const std::string otherSpace = "INSERT INTO SYSTABLESPACE VALUES ('TSB', 'DBA', 2, 1, '', '', 'N')";
  const std::string otherParts =
      "INSERT INTO SYSTABLEPART SELECT DBNAME, 'TSB', PARTITION, 1, 1, '', '', '' FROM SYSTABLEPART";
  const std::string unpartitioned = "UPDATE SYSTABLESPACE SET PARTITIONS = 0 WHERE NAME = 'TSB'";
  const std::string onePart = "UPDATE SYSTABLEPART SET PARTITION = 0 WHERE TSNAME = 'TSB'";
  // A quantity of 0 beside one that is not 0 is refused for the table space and for the index
  // alike. With no table space named, SALES would return to the partitioned TSA, so
  // QRV_PARTITION_NONE leaves it without the key that it needs there.
  const struct {
    Texts changes;
    const char *tablespace;
    QRV_PARTITION_OPTION option;
    const char *message;
  } cases[] = {
      {{"DELETE FROM SYSSTOGROUP WHERE NAME LIKE 'SG_%' AND NAME <> 'SG'"},
       "",
       QRV_PARTITION_BY_KEY,
       "E 4805"},
      {{"UPDATE SYSTABLEPART SET SQTY = 0"}, "", QRV_PARTITION_BY_KEY, "E 4809"},
      {{"UPDATE SYSINDEXPART SET PQTY = 0"}, "", QRV_PARTITION_BY_KEY, "E 4809"},
      {{"UPDATE SYSTABLESPACE SET IMPLICIT = 'Y'"}, "TSA", QRV_PARTITION_BY_KEY, "E 4811"},
      {{}, "", QRV_PARTITION_NONE, "E 4800"},
      {{otherSpace, otherParts}, "TSB", QRV_PARTITION_BY_KEY, "E 4806"},
      {{otherSpace, otherParts, unpartitioned, onePart}, "TSB", QRV_PARTITION_BY_KEY, "E 4801"},
  };
  for (const auto &expected : cases) {
    SCOPED_TRACE(&expected - cases);
    run({"BEGIN"});  // the creation rolls it back
    for (const std::string &change : expected.changes) run({change});
    QRVPTableInfo table = tableNamed("SALES", expected.tablespace);
    table.database = "DBA";
    EXPECT_EQ(manager->createTable(table, columnK(), QRVPIndexInfo(), {}, QRV_REPLACE_TABLE, expected.option,
                                   "", true),
              -2);
    EXPECT_THAT(message(), StartsWith(expected.message));
    // A ROLLBACK alone shows that the checks ran ahead of the first DROP. A drop is committed at
    // once, so a failure after it could not bring the table back.
    EXPECT_THAT(statements(), ElementsAre("ROLLBACK"));
  }

  // The prefix is looked up when it is needed, so this takes effect on the manager that already
  // exists.
  unsetenv("QRV_STOGROUP_PREFIX");
  EXPECT_EQ(manager->internalDropTableView(sales(), QRV_PARTINFO_EXISTING_TABLE, sales(), {}), -2);
  EXPECT_THAT(message(), EndsWith(R"(QRV_STOGROUP_PREFIX: "DBA"."TSA")"));
  EXPECT_EQ(manager->internalDropTableView(sales(), QRV_PARTINFO_NONE, tableNamed("OLD", "GONE"), {}), -2);
  EXPECT_THAT(message(), StartsWith("E 4803"));
  EXPECT_EQ(manager->dropTableView({.name = "SALES", .type = 'T', .isPartitioned = true}, true), -2);
  EXPECT_THAT(message(), StartsWith("E 4801"));
  EXPECT_THAT(statements(), IsEmpty());
}

TEST_F(PDbZYVTest, RefusesAPartitioningKeyThatCannotBe) {
  const QRVPTableInfo plain = tableNamed("NEW", "GONE"), nameless = {.isPartitioned = true};
  QRVPIndexInfo key;
  key.isPartitioned = true;
  QRVString clauses;
  const std::pair<const char *, std::function<short()>> refusals[] = {
      {"QRVPDbZYV::getPartitioningKey.  Partitioning keys cannot be queried",
       [&] { return manager->getPartitioningKey(plain, key, true); }},
      {"QRVPDbZYV::getPartitioningKey.  Cannot find",
       [&] { return manager->getPartitioningKey(nameless, key, true); }},
      {"QRVPDbZYV::createPartitioningKey.  Partitioning keys cannot be created",
       [&] { return manager->createPartitioningKey(plain, key, QRV_INDEX_PLAIN); }},
      {"E 4772", [&] { return manager->addCreateIndexInfo(sales(), key, clauses); }},
  };
  for (const auto &[reason, attempt] : refusals) {
    EXPECT_EQ(attempt(), -2);
    EXPECT_THAT(message(), HasSubstr(reason));
  }
  EXPECT_THAT(statements(), IsEmpty());
}

TEST_F(PDbZYVTest, CopiesAPartitionedIndexOnlyToATableWithoutPartitions) {
  run({"CREATE TABLE MINE.NEW (K INTEGER)"});
  QRVPTableInfo table = tableNamed("NEW");
  // alterTable goes by this flag: with it set, PIX is skipped without an error; without it, PIX is
  // copied as an ordinary index, in the group SG and without limit keys.
  table.isPartitioned = true;
  EXPECT_EQ(manager->alterTable(table, {}, "MINE", "SALES", QRV_REPLACE_TABLE, false), 0);
  EXPECT_THAT(statements(), IsEmpty());
  table.isPartitioned = false;
  EXPECT_EQ(manager->alterTable(table, {}, "MINE", "SALES", QRV_REPLACE_TABLE, false), 0);
  EXPECT_THAT(statements().at(0), EndsWith(R"(("K" ASC) USING STOGROUP "SG" BUFFERPOOL BP1 CLOSE YES)"));
}

TEST_F(PDbZYVTest, APrefixOfStorageGroupsCannotChangeTheirQuery) {
  setenv("QRV_STOGROUP_PREFIX", "' OR 1 --", 1);
  QRVPDbManager::Names groups;
  EXPECT_EQ(zyv().getQRVStorageGroups(groups, false), 0);
  EXPECT_THAT(groups, IsEmpty());
  // The quote in the prefix arrives doubled and so stays inside the literal; a single one would
  // end the literal, and OR 1 would match every group. The second pattern holds the first eight of
  // the prefix's nine characters, eight being the length of the names in SYSSTOGROUP.
  EXPECT_THAT(trace(), HasSubstr("SELECT NAME FROM SYSVYK.SYSSTOGROUP WHERE NAME LIKE ''' OR 1 --%'"
                                 " AND NAME NOT LIKE ''' OR 1 -' FOR FETCH ONLY"));
}

// ---- Ranges of partitions ---------------------------------------------------------------------------------

TEST_F(PDbZYVTest, TakesTheValuesOfALimitKeyByTheirTypes) {
  // getNextLimitKey cuts the first value off limitKey and leaves the rest in it. The type decides
  // where a value ends: in "12,50, 3,00" the first comma belongs to the decimal number and the
  // second separates, while in 'O''K,' the comma lies inside the string. Unquoted text is trimmed
  // and put in quotes, with a quote inside it doubled. A lone BIGINT is taken whole, but "1, 2"
  // yields an empty value and stays as it was.
  const struct {
    QRVP_SQL_DATA_TYPE type;
    const char *limitKey, *value, *rest;
  } cases[] = {
      {QRVP_CHARACTER, "'O''K,', 'X'", "'O''K,'", " 'X'"},
      {QRVP_CHARACTER, "'', 'X'", "''", " 'X'"},
      {QRVP_CHARACTER, " ABC , DEF", "'ABC'", " DEF"},
      {QRVP_VARCHAR, "O'K", "'O''K'", ""},
      {QRVP_VARCHAR, "'A,B'", "'A,B'", ""},
      {QRVP_DOUBLE, "+1,5E+01, +2,0E+00", "+1,5E+01", " +2,0E+00"},
      {QRVP_DOUBLE, "+2,0E+00", "+2,0E+00", ""},
      {QRVP_DECIMAL, "12,50, 3,00", "12,50", " 3,00"},
      {QRVP_DECIMAL, "12.50, 3.00", "12.50", " 3.00"},
      {QRVP_SMALLINT, "  ", "", ""},
      {QRVP_BIGINT, "1, 2", "", "1, 2"},
      {QRVP_BIGINT, "7", "7", ""},
  };
  for (const auto &[type, text, value, rest] : cases) {
    QRVPColumnInfo column;
    column.dataType = type;
    QRVString limitKey = text;
    EXPECT_EQ(zyv().getNextLimitKey(column, limitKey), value) << text;
    EXPECT_EQ(limitKey, rest) << text;
  }
}

TEST_F(PDbZYVTest, WordsTheRangeOfAReader) {
  partition({{"K", "A"}}, {"10", "20", "30", "40", "50", "60", "70", "80", "90", "100"});
  // Ten partitions among three readers make 4, 3 and 3, so the borders are the fourth and the
  // seventh limit key, 40 and 70. The last reader has no upper limit, so rows above 100 are read
  // as well. One reader, or a number of 0, gets no clause.
  EXPECT_EQ(clauseOf(3, 0), R"( WHERE  ("K"<=40 ) )");
  EXPECT_EQ(clauseOf(3, 1), R"( WHERE  (("K">40) AND ("K"<=70 )) )");
  EXPECT_EQ(clauseOf(3, 2, "A > 0"), R"( AND  ("K">70 ) )");
  EXPECT_EQ(clauseOf(1, 0) + clauseOf(0, 5), "");
  partition({{"A", "A"}, {"B", "A"}}, {"1, 5", "1, 9", "3, 2", "9, 9"});
  // The limits (1, 5) and (1, 9) agree in A, so A=1 holds on both sides and B decides. Above (3,
  // 2) lies any larger A, or A=3 with a larger B.
  EXPECT_EQ(clauseOf(4, 1), R"( WHERE  (( ("A"=1) AND  ("B">5)) AND ( ("A"=1) AND  ("B"<=9) )) )");
  EXPECT_EQ(clauseOf(4, 3), R"( WHERE  (("A">3) OR ("A"=3 AND "B">2) ) )");
  EXPECT_EQ(rc, 0);

  // A BIGINT cannot be separated from a value after it, so the border "1, 9" is unreadable. It is
  // the upper limit of reader 0 and the lower one of reader 1, which tries both sides. On failure
  // the clause is left as a bare WHERE, so a caller must look at the return code before using it.
  run({"UPDATE SYSVYK.SYSCOLUMNS SET COLTYPE = 'BIGINT' WHERE NAME = 'A'"});
  for (const int32_t reader : {0, 1}) {
    EXPECT_EQ(clauseOf(2, reader), " WHERE ");
    EXPECT_THAT(message(), EndsWith("A limit key is missing or cannot be taken apart."));
  }
  EXPECT_EQ(clauseOf(2, 2), " WHERE ");
  EXPECT_THAT(message(), EndsWith("There is no such reader."));

  // The empty limit key matters just to the readers that border on it: reader 0 ends at 10 and
  // succeeds, reader 1 ends at the gap and reader 2 begins there.
  partition({{"K", "A"}}, {"10", "", "30"});
  EXPECT_EQ(clauseOf(3, 0), R"( WHERE  ("K"<=10 ) )");
  for (const int32_t reader : {1, 2}) {
    EXPECT_EQ(clauseOf(3, reader), " WHERE ");
    EXPECT_EQ(rc, -2);
  }
  partition({{"GONE", "A"}}, {"1", "2"});
  EXPECT_EQ(clauseOf(2, 0), " WHERE ");
  EXPECT_THAT(message(), StartsWith("E 4773"));
  run({"DELETE FROM SYSINDEXES"});
  clauseOf(2, 0);
  EXPECT_EQ(rc, -2);
  EXPECT_THAT(message(), StartsWith("E 4800"));
}

TEST_F(PDbZYVTest, AllReadersTogetherReadEachRowOnce) {
  run(
      {"INSERT INTO MINE.SALES WITH RECURSIVE I(I) AS (SELECT 0 UNION ALL SELECT I + 1 FROM I WHERE I < 80)"
       " SELECT I, I / 9 + 1, I % 9 + 1, NULLIF(I / 9, 0), NULLIF(I % 9, 0) FROM I"});
  // Sorted as text, with 10 before 2, because the rows collected from the readers are sorted as
  // strings.
  const Texts everything = select("SELECT K FROM MINE.SALES ORDER BY K || ''");
  // Null counts as the highest value: with N ascending, the last reader gets 5 to 8 and the nulls,
  // 36 + 9 = 45 rows; descending, the first gets 6 to 8 and the nulls, 27 + 9 = 36. A limit key
  // may have fewer values than the key has columns: in the last case "7, 8" ends reader 0 after
  // the null N, N=8, and N=7 with M up to 8, which is 9 + 9 + 8 = 26 rows. The row with N=7 and a
  // null M goes to reader 1.
  const struct {
    std::vector<std::pair<std::string, std::string>> key;
    Texts limitKeys;
    std::vector<size_t> rowsOfThree;  // readers
  } cases[] = {
      {{{"K", "A"}}, {"9", "19", "29", "39", "49", "59", "69"}, {30, 20, 31}},
      {{{"N", "A"}}, {"2", "4", "6"}, {18, 18, 45}},
      {{{"N", "D"}}, {"6", "4", "2"}, {36, 18, 27}},
      {{{"A", "A"}, {"B", "A"}}, {"3, 5", "6, 2", "9, 9"}, {23, 24, 34}},
      {{{"N", "A"}, {"M", "D"}}, {"3, 5", "3, 2", "6, 2", "8, 1"}, {26, 27, 28}},
      {{{"N", "D"}, {"M", "A"}, {"K", "A"}}, {"7, 3, 66", "7, 8", "4", "2, 2, 0", "1"}, {26, 38, 17}},
  };
  for (const auto &[key, limitKeys, rowsOfThree] : cases) {
    SCOPED_TRACE(key[0].first + " " + limitKeys[0]);
    partition(key, limitKeys);
    // Eight readers outnumber the partitions in each case, so the surplus ones must find nothing,
    // while a single reader works without a clause.
    for (const int32_t readers : {1, 2, 3, 5, 8}) {
      Texts all;
      std::vector<size_t> counts;
      for (int32_t reader = 0; reader < readers; ++reader) {
        const Texts own = select("SELECT K FROM MINE.SALES" + clauseOf(readers, reader));
        all.insert(all.end(), own.begin(), own.end());
        counts.push_back(own.size());
      }
      std::ranges::sort(all);
      EXPECT_EQ(all, everything) << readers << " readers";
      // The union would be right even if one reader took everything, so the shares are checked
      // too.
      if (readers == 3) {
        EXPECT_EQ(counts, rowsOfThree);
      }
    }
  }
}

}  // namespace
