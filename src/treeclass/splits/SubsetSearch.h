// Finds the categories that a node had best send to its first child. Of few categories it tries all subsets;
// of many it takes one after the other, each time the one that helps most.
//
// A category without records in the node changes no score, so only those that are present are tried. The
// order of the candidates decides between equal ones, and a set is written in the order in which it was made.
#pragma once

#include <queue>

#include "BestSplit.h"
#include "SprintAtt.h"

class QRV_EXPORT SubsetSearch {
public:
  explicit SubsetSearch(TreeGlobal &global) : ivGlobal(global) {}

  // The memory that a feature takes: for each category a row with a count for each class, and its sums.
  static constexpr long bytesFor(long categories, long groups) {
    constexpr long Sums = 2 * (sizeof(int32_t) + sizeof(double));
    return categories * (groups * long{sizeof(int32_t)} + Sums);
  }
  static constexpr bool canTake(long categories, long groups) {
    constexpr long MostCategories = 1 << 24;  // the lists hold ids as floats, which tell no more apart
    constexpr long MostBytes = 4L << 30;      // whatever needs more for one feature endangers the server
    return categories <= MostCategories && bytesFor(categories, groups) <= MostBytes;
  }

  // For one node and one feature: start, count all its entries, find. Returns -2 when the run is cancelled.
  short start(BestSplit &best, const QRVDTreeFeature &feature);
  void count(std::span<const SprintAtt> entries);
  // All records of the node are on the right side at first.
  short findSubset(SplitSide &left, SplitSide &right);

private:
  // A category that a greedy pass tries, and its place in the list of all that are left, present or not.
  struct Waiting {
    int position, id;

    bool operator<(const Waiting &other) const { return position < other.position; }
  };
  // Categories with the same counts have the same score, so a pass tries only the one that would win. A
  // column of names has as many categories as records, but only one such kind for each class.
  struct Alike {
    std::priority_queue<Waiting> waiting;
    size_t firstCount, endOfCounts;  // in ivClassCounts

    const Waiting &top() const { return waiting.top(); }
  };

  short enumSubset(SplitSide &left, SplitSide &right);
  short greedySubset(SplitSide &left, SplitSide &right);
  short groupAlike(const std::vector<Waiting> &waiting, std::vector<Alike> &kinds);
  short takeGreedily(const std::vector<Waiting> &waiting, int listSize, SplitSide &to, SplitSide &from,
                     double &bestScore, std::vector<Waiting> &taken);
  bool canReach(const PurityBound &bound, const Alike &kind, const SplitSide &to,
                const SplitSide &from) const;
  short makeRoom(size_t categories);
  void move(int id, SplitSide &from, SplitSide &to) const;
  std::span<const int32_t> countsOf(int id) const {
    return std::span(ivCounts).subspan(id * ivGroups, ivGroups);
  }

  TreeGlobal &ivGlobal;
  BestSplit *ivBest = nullptr;
  const QRVDTreeFeature *ivFeature = nullptr;
  size_t ivGroups = 0;

  MemoryBooking ivBooking{ivGlobal, 0};

  // The node's records by category. All is 0 but for the present ones, so that a node pays only for those.
  std::vector<int32_t> ivPoints, ivCounts;  // of the counts, a row of groups for each
  std::vector<double> ivSums, ivSquares;    // of a numeric class
  std::vector<int> ivPresent;               // the first ivNbPresent
  size_t ivNbPresent = 0;

  std::vector<std::pair<size_t, int32_t>> ivClassCounts;  // the classes that each kind has, and how often

  std::vector<int> ivLeftIds;  // the candidate
};
