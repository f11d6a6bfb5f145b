// How a tree stands in a model. The first child of a node carries the node's condition, the second one is for
// all other records. What pruning has cut off lies in an extension, where other makers' readers do not look.
//
//   <Node score="lo" recordCount="40">
//    <Extension><Partition name="1" size="40">...     the distributions, when they were collected
//    <True/>
//    <ScoreDistribution recordCount="28" value="lo"/>
//    <ScoreDistribution recordCount="12" value="hi"/>
//    <Node score="lo" x-prunedByAlgorithm="yes" recordCount="21">
//     <SimplePredicate field="X" operator="lessThan" value="21.5"/>
//     ...
//     <Extension name="prunedNodes"><Node>...
//    </Node>
//    <Node score="hi" recordCount="19">
//     <True/>
//     ...
#include "QRVDTreeClassifier.h"
#include "QRVSeverity.h"
#include "QRVUXMLostream.h"

namespace {

std::string_view textOf(const QRVDTreeFeature &feature, int id) {
  return feature.ivHashTable.textOf(id);
}

// ---- Distributions ----------------------------------------------------------------------------------------

void writeCounts(QRVUXMLostream &out, int32_t records) {
  out.startElem("Counts");
  out.writeAttr("totalFreq", records);
  out.closeElemEmpty("Counts");
}

// The counts become one text with a blank before each: 28 and 12 give " 28 12", with n = 2.
// Without counts the element stays empty.
void writeArray(QRVUXMLostream &out, const QRVDTreeDistribution &distribution) {
  out.startElem("Array");
  out.writeAttr("type", "int");
  out.writeAttr("n", distribution.ivCounts.size());
  std::string counts;
  for (const int32_t count : distribution.ivCounts) counts.append(" ").append(std::to_string(count));
  if (!counts.empty()) out.writePCDATA(counts);
  out.endElem("Array");
}

// The cast is not checked. Callers must first make sure that the feature has no categories, as
// only then is its distribution one of numbers.
const QRVDTreeContDistribution &histogram(const QRVDTreeDistribution &ofNumericFeature) {
  return static_cast<const QRVDTreeContDistribution &>(ofNumericFeature);
}

void writeNumericInfo(QRVUXMLostream &out, const QRVDTreeContDistribution &values) {
  out.startElem("NumericInfo");
  out.writeAttr("mean", values.avg());
  out.writeAttr("minimum", values.mmin());
  out.writeAttr("maximum", values.mmax());
  out.closeElemEmpty("NumericInfo");
}

// Neighbouring limits share a margin, so n limits give n - 1 intervals: 0, 10, 20 become 0 to 10
// and 10 to 20. Adding 1 to the bucket, rather than taking 1 from the unsigned size, keeps the
// loop from running when there are no limits.
void writeIntervals(QRVUXMLostream &out, const QRVDTreeContDistribution &values) {
  const std::vector<float> limits = values.limits();
  for (size_t bucket = 0; bucket + 1 < limits.size(); ++bucket) {
    out.startElem("Interval");
    out.writeAttr("closure", "openClosed");
    out.writeAttr("leftMargin", limits[bucket]);
    out.writeAttr("rightMargin", limits[bucket + 1]);
    out.closeElemEmpty("Interval");
  }
}

// One row of a node's distributions. That of a class also tells the range of its numbers.
void writePartition(QRVUXMLostream &out, const QRVDTreeFeatures &features, const QRVDTreeNodeCl &node,
                    size_t row, std::string_view name) {
  // Row 0 holds the distributions of the whole node, and row r those of the class r - 1. Hence the
  // shift by one in _grpCounts.
  const bool isOfClass = row > 0;
  const int32_t records = isOfClass ? node._grpCounts[row - 1] : node._points;
  out.startElem("Partition");
  out.writeAttr("name", name);
  out.writeAttr("size", records);
  for (size_t i = 0; i < features.size(); ++i) {
    const QRVDTreeDistribution &distribution = *node._distr[row][i];
    out.startElem("PartitionFieldStats");
    out.writeAttr("field", features[i]->name().view());
    writeCounts(out, records);
    if (isOfClass && !features[i]->hasCategories()) writeNumericInfo(out, histogram(distribution));
    writeArray(out, distribution);
    out.endElem("PartitionFieldStats");
  }
  out.endElem("Partition");
}

// The total comes from the caller, because it may have to be greater than the points of the node.
// Numeric features get their range and the intervals of their buckets, the others only their
// counts.
void saveUnivariateStatsXML(QRVUXMLostream &out, const QRVDTreeFeature &feature,
                            const QRVDTreeDistribution &distribution, int32_t records) {
  const bool isNumeric = !feature.hasCategories();
  const std::string_view element = isNumeric ? "ContStats" : "DiscrStats";
  out.startElem("UnivariateStats");
  out.writeAttr("field", feature.name().view());
  writeCounts(out, records);
  if (isNumeric) writeNumericInfo(out, histogram(distribution));
  out.startElem(element);
  if (isNumeric) writeIntervals(out, histogram(distribution));
  writeArray(out, distribution);
  out.endElem(element);
  out.endElem("UnivariateStats");
}

// ---- Predicates -------------------------------------------------------------------------------------------

template <class Value>
void writeSimplePredicate(QRVUXMLostream &out, const QRVDTreeFeature &feature, std::string_view comparison,
                          Value value) {
  out.startElem("SimplePredicate");
  out.writeAttr("field", feature.name().view());
  out.writeAttr("operator", comparison);
  out.writeAttr("value", value);
  out.closeElemEmpty("SimplePredicate");
}

void writeCondition(QRVUXMLostream &out, const QRVDTreeTestCondition &test) {
  const QRVDTreeFeature &feature = *test.ivFeature;
  // The threshold itself does not belong to the first child: lessThan is the same comparison that
  // apply() makes.
  if (test.ftrType() != QRV_FTR_CATEGORICAL)
    return writeSimplePredicate(out, feature, "lessThan", test.ivThreshold);
  // A single category is written as a bare predicate. Two of them, clerk and nurse, become an "or"
  // around two "equal" predicates. An empty set also counts as compound, and gives an "or" without
  // operands.
  const bool isCompound = test.ivSet.numberOfElements() != 1;
  if (isCompound) {
    out.startElem("CompoundPredicate");
    out.writeAttr("booleanOperator", "or");
  }
  for (const int id : test.ivSet.ids()) writeSimplePredicate(out, feature, "equal", textOf(feature, id));
  if (isCompound) out.endElem("CompoundPredicate");
}

// ---- Nodes ------------------------------------------------------------------------------------------------

class NodeWriter {
public:
  NodeWriter(QRVUXMLostream &out, const QRVDTreeClassifier &model) : ivOut(out), ivModel(model) {}

