/*
 * Pins down the small types that the search is made of: itemsets, transactions, bit maps and the
 * list of results. Most operations on itemsets expect ascending items without duplicates, which
 * cleanup() provides, while an indexed transaction needs no order. The comparison functions each
 * serve another sequence, and the list finally renumbers the items it still uses.
 */
#include "assoc/shop.h"

namespace {

TEST(Itemset, IsCleanedCutAndCompared) {
  String itemset({5, 3, 5, 1});
  itemset.setStringID(3);  // a plain one has no room for an id and for measures
  EXPECT_EQ(std::tuple(itemset.getStringID(), itemset.get_pval(), itemset.get_lift()),
            std::tuple(-1, 0.0, 0.0));
  itemset.cleanup();
  EXPECT_EQ(text(itemset.items()), "1 3 5");
  // Cuts out the item at position 1 and keeps the order of the rest. The static form returns the
  // rest sorted.
  EXPECT_EQ(text(String({9, 2, 5}).truncate(1).items()), "9 5");
  EXPECT_EQ(text(String::truncate(String({9, 2, 5}), 1).items()), "5 9");

  EXPECT_TRUE(itemset.contains(String({1, 5})) && itemset.contains(String()));
  // The items asked for are matched in a single ascending walk, so a wrong order or a repeated
  // item is not found, while the empty itemset above is part of anything.
  EXPECT_FALSE(itemset.contains(String({5, 1})) || itemset.contains(String({1, 1})));
  EXPECT_TRUE(itemset.equalsToWithHead(1, String({3, 5})) && itemset.equalsToWithTail(String({1, 3}), 5));
  EXPECT_FALSE(itemset.equalsToWithHead(1, String({3})) || itemset.equalsToWithTail(String({1, 3}), 4));
  // One common item is enough: 3 is in both.
  EXPECT_TRUE(itemset.selected(bitsOf({3, 4})));
  EXPECT_FALSE(itemset.selected(bitsOf({2})));
  EXPECT_EQ(XString(itemset).memUsed(), 84);

  // A customer counts when it differs from the one before. The last 7 counts again after the 8,
  // hence 3, so the transactions of a customer must come together.
  for (const int32_t customer : {7, 7, 8, 7}) itemset.incr_csupport(customer);
  EXPECT_EQ(itemset.ivSupport, 3);
}

TEST(Itemset, IsOrderedByLengthGroupOrMeasures) {
  // The shorter one comes first, whatever its items are.
  EXPECT_LT(str_cmp(String({1, 3}), String({0, 1, 2})), 0);
  // Here the first item decides last: 1 2 comes before 1 3 although 5 is above 3, and only equal
  // rests leave it to 3 and 5.
  EXPECT_LT(str_2_cmp(String({5, 1, 2}), String({3, 1, 3})), 0);
  EXPECT_LT(str_2_cmp(String({3, 1, 2}), String({5, 1, 2})), 0);
  // For display the items are compared before the length, and the group before both.
  EXPECT_LT(str_dispcmp(String({0, 1, 2}), String({1, 3})), 0);
  String ofLaterGroup({1, 2});
  ofLaterGroup.cust_id = 1;
  EXPECT_GT(str_dispcmp(ofLaterGroup, String({8, 9})), 0);
  const auto scored = [](double pval, double lift) {
    return XString(String(), {.pval = pval, .lift = lift});
  };
  // The smaller pval comes first, and at equal values the larger lift.
  EXPECT_EQ(str_dispcmp_pval(scored(1, 1), scored(2, 9)), -1);
  EXPECT_EQ(str_dispcmp_pval(scored(1, 1), scored(1, 9)), 1);
}

TEST(Itemset, TheIndexOfATransactionKnowsNoOrder) {
  Transaction transaction(64);
  transaction.ivItems.assign({1, 2, 3});
  transaction.build_index(100);
  EXPECT_EQ(transaction.memUsed(), 404);
  transaction.set_index();
  EXPECT_TRUE(transaction.contains(String({3, 1})));
  EXPECT_FALSE(transaction.contains(String({1, 4})));
  // Clears the entries so that the index can serve another transaction; from here on the items are
  // walked in order again, and {3, 1} is not found.
  transaction.reset_index();
  EXPECT_FALSE(transaction.contains(String({3, 1})));
  EXPECT_THAT(transaction.index, testing::Each(0));
}

TEST(BitMap, HasTheLowIdsInTheLowBits) {
  const uint8_t bytes[] = {1, 0};
  BitMap bits(8, bytes);
  // Id 9 is bit 1 of the second byte, so that byte becomes 2. An id beyond the end, or NoItem,
  // simply counts as not set.
  bits.set_bit(9);
  bits.clear_bit(0);
  EXPECT_THAT(bits.bits, ElementsAre(0, 2));
  EXPECT_FALSE(bits.is_set(17) || bits.is_set(NoItem));
}

TEST(StringArr, HasHolesUntilItIsSortedAndRenumbersItsItems) {
  Messages messages;
  XString a(String({5, 9}, 7)), b(String({2, 5})), c(String({1}));
  StringArr list;
  for (String *itemset : std::initializer_list<String *>{&a, nullptr, &c, &b}) list.add(itemset);
  // Leaves a hole at position 2 beside the null that was added at 1: two itemsets in four places.
  // The list points to the strings above and does not own them.
  EXPECT_EQ(list.del_str(2), 0);
  EXPECT_EQ(list.del_str(2), -2);
  EXPECT_EQ(messages.take(), 8093);
  EXPECT_EQ(std::pair(list.size(), list.tot_size()), std::pair(2ul, 4ul));
  StringArr swapped = list;
  swapped.swap(0, 3);
  StringArrIter next(swapped);
  for (const String *itemset : std::initializer_list<String *>{&b, &a, nullptr}) EXPECT_EQ(next(), itemset);

  // Sorting closes the holes and puts {2, 5} before {5, 9}, so a gets the id 1.
  list.sort(str_cmp);
  list.fillInStringIDs();
  EXPECT_EQ(a.string_id, 1);
  const auto [itemsets, map, count] = list.releaseModifiedArray(10);
  // The items 2, 5 and 9 become 0, 1 and 2. Item 1 was only in the deleted itemset and stays at -1
  // like the other unused ones, so {5, 9} turns into {1, 2}.
  EXPECT_THAT(map, ElementsAre(-1, -1, 0, -1, -1, 1, -1, -1, -1, 2));
  EXPECT_EQ(count, 3);
  EXPECT_THAT(itemsets[1].ivItems, ElementsAre(1, 2));
  EXPECT_EQ(itemsets[1].ivSupport, 7);
}

}  // namespace
