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

  // For one node and one feature: start, count all its entries, find.
  void start(BestSplit &best, const QRVDTreeFeature &feature);
  void count(std::span<const SprintAtt> entries);
  // All records of the node are on the right side at first. Returns -2 when the run is cancelled.
  short findSubset(SplitSide &left, SplitSide &right);

private:
  // A category that a greedy pass tries, and its place in the list of all that are left, present or not.
  struct Waiting {
    int position, id;

    bool operator<(const Waiting &other) const { return position < other.position; }
  };
  // Categories with the same counts have the same score, so a pass tries only the one that would win. A
  // column of names has as many categories as records, but only one such kind for each class.
  using Alike = std::priority_queue<Waiting>;

  short enumSubset(SplitSide &left, SplitSide &right);
  short greedySubset(SplitSide &left, SplitSide &right);
  std::vector<Alike> groupAlike(std::vector<Waiting> waiting) const;
  short takeGreedily(const std::vector<Waiting> &waiting, int listSize, SplitSide &to, SplitSide &from,
                     double &bestScore, std::vector<Waiting> &taken);
  void move(int id, SplitSide &from, SplitSide &to) const;

  TreeGlobal &ivGlobal;
  BestSplit *ivBest = nullptr;
  const QRVDTreeFeature *ivFeature = nullptr;
  size_t ivGroups = 0;

  // The node's records by category. All is 0 but for the present ones, so that a node pays only for those.
  std::vector<int32_t> ivPoints, ivCounts;  // of the counts, a row of groups for each
  std::vector<double> ivSums, ivSquares;    // of a numeric class
  std::vector<int> ivPresent;               // the first ivNbPresent
  size_t ivNbPresent = 0;

  std::vector<int> ivLeftIds;  // the candidate
};
