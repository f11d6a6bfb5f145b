// What the procedures write into the trace; those that build a model are in build.cpp. What they do is tested
// from SQL.
#include <thread>

#include "server.h"

namespace {

// Gives each test a DOCUMENTS table whose one row, data, describes a table T with column A. A call
// that names this row gets past the read of its task and a call that names none does not, so the
// id decides how far a procedure comes.
class TaskProcedureTest : public TracedRoutineTest {
protected:
  TaskProcedureTest() {
    database.run("CREATE TABLE DOCUMENTS (ID VARCHAR(9), DATA DM_MININGDATA)");
    database.run(
        "INSERT INTO DOCUMENTS VALUES ('data', '<MiningData tableName=\"T\"><Column name=\"A\" "
        "alias=\"A\"/></MiningData>')");
  }

  // Indicators in which 0 marks a value as present. The longest call below passes twelve values,
  // and the shorter ones share the array; a call with more values needs a longer array.
  const short nulls[12] = {};
  ServerBlock server{1208};
};

TEST_F(TaskProcedureTest, ATestTellsItsArgumentsAndItsSteps) {
  // The task exists, but this fixture creates no table TREES. The trace therefore runs through
  // reading and building the task and into run(), which ends with -2 where it needs the input
  // model.
  server.call(qrv_sptestClasInputModelT, "DOCUMENTS", "DATA", "ID", "data", "TREES", "TREE", "NAME", "oak",
              "RESULTS", "RESULT", "NUMBER", "1", nulls);
  EXPECT_THAT(server.diagText, testing::StartsWith("E 1800: "));
  expectTraceInOrder({"Calling QRVStpManager::stpInit()", "Database descriptor successfully created.",
                      "CCSID    : 1208\n", "TaskId       : data\n", "TableName: RESULTS\n", "Id       : 1\n",
                      "InputTable: TREES\n", "InputId       : oak\n", "getting first column name: A\n",
                      "QRVDMClasTestTask:: after getMiningData 0\n", "QRVDMClasTestTask:: after buildXML\n",
                      "The new clas test task object", "Entering run() methode of QRVDMClasTestTask...",
                      "could not create an Headedmodel from given input model...\n",
                      "The error was rc = -2\n", "Leaving QRVDMClasTestTask::run()...\n",
                      "Leaving qrv_sptestClasInputModelT\n"});
}

TEST_F(TaskProcedureTest, TheTreeOfATestIsToldAfterThePlaceOfItsResult) {
  // The six characters of this text show up in the trace as its length. They cannot be parsed, but
  // by then the arguments have been traced, so a refused call still tells where its result was to
  // go.
  server.call(qrv_sptestClasInputModel, clobOf("no XML").data(), "TREES", "TREE", "NAME", "oak", "RESULTS",
              "RESULT", "NUMBER", "1", nulls);
  EXPECT_THAT(server.diagText, testing::StartsWith("E 1076: "));
  expectTraceInOrder({"MinDat->data  : no XML\n", "MinDat->Length: 6\n", "TableName     : RESULTS\n",
                      "InputTable    : TREES\n", "Creating a new task object...\n",
                      "Parsing QRVDMMiningData object...\n", "Leaving qrv_sptestClasInputModel\n"});
}

// No row has the id none, so the read returns -2 and the trace goes from that status to the end of
// the procedure.
TEST_F(TaskProcedureTest, TheReadOfATaskTellsItsStatus) {
  const unsigned char id[19] = {};
  server.call(qrv_sptestClasModelTC, "DOCUMENTS", "DATA", "ID", "none", id, "RESULTS", "RESULT", "ID", "1",
              nulls);
  expectTraceInOrder({"TaskId       : none\n", "TableName: RESULTS\n", "readLOBIntoBuffer being executed \n",
                      "readLOBIntoBuffer executed with rc = -2\n",
                      "Could not read the task from database...\n", "Leaving qrv_sptestClasModelTC\n"});
}

TEST_F(TaskProcedureTest, AClusteringWhoseTaskIsMissingTracesItsAnswer) {
  server.call(qrv_spbuildClusModelT, "DOCUMENTS", "DATA", "ID", "none", "MODELS", "MODEL", "ID", "1", nulls);
  // One line holds the reason and the answer to the caller, the SQL state 38M01 followed by the
  // message.
  expectTraceInOrder({"Could not read the task from database...12.. 38M01  E 2355: "});
}

TEST_F(TaskProcedureTest, TheDescriptionOfATableTellsItsStepsAndTheCatalogQuery) {
  std::vector<char> clob(153604);
  short nullsOfCall[2] = {};
  const auto describe = [&](const char *table) {
    return server.call(qrv_spgetMiningData, table, clob.data(), nullsOfCall);
  };
  EXPECT_EQ(describe("DOCUMENTS"), 0);
  EXPECT_EQ(describe("NONE"), -1);
  // A null name returns 0 like a good table, while an unknown table returns -1. The trace tells
  // the null name apart by its parameter number.
  EXPECT_EQ(describe(nullptr), 0);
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
  // Nineteen bytes become 38 hex digits: 0A and F1 give 0AF1, and the seventeen zero bytes give
  // the 34 zeros expected below.
  const unsigned char id[19] = {0x0A, 0xF1};
  // The indicators stay 0 in both calls, so the NULL in the second trace comes from the pointer
  // itself.
  for (const unsigned char *callId : {id, static_cast<const unsigned char *>(nullptr)})
    server.call(qrv_spCancelRequest, "PROGRESS", callId, nulls);
  expectTraceInOrder({"Calling qrv_spCancelRequest with 1. progress table PROGRESS\n",
                      "with 2. callid 0AF1" + std::string(34, '0') + "\n", "with 2. callid NULL\n"});
}

TEST_F(TaskProcedureTest, AControlProcedureThatCannotStartSaysSoBehindTheReason) {
  // A new thread has no caller's connection. The caller gets the general E 1070, and the log has
  // the reason, E 1052, in front of it.
  std::thread([&] { server.call(qrv_spCancelRequest, "PROGRESS", nullptr, nulls); }).join();
  EXPECT_STREQ(server.sqlState, "38M01");
  EXPECT_THAT(server.diagText, testing::StartsWith("E 1070: "));
  expectInOrder(contentOf(folder / "qrvJwError.log"), {"E 1052: ", "E 1070: "});

  // This call is back on the test's own thread, so that the code page stops it and not a missing
  // connection.
  server = ServerBlock(999999);  // no code page
  server.call(qrv_spSetenv, "QRV_TEST", "1", nulls);
  EXPECT_THAT(server.diagText, testing::StartsWith("E 1070: "));
}

}  // namespace
