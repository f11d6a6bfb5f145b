// The trace: which statements are written, where, and what the environment fixes.
#include "QRVTrace.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <thread>

#include "utilities/scratch.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// Each test has a scratch folder of its own but shares the one trace of the process, which
// therefore ends with the test. The destructor's body runs before the members are destroyed, so
// the trace is gone before the folder.
class Trace : public testing::Test {
protected:
  Trace() {
    // Variables set by an earlier test would override what this one passes to init.
    for (const char *variable : {"T_FILE", "T_LEVEL", "T_COMP"}) unsetenv(variable);
  }
  ~Trace() override { QRVTrace::exit(); }

  std::string path(const std::string &name = "test.log") const { return scratch / name; }

  // Starts the shared trace anew. Timestamps are switched off so that whole lines can be compared;
  // the status is that of init alone.
  short init(QRVTRCLVL level = QRVTRC_BASIC, QRV_Component component = QRV_ALL_COMPONENTS) {
    const short status =
        QRVTrace::init("T_FILE", "test.log", "T_LEVEL", level, "T_COMP", component, nullptr, nullptr);
    QRVTrace::getInstance()->setPrintTimestamp(false);
    return status;
  }

  // A file that does not exist gives no lines either, so an empty result does not tell whether it
  // was created.
  std::vector<std::string> lines(const std::string &name = "test.log") const {
    std::ifstream file(path(name));
    std::vector<std::string> all;
    for (std::string line; std::getline(file, line);) all.push_back(line);
    return all;
  }
  // An existing file gets no block of settings.
  void createFile(const std::string &name = "test.log") const { std::ofstream(path(name)).flush(); }

  Scratch scratch;
};

TEST_F(Trace, writesWhatTheLevelAndTheComponentsLetThrough) {
  createFile();
  ASSERT_EQ(0, init(QRVTRC_BASIC, QRV_KERNEL));
  bool built = false;
  // Records whether the text of a statement is evaluated at all. A statement that is filtered out
  // must not spend time on building its text.
  const auto text = [&] { return built = true, "off"; };
  QRVTRACE(QRV_KERNEL, QRVTRC_MOST, text());
  QRVTRACE(QRV_DATA_ACCESS, QRVTRC_BASIC, text());
  EXPECT_FALSE(built);
  EXPECT_THAT(lines(), IsEmpty());
  // A trace statement may stand between a failed call and the look at errno, so it has to leave
  // errno as it was.
  errno = 7;
  QRVTRACE(QRV_KERNEL, QRVTRC_BASIC, "pass " << 1);
  EXPECT_EQ(7, errno);
  EXPECT_THAT(lines(), ElementsAre("Tracing component initialized", "(KERNEL  ) pass 1"));
}

TEST_F(Trace, beginsANewFileWithItsSettings) {
  setenv("T_LEVEL", " basic ", 1);
  setenv("T_COMP", "nothing, dacc,kernel ", 1);
  init(QRVTRC_ALL);
  QRVTrace::getInstance()->setPrintTimestamp(true);
  QRVTRACE(QRV_KERNEL, QRVTRC_BASIC, "first");
  const auto all = lines();
  ASSERT_EQ(29u, all.size());
  EXPECT_EQ("/--------------------------- NEW RUN ---------------------------\\", all[1]);
  EXPECT_EQ("Trace level:                         QRVTRC_BASIC (from environment variable T_LEVEL)", all[7]);
  EXPECT_EQ("Status of tracing for components:     (from environment variable T_COMP)", all[8]);
  EXPECT_EQ("                         UTIL     is DISABLED", all[9]);
  EXPECT_EQ("                         KERNEL   is ENABLED", all[12]);
  EXPECT_EQ("Append to file if exists:            ENABLED", all[22]);
  EXPECT_EQ("Print timestamps:                    ENABLED", all[25]);
  EXPECT_EQ("Tracing component initialized", all[27]);
  EXPECT_THAT(all[28], testing::MatchesRegex("\\(KERNEL  , .*[0-9]+:[0-9][0-9]:[0-9][0-9].*\\) first"));
}

