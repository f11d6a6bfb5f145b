// Reads the Node elements of a TreeModel into a binary tree.
//
// In PMML each child has a predicate, and a record takes the first child whose predicate holds. Here the
// predicate of the first child becomes the split of its parent, and that of the last is never read. Between
// them, dummy nodes stand for the children that are left:
//
//   <Node P>                 P
//    <Node A/>             A   D        D has the score of P, and the counts of P without those of A
//    <Node B/>               B   C
//    <Node C/>
//   </Node>
//
// What is pruned lies in an Extension, and is not read.
#include <algorithm>
#include <cmath>

#include "QRVDTreeClassifier.h"
#include "QRVDTreeDOM.h"
#include "QRVMessages.h"
#include "QRVMsg.h"

namespace {

// Every node has a count for each class. A document whose tree would have more counts than this is refused: a
// short one could otherwise ask for more memory than there is.
constexpr long maxCounts = 1L << 27;

short refuse(msg::Number message, const QRVInserts &inserts = {}) {
  return QRVMsg::exception(QRV_ERROR, QRV_KERNEL, message, inserts);
}

// ---- Counts -----------------------------------------------------------------------------------------------

// Another maker's counts may be weights in money, and even infinite. Their differences must fit, too.
constexpr int64_t LargestCount = 1L << 60;

// In a model with costs, recordCount may hold the cost of the class; the count is in x-recordCount then.
int32_t ownCount(const DOM_Element &distribution, bool hasCosts, const QRVDOMDocument &document) {
  const bool isWeighted = hasCosts && distribution.getAttributeNode(u"x-recordCount");
  int isWhole;
  return getAttributeText(distribution, isWeighted ? u"x-recordCount" : u"recordCount", document)
      .asInteger(isWhole);
}

double foreignCount(const DOM_Element &distribution, const QRVDOMDocument &document) {
  int isNumber;
  const double count = getAttributeText(distribution, u"recordCount", document).asRealC(isNumber);
  return std::isnan(count) ? 0 : count;
}

// Another maker's counts have fractions where records have weights, but nodes hold whole numbers. Gives ivCountPlaces:
// none for a tree without fractions, else as many as bring the largest count to 31 binary digits. Further ones would
// tell counts apart that differ only in how their sums were rounded.
int placesOfForeignCounts(const DOM_Element &top, const QRVDOMDocument &document) {
  constexpr int MostPlaces = 30;
  double largest = 1;
  bool areWhole = true;
  for (const DOM_Element &distribution : top.getElementsByTagName(u"ScoreDistribution")) {
    const double count = foreignCount(distribution, document);
    largest = std::max(largest, count);
    areWhole = areWhole && count == std::trunc(count);
  }
  return areWhole ? 0 : std::max(0, MostPlaces - std::ilogb(largest));
}

void setGrpCountsUsingScoreDistribution(QRVDTreeNodeCl &node, const DOM_NodeList &distribution,
                                        const QRVDTreeClassifier &model, const QRVDOMDocument &document) {
  const QRVDTreeHashTable &classes = model.classFeature().ivHashTable;
  for (const DOM_Element &element : distribution) {
    const int id = classes.lookup(getAttributeText(element, u"value", document).view());
    if (id < 0) continue;
    if (model.ivForeignModel) {
      const double count = std::ldexp(foreignCount(element, document), model.ivCountPlaces);
      node._modelGrpCounts[id] = static_cast<int64_t>(std::clamp<double>(count, -LargestCount, LargestCount));
    } else {
      node._modelGrpCounts[id] = ownCount(element, node._global->ivCostMatrixGiven, document);
    }
  }
}

void setGrpCountsForDummyNode(QRVDTreeNodeCl &node, int places) {
  const std::vector<int64_t> &all = node._parent->_modelGrpCounts,
                             &first = node._parent->child(0)._modelGrpCounts;
  // In a tree with fractions, counts up to 1 are taken for shares of the classes. What the first child leaves of those
  // tells nothing about the others.
  if (places > 0 && std::ranges::max(all) <= 1 << places) return;
  for (int id = 0; id < node.groups(); ++id)
    node._modelGrpCounts[id] = std::clamp(all[id] - first[id], -LargestCount, LargestCount);
}

// ---- Nodes ------------------------------------------------------------------------------------------------

struct NodeToRead {
  QRVDTreeNodeCl *node;
  DOM_Element element;     // of a dummy node: the one whose children it stands for
  DOM_Element firstChild;  // the first Node that goes below it; null for a leaf
  bool isDummy = false;
};

// Reads the label and the counts of a node.
short readPrediction(const NodeToRead &next, const QRVDTreeClassifier &model, const QRVDOMDocument &document,
                     int &hasScoreDistributions) {
  QRVDTreeNodeCl &node = *next.node;
  const JString score = getAttributeText(next.element, u"score", document);
  if (score.isEmpty()) return refuse(msg::nodeWithoutScore);
  if (!model.ivGlobal->ivClassIsCategorical) {
    int isNumber;
    node._label = static_cast<float>(score.asRealC(isNumber));
    return 0;
  }

  const QRVDTreeHashTable &classes = model.classFeature().ivHashTable;
  const int id = classes.lookup(score.view());
  if (id < 0) return refuse(msg::nodeWithoutScore);  // the dictionary lacks this class
  node._label = static_cast<float>(id);
  if (next.isDummy) {
    setGrpCountsForDummyNode(node, model.ivCountPlaces);
    return 0;
  }
  const DOM_NodeList distribution = getElementChildrenNamed(u"ScoreDistribution", next.element);
  setGrpCountsUsingScoreDistribution(node, distribution, model, document);
  if (distribution.empty()) {
    hasScoreDistributions = 0;
    node._modelGrpCounts[id] = 1 << model.ivCountPlaces;
  }
  return 0;
}

}  // namespace

