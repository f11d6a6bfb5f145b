/*
 * Builds a graph of items linked from child to parent, orders it and answers questions about
 * ancestors. add collects the edges, calc_levels then sets the depths and fills ivTopDown, and
 * collect_stat counts along that list, so they must run in this order. add_ancestors and ancestor
 * are const but share mutable scratch vectors, so calls on one taxonomy must not overlap.
 */
#include "Taxonomy.h"

#include <algorithm>

#include "KernelTrace.h"

namespace assoc {

void Taxonomy::add(Item parent, Item child) {
  if (parent == child) return;
  if (const size_t size = std::max(parent, child) + 1; size > ivNodes.size()) {
    ivNodes.resize(size);
    ivListed.resize(size);
  }
  std::vector<Item> &parents = ivNodes[child].parents;
  // The first parent is compared directly, so a node with a single parent needs no set entry. A
  // repeated edge has to stop here, or nchildren would count the child twice.
  const bool isNew =
      parents.empty() || (parent != parents.front() && ivFurtherEdges.emplace(child, parent).second);
  if (!isNew) return;
  parents.push_back(parent);
  ++ivNodes[parent].nchildren;
}

std::vector<Item> Taxonomy::calc_levels() {
  for (Item item = 0; item < std::ssize(ivNodes); ++item) {
    if (!ivNodes[item].exists() || ivNodes[item].depth != 0) continue;
    if (std::vector<Item> cycle = addNextLevelAndCheck(item); !cycle.empty()) return cycle;
  }
  return {};
}

// Climbs from parent to parent. A node gets its depth when all its parents have theirs.
std::vector<Item> Taxonomy::addNextLevelAndCheck(Item start) {
  constexpr int32_t OnPath = -1;
  std::vector<Item> path = {start};
  std::vector<size_t> nextParent = {0};  // for each node of the path
  ivNodes[start].depth = OnPath;
  while (!path.empty()) {
    TaxNode &top = ivNodes[path.back()];
    if (nextParent.back() == top.parents.size()) {
      top.depth = 1;
      // With parents at depths 1 and 3 the node gets 4. It is appended only now, behind its
      // parents, which keeps ivTopDown in order.
      for (const Item parent : top.parents) top.depth = std::max(top.depth, ivNodes[parent].depth + 1);
      ivTopDown.push_back(path.back());
      path.pop_back();
      nextParent.pop_back();
      continue;
    }
    const Item parent = top.parents[nextParent.back()++];
    if (ivNodes[parent].depth > 0) continue;
    // Pushed before the test so that a cycle shows its repeated id: with 1 below 2, 2 below 3 and
    // 3 below 2, the result is 1, 2, 3, 2.
    path.push_back(parent);
    if (ivNodes[parent].depth == OnPath) break;
    ivNodes[parent].depth = OnPath;
    nextParent.push_back(0);
  }
  return path;
}

void Taxonomy::collect_stat() {
  depth_count = {0};
  for (const Item item : ivTopDown) {
    const TaxNode &each = ivNodes[item];
    max_item = std::max(max_item, item);
    if (each.nchildren > 0)
      ++ninterior;
    else
      ++nleaves;
    nroots += each.parents.empty();
    sum_children += each.nchildren;
    max_children = std::max(max_children, each.nchildren);
    max_parents = std::max(max_parents, static_cast<int32_t>(each.parents.size()));
    max_depth = std::max(max_depth, each.depth);
    depth_count.resize(max_depth + 1);
    ++depth_count[each.depth];
  }
}

// ---- Questions --------------------------------------------------------------------------------------------

const TaxNode &Taxonomy::node(Item item) const {
  // Never destroyed: calls may run while the process ends.
  static const TaxNode &none = *new TaxNode;
  return static_cast<size_t>(item) < ivNodes.size() ? ivNodes[item] : none;
}

void Taxonomy::add_ancestors(std::vector<Item> &items) const {
  const auto setListed = [&](bool isListed) {
    for (const Item item : items)
      if (static_cast<size_t>(item) < ivListed.size()) ivListed[item] = isListed;
  };
  setListed(true);
  // By index, since push_back may move the array. Parents appended here get their turn too, which
  // brings in the higher levels.
  for (size_t next = 0; next < items.size(); ++next) {
    for (const Item parent : node(items[next]).parents) {
      if (ivListed[parent]) continue;
      items.push_back(parent);
      ivListed[parent] = true;
    }
  }
  // Covers the appended ancestors as well: a flag left set would make a later call miss that item.
  setListed(false);
}

bool Taxonomy::ancestor(Item item, Item candidate) const {
  // An ancestor has a smaller depth, so this saves a climb. It also rules out the item itself,
  // which the search below would find.
  if (node(candidate).nchildren == 0 || node(candidate).depth >= node(item).depth) return false;
  ivAncestors.assign(1, item);
  add_ancestors(ivAncestors);
  return std::ranges::find(ivAncestors, candidate) != ivAncestors.end();
}

// ---- Reports ----------------------------------------------------------------------------------------------

int64_t Taxonomy::memUsed() const {
  int64_t bytes = sizeof(Taxonomy) + 4 * (ivNodes.size() + max_depth);
  for (const Item item : ivTopDown) bytes += ivNodes[item].memUsed();
  return bytes;
}

void Taxonomy::display_stat() const {
  trace("Taxonomy Information:");
  trace("Number of leaves = %d", nleaves);
  trace("Number of interior nodes = %d", ninterior);
  trace("Avg. #children per interior node = %f", static_cast<double>(sum_children) / ninterior);
  trace("Max. number of parents = %d", max_parents);
  trace("Max. number of children = %d", max_children);
  trace("Maximum depth = %d", max_depth);
  trace("Number at depth : ");
  for (int32_t depth = 1; depth <= max_depth; ++depth)
    trace("Depth: %d -> elements: %d )", depth, depth_count[depth]);
}

}  // namespace assoc
