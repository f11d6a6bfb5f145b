#include "TreeRouter.h"

#include <numeric>

TreeBranch findGroup(const TreeNode &node, const DataVector &record) {
  if (!record.known[node._test->ftrNum()]) return UNKNOWN_BRANCH;
  return node._test->apply(record.values) ? FIRST_CHILD : SECOND_CHILD;
}

TreeBranch findGroupNonVYK(const TreeNode &node, const DataVector &record) {
  // In a large tree the wait for the next node so passes with that for the terms of the predicate.
  for (const int slot : {FIRST_CHILD, SECOND_CHILD}) __builtin_prefetch(&node.child(slot)._predicate);
  const QRVTruth truth = node._predicate->evaluatePREDICATES(record.values, record.known);
  return truth == QRVTruth::YES ? FIRST_CHILD : truth == QRVTruth::NO ? SECOND_CHILD : UNKNOWN_BRANCH;
}

TreePrediction TreeRouter::classify(const DataVector &record, bool update) {
  classifyVector(record, update);
  const TreePrediction prediction =
      ivGlobal.ivClassIsCategorical ? predictClass() : TreePrediction{*ivValue, 0};
  if (!ivGlobal.ivHasClassField) return prediction;

  const float actual = record.values[ivModel.ivNumberOfFeatures];
  if (ivGlobal.ivClassIsContinuous) {
    const double error = double{actual} - prediction.value;
    ivGlobal.ivErrorSum += error;
    ivGlobal.ivSquaredErrorSum += error * error;
  } else if (ivGlobal.ivTestResult) {
    ivGlobal.ivTestResult->updatePrediction(static_cast<long>(actual), static_cast<long>(prediction.value));
  }
  return prediction;
}

void TreeRouter::classifyVector(const DataVector &record, bool update) {
  TreeNode *node = ivModel.ivRoot.get();
  ivSecondSides.clear();
  ivCounts.assign(node->groups(), 0);
  ivValue.reset();
  // In the distributions a record counts once on each level: on the first of its ways.
  for (bool isFirstWay = true;;) {
    pass(*node, record, update, isFirstWay);
    if (!node->decides() && node->_test) {
      const TreeBranch branch = findGroup(*node, record);
      if (branch == UNKNOWN_BRANCH) ivSecondSides.push_back(&node->child(SECOND_CHILD));
      node = &node->child(branch == UNKNOWN_BRANCH ? FIRST_CHILD : branch);
      continue;
    }
    if (const TreeBranch branch = node->_predicate ? findGroupNonVYK(*node, record) : UNKNOWN_BRANCH;
        branch != UNKNOWN_BRANCH) {
      node = &node->child(branch);
      continue;
    }
    endAt(*node);
    if (ivSecondSides.empty()) return;
    node = ivSecondSides.back();
    ivSecondSides.pop_back();
    isFirstWay = false;
  }
}

void TreeRouter::pass(TreeNode &node, const DataVector &record, bool update, bool isInDistributions) const {
  ++node._pointsClassified;
  if (update) ++node._points;
  if (update && ivGlobal.ivHasClassField) {
    const int group = ivGlobal.ivClassIsCategorical ? static_cast<int>(record.values[node.features()]) : 0;
    if (group >= 0 && group < node.groups()) ++node._grpCounts[group];
  }
  if (isInDistributions && ivGlobal.ivCollectStatistics) addElem(node, ivModel.ivFeatures, record.values);
}

void TreeRouter::endAt(const TreeNode &node) {
  // The counts of a stored model may be anything: their sums stop at the limits.
  for (size_t group = 0; group < ivCounts.size(); ++group)
    ivCounts[group] = static_cast<int32_t>(
        std::clamp<long>(long{ivCounts[group]} + node._modelGrpCounts[group], INT32_MIN, INT32_MAX));
  ivValue = ivValue ? (*ivValue + node._label) * 0.5F : node._label;
}

TreePrediction TreeRouter::predictClass() {
  const std::optional<int> group = ivGlobal.confidenceForClassOnly
                                       ? ivGlobal.gainsClassId
                                       : leastCostClass(ivCounts, ivGlobal.ivCostMatrix, ivCosts);
  if (!group) return {0, 0};
  const long total = ivGlobal.confidenceWanted ? std::accumulate(ivCounts.begin(), ivCounts.end(), 0L) : 0;
  const float confidence = total == 0 ? 0 : static_cast<float>(ivCounts[*group]) / static_cast<float>(total);
  // The counts of another maker's tree need not add up: those of a dummy node can be negative.
  return {static_cast<float>(*group), confidence > 0 ? std::min(confidence, 1.0F) : 0};
}
