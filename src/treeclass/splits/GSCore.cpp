/*
 * Walks through a node's entries of one feature while two running sides are kept up to date, and
 * offers candidates to BestSplit. initializeEvaluation() puts all records on the right, evaluate()
 * may then be called for one batch after the other, and finalizeEvaluation() ends the feature.
 * Numeric features are scored during the batches, by a fast loop for class counts or a plain one
 * for numeric targets. Categorical ones are only counted there, and searched at the end.
 */
#include "GSCore.h"

short GSCore::initializeEvaluation(BestSplit &best, const QRVDTreeFeature &feature) {
  const TreeNode &node = best.node();
  ivBest = &best;
  ivFeature = &feature;

  ivLeft.counts.assign(node.groups(), 0);
  ivLeft.points = ivLeft.squaredCounts = 0;
  ivLeft.sum = ivLeft.squares = 0;
  ivRight.counts = node._grpCounts;
  ivRight.points = node._points;
  ivRight.squaredCounts = 0;
  // The count is widened to 64 bits before it is multiplied, since the square of a large 32-bit
  // count would overflow.
  for (const int64_t count : node._grpCounts) ivRight.squaredCounts += count * count;
  ivRight.sum = node._sum;
  ivRight.squares = node._sqSum;
  return feature.ivType == QRV_FTR_CATEGORICAL ? ivSubsets.start(best, feature) : short{0};
}

short GSCore::evaluate(std::span<const SprintAtt> entries) {
  if (ivFeature->ivType == QRV_FTR_CATEGORICAL) ivSubsets.count(entries);
  if (ivFeature->ivType != QRV_FTR_CONTINUOUS || entries.empty()) return 0;
  // The first entry counts as equal to its predecessor, so no candidate is made while the left
  // side is empty.
  if (ivLeft.points == 0) ivLastValue = entries.front().value;
  return ivGlobal.ivClassIsCategorical ? passClasses(entries) : passNumbers(entries);
}

short GSCore::finalizeEvaluation() {
  const short rc = ivGlobal.progress.worked(std::ssize(ivLeft.counts));  // initializeEvaluation copied these
  const bool isNumeric = ivFeature->ivType != QRV_FTR_CATEGORICAL;
  return rc < 0 || isNumeric ? rc : ivSubsets.findSubset(ivLeft, ivRight);
}

// The values 1 and 2 give the threshold 1.5. The sum is formed in double, where two large floats
// cannot overflow.
short GSCore::evaluateThresholdBelow(float value) {
  const auto middle = static_cast<float>((double{value} + ivLastValue) * 0.5);
  // Between two neighbouring floats there is no third: the middle is then rounded to one of them, and must
  // not be the lower one, which belongs to the left side.
  ivBest->evaluateSplit(*ivFeature, middle == ivLastValue ? value : middle, ivLeft, ivRight);
  return ivGlobal.progress.worked(std::ssize(ivLeft.counts));
}

// Most of the time of a build is spent here. What changes with every entry stays in registers, and is stored
// only for the few candidates that have to be scored.
short GSCore::passClasses(std::span<const SprintAtt> entries) {
  int32_t *const leftCounts = ivLeft.counts.data(), *const rightCounts = ivRight.counts.data();
  int64_t leftPoints = ivLeft.points, leftSquared = ivLeft.squaredCounts;
  int64_t rightPoints = ivRight.points, rightSquared = ivRight.squaredCounts;
  float lastValue = ivLastValue;
  const auto store = [&] {
    ivLeft.points = leftPoints;
    ivLeft.squaredCounts = leftSquared;
    ivRight.points = rightPoints;
    ivRight.squaredCounts = rightSquared;
    ivLastValue = lastValue;
  };

  PurityBound bound = ivBest->boundFor(*ivFeature);
  for (const SprintAtt &entry : entries) {
    // The single & evaluates both conditions, which leaves one rarely taken branch for each entry.
    if (bound.isReachedBy(leftPoints, leftSquared, rightPoints, rightSquared) & (entry.value != lastValue))
        [[unlikely]] {
      // Has to come before the call, which reads both sides and ivLastValue. The class counts need
      // no storing, as the loop changes them in place.
      store();
      if (const short rc = evaluateThresholdBelow(entry.value); rc < 0) return rc;
      // The candidate may have become the node's test, which raises what the next ones must reach.
      bound = ivBest->boundFor(*ivFeature);
    }
    const int group = static_cast<int>(entry.classValue);
    // Updates the sums of squares without going through the classes. A left count going from 3 to
    // 4 adds 2 * 3 + 1 = 7, from 9 to 16; a right count going from 3 to 2 takes away 2 * 3 - 1 =
    // 5, from 9 to 4.
    leftSquared += 2 * int64_t{leftCounts[group]++} + 1;
    rightSquared -= 2 * int64_t{rightCounts[group]--} - 1;
    ++leftPoints;
    --rightPoints;
    lastValue = entry.value;
  }
  // The next batch goes on from these values.
  store();
  return 0;
}

short GSCore::passNumbers(std::span<const SprintAtt> entries) {
  for (const SprintAtt &entry : entries) {
    if (entry.value != ivLastValue)
      if (const short rc = evaluateThresholdBelow(entry.value); rc < 0) return rc;
    const double target = entry.classValue;
    // A numeric class has one count, which is the number of records, so points is simply taken
    // from it.
    ivLeft.points = ++ivLeft.counts[0];
    ivRight.points = --ivRight.counts[0];
    ivLeft.sum += target;
    ivRight.sum -= target;
    ivLeft.squares += target * target;
    ivRight.squares -= target * target;
    ivLastValue = entry.value;
  }
  return 0;
}
