/*
 * Checks how indexes and primary keys are made for an output table, either copied from another
 * table through alterTable or created singly through createIndex. The catalog supplies the
 * properties of a copied index, and the dialect decides which of them reach the statement. A set
 * of copied indexes is kept whole or not at all, and new names must avoid those already taken.
 * Calls made without a commit leave it to the test to roll back.
 */
#include "dbmanager/manager.h"
#include "failingCall.h"

namespace {

class PCreateIndexTest : public ManagerTest {
protected:
  PCreateIndexTest() {
    run({"CREATE TABLE MINE.SALES (ID INTEGER, SEQ INTEGER, NOTE INTEGER, MORE INTEGER)",
         "CREATE TABLE MINE.OUT1 (ID INTEGER, SEQ INTEGER, NOTE INTEGER)"});
  }

  short copyIndexes(bool commit, QRV_OutputOption option = QRV_REPLACE_TABLE) {
    return manager->alterTable(table, {"ID", "SEQ", "NOTE"}, "MINE", "SALES", option, commit);
  }
  Texts indexesOfOutput() {
    return select("SELECT NAME FROM SYSVYK.SYSINDEXES WHERE TBNAME = 'OUT1' ORDER BY 1");
  }

  QRVPTableInfo table = tableNamed("OUT1");
};

TEST_F(PCreateIndexTest, CopiesAnIndexWithTheOptionsThatTheServerHas) {
  // UNFIT needs MORE, a column that OUT1 lacks, so no statement is expected for it.
  run({"CREATE INDEX MINE.IX ON SALES (ID, SEQ DESC, NOTE)", "CREATE INDEX MINE.UNFIT ON SALES (ID, MORE)"});
  for (const std::string catalog : {"SYSCAT.INDEXES", "SYSVYK.SYSINDEXES"}) {
    freeze(catalog);
    run({"UPDATE " + catalog +
         " SET UNIQUE_COLCOUNT = 2, UNIQUERULE = 'P', INDEXTYPE = 'CLUS', PCTFREE = 20, MINPCTUSED = 5"});
  }
  const std::string index = R"(CREATE UNIQUE INDEX "MINE"."IX_1" ON "MINE"."OUT1" ("ID" ASC, "SEQ" DESC)";
  const std::string options = R"() INCLUDE ( "NOTE" ) CLUSTER  PCTFREE 20)";
  // Two of the three columns are unique. Where the dialect has INCLUDE, ID and SEQ form the key
  // and NOTE is merely included; elsewhere NOTE becomes a third key column, in the index and in
  // the primary key alike.
  const struct {
    const QRVPDbDialect &dialect;
    std::string rest, key;
  } cases[] = {
      {version6, options + " MINPCTUSED 5 ALLOW REVERSE SCANS ", R"(ADD PRIMARY KEY ("ID", "SEQ"))"},
      {version52, options, R"(ADD PRIMARY KEY ("ID", "SEQ"))"},
      {version5, R"(, "NOTE" ASC))", R"(ADD PRIMARY KEY ("ID", "SEQ", "NOTE"))"},
      {parallel12, R"(, "NOTE" ASC))", R"(PRIMARY KEY ("ID", "SEQ", "NOTE"))"},
  };
  for (const auto &[dialect, rest, key] : cases) {
    // Removes the index made with the previous dialect; otherwise the name IX_1 would be taken and
    // the next copy would get another number.
    manager->doRollback();
    use(dialect);
    EXPECT_EQ(copyIndexes(false), 0);
    EXPECT_THAT(statements(), ElementsAre(index + rest, R"(ALTER TABLE "MINE"."OUT1" )" + key));
  }

  manager->doRollback();
  run({"UPDATE SYSCAT.INDEXES SET REVERSE_SCANS = 'N'"});
  use(version6);
  EXPECT_EQ(copyIndexes(false), 0);
  EXPECT_THAT(statements().front(), EndsWith(" MINPCTUSED 5 DISALLOW REVERSE SCANS "));
}

TEST_F(PCreateIndexTest, CopiesAllIndexesOrNone) {
  for (const std::string name : {"A", "B", "C", "D", "E"})
    run({"CREATE INDEX MINE." + name + " ON SALES (ID)"});
  // This table occupies the name that the copy of C would get. A and B must vanish again when C
  // fails, and the result is the warning 1, not -2.
  run({"CREATE TABLE MINE.C_1 (IN_THE_WAY INTEGER)"});
  reportIntoErrorTable();
  EXPECT_EQ(copyIndexes(true), 1);
  EXPECT_EQ(message(), "W 2321: An index could not be created: C_1 on MINE.OUT1");
  EXPECT_THAT(indexesOfOutput(), IsEmpty());

  run({"DROP TABLE MINE.C_1"});
  refuseCommit();
  EXPECT_EQ(copyIndexes(true), -2);
  // Appending leaves the indexes alone: the call succeeds and creates none.
  EXPECT_EQ(copyIndexes(true, QRV_APPEND_TO_TABLE), 0);
  EXPECT_THAT(indexesOfOutput(), IsEmpty());
  EXPECT_EQ(copyIndexes(true), 0);
  EXPECT_THAT(indexesOfOutput(), ElementsAre("A_1", "B_1", "C_1", "D_1", "E_1"));
}

TEST_F(PCreateIndexTest, APrimaryKeyIsCreatedWhollyOrNotAtAllWhenACallOfTheServerFails) {
  reportIntoErrorTable();
  QRVPDbManager::Names taken = {"IX"};
  QRVPIndexInfo index;
  index.name = "KEY";
  index.columns = {{"ID", "ASC"}};
  index.isUnique = index.isPrimaryKey = true;
  for (const char *call : {"SQLAllocStmt", "SQLExecDirect"}) {
    // Lets 0, 1, 2 and more calls pass before one fails, until a round meets no failure. Each step
    // of the creation is thus hit once, without the test knowing their number.
    for (int passing = 0;; ++passing) {
      const FailingCall failing(call, passing);
      rc = manager->createIndex(table, index, taken);
      ASSERT_EQ(rc, failing.hasFailed() ? -2 : 0) << call << passing;
      manager->doRollback();
      if (rc == 0) break;
      EXPECT_THAT(indexesOfOutput(), IsEmpty()) << call << passing;
    }
  }
}

TEST_F(PCreateIndexTest, NeverUsesANameTwice) {
  QRVPDbManager::Names taken;
  QRVPIndexInfo index;
  index.name = "IX";
  // An index without columns is refused.
  EXPECT_EQ(manager->createIndex(table, index, taken), -2);
  EXPECT_THAT(message(), StartsWith("E 4772"));
  index.columns = {{"ID", "ASC"}};
  for (int i = 0; i < 2; ++i) {
    index.name = "NEW";
    EXPECT_EQ(manager->createIndex(table, index, taken), 0);
  }
  EXPECT_THAT(indexesOfOutput(), ElementsAre("NEW", "NEW_1"));

  // The first call already adds a number, so the tenth name ends in _10. Longer names are cut to
  // make room: 16 characters shrink to 15 plus _10, which makes 18, while 20 shrink to 17 plus _10
  // and stay at 20.
  const std::pair<QRVString, const char *> cases[] = {
      {"IDX", "IDX_10"},
      {"SIXTEEN_LETTERS6", "SIXTEEN_LETTERS_10"},
      {"TWENTY_LETTERS_LONG0", "TWENTY_LETTERS_LO_10"},
      {"ÄÖÜ", "ÄÖÜ_10"},
  };
  for (const auto &[wanted, tenth] : cases) {
    for (int i = 0; i < 10; ++i) {
      QRVString name = wanted;
      QRVPDbManager::createUniqueName(taken, name);
      taken.push_back(name);
    }
    EXPECT_EQ(taken.back(), tenth);
  }
}

}  // namespace
