/*
 * Feeds a few large itemsets to the generator and compares the candidates it joins, and its count
 * of pruned ones, with results worked out by hand. The generator keeps its place between calls, so
 * the tests draw from it until nothing is left. A HashTree tells it which parts of a candidate are
 * known.
 */
#include "AprioriGen.h"

#include "assoc/shop.h"

namespace {

TEST(AprioriGen, JoinsItemsetsWhosePartsAreKnown) {
  struct Case {
    std::vector<std::vector<Item>> large;
    Item selected;
    Texts candidates;
    int64_t pruned;
  };
  // In the first case {1,3,4} and {2,3,4} lack {3,4}, hence 2 pruned. With a selected item only
  // the parts that contain it must be known: for item 2, {1,2} and {2,3} are enough without {1,3},
  // but the last case lacks {1,2,4}, which contains 4.
  const Case cases[] = {
      {{{2, 4}, {1, 2}, {1, 3}, {1, 4}, {2, 3}}, 0, {"1 2 3", "1 2 4"}, 2},
      {{{1, 2, 3}, {1, 2, 4}, {1, 3, 4}, {2, 3, 4}}, 0, {"1 2 3 4"}, 0},
      {{{1, 2, 3}, {1, 2, 4}, {1, 3, 4}}, 0, {}, 1},
      {{{1, 2}, {2, 3}}, 2, {"1 2 3"}, 0},          // by the chain
      {{{1, 3}, {2, 3}}, 3, {"1 2 3"}, 0},          // by the suffix
      {{{1, 2}, {1, 3}, {2, 3}}, 1, {"1 2 3"}, 0},  // by all three, and once
      {{{1, 2, 4}, {1, 3, 4}, {2, 3, 4}}, 4, {"1 2 3 4"}, 0},
      {{{1, 3, 4}, {2, 3, 4}}, 4, {}, 1},
  };
  const Messages messages;
  for (const Case &each : cases) {
    const HashTree large = treeOf(each.large);
    HashTree candidates(5, 0);
    const BitMap selection = bitsOf({each.selected});
    AprioriStat stat(false);
    QRVKProgressIndicator progress;
    AprioriGen generator(
        large.get_all(), large, stat, progress,
        each.selected ? AprioriGen::Options{&selection, &candidates} : AprioriGen::Options{});
    // Without memory, each call makes one.
    size_t calls = 0;
    while (apriori_gen(generator, candidates, 0)) ++calls;
    EXPECT_EQ(texts(candidates.get_all()), each.candidates);
    EXPECT_EQ(calls, each.candidates.size());
    EXPECT_EQ(stat.open().npruned, each.pruned);
    EXPECT_THAT(generator.get_next(), IsEmpty());
  }
}

TEST(AprioriGen, OrderedPairsJoinAnItemsetWithAllOfItsGroup) {
  const Messages messages;
  const HashTree large = treeOf({{1, 2}, {1, 3}}), known = treeOf({{2, 2}, {2, 3}, {3, 2}});
  AprioriStat stat(false);
  QRVKProgressIndicator progress;
  AprioriGen generator(large.get_all(), known, stat, progress, {.ordered_pairs = true});
  // 1 3 3 does not come, because {3,3} is not known; the empty text marks the end.
  for (const char *candidate : {"1 2 2", "1 2 3", "1 3 2", ""})
    EXPECT_EQ(text(generator.get_next()), candidate);
}

}  // namespace
