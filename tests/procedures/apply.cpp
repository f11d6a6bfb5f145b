// The table function between other calls, as a server of many threads makes them. What it answers in a statement
// stands in sql/treetest.sql.
#include <thread>

#include "messaging/reportTables.h"
#include "server.h"

namespace {

// The quotes are doubled because the model goes into an SQL text, which stores them as single
// ones. The tree answers "big" for X above 10 and "small" otherwise.
constexpr const char *tree =
    "<PMML version=''2.0''><Header copyright=''x''/><DataDictionary><DataField name=''X'' "
    "optype=''continuous''/>"
    "<DataField name=''C'' optype=''categorical''><Value value=''small''/><Value value=''big''/></DataField>"
    "</DataDictionary><TreeModel><MiningSchema><MiningField name=''X''/><MiningField name=''C''"
    " usageType=''predicted''/></MiningSchema><Node score=''small''><True/><Node "
    "score=''big''><SimplePredicate"
    " field=''X'' operator=''greaterThan'' value=''10''/></Node><Node score=''small''><True/></Node></Node>"
    "</TreeModel></PMML>";

class Apply : public RoutineTest {
protected:
  // Sends the error log into the folder of the test, where it can be read afterwards.
  Apply() {
    setenv("TMPDIR", folder.path().c_str(), true);
    database.run("CREATE TABLE TREES (ID VARCHAR(5), MODEL BLOB)");
    database.run(std::string("INSERT INTO TREES VALUES ('t', CAST('") + tree + "' AS BLOB))");
    database.run(createErrorTable);
  }
  ~Apply() override { unsetenv("TMPDIR"); }

  enum Step : int32_t { OPEN, FETCH, CLOSE };
  // Gives the class, or what the server is told.
  std::string call(int32_t step, void *&scratchpad, const std::string &x = "") {
    const std::string record = "<column name=\"X\">" + x + "</column>";
    ServerBlock server(819, 1208);
    char predicted[9] = "";
    double confidence = 0;
    short nulls[7] = {};
    qrvTreeClassApply("TREES", "MODEL", "ID", "t", record.c_str(), predicted, &confidence, nulls,
                      server.sqlState, "", "", server.diagText, server.information, &scratchpad, &step);
    // No message object may stay behind, since the next call on this thread can belong to another
    // routine.
    EXPECT_FALSE(QRVMsg::instanceExists());
    return server.answer() == success ? predicted : server.answer();
  }
};

TEST_F(Apply, GoesOnAfterOtherRoutinesHaveComeAndGone) {
  void *first = nullptr, *second = nullptr;
  EXPECT_EQ(call(FETCH, first, "11"), "38M01 The table function has not been opened.");
  // Two scans are open at once, and a procedure that fails runs in between. Neither this nor
  // closing the first scan may disturb the second, which still predicts "big" after its own
  // warning.
  EXPECT_EQ(call(OPEN, first) + call(OPEN, second), "");
  const std::string task = clobOf(
      "<ClasTestTask><LogicalDataSpec/><ModelLocator tableName='TREES'/><TaskControl errorTable='ERRORS'/>"
      "</ClasTestTask>");
  const short nulls[6] = {0, -1};
  ServerBlock server;
  server.call(qrv_sptestClasModel, task.data(), nullptr, "TREES", "MODEL", "ID", "x", nulls);
  EXPECT_THAT(server.answer(), testing::StartsWith("38M01 E 1800"));

  EXPECT_EQ(call(FETCH, first, "many"), "01HM0 W 2501: A value is not a number: many, field X");
  EXPECT_EQ(call(CLOSE, first), "");
  EXPECT_EQ(call(FETCH, second, "many"), "01HM0 W 2501: A value is not a number: many, field X");
  EXPECT_EQ(call(FETCH, second, "11"), "big");
  EXPECT_EQ(call(CLOSE, second), "");
  database.run("SELECT DISTINCT PROCNAME FROM ERRORS",
               [](auto row) { EXPECT_EQ(std::get<std::string>(row[0]), "DM_testClasModelT"); });
}

TEST_F(Apply, TellsOnlyTheLogOfAColumnThatTheTreeDoesNotAskFor) {
  // Closes the column X and begins Y, whose end tag call adds: for "11" the record holds X = 11
  // and Y = 1.
  const std::string another = "</column><column name=\"Y\">1";
  const auto answerTo = [&](const std::string &x) {
    void *scratchpad = nullptr;
    call(OPEN, scratchpad);
    const std::string answer = call(FETCH, scratchpad, x + another);
    call(CLOSE, scratchpad);
    return answer;
  };
  EXPECT_EQ(answerTo("11"), "big");
  EXPECT_THAT(contentOf(folder / "qrvJwError.log"), testing::HasSubstr("W 2502: "));
  EXPECT_EQ(answerTo("many"), "01HM0 W 2501: A value is not a number: many, field X");
}

TEST_F(Apply, TakesEachStepOnWhateverThread) {
  void *scratchpad = nullptr;
  std::string answer;
  const auto callElsewhere = [&](Step step, const std::string &x = "") {
    // Each step gets a new thread, so nothing kept per thread lasts from OPEN to FETCH. Joining at
    // once keeps the steps in order and makes the answer readable here.
    std::thread([&] {
      const hrx::Database::Loan ownLoan(database);
      QRVString::setDefaultConverter(850);  // from a call on another database
      answer = call(step, scratchpad, x);
    }).join();
    return answer;
  };
  EXPECT_EQ(callElsewhere(OPEN), "");
  std::string word, start = "01HM0 W 2501: A value is not a number: ";
  for (int i = 0; i < 30; ++i) word += "ö";
  // The message takes 33 bytes before the value, which leaves 37. A letter "ö" needs 2 bytes, so
  // 18 letters or 36 bytes fit, and half a letter must not follow. The letters also show that the
  // converter set before the call is not used.
  EXPECT_EQ(callElsewhere(FETCH, word), start + word.substr(0, 36));  // whole letters up to 70 bytes
  EXPECT_EQ(callElsewhere(FETCH, "11"), "big");
  EXPECT_EQ(callElsewhere(CLOSE), "");
}

}  // namespace
