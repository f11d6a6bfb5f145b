/*
 * Builds trees of itemsets with chosen supports, has the measures computed on them, and checks
 * what each threshold prunes. Measures must be computed before pruning, since the pruning calls
 * read the values stored in the itemsets or rules. Pruning changes the tree or the rule array in
 * place, so within a test each call works on what the calls before it have left.
 */
#include "RuleGenerator.h"
#include "StatisticAttribs.h"
#include "assoc/shop.h"

namespace {

HashTree countedTree(const std::vector<std::pair<std::vector<Item>, int32_t>> &itemsets) {
  HashTree tree(2, 0);
  for (const auto &[items, support] : itemsets) tree.add(std::make_unique<XString>(String(items, support)));
  return tree;
}

// Supports are indexed by item and items count from 1, so callers put a 0 in front.
DbStat statOf(int32_t transactions, std::vector<int32_t> supports) {
  DbStat stat;
  stat.ntrans = transactions;
  stat.item_cnt = std::move(supports);
  return stat;
}

// The itemset must be in the tree, as get_str gives null for one it does not find. The cast holds
// because countedTree stores nothing but XStrings.
XString &at(const HashTree &tree, const std::vector<Item> &items) {
  return static_cast<XString &>(*tree.get_str(items));
}

TEST(Measures, CompareWithIndependentItemsAndLeaveMarksAlone) {
  HashTree tree = countedTree({{{1}, 80}, {{2}, 50}, {{1, 2}, 50}, {{3}, 10}, {{1, 3}, 4}});
  const DbStat stat = statOf(100, {0, 80, 50, 10});
  at(tree, {3}).lift = Measures::Unselected;
  StatisticAttribs::itemsets_pv_lift_ci(tree, stat, 100, ConfidenceLevel(0.95));
  // 50 of 100 transactions have both items, where 80 * 50 / 100 = 40 would be expected by chance:
  // 50 / 40 = 1.25.
  EXPECT_DOUBLE_EQ(at(tree, {1, 2}).lift, 1.25);
  EXPECT_NEAR(at(tree, {1, 2}).pval, 10, 1e-9);
  EXPECT_NEAR(at(tree, {1, 2}).lconf, 0.40379, 1e-5);
  EXPECT_EQ(at(tree, {3}).lift, Measures::Unselected);

  // The p-value takes {1,3}, so that the lift threshold of 1 finds nothing more and writes no
  // line. A lift equal to the threshold stays: 1.25 prunes {1} and {2}, whose lift is 1, but not
  // {1,2}.
  EXPECT_THAT(traced([&] {
                EXPECT_EQ(Apriori::pvaluePruneSets(1, tree), 1);
                EXPECT_EQ(Apriori::liftPruneSets(1, tree, true), 0);
                EXPECT_EQ(Apriori::liftPruneSets(1.25, tree), 2);
              }),
              ElementsAre("P-value measure: 1.000000 pruned 1 rules.", "Lift measure pruned 2 sets."));
  // A pruned single item stays in the tree with a mark in place of its lift, while the pruned pair
  // can no longer be found.
  EXPECT_EQ(at(tree, {1}).lift, Measures::LowLift);
  EXPECT_EQ(tree.get_str(String({1, 3})), nullptr);
}

TEST(Measures, RulesNeedTheirBodyAndHeadAndAreThinnedOut) {
  HashTree tree = countedTree({{{1}, 80}, {{2}, 50}, {{1, 2}, 30}, {{1, 2, 3}, 10}});
  StringArr itemsets = tree.get_all();
  itemsets.fillInStringIDs();
  QRVKRuleArr rules;
  RuleGenerator::get_rules({}, {}, tree, nullptr, rules);
  // Only 2 => 1 (30 / 50 = 0.6) and 1 => 2 (30 / 80) come out. {1,2,3} gives no rule, because
  // neither {3} nor {1,3} nor {2,3} is in the tree to serve as head or body.
  ASSERT_EQ(rules.numberOfRules(), 2u);
  // The item counts are empty, so the supports of body and head have to come from the itemsets.
  StatisticAttribs::rules_pv_lift_ci(rules, itemsets, statOf(100, {}));
  EXPECT_EQ(rules.getRule(0)->ivConfidence, 0.6);
  EXPECT_DOUBLE_EQ(rules.getRule(0)->lift, 0.75);
  EXPECT_DOUBLE_EQ(rules.getRule(1)->pval, -12.5);

  // The logarithm of the threshold is between the two.
  EXPECT_THAT(traced([&] { Apriori::pvaluePruneRules(1e-7, rules); }),
              ElementsAre("P-value measure pruned 1 rules."));
  // A pruned rule leaves a null in its place and the other rules keep their numbers; releaseArray
  // leaves the nulls out.
  EXPECT_EQ(rules.getRule(1), nullptr);
  EXPECT_EQ(Apriori::liftPruneRules(0.7, rules), 0);
  EXPECT_THAT(traced([&] { Apriori::liftPruneRules(0.8, rules); }),
              ElementsAre("Lift measure pruned 1 rules."));
  EXPECT_THAT(rules.releaseArray(), IsEmpty());
}

TEST(Interest, TheBandIsOpenOnBothSides) {
  for (const double lift : {0.4, 0.5, 1.5, 2.0}) {
    XString itemset(String({1, 2}), {.lift = lift});
    // With a factor of 2 the uninteresting lifts lie between 1/2 and 2, and both ends are
    // interesting already.
    EXPECT_EQ(Apriori::interestPruneSet(itemset, 2), lift == 1.5);
  }
}

TEST(Interest, AgainstAnItemsetWithOneItemLess) {
  HashTree tree = countedTree({{{1}, 100}, {{1, 2}, 50}});
  const DbStat stat = statOf(1000, {0, 100, 400});
  // {1} and the count of item 2 let 100 * 400 / 1000 = 40 be expected for {1,2}, and 1.26 * 40 =
  // 50.4. At 1.5 the bound is 60, which a support of 50 misses.
  EXPECT_EQ(Apriori::interestPruneSets(tree, stat, 1.26), 0);  // 50.4 is cut down to 50
  EXPECT_THAT(traced([&] { Apriori::interestPruneSets(tree, stat, 1.5); }),
              ElementsAre("Interest measure: 1.500000 pruned 1 sets."));
  EXPECT_EQ(at(tree, {1, 2}).lift, Measures::Uninteresting);
}

TEST(Interest, AgainstTheNearestItemsetsOfCategories) {
  // 1 and 2 are in category 4, which is in 5; 3 is in 5 by way of 7, which has no itemset.
  const Taxonomy taxonomy = taxonomyOf({{4, 1}, {4, 2}, {5, 4}, {7, 3}, {5, 7}});
  const DbStat stat = statOf(1000, {0, 100, 100, 50, 200, 400, 500, 100});
  HashTree tree = countedTree({{{5, 6}, 200}, {{4, 6}, 160}, {{1, 6}, 80}, {{2, 6}, 20}, {{3, 6}, 50}});
  EXPECT_EQ(Apriori::interestPruneSets(tree, nullptr, stat, 1.5), 0);
  // {4,6} lets 160 * 100 / 200 = 80 be expected for {1,6}, exactly its support, so it is pruned.
  // The farther {5,6} would let 50 be expected and {1,6} would pass 1.5 * 50 = 75. {2,6} stays
  // because 20 is far below the 80 expected for it too.
  EXPECT_THAT(traced([&] { Apriori::interestPruneSets(tree, &taxonomy, stat, 1.5); }),
              ElementsAre("Taxonomy based interest measure: 1.500000 pruned 2 sets."));
  EXPECT_TRUE(at(tree, {1, 6}).isMarked() && at(tree, {3, 6}).isMarked());
  EXPECT_EQ(at(tree, {1, 6}).level, 3);
}

}  // namespace
