// The size of the description of a table. What it says is tested from SQL.
#include <cstring>

#include "server.h"

namespace {

class MiningDataTest : public RoutineTest {
protected:
  // The length of the description, or the message instead of one. Nothing but the CLOB is written.
  std::string describe(const std::string &table) {
    constexpr size_t room = 153600;
    std::vector<char> clob(sizeof(uint32_t) + room);
    short nulls[2] = {0, 0};
    ServerBlock server;
    const int result = server.call(qrv_spgetMiningData, table.c_str(), clob.data(), nulls);
    EXPECT_EQ(result, nulls[1]);
    if (result != 0) return server.diagText;
    uint32_t length;
    std::memcpy(&length, clob.data(), sizeof length);
    EXPECT_EQ(std::strlen(clob.data() + sizeof length), length);
    return std::to_string(length);
  }
};

TEST_F(MiningDataTest, FillsTheRoomOfTheServerAndNoMore) {
  std::string columns;
  for (int i = 100; i < 726; ++i)
    columns += (i > 100 ? ", C" : "C") + std::string(96, '_') + std::to_string(i) + " INTEGER";
  database.run("CREATE TABLE T (" + columns + ")");
  std::string name(1 + 153599 - std::stoi(describe("T")), 'T');
  database.run("ALTER TABLE T RENAME TO " + name);
  EXPECT_EQ(describe(name), "153599");
  database.run("ALTER TABLE " + name + " RENAME TO " + name + "T");
  EXPECT_THAT(describe(name + "T"), testing::StartsWith("E 5000: "));
}

}  // namespace
