// What becomes of a call when memory or disk space runs out. Each kind of task is a row of `tasks`; the table
// function follows.
#include <gmock/gmock.h>

#include <filesystem>
#include <thread>

#include "QRVMsg.h"
#include "fullDisk.h"
#include "messaging/reportTables.h"
#include "scarceMemory.h"
#include "server.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::StartsWith;

namespace {

// All on the table DATA: G and A are texts, N is a number.
struct Task {
  const char *name;
  TaskProcedure *procedure;
  const char *modelType;
  std::string start, rest;  // of its document; the TaskControl stands between them
};
void PrintTo(const Task &task, std::ostream *out) {
  *out << task.name;
}

std::string data(const std::string &name) {
  return "<MiningData name='" + name +
         "' tableName='DATA'><Column name='G' alias='G'/><Column name='A' alias='A'/>"
         "<Column name='N' alias='N'/></MiningData>";
}
const std::string fields =
    "<LogicalDataSpec><MiningField name='G' type='categorical'/><MiningField name='A' type='categorical'/>"
    "<MiningField name='N' type='numerical'/></LogicalDataSpec>";
const std::string fieldsWithKinds =
    "<LogicalDataSpec><NameMapping name='names' tableName='KINDS' valueCol='A' displayValueCol='KIND'/>"
    "<Taxonomy name='kinds'><CategoryMap name='1' mapType='non-recursive' tableName='KINDS' childCol='A'"
    " parentCol='KIND'/></Taxonomy><MiningField name='G' type='categorical'/>"
    "<MiningField name='A' type='categorical'><CategoricalProperties nameMapping='names' taxonomy='kinds'/>"
    "</MiningField></LogicalDataSpec>";
std::string settings(const std::string &content) {
  return "<MiningSettings>" + content + "</MiningSettings></MiningTask>";
}

const Task tree = {"Tree", qrv_spbuildClasModel, "DM_CLASMODEL", "<MiningTask trainData='D' validData='V'>",
                   data("D") + data("V") +
                       settings(fields + "<ClasSettings/>"
                                         "<FieldUsageEntry field='G' usageType='target'/>")};
const Task tasks[] = {
    {"Clusters", qrv_spbuildClusModel, "DM_CLUSTERINGMODEL", "<MiningTask trainData='D'>",
     data("D") + settings(fields + "<ClusSettings/>")},
    tree,
    {"Rules", qrv_spbuildRuleModel, "DM_RULEMODEL", "<MiningTask trainData='D'>",
     data("D") + settings(fieldsWithKinds +
                          "<RuleSettings minSupport='30'/><FieldUsageEntry field='G' usageType='group'/>"
                          "<FieldUsageEntry field='A' usageType='item'/>")},
    {"TreeTest", qrv_sptestClasModel, "DM_CLASTESTRESULT", "<ClasTestTask>",
     data("D") + fields +
         "<ModelLocator tableName='TREES' modelCol='MODEL' idCol='ID' id='m'/></ClasTestTask>"},
};

constexpr const char *withTables = "<TaskControl errorTable='ERRORS' progressTable='PROGRESS'/>";

class ShortageTest : public RoutineTest {
protected:
  ShortageTest() {
    setenv("TMPDIR", folder.path().c_str(), true);
    database.run("PRAGMA synchronous = OFF");
    database.run("CREATE TABLE DATA (G VARCHAR(5), A VARCHAR(5), N INTEGER)");
    database.run(  // so many that a tree splits by both fields
        "INSERT INTO DATA SELECT R.* FROM (VALUES ('g', 'x', 1), ('g', 'y', 2), ('g', 'z', 1), ('h', 'x', 8),"
        " ('h', 'y', 9), ('i', 'z', 8), ('i', 'z', 9)) R, (VALUES (1), (2), (3), (4), (5), (6))");
    database.run("CREATE TABLE KINDS (A VARCHAR(5), KIND VARCHAR(5))");
    database.run("INSERT INTO KINDS VALUES ('x', 'early'), ('y', 'late'), ('z', 'late')");
    database.run("CREATE TABLE TREES (ID VARCHAR(5), MODEL DM_CLASMODEL)");
    database.run(createErrorTable);
    database.run(createProgressTable);
  }
  ~ShortageTest() override { unsetenv("TMPDIR"); }

  // Runs a task for the row 'm' of a table, and gives what the server is told. The caller commits whatever that is.
  std::string run(const Task &task, const char *table, const char *taskControl, long failing = -1,
                  ScarceMemory::Way way = ScarceMemory::FAILS_ONCE) {
    const std::string clob = clobOf("<DataMining>" + task.start + taskControl + task.rest + "</DataMining>");
    const short nulls[6] = {0, -1, 0, 0, 0, 0};
    ServerBlock server;
    {
      const ScarceMemory memory(failing, way);
      server.call(task.procedure, clob.data(), nullptr, table, "MODEL", "ID", "m", nulls);
      allocations = memory.allocations;
    }
    if (!sqlite3_get_autocommit(database.handle())) database.run("COMMIT");
    return server.answer();
  }
  void storeTree() { ASSERT_EQ(run(tree, "TREES", ""), success); }

