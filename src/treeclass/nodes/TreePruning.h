// A grown tree fits its training records too well. Pruning goes by the minimum description length: a split
// stays where it takes less to describe it, its subtrees and their errors than a leaf and its errors.
//
// Lengths are in natural units and of single precision. Equal lengths are common, and always prune.
#pragma once

#include "TreeNode.h"

class QRV_EXPORT TreePruning {
public:
  TreePruning(const TreeNode &root, const TreeGlobal &global);  // for the tree as it has grown

  // Each returns the length of the subtree. The first prunes whole nodes. The second may instead mark one
  // child as deleted, so that the node decides for its records; the third does only that.
  float fullMdlPruning(TreeNode &top) const;
  float partialMdlPruning(TreeNode &top) const;
  float partialMdlPruning2(TreeNode &top) const;

  // ---- What it takes to describe a node -------------------------------------------------------------------
  // The description says of each node whether it is a leaf or a split, and which of its children are left out.
  // What that takes depends on the choices that a method has.
  struct KindCosts {
    float leaf, split;
  };
  float solCost(const TreeNode &node) const;  // its test
  float info(const TreeNode &node) const { return errorCost(node, node._label); }
  float partialError(const TreeNode &node) const;  // its errors when its parent decides
  float leafLength(const TreeNode &node, KindCosts kind) const { return kind.leaf + info(node); }
  // When the children have their lengths: with both of them, and without one.
  float completeLength(const TreeNode &node, KindCosts kind) const;
  float noLeftLength(const TreeNode &node, KindCosts kind) const;
  float noRightLength(const TreeNode &node, KindCosts kind) const;

private:
  template <class Decide>
  float prune(TreeNode &top, KindCosts kind, bool skipsDeletedNodes, Decide decide) const;
  float pruneChildren(TreeNode &top, KindCosts kind, bool mayBecomeLeaf) const;
  float nonLeafCost(const TreeNode &node, KindCosts kind) const { return solCost(node) + kind.split; }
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
