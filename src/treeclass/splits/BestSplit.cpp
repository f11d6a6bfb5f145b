/*
 * Scores the two sides of a candidate and lets the best one become the test of its node.
 * evaluateSplit() and evaluateSubset() take the same path: splitCost() gives the raw score,
 * accepts() weighs it and compares it with ivScore, and a winner replaces the node's test.
 * boundFor() goes the other way, from a score back to the purity that a candidate needs to match
 * it.
 */
#include "BestSplit.h"

#include <cmath>

namespace {

double pointsOf(const SplitSide &side) {
  return static_cast<double>(side.points);
}

// Divides by the side's points, so the side must not be empty; splitCost() returns before it gets
// here with one that is.
double gini(const SplitSide &side) {
  double sum = 0;
  for (const int32_t count : side.counts) {
    const double share = count / pointsOf(side);
    sum += share * (1 - share);
  }
  return sum;
}

// How much the shares of the classes differ between the sides.
double distance(const SplitSide &left, const SplitSide &right) {
  double sum = 0;
  for (size_t group = 0; group < left.counts.size(); ++group)
    sum += std::abs(left.counts[group] / pointsOf(left) - right.counts[group] / pointsOf(right));
  return sum;
}

// Expands the sum of the squared distances from the mean, so that no second pass over the records
// is needed. The values 1 and 3 have sum 4, squares 10 and mean 2, which gives 2 * 4 + 10 - 2 * 2
// * 4 = 2.
double squaredDeviations(const SplitSide &side) {
  const double mean = side.sum / pointsOf(side);
  return pointsOf(side) * mean * mean + side.squares - 2 * mean * side.sum;
}

double gainRatio(const TreeNode &node, const SplitSide &left, const SplitSide &right) {
  const double nL = pointsOf(left), nR = pointsOf(right), n = nL + nR, qL = nL / n, qR = nR / n;
  const double before = entropy(node, node._points, node._grpCounts);
  const double after =
      (nR * entropy(node, right.points, right.counts) + nL * entropy(node, left.points, left.counts)) / n;
  // With records on both sides, qL and qR lie between 0 and 1, so the logarithms are finite and
  // the divisor is above 0.
  return (before - after) / -(qL * std::log(qL) + qR * std::log(qR));
}

}  // namespace

double BestSplit::splitCost(const SplitSide &left, const SplitSide &right) const {
  if (left.points == 0 || right.points == 0) return Unusable;
  const double nL = pointsOf(left), nR = pointsOf(right), n = nL + nR;
  if (ivGlobal->ivClassIsContinuous) return -(squaredDeviations(left) + squaredDeviations(right)) / n;
  switch (ivGlobal->impurityMeasure) {
    case TreeGlobal::GINI:
      return -(nL * gini(left) + nR * gini(right)) / n;
    case TreeGlobal::TWOING: {
      const double d = distance(left, right);
      return 0.25 * (d * d) * nL * nR / (n * n);
    }
    case TreeGlobal::DISTANCE:
      return 2 * distance(left, right) * nL * nR / (n * n);
    case TreeGlobal::GAIN_RATIO:
      return gainRatio(*ivNode, left, right);
    case TreeGlobal::NO_MEASURE:
      break;
  }
  return 0;
}

// A winner changes ivScore here, so the caller has to set the test right after, or the two no
// longer belong together. Gini scores are not positive, and a higher weight lifts them towards 0:
// -0.4 with weight 2 counts as -0.2. A weight of 0 or less gives Unusable, which still wins while
// the node has no test.
bool BestSplit::accepts(const QRVDTreeFeature &feature, double score) {
  if (score == Unusable) return false;
  score = feature.ivWeight > 0 ? score / feature.ivWeight : Unusable;
  const std::optional<QRVDTreeTestCondition> &test = ivNode->_test;
  const bool wins =
      !test || score > ivScore || (score == ivScore && feature.ivOrder < test->ivFeature->ivOrder);
  if (wins) ivScore = score;
  return wins;
}

bool BestSplit::evaluateSplit(const QRVDTreeFeature &feature, float threshold, const SplitSide &left,
                              const SplitSide &right) {
  if (!accepts(feature, splitCost(left, right))) return false;
  ivNode->_test.emplace(feature, threshold);
  return true;
}

bool BestSplit::evaluateSubset(const QRVDTreeFeature &feature, const std::vector<int> &ids,
                               const SplitSide &left, const SplitSide &right) {
  if (!accepts(feature, splitCost(left, right))) return false;
  ivNode->_test.emplace(feature, QRVDTreeSet(ids));
  return true;
}

PurityBound BestSplit::boundFor(double score) const {
  // Rounding changes a score by much less than this, so a candidate as good as the best one reaches the bound.
  constexpr double Rounding = 1e-9;
  if (ivGlobal->ivClassIsContinuous || ivGlobal->impurityMeasure != TreeGlobal::GINI) return {};
  // For 10 records and a score of -0.4 the bound is just under 6. A score below -1, such as
  // Unusable, gives 0, which lets every candidate through.
  return {std::max(0.0, ivNode->_points * (1 + score - Rounding))};
}

PurityBound BestSplit::boundFor(const QRVDTreeFeature &feature) const {
  // ivScore is already divided by a weight, so multiplying by this feature's weight gives the raw
  // score that its candidates have to match.
  return ivNode->_test && feature.ivWeight > 0 ? boundFor(ivScore * feature.ivWeight) : PurityBound();
}