  // Which allocations of a call like the last one are to fail. A check takes some; with SWEEP_POINTS above their
  // number it takes them all. The end, with the change of the model and the destructors, is looked at more closely.
  std::vector<long> sweepPoints() const {
    const long points = getenv("SWEEP_POINTS") ? atol(getenv("SWEEP_POINTS")) : 12;
    const long step = allocations / points + 1;
    std::vector<long> numbers;
    for (long next = 0; next < allocations; next += next < allocations * 0.95 ? step : step / 16 + 1)
      numbers.push_back(next);
    return numbers;
  }

  long allocations = 0;  // of the last call
};

// ---- Tasks ------------------------------------------------------------------------------------------------

class Shortage : public ShortageTest, public testing::WithParamInterface<Task> {
protected:
  Shortage() {
    database.run(std::string("CREATE TABLE MODELS (ID VARCHAR(5), MODEL ") + GetParam().modelType + ")");
  }
  void SetUp() override {
    if (GetParam().procedure == qrv_sptestClasModel) storeTree();
  }

  // In the place of an old model.
  std::string build(const char *taskControl, long failing = -1,
                    ScarceMemory::Way way = ScarceMemory::FAILS_ONCE) {
    database.run("DELETE FROM MODELS");
    database.run("INSERT INTO MODELS VALUES ('m', x'00')");
    return run(GetParam(), "MODELS", taskControl, failing, way);
  }

  std::string text(const std::string &select) {
    std::string value = "none";
    database.run(select, [&](auto row) { value = std::get<std::string>(row[0]); });
    return value;
  }
  // The end of a model has the checksum of its document.
  std::string model() {
    return text("SELECT iif(MODEL = x'00', 'old', hex(substr(MODEL, -32))) FROM MODELS");
  }

  void sweep(ScarceMemory::Way way) {
    ASSERT_EQ(build(withTables), success);  // loads what a process loads once
    ASSERT_EQ(build(withTables), success);
    const std::string whole = model();
    bool isReported = false;
    for (const long failing : sweepPoints()) {
      const std::string answer = build(withTables, failing, way);
      SCOPED_TRACE(std::to_string(failing) + ": " + answer);
      ASSERT_THAT(model(), testing::AnyOf("old", whole));  // a commit that failed leaves it for the caller's
      ASSERT_TRUE(answer != success || model() == whole);
      ASSERT_THAT(answer, testing::AnyOf(success, StartsWith("38M0")));
      ASSERT_FALSE(QRVMsg::instanceExists());
      ASSERT_EQ(text("SELECT KERNELINFO FROM PROGRESS WHERE KERNELINFO NOT LIKE '%</KernelInfo>'"), "none");
      if (answer.starts_with("38M01 S 1003") && text("SELECT RC FROM ERRORS WHERE EXCID = 1003") == "S")
        isReported = true;
    }
    EXPECT_EQ(isReported, way == ScarceMemory::FAILS_ONCE);  // the row needs some memory
    EXPECT_EQ(build(withTables), success);
  }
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

INSTANTIATE_TEST_SUITE_P(Of, Shortage, testing::ValuesIn(tasks));

TEST_F(ShortageTest, ATaskWithoutMemoryForItsErrorObjectIsRefused) {
  const Task empty = {"Empty", qrv_spbuildClasModel, "", "", ""};  // which makes the calls short
  const auto answer = [&](long failing) { return run(empty, "TREES", "", failing); };
  answer(-1);  // loads what a process loads once
  long failing = 0;
  while (!answer(failing).starts_with("38M01 E 1076")) ASSERT_LT(failing++, allocations);
}

// ---- The table function -----------------------------------------------------------------------------------

class ShortageOfApply : public ShortageTest, public testing::WithParamInterface<ScarceMemory::Way> {
protected:
  // One statement over two rows: the classes that it gives, or the answer of the step that fails.
  std::string apply(long failing = -1) {
    const Text records[] = {R"(<row><column name="A">x</column><column name="N">1</column></row>)",
                            R"(<row><column name="N">9</column><column name="A">z</column></row>)"};
    enum Step : int32_t { OPEN, FETCH, CLOSE };
    ServerBlock server;
    char classes[std::size(records) + 1] = "";
    void *scratchpad = nullptr;
    const auto call = [&](int32_t step, size_t row) {
      short nulls[7] = {};
      double confidence = 0;
      qrvTreeClassApply("TREES", "MODEL", "ID", "m", records[row], classes + row, &confidence, nulls,
                        server.sqlState, "", "", server.diagText, server.information, &scratchpad, &step);
      return std::string_view(server.sqlState) == "00000";
    };
    {
      const ScarceMemory memory(failing, GetParam());
      if (call(OPEN, 0)) {
        for (size_t row = 0; row < std::size(records) && call(FETCH, row);) ++row;
        call(CLOSE, 0);
      }
      allocations = memory.allocations;
    }
    EXPECT_EQ(scratchpad, nullptr);
    return server.answer() == success ? classes : server.answer();
  }
};

TEST_P(ShortageOfApply, EndsAtMostItsStatement) {
  storeTree();
  ASSERT_EQ(apply(), "gi");
  for (const long failing : sweepPoints()) {
    ASSERT_THAT(apply(failing), testing::AnyOf("gi", StartsWith("38M01 S 1003"), StartsWith("38M01 E ")))
        << failing;
    ASSERT_FALSE(QRVMsg::instanceExists()) << failing;
  }
  EXPECT_EQ(apply(), "gi");
}

INSTANTIATE_TEST_SUITE_P(When, ShortageOfApply,
                         testing::Values(ScarceMemory::FAILS_ONCE, ScarceMemory::STAYS_AWAY));

}  // namespace
