// The inner loop of the search: which of the stored itemsets does a transaction contain?
//
// The transaction, the "walker", enters each child of the root that one of its items leads to, and goes on
// below with the items behind that one. So it comes to every node where an itemset of its items can lie.
// Whether there is a child, and whether an itemset is contained, is as good as random, and a processor pays
// dearly for such branches. Therefore the walk goes level by level and has none of them: it always writes
// the next step or the next suspect down, and keeps it by adding 0 or 1 to the length of the list. These
// lists also tell which memory is needed next, in time to have it fetched. However long a transaction is, a
// node or an itemset comes into each list once: the size of the tree, which has its budget, bounds them all.
#include "Customer.h"
#include "HashTree.h"

namespace assoc {

namespace {

constexpr size_t Ahead = 8;  // this many places in a list take about as long as a fetch from memory

struct OrderedWalker {
  const String &itemset;

  static constexpr bool testsTails = false;
  bool mayHold(std::span<const Item, 3>) const { return true; }
  bool contains(const String &stored) const { return itemset.contains(stored); }
  // The positions that can give the next item of an itemset that still needs this many, that one included.
  size_t begin(size_t start) const { return start; }
  ptrdiff_t end(ptrdiff_t needed) const { return std::ssize(itemset.ivItems) - needed + 1; }
};

struct IndexedWalker : OrderedWalker {
  const uint8_t *index;

  static constexpr bool testsTails = true;
  bool mayHold(std::span<const Item, 3> last) const {
    return index[last[0]] & index[last[1]] & index[last[2]];
  }
  bool contains(const String &stored) const {
    uint8_t all = 1;
    for (const Item item : stored.ivItems) all &= index[item];
    return all;
  }
};

// The next item may have the time of the one that led to the node, or lie before it, within the window.
struct CustomerWalker : OrderedWalker {
  const Customer &customer;
  int32_t window;

  size_t begin(size_t start) const {
    if (start == 0) return start;
    const int64_t earliest = int64_t{customer.time(start - 1)} - std::max(window, 0);
    while (start > 0 && customer.time(start - 1) >= earliest) --start;
    return start;
  }
  ptrdiff_t end(ptrdiff_t) const { return customer.num_items(); }
};

template <class T>
void makeRoom(std::vector<T> &list, size_t size) {
  if (list.size() < size) list.resize(2 * size);
}

HashTree::Found count(HashTree::Found found, bool oncePerCustomer, int32_t customer) {
  if (oncePerCustomer) {
    for (String *itemset : found) itemset->incr_csupport(customer);
  } else {
    for (String *itemset : found) ++itemset->ivSupport;
  }
  return found;
}

}  // namespace

// Collects in ivReached the lists of all nodes that the walker comes to.
template <class Walker>
void HashTree::reach(const Walker &walker) {
  // A new stamp makes all marks of earlier walks stale.
  if (++ivVisitStamp == 0) {
    std::ranges::fill(ivVisits, 0);
    ivVisitStamp = 1;
  }
  if (ivVisits.size() < ivNodes.size()) ivVisits.resize(ivNodes.size());
  makeRoom(ivSteps, ivNodes.size() + 1);
  const Items items = walker.itemset.items();
  const HtNode *const nodes = ivNodes.data();
  uint32_t *const visits = ivVisits.data(), stamp = ivVisitStamp;
  Step *const steps = ivSteps.data();
  ivReached.clear();
  size_t nSteps = 0;

  // An empty slot has the id of the root, and so counts as visited.
  steps[nSteps++] = {Root, 0};
  visits[Root] = stamp;
  for (size_t next = 0; next < nSteps; ++next) {
    if (next + Ahead < nSteps) __builtin_prefetch(&nodes[steps[next + Ahead].node]);
    const Step step = steps[next];
    const HtNode &node = nodes[step.node];
    ivReached.emplace_back(node.list);
    if (node.isLeaf()) continue;

    // Several items may share a slot. The first of them leaves the most to the child.
    const NodeId *const slots = &ivSlots[node.firstSlot];
    const uint32_t mask = node.nslots - 1;
    const size_t withAllChildren = nSteps + node.nchildren;
    const ptrdiff_t end = walker.end(std::max(ivShortest - node.depth, 1));
    for (ptrdiff_t i = walker.begin(step.start); i < end && nSteps < withAllChildren; ++i) {
      const NodeId child = slots[items[i] & mask];
      steps[nSteps] = {child, static_cast<uint32_t>(i + 1)};
      nSteps += visits[child] != stamp;
      visits[child] = stamp;
    }
  }
}

template <class Walker>
HashTree::Found HashTree::walk(const Walker &walker) {
  reach(walker);
  makeRoom(ivFound, size() + 1);
  String **const suspects = ivFound.data();
  size_t nSuspects = 0;
  for (size_t i = 0; i < ivReached.size(); ++i) {
    if (i + Ahead < ivReached.size()) __builtin_prefetch(ivReached[i + Ahead].data());
    ivComparisons += ivReached[i].size();
    for (const Entry &entry : ivReached[i]) {
      suspects[nSuspects] = entry.itemset.get();
      nSuspects += walker.mayHold(entry.tail.last);
    }
  }

  if (Walker::testsTails && ivLongest <= Tail::Size) return {suspects, nSuspects};

  size_t nFound = 0;
  for (size_t i = 0; i < nSuspects; ++i) {
    if (i + 2 * Ahead < nSuspects) __builtin_prefetch(suspects[i + 2 * Ahead]);
    if (i + Ahead < nSuspects) __builtin_prefetch(suspects[i + Ahead]->ivItems.data());
    String *const suspect = suspects[i];
    suspects[nFound] = suspect;
    nFound += walker.contains(*suspect);
  }
  return {suspects, nFound};
}

HashTree::Found HashTree::get_substr(const String &itemset) {
  const Found found = walk(OrderedWalker{itemset});
  for (; ivFoundCapacity <= found.size(); ivFoundCapacity *= 2) ivMemUsed += SlotBytes * ivFoundCapacity;
  return found;
}

HashTree::Found HashTree::incr_substr(const String &itemset, bool oncePerCustomer) {
  return count(walk(OrderedWalker{itemset}), oncePerCustomer, itemset.cust_id);
}

HashTree::Found HashTree::incr_substr(const Transaction &transaction, bool oncePerCustomer) {
  if (!transaction.indexed) return incr_substr(static_cast<const String &>(transaction), oncePerCustomer);
  return count(walk(IndexedWalker{{transaction}, transaction.index.data()}), oncePerCustomer,
               transaction.cust_id);
}

HashTree::Found HashTree::incr_substr(const Customer &customer, int32_t window) {
  return count(walk(CustomerWalker{{customer}, customer, window}), false, customer.cust_id);
}

}  // namespace assoc
