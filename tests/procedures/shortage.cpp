// What becomes of a build when memory or disk space runs out. Each mining function is a row of `builds`.
#include <gmock/gmock.h>

#include <filesystem>
#include <thread>

#include "QRVMsg.h"
#include "fullDisk.h"
#include "platform/cli/client.h"
#include "scarceMemory.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::StartsWith;

using BuildProcedure = int(const void *task, const unsigned char *callId, const char *table,
                           const char *column, const char *idColumn, const char *id, const short *nulls,
                           char *sqlState, const char *, const char *, char *diagText,
                           const void *information);
extern "C" BuildProcedure qrv_spbuildClusModel, qrv_spbuildClasModel, qrv_spbuildRuleModel;

namespace {

// A task on the table DATA: G and A are texts, N is a number.
struct Build {
  const char *name;
  BuildProcedure *procedure;
  const char *modelType;
  const char *settings;  // what follows the LogicalDataSpec in the MiningSettings
};
void PrintTo(const Build &build, std::ostream *out) {
  *out << build.name;
}

const Build builds[] = {
    {"Clusters", qrv_spbuildClusModel, "DM_CLUSTERINGMODEL", "<ClusSettings/>"},
    {"Tree", qrv_spbuildClasModel, "DM_CLASMODEL",
     "<ClasSettings/><FieldUsageEntry field='G' usageType='target'/>"},
};

constexpr const char *withTables = "<TaskControl errorTable='ERRORS' progressTable='PROGRESS'/>";

class Shortage : public RoutineTest, public testing::WithParamInterface<Build> {
protected:
  Shortage() {
    setenv("TMPDIR", folder.path().c_str(), true);
    database.run("PRAGMA synchronous = OFF");
    database.run("CREATE TABLE DATA (G VARCHAR(5), A VARCHAR(5), N INTEGER)");
    database.run(
        "INSERT INTO DATA VALUES ('g', 'x', 1), ('g', 'y', 2), ('g', 'x', 1), ('h', 'x', 8), ('h', 'y', 9),"
        " ('h', 'z', 9), ('i', 'z', 5), ('i', 'x', 4), ('i', 'y', 5)");
    database.run(std::string("CREATE TABLE MODELS (ID VARCHAR(5), MODEL ") + GetParam().modelType + ")");
    database.run(
        "CREATE TABLE ERRORS (CALLID CHAR(19) FOR BIT DATA, RC CHAR(1), SQLSTATE CHAR(5), EXCID INTEGER,"
        " PROCNAME VARCHAR(100), COMPNAME VARCHAR(100), TIMESTMP TIMESTAMP, MESSAGE VARCHAR(1000))");
    database.run(
        "CREATE TABLE PROGRESS (CALLID CHAR(19) FOR BIT DATA, PROCNAME VARCHAR(100), KERNELPHASEID INTEGER,"
        " KERNELPHASE VARCHAR(500), KERNELINFO CLOB(32768), ITERATIONNO INTEGER, PROGRESS REAL,"
        " QUALITYID INTEGER, QUALITYMEASURE VARCHAR(500), QUALITYVALUE REAL, TIMESTMP TIMESTAMP,"
        " MESSAGEID INTEGER, MESSAGE VARCHAR(1000), CANCELREQUEST INTEGER)");
  }
  ~Shortage() override { unsetenv("TMPDIR"); }

  // Builds in the place of an old model, and gives what the server is told. The caller commits whatever that is.
  std::string build(const char *taskControl, long failing = -1,
                    ScarceMemory::Way way = ScarceMemory::FAILS_ONCE) {
    std::string task =
        std::string("<DataMining><MiningTask trainData='D'>") + taskControl +
        "<MiningData name='D' tableName='DATA'><Column name='G' alias='G'/><Column name='A' alias='A'/>"
        "<Column name='N' alias='N'/></MiningData><MiningSettings><LogicalDataSpec>"
        "<MiningField name='G' type='categorical'/><MiningField name='A' type='categorical'/>"
        "<MiningField name='N' type='numerical'/></LogicalDataSpec>" +
        GetParam().settings + "</MiningSettings></MiningTask></DataMining>";
    const auto length = static_cast<uint32_t>(task.size());
    task.insert(0, reinterpret_cast<const char *>(&length), sizeof length);
    const short nulls[6] = {0, -1, 0, 0, 0, 0};
    char sqlState[6] = "00000", diagText[71] = "";
    uint32_t information[77] = {};
    information[65] = 819;

    database.run("DELETE FROM MODELS");
    database.run("INSERT INTO MODELS VALUES ('m', x'00')");
    {
      const ScarceMemory memory(failing, way);
      GetParam().procedure(task.data(), nullptr, "MODELS", "MODEL", "ID", "m", nulls, sqlState, "", "",
                           diagText, information);
      allocations = memory.allocations;
    }
    if (!sqlite3_get_autocommit(database.handle())) database.run("COMMIT");
    return std::string(sqlState) + " " + diagText;
  }

