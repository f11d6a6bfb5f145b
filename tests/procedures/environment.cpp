// The ends of the procedures for the environment. Their usual work is tested from SQL.
#include <unistd.h>

#include "server.h"

namespace {

using EnvironmentTest = TracedRoutineTest;

TEST_F(EnvironmentTest, TheListEndsWhereTheRoomOfTheServerDoes) {
  const short present[2] = {}, withoutValue[2] = {0, -1}, absent[1] = {-1};
  std::vector<char> list(32673, '?');
  ServerBlock server;
  server.call(qrv_spSetenv, "QRV_LONG", std::string(list.size(), 'x').c_str(), present);
  server.call(qrv_spGetenv, list.data(), present);
  server.call(qrv_spSetenv, "QRV_LONG", nullptr, withoutValue);
  EXPECT_EQ(server.answer(), success);
  EXPECT_THAT(list.data(), testing::AllOf(testing::HasSubstr("QRV_LONG=xx"), testing::EndsWith("x")));
  EXPECT_EQ(list.back(), '\0');

  server.call(qrv_spGetenv, list.data(), absent);
  EXPECT_THAT(server.answer(), testing::StartsWith("38M01 E 1074: "));
  expectTraceInOrder({"Leaving qrv_spSetenv\n", "Leaving qrv_spGetenv\n"});
}

TEST_F(EnvironmentTest, AReaderThatHasBegunSeesNoChange) {
  const auto entriesOf = [](char **list) {
    std::vector<std::string> entries;
    while (*list) entries.push_back(*list++);
    return entries;
  };
  const short present[2] = {};
  ServerBlock server;
  for (const char *value : {"added", "replaced", static_cast<const char *>(nullptr)}) {
    char **const begun = environ;
    const std::vector<std::string> before = entriesOf(begun);
    server.call(qrv_spSetenv, "QRV_CHANGING", value, present);
    EXPECT_STREQ(getenv("QRV_CHANGING"), value);
    EXPECT_EQ(entriesOf(begun), before);
  }
}

}  // namespace
