#include "SubsetSearch.h"

#include <numeric>

// ---- Counting ---------------------------------------------------------------------------------------------

void SubsetSearch::start(BestSplit &best, const QRVDTreeFeature &feature) {
  for (const int id : std::span(ivPresent).first(ivNbPresent)) {
    ivPoints[id] = 0;
    ivSums[id] = ivSquares[id] = 0;
    std::fill_n(&ivCounts[id * ivGroups], ivGroups, 0);
  }
  ivNbPresent = 0;
  ivBest = &best;
  ivFeature = &feature;
  ivGroups = best.node().groups();
  const size_t categories = std::max<size_t>(feature.size(), ivPoints.size());
  ivPoints.resize(categories);
  ivSums.resize(categories);
  ivSquares.resize(categories);
  ivCounts.resize(categories * ivGroups);
  ivPresent.resize(categories + 1);
}

void SubsetSearch::count(std::span<const SprintAtt> entries) {
  const bool isNumeric = ivGlobal.ivClassIsContinuous;
  size_t nbPresent = ivNbPresent;
  for (const SprintAtt &entry : entries) {
    const int id = static_cast<int>(entry.value);
    ivPresent[nbPresent] = id;  // where it stays if it is new; a branch would often be mispredicted
    nbPresent += ivPoints[id]++ == 0;
    ++ivCounts[id * ivGroups + (isNumeric ? 0 : static_cast<int>(entry.classValue))];
    if (isNumeric) {
      ivSums[id] += entry.classValue;
      ivSquares[id] += double{entry.classValue} * entry.classValue;
    }
  }
  ivNbPresent = nbPresent;
}

void SubsetSearch::move(int id, SplitSide &from, SplitSide &to) const {
  int64_t fromSquared = 0, toSquared = 0;
  for (size_t group = 0; group < ivGroups; ++group) {
    const int32_t count = ivCounts[id * ivGroups + group];
    const int64_t fromCount = from.counts[group] -= count, toCount = to.counts[group] += count;
    fromSquared += fromCount * fromCount;
    toSquared += toCount * toCount;
  }
  from.squaredCounts = fromSquared;
  to.squaredCounts = toSquared;
  from.points -= ivPoints[id];
  to.points += ivPoints[id];
  from.sum -= ivSums[id];
  to.sum += ivSums[id];
  from.squares -= ivSquares[id];
  to.squares += ivSquares[id];
}

short SubsetSearch::findSubset(SplitSide &left, SplitSide &right) {
  if (ivNbPresent < 2) return 0;
  std::ranges::sort(std::span(ivPresent).first(ivNbPresent));
  const bool triesAll = ivFeature->size() < TreeGlobal::exhaustiveSubsetLimit ||
                        ivGlobal.subsetMethod == TreeGlobal::EXHAUSTIVE;
  return triesAll ? enumSubset(left, right) : greedySubset(left, right);
}

// ---- All subsets ------------------------------------------------------------------------------------------

// The feature's last category is always on the left: a set and its complement are the same split. The others
// are the digits of a binary number that counts up from 0, with 1 for the left side.
short SubsetSearch::enumSubset(SplitSide &left, SplitSide &right) {
  const int last = ivFeature->size() - 1;
  std::span<const int> digits = std::span(ivPresent).first(ivNbPresent);
  if (digits.back() == last) digits = digits.first(digits.size() - 1);
  ivLeftIds.assign(1, last);
  move(last, right, left);

  for (PurityBound bound = ivBest->boundFor(*ivFeature);;) {
    if (bound.passes(left, right) && ivBest->evaluateSubset(*ivFeature, ivLeftIds, left, right))
      bound = ivBest->boundFor(*ivFeature);
    if (const short rc = ivGlobal.progress.worked(std::ssize(left.counts)); rc < 0) return rc;

    auto digit = digits.rbegin();
    for (; digit != digits.rend() && ivLeftIds.back() == *digit; ++digit) {
      move(*digit, left, right);
      ivLeftIds.pop_back();
    }
    if (digit == digits.rend()) return 0;
    move(*digit, right, left);
    ivLeftIds.push_back(*digit);
  }
}

// ---- Greedy -----------------------------------------------------------------------------------------------

// Forward: from all categories to the left. Backward, when that took two or more: from those back to the right,
// which is the set then.
short SubsetSearch::greedySubset(SplitSide &left, SplitSide &right) {
  double bestScore = INT32_MIN;
  std::vector<Waiting> waiting, forward, backward;
  for (const int id : std::span(ivPresent).first(ivNbPresent)) waiting.push_back({id, id});
  if (const short rc = takeGreedily(waiting, ivFeature->size(), left, right, bestScore, forward); rc < 0)
    return rc;
  if (forward.empty()) return 0;

  const int nbForward = static_cast<int>(forward.size());
  if (nbForward > 1) {
    waiting.clear();
    for (int i = 0; i < nbForward; ++i) waiting.push_back({i, forward[i].id});
    if (const short rc = takeGreedily(waiting, nbForward, right, left, bestScore, backward); rc < 0)
      return rc;
  }

  ivLeftIds.clear();
  if (backward.empty()) {
    for (const Waiting &taken : forward) ivLeftIds.push_back(taken.id);
    ivBest->evaluateSubset(*ivFeature, ivLeftIds, left, right);
    return 0;
  }
  ivLeftIds.resize(ivFeature->size());
  std::iota(ivLeftIds.begin(), ivLeftIds.end(), 0);
  for (const Waiting &taken : forward) {
    ivLeftIds[taken.position] = ivLeftIds.back();
    ivLeftIds.pop_back();
  }
  for (const Waiting &taken : backward) ivLeftIds.push_back(taken.id);
  ivBest->evaluateSubset(*ivFeature, ivLeftIds, right, left);
  return 0;
}

// Moves one category in each pass, as long as one improves the score. A pass goes through the list from its
// end, and the last category of the list takes the place of the one that leaves it.
short SubsetSearch::takeGreedily(std::vector<Waiting> waiting, int listSize, SplitSide &to, SplitSide &from,
                                 double &bestScore, std::vector<Waiting> &taken) {
  for (PurityBound bound = ivBest->boundFor(bestScore);;) {
    auto best = waiting.rend();
    for (auto each = waiting.rbegin(); each != waiting.rend(); ++each) {
      move(each->id, from, to);
      const double score = bound.passes(to, from) ? ivBest->splitCost(to, from) : BestSplit::Unusable;
      move(each->id, to, from);
      if (!(score > bestScore)) continue;
      best = each;
      bestScore = score;
      bound = ivBest->boundFor(score);
    }
    if (best == waiting.rend()) return 0;

    move(best->id, from, to);
    taken.push_back(*best);
    if (waiting.back().position == --listSize) {
      best->id = waiting.back().id;
      waiting.pop_back();
    } else {
      waiting.erase(std::prev(best.base()));
    }
    if (const short rc = ivGlobal.progress.worked(std::ssize(waiting) * std::ssize(to.counts)); rc < 0)
      return rc;
  }
}
