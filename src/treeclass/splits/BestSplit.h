// The best split of one node, among the candidates that it has been shown. That split is the node's test.
//
// A higher score is better. Equal scores are common, so they are always computed by the same formula in the
// same order: of two equal candidates the one on the feature of lower order wins, and else the earlier one.
#pragma once

#include <cfloat>

#include "TreeNode.h"

// The records on one side of a candidate.
struct SplitSide {
  std::vector<int32_t> counts;  // by class; a numeric class has one count
  int64_t points = 0;
  int64_t squaredCounts = 0;    // the sum of the squares of the counts
  double sum = 0, squares = 0;  // of a numeric class
};

// A candidate's Gini score is its purity divided by the node's records, minus 1, where the purity is
//
//   left.squaredCounts / left.points + right.squaredCounts / right.points
//
// Nearly all candidates are clearly worse than the best one. This bound finds them with a few
// multiplications, however many classes there are, and only the others have to be scored.
struct PurityBound {
  double purity = 0;  // which every candidate reaches

  bool isReachedBy(int64_t leftPoints, int64_t leftSquared, int64_t rightPoints, int64_t rightSquared) const {
    const auto left = static_cast<double>(leftPoints), right = static_cast<double>(rightPoints);
    return static_cast<double>(leftSquared) * right + static_cast<double>(rightSquared) * left >=
           purity * left * right;
  }
  bool isReachedBy(const SplitSide &left, const SplitSide &right) const {
    return isReachedBy(left.points, left.squaredCounts, right.points, right.squaredCounts);
  }
};

class QRV_EXPORT BestSplit {
public:
  static constexpr double Unusable = -FLT_MAX;  // the score of a split with an empty side

  BestSplit(TreeNode &node, const TreeGlobal &global) : ivNode(&node), ivGlobal(&global) {}
  TreeNode &node() const { return *ivNode; }
  double score() const { return ivScore; }  // of the node's test, divided by the weight of its feature

  // By the measure of the settings; for a numeric class, minus the mean squared deviation within the sides.
  double splitCost(const SplitSide &left, const SplitSide &right) const;

  // The left side is that of the records for which the test would hold. True when it is the node's test now.
  bool evaluateSplit(const QRVDTreeFeature &feature, float threshold, const SplitSide &left,
                     const SplitSide &right);
  bool evaluateSubset(const QRVDTreeFeature &feature, const std::vector<int> &ids, const SplitSide &left,
                      const SplitSide &right);

  // A candidate that does not reach the first bound has a lower score than the given one. A candidate on this
  // feature that does not reach the second would not become the node's test.
  PurityBound boundFor(double score) const;
  PurityBound boundFor(const QRVDTreeFeature &feature) const;

private:
  bool accepts(const QRVDTreeFeature &feature, double score);

  TreeNode *ivNode;
  const TreeGlobal *ivGlobal;
  double ivScore = Unusable;
};
