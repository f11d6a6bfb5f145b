#include <gmock/gmock.h>

#include <cstring>
#include <thread>

#include "client.h"

extern "C" int qrv_spbuildClusModel(const void *task, const unsigned char *callId, const char *table,
                                    const char *column, const char *idColumn, const char *id,
                                    const short *nulls, char *sqlState, const char *, const char *,
                                    char *diagText, const void *information);

namespace {

// Builds a model of a table with one column. The answer is what the server is told.
std::string build(const std::string &table) {
  const std::string xml = "<DataMining><MiningTask trainData='D'><MiningData name='D' tableName='" + table +
                          "'><Column name='A' alias='A'/></MiningData><MiningSettings><LogicalDataSpec>"
                          "<MiningField name='A' type='categorical'/></LogicalDataSpec><ClusSettings/>"
                          "</MiningSettings></MiningTask></DataMining>";
  const auto length = static_cast<uint32_t>(xml.size());
  std::string task(sizeof length, '\0');
  std::memcpy(task.data(), &length, sizeof length);
  task += xml;
  const short nulls[6] = {0, -1, 0, 0, 0, 0};
  char sqlState[6] = "00000", text[71] = "";
  uint32_t information[77] = {};
  information[65] = 819;
  qrv_spbuildClusModel(task.data(), nullptr, "MODELS", "MODEL", "ID", table.c_str(), nulls, sqlState, "", "",
                       text, information);
  return std::string(sqlState) + " " + text;
}

TEST(Build, CallsOnSeveralThreadsLeaveEachOtherAlone) {
  const Folder folder;
  const std::string file = folder / "test.db";
  {
    hrx::Database database(file, true);
    database.run("CREATE TABLE MODELS (ID VARCHAR(20), MODEL DM_CLUSTERINGMODEL)");
    database.run("CREATE TABLE GOOD (A VARCHAR(10))");
    database.run("INSERT INTO GOOD VALUES ('x'), ('x'), ('y'), ('z')");
    database.run("CREATE TABLE CONSTANT (A VARCHAR(10))");
    database.run("INSERT INTO CONSTANT VALUES ('x'), ('x')");
  }
  setenv("QRV_JW_TRACELEVEL", "ALL", true);
  setenv("TMPDIR", folder.path().c_str(), true);  // for the trace
  const auto callOften = [&](const char *table, const char *expected) {
    hrx::Database database(file);
    const hrx::Database::Loan loan(database);
    for (int i = 0; i < 50; ++i) ASSERT_EQ(build(table), expected) << table << " " << i;
  };
  std::thread good(callOften, "GOOD", "00000 "),
      constant(callOften, "CONSTANT", "38M00 E 3183: No active field is left.");
  good.join();
  constant.join();
  unsetenv("TMPDIR");
  unsetenv("QRV_JW_TRACELEVEL");
}

}  // namespace
