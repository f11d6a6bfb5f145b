/*
 * Builds itemsets out of others, tests what they contain and puts them in order. Joining and
 * cutting leave the items in the order given; cleanup is what restores ascending ids without
 * repeats. A transaction answers containment from its index between set_index and reset_index, and
 * by an ordered search otherwise. The comparisons settle the length first where items count, since
 * the item by item step expects lists of equal length.
 */
#include "Itemset.h"

#include <algorithm>

namespace assoc {

String String::join(Items first, Items second) {
  std::vector<Item> items(first.size() + second.size());
  std::ranges::copy(second, std::ranges::copy(first, items.begin()).out);
  return String(std::move(items));
}

// The position must be below num_items(). Position 1 of {2 5 7} gives {2 7}.
String String::truncate(size_t position) const {
  return join(items().first(position), items().subspan(position + 1));
}

String String::truncate(const String &itemset, size_t position) {
  String rest = itemset.truncate(position);
  rest.cleanup();
  return rest;
}

// Sorting has to come first, as rm_dupl sees only neighbours: {5 2 5} becomes {2 5 5} and then {2
// 5}.
void String::cleanup() {
  std::sort(ivItems.begin(), ivItems.end());
  rm_dupl();
}

void String::rm_dupl() {
  ivItems.erase(std::unique(ivItems.begin(), ivItems.end()), ivItems.end());
}

bool String::equalsToWithHead(Item head, const String &rest) const {
  return !ivItems.empty() && ivItems.front() == head && std::ranges::equal(items().subspan(1), rest.ivItems);
}

bool String::equalsToWithTail(const String &rest, Item tail) const {
  return !ivItems.empty() && ivItems.back() == tail &&
         std::ranges::equal(items().first(ivItems.size() - 1), rest.ivItems);
}

// Each search resumes behind the last match, so one pass is enough: {1 3 4} contains {1 4} but not
// {4 1}. An empty part is always contained.
bool String::contains(const String &part) const {
  auto next = ivItems.begin();
  for (const Item item : part.ivItems) {
    next = std::find(next, ivItems.end(), item);
    if (next == ivItems.end()) return false;
    ++next;
  }
  return true;
}

bool String::selected(const BitMap &selection) const {
  return std::ranges::any_of(ivItems, [&](Item item) { return selection.is_set(item); });
}

// The capacity counts, not the length, and at least two items are charged: room for 3 costs 32 +
// 12 = 44.
int64_t String::memUsed() const {
  return 32 + 4 * std::max<int64_t>(ivItems.capacity(), 2);
}

// ---- Transactions -----------------------------------------------------------------------------------------

void Transaction::build_index(size_t size) {
  if (size > index.size()) index.resize(size);
}

// Touches only the flags of its own items, so clearing costs little however large the index is.
// Each id must lie below the index size.
void Transaction::writeIndex(bool present) {
  uint8_t *const flags = index.data();
  for (const Item item : ivItems) flags[item] = present;
  indexed = present;
}

bool Transaction::contains(const String &part) const {
  if (!indexed) return String::contains(part);
  return std::ranges::all_of(part.ivItems, [this](Item item) { return index[item]; });
}

// ---- Orders -----------------------------------------------------------------------------------------------

namespace {

// Of two lists of the same length.
int64_t firstDifference(Items a, Items b) {
  const auto [inA, inB] = std::ranges::mismatch(a, b);
  return inA == a.end() ? 0 : *inA - *inB;
}

}  // namespace

int64_t str_cmp(const String &a, const String &b) {
  if (a.num_items() != b.num_items()) return a.num_items() - b.num_items();
  return firstDifference(a.items(), b.items());
}

// {1 4} comes after {2 3} here, because 4 and 3 are compared before 1 and 2. Empty itemsets return
// early, having no first item to skip.
int64_t str_2_cmp(const String &a, const String &b) {
  if (a.num_items() != b.num_items() || a.ivItems.empty()) return a.num_items() - b.num_items();
  const int64_t difference = firstDifference(a.items().subspan(1), b.items().subspan(1));
  return difference != 0 ? difference : a.ivItems[0] - b.ivItems[0];
}

int64_t str_dispcmp(const String &a, const String &b) {
  if (a.num_items() != b.num_items()) return b.num_items() - a.num_items();
  if (a.cust_id != b.cust_id) return a.cust_id - b.cust_id;
  return firstDifference(a.items(), b.items());
}

// Compares instead of subtracting, since a difference below 1 would become 0 in the integer
// result.
int64_t str_dispcmp_pval(const String &a, const String &b) {
  if (a.get_pval() < b.get_pval()) return -1;
  if (a.get_pval() > b.get_pval()) return 1;
  return (a.get_lift() < b.get_lift()) - (a.get_lift() > b.get_lift());
}

int64_t qsort_lvlcmp(const XString &a, const XString &b) {
  return a.level - b.level;
}

}  // namespace assoc
