// Temporary files: who can read them, and that none stays behind.
#include "QRVUTempFile.h"

#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

#include <csignal>
#include <filesystem>
#include <thread>
#include <vector>

#include "utilities/scratch.h"

using testing::ExitedWithCode;
using testing::KilledBySignal;

namespace {

// Gives each test a temporary directory of its own, so that what a test or its child process
// leaves behind can be counted. GoogleTest makes a new object for every test.
class TempFile : public testing::Test {
protected:
  // Counts whatever entries lie directly in the directory, so a test must know of every file made
  // there.
  long files() const {
    return std::distance(std::filesystem::directory_iterator(directory),
                         std::filesystem::directory_iterator());
  }

  // Must stay before the directory, which is initialized from it; members are made in the order of
  // their declaration.
  Scratch scratch;
  const std::string directory = scratch.path();
};

TEST_F(TempFile, isPrivateAndLivesAsLongAsItsOwner) {
  char host[16];
  // The cast keeps the number to 32 bits. A negative long would otherwise print as 16 digits and
  // not fit.
  std::snprintf(host, sizeof host, ".%x", static_cast<unsigned int>(gethostid()));
  QRVUTempFile kept;
  {
    QRVUTempFile file(directory, "SLIQ");
    ASSERT_TRUE(file);
    EXPECT_TRUE(file.path().starts_with(directory + "/SLIQ")) << file.path();
    EXPECT_TRUE(file.path().ends_with(host)) << file.path();
    struct stat status;
    ASSERT_EQ(0, stat(file.path().c_str(), &status));
    EXPECT_EQ(0600u, status.st_mode & 0777);
    // The same directory and prefix must still give a second file with another name.
    QRVUTempFile other(directory, "SLIQ");
    EXPECT_EQ(2, files());
    // The file now belongs to the object outside the block. When the block ends, the object moved
    // from must remove nothing and only the other file goes, which leaves 1.
    kept = std::move(file);
  }
  EXPECT_EQ(1, files());
  std::fputs("data", kept.stream());
  // Closing ends the stream but not the file, and reopening starts at its first byte.
  EXPECT_TRUE(kept.close());
  EXPECT_TRUE(kept.reopen());
  EXPECT_EQ('d', std::fgetc(kept.stream()));
  // Assigning an empty object removes the file held until then.
  kept = {};
  EXPECT_EQ(0, files());
}

TEST_F(TempFile, tellsWhyItCannotBeMade) {
  const QRVUTempFile file(directory + "/missing", "LB");
  // Checked first, since later calls may change errno. The object is false but keeps the path it
  // tried, which a message can name.
  EXPECT_EQ(ENOENT, errno);
  EXPECT_FALSE(file);
  EXPECT_TRUE(file.path().starts_with(directory + "/missing/LB"));
  EXPECT_EQ("", QRVUFile::newTempDirFileName(directory + "/missing", "LB"));
}

TEST_F(TempFile, usesTheConfiguredTemporaryDirectory) {
  EXPECT_EQ(directory + "/", QRVUFile::getTempDirectory());
  EXPECT_TRUE(QRVUFile::newTempFileName("").starts_with(directory + "/"));
  // A directory that does not exist is passed over in favour of /tmp. The fixture unsets the
  // variable when the test ends.
  setenv("TMPDIR", "/missing", 1);
  EXPECT_EQ("/tmp/", QRVUFile::getTempDirectory());
}

// Registers one file that is left to normal exits and one that also goes with a signal.
void registerTwo(const std::string &directory) {
  QRVUFile::atexitRemove(QRVUFile::newTempDirFileName(directory, "exit"));
  QRVUFile::onTriggerRemove(QRVUFile::newTempDirFileName(directory, "any"), true);
}

TEST_F(TempFile, isRemovedAtTheEndOfTheProcess) {
  // The child makes the files and the parent counts what is left. An exit removes both.
  EXPECT_EXIT((registerTwo(directory), std::exit(0)), ExitedWithCode(0), "^$");
  EXPECT_EQ(0, files());
  // The signal removes only the file registered with true, so the one named "exit" stays.
  EXPECT_EXIT((registerTwo(directory), raise(SIGTERM)), KilledBySignal(SIGTERM), "^$");
  EXPECT_EQ(1, files());
  // The variable is set after the files are registered, so it is looked up at the end. Both files
  // stay and join the one left before: 1 + 2 = 3.
  EXPECT_EXIT((registerTwo(directory), setenv("QRV_DEBUG", "", 1), std::exit(0)), ExitedWithCode(0),
              "^QRV_DEBUG is set, no tmp-file removed\nQRV_DEBUG is set, no tmp-file removed\n$");
  EXPECT_EQ(3, files());
}

// Other threads may still make files when the others have been removed.
TEST_F(TempFile, isRemovedWhenItIsMadeDuringTheEndOfTheProcess) {
  // Static, because std::atexit takes a plain function pointer and a lambda with captures does not
  // convert to one.
  static const std::string late = directory;
  EXPECT_EXIT(
      {
        std::atexit([] { registerTwo(late); });  // runs after what the first file registers
        registerTwo(directory);
        std::exit(0);
      },
      ExitedWithCode(0), "^$");
  EXPECT_EQ(0, files());
}

TEST_F(TempFile, isRemovedByALesserSignalOnlyIfThatEndsTheProcess) {
  // Without a handler SIGALRM ends the process, so it works as SIGTERM does and one file stays.
  EXPECT_EXIT((registerTwo(directory), raise(SIGALRM)), KilledBySignal(SIGALRM), "^$");
  EXPECT_EQ(1, files());
  // With a handler of its own the process survives the signal, and _Exit runs no exit functions.
  // Both files stay, so the count goes from 1 to 3.
  EXPECT_EXIT(
      {
        std::signal(SIGALRM, [](int) {});
        registerTwo(directory);
        raise(SIGALRM);
        std::_Exit(0);
      },
      ExitedWithCode(0), "^$");
  EXPECT_EQ(3, files());
}

// A signal may come while the thread that takes it, or another, changes the list of files.
TEST_F(TempFile, isRemovedWhateverASignalInterrupts) {
  EXPECT_EXIT(
      {
        std::vector<std::thread> threads;
        for (int i = 0; i < 4; ++i)
          threads.emplace_back([&] {
            // Registers a file that does not exist over and over, so that the signal probably
            // arrives in the middle of a change. A handler waiting for a lock held by the thread
            // it interrupted would hang the child.
            for (;;) QRVUFile::onTriggerRemove(directory + "/none", true);
          });
        registerTwo(directory);
        usleep(20000);
        kill(getpid(), SIGTERM);
        pause();
      },
      KilledBySignal(SIGTERM), "");
  EXPECT_EQ(1, files());
}

TEST_F(TempFile, isMadeAndRemovedByManyThreads) {
  std::vector<std::thread> threads;
  for (int i = 0; i < 4; ++i)
    threads.emplace_back([&] {
      std::vector<QRVUTempFile> mine;
      // A growing vector moves its elements, and no move may remove a file. Four threads hold up
      // to 200 files, each under a name of its own.
      for (int n = 0; n < 50; ++n) mine.emplace_back(directory, "QRV");
      for (const QRVUTempFile &file : mine) EXPECT_TRUE(file);
    });
  // Each vector ends with its thread, so after the joins all files must be gone.
  for (std::thread &thread : threads) thread.join();
  EXPECT_EQ(0, files());
}

}  // namespace
