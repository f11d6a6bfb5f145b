#include "QRVProcedure.h"

#include <gmock/gmock.h>

using testing::StartsWith;

namespace {

struct Answer {
  char sqlState[6] = "00000";
  char text[71] = "";
};

Answer answerTo(const std::function<void(QRVStpManager &)> &work, uint32_t singleByte = 819,
                uint32_t mixed = 1208) {
  Answer answer;
  uint32_t information[77] = {};  // the code pages lie at byte 260
  information[65] = singleByte;
  information[67] = mixed;
  const QRVProcedure procedure = {"qrv_spTest", "DM_test", {}, QRVStpManager::WITHOUT_DATABASE};
  EXPECT_EQ(qrvRunProcedure(procedure, {{answer.sqlState, answer.text}, information}, work), 0);
  return answer;
}

TEST(Procedure, LeavesTheServersTextsAloneWhenItSucceeds) {
  const Answer answer = answerTo([](QRVStpManager &) {});
  EXPECT_STREQ(answer.sqlState, "00000");
  EXPECT_STREQ(answer.text, "");
}

TEST(Procedure, NeverPassesAnExceptionForASuccess) {
  const Answer memory = answerTo([](QRVStpManager &) { throw QRVMemoryException(); });
  EXPECT_STREQ(memory.sqlState, "38M01");
  EXPECT_THAT(memory.text, StartsWith("S 1003: "));
  const Answer other = answerTo([](QRVStpManager &) { throw std::runtime_error(std::string(200, 'x')); });
  EXPECT_STREQ(other.sqlState, "38M01");
  EXPECT_EQ(std::string(other.text), std::string(70, 'x'));
}

TEST(Procedure, WorksInTheCodePageOfTheDatabase) {
  QRVString codePage;
  const auto work = [&](QRVStpManager &manager) { codePage = manager.getCodePage(); };
  answerTo(work);
  EXPECT_EQ(codePage, "1208");
  answerTo(work, 819, 0);
  EXPECT_EQ(codePage, "819");
}

TEST(Procedure, DoesNotBeginInAnUnknownCodePage) {
  bool hasBegun = false;
  const Answer answer = answerTo([&](QRVStpManager &) { hasBegun = true; }, 1, 999999);
  EXPECT_FALSE(hasBegun);
  EXPECT_STREQ(answer.sqlState, "38M01");
  EXPECT_THAT(answer.text, StartsWith("E 1601: "));
}

}  // namespace
