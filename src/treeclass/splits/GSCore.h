// Shows a node the candidates for its split on one feature, while the node's entries of that feature pass by.
//
// Numbers come in ascending order, and move from the right side to the left one: wherever the value changes,
// the middle between the two values is a candidate. Categories are counted, and searched for a subset at the
// end.
#pragma once

#include "SubsetSearch.h"

class QRV_EXPORT GSCore {
public:
  explicit GSCore(TreeGlobal &global) : ivGlobal(global), ivSubsets(global) {}

  // One core serves any number of nodes and features, one after the other.
  // All return -2 when the run is cancelled: with many classes each candidate takes its time.
  short initializeEvaluation(BestSplit &best, const QRVDTreeFeature &feature);
  short evaluate(std::span<const SprintAtt> entries);  // the next ones
  short finalizeEvaluation();

private:
  short passClasses(std::span<const SprintAtt> entries);
  short passNumbers(std::span<const SprintAtt> entries);
  short evaluateThresholdBelow(float value);

  TreeGlobal &ivGlobal;
  BestSplit *ivBest = nullptr;
  const QRVDTreeFeature *ivFeature = nullptr;
  SplitSide ivLeft, ivRight;
  float ivLastValue = 0;  // the greatest on the left
  SubsetSearch ivSubsets;
};
