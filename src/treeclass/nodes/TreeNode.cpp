/*
 * Nodes are booked, labelled, split, given distributions and taken down here. Growth goes level by
 * level: expandLevel() finds the leaves of one depth, expand() lets isImpure() set the prediction
 * and judge the stop rules, and a leaf that still has its test gets two children. What newRoot(),
 * expand() and addDistr() add to global.memoryInUse is an estimate by formula, not the size of the
 * objects. The save and load functions at the end rely on walking both trees in the same order.
 */
#include "TreeNode.h"

#include <cmath>
#include <numeric>

#include "QRVMessages.h"
#include "QRVTrace.h"

namespace {

// What is booked, in bytes. The amounts are the same on every machine, and so are the messages about them.
constexpr long BookedPointer = 4;
long bookedNode(int groups) {
  return 116 + 5L * groups;
}
long bookedChildren(const TreeNode &node) {
  // The two children are booked together with the pointers to them. With 3 groups a node counts
  // 131 bytes, so a split adds 2 * (4 + 131) = 270.
  return 2 * (BookedPointer + bookedNode(node.groups()));
}
long bookedDistributions(const TreeNode &node) {
  return BookedPointer * (node.groups() + 1L) * (node.features() + 2L);
}

}  // namespace

std::unique_ptr<TreeNode> newRoot(int groups, int features, TreeGlobal &global) {
  global.memoryInUse += bookedNode(groups);
  return std::make_unique<TreeNode>(groups, features, &global);
}

// ---- Decisions --------------------------------------------------------------------------------------------

std::optional<int> leastCostClass(std::span<const int64_t> counts, const QRVDTreeMatrix &costMatrix,
                                  std::vector<double> &costs) {
  const int groups = static_cast<int>(counts.size());
  costs.assign(groups, 0);
  // Rows of the matrix are actual classes, columns predicted ones. Counts {3, 1} with a cost of 5
  // for taking class 1 for class 0, and 1 for the reverse, give costs {5, 3}: class 1 wins
  // although it is rarer.
  for (int actual = 0; actual < groups; ++actual) {
    if (counts[actual] == 0) continue;
    for (int predicted = 0; predicted < groups; ++predicted)
      if (predicted != actual) costs[predicted] += counts[actual] * costMatrix[actual][predicted];
  }
  std::optional<int> best;
  // The comparison is strict, so the lowest id wins a tie, and a class that costs INT32_MAX or
  // more is not chosen.
  for (int predicted = 0; predicted < groups; ++predicted)
    if (costs[predicted] < (best ? costs[*best] : INT32_MAX)) best = predicted;
  return best;
}

float bestDec(const TreeNode &node) {
  if (!node._global->ivClassIsCategorical)
    return node._points == 0 ? 0 : static_cast<float>(node._sum / node._points);
  const std::vector<int64_t> counts(node._grpCounts.begin(), node._grpCounts.end());
  std::vector<double> costs;
  // Class 0 stands in when no class is cheap enough to be chosen.
  return static_cast<float>(leastCostClass(counts, node._global->ivCostMatrix, costs).value_or(0));
}

float entropy(const TreeNode &node, long points, std::span<const int32_t> counts) {
  // A part that has all the records of the parent counts as pure, whatever its classes are; the
  // caller's points decide this, not those of the node.
  if (points == 0 || (node._parent && node._parent->_points == points)) return 0;
  float sum = 0;
  for (const int32_t count : counts) {
    const double share = static_cast<float>(count) / static_cast<float>(points);
    // An empty class must be left out, since 0 * log(0) is not a number. Counts {2, 2} of 4 give
    // ln 2, about 0.693.
    if (share > 0) sum = static_cast<float>(sum - share * std::log(share));
  }
  return sum;
}

namespace {

// Needs the label that bestDec() has just set, as it is the index into the counts. The test for no
// records has to come before the divisions below. A node at depth growthDepth - 1 stops, so that
// its children would be the first ones at the limit.
bool stops(const TreeNode &node, const TreeGlobal &global) {
  const TreeNode *parent = node._parent;
  if (node._points < global.growthSize || node._points == 0 || node._depth + 1 == global.growthDepth)
    return true;
  if (parent && node._points == parent->_points) return true;
  // For a numeric target, a node whose mean equals that of its parent has gained nothing by the
  // last split.
  if (global.ivClassIsContinuous) return parent && node._sum / node._points == parent->_sum / parent->_points;
  const int32_t ofOwnClass = node._grpCounts[static_cast<int>(node._label)];
  return static_cast<float>(ofOwnClass) / static_cast<float>(node._points) >= global.growthPurity ||
         entropy(node, node._points, node._grpCounts) == 0;
}

}  // namespace