// A single digit counts from 0 for QRVTRC_MINIMUM, and 9 is brought down to the highest level.
// Text that is not understood, such as 10 or the full name of a level, leaves the default and does
// not fix the level. A fixed level shows in the -2 from the attempt to change it.
TEST_F(Trace, readsLevelsFromTheEnvironment) {
  const struct {
    const char *text;
    QRVTRCLVL level;
    bool fixed;
  } cases[] = {
      {"None", QRVTRC_NONE, true},   {"0", QRVTRC_MINIMUM, true}, {" minimum\t", QRVTRC_MINIMUM, true},
      {"1", QRVTRC_BASIC, true},     {"3", QRVTRC_ALL, true},     {"9", QRVTRC_ALL, true},
      {"10", QRVTRC_MINIMUM, false}, {"", QRVTRC_MINIMUM, false}, {"QRVTRC_ALL", QRVTRC_MINIMUM, false}};
  for (const auto &[text, level, fixed] : cases) {
    setenv("T_LEVEL", text, 1);
    QRVTrace trace(path().c_str(), "T_LEVEL", "T_COMP");
    EXPECT_EQ(level, trace.getTraceLevel()) << text;
    EXPECT_EQ(fixed ? -2 : 0, trace.setTraceLevel(QRVTRC_NONE)) << text;
  }
}

// NONE and ALL override the names around them, wherever they stand in the list. Unknown names are
// skipped; if no known one remains, all components stay active and can still be changed.
TEST_F(Trace, readsComponentsFromTheEnvironment) {
  const struct {
    const char *text;
    bool utilities, kernel, fixed;
  } cases[] = {{"kernel, stat", false, true, true}, {"KERNEL,NONE,UTIL", false, false, true},
               {"what,KERNEL", false, true, true},  {"KERNEL,all", true, true, true},
               {"what,,", true, true, false},       {"", true, true, false}};
  for (const auto &[text, utilities, kernel, fixed] : cases) {
    setenv("T_COMP", text, 1);
    QRVTrace trace("T_FILE", "T_LEVEL", "T_COMP");
    EXPECT_EQ(utilities, trace.isComponentActive(QRV_UTILITIES)) << text;
    EXPECT_EQ(kernel, trace.isComponentActive(QRV_KERNEL)) << text;
    trace.setTraceLevel(QRVTRC_NONE);  // no file for the warning
    EXPECT_EQ(fixed ? -2 : 0, trace.disableComponent(QRV_UTILITIES)) << text;
  }
}

TEST_F(Trace, tellsOfChangesAndRefusalsInTheFile) {
  createFile();
  init();
  const auto trace = QRVTrace::getInstance();
  EXPECT_EQ(0, trace->setTraceLevel(QRVTRC_MOST));  // not told: the file is not open yet
  // This warning is the first thing to be written and so opens the file, after which every change
  // is told. Level 5 is the first invalid one, as QRVTRC_ALL is 4.
  EXPECT_EQ(-2, trace->setTraceLevel(static_cast<QRVTRCLVL>(5)));
  EXPECT_EQ(-2, trace->enableComponent(QRV_COMPONENT_COUNT));
  EXPECT_FALSE(trace->isComponentActive(QRV_ALL_COMPONENTS));
  trace->setTraceLevel(QRVTRC_ALL);
  trace->disableComponent(QRV_STATISTICS);
  EXPECT_FALSE(trace->isComponentActive(QRV_STATISTICS));
  // Disabling no component switches all of them on again, including the one disabled just before.
  trace->disableComponent(QRV_NO_COMPONENT);
  EXPECT_TRUE(trace->isComponentActive(QRV_STATISTICS));
  trace->setFlush(true);
  trace->setAppendMode(false);
  trace->setPrintSourceLine(true);
  EXPECT_TRUE(trace->getFlush() && trace->getPrintSourceLine());
  EXPECT_FALSE(trace->getAppendMode() || trace->getPrintTimestamp());
  EXPECT_THAT(
      lines(),
      ElementsAre("Tracing component initialized", "WARNING: Attempted to set invalid tracelevel 5, ignored.",
                  "WARNING: Attempted to enable invalid component 13",
                  "WARNING: Attempted to get status of invalid component -2", "NOTE: Changed tracelevel to 4",
                  "NOTE: Component STAT     is now DISABLED", "NOTE: All Components are now ENABLED",
                  "NOTE: Status of flushing changed to ENABLED", "NOTE: Append mode was set to DISABLED",
                  "NOTE: Source line printing mode was ENABLED"));
}

