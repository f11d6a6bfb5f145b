// Storing, finding and removing itemsets. Every change is charged to ivMemUsed at once, so that a search can
// watch its budget after each step.
#include "HashTree.h"

#include <bit>

#include "QRVMessages.h"
#include "QRVMsg.h"

namespace assoc {

namespace {

constexpr int64_t TreeBytes = 32;
constexpr int32_t FewestSlots = 64;

// The charge for the list of the itemsets that end at a node, without these. It grows by two slots at a time.
int64_t endHereBytes(int32_t count) {
  // Counts of 0 and 1 cost nothing, 2 costs 8 bytes, 3 and 4 cost 16.
  return count < 2 ? 0 : 4 * (count + count % 2);
}

}  // namespace

// The fanout is rounded up to a power of two, 100 to 128 for example, and anything below 1 counts
// as 1. The shifts in split then give powers of two again.
HashTree::HashTree(int32_t maxlist, int32_t fanout)
    : ivMaxlist(maxlist), ivMaxhash(std::bit_ceil<uint32_t>(std::max(fanout, 1))) {
  reset();
  ivMemUsed += TreeBytes;
}

// The first leaf made after the clearing becomes the root. The extreme start values let the next
// itemset set both lengths.
void HashTree::reset() {
  ivNodes.clear();
  ivSlots.clear();
  ivShortest = INT32_MAX;
  ivLongest = 0;
  ivMemUsed = SlotBytes * ivFoundCapacity;
  newLeaf(0);
}

HashTree::NodeId HashTree::newLeaf(int32_t depth) {
  ivNodes.emplace_back().depth = depth;
  ivMemUsed += NodeBytes;
  return static_cast<NodeId>(ivNodes.size() - 1);
}

// ---- Adding -----------------------------------------------------------------------------------------------

HashTree::Tail::Tail(Items items) : length(static_cast<int32_t>(items.size())) {
  // The items are taken from the back, and a short itemset repeats its first one: with a Size of
  // 4, the items 3 5 give 5 3 3 3. An itemset must have at least one item, since items[0] is read
  // in any case.
  for (int32_t i = 0; i < Size; ++i) last[i] = items[std::max(length - 1 - i, 0)];
}

// Equal itemsets are not looked for, so adding one twice stores it twice. The shortest and longest
// lengths only widen here, and detach does not narrow them again.
void HashTree::add(std::unique_ptr<String> itemset) {
  const Tail tail(itemset->items());
  ivShortest = std::min(ivShortest, tail.length);
  ivLongest = std::max(ivLongest, tail.length);
  ivMemUsed += itemset->memUsed();
  insert(Root, {tail, std::move(itemset)});
}

// New nodes move the old ones: no reference to a node outlives a step.
void HashTree::insert(NodeId id, Entry entry) {
  const Items items = entry.itemset->items();
  // The walk starts at the depth of the given node, not at 0, because split inserts its entries
  // again from the middle of the tree.
  for (int32_t depth = ivNodes[id].depth; depth < std::ssize(items); ++depth) {
    if (HtNode &leaf = ivNodes[id]; leaf.isLeaf() && leaf.count < ivMaxlist) {
      // The array of a leaf is charged in full with its first entry, so later ones cost no slots
      // until the leaf splits.
      if (!leaf.hasEntryArray) ivMemUsed += SlotBytes * ivMaxlist;
      leaf.hasEntryArray = true;
      leaf.list.push_back(std::move(entry));
      ++leaf.count;
      return;
    }
    if (ivNodes[id].isLeaf()) split(id);
    // In an inner node `count` tells how many itemsets lie below it, which detach uses to decide
    // on merging. The entries that split has moved down are counted already.
    ++ivNodes[id].count;
    const size_t slot = ivNodes[id].slotOf(items[depth]);
    if (ivSlots[slot] == NoChild) {
      ivSlots[slot] = newLeaf(depth + 1);
      ++ivNodes[id].nchildren;
    }
    id = ivSlots[slot];
  }
  HtNode &node = ivNodes[id];
  // The itemset ends at this node, so no item is left to choose a child by. Such entries form the
  // front of the list, up to nEndHere; find and split rely on that.
  node.list.insert(node.list.begin() + node.nEndHere, std::move(entry));
  ivMemUsed += endHereBytes(node.nEndHere + 1) - endHereBytes(node.nEndHere);
  ++node.nEndHere;
}

// Each level has a quarter of the slots of the one above, so that deep trees do not multiply their memory.
void HashTree::split(NodeId id) {
  HtNode &node = ivNodes[id];
  // With a fanout of 1024 the depths 0, 1 and 2 get 1024, 256 and 64 slots, and deeper nodes stay
  // at 64. The limit of 30 keeps the shift below the width of the number.
  const uint32_t nslots = std::max(FewestSlots, ivMaxhash >> std::min(2 * node.depth, 30));
  const auto firstEntry = node.list.begin() + node.nEndHere;
  std::vector<Entry> entries(std::make_move_iterator(firstEntry), std::make_move_iterator(node.list.end()));
  node.list.erase(firstEntry, node.list.end());
  node.list.shrink_to_fit();
  // The count starts again at 0 because insert counts each entry once more. Entries that end here
  // stay in the list and were not part of it.
  node.count = 0;
  node.hasEntryArray = false;

  ivSlots.resize(ivSlots.size() + nslots, NoChild);
  node.firstSlot = static_cast<uint32_t>(ivSlots.size()) - nslots;
  node.nslots = nslots;
  ivMemUsed += SlotBytes * nslots - SlotBytes * ivMaxlist;
  // From here on `node` must not be used: insert may add nodes and so move them all.
  for (Entry &entry : entries) insert(id, std::move(entry));
}

// ---- Finding ----------------------------------------------------------------------------------------------

// The first entry that matches, in the node that the items lead to.
template <class Matches>
String *HashTree::find(Items items, Matches matches) const {
  // Follows the same slots as insert, until a leaf or the depth that equals the number of items.
  // Any difference between the two walks would make stored itemsets unfindable.
  const HtNode *node = &ivNodes[Root];
  while (!node->isLeaf() && node->depth < std::ssize(items)) {
    const NodeId child = ivSlots[node->slotOf(items[node->depth])];
    if (child == NoChild) return nullptr;
    node = &ivNodes[child];
  }
  const std::span<const Entry> list = node->list;
  const bool endsHere = node->depth == std::ssize(items);
  // A leaf can hold both kinds of entries, and only one part of its list can contain the itemset.
  for (const Entry &entry : endsHere ? list.first(node->nEndHere) : list.subspan(node->nEndHere))
    if (matches(entry)) return entry.itemset.get();
  return nullptr;
}

String *HashTree::get_str(Items items) const {
  // A Tail cannot be made from an empty list.
  if (items.empty()) return nullptr;
  const Tail tail(items);
  // The tail is compared first, as it lies in the entry itself. For an itemset no longer than the
  // tail it holds every item, so the itemset need not be read.
  return find(items, [&](const Entry &entry) {
    return entry.tail == tail &&
           (tail.length <= Tail::Size || std::ranges::equal(entry.itemset->ivItems, items));
  });
}

String *HashTree::get_str(const String &itemset) const {
  return find(itemset.items(), [&](const Entry &entry) { return *entry.itemset == itemset; });
}

String *HashTree::get_str(Item head, const String &rest) const {
  return get_str(String::join({&head, 1}, rest.items()).items());
}

String *HashTree::get_str(const String &rest, Item tail) const {
  return get_str(String::join(rest.items(), {&tail, 1}).items());
}

String *HashTree::get_str(const String &itemset, size_t start, size_t length) const {
  return get_str(itemset.items().subspan(start, length));
}

String *HashTree::get_str(const String &first, const String &second) const {
  // The joined items only lead to the node; str_cat_cmp then decides on the match.
  return find(String::join(first.items(), second.items()).items(),
              [&](const Entry &entry) { return str_cat_cmp(*entry.itemset, first, second); });
}

bool HashTree::str_cat_cmp(const String &itemset, const String &first, const String &second) {
  // The size test keeps both comparisons within the itemset. Items behind the two parts are
  // allowed: 1 2 5 matches the parts 1 and 2.
  return itemset.num_items() >= first.num_items() + second.num_items() &&
         std::equal(first.ivItems.begin(), first.ivItems.end(), itemset.ivItems.begin()) &&
         std::equal(second.ivItems.begin(), second.ivItems.end(),
                    itemset.ivItems.begin() + first.num_items());
}

StringArr HashTree::get_all() const {
  // The tree still owns the itemsets, so the pointers hold only until these are removed.
  StringArr all(size());
  forEachNode(Root, [&](NodeId id) {
    for (const Entry &entry : ivNodes[id].list) all.add(entry.itemset.get());
  });
  return all;
}

// ---- Removing ---------------------------------------------------------------------------------------------

std::vector<std::unique_ptr<String>> HashTree::release_all() {
  std::vector<std::unique_ptr<String>> all;
  all.reserve(size());
  forEachNode(Root, [&](NodeId id) {
    for (Entry &entry : ivNodes[id].list) all.push_back(std::move(entry.itemset));
  });
  // The nodes now hold entries without itemsets, so the tree must be emptied before its next use.
  reset();
  return all;
}

std::unique_ptr<String> HashTree::rm_str(const String &itemset) {
  if (const String *stored = get_str(itemset)) return detach(stored);
  QRVMsg::exception(QRV_ERROR, QRV_KERNEL, msg::itemsetNotFound);
  return nullptr;
}

// A leaf that is left empty goes, and its parent becomes a leaf when the rest fits into one.
std::unique_ptr<String> HashTree::detach(const String *stored) {
  // The itemset must be in this tree: counts are lowered on the way down, and the entry is used
  // without a test that it was found. It is sought by its address, so an equal itemset beside it
  // stays.
  NodeId id = Root, parent = Root;
  size_t slot = 0;
  while (!ivNodes[id].isLeaf() && ivNodes[id].depth < stored->num_items()) {
    --ivNodes[id].count;
    slot = ivNodes[id].slotOf(stored->ivItems[ivNodes[id].depth]);
    parent = id;
    id = ivSlots[slot];
  }

  HtNode &node = ivNodes[id];
  const auto entry =
      std::ranges::find_if(node.list, [&](const Entry &each) { return each.itemset.get() == stored; });
  std::unique_ptr<String> itemset = std::move(entry->itemset);
  node.list.erase(entry);
  ivMemUsed -= itemset->memUsed();
  if (node.depth == itemset->num_items()) {
    ivMemUsed -= endHereBytes(node.nEndHere) - endHereBytes(node.nEndHere - 1);
    --node.nEndHere;
  } else {
    --node.count;
  }

  // The root stays even when it is empty, as every walk starts there.
  if (id != Root && node.isLeaf() && node.list.empty()) {
    discard(id);
    ivSlots[slot] = NoChild;
    --ivNodes[parent].nchildren;
    // Merging waits until the count is below ivMaxlist. With a limit of 4, a parent of 3 itemsets
    // is merged and one of 4 is not, so the new leaf has room for another before it must split
    // again.
    if (ivNodes[parent].count < ivMaxlist) compact(parent);
  }
  return itemset;
}

void HashTree::discard(NodeId leaf) {
  ivMemUsed -= NodeBytes + (ivNodes[leaf].hasEntryArray ? SlotBytes * ivMaxlist : 0);
  // The node is emptied but keeps its place, because erasing it would shift the ids of those
  // behind it.
  ivNodes[leaf] = {};
}

void HashTree::compact(NodeId id) {
  HtNode &node = ivNodes[id];
  for (const NodeId childId : slotsOf(node)) {
    if (childId == NoChild) continue;
    HtNode &child = ivNodes[childId];
    // An inner child becomes a leaf first, so that its list holds everything from below it. No
    // node is added meanwhile, and the references stay valid.
    if (!child.isLeaf()) compact(childId);
    // Itemsets that ended at the child are longer than the depth of this node, so they belong
    // behind those that end here. `count` included them already and does not change.
    std::ranges::move(child.list, std::back_inserter(node.list));
    ivMemUsed -= endHereBytes(child.nEndHere);
    discard(childId);
  }
  ivMemUsed += SlotBytes * ivMaxlist - SlotBytes * node.nslots;
  node.nslots = node.nchildren = 0;
  node.hasEntryArray = true;
}

// ---- Around the tree --------------------------------------------------------------------------------------

void add(HashTree &to, HashTree &from) {
  for (std::unique_ptr<String> &itemset : from.release_all()) to.add(std::move(itemset));
}

int64_t Levels::memUsed() const {
  int64_t bytes = 0;
  for (const std::unique_ptr<HashTree> &tree : ivTrees)
    if (tree) bytes += tree->memUsed();
  return bytes;
}

void Levels::set(int32_t length, std::unique_ptr<HashTree> tree) {
  // Lengths that are skipped get no tree: the first one set at length 3 leaves 0 to 2 null, which
  // is why memUsed tests each.
  if (length > longest()) ivTrees.resize(length + 1);
  ivTrees[length] = std::move(tree);
}

String *Levels::get_str(Items items) const {
  const HashTree *tree = (*this)[static_cast<int32_t>(items.size())];
  return tree ? tree->get_str(items) : nullptr;
}

// Fewer itemsets than the batch has room for means that the source has run out; 0 means that
// nothing was left.
size_t HashTreePoke::operator()(std::span<String *> batch) {
  size_t count = 0;
  for (; count < batch.size(); ++count) {
    String *const itemset = ivNext();
    if (!itemset) break;
    batch[count] = itemset;
  }
  return count;
}

}  // namespace assoc