  // Writes all of a node that comes before its children, and leaves the Node element open. The
  // children are then written inside it, until end() is called for the same node. So the calls
  // must be nested as the tree is.
  void begin(const QRVDTreeNodeCl &node) {
    if (ivIdentifier.empty())
      ivIdentifier = "1";
    else
      ivIdentifier += node.isFirstChild() ? ".1" : ".2";
    // Only the highest pruned node is remembered. Pruned nodes below it are written as plain ones,
    // since they already lie in its extension.
    if (node._pruned && !ivPrunedTop) ivPrunedTop = &node;
    ivOut.startElem("Node");
    ivOut.writeAttr("score", textOf(ivModel.classFeature(), static_cast<int>(node._label)));
    if (&node == ivPrunedTop) ivOut.writeAttr("x-prunedByAlgorithm", "yes");
    ivOut.writeAttr("recordCount", node._points);
    saveNodePartionXML(node);
    saveNodePredicatsXML(node);
    saveNodeScoreDistrXML(node);
    // This extension also stays open, so that the cut-off children fall into it. It has to be the
    // last thing written here: whatever followed would be hidden with them.
    if (&node == ivPrunedTop) {
      ivOut.startElem("Extension");
      ivOut.writeAttr("name", "prunedNodes");
    }
  }

  void end(const QRVDTreeNodeCl &node) {
    // The extension was opened inside the node, and is closed before it. Forgetting the node lets
    // the next pruned one, in another branch, open an extension of its own.
    if (&node == ivPrunedTop) {
      ivOut.endElem("Extension");
      ivPrunedTop = nullptr;
    }
    ivOut.endElem("Node");
    // Takes off the last step, a point and one digit: "1.2.1" becomes "1.2". The "1" of the root
    // has no such step and stays.
    if (ivIdentifier.size() > 1) ivIdentifier.resize(ivIdentifier.size() - 2);
  }

private:
  // Only row 0 is written for a node, under its identifier. The rows of the classes are left to
  // writeModelStatsXML().
  void saveNodePartionXML(const QRVDTreeNodeCl &node) {
    if (node._distr.empty()) return;
    ivOut.startElem("Extension");
    writePartition(ivOut, ivModel.ivFeatures, node, 0, ivIdentifier);
    ivOut.endElem("Extension");
  }

  void saveNodePredicatsXML(const QRVDTreeNodeCl &node) {
    // The test belongs to the parent, and holds for its first child. The second child says True,
    // which is right only for a reader that tries the children in their order.
    if (node.isFirstChild()) return writeCondition(ivOut, *node._parent->_test);
    ivOut.startElem("True");
    ivOut.closeElemEmpty("True");
  }

