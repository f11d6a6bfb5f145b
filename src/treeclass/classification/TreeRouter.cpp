#include "TreeRouter.h"

#include <numeric>

TreeBranch findGroup(const TreeNode &node, const DataVector &record) {
  if (!record.known[node._test->ftrNum()]) return UNKNOWN_BRANCH;
  return node._test->apply(record.values) ? FIRST_CHILD : SECOND_CHILD;
}

TreeBranch findGroupNonVYK(const TreeNode &node, const DataVector &record) {
  // The record will need the predicate of one of the children next. A large tree does not fit into the cache
  // of the processor, so both are fetched from memory while the predicate of this node is evaluated.
  for (const int slot : {FIRST_CHILD, SECOND_CHILD}) __builtin_prefetch(&node.child(slot)._predicate);
  switch (node._predicate->evaluatePREDICATES(record.values, record.known)) {
    case QRVTruth::YES:
      return FIRST_CHILD;
    case QRVTruth::NO:
      return SECOND_CHILD;
    case QRVTruth::UNKNOWN:
      break;
  }
  return UNKNOWN_BRANCH;
}

TreePrediction TreeRouter::classify(const DataVector &record, bool update) {
  classifyVector(record, update);
  const TreePrediction prediction = predict();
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
  ivEnds.clear();
  // In the distributions a record counts once on each level: on the first of its ways.
  for (bool isFirstWay = true;;) {
    countInto(*node, record, update, isFirstWay);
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
    ivEnds.push_back(node);
    if (ivSecondSides.empty()) return;
    node = ivSecondSides.back();
    ivSecondSides.pop_back();
    isFirstWay = false;
  }
}

void TreeRouter::countInto(TreeNode &node, const DataVector &record, bool update,
                           bool isInDistributions) const {
  ++node._pointsClassified;
  if (update) ++node._points;
  if (update && ivGlobal.ivHasClassField) {
    const int group = ivGlobal.ivClassIsCategorical ? static_cast<int>(record.values[node.features()]) : 0;
    if (group >= 0 && group < node.groups()) ++node._grpCounts[group];
  }
  if (isInDistributions && ivGlobal.ivCollectStatistics) addElem(node, ivModel.ivFeatures, record.values);
}

TreePrediction TreeRouter::predict() {
  constexpr int FewClasses = 8;  // to compute their costs takes less time than to look up the prediction
  if (!ivGlobal.ivClassIsCategorical) return predictNumber();
  const TreeNode *end = ivEnds.front();
  if (ivEnds.size() > 1 || end->groups() <= FewClasses) return predictClass();
  const auto known = ivPredictions.find(end);
  return known != ivPredictions.end() ? known->second
                                      : ivPredictions.emplace(end, predictClass()).first->second;
}

// The later ends weigh more.
TreePrediction TreeRouter::predictNumber() const {
  float value = ivEnds.front()->_label;
  for (const TreeNode *end : std::span(ivEnds).subspan(1)) value = (value + end->_label) * 0.5F;
  return {value, 0};
}

namespace {

// For another maker's tree, which has no costs. Among equal counts the score wins.
int classOfMostRecords(std::span<const int64_t> counts, int score) {
  const auto most = std::ranges::max_element(counts);
  return counts[score] == *most ? score : static_cast<int>(most - counts.begin());
}

}  // namespace

TreePrediction TreeRouter::predictClass() {
  ivCounts = ivEnds.front()->_modelGrpCounts;
  for (const TreeNode *end : std::span(ivEnds).subspan(1))
    for (size_t group = 0; group < ivCounts.size(); ++group) ivCounts[group] += end->_modelGrpCounts[group];

  const float score = ivEnds.front()->_label;
  if (ivModel.ivForeignModel && std::ranges::max(ivCounts) <= 0) return {score, TreePrediction::Uncounted};
  std::optional<int> group;
  if (ivGlobal.confidenceForClassOnly)
    group = ivGlobal.gainsClassId;
  else if (ivModel.ivForeignModel)
    group = classOfMostRecords(ivCounts, static_cast<int>(score));
  else
    group =
        leastCostClass(std::span(ivCounts).first(ivGlobal.ivClassesOfGrowth), ivGlobal.ivCostMatrix, ivCosts);
  if (!group) return {0, 0};
  // Another maker's counts may be so large that a long could not hold their sum.
  const double total = ivGlobal.confidenceWanted ? std::accumulate(ivCounts.begin(), ivCounts.end(), 0.0) : 0;
  const float confidence = total == 0 ? 0 : static_cast<float>(ivCounts[*group]) / static_cast<float>(total);
  // In another maker's tree the counts of a node need not be those of its children together. What is left for
  // the second child can then be negative.
  return {static_cast<float>(*group), confidence > 0 ? std::min(confidence, 1.0F) : 0};
}
