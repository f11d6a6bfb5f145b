#include "TreePruning.h"

#include <cmath>

namespace {

constexpr float Unreachable = 2147483648.0F;  // longer than any alternative

}  // namespace

TreePruning::TreePruning(const TreeNode &root, const TreeGlobal &global)
    : ivGlobal(global), ivSubsetCounts(root.features()) {
  qrvForEachNode(root, [this](const TreeNode &node) {
    if (!node.isLeaf() && node._test->ftrType() == QRV_FTR_CATEGORICAL) ++ivSubsetCounts[testAtt(node)];
  });
}

// ---- Lengths ----------------------------------------------------------------------------------------------

float TreePruning::leafCost() const {
  if (ivGlobal.pruningMethod == TreeGlobal::FULL_MDL) return 1;
  return ivGlobal.pruningMethod == TreeGlobal::PARTIAL_MDL ? 2 : 0;
}

// A node also tells which of the cases it is that the method knows.
float TreePruning::nonLeafCost(const TreeNode &node) const {
  switch (ivGlobal.pruningMethod) {
    case TreeGlobal::FULL_MDL:
    case TreeGlobal::PARTIAL_MDL:
      return solCost(node) + leafCost();
    case TreeGlobal::SECOND_STAGE_MDL:
      return solCost(node) + std::log(3.0F);
    case TreeGlobal::FULL_THEN_PARTIAL_MDL:
      break;
  }
  return 0;
}

float TreePruning::solCost(const TreeNode &node) const {
  if (node._test->ftrType() == QRV_FTR_CONTINUOUS) return TreeGlobal::numericTestCost;
  if (node._test->ftrType() != QRV_FTR_CATEGORICAL) return 0;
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
    const double value = prediction;
    cost = static_cast<float>(node._points * value * value + node._sqSum - 2 * value * node._sum);
  }
  return ivGlobal.pruneFactor > 0 ? static_cast<float>(cost / ivGlobal.pruneFactor) : cost * Unreachable;
}

float TreePruning::partialError(const TreeNode &node) const {
  return node._parent ? errorCost(node, node._parent->_label) : 0;
}

float TreePruning::completeLength(const TreeNode &node) const {
  return node.child(0)._mdlLength + node.child(1)._mdlLength + nonLeafCost(node);
}

float TreePruning::noLeftLength(const TreeNode &node) const {
  return node.child(1)._mdlLength + partialError(node.child(0)) + nonLeafCost(node);
}

float TreePruning::noRightLength(const TreeNode &node) const {
  return node.child(0)._mdlLength + partialError(node.child(1)) + nonLeafCost(node);
}

// ---- Pruning by length ------------------------------------------------------------------------------------

// Gives each node its length, from the bottom up. decide(node) answers for a node that has a choice.
template <class Decide>
float TreePruning::prune(TreeNode &top, bool passesDeletedNodes, Decide decide) const {
  const auto isPassed = [&](const TreeNode &node) {
    return passesDeletedNodes && node._deleted && &node != &top;
  };
  const auto hasAllOfParent = [](const TreeNode &node) {
    return node._parent && node._parent->_points == node._points;
  };
  const auto enter = [&](const TreeNode &node) {
    return !isPassed(node) && node._points > 0 && !hasAllOfParent(node) && !node.decides();
  };
  const auto leave = [&](TreeNode &node) {
    if (isPassed(node)) return;
    if (node._points == 0)
      node._mdlLength = 0;
    else if (hasAllOfParent(node))
      node._mdlLength = Unreachable;
    else if (node.decides() || (isPassed(node.child(0)) && isPassed(node.child(1))))
      node._mdlLength = leafLength(node);
    else
      node._mdlLength = decide(node);
  };
  qrvWalkTree(top, enter, leave);
  return top._mdlLength;
}

float TreePruning::fullMdlPruning(TreeNode &top) const {
  return prune(top, false, [this](TreeNode &node) {
    const float asLeaf = leafLength(node), asSplit = completeLength(node);
    node._pruned = asLeaf <= asSplit;
    return node._pruned ? asLeaf : asSplit;
  });
}

float TreePruning::pruneChildren(TreeNode &top, bool mayBecomeLeaf) const {
  return prune(top, mayBecomeLeaf, [&](TreeNode &node) {
    const float noLeft = noLeftLength(node), noRight = noRightLength(node);
    const float asSplit = std::min({completeLength(node), noLeft, noRight});
    if (mayBecomeLeaf && leafLength(node) <= asSplit) {
      node._pruned = true;
      return leafLength(node);
    }
    if (noLeft == asSplit)
      node.child(0)._deleted = true;
    else if (noRight == asSplit)
      node.child(1)._deleted = true;
    return asSplit;
  });
}

void restoreChildren(TreeNode &top) {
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
  pruneWhere(top, [&global](const TreeNode &node) { return node._depth == global.pruneDepth; });
}

void removeOveraccNodes(TreeNode &top, const TreeGlobal &global) {
  if (!global.ivClassIsCategorical) return;
  pruneWhere(top, [&global](const TreeNode &node) {
    const int32_t ofOwnClass = node._grpCounts[static_cast<int>(node._label)];
    return static_cast<float>(ofOwnClass) >= static_cast<float>(node._points) * global.accuracy;
  });
}

void removeSame(TreeNode &top, TreeGlobal &global) {
  qrvForEachNode(top, [&global](TreeNode &node) {
    if (node.isLeaf() || (node.child(0)._points != node._points && node.child(1)._points != node._points))
      return;
    deleteChildrenT(node, global);
    node.deleteSolution();
    node._label = bestDec(node);
  });
}
