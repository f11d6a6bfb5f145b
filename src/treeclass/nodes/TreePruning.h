// A grown tree fits its training records too well. Pruning goes by the minimum description length: a split
// stays where it takes less to describe it, its subtrees and their errors than a leaf and its errors.
//
// Lengths are in natural units and of single precision. Equal lengths are common, and always prune.
#pragma once

#include "TreeNode.h"

class QRV_EXPORT TreePruning {
public:
  // For the tree as it has grown. The costs are those of the settings' pruning method, when they are needed.
  TreePruning(const TreeNode &root, const TreeGlobal &global);

  // Each returns the length of the subtree. The first prunes whole nodes. The second may instead mark one
  // child as deleted, so that the node decides for its records; the third does only that.
  float fullMdlPruning(TreeNode &top) const;
  float partialMdlPruning(TreeNode &top) const { return pruneChildren(top, true); }
  float partialMdlPruning2(TreeNode &top) const { return pruneChildren(top, false); }

  // ---- What it takes to describe a node -------------------------------------------------------------------
  float leafCost() const;
  float nonLeafCost(const TreeNode &node) const;
  float solCost(const TreeNode &node) const;  // its test
  float info(const TreeNode &node) const { return errorCost(node, node._label); }
  float partialError(const TreeNode &node) const;  // its errors when its parent decides
  float leafLength(const TreeNode &node) const { return leafCost() + info(node); }
  // When the children have their lengths: with both of them, and without one.
  float completeLength(const TreeNode &node) const;
  float noLeftLength(const TreeNode &node) const;
  float noRightLength(const TreeNode &node) const;

private:
  template <class Decide>
  float prune(TreeNode &top, bool passesDeletedNodes, Decide decide) const;
  float pruneChildren(TreeNode &top, bool mayBecomeLeaf) const;
  float errorCost(const TreeNode &node, float prediction) const;

  const TreeGlobal &ivGlobal;
  std::vector<int> ivSubsetCounts;  // by feature: the tests on its categories in the whole tree
};

// A child that is marked as deleted becomes a pruned node with its parent's prediction.
QRV_EXPORT void restoreChildren(TreeNode &top);
QRV_EXPORT void clearDeleted(TreeNode &top);

// The rules that follow: they prune the highest nodes that are too small, too deep, or accurate enough.
QRV_EXPORT void removeSmallNodes(TreeNode &top, const TreeGlobal &global);
QRV_EXPORT void removeDeepNodes(TreeNode &top, const TreeGlobal &global);
QRV_EXPORT void removeOveraccNodes(TreeNode &top, const TreeGlobal &global);

// Deletes the splits that send all records the same way.
QRV_EXPORT void removeSame(TreeNode &top, TreeGlobal &global);
