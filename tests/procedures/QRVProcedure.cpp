/*
 * Runs small pieces of work through qrvRunProcedure and looks at the state and text that the
 * server gets back. An exception must turn into an SQL state there, while the function itself
 * returns 0 in each case. Further tests check which code page the work sees.
 */
#include "QRVProcedure.h"

#include "server.h"

using testing::StartsWith;

namespace {

ServerBlock answerTo(const std::function<void(QRVStpManager &)> &work, uint32_t singleByte = 819,
                     uint32_t mixed = 1208) {
  ServerBlock server(singleByte, mixed);
  const QRVProcedure procedure = {"qrv_spTest", "DM_test", {}, QRVStpManager::WITHOUT_DATABASE};
  EXPECT_EQ(qrvRunProcedure(procedure, {{server.sqlState, server.diagText}, server.information}, work), 0);
  return server;
}

TEST(Procedure, LeavesTheServersTextsAloneWhenItSucceeds) {
  const ServerBlock answer = answerTo([](QRVStpManager &) {});
  EXPECT_STREQ(answer.sqlState, "00000");
  EXPECT_STREQ(answer.diagText, "");
}

TEST(Procedure, NeverPassesAnExceptionForASuccess) {
  const ServerBlock memory = answerTo([](QRVStpManager &) { throw QRVMemoryException(); });
  EXPECT_STREQ(memory.sqlState, "38M01");
  EXPECT_THAT(memory.diagText, StartsWith("S 1003: "));
  const ServerBlock other =
      answerTo([](QRVStpManager &) { throw std::runtime_error(std::string(200, 'x')); });
  EXPECT_STREQ(other.sqlState, "38M01");
  EXPECT_EQ(std::string(other.diagText), std::string(70, 'x'));
}

using TracedProcedure = TracedRoutineTest;

TEST_F(TracedProcedure, TellsALackOfMemoryBeforeItsEnd) {
  answerTo([](QRVStpManager &) { throw QRVMemoryException(); });
  expectTraceInOrder({"Memory exception in qrv_spTest\n", "Leaving qrv_spTest\n"});
}

TEST(Procedure, WorksInTheCodePageOfTheDatabase) {
  QRVString codePage;
  const auto work = [&](QRVStpManager &manager) { codePage = manager.getCodePage(); };
  answerTo(work);
  EXPECT_EQ(codePage, "1208");
  // Without a code page for mixed data (0), the one for single bytes counts.
  answerTo(work, 819, 0);
  EXPECT_EQ(codePage, "819");
}

TEST(Procedure, DoesNotBeginInAnUnknownCodePage) {
  bool hasBegun = false;
  // The work must not start at all, since its texts could not be converted.
  const ServerBlock answer = answerTo([&](QRVStpManager &) { hasBegun = true; }, 1, 999999);
  EXPECT_FALSE(hasBegun);
  EXPECT_STREQ(answer.sqlState, "38M01");
  EXPECT_THAT(answer.diagText, StartsWith("E 1601: "));
}

}  // namespace
