/*
 * Checks whether customers contain sequences, and how sequences are built, compared and measured.
 * A slow search that tries every placement gives the expected answers for random histories; the
 * indexed customer, a customer without index and the candidate tree must all agree with it. The
 * remaining tests use small examples that can be followed by hand. A sequence is a flat list of
 * items plus the borders of its itemsets, so equal items with different borders are different
 * sequences.
 */
#include <random>
#include <set>

#include "Customer.h"
#include "StatisticAttribs.h"
#include "assoc/shop.h"

namespace {

using Itemsets = std::vector<std::vector<Item>>;

Sequence sequenceOf(const Itemsets &itemsets, int32_t support = 0) {
  std::vector<Item> items;
  std::vector<int32_t> sizes;
  for (const std::vector<Item> &itemset : itemsets) {
    items.insert(items.end(), itemset.begin(), itemset.end());
    sizes.push_back(itemset.size());
  }
  return Sequence::withSizes(items, sizes, support);
}

// Tries every way to put the itemsets of a sequence into spans of time.
struct History {
  std::map<int32_t, std::vector<Item>> bought;  // by time
  int32_t mingap, maxgap, window;

  // Places the first itemset in each possible span, then calls itself for the rest, so a placement
  // that leads nowhere is given up for the next. A negative lastStart means that nothing is placed
  // yet; times must therefore not be negative.
  bool has(std::span<const std::vector<Item>> itemsets, int32_t lastStart = -1, int32_t lastEnd = -1) const {
    if (itemsets.empty()) return true;
    for (auto start = bought.begin(); start != bought.end(); ++start) {
      std::set<Item> items;
      // The span grows one time at a time and its items add up, so an itemset may be spread over
      // several transactions within the window.
      for (auto end = start; end != bought.end() && end->first - start->first <= window; ++end) {
        items.insert(end->second.begin(), end->second.end());
        // The minimum gap runs from the end of the last span to the start of this one, the maximum
        // from the start of the last to the end of this one, and a maxgap of 0 sets no limit.
        // After a span from 2 to 3 with gaps 1 and 3, the next must lie within 4 to 5.
        const bool follows = lastStart < 0 || (start->first >= lastEnd + mingap &&
                                               (maxgap == 0 || end->first <= lastStart + maxgap));
        if (follows && std::ranges::includes(items, itemsets[0]) &&
            has(itemsets.subspan(1), start->first, end->first))
          return true;
      }
    }
    return false;
  }
};

TEST(Customer, HasTheSequencesThatAPlainSearchFinds) {
  // The fixed seed brings a failing round back; the asserts print its number.
  std::minstd_rand random(1);
  // Draws one or two items from 1 to 3 and 65 to 67. That is few enough for frequent matches and
  // stays below the 70 given to build_index.
  const auto someItems = [&] {
    String itemset;
    for (int count = 1 + random() % 2; count > 0; --count)
      itemset.ivItems.push_back(1 + random() % 3 + 64 * (random() % 2));
    itemset.cleanup();
    return itemset.ivItems;
  };
  std::vector<Itemsets> candidates(40);
  HashTree tree(2, 0);
  for (Itemsets &candidate : candidates) {
    for (int count = 1 + random() % 3; count > 0; --count) candidate.push_back(someItems());
    tree.add(std::make_unique<XSequence>(sequenceOf(candidate)));
  }

  Customer customer, withoutIndex;
  customer.build_index(70);
  int contained = 0;
  for (int round = 0; round < 150; ++round) {
    History history = {{}, round % 3, round % 4 == 0 ? 0 : 2 + round % 5, round % 7 / 2};
    // A customer without index or constraints needs each itemset whole in one transaction, and the
    // next one in a later transaction. A minimum gap of 1 over running numbers says the same.
    History unconstrained = {{}, 1, 0, 0};  // in which each transaction has a time of its own
    customer.reset();
    withoutIndex.reset();
    Transaction transaction;
    for (int count = random() % 12; count > 0; --count) {
      // The time may stay the same, and transactions of equal time then count as one in the
      // history.
      transaction.trans_id += random() % 3;
      transaction.ivItems = unconstrained.bought[12 - count] = someItems();
      std::ranges::copy(transaction.ivItems, std::back_inserter(history.bought[transaction.trans_id]));
      customer.add_trans(transaction);
      withoutIndex.add_trans(transaction);
    }
    customer.set_constraints(history.mingap, history.maxgap, history.window);
    // The index is made from the transactions added so far, so this comes after the last
    // add_trans, and reset_index clears it before the next round.
    customer.set_index();
    size_t expected = 0;
    for (const Itemsets &candidate : candidates) {
      const bool has = history.has(candidate);
      expected += has;
      ASSERT_EQ(customer.contains(sequenceOf(candidate)), has) << round;
      ASSERT_EQ(withoutIndex.contains(sequenceOf(candidate)), unconstrained.has(candidate)) << round;
    }
    // The tree must find as many sequences as the plain search, each counted once however often
    // the customer has it.
    ASSERT_EQ(tree.incr_substr(customer, history.window).size(), expected) << round;
    contained += expected;
    customer.reset_index();
  }
  // Guards against random data in which hardly anything is contained, where the comparisons would
  // prove little.
  EXPECT_GT(contained, 1000);
}

TEST(Customer, ItsIndexFindsTheEarliestTimes) {
  Customer customer;
  for (const auto &[time, item] : {std::pair(1, 1), {3, 2}, {5, 1}, {5, 3}, {6, 2}}) {
    Transaction transaction;
    transaction.trans_id = time;
    transaction.ivItems = {item};
    customer.add_trans(transaction);
  }
  CustIndex index(4);
  index.set_index(customer);
  // 1 is there at time 1, but 3 comes only at time 5, in a second transaction of the same time as
  // the next 1.
  EXPECT_EQ(index.find_itemset(sequenceOf({{2}, {1, 3}}), 1, 0), 5);
  CustIndex::Time end;
  // With a window of 1, the spans 1 to 3 and 3 to 5 are too long for {1,2}; 5 to 6 is the first
  // that fits.
  EXPECT_EQ(index.find_fuzzy_itemset(sequenceOf({{1, 2}}), 0, 0, 1, end), 5);
  EXPECT_EQ(end, 6);
  // Both items are bought at time 5, which a minimum gap of 0 allows and a gap of 1 does not.
  EXPECT_TRUE(index.contains(sequenceOf({{3}, {1}}), 0));
  EXPECT_FALSE(index.contains(sequenceOf({{3}, {1}}), 1));
  // The first 1, at time 1, has no 2 one step later, so the search must move on to the pair at 5
  // and 6.
  EXPECT_TRUE(index.max_contains(sequenceOf({{1}, {2}}), 1, 1));
  EXPECT_FALSE(index.max_contains(sequenceOf({{2}, {3}}), 1, 1));
  EXPECT_TRUE(index.fuzzy_contains(sequenceOf({{1, 2}, {3}}), 1, 2));
}

TEST(Sequence, GrowsAndIsOrderedWithItsBorders) {
  const Sequence two = sequenceOf({{1, 2}, {3}});
  // The flag tells whether the new item opens an itemset of its own or joins the neighbouring one.
  EXPECT_TRUE(sequenceOf({{2}}).precededBy(1, false).followedBy(3, true) == two);
  EXPECT_FALSE(sequenceOf({{2}}).precededBy(1, true).followedBy(3, true) == two);
  Sequence unsorted = sequenceOf({{2, 1}, {5, 4, 3}});
  unsorted.cleanup();
  EXPECT_TRUE(unsorted == sequenceOf({{1, 2}, {3, 4, 5}}));
  size_t position = 0;
  EXPECT_TRUE(two.find_item(1, position));
  // The search carries on from the position and stays within the itemset: 3 is in the next one, so
  // the position stops at 2, where that begins.
  EXPECT_FALSE(two.find_item(3, position));
  EXPECT_EQ(position, 2u);

  EXPECT_LT(seq_cmp(sequenceOf({{1, 2}}), sequenceOf({{1}, {2}})), 0);
  // The first item of each is left out of the comparison, which leaves {2}, {3} on both sides.
  EXPECT_EQ(seq_2_cmp(two, sequenceOf({{9}, {2}, {3}})), 0);
  EXPECT_GT(seq_2_cmp(two, sequenceOf({{1, 2, 3}})), 0);
  EXPECT_LT(seq_dispcmp(two, sequenceOf({{1, 2, 3, 4}})), 0);
  EXPECT_GT(seq_dispcmp_pval(XSequence(two, {.pval = 1}), XSequence(two)), 0);
}

TEST(Sequence, IsMeasuredAgainstItsItemsets) {
  HashTree tree(2, 0);
  // {1,2} and {1}, {2} have the same items but different supports, so a lookup has to heed the
  // borders.
  for (const Sequence &each : {sequenceOf({{1, 2}}, 50), sequenceOf({{1}, {2}}, 7), sequenceOf({{3}}, 40),
                               sequenceOf({{1, 2}, {3}}, 20)})
    tree.add(std::make_unique<XSequence>(each));
  DbStat stat;
  stat.cust = true;
  stat.ncust = 100;
  stat.ntrans = 400;
  StatisticAttribs::sequences_pv_lift_ci(tree, stat, ConfidenceLevel(0));
  EXPECT_DOUBLE_EQ(tree.get_str(sequenceOf({{1, 2}, {3}}))->get_lift(), 3);
  EXPECT_DOUBLE_EQ(tree.get_str(sequenceOf({{1, 2}}))->get_lift(), 1);
}

}  // namespace
