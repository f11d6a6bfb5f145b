// What the kernel does with a node of the model: it counts records into it, lets it decide, and gives it
// children and distributions. Each node that the kernel makes stands in its account of memory.
#pragma once

#include "QRVDTreeNodeCl.h"
#include "TreeGlobal.h"

using TreeNode = QRVDTreeNodeCl;

QRV_EXPORT std::unique_ptr<TreeNode> newRoot(int groups, int features, TreeGlobal &global);
QRV_EXPORT void deleteRoot(std::unique_ptr<TreeNode> root, TreeGlobal &global);

// ---- Records ----------------------------------------------------------------------------------------------

// Counts a training record by its class: an id, or a number.
inline void addVector(TreeNode &node, float target) {
  int group = 0;
  if (node._global->ivClassIsCategorical) {
    group = static_cast<int>(target);
  } else {
    node._sum += target;
    node._sqSum += double{target} * target;
  }
  ++node._points;
  ++node._grpCounts[group];
  ++node._modelGrpCounts[group];
}

// The child that a value of the tested feature goes to; null for a leaf.
inline TreeNode *applyTest(TreeNode &node, float value) {
  return node.isLeaf() ? nullptr : &node.child(node._test->apply(value) ? 0 : 1);
}
inline int testAtt(const TreeNode &node) {
  return node._test->ftrNum();
}

// ---- Decisions --------------------------------------------------------------------------------------------

// The first of the classes whose prediction costs least for records with these counts; nothing when all cost
// too much to be compared. costs receives what each one costs.
QRV_EXPORT std::optional<int> leastCostClass(std::span<const int64_t> counts,
                                             const QRVDTreeMatrix &costMatrix, std::vector<double> &costs);
QRV_EXPORT float bestDec(const TreeNode &node);  // that class for the node's records, or their mean
// The steps of that search: each class that occurs is weighed against all others.
inline long stepsOfDecision(const TreeNode &node) {
  return std::min<long>(node._points, node.groups()) * node.groups();
}
// The entropy of the classes among this many records in or below the node, in natural units.
QRV_EXPORT float entropy(const TreeNode &node, long points, std::span<const int32_t> counts);
// Gives the node its prediction, and tells whether it may be split. If not, it keeps no test.
QRV_EXPORT bool isImpure(TreeNode &node, const TreeGlobal &global);
// The classes, from the one with the most records to the one with the fewest.
QRV_EXPORT short sortGroupsAccSize(const TreeNode &node, std::vector<int> &order);

// ---- Children ---------------------------------------------------------------------------------------------

constexpr short NotSplit = -3;
// Gives empty children to a leaf that has a test and may be split. Returns 0 or NotSplit.
QRV_EXPORT short expand(TreeNode &node, TreeGlobal &global);
// Does so for the leaves at one depth, and appends the children. Returns -2 when there is a deeper leaf.
QRV_EXPORT short expandLevel(TreeNode &top, int level, std::vector<TreeNode *> &children, TreeGlobal &global);
QRV_EXPORT void deleteChildrenT(TreeNode &node, TreeGlobal &global);
QRV_EXPORT std::vector<TreeNode *> collectLeafNodes(TreeNode &top);  // those below pruned nodes too
// Where a set has more than half of its feature's categories, takes the others and exchanges the children.
QRV_EXPORT void restoreCategVals(TreeNode &top);

// ---- Distributions ----------------------------------------------------------------------------------------

// Gives empty ones to the nodes that records can reach; by class only to the top, as a model shows them.
// Returns false when that has exceeded the budget: the node where it did, and all later ones, have none.
QRV_EXPORT bool addDistr(TreeNode &top, const QRVDTreeFeatures &features, TreeGlobal &global);
// Counts a record in them. One without its class has the node's prediction for it.
QRV_EXPORT void addElem(TreeNode &node, const QRVDTreeFeatures &features, std::span<const float> record);

// Copy the distributions of a whole subtree into flat lists, and from there into a subtree of the same shape.
QRV_EXPORT QRVDTreeSavedDistributions saveDistr(const TreeNode &top);
QRV_EXPORT void loadDistr(TreeNode &top, QRVDTreeSavedDistributions saved);
// The same for the numbers of records in each node: all, those classified, and those of each class.
QRV_EXPORT std::vector<int32_t> savePopn(const TreeNode &top);
QRV_EXPORT void loadPopn(TreeNode &top, const std::vector<int32_t> &saved);
