// What the procedures that run a task write into the trace. What they do is tested from SQL.
#include <cstring>

#include "messaging/messaging.h"

using Text = const char *;
extern "C" int qrv_sptestClasInputModelT(Text, Text, Text, Text, Text, Text, Text, Text, Text, Text, Text,
                                         Text, const short *nulls, char *sqlState, Text, Text, char *diagText,
                                         const void *information);
extern "C" int qrv_spbuildClusModelT(Text, Text, Text, Text, Text, Text, Text, Text, const short *nulls,
                                     char *sqlState, Text, Text, char *diagText, const void *information);

namespace {

class TaskProcedureTest : public RoutineTest {
protected:
  TaskProcedureTest() {
    setenv("TMPDIR", folder.path().c_str(), true);
    setenv("QRV_JW_TRACELEVEL", "ALL", true);
    information[65] = 1208;
    database.run("CREATE TABLE DOCUMENTS (ID VARCHAR(9), DATA DM_MININGDATA)");
    database.run(
        "INSERT INTO DOCUMENTS VALUES ('data', '<MiningData tableName=\"T\"><Column name=\"A\" "
        "alias=\"A\"/></MiningData>')");
  }
  ~TaskProcedureTest() override {
    unsetenv("QRV_JW_TRACELEVEL");
    unsetenv("TMPDIR");
  }

  void expectTraceInOrder(std::initializer_list<const char *> lines) {
    const std::string trace = contentOf(folder / "qrvJwTrace.log");
    size_t place = 0;
    for (const char *line : lines) {
      place = trace.find(line, place);
      ASSERT_NE(place, std::string::npos) << line;
    }
  }

  const short nulls[12] = {};
  char sqlState[6] = "00000", diagText[71] = "";
  uint32_t information[77] = {};
};

TEST_F(TaskProcedureTest, ATestTellsItsArgumentsAndItsSteps) {
  qrv_sptestClasInputModelT("DOCUMENTS", "DATA", "ID", "data", "TREES", "TREE", "NAME", "oak", "RESULTS",
                            "RESULT", "NUMBER", "1", nulls, sqlState, "", "", diagText, information);
  EXPECT_THAT(diagText, testing::StartsWith("E 1800: "));
  expectTraceInOrder({"Calling QRVStpManager::stpInit()", "Database descriptor successfully created.",
                      "CCSID    : 1208\n", "TaskId       : data\n", "TableName: RESULTS\n", "Id       : 1\n",
                      "InputTable: TREES\n", "InputId       : oak\n", "getting first column name: A\n",
                      "QRVDMClasTestTask:: after getMiningData 0\n", "QRVDMClasTestTask:: after buildXML\n",
                      "The new clas test task object", "Entering run() methode of QRVDMClasTestTask...",
                      "could not create an Headedmodel from given input model...\n",
                      "The error was rc = -2\n", "Leaving QRVDMClasTestTask::run()...\n",
                      "Leaving qrv_sptestClasInputModelT\n"});
}

TEST_F(TaskProcedureTest, AClusteringWhoseTaskIsMissingTracesItsAnswer) {
  qrv_spbuildClusModelT("DOCUMENTS", "DATA", "ID", "none", "MODELS", "MODEL", "ID", "1", nulls, sqlState, "",
                        "", diagText, information);
  expectTraceInOrder({"Could not read the task from database...12.. 38M01  E 2355: "});
}

}  // namespace
