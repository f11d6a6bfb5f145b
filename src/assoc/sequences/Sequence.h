// A sequence is itemsets one after the other: what somebody buys first, and what later. Its elements are the
// items of all its itemsets, with a mark on those that begin one:
//
//   (1 2)(3)    items 1 2 3
//               marks 1 0 1
//
// Rule tasks do not search for sequences; these classes are there for an engine that does.
#pragma once

#include "Itemset.h"
#include "export.h"

namespace assoc {

class DbStat;
class HashTree;

// Where it compares itself with a String, that must be a sequence too.
class QRV_EXPORT Sequence : public String {
public:
  Sequence() = default;
  Sequence(std::vector<Item> items, std::vector<uint8_t> starts, int32_t support = 0)
      : String(std::move(items), support), itemset_starts(std::move(starts)) {}
  // From the numbers of items in its itemsets, each 1 at least.
  static Sequence withSizes(std::vector<Item> items, const std::vector<int32_t> &sizes, int32_t support = 0);
  // With one more item, and without support. Apart: in an itemset of its own.
  Sequence followedBy(Item item, bool apart) const;
  Sequence precededBy(Item item, bool apart) const;

  int32_t num_itemsets() const;
  bool itemset_start(size_t position) const { return itemset_starts[position]; }
  Items itemset_at(size_t position) const;  // from there to the end of its itemset
  // Looks in itemset_at(position), and moves the position behind what it has looked at.
  bool find_item(Item item, size_t &position) const;

  void cleanup() override;  // sorts within each itemset
  // Each itemset of the part is within one of this sequence, and the next within a later one.
  bool contains(const String &part) const override;

  // The fraction of the customers that would have the sequence if its itemsets were independent. The tree
  // holds each of them as a sequence of its own; one that it lacks has no support.
  double expectedSeqSupport(const HashTree &tree, const DbStat &db) const;

  std::vector<uint8_t> itemset_starts;  // the marks

protected:
  bool equals(const String &other) const override;
};

class QRV_EXPORT XSequence final : public Sequence, public Measures {
public:
  explicit XSequence(Sequence sequence, const Measures &measures = {})
      : Sequence(std::move(sequence)), Measures(measures) {}

  double get_pval() const override { return pval; }
  double get_lift() const override { return lift; }
};

// ---- Orders: negative when a comes first, positive when b does --------------------------------------------

// The shorter one, then by items and marks. The second leaves out the first element of both.
QRV_EXPORT int64_t seq_cmp(const Sequence &a, const Sequence &b);
QRV_EXPORT int64_t seq_2_cmp(const Sequence &a, const Sequence &b);
// More itemsets, then more elements, then by group, then by items.
QRV_EXPORT int64_t seq_dispcmp(const Sequence &a, const Sequence &b);
// The lower p-value, then the higher lift.
QRV_EXPORT int64_t seq_dispcmp_pval(const Sequence &a, const Sequence &b);

}  // namespace assoc
