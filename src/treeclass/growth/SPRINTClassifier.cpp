/*
 * Grows the tree in steps over ranges of the attribute lists. growBreadthFirst hands a whole level
 * to grow, growDepthFirst a single node; grow finds and applies the splits, and updateLabels
 * distributes the entries and returns the nodes to go on with. A step needs at least one node, and
 * no node still waiting may lie behind its range.
 */
#include "SPRINTClassifier.h"

#include "QRVMessages.h"

short SPRINTClassifier::growDecisionTree() {
  short rc = 0;
  ivWorkshop.emplace(Workshop{std::make_unique<AttArray>(rc, treeGlobal, ivRoot->_points, ivNumberOfFeatures),
                              {GSCore(treeGlobal), GSCore(treeGlobal)}});
  if (rc < 0) return rc;
  Cores root;
  if (isImpure(*ivRoot, treeGlobal)) root.push_back({BestSplit(*ivRoot, treeGlobal), 0});
  return treeGlobal.depthFirst ? growDepthFirst(std::move(root)) : growBreadthFirst(std::move(root));
}

void SPRINTClassifier::cleanup() {
  ivWorkshop.reset();
  GlobalSortClassifier::cleanup();
}

// The last level is one of leaves only.
short SPRINTClassifier::growBreadthFirst(Cores level) {
  for (int levels = 1;; ++levels) {
    Cores next;
    // An empty level must skip grow, which reads nodes.front(). If the root splits into two pure
    // children, the second round has no nodes, reports level 2 and ends, since all_of is true for
    // an empty range.
    short rc = level.empty() ? short{0} : grow(level, next);
    if (rc >= 0) rc = endLevel(levels);
    if (rc < 0) return rc;
    if (std::ranges::all_of(level, [](const SPRINTCore &core) { return core.node().isLeaf(); })) return 0;
    level = std::move(next);
  }
}

// A step takes the node at the end of the lists. That is a second child, whose entries lie behind those of
// the first one: so its whole subtree grows before that of the first.
short SPRINTClassifier::growDepthFirst(Cores stack) {
  for (bool isReported = false; !stack.empty();) {
    Cores node = {stack.back()}, children;
    stack.pop_back();
    if (const short rc = grow(node, children); rc < 0) return rc;
    stack.insert(stack.end(), children.begin(), children.end());
    if (!isReported) isReported = CheckMemoryUsage(treeGlobal) < 0;  // once, and not for every node
  }
  return 0;
}

short SPRINTClassifier::grow(Cores &nodes, Cores &children) {
  // The first node answers for all: a step has either just the root or only nodes with a parent.
  const bool isEvaluated = treeGlobal.unified && nodes.front().node()._parent;
  if (!isEvaluated && growLevel(nodes) < 0)
    return failed(msg::tooFewRecordsRead, {"core initialization of SPRINTClassifier"});
  for (const SPRINTCore &core : nodes) {
    expand(core.node(), treeGlobal);
    if (const short rc = treeGlobal.progress.worked(stepsOfDecision(core.node())); rc < 0) return rc;
  }
  return updateLabels(nodes, children) < 0 ? failed(msg::recordsNotDistributed) : short{0};
}

short SPRINTClassifier::growLevel(Cores &nodes) {
  GSCore &evaluation = ivWorkshop->evaluations[0];
  // The lists may be longer than this, as they are not cut when a step leaves no children. With A
  // at 0 to 59 and B at 60 to 99, B may end as a leaf, and the step for A then reads up to 60.
  const long end = nodes.back().listOffset + nodes.back().node()._points;
  for (int att = 0; att < ivNumberOfFeatures; ++att) {
    if (!isCandidate(*ivFeatures[att])) continue;
    AttReader reader(*attLists[att], end);
    // One evaluation serves all nodes, because their ranges are scanned one after the other.
    for (SPRINTCore &core : nodes) {
      if (const short rc = evaluation.initializeEvaluation(core.best, *ivFeatures[att]); rc < 0) return rc;
      short rc = reader.scan(
          core.listOffset, core.node()._points,
          [&evaluation](std::span<const SprintAtt> entries) { return evaluation.evaluate(entries); });
      if (rc >= 0) rc = evaluation.finalizeEvaluation();
      if (rc < 0) return rc;
    }
  }
  return 0;
}
