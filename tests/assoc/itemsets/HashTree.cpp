/*
 * Checks the tree of itemsets against a plain std::set, against known shapes and against its own
 * account of memory. Strings are handed to the tree as unique pointers, found again whole or by
 * their pieces, counted against a transaction and taken out once more. Nodes split and merge with
 * the number of strings they hold, so several trees are built with limits that force one or the
 * other.
 */
#include <sys/resource.h>

#include <random>
#include <set>

#include "assoc/shop.h"

namespace {

// The items collide in the 64 slots of a node.
TEST(HashTree, HoldsAndCountsWhatASetDoes) {
  // The fixed seed makes a failure repeat itself. Just 12 items can be drawn, 1 to 4, 65 to 68 and
  // 129 to 132, so the same itemset comes up again and again.
  std::minstd_rand random(1);
  const auto someItems = [&](int most) {
    String itemset;
    for (int count = 1 + random() % most; count > 0; --count)
      itemset.ivItems.push_back(1 + random() % 4 + 64 * (random() % 3));
    // Sorts the items and drops duplicates; std::ranges::includes below relies on the order.
    itemset.cleanup();
    return itemset.ivItems;
  };
  HashTree tree(3, 64);
  std::set<std::vector<Item>> held;
  for (int step = 0; step < 1500; ++step) {
    const std::vector<Item> items = someItems(4);
    ASSERT_EQ(tree.get_str(items) != nullptr, held.contains(items));
    // An itemset that is held is taken out and one that is not is put in, so both containers keep
    // growing and shrinking together.
    if (held.erase(items)) {
      ASSERT_EQ(tree.rm_str(String(items))->ivItems, items);
    } else {
      held.insert(items);
      tree.add(std::make_unique<String>(items));
    }
    ASSERT_EQ(tree.size(), std::ssize(held));
    if (step % 10 != 0) continue;

    Transaction basket;
    basket.ivItems = someItems(12);
    Texts contained;
    for (const std::vector<Item> &each : held)
      if (std::ranges::includes(basket.ivItems, each)) contained.push_back(text(each));
    ASSERT_THAT(texts(tree.incr_substr(basket, false)), testing::UnorderedElementsAreArray(contained));
    // The same basket is counted again through its index, which has to reach beyond the highest
    // item, 132.
    basket.build_index(200);
    basket.set_index();
    ASSERT_THAT(texts(tree.incr_substr(basket, false)), testing::UnorderedElementsAreArray(contained));
  }
  EXPECT_EQ(tree.remove_if([](const String &) { return true; }), std::ssize(held));
  EXPECT_EQ(tree.get_all().size(), 0u);
}

TEST(HashTree, ALongTransactionTakesLittleMemory) {
  HashTree tree(1, 64);
  for (Item a = 1; a <= 64; ++a)
    for (Item b = 65; b <= 128; ++b) tree.add(std::make_unique<String>(std::vector{a, b}));
  Transaction basket;
  for (Item item = 1; item <= 100000; ++item) basket.ivItems.push_back(item);
  // On Linux this is the peak in kibibytes, which never falls. It is read after the basket has
  // been filled, so the basket's own memory is not part of the difference.
  const auto mostKibibytes = [] {
    rusage usage;
    getrusage(RUSAGE_SELF, &usage);
    return usage.ru_maxrss;
  };
  const long before = mostKibibytes();
  EXPECT_EQ(tree.incr_substr(basket, false).size(), 4096u);
  EXPECT_LT(mostKibibytes() - before, 10000);
}

TEST(HashTree, FindsAnItemsetByItsPieces) {
  Messages messages;
  // With a limit of 1 the four strings are spread over split nodes; with 9 they all fit into one
  // leaf. Each lookup has to work in both.
  for (const int32_t maxlist : {1, 9}) {
    HashTree tree = treeOf({{1, 2, 3}, {1}, {1, 2}, {2, 3}}, maxlist);
    const String *const triple = tree.get_str(String({1, 2, 3}));
    EXPECT_EQ(tree.get_str(1, String({2, 3})), triple);
    EXPECT_EQ(tree.get_str(String({1, 2}), 3), triple);
    EXPECT_EQ(tree.get_str(String({1}), String({2, 3})), triple);
    // Two items from position 1 on, which is the part "2 3" of the triple.
    EXPECT_EQ(text(tree.get_str(*triple, 1, 2)->items()), "2 3");
    EXPECT_EQ(text(tree.get_str(1)->items()), "1");
    EXPECT_EQ(tree.get_str(2), nullptr);

    // Removing what is not there raises a message, returns null and leaves the size as it was.
    EXPECT_EQ(tree.rm_str(String({1, 3})), nullptr);
    EXPECT_EQ(messages.take(), 8093);
    EXPECT_EQ(tree.size(), 4);
  }
}

TEST(HashTree, IsChargedByItsTariff) {
  HashTree tree(6, 1500);
  EXPECT_EQ(tree.memUsed(), 332);
  // Seven pairs are one more than a leaf may hold. All start with item 1, so splitting the root is
  // not enough and its child splits too. The 1500 slots asked for have become 2048.
  for (Item item = 2; item <= 8; ++item) tree.add(std::make_unique<String>(std::vector{1, item}));
  // The root and its child have been split; each pair ends at a node of its own.
  EXPECT_EQ(tree.memUsed(), 332 + 4 * 2048 + 44 + 4 * 512 + 7 * (44 + 40));
  // Five fit into one leaf again.
  tree.remove_if([](const String &pair) { return pair.ivItems[1] > 6; });
  EXPECT_EQ(tree.memUsed(), 332 + 4 * 2048 + 44 + 4 * 6 + 5 * 40);
  tree.reset();
  EXPECT_EQ(tree.memUsed(), 300);

  String all;
  for (Item item = 1; item <= 64; ++item) {
    all.ivItems.push_back(item);
    tree.add(std::make_unique<String>(std::vector{item}));
  }
  const int64_t before = tree.memUsed();
  // Looking up parts adds 4 bytes for each of the 64 found and, unlike incr_substr, leaves the
  // supports at 0.
  EXPECT_EQ(tree.get_substr(all).size(), 64u);
  EXPECT_EQ(tree.memUsed(), before + 256);
  EXPECT_EQ(tree.comparisons(), 64);
  EXPECT_EQ(tree.get_str(1)->ivSupport, 0);

  HashTreePoke next(tree);
  String *batch[25];
  // The 64 strings come in batches of the size of the array, and a 0 tells the end.
  for (const size_t count : {25, 25, 14, 0}) EXPECT_EQ(next(batch), count);
}

TEST(HashTree, ShowsItsShape) {
  // Item 1 has three strings beyond {1} itself, more than the limit of 2, so its node is split by
  // 3, 4 and 5. {1, 3, 4} goes on below 3, while {1, 4} and {1, 5} end where they are. Item 2
  // keeps {2, 3} in a leaf.
  const HashTree tree = treeOf({{1}, {1, 3, 4}, {1, 4}, {1, 5}, {2, 3}, {2}});
  EXPECT_THAT(traced([&] { tree.display_struct(); }),
              ElementsAre("6 strings. maxlist = 2, maxhash = 1:", " Deep (level = 0, strings = 6): ",
                          "\t (End here: 1 Total: 1)",
                          "\t Deep (level = 1, strings = 3): ", "\t\t (End here: 0 Total: 1)",
                          "\t\t (End here: 1 Total: 0)", "\t\t (End here: 1 Total: 0)"));
  EXPECT_THAT(traced([&] { tree.display_stat(); }),
              ElementsAre("HashTree (1, 2) :", "Memory usage: 0K", "\tLevel 0:  H_1",
                          "\t\tLevel 1:  H_1 (1) L_1 (1, 1)", "\t\t\tLevel 2:  L_3 (1, 2)"));
}

}  // namespace
