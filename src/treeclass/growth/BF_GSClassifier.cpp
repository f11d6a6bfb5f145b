/*
 * Grows the tree one level at a time by moving pointers in classList from a node to its child.
 * growLevel scans the lists for the best splits, expand applies them, and updateLabels moves the
 * pointers and sets up the next level. The scans must come first, because they drop the entries of
 * finished nodes, which updateAttLabels cannot handle.
 */
#include "BF_GSClassifier.h"

#include "QRVMessages.h"

short BF_GSClassifier::growDecisionTree() {
  Level nodes;
  nodes.push_back({BestSplit(*ivRoot, treeGlobal)});
  classList.assign(ivRoot->_points, &nodes.front());
  for (int level = 0; !nodes.empty(); ++level) {
    if (const short rc = growLevel(nodes); rc < 0) return rc;
    for (const LevelNode &each : nodes) expand(each.node(), treeGlobal);
    Level next;
    if (updateLabels(level, nodes, next) < 0) return failed(msg::recordsNotDistributed);
    if (const short rc = endLevel(level + 1); rc < 0) return rc;
    // Swapping deques moves no element, so the pointers from classList into next stay valid. The
    // old level is destroyed at the end of this pass, when updateLabels has already cleared the
    // last pointers to it.
    nodes.swap(next);
  }
  return 0;
}

void BF_GSClassifier::cleanup() {
  classList = {};
  GlobalSortClassifier::cleanup();
}

short BF_GSClassifier::growLevel(Level &nodes) {
  for (LevelNode &each : nodes)
    if (isImpure(each.node(), treeGlobal)) each.core.emplace(treeGlobal);
  for (int att = 0; att < ivNumberOfFeatures; ++att) {
    if (!isCandidate(*ivFeatures[att])) continue;
    if (const short rc = processAtt(att, nodes); rc < 0) return rc;
  }
  return 0;
}

// The cores of all nodes are open during the one scan, because entries of different nodes
// alternate in the list.
short BF_GSClassifier::processAtt(int att, Level &nodes) {
  short rc = 0;
  for (LevelNode &each : nodes)
    if (rc >= 0 && each.core) rc = each.core->initializeEvaluation(each.best, *ivFeatures[att]);
  if (rc >= 0) rc = scanList(att);
  for (LevelNode &each : nodes)
    if (rc >= 0 && each.core) rc = each.core->finalizeEvaluation();
  return rc;
}

// Shows each entry of the list to its node, and drops those of finished nodes.
short BF_GSClassifier::scanList(int att) {
  AttArray &list = *attLists[att];
  AttWriter kept;  // writes over the list that is being read, but never beyond what has been read
  kept.start(list, 0);
  short rc = AttReader(list).scan(0, list.size(), [&](std::span<const SprintAtt> entries) {
    long count = 0;
    for (const SprintAtt &entry : entries) {
      LevelNode *node = classList[entry.rid];
      if (!node || !node->core) continue;
      if (const short status = node->core->evaluate({&entry, 1}); status < 0) return status;
      kept.room()[count++] = entry;
    }
    return kept.add(count);
  });
  if (rc >= 0) rc = kept.flush();
  // Writing does not make a list smaller, so its end is cut here: of 10 entries with 3 from
  // finished nodes, 7 remain.
  list.shorten(kept.position());
  return rc;
}

short BF_GSClassifier::updateLabels(int level, Level &nodes, Level &next) {
  std::vector<bool> relabelAtts(ivNumberOfFeatures);
  for (LevelNode &parent : nodes) {
    if (parent.node().isLeaf()) continue;
    relabelAtts[testAtt(parent.node())] = true;
    for (const int side : {0, 1}) {
      next.push_back({BestSplit(parent.node().child(side), treeGlobal)});
      // A deque that grows at its end keeps its elements in place, so this pointer outlasts later
      // push_back calls.
      parent.children[side] = &next.back();
    }
  }
  for (int att = 0; att < ivNumberOfFeatures; ++att) {
    if (!relabelAtts[att]) continue;
    if (const short rc = updateAttLabels(att); rc < 0) return rc;
  }
  // Records of split nodes point one level deeper by now, so those still at this depth are in
  // leaves.
  for (LevelNode *&each : classList)
    if (each && each->node()._depth == level) each = nullptr;
  return 0;
}

// Moves the records of the nodes that are split on this attribute to their children.
short BF_GSClassifier::updateAttLabels(int att) {
  const AttArray &list = *attLists[att];
  return AttReader(list).scan(0, list.size(), [&](std::span<const SprintAtt> entries) {
    for (const SprintAtt &entry : entries) {
      LevelNode *&owner = classList[entry.rid];
      // The owner is not null, since this level's scan has dropped such entries from the list. A
      // record that was moved through another list is skipped too: its new node is not split yet.
      if (owner->node().isLeaf() || testAtt(owner->node()) != att) continue;
      owner = owner->children[owner->node()._test->apply(entry.value) ? 0 : 1];
      addVector(owner->node(), entry.classValue);
    }
  });
}