bool isImpure(TreeNode &node, const TreeGlobal &global) {
  // The label is set even when the node stops, because it then serves as a leaf.
  node._label = bestDec(node);
  if (!stops(node, global)) return true;
  node.deleteSolution();
  return false;
}

short sortGroupsAccSize(const TreeNode &node, std::vector<int> &order) {
  if (node.groups() == 0) {
    QRVMsg::exception(QRV_WARNING, QRV_KERNEL, msg::noClassesToSort, {1});
    return QRV_ERROR;
  }
  order.resize(node.groups());
  std::iota(order.begin(), order.end(), 0);
  // Stable, so that equal classes stay in the order of their ids: counts {2, 5, 2} give 1, 0, 2.
  std::ranges::stable_sort(order, std::greater(), [&node](int group) { return node._grpCounts[group]; });
  return 0;
}

// ---- Children ---------------------------------------------------------------------------------------------

short expand(TreeNode &node, TreeGlobal &global) {
  // isImpure() has to run first: it labels the node in either case, and may take away the test
  // that is looked at next.
  if (!isImpure(node, global) || !node._test) return NotSplit;
  node.addChildren();
  node.child(1)._label = 1;  // until a child has its records, its label is its position, 0 or 1
  global.memoryInUse += bookedChildren(node);
  return 0;
}

short expandLevel(TreeNode &top, int level, std::vector<TreeNode *> &children, TreeGlobal &global) {
  bool isTooDeep = false;
  qrvWalkTree(top, [&](TreeNode &node) {
    if (isTooDeep || !node.isLeaf()) return !isTooDeep;
    isTooDeep = node._depth > level;
    if (node._depth == level && expand(node, global) == 0)
      children.insert(children.end(), {&node.child(0), &node.child(1)});
    // A leaf is not entered after its expansion. Otherwise the walk would meet the new children at
    // level + 1 and report them as too deep.
    return false;
  });
  return isTooDeep ? QRVMsg::exception(QRV_ERROR, QRV_KERNEL, msg::treeLevelNotExpanded) : short{0};
}

namespace {

void traceDestruction(const char *step, const TreeNode &node) {
  QRVTRACE(QRV_KERNEL, QRVTRC_ALL, "TreeNode::~TreeNode() " << step << " : " << &node);
}

// What the kernel traces when it gives up the nodes below the top.
void traceEndOfChildren(const TreeNode &top) {
  // Spares the walk when nobody reads the trace. It has to happen before the deletion, since it
  // prints the addresses of living nodes.
  if (!QRVTrace::isEnabled(QRV_KERNEL, QRVTRC_ALL)) return;
  const auto traceSlot = [](const char *step, const TreeNode &node) {
    QRVTRACE(QRV_KERNEL, QRVTRC_ALL,
             "TreeNode::deleteChildrenT() " << step << (node.isFirstChild() ? 0 : 1) << "]: " << &node);
  };
  const auto enter = [&](const TreeNode &node) {
    if (&node != &top) {
      traceSlot("delete _childrenT[", node);
      traceDestruction("begin", node);
    }
    if (!node.isLeaf())
      QRVTRACE(QRV_KERNEL, QRVTRC_ALL, "TreeNode::deleteChildrenT() begin _numChildren: " << node.children());
    return true;
  };
  const auto leave = [&](const TreeNode &node) {
    if (!node.isLeaf()) QRVTRACE(QRV_KERNEL, QRVTRC_ALL, "TreeNode::deleteChildrenT() end");
    if (&node == &top) return;
    traceDestruction("end  ", node);
    traceSlot("null _children[", node);
  };
  qrvWalkTree(top, enter, leave);
}

}  // namespace

void deleteChildrenT(TreeNode &node, TreeGlobal &global) {
  traceEndOfChildren(node);
  // Counted while the subtree still stands; after deleteChildren() its size would be lost.
  global.memoryInUse -= node.countNodes() * bookedChildren(node);
  node.deleteChildren();
}

void deleteRoot(std::unique_ptr<TreeNode> root, TreeGlobal &global) {
  traceDestruction("begin", *root);
  // Gives back what newRoot() booked; the nodes below are settled by deleteChildrenT().
  global.memoryInUse -= bookedNode(root->groups());
  deleteChildrenT(*root, global);
  traceDestruction("end  ", *root);
}

