// The classifier that tasks use. The nodes that may still be split lie side by side in the attribute lists,
// each in the same range of every list; the entries of finished nodes are gone.
//
// One step of the growth takes the nodes at the end of the lists: a whole level, or depth first one node.
//   1. It scans their ranges for the best split of each.
//   2. The list of each node's test tells which records go to the first child. They are counted into the
//      children, and a probe remembers them.
//   3. By the probe each list is distributed into a spare one, where the entries keep their order, and which
//      takes its place:
//
//        | A          | B      | C   |    ->    | A1    | C1 | A2  | B2   |       B1 and C2 are finished
//
// With -unified the children are shown their entries during 3, so that the next step can leave out 1.
#pragma once

#include "GSCore.h"
#include "GlobalSortClassifier.h"
#include "Probe.h"

class QRV_EXPORT SPRINTClassifier : public GlobalSortClassifier {
public:
  SPRINTClassifier(short &rc, const std::shared_ptr<TreeGlobal> &global) : GlobalSortClassifier(rc, global) {}

protected:
  short growDecisionTree() override;
  void cleanup() override;

private:
  // A node that may be split.
  struct SPRINTCore {
    BestSplit best;
    long listOffset;                                   // where its entries begin
    std::array<SPRINTCore *, 2> children = {nullptr};  // while they are distributed; null: finished

    TreeNode &node() const { return best.node(); }
  };
  using Cores = std::vector<SPRINTCore>;  // in the order of their entries

  short growBreadthFirst(Cores level);
  short growDepthFirst(Cores stack);
  short grow(Cores &nodes, Cores &children);
  short growLevel(Cores &nodes);

  // ---- Distribution (SPRINTDistribution.cpp) --------------------------------------------------------------
  short updateLabels(Cores &nodes, Cores &children);
  template <class RidProbe>
  short splitTestAttrib(const SPRINTCore &core, RidProbe &probe);
  long initializeChildren(Cores &nodes, Cores &children);
  template <class RidProbe>
  short splitAttrib(int att, const Cores &nodes, const RidProbe &probe, long nbFirstEntries);
  template <class RidProbe>
  short splitNode(AttReader &reader, const SPRINTCore &core, const QRVDTreeFeature &feature,
                  const RidProbe &probe);
  short replaceEntries(int att, long first);

  // What only the growth needs.
  struct Workshop {
    std::unique_ptr<AttArray> spare;
    std::array<GSCore, 2> evaluations;      // two for the children of a node
    std::array<AttWriter, 2> writers = {};  // for all first children, and for all second ones
  };
  std::optional<Workshop> ivWorkshop;
};