short QRVDTreeNodeCl::readTreeXML(const DOM_Element &element, QRVDTreeClassifier &model,
                                  const QRVDOMDocument &document, int &hasScoreDistributions) {
  if (model.ivForeignModel) model.ivCountPlaces = placesOfForeignCounts(element, document);
  std::vector<NodeToRead> pending = {{this, element, getFirstElementChild(element)}};
  for (long counts = 0; !pending.empty(); counts += groups()) {
    if (counts > maxCounts) return QRV_ERROR;
    const NodeToRead next = std::move(pending.back());
    pending.pop_back();
    QRVDTreeNodeCl &node = *next.node;
    short rc = readPrediction(next, model, document, hasScoreDistributions);
    if (rc == 0 && &node != this && node.isFirstChild()) {
      rc = model.ivForeignModel ? node._parent->updateTestNonVYK(next.element, model, document)
                                : node._parent->updateTest(next.element, model.ivFeatures, document);
    }
    if (rc < 0) return rc;
    if (!next.firstChild) continue;

    const DOM_Element second = getNextElementSibling(next.firstChild);
    if (!second) return refuse(msg::nodeWithOneChild);
    node.addChildren();
    if (getNextElementSibling(second))
      pending.push_back({&node.child(1), next.element, second, true});
    else
      pending.push_back({&node.child(1), second, getFirstElementChild(second)});
    pending.push_back({&node.child(0), next.firstChild, getFirstElementChild(next.firstChild)});
  }
  return 0;
}

// ---- Splits -----------------------------------------------------------------------------------------------

short QRVDTreeNodeCl::updateTestNonVYK(const DOM_Element &firstChild, const QRVDTreeClassifier &model,
                                       const QRVDOMDocument &document) {
  const std::u16string_view names[] = {u"CompoundPredicate", simplePredicateName(_global->ivPMMLVersion),
                                       u"True", u"False"};
  for (const std::u16string_view name : names) {
    if (const DOM_Element predicate = getFirstElementChildNamed(name, firstChild)) {
      _predicate.emplace(predicate, model, document);
      return _predicate->isReadable() ? short{0} : refuse(msg::nodeWithoutPredicate);
    }
  }
  return refuse(msg::nodeWithoutPredicate);
}

// An own split is one "lessThan", or any number of "equal" on one field, joined by "or".
short QRVDTreeNodeCl::updateTest(const DOM_Element &firstChild, const QRVDTreeFeatures &features,
                                 const QRVDOMDocument &document) {
  const auto text = [&](const DOM_Element &element, const char16_t *name) {
    return getAttributeText(element, name, document);
  };
  const DOM_Element compound = getFirstElementChildNamed(u"CompoundPredicate", firstChild);
  if (compound && compound.getAttribute(u"booleanOperator") != u"or")
    return refuse(msg::booleanOperatorNotSupported,
                  {text(compound, u"booleanOperator"), "CompoundPredicate"});
  const std::u16string_view simple = simplePredicateName(_global->ivPMMLVersion);
  const DOM_NodeList predicates = getElementChildrenNamed(simple, compound ? compound : firstChild);
  if (predicates.empty()) return refuse(msg::nodeWithoutPredicate);

  const DOM_Element &first = predicates.front();
  const JString name = text(first, u"field");
  int position;
  if (findFeature(features, name.view(), position) < 0) return refuse(msg::noFieldInTreeModel, {name, "2"});
  QRVDTreeFeature &feature = *features[position];

  if (feature.ivType == QRV_FTR_CONTINUOUS) {
    if (predicates.size() > 1)
      return refuse(msg::moreThanOneThreshold, {name, DOMStringToJString(simple, document)});
    if (relMapping(first.getAttribute(u"operator")) != QRVRelation::LESS_THAN)
      return refuse(msg::operatorDoesNotSuitNumbers, {name, text(first, u"operator")});
    double threshold = 0;
    if (document.getAttributeValue(first, "value", threshold) < 0)
      return refuse(msg::thresholdNotANumber, {name, text(first, u"value")});
    _test.emplace(feature, static_cast<float>(threshold));
    return 0;
  }
  if (feature.ivType != QRV_FTR_CATEGORICAL) return refuse(msg::predicateNotEvaluated, {name});

  std::vector<int> ids;
  for (const DOM_Element &predicate : predicates) {
    if (text(predicate, u"field") != name)
      return refuse(msg::splitNamesTwoFields, {name, text(predicate, u"field")});
    if (relMapping(predicate.getAttribute(u"operator")) != QRVRelation::EQUAL)
      return refuse(msg::operatorDoesNotSuitCategories, {name, text(predicate, u"operator")});
    ids.push_back(feature.ivHashTable.convert(text(predicate, u"value").view(), false));
  }
  _test.emplace(feature, QRVDTreeSet(std::move(ids)));
  return 0;
}