std::vector<TreeNode *> collectLeafNodes(TreeNode &top) {
  std::vector<TreeNode *> leaves;
  qrvForEachNode(top, [&leaves](TreeNode &node) {
    if (node.isLeaf()) leaves.push_back(&node);
  });
  return leaves;
}

void restoreCategVals(TreeNode &top) {
  qrvForEachNode(top, [](TreeNode &node) {
    if (node.isLeaf() || !node._test || node._test->ftrType() != QRV_FTR_CATEGORICAL) return;
    QRVDTreeSet &set = node._test->ivSet;
    const int categories = node._test->ivFeature->size();
    // Exactly half is left alone. Of 5 categories, the set {0, 1, 3} has 3 against 2 and becomes
    // {2, 4}; the swap of the children then keeps these categories on the way to the same subtree.
    if (set.numberOfElements() <= categories - set.numberOfElements()) return;
    QRVDTreeSet others;
    for (int id = 0; id < categories; ++id)
      if (!set.contains(id)) others.addAsLast(id);
    set = std::move(others);
    node.swapChildren();
  });
}

// ---- Distributions ----------------------------------------------------------------------------------------

bool addDistr(TreeNode &top, const QRVDTreeFeatures &features, TreeGlobal &global) {
  bool fits = true;
  qrvWalkTree(top, [&](TreeNode &node) {
    if (!fits) return false;
    // Booked before the check, so the node that breaks the budget stays in the account although it
    // gets no distributions.
    global.memoryInUse += bookedDistributions(node);
    fits = WarnMemoryUsage(global) == 0;
    if (fits) node.addDistr(features, &node == &top);
    // A pruned node gets its own distributions, but no record goes below it.
    return !node._pruned;
  });
  return fits;
}

void addElem(TreeNode &node, const QRVDTreeFeatures &features, std::span<const float> record) {
  if (node._distr.empty()) return;
  const size_t classPosition = node.features();
  const float target = node._global->ivHasClassField ? record[classPosition] : node._label;
  const auto addTo = [&](const std::vector<std::unique_ptr<QRVDTreeDistribution>> &row) {
    for (size_t i = 0; i < row.size(); ++i) {
      const float value = i == classPosition ? target : record[i];
      if (features[i]->hasCategories())
        row[i]->addElem(static_cast<int>(value));
      else
        static_cast<QRVDTreeContDistribution &>(*row[i]).addElem(value);
    }
  };
  addTo(node._distr[0]);
  // Row 0 takes all records, and the row after it belongs to class 0: a record of class 2 goes
  // into rows 0 and 3. Nodes without rows by class fail the size check and count it once.
  const size_t classRow = node._global->ivClassIsCategorical ? 1 + static_cast<size_t>(target) : 1;
  if (classRow < node._distr.size()) addTo(node._distr[classRow]);
}

namespace {

template <class Visit>
void forEachDistribution(const TreeNode &top, Visit visit) {
  qrvForEachNode(top, [&visit](const TreeNode &node) {
    for (const auto &row : node._distr)
      for (const auto &distribution : row) visit(*distribution);
  });
}

}  // namespace

QRVDTreeSavedDistributions saveDistr(const TreeNode &top) {
  QRVDTreeSavedDistributions saved;
  forEachDistribution(top, [&saved](const QRVDTreeDistribution &each) { each.save(saved); });
  return saved;
}

// The list carries no marks of nodes, so the subtree must have the shape and the rows of the one
// that was saved.
void loadDistr(TreeNode &top, QRVDTreeSavedDistributions saved) {
  forEachDistribution(top, [&saved](QRVDTreeDistribution &each) { each.load(saved); });
}

std::vector<int32_t> savePopn(const TreeNode &top) {
  std::vector<int32_t> saved;
  qrvForEachNode(top, [&saved](const TreeNode &node) {
    // Each node takes 2 + groups numbers: 3 nodes with 2 classes make a list of 12. The sums of a
    // numeric target are not among them.
    saved.insert(saved.end(), {node._points, node._pointsClassified});
    saved.insert(saved.end(), node._grpCounts.begin(), node._grpCounts.end());
  });
  return saved;
}

void loadPopn(TreeNode &top, const std::vector<int32_t> &saved) {
  size_t next = 0;
  qrvForEachNode(top, [&](TreeNode &node) {
    // Read in the order in which savePopn() wrote. at() throws when the list is too short for this
    // tree; numbers left over go unnoticed.
    node._points = saved.at(next++);
    node._pointsClassified = saved.at(next++);
    for (int32_t &count : node._grpCounts) count = saved.at(next++);
  });
}
