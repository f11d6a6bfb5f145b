/*
 * Holds the search against a slow miner that counts each part of each basket, and then looks at
 * its single steps. Market makes random baskets and knows the exact supports, expected() derives
 * the itemsets and rules from them, and mine() runs the real search in a Shop and translates its
 * ids back into the same bit sets. The Shop has to be filled, then prepared with the options, then
 * constrained, and only then searched. The later tests call one step each with a budget, filter or
 * limit that leads it down a certain path.
 */
#include <bit>
#include <random>

#include "assoc/shop.h"

namespace {

// ---- Against a miner that counts every part of every basket -----------------------------------------------

// Items are called by numbers below 64, and a set of them is a word with their bits.
using Set = uint64_t;
using Supports = std::map<Set, int32_t>;
using Rules = std::map<std::pair<Set, Set>, double>;  // body and head: confidence

constexpr Set bit(int item) {
  // The item must be below 64, and the one is 64 bits wide, as an int could not be shifted that
  // far.
  return Set{1} << item;
}

struct Market {
  std::vector<Set> baskets;
  std::vector<std::pair<int, int>> parents;  // of a child, from the bottom up

  // Some items are popular, and some come in a bundle.
  Market(int count, int items, int length, unsigned seed) {
    std::minstd_rand random(seed);
    while (count-- > 0) {
      Set basket = random() % 4 == 0 ? 0b1111100 & (random() | random()) : 0;
      while (std::popcount(basket) < length) basket |= bit(random() % items);
      baskets.push_back(basket);
    }
  }
  // One walk over the pairs is enough because they go from the bottom up: 0 adds 20, and the later
  // pair of 20 then adds 23.
  Set withAncestors(Set set) const {
    for (const auto &[child, parent] : parents)
      if (set & bit(child)) set |= bit(parent);
    return set;
  }
  // True if an item is in the set together with one of its own ancestors. Such sets say nothing
  // new and are not mined.
  bool hasRelatives(Set set) const {
    for (int item = 0; item < 64; ++item)
      if ((set & bit(item)) && (withAncestors(bit(item)) & set) != bit(item)) return true;
    return false;
  }
  // The set itself is included, since withAncestors keeps the item it starts from.
  Set withDescendants(Set set) const {
    Set all = 0;
    for (int item = 0; item < 64; ++item)
      if (withAncestors(bit(item)) & set) all |= bit(item);
    return all;
  }
  Supports frequent(int32_t minimum) const {
    std::unordered_map<Set, int32_t> counts;
    // Goes through the non-empty parts by subtracting one and masking: 101 gives 101, 100 and 001.
    // The work doubles with each item of a basket, so baskets have to stay short.
    for (const Set basket : baskets)
      for (Set all = withAncestors(basket), part = all; part != 0; part = (part - 1) & all) ++counts[part];
    Supports result;
    for (const auto &[set, count] : counts)
      if (count >= minimum && !hasRelatives(set)) result[set] = count;
    return result;
  }

