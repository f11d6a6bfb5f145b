// The program hrx as a user starts it.
#include <gtest/gtest.h>

#include <fstream>

#include "folder.h"

namespace {

class Command : public testing::Test {
protected:
  // Output, messages and exit status of "hrx ARGUMENTS", run in the folder.
  std::string hrx(const std::string &arguments) const {
    FILE *pipe =
        popen(("cd " + folder.path() + " && " HRX_PROGRAM " " + arguments + " 2>&1; echo $?").c_str(), "r");
    std::string output;
    for (int c; (c = fgetc(pipe)) != EOF;) output += static_cast<char>(c);
    pclose(pipe);
    return output;
  }
  void write(const std::string &file, const std::string &text) const { std::ofstream(folder / file) << text; }

  const Folder folder;
};

TEST_F(Command, runsScriptsOnOneDatabaseOneAfterTheOther) {
  write("a.sql", "CREATE TABLE t(a INTEGER); INSERT INTO t VALUES (1);");
  write("b.sql", "SELECT a FROM t;");
  EXPECT_EQ(hrx("test.db a.sql b.sql"), "1\n0\n");
  EXPECT_EQ(hrx("test.db < b.sql"), "1\n0\n");
}

TEST_F(Command, stopsAllScriptsAtAnErrorUnlessItKeepsGoing) {
  write("a.sql", "CALL nothing(); SELECT 1;");
  write("b.sql", "SELECT 2;");
  const std::string error = "SQLSTATE 42884: There is no procedure nothing.\n";
  EXPECT_EQ(hrx("test.db a.sql b.sql"), error + "1\n");
  EXPECT_EQ(hrx("test.db a.sql b.sql --keep-going"), error + "1\n2\n1\n");
}

TEST_F(Command, changesNothingWhenAScriptIsMissing) {
  write("a.sql", "CREATE TABLE t(a);");
  EXPECT_EQ(hrx("test.db a.sql missing.sql"), "hrx: cannot read missing.sql\n1\n");
  EXPECT_EQ(hrx("test.db a.sql ."), "hrx: cannot read .\n1\n");
  EXPECT_FALSE(std::filesystem::exists(folder / "test.db"));
}

TEST_F(Command, refusesAFileThatIsNoDatabase) {
  write("text", std::string(2000, 'x'));
  const std::string output = hrx("text < /dev/null");
  EXPECT_TRUE(output.starts_with("hrx: ") && output.ends_with("\n1\n")) << output;
}

}  // namespace
