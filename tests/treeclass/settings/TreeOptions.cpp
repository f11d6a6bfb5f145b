/*
 * Reads options from a command line text or a file, turns them into the settings of a run and
 * checks the helpers around them for memory, progress and files. An option text is cut into
 * tokens, the tokens fill a TreeGlobal, and SetFlags then turns the letters for pruning, subsets
 * and impurity into their values or refuses them. The settings tests share one TreeGlobal, which
 * set renews, so no option carries over from one call to the next.
 */
#include "TreeOptions.h"

#include <thread>

#include "TreeOptionFiles.h"
#include "hostLocale.h"
#include "messaging/raised.h"

using testing::ElementsAre;

namespace {

class TreeSettings : public RaisingTest {
protected:
  short set(const char *options) {
    global.emplace();
    setPowerAndCmdLineOptions(options, *global);
    return SetFlags(*global);
  }
  std::string fileWith(const std::string &content) const {
    std::ofstream(folder / "file") << content;
    return folder / "file";
  }

  std::optional<TreeGlobal> global{std::in_place};
};

// Tokens are asked for by number, starting with 1, until more turns false. That last call brings
// no token, so its result is dropped: three words take four calls.
std::vector<JString> tokens(const char *text) {
  std::vector<JString> all;
  for (bool more = true; more;) all.push_back(getToken(text, static_cast<int>(all.size()) + 1, more));
  all.pop_back();
  return all;
}

}  // namespace

