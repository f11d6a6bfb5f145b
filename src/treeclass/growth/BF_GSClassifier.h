// The other way to grow the same tree, level by level. The attribute lists are never divided: a class list
// tells for each record the node that it is in, and one pass over a list shows each entry to that node. The
// lists are only rewritten to drop the entries of finished nodes, but every entry is looked up in the class
// list, which must fit into memory. No task uses it.
#pragma once

#include <deque>

#include "GSCore.h"
#include "GlobalSortClassifier.h"

class QRV_EXPORT BF_GSClassifier : public GlobalSortClassifier {
public:
  BF_GSClassifier(short &rc, const std::shared_ptr<TreeGlobal> &global) : GlobalSortClassifier(rc, global) {}

protected:
  short growDecisionTree() override;
  void cleanup() override;

private:
  struct LevelNode {
    BestSplit best;
    std::optional<GSCore> core = {};                  // nothing: the node may not be split
    std::array<LevelNode *, 2> children = {nullptr};  // in the next level

    TreeNode &node() const { return best.node(); }
  };
  using Level = std::deque<LevelNode>;

  short growLevel(Level &nodes);
  short processAtt(int att, Level &nodes);
  short scanList(int att);
  short updateLabels(int level, Level &nodes, Level &next);
  short updateAttLabels(int att);

  std::vector<LevelNode *> classList;  // by record id; null: the record has reached its leaf
};
