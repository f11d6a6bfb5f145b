// Carries records down a tree and predicts their class.
//
// A record goes to the child that each test tells, as far as the first leaf or pruned node. Where its value
// is not known, it goes down both sides. The class is the one that costs least for the training records of
// all the nodes where it ends.
//
// In another maker's tree predicates tell the child, and a record ends where one of them is unknown. The class is the
// one with most records there. Among equal ones, and in a node that has counted none, it is the score.
#pragma once

#include <unordered_map>

#include "DataVector.h"
#include "QRVDTreeClassifier.h"
#include "TreeNode.h"

struct TreePrediction {
  float value;  // the id of a class, or a number
  // The share of that class where the record ended; 0 unless the settings want it, and Uncounted for a mere score.
  float confidence;

  static constexpr float Uncounted = -1;
};

// Where a record goes on from an inner node. The first two are the slots of the children.
enum TreeBranch : int { FIRST_CHILD = 0, SECOND_CHILD = 1, UNKNOWN_BRANCH = 2 };
QRV_EXPORT TreeBranch findGroup(const TreeNode &node, const DataVector &record);
QRV_EXPORT TreeBranch findGroupNonVYK(const TreeNode &node, const DataVector &record);  // by its predicate

class QRV_EXPORT TreeRouter {
public:
  // From the first record on, the tree and the settings stay as they are.
  TreeRouter(QRVDTreeClassifier &model, TreeGlobal &global) : ivModel(model), ivGlobal(global) {}

  // The record is counted in the distributions of the nodes that it passes and, when it has its class, in the
  // confusion counts or the error sums. With update it also becomes one of the nodes' own records.
  TreePrediction classify(const DataVector &record, bool update);
  // What the last record has cost at most: with a missing value it ends in many leaves, whose classes add up,
  // and then each class is weighed against all others.
  long steps() const { return (std::ssize(ivEnds) + std::ssize(ivCounts)) * std::ssize(ivCounts); }

private:
  void classifyVector(const DataVector &record, bool update);
  void countInto(TreeNode &node, const DataVector &record, bool update, bool isInDistributions) const;
  TreePrediction predict();
  TreePrediction predictNumber() const;
  TreePrediction predictClass();

  QRVDTreeClassifier &ivModel;
  TreeGlobal &ivGlobal;

  std::unordered_map<const TreeNode *, TreePrediction> ivPredictions;  // for records that end only there

  // About the record that is being classified.
  std::vector<TreeNode *> ivSecondSides;  // that it has still to go down
  std::vector<const TreeNode *> ivEnds;   // where it has ended
  std::vector<int64_t> ivCounts;          // of those nodes, by class
  std::vector<double> ivCosts;            // of predicting each class
};
