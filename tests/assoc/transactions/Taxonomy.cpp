/*
 * Checks the taxonomy as a graph of parent and child pairs, the flat ancestor lists that FlatTax
 * derives from it, and how a shop reads it from its paths. FlatTax.init takes a finished taxonomy
 * and, if given, a selection of items; prune narrows the lists later.
 */
#include "assoc/shop.h"

namespace {

// Each pair is a parent and its child. The repeated pairs and the loop at 7 leave no mark: four
// distinct pairs over three interior nodes give the 1.333333 children below.
Taxonomy diamond() {
  return taxonomyOf({{1, 2}, {1, 3}, {2, 4}, {3, 4}, {3, 4}, {2, 4}, {7, 7}});
}

TEST(Taxonomy, KnowsAncestorsAndTellsItsShape) {
  const Taxonomy taxonomy = diamond();
  EXPECT_TRUE(taxonomy.ancestor(4, 1) && taxonomy.ancestor(2, 1));
  for (const Item other : {4, 3, 2, 7, 99999, NoItem})
    EXPECT_FALSE(taxonomy.ancestor(2, other) || taxonomy.ancestor(99999, other));
  EXPECT_EQ(taxonomy.nroots, 1);
  EXPECT_THAT(traced([&] { taxonomy.display_stat(); }),
              ElementsAre("Taxonomy Information:", "Number of leaves = 1", "Number of interior nodes = 3",
                          "Avg. #children per interior node = 1.333333", "Max. number of parents = 2",
                          "Max. number of children = 2", "Maximum depth = 3",
                          "Number at depth : ", "Depth: 1 -> elements: 1 )", "Depth: 2 -> elements: 2 )",
                          "Depth: 3 -> elements: 1 )"));
}

TEST(Taxonomy, NeitherALongChainNorManyPathsAreTooMuch) {
  std::vector<std::pair<Item, Item>> chain, ladder;
  for (Item item = 1; item < 100000; ++item) chain.push_back({item + 1, item});
  const Taxonomy deep = taxonomyOf(chain);
  EXPECT_EQ(deep.max_depth, 100000);
  EXPECT_TRUE(deep.ancestor(1, 100000));
  FlatTax lists;
  // Full lists would need 100000 * 100001 / 2 entries, about five billion, so init gives up at the
  // limit passed here.
  EXPECT_FALSE(lists.init(deep, nullptr, 1 << 20));

  for (Item item = 1; item < 200; ++item) ladder.insert(ladder.end(), {{item + 1, item}, {item + 2, item}});
  const Taxonomy joined = taxonomyOf(ladder);
  EXPECT_TRUE(joined.ancestor(1, 201) && lists.init(joined, nullptr));
  // The paths from 1 upwards multiply at every step, yet its list has one entry for each item from
  // 1 to 201.
  EXPECT_EQ(lists.anc(1).size(), 201u);
}

TEST(Taxonomy, ItsListsHoldTheSelectedAncestors) {
  FlatTax lists;
  lists.init(diamond(), nullptr);
  EXPECT_EQ(text(lists.anc(4)), "1 2 1 3 4");
  EXPECT_EQ(text(lists.anc(5)), "");

  const BitMap selection = bitsOf({1, 3, 9});
  lists.init(diamond(), &selection);
  EXPECT_THAT((Texts{text(lists.anc(2)), text(lists.anc(4)), text(lists.anc(8)), text(lists.anc(9))}),
              ElementsAre("1", "1 1 3", "", "9"));

  lists.init(taxonomyOf({{1, 2}, {2, 3}}), nullptr);
  const int64_t before = lists.memUsed();
  lists.prune(bitsOf({2, 3}));
  // The order is not kept: 1 2 3 without the 1 becomes 3 2.
  EXPECT_EQ(text(lists.anc(3)), "3 2");
  EXPECT_EQ(lists.memUsed(), before - 4 * 4);  // the 0, and three times the 1
}

TEST(Taxonomy, IsReadLevelByLevel) {
  Messages messages;
  Shop shop(rowsOf({"shoes x"}));
  shop.addPath({{"shoes", "footwear"}, {"footwear", "apparel"}, {"hats", "headwear"}, {"x", {}}, {{}, "y"}},
               true);
  shop.addPath({{"apparel", "apparel"}, {"toys", "fun"}}, false);
  ASSERT_EQ(shop.open(), 0);
  EXPECT_THAT(shop.db->item_dict.gen_map(),
              ElementsAre("", "0@shoes", "0@x", "1@footwear", "1@apparel", "2@apparel", "1@toys", "2@fun"));
  EXPECT_EQ(shop.db->item_dict.orig_nitems, 2);
  // The steps are shoes, footwear, apparel on level 1 and apparel on level 2. Both forms of
  // apparel are items of their own, which links the two paths.
  EXPECT_EQ(shop.db->taxonomy()->node(1).depth, 4);
  EXPECT_EQ(messages.take(), 0);

  Shop unrelated(rowsOf({"x"}));
  unrelated.addPath({{"hats", "headwear"}}, false);
  EXPECT_EQ(unrelated.open(), 0);
  EXPECT_EQ(messages.take(), 8111);
}

}  // namespace
