#include <gmock/gmock.h>

#include <cstring>
#include <thread>

#include "platform/cli/client.h"

extern "C" int qrv_spbuildClusModel(const void *task, const unsigned char *callId, const char *table,
                                    const char *column, const char *idColumn, const char *id,
                                    const short *nulls, char *sqlState, const char *, const char *,
                                    char *diagText, const void *information);

namespace {

// All calls are traced in full.
class BuildTest : public RoutineTest {
protected:
  BuildTest() {
    setenv("TMPDIR", folder.path().c_str(), true);
    setenv("QRV_JW_TRACELEVEL", "ALL", true);
  }
  ~BuildTest() override {
    unsetenv("QRV_JW_TRACELEVEL");
    unsetenv("TMPDIR");
  }

  // What the server is told. Without a table every argument is NULL.
  static std::string build(const char *table) {
    std::string task;
    if (table) {
      const std::string name = table;
      task = "<DataMining><MiningTask trainData='D'><MiningData name='D' tableName='" + name +
             "'><Column name='A' alias='A'/></MiningData><MiningSettings><LogicalDataSpec>"
             "<MiningField name='A' type='categorical'/></LogicalDataSpec><ClusSettings/>"
             "</MiningSettings></MiningTask></DataMining>";
      const auto length = static_cast<uint32_t>(task.size());
      task.insert(0, reinterpret_cast<const char *>(&length), sizeof length);
    }
    const short null = table ? 0 : -1, nulls[6] = {null, -1, null, null, null, null};
    const auto text = [&](const char *value) { return table ? value : nullptr; };
    char sqlState[6] = "00000", diagText[71] = "";
    uint32_t information[77] = {};
    information[65] = 819;
    qrv_spbuildClusModel(text(task.data()), nullptr, text("MODELS"), text("MODEL"), text("ID"), table, nulls,
                         sqlState, "", "", diagText, information);
    return std::string(sqlState) + " " + diagText;
  }
};

TEST_F(BuildTest, CallsOnSeveralThreadsLeaveEachOtherAlone) {
  database.run("CREATE TABLE MODELS (ID VARCHAR(20), MODEL DM_CLUSTERINGMODEL)");
  database.run("CREATE TABLE GOOD (A VARCHAR(10))");
  database.run("INSERT INTO GOOD VALUES ('x'), ('x'), ('y'), ('z')");
  database.run("CREATE TABLE CONSTANT (A VARCHAR(10))");
  database.run("INSERT INTO CONSTANT VALUES ('x'), ('x')");
  const auto callOften = [&](const char *table, const char *expected) {
    hrx::Database own(folder / "test.db");
    const hrx::Database::Loan ownLoan(own);
    for (int i = 0; i < 50; ++i) ASSERT_EQ(build(table), expected) << i;
  };
  std::thread good(callOften, "GOOD", "00000 "),
      constant(callOften, "CONSTANT", "38M00 E 3183: No active field is left.");
  good.join();
  constant.join();
}

TEST_F(BuildTest, TracesMissingArgumentsWithoutReadingThem) {
  EXPECT_EQ(build(nullptr), "38M01 E 5400: A required argument is null.");
  std::stringstream trace;
  trace << std::ifstream(folder / "qrvJwTrace.log").rdbuf();
  for (const char *line : {"Null value found at parameter 1\n", "Null value found at parameter 6\n",
                           "Task->Length: 0\n", "TableName   : \n"})
    EXPECT_THAT(trace.str(), testing::HasSubstr(line));
}

}  // namespace
