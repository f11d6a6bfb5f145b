/*
 * Flattens the taxonomy into lists of ancestors that lie one behind the other in a single vector.
 * Each list is put together from the finished lists of the parents, which is why items are handled
 * from the top down. prune() later shortens lists in place and leaves gaps, so the entries in use
 * are counted apart from the vector's size.
 */
#include "FlatTax.h"

#include <algorithm>

namespace assoc {

namespace {

// Where many paths join, repeats would double a list with each level.
constexpr size_t LongestWithRepeats = 64;

}  // namespace

bool FlatTax::init(const Taxonomy &taxonomy, const BitMap *selection, int64_t limit) {
  const auto isSelected = [&](Item item) { return !selection || selection->is_set(item); };
  *this = {};
  ivLists.resize(std::max(taxonomy.max_item + 1, selection ? selection->nbits : 0));
  // Items outside the taxonomy have no ancestors, only themselves if selected.
  for (Item item = 0; item < nitems(); ++item)
    if (!taxonomy.node(item).exists()) create_node(item, {}, isSelected(item));
  for (const Item item : taxonomy.topDown()) {
    create_node(item, taxonomy.node(item).parents, isSelected(item));
    if (memUsed() > limit) return false;
  }
  return true;
}

void FlatTax::create_node(Item item, Items parents, bool isSelected) {
  const size_t start = ivItems.size();
  for (const Item parent : parents) {
    // Positions are used instead of iterators, since the resize may move the vector that is both
    // source and target.
    const List list = ivLists[parent];
    ivItems.resize(ivItems.size() + list.length);
    std::copy_n(ivItems.begin() + list.start, list.length, ivItems.end() - list.length);
  }
  if (parents.size() > 1 && ivItems.size() - start > LongestWithRepeats) {
    std::sort(ivItems.begin() + start, ivItems.end());
    ivItems.erase(std::unique(ivItems.begin() + start, ivItems.end()), ivItems.end());
  }
  // Added after the sort, so that the item stays last.
  if (isSelected) ivItems.push_back(item);
  ivLists[item] = {start, ivItems.size() - start};
  ivEntries = ivItems.size();
}

void FlatTax::prune(const BitMap &keep) {
  for (List &list : ivLists) {
    for (size_t i = list.start + list.length; i-- > list.start;) {
      if (keep.is_set(ivItems[i])) continue;
      // The last entry fills the hole. Going backwards, it has been tested already: [1 3 5]
      // without 1 becomes [5 3].
      ivItems[i] = ivItems[list.start + --list.length];
      --ivEntries;
    }
  }
}

}  // namespace assoc