TEST_F(Trace, refusesToChangeWhatTheEnvironmentHasFixed) {
  std::ofstream(path()) << "of an earlier run\n";
  setenv("T_FILE", path().c_str(), 1);
  setenv("T_LEVEL", "BASIC", 1);
  setenv("T_COMP", "ALL", 1);
  QRVTrace trace("T_FILE", "T_LEVEL", "T_COMP");
  // Called before anything is written, so the file is emptied when it is opened and the line of
  // the earlier run is gone. For the same reason no note of this change appears.
  trace.setAppendMode(false);
  EXPECT_EQ(-2, trace.setTraceLevel(QRVTRC_ALL));
  EXPECT_EQ(-2, trace.disableComponent(QRV_KERNEL));
  EXPECT_EQ(-2, trace.setTracefileName("other"));
  EXPECT_THAT(
      lines(),
      ElementsAre("Tracing component initialized",
                  "WARNING: Attempted to change tracelevel, environment variable overrides",
                  "WARNING: Attempted to change enabled components, environment variable overrides",
                  "WARNING: Attempted to change name of tracefile to other, environment variable overrides"));
}

// If the new file cannot be opened, the trace says so, returns 1 and stays with the old one. If it
// can, the old file ends with the announcement of the change and the new one begins with the name
// of the old, without a block of settings.
TEST_F(Trace, goesOnInAnotherFile) {
  createFile();
  init();
  QRVTRACE(QRV_UTILITIES, QRVTRC_BASIC, "one");
  EXPECT_EQ(1, QRVTrace::getInstance()->setTracefileName(path("missing/a.log")));
  EXPECT_EQ(path(), QRVTrace::getInstance()->getTracefileName());
  EXPECT_THAT(lines(), testing::Contains("WARNING: Failed to open new tracefile, continue trace here"));
  EXPECT_EQ(0, QRVTrace::getInstance()->setTracefileName(path("b.log")));
  QRVTRACE(QRV_UTILITIES, QRVTRC_BASIC, "two");
  EXPECT_EQ("NOTE: Attempting to change name of tracefile to " + path("b.log"), lines().back());
  EXPECT_THAT(lines("b.log"), ElementsAre("NOTE: Previous tracefile was" + path(), "(UTIL    ) two"));
}

TEST_F(Trace, stopsForGoodWhenItsFileCannotBeOpened) {
  setenv("T_FILE", "", 1);
  init();
  // The file is opened only at this statement, so the failure shows here and not in init. From
  // then on even the lowest level is off and changes are refused, until another init starts a new
  // trace.
  QRVTRACE(QRV_UTILITIES, QRVTRC_BASIC, "lost");
  EXPECT_FALSE(QRVTrace::isEnabled(QRV_UTILITIES, QRVTRC_MINIMUM));
  EXPECT_EQ(-2, QRVTrace::getInstance()->setTraceLevel(QRVTRC_BASIC));
  unsetenv("T_FILE");
  init();
  EXPECT_TRUE(QRVTrace::isEnabled(QRV_UTILITIES, QRVTRC_MINIMUM));
}