TEST_F(TreeSettings, TakeWordsAndQuotedTextsAsTokens) {
  EXPECT_THAT(tokens(" \t"), ElementsAre());
  EXPECT_THAT(tokens(R"(a "b c" d)"), ElementsAre("a", "b c", "d"));
  EXPECT_THAT(tokens(R"(a"b"c"")"), ElementsAre("a", "b", "c", ""));
  EXPECT_THAT(tokens(R"(a "open end )"), ElementsAre("a", "open end "));
}

TEST_F(TreeSettings, FollowEachOption) {
  // The last of two equal options wins, 12abc is read up to its digits, and 99999999999 is held at
  // INT_MAX. Percentages become shares, so 7.5e1 gives 0.75, and only the first letter of Mq
  // counts.
  ASSERT_EQ(
      set(R"(-space "/my files" -pruning Mq -buf 64 -mdl -memChkRelax 1.5 -growthSize 10 -growthSize 20 -scale )"
          R"(-pruneSize +3 -growthDepth 12abc -pruneDepth 99999999999 -growthPurity 90 -acc 7.5e1 -S -sub e -i r )"
          R"(-onDisk -multiple -unified -depthFirst -sampleFraction .5 -pruneFactor 2 -gains "high risk  " )"
          R"(-distrSizeThreshold none)"),
      0);
  const TreeGlobal &g = *global;
  EXPECT_EQ(std::tuple(g.ivWorkingDirectory, g.memoryBudget, g.memChkRelax),
            std::tuple("/my files", 64 << 20, 1.5));
  EXPECT_EQ(std::tuple(g.growthSize, g.growthDepth, g.growthPurity), std::tuple(20, 12, 0.9F));
  EXPECT_EQ(std::tuple(g.pruneSize, g.pruneDepth, g.accuracy, g.pruneFactor),
            std::tuple(3, INT_MAX, 0.75, 2));
  EXPECT_EQ(std::tuple(g.pruningMethod, g.subsetMethod, g.impurityMeasure),
            std::tuple(TreeGlobal::PARTIAL_MDL, TreeGlobal::EXHAUSTIVE, TreeGlobal::GAIN_RATIO));
  EXPECT_TRUE(g.sampling && g.onDisk && g.multiple && g.unified && g.depthFirst && g.confidenceForClassOnly);
  EXPECT_EQ(std::tuple(g.sampleFraction, g.gainsClass, g.distrSizeThreshold),
            std::tuple(0.5, "high risk", 0));

  // 4096 megabytes exceed an int and are held at INT_MAX. Each -S here is taken as the value of
  // the option before it, so sampling stays off. An unknown option takes no value, and -onDisk
  // after -other still counts.
  ASSERT_EQ(
      set("-buf 4096 -acc nan -par -S -list -S -numGainCharts -S -pruningWeighting -S -other -onDisk -s"), 0);
  EXPECT_EQ(std::tuple(global->memoryBudget, global->accuracy), std::tuple(INT_MAX, 0));
  EXPECT_TRUE(!global->sampling && global->onDisk);
}

TEST_F(TreeSettings, RefuseUnknownLetters) {
  // In the first text -mdl is taken as the pruning method, whose letter is then a dash. That error
  // ends the check, so the wrong -sub behind it raises nothing.
  for (const char *options : {"-pruning -mdl -sub x", "-i", "-sub x"}) EXPECT_EQ(set(options), -2) << options;
  EXPECT_THAT(raised(), ElementsAre(8413, 8414, 8415));
  EXPECT_THAT(raisedTexts, testing::HasSubstr("pruning method: -\n"));
}

TEST_F(TreeSettings, ReportMemoryBeyondTheBudget) {
  global->memoryBudget = 1000;
  const MemoryBooking budget(*global, 1000);
  EXPECT_EQ(WarnMemoryUsage(*global), 0);
  {
    // 1200 bytes in use are a fifth above the budget and still pass the check, with a single
    // warning, while one byte more fails. The bookings end with the block, which brings the use
    // back to 1000.
    const MemoryBooking tolerated(*global, 200);
    EXPECT_EQ(WarnMemoryUsage(*global), 1);
    EXPECT_EQ(WarnMemoryUsage(*global), 0);
    EXPECT_EQ(CheckMemoryUsage(*global), 0);
    const MemoryBooking more(*global, 1);
    EXPECT_EQ(CheckMemoryUsage(*global), -2);
  }
  EXPECT_EQ(global->freeMemory(), 0);
  EXPECT_THAT(raised(), ElementsAre(8601, 8505));
}

TEST(TreeProgress, LooksForACancelRequestAfterLongWorkWithoutAReport) {
  TreeProgress progress;  // of a thread without messaging, for which every report is cancelled
  std::this_thread::sleep_for(std::chrono::milliseconds(410));
  // Even after the wait, 1000 units of work are too few to make it look for a request.
  EXPECT_EQ(progress.worked(1000), 0);
  EXPECT_EQ(progress.worked(2000000), -2);
  EXPECT_TRUE(progress.isCancelled());
}

TEST_F(TreeSettings, MayStandInAFileThatACommandLineNames) {
  const char *const arguments[] = {"-par", "-x", "-par", "a", "-par", "b"};
  // A word that starts with a dash is no file name, so the first -par is passed over and the
  // second gives a. With three arguments the last -par has nothing after it.
  EXPECT_EQ(getParameterFileName(6, arguments), "a");
  EXPECT_EQ(getParameterFileName(3, arguments), "");
  JString options;
  // Returns the number of tokens and joins them with single blanks, whatever blanks and line ends
  // stood between them.
  EXPECT_EQ(readOptionsFile(fileWith(" -buf\t64\n\n-i t"), options), 4);
  EXPECT_EQ(options, "-buf 64 -i t");
  EXPECT_EQ(readOptionsFile(folder / "missing", options), -1);
  EXPECT_EQ(options, "");
  EXPECT_THAT(raised(), ElementsAre(8402, 8402));
  EXPECT_THAT(raisedTexts, testing::ContainsRegex("missing \\(1\\).*missing \\(4\\)"));
}

TEST_F(TreeSettings, HaveTheirFilesWrittenAndCopiedByLines) {
  const HostLocale host;  // changes nothing in them
  std::ofstream file, nowhere;
  ASSERT_EQ(openOutFile(fileWith("old"), file), 0);
  // The opened file writes nine digits, where a stream left at its default would write six.
  file << '\n' << 1 / 3.0 << "\n\n" << std::string(2000, 'x') << "\nlast" << std::flush;
  std::ostringstream copy;
  EXPECT_EQ(ConcatFiles(copy, folder / "file"), 0);
  EXPECT_EQ(copy.str(), "\n0.333333333\n\n");

  std::ifstream in;
  // Eleven characters and the closing null fill the buffer exactly. The empty first line is passed
  // over.
  char line[12];
  ASSERT_EQ(openInFile(folder / "file", in), 0);
  EXPECT_TRUE(getNextLine(in, line, sizeof line));
  EXPECT_STREQ(line, "0.333333333");
  EXPECT_FALSE(getNextLine(in, line, sizeof line));

  EXPECT_EQ(openOutFile(folder / "no/file", nowhere), -2);
  EXPECT_EQ(ConcatFiles(copy, folder / "missing"), -2);
  EXPECT_EQ(ConcatFiles(copy, folder.path()), -2);
  EXPECT_THAT(raised(), ElementsAre(8402, 8402, 8402, 8509));
}
