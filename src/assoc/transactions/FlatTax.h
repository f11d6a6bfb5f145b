// The taxonomy as one list for each item: its ancestors, and last the item itself. Only selected items are in
// the lists, so a pass extends a transaction by just the categories that it counts, with a copy for each
// item.
//
//   1 <- 2 <- 3, where 2 is not selected      1: [1]    2: [1]    3: [1 3]
//
// In a short list an ancestor may stand once for each way to it.
#pragma once

#include "Taxonomy.h"
#include "export.h"

namespace assoc {

class QRV_EXPORT FlatTax {
public:
  // Null selects all items. False when the lists would take more bytes than limit, as those of a very deep
  // taxonomy do; they are incomplete then.
  bool init(const Taxonomy &taxonomy, const BitMap *selection, int64_t limit = INT64_MAX);
  void prune(const BitMap &keep);  // changes the order within the lists

  // The lists are those of the ids up to the highest of the taxonomy or the selection; others are empty.
  int32_t nitems() const { return static_cast<int32_t>(ivLists.size()); }
  Items anc(Item item) const {
    if (static_cast<size_t>(item) >= ivLists.size()) return {};
    return Items(ivItems).subspan(ivLists[item].start, ivLists[item].length);
  }
  int64_t memUsed() const { return sizeof(FlatTax) + 6 * ivLists.size() + 4 * ivEntries; }

private:
  void create_node(Item item, Items parents, bool isSelected);

  struct List {
    size_t start = 0, length = 0;
  };
  std::vector<List> ivLists;  // by id
  std::vector<Item> ivItems;  // all lists
  size_t ivEntries = 0;       // in them
};

}  // namespace assoc