// Under the default name a symbolic link, a hard link and a pipe are tried in turn, and nothing
// may reach the victim. Each init makes the trace open the name anew. A link that the environment
// names was chosen on purpose and is followed.
TEST_F(Trace, followsNoLinkPlantedUnderItsStandardName) {
  createFile("victim");
  std::filesystem::create_symlink(path("victim"), path());
  init();
  QRVTRACE(QRV_UTILITIES, QRVTRC_BASIC, "secret");
  std::filesystem::remove(path());
  std::filesystem::create_hard_link(path("victim"), path());
  init();
  QRVTRACE(QRV_UTILITIES, QRVTRC_BASIC, "secret");
  std::filesystem::remove(path());
  mkfifo(path().c_str(), 0666);  // must not make the server wait for a reader
  init();
  QRVTRACE(QRV_UTILITIES, QRVTRC_BASIC, "secret");
  EXPECT_THAT(lines("victim"), IsEmpty());

  std::filesystem::create_symlink(path("victim"), path("configured"));
  setenv("T_FILE", path("configured").c_str(), 1);
  init();
  QRVTRACE(QRV_UTILITIES, QRVTRC_BASIC, "meant to be here");
  EXPECT_EQ("(UTIL    ) meant to be here", lines("victim").back());
}

TEST_F(Trace, convertsTextsAndCutsLongOnesBetweenCharacters) {
  createFile();
  UErrorCode status = U_ZERO_ERROR;
  const QRVConverter latin1(ucnv_open("ISO-8859-1", &status));
  init();
  QRVTrace::getInstance()->setConverter(latin1.get());
  QRVTRACE(QRV_UTILITIES, QRVTRC_BASIC, "gr\xFC\xDF");
  EXPECT_EQ("(UTIL    ) grüß", lines().back());
  // In UTF-8 the text has 1 + 2 * 1100 bytes. The 1023 that remain are the x and 511 whole
  // characters of 2 bytes; byte 1024 would be half of the next one. The 11 bytes before them are
  // the component and a blank.
  QRVTRACE(QRV_UTILITIES, QRVTRC_BASIC, "x" + std::string(1100, '\xFC'));
  EXPECT_EQ(11u + 1023u, lines().back().size());
}

// As when an allocation fails inside the trace and is reported.
TEST_F(Trace, neverWaitsForItsOwnThread) {
  createFile();
  init();
  // Held until the end of the test. A statement of the same thread is dropped meanwhile instead of
  // waiting for itself, which is why the other tests call getInstance anew between their
  // statements.
  const auto trace = QRVTrace::getInstance();
  QRVTRACE(QRV_UTILITIES, QRVTRC_BASIC, "dropped");
  EXPECT_THAT(lines(), IsEmpty());
}

// Four threads write 200 lines each, and each replaces the trace at i = 0, 50, 100 and 150. No
// line may be lost or mixed with another.
TEST_F(Trace, keepsLinesWholeWhileThreadsTraceAndReplaceIt) {
  createFile();
  init(QRVTRC_ALL);
  std::vector<std::thread> threads;
  for (int thread = 0; thread < 4; ++thread)
    threads.emplace_back([&, thread] {
      for (int i = 0; i < 200; ++i) {
        QRVTRACE(QRV_KERNEL, QRVTRC_ALL, std::string(50, static_cast<char>('a' + thread)));
        if (i % 50 == 0) init(QRVTRC_ALL);
      }
    });
  for (std::thread &thread : threads) thread.join();
  int written = 0;
  for (const std::string &line : lines()) {
    if (!line.starts_with("(KERNEL")) continue;
    ++written;
    // The text is looked for behind the bracket and not at a fixed place, because another thread
    // may write between init and the moment its timestamps are switched off.
    const std::string text = line.substr(line.find(") ") + 2);
    // Each thread writes a single letter 50 times, so a line with parts of two threads, or a
    // shortened one, differs from the repeated first letter.
    EXPECT_EQ(std::string(50, text[0]), text);
  }
  EXPECT_EQ(800, written);
}

}  // namespace
