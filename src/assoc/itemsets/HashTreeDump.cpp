// The shape of a hash tree in the trace, for whoever tunes the size of its leaves and its fan-out.
#include "HashTree.h"
#include "KernelTrace.h"

namespace assoc {

// Prints the totals of the tree and then one line for each node, by way of the recursive overload,
// which starts at the root.
void HashTree::display_struct() const {
  trace("%d strings. maxlist = %d, maxhash = %d:", size(), ivMaxlist, ivMaxhash);
  display_struct(Root);
}

// Of the children, the leaves come first.
void HashTree::display_struct(NodeId id) const {
  const HtNode &node = ivNodes[id];
  const std::string indent(node.depth, '\t');
  if (node.isLeaf()) return trace("%s (End here: %d Total: %d)", indent.c_str(), node.nEndHere, node.count);
  trace("%s Deep (level = %d, strings = %d): ", indent.c_str(), node.depth, node.count);
  for (const bool leaves : {true, false})
    for (const NodeId child : slotsOf(node))
      if (child != NoChild && ivNodes[child].isLeaf() == leaves) display_struct(child);
}

// The nodes of one level, and the itemsets in them.
struct HashTree::HtStat {
  int32_t interiors = 0, interiorLists = 0;
  int32_t leaves = 0, leafEntries = 0, leafLists = 0;

  void add(const HtNode &node) {
    if (node.isLeaf()) {
      ++leaves;
      leafLists += node.nEndHere;
      leafEntries += node.count;
    } else {
      ++interiors;
      interiorLists += node.nEndHere;
    }
  }
  // Parts that are zero are left out. The bracket closes only in the trace call, because the
  // second number may still follow the first: 2 interior nodes and 3 leaves with 10 entries, 1 of
  // them ending there, give H_2 L_3 (10, 1).
  void display(int32_t depth) const {
    std::string line = std::string(depth + 1, '\t') + format("Level %d: ", depth);
    if (interiors > 0) line += format(" H_%d", interiors);
    if (interiorLists > 0) line += format(" (%d)", interiorLists);
    if (leaves > 0) line += format(" L_%d (%d", leaves, leafEntries);
    if (leafLists > 0) line += format(", %d", leafLists);
    trace("%s%s", line.c_str(), leaves > 0 ? ")" : "");
  }
};

void HashTree::display_stat() const {
  std::vector<HtStat> levels;
  int64_t bytes = 0;  // without the itemsets
  forEachNode(Root, [&](NodeId id) {
    const HtNode &node = ivNodes[id];
    // A parent is visited before its children, so a node is at most one level deeper than those
    // seen so far, and one new element is enough.
    if (node.depth == std::ssize(levels)) levels.emplace_back();
    levels[node.depth].add(node);
    bytes += NodeBytes;
    // A leaf that holds anything counts with room for maxlist entries, however few it has.
    if (node.count > 0) bytes += SlotBytes * (node.isLeaf() ? ivMaxlist : node.nslots);
    // Rounded up to a multiple of four: 5 that end here count as 8 places, a single one as none.
    if (node.nEndHere > 1) bytes += SlotBytes * ((node.nEndHere + 3) / 4 * 4);
  });
  trace("HashTree (%d, %d) :", ivMaxhash, ivMaxlist);
  trace("Memory usage: %ldK", bytes / 1024);
  for (int32_t depth = 0; depth < std::ssize(levels); ++depth) levels[depth].display(depth);
}

}  // namespace assoc
