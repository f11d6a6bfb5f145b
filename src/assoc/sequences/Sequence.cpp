/*
 * Builds, splits and compares sequences held as one flat list of items and a parallel list of
 * marks, where 1 begins an itemset. itemset_at() does the splitting: the methods that go from
 * itemset to itemset move on by the size of what it returns. contains() relies on the ascending
 * order within itemsets that cleanup() makes. Two of the orders share one loop and differ in where
 * it begins to look.
 */
#include "Sequence.h"

#include "DbStat.h"
#include "HashTree.h"

namespace assoc {

Sequence Sequence::withSizes(std::vector<Item> items, const std::vector<int32_t> &sizes, int32_t support) {
  std::vector<uint8_t> starts;
  for (const int32_t size : sizes) {
    // Sizes 2 and 1 give the marks 1 0 and 1. A size below 1 counts as 1.
    starts.push_back(true);
    starts.insert(starts.end(), std::max(size, 1) - 1, false);
  }
  // There must be one mark for each item: surplus marks are cut off, and items beyond the sizes
  // get 0.
  starts.resize(items.size());
  return Sequence(std::move(items), std::move(starts), support);
}

Sequence Sequence::followedBy(Item item, bool apart) const {
  Sequence longer(join(items(), {&item, 1}).ivItems, itemset_starts);
  longer.itemset_starts.push_back(apart);
  return longer;
}

Sequence Sequence::precededBy(Item item, bool apart) const {
  Sequence longer(join({&item, 1}, items()).ivItems, itemset_starts);
  // The old first item begins an itemset only if it stays apart from the new one. (1 2)(3)
  // preceded by 4 becomes (4)(1 2)(3) when apart, otherwise (4 1 2)(3).
  if (!itemset_starts.empty()) longer.itemset_starts.front() = apart;
  longer.itemset_starts.insert(longer.itemset_starts.begin(), true);
  return longer;
}

int32_t Sequence::num_itemsets() const {
  return num_items() - static_cast<int32_t>(std::ranges::count(itemset_starts, 0));
}

Items Sequence::itemset_at(size_t position) const {
  // The mark at the position itself is not looked at, so the middle of an itemset gives its rest.
  // The position must be that of an element.
  size_t end = position + 1;
  while (end < ivItems.size() && !itemset_starts[end]) ++end;
  return items().subspan(position, end - position);
}

bool Sequence::find_item(Item item, size_t &position) const {
  for (const Item each : itemset_at(position)) {
    // Counted before the test, so that a further search begins behind the item found, or at the
    // next itemset after a miss.
    ++position;
    if (each == item) return true;
  }
  return false;
}

void Sequence::cleanup() {
  for (size_t start = 0, end; start < ivItems.size(); start = end) {
    end = start + itemset_at(start).size();
    // Marks belong to places, not to items, so they still hold after the sort.
    std::sort(ivItems.begin() + start, ivItems.begin() + end);
  }
}

bool Sequence::equals(const String &other) const {
  return String::equals(other) && itemset_starts == static_cast<const Sequence &>(other).itemset_starts;
}

// The earliest itemset that fits is the best: it leaves the most for the others.
bool Sequence::contains(const String &part) const {
  const Sequence &wanted = static_cast<const Sequence &>(part);
  size_t found = 0;  // elements of the part
  for (size_t position = 0; position < ivItems.size() && found < wanted.ivItems.size();) {
    const Items mine = itemset_at(position), next = wanted.itemset_at(found);
    size_t matched = 0;
    // Both itemsets ascend, so one walk is enough: for (1 3) within (1 2 3), matched goes 1, 1, 2.
    for (const Item item : mine) matched += matched < next.size() && next[matched] == item;
    // A partial match is dropped, since an itemset of the part may not be spread over two of this
    // sequence.
    if (matched == next.size()) found += matched;
    position += mine.size();
  }
  return found == wanted.ivItems.size();
}

double Sequence::expectedSeqSupport(const HashTree &tree, const DbStat &db) const {
  double product = 1;
  for (size_t position = 0; position < ivItems.size();) {
    const Items itemset = itemset_at(position);
    const int32_t size = static_cast<int32_t>(itemset.size());
    // The single size marks only the first item, which makes the itemset a sequence of its own for
    // the search.
    const String *alone = tree.get_str(withSizes({itemset.begin(), itemset.end()}, {size}));
    product *= alone ? static_cast<double>(alone->ivSupport) / db.base() : 0;
    position += size;
  }
  const double count = num_itemsets();
  return product / (count * (count + 1) / 2);
}

// ---- Orders -----------------------------------------------------------------------------------------------

namespace {

int64_t compareFrom(const Sequence &a, const Sequence &b, int32_t firstItem, int32_t firstMark) {
  if (a.num_items() != b.num_items()) return a.num_items() - b.num_items();
  for (int32_t i = firstItem; i < a.num_items(); ++i) {
    if (a.ivItems[i] != b.ivItems[i]) return a.ivItems[i] - b.ivItems[i];
    // With equal items, the one that goes on with its itemset comes first: (1 2) before (1)(2).
    if (i >= firstMark && a.itemset_start(i) != b.itemset_start(i)) return a.itemset_start(i) ? 1 : -1;
  }
  return 0;
}

}  // namespace

int64_t seq_cmp(const Sequence &a, const Sequence &b) {
  return compareFrom(a, b, 0, 0);
}

int64_t seq_2_cmp(const Sequence &a, const Sequence &b) {
  // Without the first element the second begins the rest anyway, so its mark is left out too: (1
  // 2)(3) and (4)(2)(3) are equal here.
  return compareFrom(a, b, 1, 2);
}

int64_t seq_dispcmp(const Sequence &a, const Sequence &b) {
  return a.num_itemsets() != b.num_itemsets() ? b.num_itemsets() - a.num_itemsets() : str_dispcmp(a, b);
}

int64_t seq_dispcmp_pval(const Sequence &a, const Sequence &b) {
  return str_dispcmp_pval(a, b);
}

}  // namespace assoc
