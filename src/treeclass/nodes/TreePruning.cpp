/*
 * Decides which parts of a grown tree are worth keeping, by description length or by simple rules.
 * The length methods share prune(), which works from the leaves up: each node gets in _mdlLength
 * the cost of its best form, and its parent adds that up. Their results are marks: _pruned makes a
 * node decide, _deleted drops one child of a split. restoreChildren() later turns the second mark
 * into the first. Labels and counts must be final before, since the costs of errors are computed
 * from them.
 */
#include "TreePruning.h"

#include <cmath>

namespace {

constexpr float Unreachable = 2147483648.0F;  // longer than any alternative

}  // namespace

TreePruning::TreePruning(const TreeNode &root, const TreeGlobal &global)
    : ivGlobal(global), ivSubsetCounts(root.features()) {
  // Counted once for the tree as it is now; splits that are pruned later still count in solCost().
  qrvForEachNode(root, [this](const TreeNode &node) {
    if (!node.isLeaf() && node._test->ftrType() == QRV_FTR_CATEGORICAL) ++ivSubsetCounts[testAtt(node)];
  });
}

// ---- Lengths ----------------------------------------------------------------------------------------------

float TreePruning::solCost(const TreeNode &node) const {
  if (node._test->ftrType() == QRV_FTR_CONTINUOUS) return TreeGlobal::numericTestCost;
  if (node._test->ftrType() != QRV_FTR_CATEGORICAL) return 0;
  // The more splits share a categorical feature, the dearer each one is: 10 of them cost ln 10,
  // about 2.3, while one or two cost the minimum of 1.
  return std::max(1.0F, static_cast<float>(std::log(ivSubsetCounts[testAtt(node)])));
}

float TreePruning::errorCost(const TreeNode &node, float prediction) const {
  float cost = 0;
  if (ivGlobal.ivClassIsCategorical) {
    const int predicted = static_cast<int>(prediction);
    for (int actual = 0; actual < node.groups(); ++actual)
      if (actual != predicted && node._grpCounts[actual] != 0)
        cost = static_cast<float>(cost + node._grpCounts[actual] * ivGlobal.ivCostMatrix[actual][predicted]);
  } else {
    // The sum of squared errors, expanded so that no record is needed. Values 1 and 3 with
    // prediction 2 give 2 * 4 + 10 - 2 * 2 * 4 = 2.
    const double value = prediction;
    cost = static_cast<float>(node._points * value * value + node._sqSum - 2 * value * node._sum);
  }
  // A larger factor makes errors cheaper and so prunes more. Without one, errors are scaled up
  // until they outweigh the cost of splits.
  return ivGlobal.pruneFactor > 0 ? static_cast<float>(cost / ivGlobal.pruneFactor) : cost * Unreachable;
}

float TreePruning::partialError(const TreeNode &node) const {
  // What the records of a dropped child cost when the parent's label has to predict them.
  return node._parent ? errorCost(node, node._parent->_label) : 0;
}

float TreePruning::completeLength(const TreeNode &node, KindCosts kind) const {
  return node.child(0)._mdlLength + node.child(1)._mdlLength + nonLeafCost(node, kind);
}

float TreePruning::noLeftLength(const TreeNode &node, KindCosts kind) const {
  return node.child(1)._mdlLength + partialError(node.child(0)) + nonLeafCost(node, kind);
}

float TreePruning::noRightLength(const TreeNode &node, KindCosts kind) const {
  return node.child(0)._mdlLength + partialError(node.child(1)) + nonLeafCost(node, kind);
}

// ---- Pruning by length ------------------------------------------------------------------------------------

// Gives each node its length, from the bottom up. Where the method has a choice, decide(node) makes it and
// returns the length.
template <class Decide>
float TreePruning::prune(TreeNode &top, KindCosts kind, bool skipsDeletedNodes, Decide decide) const {
  const auto isSkipped = [&](const TreeNode &node) {
    return skipsDeletedNodes && node._deleted && &node != &top;
  };
  const auto hasAllOfParent = [](const TreeNode &node) {
    return node._parent && node._parent->_points == node._points;
  };
  const auto enter = [&](const TreeNode &node) {
    return !isSkipped(node) && node._points > 0 && !hasAllOfParent(node) && !node.decides();
  };
  const auto leave = [&](TreeNode &node) {
    if (isSkipped(node)) return;
    // The order matters: an empty node below an empty parent costs 0, not Unreachable. A child
    // with all records of its parent makes the split so long that the parent rather becomes a
    // leaf.
    if (node._points == 0)
      node._mdlLength = 0;
    else if (hasAllOfParent(node))
      node._mdlLength = Unreachable;
    else if (node.decides() || (isSkipped(node.child(0)) && isSkipped(node.child(1))))
      node._mdlLength = leafLength(node, kind);
    else
      node._mdlLength = decide(node);
  };
  qrvWalkTree(top, enter, leave);
  return top._mdlLength;
}

