// The hash tree owns a set of itemsets. It finds one of them by its items, and all that a transaction
// contains without looking at most of the others.
//
// An interior node at depth d passes an itemset on to the child in the slot of the itemset's item number d.
// A leaf keeps up to maxlist itemsets and is split by the next one. An itemset whose items are used up on
// the way "ends here", at whatever node it has come to:
//
//                      root
//               slot 1 /  \ slot 2
//           ends here {1}  leaf {2 3} {2 5 7}
//             slot 3 / \ slot 4
//        leaf {1 3 4}   ends here {1 4}
//
// The nodes lie in one array and their slots in another. Those that a removal makes needless stay there until
// the tree is reset.
#pragma once

#include <memory>

#include "StringArr.h"
#include "export.h"

namespace assoc {

class Customer;

class QRV_EXPORT HashTree {
public:
  HashTree(int32_t maxlist, int32_t fanout);

  int32_t size() const { return ivNodes[Root].count; }
  int32_t maxlist() const { return ivMaxlist; }
  int32_t maxhash() const { return ivMaxhash; }  // the fan-out as a power of two
  int64_t memUsed() const { return ivMemUsed; }  // with the itemsets

  // The itemset has an item at least, and its items stay as they are. An equal one may be there already.
  void add(std::unique_ptr<String> itemset);
  // Gives up the first equal itemset; null, and raised, when there is none.
  std::unique_ptr<String> rm_str(const String &itemset);
  template <class Predicate>
  int32_t remove_if(Predicate isUnwanted);  // returns how many were
  void reset();

  // Depth first: of a node those that end here, then the others.
  StringArr get_all() const;
  std::vector<std::unique_ptr<String>> release_all();  // and resets the tree

  // ---- The stored itemset with these items, or null -------------------------------------------------------
  String *get_str(Items items) const;
  String *get_str(const String &itemset) const;  // of sequences, the borders between itemsets count too
  String *get_str(Item item) const { return get_str(Items(&item, 1)); }
  String *get_str(Item head, const String &rest) const;
  String *get_str(const String &rest, Item tail) const;
  String *get_str(const String &itemset, size_t start, size_t length) const;
  // Looks for the items of both, one after the other. In a leaf, it also takes a longer itemset that begins
  // so.
  String *get_str(const String &first, const String &second) const;
  static bool str_cat_cmp(const String &itemset, const String &first, const String &second);  // it begins so

  // ---- The stored itemsets that another one contains (HashTreeWalk.cpp) -----------------------------------
  using Found = std::span<String *const>;  // valid until the next of these calls
  Found get_substr(const String &itemset);
  // These add 1 to their supports, or with oncePerCustomer when the customer is a new one to them. The index
  // of a transaction must cover all items of the tree.
  Found incr_substr(const String &itemset, bool oncePerCustomer);
  Found incr_substr(const Transaction &transaction, bool oncePerCustomer);
  // For a tree of sequences, whose itemsets may be spread over a window of time.
  Found incr_substr(const Customer &customer, int32_t window);
  int64_t comparisons() const { return ivComparisons; }  // itemsets looked at, in all walks ever

  // ---- The shape, written to the trace (HashTreeDump.cpp) -------------------------------------------------
  void display_struct() const;  // a line for each node
  void display_stat() const;    // a line for each level

private:
  using NodeId = int32_t;
  static constexpr NodeId Root = 0;
  static constexpr NodeId NoChild = 0;
  static constexpr int64_t NodeBytes = 44, SlotBytes = 4;

  // The end of an itemset lies beside its pointer. It turns most questions down without a visit to the
  // itemset, and answers all of them for a short one.
  struct Tail {
    static constexpr int32_t Size = 3;
    explicit Tail(Items items);
    bool operator==(const Tail &) const = default;

