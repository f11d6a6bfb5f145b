// The procedures that build a model, as the server calls them. What they build is tested from SQL.
#include <thread>

#include "server.h"

namespace {

// Calls the build procedures directly and compares their answers and trace with what is expected.
// The fixture makes the table for the models and two tables to train on; build wraps a table name
// into a task document, passes it through a ServerBlock and returns the SQLSTATE and message. The
// trace collects the steps of successive calls, so a test makes its calls first and then checks
// the order of the lines.
class BuildTest : public TracedRoutineTest {
protected:
  BuildTest() {
    database.run("CREATE TABLE MODELS (ID VARCHAR(20), MODEL DM_CLUSTERINGMODEL)");
    database.run("CREATE TABLE GOOD (A VARCHAR(10))");
    database.run("INSERT INTO GOOD VALUES ('x'), ('x'), ('y'), ('z')");
    // Both rows hold the same value, which makes the build end with message 3183 instead of a
    // model.
    database.run("CREATE TABLE CONSTANT (A VARCHAR(10))");
    database.run("INSERT INTO CONSTANT VALUES ('x'), ('x')");
  }

  // What the server is told of the task to cluster a table.
  static std::string build(const std::string &table, TaskProcedure *procedure = qrv_spbuildClusModel) {
    // The name goes into the XML unescaped, and the settings are those of a clustering whichever
    // procedure is called. The tests of failing runs depend on both.
    const std::string task =
        clobOf("<DataMining><MiningTask trainData='D'><MiningData name='D' tableName='" + table +
               "'><Column name='A' alias='A'/></MiningData><MiningSettings><LogicalDataSpec>"
               "<MiningField name='A' type='categorical'/></LogicalDataSpec><ClusSettings/>"
               "</MiningSettings></MiningTask></DataMining>");
    // The second indicator marks the call id as NULL, to match the nullptr below; the others are
    // 0, present. The table name also serves as the id of the model.
    const short nulls[6] = {0, -1};
    ServerBlock server;
    server.call(procedure, task.data(), nullptr, "MODELS", "MODEL", "ID", table.c_str(), nulls);
    return server.answer();
  }
};

TEST_F(BuildTest, CallsOnSeveralThreadsLeaveEachOtherAlone) {
  const auto callOften = [&](const char *table, const std::string &expected) {
    // A new thread has no connection to lend to the procedures, so each opens its own on the same
    // file.
    hrx::Database own(folder / "test.db");
    const hrx::Database::Loan ownLoan(own);
    for (int i = 0; i < 50; ++i) ASSERT_EQ(build(table), expected) << i;
  };
  // The two expected answers differ, so a message or state that strayed between the threads would
  // fail a comparison.
  std::thread good(callOften, "GOOD", success),
      constant(callOften, "CONSTANT", "38M00 E 3183: No active field is left.");
  // Both must end before the fixture goes, since they use its folder, and destroying a joinable
  // std::thread terminates the process.
  good.join();
  constant.join();
}

TEST_F(BuildTest, TracesTheRoadFromTheTaskToTheStoredModel) {
  EXPECT_EQ(build("GOOD"), success);
  expectTraceInOrder({"Stored Precedure: qrv_spbuildClusModel\n", "Null value found at parameter 2\n",
                      "Id          : GOOD\n", "The new task object was created successfully.\n",
                      "Entering run() method of QRVDMClusTask...\n",
                      "Create a new QRVDemoClusteringParameters object...\n",
                      "clustering parameter object was created successfully...\n",
                      "checking clustering parameters...\n", "Calling the clustering kernel...\n",
                      "The mining run completed successfully...\n", "QRVDMClusTask::run() clean up...\n",
                      "the model was written into the database.\n", "Leaving qrv_spbuildClusModel\n"});
}

TEST_F(BuildTest, TracesTheStepAtWhichARunFails) {
  build("CONSTANT");
  // The task holds ClusSettings, so neither the tree nor the rule procedure gets its parameters
  // from it.
  build("GOOD", qrv_spbuildClasModel);
  build("GOOD", qrv_spbuildRuleModel);
  // The quote ends the attribute early, as tableName=''', so the document is no longer well-formed
  // and parsing fails.
  build("'", qrv_spbuildRuleModel);
  expectTraceInOrder({"The mining run was not successful...\n", "QRVStpManager: run was not successful...\n",
                      "Create a new QRVTreeClassifParameters object...\n",
                      "could not create a new parameter object\n", "Leaving QRVDMClasTask::run()...\n",
                      "Create a new QRVAssocSeqPatParameters object...\n",
                      "Leaving QRVDMRuleTask::run()...\n", "could not parse the association task...\n"});
}

TEST_F(BuildTest, TracesMissingArgumentsWithoutReadingThem) {
  // Every indicator is -1 and every pointer null, so reading an argument despite its indicator
  // would crash here.
  const short nulls[6] = {-1, -1, -1, -1, -1, -1};
  ServerBlock server;
  server.call(qrv_spbuildClusModel, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nulls);
  EXPECT_EQ(server.answer(), "38M01 E 5400: A required argument is NULL: does its subquery find a row?");
  expectTraceInOrder({"Null value found at parameter 1\n", "Null value found at parameter 6\n",
                      "Task->Length: 0\n", "TableName   : \n"});
}

}  // namespace
