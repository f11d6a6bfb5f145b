// The ends of the procedures for the environment. Their usual work is tested from SQL.
#include <unistd.h>

#include <cstring>

#include "server.h"

namespace {

using EnvironmentTest = TracedRoutineTest;

// Sets, removes and lists variables through qrv_spSetenv and qrv_spGetenv, and compares the
// answers with what getenv and environ then show. The environment belongs to the whole process, so
// each test removes what it has set; a variable left behind would change the room that another
// test measures.
TEST_F(EnvironmentTest, TheListEndsWhereTheRoomOfTheServerDoes) {
  const short present[2] = {}, withoutValue[2] = {0, -1}, absent[1] = {-1};
  std::vector<char> list(32673, '?');
  ServerBlock server;
  // Set directly, because qrv_spSetenv refuses a value that the list cannot hold. The value alone
  // is as long as the whole buffer, so the list has to be cut within it.
  setenv("QRV_LONG", std::string(list.size(), 'x').c_str(), true);
  setenv("QRV_SHORT", "x", true);
  server.call(qrv_spGetenv, list.data(), present);
  for (const char *name : {"QRV_SHORT", "QRV_LONG"}) {  // without the first, the list is still too long
    server.call(qrv_spSetenv, name, nullptr, withoutValue);
    EXPECT_EQ(server.answer(), success);
    EXPECT_EQ(getenv(name), nullptr);
  }
  EXPECT_THAT(list.data(), testing::AllOf(testing::HasSubstr("QRV_LONG=xx"), testing::EndsWith("x")));
  // The buffer was filled with '?', so this zero was written by the call: 32672 characters at
  // most, then the end.
  EXPECT_EQ(list.back(), '\0');

  server.call(qrv_spGetenv, list.data(), absent);
  EXPECT_THAT(server.answer(), testing::StartsWith("38M01 E 1074: "));
  expectTraceInOrder({"Leaving qrv_spSetenv\n", "Leaving qrv_spGetenv\n"});
}

// Nobody could see it, and a longer environment keeps the server from starting other programs.
TEST_F(EnvironmentTest, RefusesWhatWouldNotBeListed) {
  const short present[2] = {};
  std::vector<char> list(32673);
  ServerBlock().call(qrv_spGetenv, list.data(), present);
  // A variable takes a line of name, '=', value and line feed, here 10 characters besides the
  // value. If the list has 1000 characters, 32672 - 1000 - 10 = 31662 are left.
  const size_t room = list.size() - 1 - std::strlen(list.data()) - std::strlen("QRV_LONG=\n");
  // The order matters: the value that just fits is set first, so that the refused one has
  // something to leave in place, and the shorter one then replaces it.
  for (const size_t length : {room, room + 1, room - 1}) {
    ServerBlock server;
    server.call(qrv_spSetenv, "QRV_LONG", std::string(length, 'x').c_str(), present);
    const bool isTooLong = length > room;
    EXPECT_THAT(server.answer(), testing::StartsWith(isTooLong ? "38M01 E 1078: " : success));
    EXPECT_EQ(std::strlen(getenv("QRV_LONG")), isTooLong ? room : length);
  }
  // Setting the value a variable already has, or removing one that does not exist, must not even
  // exchange the list, so the pointers are compared.
  char **const unchanged = environ;
  ServerBlock server;
  server.call(qrv_spSetenv, "QRV_LONG", getenv("QRV_LONG"), present);
  server.call(qrv_spSetenv, "QRV_MISSING", nullptr, present);
  EXPECT_EQ(environ, unchanged);
  server.call(qrv_spSetenv, "QRV_LONG", nullptr, present);
}

// The error log shows texts of the caller, line by line.
TEST_F(EnvironmentTest, ChoosesNoFileButALogInTheTemporaryFolder) {
  const std::string directory = folder / "";
  // A name may carry its value behind '=', in which case value is empty. A bare file name is
  // completed with the temporary folder; NONE is accepted for the error file but not for the trace
  // file.
  const struct {
    std::string name, value, result;  // "": refused
  } cases[] = {
      {"QRV_JW_ERRORFILE", "own.log", directory + "own.log"},
      {"QRV_JW_TRACEFILE", directory + "own.log", directory + "own.log"},
      {"QRV_TRACEFILE=own.log", "", directory + "own.log"},
      {"QRV_JW_ERRORFILE", "NONE", "NONE"},
      {"QRV_JW_TRACEFILE", "NONE", ""},
      {"QRV_JW_ERRORFILE", directory + "script", ""},
      {"QRV_JW_ERRORFILE", directory + "../own.log", ""},
      {"QRV_TRACEFILE", "/own.log", ""},
      {"QRV_JW_ERRORFILE=" + directory + "script", "", ""},
      {"QRV_JW_TRACEFILE=/", "own.log", ""},
  };
  for (const auto &[name, value, result] : cases) {
    const std::string variable = name.substr(0, name.find('='));
    // An empty value is passed as NULL, so that the text behind '=' in the name counts.
    const short nulls[2] = {0, short(value.empty() ? -1 : 0)};
    ServerBlock server;
    server.call(qrv_spSetenv, name.c_str(), value.c_str(), nulls);
    EXPECT_THAT(server.answer(), testing::StartsWith(result.empty() ? "38M01 E 1077: " : success)) << name;
    const char *set = getenv(variable.c_str());
    EXPECT_EQ(set ? set : "", result) << name << " " << value;
    // Several cases share a variable, and a refused one is recognised by its being unset, so each
    // has to start without it.
    unsetenv(variable.c_str());
  }
}

TEST_F(EnvironmentTest, AReaderThatHasBegunSeesNoChange) {
  const auto entriesOf = [](char **list) {
    // Copies the texts and not just the pointers, so an entry overwritten in place would be
    // noticed too.
    std::vector<std::string> entries;
    while (*list) entries.push_back(*list++);
    return entries;
  };
  const short present[2] = {};
  ServerBlock server;
  for (const char *value : {"added", "replaced", static_cast<const char *>(nullptr)}) {
    // Keeps the list as a reader would that began before the call. Adding, replacing and removing
    // must all leave it and its entries as they were.
    char **const begun = environ;
    const std::vector<std::string> before = entriesOf(begun);
    server.call(qrv_spSetenv, "QRV_CHANGING", value, present);
    EXPECT_STREQ(getenv("QRV_CHANGING"), value);
    EXPECT_EQ(entriesOf(begun), before);
  }
}

}  // namespace
