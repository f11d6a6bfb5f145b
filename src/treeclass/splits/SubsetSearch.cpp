#include "SubsetSearch.h"

#include <numeric>
#include <tuple>

// ---- Counting ---------------------------------------------------------------------------------------------

short SubsetSearch::start(BestSplit &best, const QRVDTreeFeature &feature) {
  for (const int id : std::span(ivPresent).first(ivNbPresent)) {
    ivPoints[id] = 0;
    ivSums[id] = ivSquares[id] = 0;
    std::fill_n(&ivCounts[id * ivGroups], ivGroups, 0);
  }
  const short rc = ivGlobal.progress.worked(static_cast<long>(ivNbPresent * ivGroups));
  ivNbPresent = 0;
  ivBest = &best;
  ivFeature = &feature;
  ivGroups = best.node().groups();
  const size_t categories = std::max<size_t>(feature.size(), ivPoints.size());
  return rc >= 0 && categories * ivGroups > ivCounts.size() ? makeRoom(categories) : rc;
}

short SubsetSearch::makeRoom(size_t categories) {
  ivBooking.change(bytesFor(categories, ivGroups));
  ivCounts = std::vector<int32_t>();  // all are 0, and may be too many to be there twice
  ivCounts.reserve(categories * ivGroups);
  ivPoints.resize(categories);
  ivSums.resize(categories);
  ivSquares.resize(categories);
  ivPresent.resize(categories + 1);
  for (size_t category = 0; category < categories; ++category) {  // gigabytes take the system seconds
    ivCounts.resize(ivCounts.size() + ivGroups);
    if (const short rc = ivGlobal.progress.worked(static_cast<long>(ivGroups)); rc < 0) return rc;
  }
  return 0;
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

// Rows of many classes take long to compare. So they are sorted by a hash, and only neighbours with the same one
// are compared. Should different rows have one hash, a kind may come twice, which changes no result.
short SubsetSearch::groupAlike(const std::vector<Waiting> &waiting, std::vector<Alike> &kinds) {
  using Key = std::tuple<int32_t, double, double, size_t>;
  std::vector<std::pair<Key, Waiting>> sorted;
  sorted.reserve(waiting.size());
  for (const Waiting &each : waiting) {
    const std::span<const int32_t> row = countsOf(each.id);
    const std::string_view bytes(reinterpret_cast<const char *>(row.data()), row.size_bytes());
    const size_t hash = std::hash<std::string_view>()(bytes);
    sorted.push_back({{ivPoints[each.id], ivSums[each.id], ivSquares[each.id], hash}, each});
    if (const short rc = ivGlobal.progress.worked(std::ssize(row)); rc < 0) return rc;
  }
  std::ranges::sort(sorted, {}, &std::pair<Key, Waiting>::first);

  ivClassCounts.clear();
  const Key *last = nullptr;
  for (const auto &[key, each] : sorted) {
    const std::span<const int32_t> row = countsOf(each.id);
    if (!last || key != *last || !std::ranges::equal(row, countsOf(kinds.back().top().id))) {
      const size_t firstCount = ivClassCounts.size();
      for (size_t group = 0; group < ivGroups; ++group)
        if (row[group] > 0) ivClassCounts.emplace_back(group, row[group]);
      kinds.push_back({{}, firstCount, ivClassCounts.size()});
    }
    kinds.back().waiting.push(each);
    last = &key;
    if (const short rc = ivGlobal.progress.worked(std::ssize(row)); rc < 0) return rc;
  }
  return 0;
}

// Whether a category of this kind reaches the bound when it moves from one side to the other.
bool SubsetSearch::canReach(const PurityBound &bound, const Alike &kind, const SplitSide &to,
                            const SplitSide &from) const {
  int64_t points = 0, toSquared = to.squaredCounts, fromSquared = from.squaredCounts;
  for (size_t i = kind.firstCount; i < kind.endOfCounts; ++i) {
    const auto [group, count] = ivClassCounts[i];
    points += count;
    toSquared += count * (2 * int64_t{to.counts[group]} + count);
    fromSquared -= count * (2 * int64_t{from.counts[group]} - count);
  }
  return bound.isReachedBy(to.points + points, toSquared, from.points - points, fromSquared);
}

// Moves one category after the other, as long as one improves the score. Of equally good ones it takes the
// one at the highest position in the list, and the last category of the list then takes that position.
short SubsetSearch::takeGreedily(const std::vector<Waiting> &waiting, int listSize, SplitSide &to,
                                 SplitSide &from, double &bestScore, std::vector<Waiting> &taken) {
  std::vector<Alike> kinds;
  if (const short rc = groupAlike(waiting, kinds); rc < 0) return rc;
  for (PurityBound bound = ivBest->boundFor(bestScore);;) {
    Alike *best = nullptr;
    for (Alike &kind : kinds) {
      if (const short rc = ivGlobal.progress.worked(std::ssize(to.counts)); rc < 0) return rc;
      if (!canReach(bound, kind, to, from)) continue;
      const Waiting &each = kind.top();
      move(each.id, from, to);
      const double score = ivBest->splitCost(to, from);
      move(each.id, to, from);
      const bool wins = score > bestScore || (best && score == bestScore && best->top() < each);
      if (!wins) continue;
      best = &kind;
      bestScore = score;
      bound = ivBest->boundFor(score);
    }
    if (!best) return 0;

    taken.push_back(best->top());
    best->waiting.pop();
    move(taken.back().id, from, to);
    if (best->waiting.empty()) kinds.erase(kinds.begin() + (best - kinds.data()));
    const auto last =
        std::ranges::find(kinds, --listSize, [](const Alike &kind) { return kind.top().position; });
    if (last != kinds.end()) {  // else the node has no records of that category
      const Waiting moved = {taken.back().position, last->top().id};
      last->waiting.pop();
      last->waiting.push(moved);
    }
  }
}
