/*
 * Creates and deletes the children of a node, measures the error of its subtree and sets up its
 * distributions. Work on a whole subtree goes through qrvWalkTree, so a deep tree does not use up
 * the call stack. The measures only read the counts, sums and labels that the nodes already hold,
 * and they go down to the real leaves even below a pruned node. Nodes own their children but not
 * _global, which has to outlive them.
 */
#include "QRVDTreeNodeCl.h"

#include "QRVDTreeGlobal.h"
#include "QRVTrace.h"

// ---- Children ---------------------------------------------------------------------------------------------

QRVDTreeNodeCl::~QRVDTreeNodeCl() {
  QRVTRACE(QRV_KERNEL, QRVTRC_ALL, "QRVDTreeNodeCl::~QRVDTreeNodeCl() begin : " << this);
  // Left to the unique_ptrs, the subtree would be destroyed recursively, one level of calls for
  // each level of the tree. After this the node is a leaf.
  deleteChildren();
  QRVTRACE(QRV_KERNEL, QRVTRC_ALL, "QRVDTreeNodeCl::~QRVDTreeNodeCl() end   : " << this);
}

void QRVDTreeNodeCl::addChildren() {
  // Children that the node already has are lost with all below them.
  deleteChildren();
  const auto newChild = [this] {
    auto node = std::make_unique<QRVDTreeNodeCl>(groups(), _features, _global);
    node->_parent = this;
    node->_depth = _depth + 1;
    return node;
  };
  _children = {newChild(), newChild()};
}

// From the bottom up, so that every node is a leaf when it ends.
void QRVDTreeNodeCl::deleteChildren() {
  qrvWalkTree(
      *this, [](QRVDTreeNodeCl &) { return true; }, [](QRVDTreeNodeCl &node) { node.deleteLeaves(); });
}

void QRVDTreeNodeCl::deleteLeaves() {
  if (isLeaf()) return;
  QRVTRACE(QRV_KERNEL, QRVTRC_ALL, "QRVDTreeNodeCl::deleteChildren() begin _numChildren: " << children());
  for (size_t slot = 0; slot < _children.size(); ++slot) {
    QRVTRACE(QRV_KERNEL, QRVTRC_ALL,
             "QRVDTreeNodeCl::deleteChildren() delete _children[" << slot << "]: " << _children[slot].get());
    // The walk has already made this child a leaf, so its destructor finds nothing further to
    // delete.
    _children[slot].reset();
  }
  QRVTRACE(QRV_KERNEL, QRVTRC_ALL, "QRVDTreeNodeCl::deleteChildren() end   _numChildren: " << children());
}

// ---- Measures ---------------------------------------------------------------------------------------------

namespace {

// Adds up what measure(leaf) gives for all leaves. It adds subtree by subtree: in another order the sum would
// be rounded differently.
template <class Measure>
float sumOfLeaves(const QRVDTreeNodeCl &top, Measure measure) {
  std::vector<float> sums;  // of the subtrees that wait for their sibling
  const auto leave = [&](const QRVDTreeNodeCl &node) {
    if (node.isLeaf()) return sums.push_back(static_cast<float>(measure(node)));
    const float second = sums.back();
    sums.pop_back();
    // For a leaf a beside an inner node with leaves b and c, the stack grows to a, b, c, then
    // shrinks to a, b+c and at last to a+(b+c).
    sums.back() += second;
  };
  qrvWalkTree(
      top, [](const QRVDTreeNodeCl &) { return true; }, leave);
  return sums.back();
}

}  // namespace

int QRVDTreeNodeCl::countNodes() const {
  int count = 0;
  qrvForEachNode(*this, [&count](const QRVDTreeNodeCl &node) { count += !node.isLeaf(); });
  return count;
}

int QRVDTreeNodeCl::countLeaves() const {
  // Each inner node has exactly two children, so there is one leaf more than inner nodes: 3 inner
  // nodes have 4 leaves, a lone leaf gives 0 + 1.
  return countNodes() + 1;
}

float QRVDTreeNodeCl::nodeMisses() const {
  const double label = _label;
  // The sum of (value - label)² multiplied out, so no record is needed again. Values 1 and 3 with
  // label 2 give 2·4 + 10 - 2·2·4 = 2.
  if (!_global->ivClassIsCategorical)
    return static_cast<float>(_points * label * label + _sqSum - 2 * label * _sum);
  // A label that is no class of this node predicts nothing right, so all of its records count as
  // misses.
  const bool isCounted = label >= 0 && label < groups();
  return static_cast<float>(_points - (isCounted ? _grpCounts[static_cast<int>(label)] : 0));
}

float QRVDTreeNodeCl::misses() const {
  return sumOfLeaves(*this, [](const QRVDTreeNodeCl &leaf) { return leaf.nodeMisses(); });
}

float QRVDTreeNodeCl::diff() const {
  return sumOfLeaves(
      *this, [](const QRVDTreeNodeCl &leaf) { return leaf._sum - leaf._points * double{leaf._label}; });
}

// The short form holds because a mean makes _sum equal to _points times the label. Values 1 and 3
// with label 2 give 10 - 2·4 = 2.
float QRVDTreeNodeCl::diffSq() const {
  return sumOfLeaves(*this, [](const QRVDTreeNodeCl &leaf) {
    const double label = leaf._label;
    return std::max(0.0, leaf._sqSum - leaf._points * label * label);  // rounding may leave less
  });
}

void QRVDTreeNodeCl::markActiveField(std::vector<bool> &active) const {
  qrvWalkTree(*this, [&active](const QRVDTreeNodeCl &node) {
    // Records stop at a pruned node, so the tests below it ask for nothing.
    if (node.decides()) return false;
    if (node._test && node._test->ftrNum() >= 0) active[node._test->ftrNum()] = true;
    return true;
  });
}

// ---- Distributions ----------------------------------------------------------------------------------------

namespace {

std::unique_ptr<QRVDTreeDistribution> newDistribution(const QRVDTreeFeature &feature) {
  if (feature.hasCategories()) return std::make_unique<QRVDTreeDistribution>(feature.size());
  constexpr int Buckets = 10;
  // Before the first value the maximum is the lowest double and the minimum the largest. inRecord
  // brings both into the range of floats, where the conversion is defined.
  return std::make_unique<QRVDTreeContDistribution>(QRVDTreeFeature::inRecord(feature.mmax()),
                                                    QRVDTreeFeature::inRecord(feature.mmin()), Buckets);
}

}  // namespace

void QRVDTreeNodeCl::addDistr(const QRVDTreeFeatures &features, bool byClass) {
  // With 3 classes and byClass there are 4 rows. The table sizes are taken now, so the categories
  // have to be entered before.
  decltype(_distr) rows(byClass ? groups() + 1 : 1);
  for (auto &row : rows)
    for (const auto &feature : features) row.push_back(newDistribution(*feature));
  _distr = std::move(rows);
}