float TreePruning::fullMdlPruning(TreeNode &top) const {
  constexpr KindCosts kind = {.leaf = 1, .split = 1};
  return prune(top, kind, false, [&](TreeNode &node) {
    const float asLeaf = leafLength(node, kind), asSplit = completeLength(node, kind);
    // A tie goes to the leaf, the smaller tree. The mark is also cleared when the split is
    // shorter.
    node._pruned = asLeaf <= asSplit;
    return node._pruned ? asLeaf : asSplit;
  });
}

float TreePruning::partialMdlPruning(TreeNode &top) const {
  return pruneChildren(top, {.leaf = 2, .split = 2}, true);
}

// Which nodes are leaves has been settled before. A split has both children, or only the first or the second.
float TreePruning::partialMdlPruning2(TreeNode &top) const {
  return pruneChildren(top, {.leaf = 0, .split = std::log(3.0F)}, false);
}

float TreePruning::pruneChildren(TreeNode &top, KindCosts kind, bool mayBecomeLeaf) const {
  return prune(top, kind, mayBecomeLeaf, [&](TreeNode &node) {
    const float noLeft = noLeftLength(node, kind), noRight = noRightLength(node, kind);
    const float asSplit = std::min({completeLength(node, kind), noLeft, noRight});
    if (mayBecomeLeaf && leafLength(node, kind) <= asSplit) {
      node._pruned = true;
      return leafLength(node, kind);
    }
    // Asked before the full split, so that a tie drops a child, and the first one if both would
    // do. With 10 for both children, 8 without the first and 9 without the second, the first is
    // marked and the length is 8.
    if (noLeft == asSplit)
      node.child(0)._deleted = true;
    else if (noRight == asSplit)
      node.child(1)._deleted = true;
    return asSplit;
  });
}

void restoreChildren(TreeNode &top) {
  // From the top down, so that the label copied from the parent is settled. It is the prediction
  // that partialError() charged for. Nodes below a dropped child are not visited.
  qrvWalkTree(top, [&top](TreeNode &node) {
    if (node._deleted && &node != &top) {
      node._deleted = false;
      node._pruned = true;
      node._label = node._parent->_label;
    }
    return !node._pruned;
  });
}

void clearDeleted(TreeNode &top) {
  qrvForEachNode(top, [](TreeNode &node) { node._deleted = false; });
}

// ---- Pruning by rules -------------------------------------------------------------------------------------

namespace {

// Marks the highest node on each path where the rule applies and leaves those below it unmarked.
template <class Rule>
void pruneWhere(TreeNode &top, Rule applies) {
  qrvWalkTree(top, [&applies](TreeNode &node) {
    if (!node.decides() && applies(node)) node._pruned = true;
    return !node._pruned;
  });
}

}  // namespace

void removeSmallNodes(TreeNode &top, const TreeGlobal &global) {
  pruneWhere(top, [&global](const TreeNode &node) { return node._points < global.pruneSize; });
}

void removeDeepNodes(TreeNode &top, const TreeGlobal &global) {
  // Equality is enough, as the walk passes through every depth on its way down.
  pruneWhere(top, [&global](const TreeNode &node) { return node._depth == global.pruneDepth; });
}

void removeOveraccNodes(TreeNode &top, const TreeGlobal &global) {
  // For a numeric target the label is a mean and cannot index the counts.
  if (!global.ivClassIsCategorical) return;
  pruneWhere(top, [&global](const TreeNode &node) {
    const int32_t ofOwnClass = node._grpCounts[static_cast<int>(node._label)];
    return static_cast<float>(ofOwnClass) >= static_cast<float>(node._points) * global.accuracy;
  });
}

void removeSame(TreeNode &top, TreeGlobal &global) {
  qrvForEachNode(top, [&global](TreeNode &node) {
    // A split that sends all records to one side separates nothing. Unlike the rules above, this
    // one removes the subtree for good, so the memory is given back and the label is computed
    // anew.
    if (node.isLeaf() || (node.child(0)._points != node._points && node.child(1)._points != node._points))
      return;
    deleteChildrenT(node, global);
    node.deleteSolution();
    node._label = bestDec(node);
  });
}