  // Any reader predicts the class of the greatest recordCount. Where costs count, that is therefore the cost
  // of predicting the class, as a negative number, and the count stands beside it.
  void saveNodeScoreDistrXML(const QRVDTreeNodeCl &node) {
    // With fewer than two groups there is nothing to choose between, as for a numeric target,
    // which counts as one class.
    if (node.groups() < 2) return;
    const bool showsCosts = ivModel.ivGlobal->ivCostMatrixAdjusted;
    for (int group = 0; group < node.groups(); ++group) {
      ivOut.startElem("ScoreDistribution");
      if (showsCosts)
        ivOut.writeAttr("recordCount", QRVString::fromRealCDecimal(costScore(node, group), 0).view());
      ivOut.writeAttr(showsCosts ? "x-recordCount" : "recordCount", node._grpCounts[group]);
      ivOut.writeAttr("value", textOf(ivModel.classFeature(), group));
      ivOut.closeElemEmpty("ScoreDistribution");
    }
  }

  // Sums what the records of all other classes would cost if this class were predicted. With 28 lo
  // and 12 hi, where a lo taken for hi costs 1 and a hi taken for lo costs 5, lo scores -60 and hi
  // -28. So hi is the greatest, though it has fewer records.
  double costScore(const QRVDTreeNodeCl &node, int predicted) const {
    double score = 0;
    for (int actual = 0; actual < node.groups(); ++actual)
      if (actual != predicted)
        score -= node._grpCounts[actual] * ivModel.ivGlobal->ivCostMatrix[actual][predicted];
    return score;
  }

  QRVUXMLostream &ivOut;
  const QRVDTreeClassifier &ivModel;
  std::string ivIdentifier;                     // the way to the node: "1.2.1"
  const QRVDTreeNodeCl *ivPrunedTop = nullptr;  // the highest pruned node on that way
};

}  // namespace

// Writes this node and all below it. After a failure the elements that are open are not closed, so
// what has been written must not be used when this returns QRV_ERROR.
short QRVDTreeNodeCl::saveNodeXML(QRVUXMLostream &out, const QRVDTreeClassifier &model) const {
  NodeWriter writer(out, model);
  bool isWritable = true;
  // An estimate of the work for one node. With costs, each score is itself a sum over the classes:
  // four classes give 10 + 4 * 1 = 14 without costs, and 10 + 4 * 4 = 26 with them.
  const long scores = groups(), terms = model.ivGlobal->ivCostMatrixAdjusted ? scores : 1;
  const auto enter = [&](const QRVDTreeNodeCl &node) {
    // The predicate of a first child is taken from the test of its parent, which begin() uses
    // without looking. So a missing test has to be found before.
    const bool lacksTest = node.isFirstChild() && !node._parent->_test;
    // Once false, this remains false, and goesOnWriting() is not asked again.
    isWritable = isWritable && !lacksTest && model.ivGlobal->goesOnWriting(10 + scores * terms);
    if (isWritable) writer.begin(node);
    return isWritable;
  };
  const auto leave = [&](const QRVDTreeNodeCl &node) {
    if (isWritable) writer.end(node);
  };
  qrvWalkTree(*this, enter, leave);
  return isWritable ? 0 : QRV_ERROR;
}

// Another form of the condition: one predicate with the whole set in an array. The node must have
// a parent whose test is on a categorical feature; neither is checked here.
void QRVDTreeNodeCl::saveNodeCategSetPredicateXML(QRVUXMLostream &out) const {
  const QRVDTreeTestCondition &test = *_parent->_test;
  out.startElem("SimpleSetPredicate");
  out.writeAttr("field", test.ivFeature->name().view());
  out.writeAttr("booleanOperator", "isIn");
  out.startElem("Array");
  out.writeAttr("type", "string");
  out.writeAttr("n", test.ivSet.numberOfElements());
  for (const int id : test.ivSet.ids()) {
    out.writePCDATA(" ");
    out.writePCDATA(textOf(*test.ivFeature, id));
  }
  out.endElem("Array");
  out.endElem("SimpleSetPredicate");
}

void QRVDTreeNodeCl::writeModelStatsXML(QRVUXMLostream &out, const QRVDTreeClassifier &model) const {
  if (_distr.empty()) return;
  const QRVDTreeFeatures &features = model.ivFeatures;
  out.startElem("ModelStats");
  out.startElem("Extension");
  // The classes start at row 1. Row 0, the whole tree, follows below as UnivariateStats, one for
  // each feature.
  for (size_t row = 1; row < _distr.size(); ++row)
    writePartition(out, features, *this, row, textOf(model.classFeature(), static_cast<int>(row - 1)));
  out.endElem("Extension");
  // The points of a tree that has grown from a sample are those of the sample, but its distributions count
  // all records. A reader refuses a total below the sum of the counts.
  const int32_t records = std::max(_points, _pointsClassified);
  for (size_t i = 0; i < features.size(); ++i)
    saveUnivariateStatsXML(out, *features[i], *_distr[0][i], records);
  out.endElem("ModelStats");
}
