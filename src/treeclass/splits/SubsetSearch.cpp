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
    if (bound.isReachedBy(left, right) && ivBest->evaluateSubset(*ivFeature, ivLeftIds, left, right))
      bound = ivBest->boundFor(*ivFeature);
    if (const short rc = ivGlobal.progress.worked(std::ssize(left.counts)); rc < 0) return rc;

    // Adds 1: the digits 1 at the end become 0, and the 0 before them becomes 1.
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

// The forward pass moves categories from the right to the left. When it has moved two or more, a backward
// pass moves some of these back. If that has improved the score, the categories on the right become the set.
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
  // The set is written in this order: the categories that the forward pass has left, with the last one in each
  // gap, and then those that came back.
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

std::vector<SubsetSearch::Alike> SubsetSearch::groupAlike(std::vector<Waiting> waiting) const {
  const auto comesBefore = [this](const Waiting &a, const Waiting &b) {
    const int32_t *ofA = &ivCounts[a.id * ivGroups], *ofB = &ivCounts[b.id * ivGroups];
    const auto order = std::lexicographical_compare_three_way(ofA, ofA + ivGroups, ofB, ofB + ivGroups);
    if (order != 0) return order < 0;
    return std::pair(ivSums[a.id], ivSquares[a.id]) < std::pair(ivSums[b.id], ivSquares[b.id]);
  };
  std::ranges::sort(waiting, comesBefore);
  std::vector<Alike> kinds;
  for (const Waiting &each : waiting) {
    if (kinds.empty() || comesBefore(kinds.back().top(), each)) kinds.emplace_back();
    kinds.back().push(each);
  }
  return kinds;
}

// Moves one category after the other, as long as one improves the score. Of equally good ones it takes the
// one at the highest position in the list, and the last category of the list then takes that position.
short SubsetSearch::takeGreedily(const std::vector<Waiting> &waiting, int listSize, SplitSide &to,
                                 SplitSide &from, double &bestScore, std::vector<Waiting> &taken) {
  std::vector<Alike> kinds = groupAlike(waiting);
  for (PurityBound bound = ivBest->boundFor(bestScore);;) {
    Alike *best = nullptr;
    for (Alike &kind : kinds) {
      if (const short rc = ivGlobal.progress.worked(std::ssize(to.counts)); rc < 0) return rc;
      const Waiting &each = kind.top();
      move(each.id, from, to);
      const double score = bound.isReachedBy(to, from) ? ivBest->splitCost(to, from) : BestSplit::Unusable;
      move(each.id, to, from);
      const bool wins = score > bestScore || (best && score == bestScore && best->top() < each);
      if (!wins) continue;
      best = &kind;
      bestScore = score;
      bound = ivBest->boundFor(score);
    }
    if (!best) return 0;

    taken.push_back(best->top());
    best->pop();
    move(taken.back().id, from, to);
    if (best->empty()) kinds.erase(kinds.begin() + (best - kinds.data()));
    const auto last =
        std::ranges::find(kinds, --listSize, [](const Alike &kind) { return kind.top().position; });
    if (last != kinds.end()) {  // else the node has no records of that category
      const Waiting moved = {taken.back().position, last->top().id};
      last->pop();
      last->push(moved);
    }
  }
}
