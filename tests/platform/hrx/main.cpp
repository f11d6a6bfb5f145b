// The program hrx as a user starts it.
#include <fcntl.h>
#include <gtest/gtest.h>
#include <termios.h>
#include <unistd.h>

#include <fstream>

#include "folder.h"

namespace {

// Runs the built program through a shell and compares everything it prints, with the exit status
// as the last line. The test framework makes a new object for each test, so each starts in a
// folder of its own, while several commands within one test share the databases and scripts there.
class Command : public testing::Test {
protected:
  // Output, messages and exit status of "hrx ARGUMENTS", run in the folder.
  std::string hrx(const std::string &arguments) const {
    // With TMPDIR=. the log is told as ./qrvJwError.log, whatever the path of the folder.
    const std::string program = "QRV_JW_ERRORFILE= TMPDIR=. '" HRX_PROGRAM "' ";
    // The redirection 2>&1 stands behind the arguments, so messages follow the standard output
    // wherever these send it. The echo lies outside of that and still reaches the pipe.
    FILE *pipe =
        popen(("cd '" + folder.path() + "' && " + program + arguments + " 2>&1; echo $?").c_str(), "r");
    std::string output;
    for (int c; (c = fgetc(pipe)) != EOF;) output += static_cast<char>(c);
    pclose(pipe);
    return output;
  }
  // The same at a terminal, with a text that ends by Ctrl-D. After "stty -icanon min 0" it ends without.
  std::string hrxWithTyped(const std::string &text, bool editsLines = true) const {
    const int keyboard = posix_openpt(O_RDWR | O_NOCTTY);
    EXPECT_TRUE(keyboard >= 0 && grantpt(keyboard) == 0 && unlockpt(keyboard) == 0);
    termios terminal{};
    EXPECT_EQ(tcgetattr(keyboard, &terminal), 0);
    if (!editsLines) {
      // Without ICANON no line is put together or cut, and Ctrl-D means nothing. VMIN 0 lets a
      // read return 0 bytes when nothing waits, which the program takes for the end.
      terminal.c_lflag &= ~static_cast<tcflag_t>(ICANON);
      terminal.c_cc[VMIN] = 0;
    }
    // The settings come before the text because the terminal treats bytes as they arrive. The text
    // then waits in the terminal until the program starts.
    EXPECT_EQ(tcsetattr(keyboard, TCSANOW, &terminal), 0);
    EXPECT_EQ(::write(keyboard, text.data(), text.size()), std::ssize(text));
    const std::string output = hrx(std::string("test.db < ") + ptsname(keyboard));
    // Closed after the program has ended: closing this side earlier would hang up its terminal.
    close(keyboard);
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

TEST_F(Command, tellsOfChangesThatNobodyCommits) {
  const std::string lost =
      "SQLSTATE 01000: The last transaction was not committed: its changes are undone.\n";
  write("read.sql", "CREATE TABLE T (A); BEGIN; CALL qrv_spgetMiningData('T', ?);");
  write("write.sql", "ATTACH 'b.db' AS B; BEGIN; CREATE TABLE B.T (A);");
  const std::string output = hrx("a.db < read.sql");
  EXPECT_TRUE(output.starts_with("<DataMining") && output.ends_with("</DataMining>\n0\n")) << output;
  EXPECT_EQ(hrx("a.db < write.sql"), lost + "0\n");
  write("begin.sql", "CREATE TABLE U (A);\n\nBEGIN;\nINSERT INTO U\n  VALUES (1);\n-- the end\n\n");
  write("more.sql", "-- more\nSAVEPOINT S;\nINSERT INTO U VALUES (2);\n");
  EXPECT_EQ(hrx("b.db begin.sql more.sql"), "begin.sql:3: " + lost + "0\n");
  EXPECT_EQ(hrx("b.db more.sql"), "more.sql:2: " + lost + "0\n");
}

TEST_F(Command, stopsAllScriptsAtAnErrorUnlessItKeepsGoing) {
  write("a.sql", "SELECT 0\n  WHERE 0;\n-- wrong:\nCALL\n  nothing(); SELECT 1;");
  write("b.sql", "SELECT 2;");
  const std::string error = "a.sql:4: SQLSTATE 42884: There is no procedure nothing.\n";
  EXPECT_EQ(hrx("test.db a.sql b.sql"), error + "1\n");
  EXPECT_EQ(hrx("test.db a.sql b.sql --keep-going"), error + "1\n2\n1\n");
}

TEST_F(Command, promptsAtATerminalAndGoesOnAfterAnError) {
  EXPECT_EQ(hrxWithTyped("CALL nothing();\nSELECT\n1;\n\x04"),
            "hrx> SQLSTATE 42884: There is no procedure nothing.\nhrx> ...> 1\nhrx> \n1\n");
}

TEST_F(Command, runsNothingOfALineThatTheTerminalHasCut) {
  const std::string most(4084, 'x');  // with what stands around them a line of 4094 bytes
  EXPECT_EQ(hrxWithTyped("SELECT '" + most + "';\n\x04"), "hrx> " + most + "\nhrx> \n0\n");
  EXPECT_EQ(hrxWithTyped("SELECT '" + most + most + "';\n", false), "hrx> " + most + most + "\nhrx> \n0\n");
  // The cut takes the closing quote of the second line. The quote that begins the third line would
  // then end the text, and SELECT 2 would run as a statement of its own. The expected end leaves
  // no place for its result or another prompt behind the message.
  const std::string output = hrxWithTyped("SELECT 1,\n'" + most + most + "',\n'; SELECT 2;\n';\n\x04");
  EXPECT_TRUE(output.starts_with("hrx> ...> SQLSTATE 54000: ")) << output;
  EXPECT_TRUE(output.ends_with(".\n\n1\n")) << output;
}

TEST_F(Command, namesTheErrorLogOnce) {
  write("a.sql", "CALL qrv_spSetenv('x', 'y'); CALL qrv_spSetenv('x', 'y');");
  const std::string output = hrx("test.db --keep-going < a.sql");
  const std::string error = output.substr(0, output.find('\n') + 1);
  EXPECT_TRUE(error.starts_with("SQLSTATE 38M01: E 1075")) << error;
  EXPECT_EQ(output, error + "More in the error log: ./qrvJwError.log\n" + error + "1\n");
}

TEST_F(Command, helpsOnTheStandardOutput) {
  EXPECT_EQ(hrx("--help > help"), "0\n");
  EXPECT_GT(std::filesystem::file_size(folder / "help"), 0u);
}

TEST_F(Command, changesNothingWhenAScriptIsMissing) {
  write("a.sql", "CREATE TABLE t(a);");
  // The scripts must be checked before the database is made, even though a.sql comes first and
  // could run. A folder such as "." can be opened but not read.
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
