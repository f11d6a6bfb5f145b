/*
 * Reads small tables through the Db and checks which transactions a pass delivers, how a taxonomy,
 * a filter or an index changes them, and what the statistics count. Most tests go through pass,
 * which turns each transaction into a line of its time and items. Items are numbered as they first
 * appear, so the expected numbers depend on the order of the rows. Further tests cover rows that
 * arrive late, a stop during counting, times read from the group, and names for temporary files.
 */
#include "assoc/shop.h"

namespace {

// "time: items" for each transaction.
Texts pass(Db &db, const Scope &scope = {}, int32_t indexLength = 0) {
  Texts lines;
  const short rc = DbIter(db, scope, indexLength).forEach([&](const Transaction &transaction) {
    lines.push_back(std::to_string(transaction.trans_id) + ": " + text(transaction.items()));
    // With an index, each item of the transaction has a 1 in it; without one there must be none.
    EXPECT_EQ(std::ranges::count(transaction.index, 1), indexLength ? transaction.num_items() : 0);
    // True asks for the next transaction.
    return true;
  });
  EXPECT_EQ(rc, 0);
  return lines;
}

TEST(DbIter, RowsOfAGroupThatFollowEachOtherAreATransaction) {
  for (const int64_t keptBytes : {0, 30, 1000}) {
    // b is 1, a is 2 and d is 3; c gets no number because its row has no group. That row still
    // ends the transaction, so the next a of g1 stands alone. Missing and blank items are passed
    // over, a repeated b counts once, and g0 is left without a transaction or a number.
    Shop shop({{"g0", {}},
               {"g1", "b"},
               {"g1", " "},
               {"g1", "a"},
               {"g1", "b"},
               {{}, "c"},
               {"g1", "a"},
               {"g2", "d"}});
    ASSERT_EQ(shop.open({.keptBytes = keptBytes}), 0);
    short rc = 0;
    DbIter (*shop.db)(rc);  // a pass that is broken off keeps nothing
    // The second pass may come from memory, if the first could keep everything, and must give the
    // same lines.
    for (int i = 0; i < 2; ++i) EXPECT_THAT(pass(*shop.db), ElementsAre("1: 1 2", "2: 2", "3: 3"));
    EXPECT_EQ(shop.db->kept.isComplete(), keptBytes == 1000);
  }
}

TEST(DbIter, ExtendsReducesAndLimitsThem) {
  Shop shop(rowsOf({"tea milk", "milk", "tea", "beyond"}));
  shop.addPath({{"tea", "hot"}, {"hot", "drinks"}}, true);
  ASSERT_EQ(shop.open({.max_trans = 3}), 0);
  // tea is 1 and milk is 2, and tea brings its categories 3 and 4 along. The fourth basket is
  // beyond max_trans.
  EXPECT_THAT(pass(*shop.db), ElementsAre("1: 1 2 3 4", "2: 2", "3: 1 3 4"));
  const BitMap drinks = bitsOf({4});
  FlatTax lists;
  lists.init(*shop.db->taxonomy(), &drinks);
  // Only item 4 is wanted, so the basket with nothing but milk becomes empty and is not delivered,
  // while the others keep their times.
  EXPECT_THAT(pass(*shop.db, {.ftax = &lists}, 5), ElementsAre("1: 4", "3: 4"));
  EXPECT_THAT(pass(*shop.db, {.filter = &drinks}), ElementsAre("1: 4", "3: 4"));
  // An index of length 2 has room for item 1 only; items beyond it are dropped.
  EXPECT_THAT(pass(*shop.db, {}, 2), ElementsAre("1: 1", "3: 1"));

  short rc = 0;
  const DbStat stat(rc, *shop.db, false, 1025);
  EXPECT_THAT(stat.item_cnt, ElementsAre(0, 2, 2, 2, 2));
  // With categories the lengths are 4, 1 and 3, a mean of 8 / 3; as bought they are 2, 1 and 1, a
  // mean of 4 / 3.
  EXPECT_EQ(std::tuple(stat.max_tlen, stat.max_orig_tlen, stat.mean_tlen, stat.mean_orig_tlen),
            std::tuple(4, 2, 8 / 3.0, 4 / 3.0));
  EXPECT_EQ(stat.hash(3, 7), 1031u);
  // tea and milk meet in the first basket only, tea and its category in the first and the third.
  EXPECT_EQ(stat.hash_count(1, 2), 1);
  EXPECT_EQ(stat.hash_count(1, 3), 2);
}

TEST(DbIter, ItemsThatComeAfterTheFirstPassAreLeftOut) {
  const Messages messages;
  Shop shop(rowsOf({"a b c", "a b c"}));
  // Nothing is kept in memory, so the search reads the source again and meets the rows appended
  // below.
  shop.prepare("-supcnt 2", 0);
  for (int i = 0; i < 3000; ++i) shop.source->append({"new", std::to_string(i)});
  int32_t count = 0;
  // All subsets of a, b and c have support 2: 3 single items, 3 pairs and 1 triple. The late items
  // neither count nor enter the dictionary.
  EXPECT_EQ(shop.search().compute_lits(count)->size(), 7);
  EXPECT_EQ(shop.db->item_dict.nitems(), 3);
}

TEST(DbStat, ThePairsOfOneTransactionDoNotHoldUpAStop) {
  Shop shop(rowsOf({"a b c"}));
  // No Messages object is made here, so reporting progress fails, which asks the count to stop.
  // The three pairs of the basket are then left uncounted and the result is -2.
  ASSERT_FALSE(shop.progress.report(0));  // there is no messaging
  ASSERT_EQ(shop.open({.progress = &shop.progress}), 0);
  short rc = 0;
  EXPECT_THAT(DbStat(rc, *shop.db, false, 2).pair_cnt, ElementsAre(0, 0));
  EXPECT_EQ(rc, -2);
}

TEST(DbIter, TheGroupMayTellTheTime) {
  // A number may have blanks before and other text after it, and is held at the largest 32-bit
  // value. Dates become days counted from the start of year 00, which has 366: 010301 is 366 + 60
  // = 426, and 960101 is 96 * 365 + 24 + 1 = 35065. What does not fit the format, such as month 13
  // or a missing dash, gives 0.
  const std::tuple<DateFormat, const char *, const char *> cases[] = {
      {DateFormat::simpleInteger, " -20x", "-20: 1"},
      {DateFormat::simpleInteger, "99999999999", "2147483647: 1"},
      {DateFormat::yymmdd, "960101", "35065: 1"},
      {DateFormat::yymmdd, "001231", "366: 1"},
      {DateFormat::yymmdd, "010301", "426: 1"},
      {DateFormat::yymmdd, "961301", "0: 1"},
      {DateFormat::yymmdd, "T0001", "0: 1"},
      {DateFormat::yyddd, "96-001", "35065: 1"},
      {DateFormat::yyddd, "96001", "0: 1"}};
  for (const auto &[format, group, expected] : cases) {
    Shop shop(Rows{{group, "a"}});
    shop.open({.date_format = format});
    EXPECT_THAT(pass(*shop.db), ElementsAre(expected)) << group;
  }
}

TEST(Db, ASampleHasOnlyAName) {
  const Folder folder;
  Shop shop({});
  shop.open({.workDirectory = folder.path(), .sample_freq = 100});
  EXPECT_THAT(*shop.db->sample_file, testing::StartsWith(folder.path()));
  EXPECT_NE(shop.db->sample_file, shop.db->conv_db);
  // Opening only chooses the name; no file has been made in the folder yet.
  EXPECT_TRUE(std::filesystem::is_empty(folder.path()));
  // Without a folder the name is relative to the current one.
  EXPECT_THAT(tempName({}), testing::StartsWith("./"));
}

}  // namespace
