// Sessions on threads of one server process, which loads the delivered libraries. Races that change no result
// show in a build with -DSANITIZE=thread.
#include <gmock/gmock.h>

#include <algorithm>
#include <future>
#include <sstream>
#include <thread>

#include "session.h"
#include "utilities/scratch.h"

namespace {

constexpr char tables[] = R"(
  CREATE TABLE PEOPLE (JOB VARCHAR(5), AGE INTEGER, BUYS VARCHAR(3));
  INSERT INTO PEOPLE WITH NUMBER(N) AS (SELECT 1 UNION ALL SELECT N + 1 FROM NUMBER WHERE N < 200)
    SELECT 'job' || (N % 5), N % 60, iif(N % 60 > 30 OR N % 5 = 2, 'yes', 'no') FROM NUMBER;
  CREATE TABLE MODELS (ID VARCHAR(9), CLUSTERS DM_CLUSTERINGMODEL);
  CREATE TABLE TREES (ID VARCHAR(9), TREE DM_CLASMODEL);
  CREATE TABLE TESTS (ID VARCHAR(9), TEST DM_CLASTESTRESULT);
  CREATE TABLE RULES (ID VARCHAR(9), RULES DM_RULEMODEL);)";

// The session's number stands for #: each has people of its own, and a row in each table.
constexpr char ownData[] = R"(
  CREATE TEMP VIEW OWN AS SELECT DATA, udf_genLogDataSpec(DATA) AS FIELDS FROM (
    SELECT udf_setWhereClause(udf_setColumns(udf_defMiningData(NULL, 'PEOPLE'),
      '<Column name="JOB" sqlType="VARCHAR"/><Column name="AGE" sqlType="INTEGER"/>' ||
      '<Column name="BUYS" sqlType="VARCHAR"/>'), 'rowid > 13 * #') AS DATA);)";

constexpr const char *jobs[] = {
    R"(CALL qrv_spbuildClusModel((SELECT udf_defClusTask(NULL, DATA, udf_clusUseDataSpec(NULL, FIELDS)) FROM OWN),
         NULL, 'MODELS', 'CLUSTERS', 'ID', '#');
       SELECT pmml(CLUSTERS) FROM MODELS WHERE ID = '#';)",

    R"(CALL qrv_spbuildClasModel((SELECT udf_defClasTask(NULL, DATA, NULL, udf_setPowerOptions(
           udf_clasSetTarget(udf_clasUseDataSpec(NULL, FIELDS), 'BUYS'), iif(# % 2, '-onDisk', '-unified'))) FROM OWN),
         NULL, 'TREES', 'TREE', 'ID', '#');
       CALL qrv_sptestClasInputModel((SELECT DATA FROM OWN), 'TREES', 'TREE', 'ID', '#', 'TESTS', 'TEST', 'ID', '#');
       SELECT pmml(TREE), pmml(TEST) FROM TREES JOIN TESTS USING (ID) WHERE ID = '#';
       SELECT PREDICTED, CONFIDENCE
         FROM PEOPLE, qrvTreeClassApply('TREES', 'TREE', 'ID', '#', qrv_record('JOB', JOB, 'AGE', nullif(AGE, 7)));)",

    R"(CALL qrv_spbuildRuleModel((SELECT udf_defRuleTask(NULL, DATA, udf_setMinSupport(
           udf_setItemFld(udf_ruleSetGroup(udf_ruleUseDataSpec(NULL, FIELDS), 'JOB'), 'BUYS'), 10 * #)) FROM OWN),
         NULL, 'RULES', 'RULES', 'ID', '#');
       SELECT pmml(RULES) FROM RULES WHERE ID = '#';)"};

// What the script prints.
std::string run(const std::string &database, const std::string &script) {
  std::istringstream statements(script);
  std::ostringstream results, messages;
  EXPECT_TRUE(hrx::Session(database, EXTENDER, results, messages).run(statements, {})) << messages.str();
  return results.str();
}

// All jobs twice. Neighbours begin with different ones, so that an engine meets itself and the others.
std::string scriptOf(size_t session) {
  std::string script = ownData;
  for (size_t turn = 0; turn < 2 * std::size(jobs); ++turn)
    script += jobs[(session + turn) % std::size(jobs)];
  std::ranges::replace(script, '#', static_cast<char>('0' + session));
  return script;
}

TEST(Sessions, ThatBuildTestAndApplyAtOnceGetWhatTheyGetAlone) {
  const Scratch scratch;
  const std::string shared = scratch / "shared.db";
  run(shared, tables);

  std::vector<std::future<std::string>> sessions;  // first, so that they also start the libraries together
  for (size_t session = 1; session <= 6; ++session)
    sessions.push_back(std::async(std::launch::async, run, shared, scriptOf(session)));
  for (const auto &session : sessions) session.wait();

  for (size_t session = 1; session <= sessions.size(); ++session) {
    const std::string printed = sessions[session - 1].get();
    for (const char *part : {"<Cluster ", "<Node ", "ConfusionMatrix", "\nyes|", "<AssociationRule "})
      EXPECT_THAT(printed, testing::HasSubstr(part));
    EXPECT_EQ(printed, run(":memory:", tables + scriptOf(session))) << session;
  }
}

// Runs when the libraries have ended, and gives the threads time to stumble. What they hold is no leak.
void endAfterTheLibraries() {
  std::this_thread::sleep_for(std::chrono::milliseconds(20));
  std::_Exit(0);
}

// Nobody waits for them then.
[[noreturn]] void endDuringSessions(int milliseconds) {
  std::atexit(endAfterTheLibraries);
  for (size_t session = 1; session <= 4; ++session)
    std::thread([session] { run(":memory:", tables + scriptOf(session)); }).detach();
  std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds));
  std::exit(0);
}

TEST(Sessions, MayBeUnderWayWhenTheProcessEnds) {
  for (int milliseconds = 100; milliseconds < 1000; milliseconds += 200)
    EXPECT_EXIT(endDuringSessions(milliseconds), testing::ExitedWithCode(0), "");
}

}  // namespace
