// A node of a tree: the records that reached it, its prediction and, unless it is a leaf, the split that
// sends each record on to one of its two children. Growth, pruning, classification, readers and writers all
// work on this one kind of node.
//
// Pruning deletes nothing. A pruned node decides like a leaf and keeps its subtree, which a model stores too.
//
// A tree can be as deep as it has records, so nothing may recurse over it: use qrvWalkTree.
#pragma once

#include <array>
#include <optional>

#include "QRVDTreeDistribution.h"
#include "QRVDTreePredicate.h"
#include "QRVDTreeTestCondition.h"

class QRVDTreeClassifier;
struct QRVDTreeGlobal;
class QRVUXMLostream;
enum QRV_UseMode : int32_t;

class QRV_EXPORT QRVDTreeNodeCl {
public:
  // A leaf. groups: how many classes it counts, 1 for a numeric class; features: how many input features the
  // model has.
  QRVDTreeNodeCl(int groups, int features, const QRVDTreeGlobal *global)
      : _grpCounts(groups), _modelGrpCounts(groups), _features(features), _global(global) {}
  QRVDTreeNodeCl(const QRVDTreeNodeCl &) = delete;
  QRVDTreeNodeCl &operator=(const QRVDTreeNodeCl &) = delete;
  ~QRVDTreeNodeCl();

  int groups() const { return static_cast<int>(_grpCounts.size()); }
  int features() const { return _features; }
  int points() const { return _points; }
  int pointsClassified() const { return _pointsClassified; }
  bool isPruned() const { return _pruned; }

  // ---- Children: two or none ------------------------------------------------------------------------------
  bool isLeaf() const { return !_children[0]; }
  bool decides() const { return isLeaf() || _pruned; }  // a record ends here
  int children() const { return isLeaf() ? 0 : 2; }
  QRVDTreeNodeCl &child(int slot) { return *_children[slot]; }
  const QRVDTreeNodeCl &child(int slot) const { return *_children[slot]; }
  bool isFirstChild() const { return _parent && _parent->_children[0].get() == this; }
  void addChildren();  // empty leaves
  void swapChildren() { std::swap(_children[0], _children[1]); }
  void deleteChildren();
  void deleteSolution() { _test.reset(); }

  // ---- Measures of the subtree, whatever is pruned --------------------------------------------------------
  int countLeaves() const;
  int countNodes() const;  // the inner ones
  // The error of this node as a leaf: records of other classes, or the sum of the squared deviations.
  float nodeMisses() const;
  float misses() const;  // that of all leaves
  float diff() const;    // the sum of the deviations of a numeric class in all leaves
  float diffSq() const;  // and of their squares, as far as each leaf predicts its mean
  // Sets the marks, by feature number, of the features that a record can be asked for.
  void markActiveField(std::vector<bool> &active) const;

  // ---- Distributions --------------------------------------------------------------------------------------
  // Gives this node empty ones: for all its records and, when wanted, for those of each class.
  void addDistr(const QRVDTreeFeatures &features, bool byClass);
  void deleteDistr() { _distr.clear(); }

  // ---- PMML (QRVDTreeNodeXML.cpp), for a class of categories ----------------------------------------------
  // The Node element with all below it. Returns -2 for a tree that is split by another maker's predicates,
  // and when the run is cancelled.
  short saveNodeXML(QRVUXMLostream &out, const QRVDTreeClassifier &model) const;
  // The ModelStats of a root; nothing when it has no distributions.
  void writeModelStatsXML(QRVUXMLostream &out, const QRVDTreeClassifier &model) const;
  // The parent's set of categories as one SimpleSetPredicate; no reader of the system knows this form.
  void saveNodeCategSetPredicateXML(QRVUXMLostream &out) const;
  // Reading (QRVDTreeReadNodes.cpp): the Node element with all below it, into a leaf of the model.
  short readTreeXML(const DOM_Element &element, QRVDTreeClassifier &model, const QRVDOMDocument &document,
                    int &hasScoreDistributions);
  // Takes the split from the predicate of the first child: in an own tree, and in another maker's.
  short updateTest(const DOM_Element &firstChild, const QRVDTreeFeatures &features,
                   const QRVDOMDocument &document);
  short updateTestNonVYK(const DOM_Element &firstChild, const QRVDTreeClassifier &model,
                         const QRVDOMDocument &document);

  // ---- The subtree as text (QRVDTreeText.cpp, QRVDTreePrintouts.cpp); without a stream, into ivOut --------
  void print(const QRVDTreeFeatures &features, std::ostream &out) const;
  void print(const QRVDTreeFeatures &features) const;
  short readTree(std::istream &in, const QRVDTreeFeatures &features, QRV_UseMode mode, bool resetCounts);
  void printDistr(std::ostream &out) const;
  void readDistr(std::istream &in);  // into the distributions that the nodes have
  void printRules(const QRVDTreeFeatures &features, std::ostream &out) const;
  void printRules(const QRVDTreeFeatures &features) const;
  // The conditions from the root down to here; taken tells whether this node's own one holds.
  void printAncestors(std::ostream &out, bool taken) const;

  QRVDTreeNodeCl *_parent = nullptr;
  int _depth = 0;
  std::optional<QRVDTreeTestCondition> _test;
  std::optional<QRVDTreePredicate> _predicate;  // in another maker's tree, in the place of the test
  float _label = 0;                             // the prediction: the id of a class, or a number

  // The records of this run: those of the training in a build, those of the test in a test.
  int32_t _points = 0;
  std::vector<int32_t> _grpCounts;  // by class
  double _sum = 0, _sqSum = 0;      // of a numeric class
  int32_t _pointsClassified = 0;
  std::vector<int64_t> _modelGrpCounts;  // always those of the training: predictions go by them

  bool _pruned = false;
  bool _deleted = false;  // while the tree is pruned: the parent is to decide for this child
  float _mdlLength = 0;   // while the tree is pruned: the description length of the subtree

  // Row 0 is for all records, row c + 1 for those of class c; a row has a distribution for each feature, the
  // class feature last. No rows: none were collected.
  std::vector<std::vector<std::unique_ptr<QRVDTreeDistribution>>> _distr;

  int _features;  // the number of input features, and so the position of the class feature
  const QRVDTreeGlobal *_global;

private:
  void printPrediction(const QRVDTreeFeatures &features, std::ostream &out) const;
  void deleteLeaves();

  std::array<std::unique_ptr<QRVDTreeNodeCl>, 2> _children;
};

// Visits a subtree depth first, first children first, and needs no memory for it. enter(node) tells whether
// to visit the node's children, and may give or take them; leave(node) follows when they are done.
template <class Node, class Enter, class Leave>
void qrvWalkTree(Node &top, Enter enter, Leave leave) {
  for (Node *node = &top;; node = &node->_parent->child(1)) {
    while (enter(*node) && !node->isLeaf()) node = &node->child(0);
    leave(*node);
    while (node != &top && !node->isFirstChild()) {
      node = node->_parent;
      leave(*node);
    }
    if (node == &top) return;
  }
}

template <class Node, class Enter>
void qrvWalkTree(Node &top, Enter enter) {
  qrvWalkTree(top, enter, [](Node &) {});
}

// Calls visit(node) for every node of a subtree, for a parent before its children.
template <class Node, class Visit>
void qrvForEachNode(Node &top, Visit visit) {
  qrvWalkTree(top, [&visit](Node &node) {
    visit(node);
    return true;
  });
}
