/*
 * Checks the lists of attribute values, the random draws for samples, and the probes that keep one
 * of two sides for a record number. A list is filled by insert, then sorted, then read in ranges
 * by an AttReader, with the same result in memory and on disk. On disk a small memory budget makes
 * for sorted runs that are merged back into the list.
 */
#include <random>

#include "DataArray.h"
#include "Probe.h"
#include "Sorter.h"
#include "messaging/raised.h"
#include "openFiles.h"

using AttributeList = RaisingTest;

TEST_F(AttributeList, IsSortedAlikeInMemoryAndInRunsOfAnySize) {
  std::minstd_rand random(1);
  std::vector<SprintAtt> entries(2 * AttArray::BlockSize + 100);
  // At most 41 * 60 = 2460 different values, negative and positive; equal ones must keep the order
  // of their rids, as in the stable sort below.
  for (int32_t rid = 0; rid < std::ssize(entries); ++rid)
    entries[rid] = {
        std::ldexp(static_cast<float>(random() % 41) - 20.5F, static_cast<int>(random() % 60) - 30), rid, 1};
  std::vector<SprintAtt> expected = entries;
  std::ranges::stable_sort(expected, {}, &SprintAtt::value);

  for (const auto &[onDisk, budget] :
       {std::pair(false, 1 << 20), {true, 1 << 20}, {true, 150000}, {true, 0}}) {
    TreeGlobal global;
    global.onDisk = onDisk;
    global.memoryBudget = budget;
    short rc = 0;
    AttArray list(rc, global, 0, 0);
    ASSERT_EQ(rc, 0);
    // An empty list gives 1, a sorted one 0 and a failure -2.
    EXPECT_EQ(list.sort(), 1);
    ASSERT_EQ(list.insert(entries), 0);
    ASSERT_EQ(list.sort(), 0);
    std::vector<SprintAtt> sorted;
    AttReader reader(list);
    for (long first = 0; first < list.size(); first += 1000)  // some ranges lie across two blocks
      reader.scan(first, std::min(1000L, list.size() - first), [&](std::span<const SprintAtt> block) {
        sorted.insert(sorted.end(), block.begin(), block.end());
      });
    EXPECT_TRUE(sorted == expected) << onDisk << ' ' << budget;
  }
}

TEST_F(AttributeList, IsNotSortedWhenItsRunsCannotBeMergedIntoIt) {
  const Folder lists;
  TreeGlobal global;
  global.onDisk = true;
  global.memoryBudget = 0;
  global.ivWorkingDirectory = lists.path();
  short rc = 0;
  AttArray list(rc, global, 0, 0);
  ASSERT_EQ(list.insert(std::vector<SprintAtt>(AttArray::BlockSize + 1)), 0);
  // Done after insert, so that only the merge back into the list meets a device on which writes
  // fail for lack of space. The one entry beyond a block makes for more than one run.
  replaceOpenFiles(lists, "/dev/full");
  EXPECT_EQ(list.sort(), -2);
  EXPECT_THAT(raised(), testing::ElementsAre(8503, 8508));
}

TEST_F(AttributeList, HasWhatIsNoNumberAtItsEnd) {
  std::vector<SprintAtt> entries = {{-NAN, 0}, {INFINITY, 1}, {NAN, 2}, {-INFINITY, 3}}, scratch;
  // NaN compares false with everything, so a plain < would give no valid order; both go last,
  // whatever their sign, in the order they came.
  sortByValue(entries, scratch);
  EXPECT_THAT((std::array{entries[0].rid, entries[1].rid, entries[2].rid, entries[3].rid}),
              testing::ElementsAre(3, 1, 0, 2));
}

TEST(Sample, IsDrawnFromOneSequence) {
  DataArray::_rand = 1;
  for (const double number : {0.51387, 0.17574, 0.30865}) EXPECT_NEAR(DataArray::draw(), number, 1e-5);
}

TEST(RidProbe, HoldsWhatItHasRoomFor) {
  BitProbe bits(65);
  EXPECT_TRUE(bits.consider(64, true) && bits.consider(3, true) && bits.consider(3, false));
  EXPECT_FALSE(bits.consider(65, true) || bits.consider(-1, true));
  EXPECT_THAT((std::array{bits.probe(64), bits.probe(3), bits.probe(65)}), testing::ElementsAre(1, 0, -1));

  HashProbe table(7);  // all slots but one
  for (int32_t rid = 0; rid < 14; ++rid) EXPECT_TRUE(table.consider(rid * 8, rid % 2 == 0));
  EXPECT_FALSE(table.consider(1, true));
  // The key -8 was not put in and gives 0, just as a record on the false side does, where BitProbe
  // above gives -1 for a number out of its range.
  for (int32_t rid = -1; rid < 14; ++rid) EXPECT_EQ(table.probe(rid * 8), rid % 2 == 0) << rid;

  const auto typeOf = [](const auto &probe) { return probe.type(); };
  EXPECT_STREQ(std::visit(typeOf, getRidProbe(5000, 1000000)), "HashProbe");
  EXPECT_STREQ(std::visit(typeOf, getRidProbe(10000, 1000000)), "BitProbe");
}