    Item last[Size];  // backward; where there are fewer, the first item repeats
    int32_t length;   // of the itemset
  };
  struct Entry {
    Tail tail;
    std::unique_ptr<String> itemset;
  };
  struct HtNode {
    std::vector<Entry> list;  // first those that end here, then the entries of a leaf
    int32_t nEndHere = 0;
    int32_t count = 0;  // the entries of a leaf, or all itemsets below an interior node
    int32_t depth = 0;
    uint32_t firstSlot = 0, nslots = 0, nchildren = 0;
    bool hasEntryArray = false;  // it is charged for maxlist entries

    bool isLeaf() const { return nslots == 0; }
    size_t slotOf(Item item) const { return firstSlot + (item & (nslots - 1)); }
  };
  struct Step {
    NodeId node;
    uint32_t start;  // the first position of the walker that is left for the node
  };
  struct HtStat;

  std::span<const NodeId> slotsOf(const HtNode &node) const {
    return std::span(ivSlots).subspan(node.firstSlot, node.nslots);
  }
  template <class Visit>
  void forEachNode(NodeId id, Visit visit) const;
  template <class Matches>
  String *find(Items items, Matches matches) const;

  NodeId newLeaf(int32_t depth);
  void insert(NodeId id, Entry entry);
  void split(NodeId id);
  std::unique_ptr<String> detach(const String *stored);
  void discard(NodeId leaf);
  void compact(NodeId id);

  template <class Walker>
  void reach(const Walker &walker);
  template <class Walker>
  Found walk(const Walker &walker);
  void display_struct(NodeId id) const;

  int32_t ivMaxlist, ivMaxhash;
  std::vector<HtNode> ivNodes;
  std::vector<NodeId> ivSlots;
  int32_t ivShortest = INT32_MAX, ivLongest = 0;  // no itemset has fewer items, or more
  int64_t ivMemUsed = 0;

  uint32_t ivVisitStamp = UINT32_MAX;  // of the last walk; the first one wraps it, as every 2^32nd does
  std::vector<uint32_t> ivVisits;      // by node: the last walk that came there
  int64_t ivComparisons = 0;
  std::vector<Step> ivSteps;
  std::vector<std::span<const Entry>> ivReached;
  std::vector<String *> ivFound;
  size_t ivFoundCapacity = 64;  // that it is charged for
};

template <class Predicate>
int32_t HashTree::remove_if(Predicate isUnwanted) {
  const int32_t before = size();
  for (const String *itemset : get_all())
    if (isUnwanted(*itemset)) detach(itemset);
  return before - size();
}

// Calls visit(id) for a node and all below it, depth first.
template <class Visit>
void HashTree::forEachNode(NodeId id, Visit visit) const {
  visit(id);
  for (const NodeId child : slotsOf(ivNodes[id]))
    if (child != NoChild) forEachNode(child, visit);
}

// Moves all itemsets of one tree into another.
QRV_EXPORT void add(HashTree &to, HashTree &from);

// The trees of a search by the length of their itemsets.
class QRV_EXPORT Levels {
public:
  int32_t longest() const { return static_cast<int32_t>(ivTrees.size()) - 1; }  // no tree is behind it
  HashTree *operator[](int32_t length) const { return length <= longest() ? ivTrees[length].get() : nullptr; }
  bool hasItemsets(int32_t length) const { return (*this)[length] && (*this)[length]->size() > 0; }
  int64_t memUsed() const;
  void set(int32_t length, std::unique_ptr<HashTree> tree);  // or null
  String *get_str(Items items) const;

private:
  std::vector<std::unique_ptr<HashTree>> ivTrees;
};

// These two deliver the itemsets that a tree had when they were made: one by one, and in batches.
class HashTreeIter : public StringArrIter {
public:
  explicit HashTreeIter(const HashTree &tree) : StringArrIter(tree.get_all()) {}
};

class QRV_EXPORT HashTreePoke {
public:
  explicit HashTreePoke(const HashTree &tree) : ivNext(tree) {}
  size_t operator()(std::span<String *> batch);  // returns how many it has put there

private:
  HashTreeIter ivNext;
};

}  // namespace assoc