  // Appends the items of a basket in descending order, so that the search cannot rely on sorted
  // input.
  void fill(Shop &shop) const {
    for (size_t i = 0; i < baskets.size(); ++i)
      for (int item = 63; item >= 0; --item)
        if (baskets[i] & bit(item)) shop.source->append({std::to_string(i), std::to_string(item)});
    Rows rows;
    for (const auto &[child, parent] : parents)
      rows.push_back({std::to_string(child), std::to_string(parent)});
    if (!rows.empty()) shop.addPath(rows, true);
  }
};

struct Found {
  Supports itemsets;
  Rules rules;
};

// Single items are always there, and so are the bodies that a rule might have.
Found expected(const Supports &frequent, const std::function<bool(Set)> &isWanted) {
  Found found;
  for (const auto &[set, support] : frequent) {
    if (std::has_single_bit(set) || isWanted(set)) found.itemsets[set] = support;
    if (std::has_single_bit(set) || !isWanted(set)) continue;
    // Takes the lowest bit as the head, then clears it: 1100 gives the head 0100 with the body
    // 1000, then the reverse.
    for (Set rest = set; rest != 0; rest &= rest - 1) {
      const Set head = rest & -rest, body = set - head;
      // The lookup cannot fail, because a part of a frequent set is at least as frequent and has
      // no relatives either. The body joins the itemsets even if it is not wanted itself.
      found.itemsets[body] = frequent.at(body);
      const double confidence = static_cast<double>(support) / frequent.at(body);
      // Has to be the confidence that the Shop mines with, or the rules would differ.
      if (confidence >= 0.6) found.rules[{body, head}] = confidence;
    }
  }
  return found;
}

Found mine(Shop &shop) {
  Apriori::Model model;
  EXPECT_EQ(shop.search().compute_rules(model), 0);
  const auto setOf = [&](int32_t id) {
    Set set = 0;
    // The search numbers the items in its own way, so the names lead back to the numbers of the
    // market.
    for (const Item item : model.itemsets.str(id)->ivItems) set |= bit(std::stoi(shop.names->get_name(item)));
    return set;
  };
  Found found;
  // A set that comes up twice would vanish in the map, hence the check on each insertion.
  for (size_t id = 0; id < model.itemsets.size(); ++id)
    EXPECT_TRUE(found.itemsets.emplace(setOf(id), model.itemsets.str(id)->ivSupport).second) << "twice";
  for (const QRVDAssocRule &rule : model.rules.releaseArray()) {
    EXPECT_TRUE(
        found.rules.insert({{setOf(rule.ivAntecedent), setOf(rule.ivConsequent)}, rule.ivConfidence}).second);
    // The support of a rule is that of body and head together.
    EXPECT_EQ(rule.ivSupportCount, found.itemsets[setOf(rule.ivRuleItemset)]);
  }
  return found;
}

// Mines without constraints, with a list of wanted items and with one of unwanted items. Returns for each
// the statistics.
std::vector<AprioriStat> compare(const Market &market, const Supports &frequent, const std::string &options,
                                 int64_t keptBytes, const std::vector<int> &listed) {
  Set selected = 0;
  std::string list;
  for (const int item : listed) {
    // Must select the same items as the "desc" of the condition: the listed one and what lies
    // below it.
    selected |= market.withDescendants(bit(item));
    list += "or 1 and desc 0 \"" + std::to_string(item) + "\" ";
  }
  const std::pair<ConstraintKind, std::function<bool(Set)>> cases[] = {
      {ConstraintKind::NONE, [](Set) { return true; }},
      {ConstraintKind::INCLUDING, [&](Set set) { return (set & selected) != 0; }},
      {ConstraintKind::EXCLUDING, [&](Set set) { return (set & selected) == 0; }}};
  std::vector<AprioriStat> statistics;
  for (const auto &[kind, isWanted] : cases) {
    SCOPED_TRACE(options + ", constraint " + std::to_string(static_cast<int>(kind)));
    // A fresh Shop for each constraint, so that no counts or memory are carried over.
    Shop shop({});
    market.fill(shop);
    shop.prepare(options, keptBytes);
    if (kind != ConstraintKind::NONE) shop.constrain(kind, list);
    const Found found = mine(shop), wanted = expected(frequent, isWanted);
    EXPECT_EQ(found.itemsets, wanted.itemsets);
    EXPECT_EQ(found.rules, wanted.rules);
    // Two empty sets of rules would agree as well and prove nothing.
    EXPECT_THAT(wanted.rules, testing::Not(IsEmpty()));
    statistics.push_back(shop.stat);
  }
  return statistics;
}

TEST(Apriori, FindsWhatCountingEverythingFinds) {
  const Messages messages;
  for (const bool withTaxonomy : {false, true}) {
    Market market(120, 14, 4, withTaxonomy ? 2 : 1);
    // Item 2 has two parents that share the ancestor 23, which must still be counted once per
    // basket.
    if (withTaxonomy) market.parents = {{0, 20}, {2, 20}, {2, 21}, {3, 21}, {9, 22}, {20, 23}, {21, 23}};
    // The same minimum as in the options below.
    const Supports frequent = market.frequent(4);
    const std::vector<int> listed = {4, 11, withTaxonomy ? 20 : 7};
    // First with a megabyte for the kept transactions and with lengths counted apart.
    compare(market, frequent, "-supcnt 4 -merge 0 -filter 2", 1 << 20, listed);
    // Without room for the transactions, and with as many lengths in a pass as can be.
    for (const AprioriStat &stat :
         compare(market, frequent, "-supcnt 4 -merge 2000000000 -cust", 100, listed))
      EXPECT_EQ(stat.rows[2].pass_num, stat.rows[3].pass_num);
  }
}

TEST(Apriori, FindsTheSameInBatches) {
  const Messages messages;
  // Baskets of 7 out of 40 items give so many triples that the buffer of 0.55 megabytes cannot
  // take them at once.
  Market market(400, 40, 7, 3);
  market.parents = {{0, 50}, {1, 50}};
  const std::vector<int> listed = {4, 11, 12, 13, 14, 15, 20, 21, 22, 23, 30, 31, 32, 50};
  const std::vector<AprioriStat> statistics =
      compare(market, market.frequent(7), "-supcnt 7 -buf 0.55", 1 << 20, listed);
  // More than one row of length 3 shows that the triples were counted in batches. This is not
  // asked of the third run, where the listed items are excluded.
  for (const AprioriStat &stat : std::span(statistics).first(2))
    EXPECT_GT(std::ranges::count(stat.rows, 3, &AlgStat::Row::item_len), 1);
}

TEST(Apriori, AConditionOfSeveralTermsGivesTheRulesOfItsItemsets) {
  const Messages messages;
  Market market(120, 14, 4, 1);
  market.parents = {{4, 20}};
  for (const bool isExcluding : {false, true}) {
    Shop shop({});
    market.fill(shop);
    shop.prepare("-supcnt 4");
    // No pair has all three.
    shop.constrain(ConstraintKind::COMPLEX, R"(or 3 . item 0 "2" . item 0 "3" . desc 0 "20")");
    // The constraint asks for 2, 3 and something at or below 20, thus 4 or 20 itself.
    shop.condition.exclude = isExcluding;
    const auto isWanted = [&](Set set) {
      // Comparing with isExcluding turns the condition round for the second run.
      return ((set & 0b1100) == 0b1100 && (set & (bit(4) | bit(20)))) != isExcluding;
    };
    const Rules rules = expected(market.frequent(4), isWanted).rules;
    // Only the rules are compared here, not the itemsets that were counted on the way.
    EXPECT_EQ(mine(shop).rules, rules);
    EXPECT_GT(rules.size(), 5u);
  }
}

// Dense data is counted by bits, but customers are counted by walks. Here each transaction is one.
TEST(Apriori, BitsAndWalksFindTheSame) {
  const Messages messages;
  Market market(1500, 16, 7, 5);
  market.parents = {{0, 20}, {1, 20}, {7, 21}};
  for (const ConstraintKind kind :
       {ConstraintKind::NONE, ConstraintKind::INCLUDING, ConstraintKind::EXCLUDING}) {
    const auto mineWith = [&](const std::string &options) {
      Shop shop({});
      market.fill(shop);
      shop.prepare("-supcnt 90 " + options);
      if (kind != ConstraintKind::NONE) shop.constrain(kind, R"(or 1 . desc 0 "20" or 1 . item 0 "4")");
      Found found = mine(shop);
      int64_t looks = 0;
      // Adds up the looks at candidates, the measure by which bits and walks differ. The itemsets
      // and rules must not differ, as no two transactions share a customer.
      for (const AlgStat::Row &row : shop.stat.rows) looks += row.hit_ratio;
      return std::pair(std::move(found), looks);
    };
    const auto [byBits, fewLooks] = mineWith("");
    const auto [byWalks, manyLooks] = mineWith("-cust");
    EXPECT_EQ(byBits.itemsets, byWalks.itemsets);
    EXPECT_EQ(byBits.rules, byWalks.rules);
    EXPECT_GT(byBits.rules.size(), 5u);
    EXPECT_LT(10 * fewLooks, manyLooks);
  }
}

// ---- Single steps -----------------------------------------------------------------------------------------

TEST(Apriori, PairsAreCountedInBatchesOrNotAtAll) {
  Messages messages;
  const auto count = [](int64_t budget, bool isConstrained) {
    Shop shop(rowsOf({"a b c d e f", "a b c d e f", "a z"}));
    shop.prepare("-supcnt 2");
    shop.constrain(ConstraintKind::INCLUDING, R"(or 1 . item 0 "c" or 1 . item 0 "e")");
    // The first form takes no notice of the constraint and counts all pairs, the second only those
    // with c or e.
    const auto large = isConstrained ? shop.search().mk_second_pass_item_constraint(budget, {})
                                     : shop.search().mk_second_pass(budget, nullptr, {});
    int64_t candidates = 0;
    for (const AlgStat::Row &row : shop.stat.rows) candidates += row.ncand;
    return std::tuple(large ? large->size() : -1, candidates);
  };
  // z occurs once and is out, so six items give 15 pairs. Without c and e there are 6 pairs among
  // the other four, which leaves 9.
  EXPECT_EQ(count(10000, false), std::tuple(15, 15));
  EXPECT_EQ(count(10000, true), std::tuple(9, 9));
  EXPECT_EQ(messages.take(), 0);
  // The pairs of the first row take all that is left.
  EXPECT_EQ(count(420, false), std::tuple(-1, 5));
  EXPECT_EQ(messages.take(), 8010);
}

// A batch counts in the memory of the last one.
TEST(Apriori, ABatchOfPairsForgetsTheCustomersOfTheLast) {
  const Messages messages;
  Texts baskets = {""};
  for (int item = 0; item < 60; ++item) {
    // Each item has a basket of its own and is also in the first one, so it reaches the minimum of
    // 2, while a pair occurs only in the first.
    baskets.push_back(std::to_string(item));
    baskets.front() += " " + baskets.back();
  }
  Shop shop(rowsOf(baskets));
  shop.prepare("-cust -supcnt 2");
  EXPECT_NE(shop.search().mk_second_pass(7000, nullptr, {}), nullptr);
  int64_t pairs = 0;
  for (const AlgStat::Row &row : shop.stat.rows) pairs += row.candsup;
  // Each pair must be counted once. Had a batch kept the customer of the last one, that same first
  // basket would seem counted already and its pairs would be lost.
  EXPECT_EQ(pairs, 60 * 59 / 2);
  // The small budget did lead to more than one pass.
  EXPECT_GT(shop.stat.pass_no(), 0);
}

TEST(Apriori, ACustomerCountsOnce) {
  const Messages messages;
  Shop shop({});
  // With room for kept transactions, they can be put in directly instead of coming from a table.
  ASSERT_EQ(shop.open({.keptBytes = 1000}), 0);
  // The keys get the numbers 1, 2 and 3, which the transactions use.
  for (const char *key : {"-1@a", "-1@b", "-1@c"}) shop.db->item_dict.convert(key);
  Transaction transaction;
  // Customer 1 comes back after 2 and counts as a new one: 3 customers in 4 transactions.
  for (const int32_t customer : {1, 1, 2, 1}) {
    transaction.cust_id = customer;
    shop.db->kept.append(transaction, std::vector{1, 2, 3});
  }
  shop.db->kept.finish();
  shop.prepare("-cust -supcnt 1");
  EXPECT_EQ(shop.dbStat.ncust, 3);
  EXPECT_THAT(shop.dbStat.item_tcnt, ElementsAre(0, 4, 4, 4));

  int32_t count = 0;
  const std::unique_ptr<HashTree> large = shop.search().compute_lits(count);
  // All 7 non-empty parts of three items, each with the support 3.
  EXPECT_EQ(count, 7);
  for (const String *itemset : large->get_all()) EXPECT_EQ(itemset->ivSupport, 3);
}

TEST(Apriori, AMergedPassKeepsToTheLongestItemsets) {
  const Messages messages;
  Shop shop(rowsOf({"1 2 3 4 5", "1 2 3 4 5"}));
  shop.prepare("-supcnt 2 -maxpasses 3");
  // Five items, ten pairs and ten triples; the longer itemsets are just as frequent but lie beyond
  // the limit of 3, even when lengths share a pass.
  EXPECT_EQ(mine(shop).itemsets.size(), 5 + 10 + 10);
}

TEST(Apriori, NegativeItemsetsAreMuchRarerThanTheirPartsPromise) {
  const Messages messages;
  Texts baskets;
  // Ten baskets of each kind, with one more below, make 51 transactions: item 1 is in 21, items 2
  // to 4 in 20 each and item 5 in 10.
  for (const char *basket : {"1 2", "1 3", "2 3", "4", "4 5"}) baskets.insert(baskets.end(), 10, basket);
  for (const char *options : {"-neg -supcnt 4", "-neg -supcnt 4 -merge 0"}) {
    Shop shop(rowsOf(baskets));
    shop.source->append({"last", "1"});  // so that triples are searched
    shop.source->append({"last", "6"});
    shop.source->append({"last", "7"});
    shop.prepare(options);
    const Found found = mine(shop);
    EXPECT_THAT(found.rules, IsEmpty());
    // 21 * 20 / 51 = 8 are expected with 1 and 4, 20 * 10 / 51 = 3 with 2 and 5, 21 * 10 / 51 = 4 of the
    // triple.
    EXPECT_EQ(found.itemsets.at(bit(1) | bit(4)), 0);
    // Not negative, as the expected 3 is below the minimum of 4.
    EXPECT_FALSE(found.itemsets.contains(bit(2) | bit(5)));
    EXPECT_EQ(found.itemsets.at(bit(1) | bit(2) | bit(3)), 0);
    EXPECT_EQ(shop.stat.rows[2].nneg, 1);
  }
}

TEST(Apriori, EstimatesComeFromAllCutsWhosePartsAreKnown) {
  Levels large;
  large.set(1, std::make_unique<HashTree>(treeOf({{1}, {2}, {3}})));
  large.set(2, std::make_unique<HashTree>(treeOf({{2, 3}})));
  const HashTree others = treeOf({{1, 2}});
  large[1]->get_str(1)->ivSupport = 30;
  large[1]->get_str(3)->ivSupport = 55;
  large[2]->get_str(String({2, 3}))->ivSupport = 40;
  others.get_str(String({1, 2}))->ivSupport = 10;
  DbStat stat;
  stat.ntrans = 100;
  const auto estimate = [&](const String &itemset, const HashTree *extra) {
    const SupportEstimate result = est_support(itemset, large, stat, extra);
    return std::vector{result.min_est, result.max_est};
  };
  // The cut into 1 and 2 3 gives 30 * 40 / 100 = 12, and that into 3 and 1 2 gives 55 * 10 / 100,
  // cut to 5. The third cut is left out because 1 3 is in no tree.
  EXPECT_THAT(estimate(String({1, 2, 3}), &others), ElementsAre(5, 12));
  // Without the extra tree 1 2 is unknown as well, and only the first cut is left.
  EXPECT_THAT(estimate(String({1, 2, 3}), nullptr), ElementsAre(12, 12));
  // A single item cannot be cut, so the bounds stay where they started, at the number of
  // transactions and 0.
  EXPECT_THAT(estimate(String({1}), nullptr), ElementsAre(100, 0));
}

TEST(Apriori, TreesAndFiltersSuitTheFirstPass) {
  DbStat stat;
  stat.mean_tlen = 10.5;
  stat.trans_per_cust = 4;
  stat.nlarge = 1500;
  const auto size = [](const std::unique_ptr<HashTree> &tree) {
    return std::pair(tree->maxlist(), tree->maxhash());
  };
  // The 1500 large items lead to the next power of two as the number of slots.
  EXPECT_EQ(size(new_HashTree(stat)), std::pair(7, 2048));
  EXPECT_EQ(size(new_HashTree(stat, 3)), std::pair(8, 2048));
  EXPECT_EQ(size(new_HashTree(stat, 3, true)), std::pair(12, 2048));
  EXPECT_EQ(size(new_cHashTree(stat)), std::pair(26, 1024));

  stat.ntrans = 1000;
  stat.mean_tlen = 3;
  stat.item_cnt = {0, 700, 1800, 500};
  // The items 1 and 3 make up 700 + 500 of the 1000 * 3 items in the data.
  EXPECT_DOUBLE_EQ(filter_ratio(stat, treeOf({{1, 3}})), 0.4);
}

TEST(Apriori, OnlyTheCountingWithReportsCanBeStopped) {
  Shop shop(rowsOf({"a b c", "a b", "b c"}));
  shop.prepare("-supcnt 1");
  HashTree candidates = treeOf({{1, 2}, {1, 2, 3}});
  const BitMap filter = bitsOf({1, 2});
  // Without messaging every report is answered by a request to stop.
  EXPECT_EQ(shop.search().count_sample(candidates, {.filter = &filter}), 0);
  EXPECT_EQ(candidates.get_str(String({1, 2}))->ivSupport, 2);
  EXPECT_EQ(candidates.get_str(String({1, 2, 3}))->ivSupport, 0);
  EXPECT_DOUBLE_EQ(shop.stat.open().tlen, 5.0 / 3);
  // The same candidates, but with reports, and the first answer ends the counting.
  EXPECT_EQ(shop.search().count_cand(candidates, {}), -2);
}

TEST(Apriori, CountsDenseDataInBlocksThatFitTheBudget) {
  const Messages messages;
  Shop shop({});
  Market(2500, 12, 6, 1).fill(shop);
  shop.prepare("-supcnt 1");
  std::vector<std::vector<Item>> itemsets;
  for (Item a = 1; a <= 12; ++a)
    for (Item b = a; b <= 12; ++b) itemsets.push_back(a == b ? std::vector{a} : std::vector{a, b});
  HashTree byWalks = treeOf(itemsets), byBits = treeOf(itemsets);
  EXPECT_EQ(shop.search().count_sample(byWalks, {}), 0);
  // A row of 1024 bits is 128 bytes, and 12 rows are 1536, a quarter of 6144. The 2500
  // transactions thus need three blocks, the last one only partly filled. It is set after
  // prepare(), which reads the options.
  shop.pp.bufferSize = 4 * 12 * 1024 / 8;  // a quarter takes the bits of 12 items for 1024 transactions
  EXPECT_EQ(shop.search().count_cand(byBits, {}), 0);
  for (const std::vector<Item> &items : itemsets)
    EXPECT_EQ(byBits.get_str(items)->ivSupport, byWalks.get_str(items)->ivSupport) << text(items);
  // The bits must have been used: they take less than a tenth of the comparisons.
  EXPECT_LT(10 * byBits.comparisons(), byWalks.comparisons());
}

// The rows of bits would lose what is left of the transactions for the next pass.
TEST(Apriori, OneLongTransactionDoesNotMakeDataDense) {
  const Messages messages;
  // The long basket holds all eight items, but the mean length is only 22 / 8 = 2.75.
  Shop shop(rowsOf({"a b", "c d", "e f", "g h", "a b c d e f g h", "a c", "b d", "e g"}));
  shop.prepare("-supcnt 1");
  std::vector<std::vector<Item>> pairs;
  for (Item a = 1; a <= 8; ++a)
    for (Item b = a + 1; b <= 8; ++b) pairs.push_back({a, b});
  HashTree candidates = treeOf(pairs);
  Apriori::Rest rest = {2, KeptTransactions(1 << 20)};
  EXPECT_EQ(shop.search().count_cand(candidates, {}, &rest), 0);
  EXPECT_TRUE(rest.transactions.isComplete());
  // Only the basket of eight is left, as one with two items cannot hold a triple.
  EXPECT_EQ(rest.transactions.size(), 1);
}

// What is left of the transactions spares the next pass the table, which pays unless a walk is a long one.
TEST(Apriori, BitsLeaveTheRestToShortWalksOverATable) {
  const Messages messages;
  const struct {
    int items, length;
    int64_t keptBytes;
    bool isLeft;
  } cases[] = {{12, 6, 1 << 20, false}, {12, 6, 0, true}, {16, 14, 0, false}};
  // Kept transactions need no table to be read again, so nothing is left over. From a table, a
  // basket of 6 has 20 triples and the walk pays; one of 14 has 364 and the bits are taken.
  for (const auto &[items, length, keptBytes, isLeft] : cases) {
    SCOPED_TRACE(std::to_string(items) + " items, kept bytes " + std::to_string(keptBytes));
    Shop shop({});
    Market(500, items, length, 1).fill(shop);
    shop.prepare("-supcnt 1", keptBytes);
    std::vector<std::vector<Item>> triples;
    for (Item a = 1; a <= items; ++a)
      for (Item b = a + 1; b <= items; ++b)
        for (Item c = b + 1; c <= items; ++c) triples.push_back({a, b, c});
    HashTree candidates = treeOf(triples);
    Apriori::Rest rest = {3, KeptTransactions(1 << 20)};
    EXPECT_EQ(shop.search().count_cand(candidates, {}, &rest), 0);
    EXPECT_EQ(rest.transactions.isComplete(), isLeft);
  }
}

// The counters of the pairs have room, but neither the large pairs nor the lists of ancestors.
TEST(Apriori, WhatOutgrowsTheBudgetTooFarEndsTheSearch) {
  Messages messages;
  Shop shop(rowsOf({"a b c d"}));
  shop.addPath({{"a", "top"}}, false);
  shop.prepare("-supcnt 1 -buf 0");
  EXPECT_NE(shop.search().mk_second_pass(1 << 20, nullptr, {}), nullptr);
  // The first call went over its budget and was tolerated; with the limit at 1 byte the same call
  // fails.
  shop.pp.leastOverdraftLimit = 1;
  EXPECT_EQ(shop.search().mk_second_pass(1 << 20, nullptr, {}), nullptr);
  EXPECT_EQ(messages.take(), 8010);

  Apriori::Itemsets found;
  EXPECT_EQ(shop.search().apriori_lit(found), -2);
  EXPECT_EQ(messages.take(), 8010);
  // The search ended early, so the counter stands where the single items left it.
  EXPECT_EQ(shop.progress.iteration, 1);  // before the pass of the pairs
}

TEST(Apriori, RelativesLeaveTheSearch) {
  const Messages messages;
  Shop shop(rowsOf({"1 2 3", "1 2 3"}));
  shop.addPath({{"1", "10"}, {"2", "10"}}, false);
  shop.prepare("-supcnt 2 -noanc");
  // Besides 1 and 2 with their parent 10, the pair of the siblings 1 and 2 is missing, although
  // both baskets hold it. Without it no triple can follow.
  const Supports pairs = {{bit(1), 2},          {bit(2), 2},          {bit(3), 2},          {bit(10), 2},
                          {bit(1) | bit(3), 2}, {bit(2) | bit(3), 2}, {bit(3) | bit(10), 2}};
  EXPECT_EQ(mine(shop).itemsets, pairs);
  EXPECT_EQ(shop.stat.rows[1].npruned, 2);
}

}  // namespace
