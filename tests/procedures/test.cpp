// What the procedures write into the trace. What they do is tested from SQL.
#include <cstring>
#include <thread>

#include "messaging/messaging.h"

using Text = const char *;
// Calls the procedures directly and looks for their steps, in order, in the trace that they write.
// The fixture directs the logs into its own folder, stores one description of data and holds the
// buffers that the server would pass: SQLSTATE, message and information block. These declarations
// have to match the definitions exactly, since names with C linkage carry no parameter types and
// the linker would not notice a difference.
extern "C" int qrv_sptestClasInputModelT(Text, Text, Text, Text, Text, Text, Text, Text, Text, Text, Text,
                                         Text, const short *nulls, char *sqlState, Text, Text, char *diagText,
                                         const void *information);
// The first four texts locate the task and the last four the model, each as table, column, id
// column and id.
extern "C" int qrv_spbuildClusModelT(Text, Text, Text, Text, Text, Text, Text, Text, const short *nulls,
                                     char *sqlState, Text, Text, char *diagText, const void *information);
// The indicators are not const here, because the call also sets the one of the description.
extern "C" int qrv_spgetMiningData(Text, char *description, short *nulls, char *sqlState, Text, Text,
                                   char *diagText, const void *information);
extern "C" int qrv_spCancelRequest(Text, const unsigned char *callId, const short *nulls, char *sqlState,
                                   Text, Text, char *diagText, const void *information);
extern "C" int qrv_spSetenv(Text, Text, const short *nulls, char *sqlState, Text, Text, char *diagText,
                            const void *information);

namespace {

class TaskProcedureTest : public RoutineTest {
protected:
  TaskProcedureTest() {
    setenv("TMPDIR", folder.path().c_str(), true);
    setenv("QRV_JW_TRACELEVEL", "ALL", true);
    // Element 65 lies at byte 65 * 4 = 260, where the procedures find the code page; the trace
    // shows it as CCSID.
    information[65] = 1208;
    database.run("CREATE TABLE DOCUMENTS (ID VARCHAR(9), DATA DM_MININGDATA)");
    database.run(
        "INSERT INTO DOCUMENTS VALUES ('data', '<MiningData tableName=\"T\"><Column name=\"A\" "
        "alias=\"A\"/></MiningData>')");
  }
  // The environment outlives the fixture, so without this later tests would go on tracing into its
  // folder.
  ~TaskProcedureTest() override {
    unsetenv("QRV_JW_TRACELEVEL");
    unsetenv("TMPDIR");
  }

  void expectTraceInOrder(std::initializer_list<std::string> lines) {
    expectInOrder(contentOf(folder / "qrvJwTrace.log"), lines);
  }

  // Zero means present. Twelve are enough for the longest call, and the shorter ones use the first
  // few.
  const short nulls[12] = {};
  // Not reset between the calls of a test, so a message stays until something overwrites it.
  char sqlState[6] = "00000", diagText[71] = "";
  uint32_t information[77] = {};
};

TEST_F(TaskProcedureTest, ATestTellsItsArgumentsAndItsSteps) {
  // The description is found and read, but nothing here creates TREES, so the run ends at the
  // input model.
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
  // DOCUMENTS has no row 'none', so the call fails before there is a task to run.
  qrv_spbuildClusModelT("DOCUMENTS", "DATA", "ID", "none", "MODELS", "MODEL", "ID", "1", nulls, sqlState, "",
                        "", diagText, information);
  expectTraceInOrder({"Could not read the task from database...12.. 38M01  E 2355: "});
}

TEST_F(TaskProcedureTest, TheDescriptionOfATableTellsItsStepsAndTheCatalogQuery) {
  // Four bytes for the length of the CLOB and 153600 for its text.
  std::vector<char> clob(153604);
  short nullsOfCall[2] = {};
  const auto describe = [&](const char *table) {
    return qrv_spgetMiningData(table, clob.data(), nullsOfCall, sqlState, "", "", diagText, information);
  };
  EXPECT_EQ(describe("DOCUMENTS"), 0);
  EXPECT_EQ(describe("NONE"), -1);
  // Only the pointer is null, as nothing here sets the indicator of the table. The trace counts
  // this parameter from 0, whereas the build procedures count from 1.
  EXPECT_EQ(describe(nullptr), 0);
  // Joined at once, because the thread writes into the same buffers as the calls before it.
  std::thread([&] { EXPECT_EQ(describe("DOCUMENTS"), -1); }).join();  // without a caller's connection
  expectTraceInOrder(
      {"Entering qrv_spgetMiningData\n", "CCSID    : 1208\n", "TableName: DOCUMENTS\n",
       "Searching the columns of table DOCUMENTS ...\n", "getAllColumnNames begin.\n",
       "SELECT statement being issued:\n", "FROM SYSVYK.SYSCOLUMNS",
       "column pColumn:ID pType:VARCHAR length:9 scale:0\n",
       "column pColumn:DATA pType:STRUCT pUdt:DM_MININGDATA pUdtSchema:", "getAllColumnNames end.\n",
       "Leaving qrv_spgetMiningData\n", "Cannot use table NONE...\n", "Null value found at parameter 0\n",
       "Cannot create store procedure manager\n"});
}

TEST_F(TaskProcedureTest, ACancelRequestTellsItsArguments) {
  const unsigned char id[19] = {0x0A, 0xF1};
  // The cast gives both elements the same type, without which the list could not be deduced.
  for (const unsigned char *callId : {id, static_cast<const unsigned char *>(nullptr)})
    qrv_spCancelRequest("PROGRESS", callId, nulls, sqlState, "", "", diagText, information);
  // Each byte becomes two digits, with a leading zero: 0A and F1, then 17 zero bytes as 34 zeros.
  expectTraceInOrder({"Calling qrv_spCancelRequest with 1. progress table PROGRESS\n",
                      "with 2. callid 0AF1" + std::string(34, '0') + "\n", "with 2. callid NULL\n"});
}

TEST_F(TaskProcedureTest, AControlProcedureThatCannotStartSaysSoBehindTheReason) {
  // This thread has no connection either. The caller is told only the general message 1070, while
  // the error log has the reason, 1052, before it.
  std::thread([&] {
    qrv_spCancelRequest("PROGRESS", nullptr, nulls, sqlState, "", "", diagText, information);
  }).join();
  EXPECT_STREQ(sqlState, "38M01");
  EXPECT_THAT(diagText, testing::StartsWith("E 1070: "));
  expectInOrder(contentOf(folder / "qrvJwError.log"), {"E 1052: ", "E 1070: "});

  *diagText = '\0';
  // On the main thread there is a connection, so now it is the code page that prevents the start.
  // The message was emptied first, or that of the previous call would satisfy the check.
  information[65] = 999999;  // no code page
  qrv_spSetenv("QRV_TEST", "1", nulls, sqlState, "", "", diagText, information);
  EXPECT_THAT(diagText, testing::StartsWith("E 1070: "));
}

}  // namespace