  int64_t number(const std::string &select) {
    int64_t value = -1;
    database.run(select, [&](auto row) { value = std::get<int64_t>(row[0]); });
    return value;
  }
  std::string model() {
    const int64_t bytes = number("SELECT length(MODEL) FROM MODELS");
    return bytes < 0 ? "none" : bytes == 1 ? "old" : "new";
  }

  // A check takes so many points; set SWEEP_POINTS to more than there are allocations, and it takes them all.
  void sweep(ScarceMemory::Way way) {
    const long points = getenv("SWEEP_POINTS") ? atol(getenv("SWEEP_POINTS")) : 40;
    ASSERT_EQ(build(withTables), success);  // loads what a process loads once
    ASSERT_EQ(build(withTables), success);
    const long all = allocations, step = all / points + 1;
    long reported = 0;
    // The end of a call, with the change of the model and the destructors, is looked at more closely.
    for (long failing = 0; failing < all; failing += failing < all * 0.95 ? step : step / 16 + 1) {
      const std::string answer = build(withTables, failing, way);
      SCOPED_TRACE(std::to_string(failing) + " of " + std::to_string(all) + ": " + answer);
      ASSERT_NE(model(), "none");  // a commit that failed may leave the new one for the caller's
      ASSERT_TRUE(answer != success || model() == "new");
      ASSERT_THAT(answer, testing::AnyOf(success, StartsWith("38M0")));
      ASSERT_FALSE(QRVMsg::instanceExists());
      if (answer.starts_with("38M01 S 1003"))
        reported += number("SELECT COUNT(*) FROM ERRORS WHERE EXCID = 1003");
    }
    EXPECT_EQ(reported > 0, way == ScarceMemory::FAILS_ONCE);  // the row needs some memory
    EXPECT_EQ(build(withTables), success);
  }

  const std::string success = "00000 ";
  long allocations = 0;  // of the last build
};

TEST_P(Shortage, OneAllocationThatFailsEndsAtMostItsCall) {
  sweep(ScarceMemory::FAILS_ONCE);
}

TEST_P(Shortage, MemoryThatStaysAwayEndsOnlyItsCall) {
  sweep(ScarceMemory::STAYS_AWAY);
}

// The first call of a process starts the libraries, that of a thread makes its converters.
TEST_P(Shortage, TheFirstCallsLeaveNothingHalfStarted) {
  std::thread([&] {
    const hrx::Database::Loan ownLoan(database);
    for (long failing = 0; failing < 1000; failing += failing / 4 + 1)
      EXPECT_THAT(build("", failing, ScarceMemory::STAYS_AWAY), StartsWith("38M01")) << failing;
    EXPECT_EQ(build(""), success);
  }).join();
}

TEST_P(Shortage, AModelThatTheDiskCannotTakeIsTheFailureOfTheCall) {
  ASSERT_EQ(build(withTables), success);  // the progress table has its pages now
  database.run("CREATE TABLE BALLAST (B BLOB)");
  database.run("INSERT INTO BALLAST VALUES (zeroblob(100000))");  // so has the journal
  database.run(
      "CREATE TRIGGER LARGE AFTER INSERT ON MODELS WHEN length(NEW.MODEL) > 1"
      " BEGIN INSERT INTO BALLAST VALUES (zeroblob(100000)); END");
  const FullDisk full(std::filesystem::file_size(folder / "test.db"));

  EXPECT_THAT(build(withTables), AllOf(StartsWith("38M01 E 2303"), HasSubstr("58030")));  // at the commit
  EXPECT_EQ(model(), "old");
  database.run("PRAGMA cache_size = 2");
  EXPECT_THAT(build(""), AllOf(StartsWith("38M01 E 2303"), HasSubstr("58030")));  // at the insert
  EXPECT_EQ(model(), "old");
}

INSTANTIATE_TEST_SUITE_P(Of, Shortage, testing::ValuesIn(builds));

}  // namespace
