// How the entries of the nodes that were split go over to their children.
#include "QRVMessages.h"
#include "SPRINTClassifier.h"

template <class RidProbe>
short SPRINTClassifier::splitTestAttrib(const SPRINTCore &core, RidProbe &probe) {
  TreeNode &node = core.node();
  AttReader reader(*attLists[testAtt(node)], core.listOffset + node._points);
  return reader.scan(core.listOffset, node._points, [&](std::span<const SprintAtt> entries) {
    for (const SprintAtt &entry : entries) {
      const bool goesFirst = node._test->apply(entry.value);
      probe.consider(entry.rid, goesFirst);
      addVector(node.child(goesFirst ? 0 : 1), entry.classValue);
    }
  });
}

// The children that may be split get cores and ranges: all first ones, then all second ones. Returns the
// number of entries of the first ones, or -2 when the run is cancelled.
long SPRINTClassifier::initializeChildren(Cores &nodes, Cores &children) {
  children.reserve(2 * nodes.size());  // the parents point to them
  std::array<long, 2> nbEntries = {0, 0};
  long offset = nodes.front().listOffset;
  for (const int side : {0, 1})
    for (SPRINTCore &parent : nodes) {
      if (parent.node().isLeaf()) continue;
      TreeNode &child = parent.node().child(side);
      if (treeGlobal.progress.worked(stepsOfDecision(child)) < 0) return QRV_ERROR;
      if (!isImpure(child, treeGlobal)) continue;
      children.push_back({BestSplit(child, treeGlobal), offset});
      parent.children[side] = &children.back();
      offset += child._points;
      nbEntries[side] += child._points;
    }
  return nbEntries[0];
}

template <class RidProbe>
short SPRINTClassifier::splitAttrib(int att, const Cores &nodes, const RidProbe &probe, long nbFirstEntries) {
  auto &[spare, evaluations, writers] = *ivWorkshop;
  spare->shorten(0);
  writers[0].start(*spare, 0);
  writers[1].start(*spare, nbFirstEntries);
  AttReader reader(*attLists[att], nodes.back().listOffset + nodes.back().node()._points);
  for (const SPRINTCore &core : nodes) {
    if (!core.children[0] && !core.children[1]) continue;
    if (const short rc = splitNode(reader, core, *ivFeatures[att], probe); rc < 0) return rc;
  }
  for (AttWriter &writer : writers)
    if (const short rc = writer.flush(); rc < 0) return rc;
  return replaceEntries(att, nodes.front().listOffset);
}

template <class RidProbe>
short SPRINTClassifier::splitNode(AttReader &reader, const SPRINTCore &core, const QRVDTreeFeature &feature,
                                  const RidProbe &probe) {
  std::array<GSCore, 2> &evaluations = ivWorkshop->evaluations;
  std::array<AttWriter, 2> &writers = ivWorkshop->writers;
  const auto isEvaluated = [&](int side) { return treeGlobal.unified && core.children[side]; };
  for (const int side : {0, 1}) {
    if (!isEvaluated(side)) continue;
    const short rc = evaluations[side].initializeEvaluation(core.children[side]->best, feature);
    if (rc < 0) return rc;
  }

  short rc =
      reader.scan(core.listOffset, core.node()._points, [&](std::span<const SprintAtt> entries) -> short {
        // Each entry is put on both sides and kept on one: a branch would be mispredicted half the time.
        SprintAtt *first = writers[0].room(), *second = writers[1].room();
        for (const SprintAtt entry : entries) {
          const bool goesFirst = probe.probe(entry.rid) == 1;
          *first = *second = entry;
          first += goesFirst;
          second += !goesFirst;
        }
        for (const int side : {0, 1}) {
          if (!core.children[side]) continue;
          const std::span<const SprintAtt> kept(writers[side].room(), side == 0 ? first : second);
          short status = isEvaluated(side) ? evaluations[side].evaluate(kept) : short{0};
          if (status >= 0) status = writers[side].add(std::ssize(kept));
          if (status < 0) return status;
        }
        return 0;
      });

  for (const int side : {0, 1})
    if (rc >= 0 && isEvaluated(side)) rc = evaluations[side].finalizeEvaluation();
  return rc;
}

// What is in the spare list becomes the end of the attribute's list, from a position on.
short SPRINTClassifier::replaceEntries(int att, long first) {
  std::unique_ptr<AttArray> &list = attLists[att], &spare = ivWorkshop->spare;
  if (first == 0) {
    list.swap(spare);
    return 0;
  }
  list->shorten(first);
  return AttReader(*spare).scan(
      0, spare->size(), [&list](std::span<const SprintAtt> entries) { return list->insert(entries); });
}

// Stands behind the templates that it uses: clang 16 leaves out what it meets later.
short SPRINTClassifier::updateLabels(Cores &nodes, Cores &children) {
  const auto distributeBy = [&](auto &probe) -> short {
    for (const SPRINTCore &core : nodes)
      if (!core.node().isLeaf() && splitTestAttrib(core, probe) < 0)
        return failed(msg::tooFewRecordsRead, {"trial splitting within the  SPRINTClassifier"});
    const long nbFirstEntries = initializeChildren(nodes, children);
    if (nbFirstEntries < 0) return QRV_ERROR;
    for (int att = 0; att < ivNumberOfFeatures && !children.empty(); ++att)
      if (isCandidate(*ivFeatures[att]) && splitAttrib(att, nodes, probe, nbFirstEntries) < 0)
        return failed(msg::tooFewRecordsRead, {"splitting remaining attributes within the SPRINTClassifier"});
    return 0;
  };
  const long nbEntries = nodes.back().listOffset + nodes.back().node()._points - nodes.front().listOffset;
  Probe probe = getRidProbe(nbEntries, treeGlobal.ivNumberOfRecords);
  return std::visit(distributeBy, probe);
}
