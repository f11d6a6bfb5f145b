// The record of a failed assertion and the report on the environment.
#include "QRVUDiagnostics.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <csignal>
#include <filesystem>
#include <fstream>
#include <sstream>

#include "utilities/scratch.h"

using testing::AllOf;
using testing::HasSubstr;

namespace {

TEST(Diagnostics, recordAFailedAssertionAndAbort) {
  // Sets TMPDIR before the child starts, so the record is written where the parent can find it.
  const Scratch scratch;
  EXPECT_EXIT(qrvCatchAssertException("a > b", "tree.cpp", 12), testing::KilledBySignal(SIGABRT),
              "^QRV Assertion failed: a > b, file tree.cpp, line 12\n$");
  const std::filesystem::path record = std::filesystem::directory_iterator(scratch.path())->path();
  EXPECT_TRUE(record.filename().string().starts_with("qrvAssertion")) << record;
  std::string line;
  // Skips blank space and empty lines before the text of the record.
  std::getline(std::ifstream(record) >> std::ws, line);
  EXPECT_EQ("Assert failed: a > b, file tree.cpp, line 12", line);

  const auto handler = [](const char *, const char *, int number) {
    std::fprintf(stderr, "heard %d", number);
  };
  // Returns the handler set before, here none. The new one replaces the message on stderr, but the
  // process still aborts after it returns.
  EXPECT_EQ(nullptr, qrvSetAssertHandler(handler));
  EXPECT_EXIT(qrvCatchAssertException("a > b", "tree.cpp", 12), testing::KilledBySignal(SIGABRT),
              "^heard 12$");
  // Takes the handler out again, so that later tests in this process do not meet it.
  EXPECT_NE(nullptr, qrvSetAssertHandler(nullptr));
}

TEST(Diagnostics, reportOnTheEnvironment) {
  setenv("QRV_BIN_DIR", "/tmp", 1);
  unsetenv("HRXINSTANCE");
  std::ostringstream out;
  // The report begins with the errno it finds, so a known value is set just before the call.
  errno = ENOENT;
  qrvEnvChecks(out);
  unsetenv("QRV_BIN_DIR");
  // The mode is hexadecimal: 43FF is 4000 for a directory plus 3FF, which is octal 1777, the
  // sticky bit and all permissions. The test needs a /tmp with this mode that belongs to root.
  EXPECT_THAT(
      out.str(),
      AllOf(testing::StartsWith("Before EnvCheck errno=2 No such file or directory\ngethostname() = '"),
            HasSubstr("\nHRXINSTANCE = NULL\n"),
            HasSubstr("\nsuccessfully wrote 10000 bytes to temporary file '"),
            HasSubstr("'/tmp': st_mode=000043FFx0 rwxrwxrwxX--, st_uid=0, st_gid=0\n"),
            HasSubstr("QRV_BIN_DIR='/tmp'\n"), testing::EndsWith("EOF\n")));
}

TEST(Diagnostics, tellWhyAFileCannotBeWritten) {
  std::ostringstream out;
  EXPECT_EQ(-1, qrvTraceTryWrite("/missing/file", 10, out));
  // Here the open succeeds and the error shows only at the close, so a writer that did not check
  // the close would miss it.
  EXPECT_EQ(-1, qrvTraceTryWrite("/dev/full", 10, out));
  EXPECT_EQ(
      "tryWrite:open errno=2 No such file or directory\n"
      "could not open temporary file '/missing/file'\n"
      "tryWrite:close errno=28 No space left on device\n"
      "could not write 10 bytes to temporary file '/dev/full'\n",
      out.str());
}

TEST(Diagnostics, runACommandWhateverTheTemporaryDirectoryIsCalled) {
  const Scratch scratch;
  // Space, quote and $( ) all mean something to a shell. With the name left unquoted, output
  // redirected to it would go to a file called "v", which the last check looks for.
  const std::string directory = scratch / "v w'$(x)";
  std::filesystem::create_directory(directory);
  setenv("TMPDIR", directory.c_str(), 1);
  std::ostringstream out;
  qrvTraceSystemCall("echo said", out);
  // The newline before the word tells the output of the command from its text, where a space comes
  // before it.
  EXPECT_THAT(out.str(), HasSubstr("\nsaid\nEOF"));
  EXPECT_FALSE(std::filesystem::exists(scratch / "v"));
}

}  // namespace
