// The taxonomy tells which categories an item belongs to: tea is a hot drink, hot drinks are drinks.
// Categories are items too, and a transaction counts as if it held all categories of its items. An item may
// have several parents, but none is its own ancestor.
//
// Chains may be long and paths may join often, so no search here recurses or visits a node twice.
#pragma once

#include <memory>
#include <set>

#include "ItemHash.h"
#include "export.h"

class QRVDTaxonomyPath;

namespace assoc {

using TaxonomyPaths = std::span<const std::unique_ptr<QRVDTaxonomyPath>>;

struct TaxNode {
  std::vector<Item> parents;
  int32_t nchildren = 0;
  int32_t depth = 0;  // 1 without parents, else one more than that of the deepest parent

  bool exists() const { return nchildren > 0 || !parents.empty(); }
  int64_t memUsed() const { return 16 + (parents.size() > 1 ? 4 * parents.capacity() : 0); }
};

class QRV_EXPORT Taxonomy {
public:
  // Reads the paths upward from the items of the data, which are in the dictionary, and adds the categories
  // to that. Returns 0 with the taxonomy complete, or -2, raised (TaxonomyLoading.cpp).
  short init(ItemHash &items, int32_t itemLevel, TaxonomyPaths paths);

  // ---- The steps of init ----------------------------------------------------------------------------------
  void add(Item parent, Item child);  // once, and not for an item and itself
  // Gives the nodes their depths. With a cycle that fails: the result is then a chain of parents, from the
  // lowest id that leads to a cycle, up to the first id that comes again.
  std::vector<Item> calc_levels();
  void collect_stat();

  // ---- Questions ------------------------------------------------------------------------------------------
  const TaxNode &node(Item item) const;        // an empty one for an item outside the taxonomy
  Items topDown() const { return ivTopDown; }  // all nodes, each behind its parents
  // Appends each ancestor of the items that is not among them yet.
  void add_ancestors(std::vector<Item> &items) const;
  bool ancestor(Item item, Item candidate) const;  // the second is above the first

  int64_t memUsed() const;
  void display_stat() const;  // in the trace

  Item max_item = 0;
  int32_t nleaves = 0, ninterior = 0, nroots = 0;
  int32_t sum_children = 0, max_children = 0, max_parents = 0, max_depth = 0;
  std::vector<int32_t> depth_count;  // nodes by depth

private:
  short readPath(const QRVDTaxonomyPath &path, ItemHash &items, int32_t itemLevel);
  std::vector<Item> addNextLevelAndCheck(Item start);

  std::vector<TaxNode> ivNodes;                    // by id
  std::set<std::pair<Item, Item>> ivFurtherEdges;  // child and parent, but for the first parent of each
  std::vector<Item> ivTopDown;
  mutable std::vector<uint8_t> ivListed;  // by id, while ancestors are added
  mutable std::vector<Item> ivAncestors;
};

}  // namespace assoc
