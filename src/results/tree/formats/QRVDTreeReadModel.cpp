// Reads a tree model from its PMML document: features, categories, costs, and then the nodes
// (QRVDTreeReadNodes.cpp). How depends on who wrote it:
//
//                       categories of the inputs    classes                      splits
//   own, PMML 2.0       DataDictionary              DataDictionary               conditions
//   own, PMML 1.1       as the splits name them     scores and distributions     conditions
//   another maker's     as predicates name them     scores and distributions     any predicates
//
// Only the first TreeModel is the model. One with validation data holds a second in an Extension.
#include <map>

#include "QRVDTreeClassifier.h"
#include "QRVDTreeDOM.h"
#include "QRVMessages.h"
#include "QRVMsg.h"

namespace {

// Returns the code of the raised error, so that a caller can raise and leave in one statement.
short refuse(msg::Number message, const QRVInserts &inserts = {}) {
  return QRVMsg::exception(QRV_ERROR, QRV_KERNEL, message, inserts);
}

DOM_Element treeModelOf(const QRVDOMDocument &document) {
  return getFirstElementChildNamed(u"TreeModel", document.getDOMDocumentElement());
}

DOM_Element dictionaryOf(const QRVDOMDocument &document) {
  return getFirstElementChildNamed(u"DataDictionary", document.getDOMDocumentElement());
}

// The first child of that name for each value of an attribute.
using ElementsByKey = std::map<std::u16string_view, DOM_Element>;
// The keys are views of the attributes and not copies, so the document must outlive the map. When
// a value occurs twice, emplace keeps the element that came first.
ElementsByKey childrenBy(std::u16string_view attribute, std::u16string_view name, const DOM_Element &parent) {
  ElementsByKey children;
  for (const DOM_Element &child : getElementChildrenNamed(name, parent))
    children.emplace(child.getAttribute(attribute), child);
  return children;
}

// Gives a null element when the feature has none; callers can test for that.
DOM_Element elementOf(const QRVDTreeFeature &feature, const ElementsByKey &elements,
                      const QRVDOMDocument &document) {
  const auto found = elements.find(JStringToDOMString(feature.name(), document));
  return found == elements.end() ? DOM_Element() : found->second;
}

}  // namespace

// With featuresFromModel the features are made from the document, and any maker's model will do.
// Otherwise they come from the data to be tested, and only an own model of the later version is
// taken.
short QRVDTreeClassifier::readTreeXML(const QRVDOMDocument &document, int &hasScoreDistributions,
                                      bool featuresFromModel) {
  // This and the next call store the maker and the version, on which nearly all later steps
  // depend. So they come first.
  isNonVYKModel(document);  // sets ivForeignModel
  const bool isVersion2 = isPMML20(document);
  if (!featuresFromModel && ivForeignModel) return refuse(msg::modelOfOtherApplication);
  if (!featuresFromModel && !isVersion2) return refuse(msg::modelOfOtherPmmlVersion);
  const DOM_Element top = getFirstElementChildNamed(u"Node", treeModelOf(document));
  if (!top) return refuse(msg::pmmlTreeNotReadable);

  // The names have to be exchanged before anything is looked up: checkTarget() and the reading of
  // categories and statistics find the elements of the document by the names of the features.
  if (!featuresFromModel) takeNamesOfModel(document);
  short rc = featuresFromModel ? genFtrList(document) : checkTarget(document);
  if (rc < 0) return rc;
  if (!ivForeignModel && isVersion2) {
    if (rc = updateHashTablesVYK(document); rc < 0) return rc;
    initFtrStatForTest(document);
  } else {
    if (rc = updateHashTablesNonVYK(document); rc < 0) return rc;
    crtClassFtrHashTable(document);
  }
  // The classes are counted by now in either branch. The limit is checked before the costs are
  // read and the root is made for that number of classes.
  if (ivNumberOfClasses > cvMaxClasses) return refuse(msg::pmmlTreeNotReadable);
  if (rc = readCostMatrix(); rc < 0) return rc;
  // Comes second, so that costs found in the model replace the ones set before.
  readCostMatrixXML(document);

  ivRoot = std::make_unique<QRVDTreeNodeCl>(ivNumberOfClasses, ivNumberOfFeatures, ivGlobal.get());
  rc = ivRoot->readTreeXML(top, *this, document, hasScoreDistributions);
  if (rc < 0) return refuse(msg::pmmlTreeNotReadable);
  // The result of a test task names the fields as its own data does. A validation belongs to the trained
  // model, and keeps the names of that.
  if (!featuresFromModel && !ivGlobal->ivUseValidationData) takeNamesOfData();
  return 0;
}

bool QRVDTreeClassifier::isNonVYKModel(const QRVDOMDocument &document) {
  const std::string_view opening = QRVDResult::cvCopyright.substr(0, QRVDResult::cvCopyright.find('.'));
  const std::u16string_view copyright = getFirstElementNamed(u"Header", document).getAttribute(u"copyright");
  ivForeignModel = !std::ranges::equal(copyright.substr(0, opening.size()), opening);
  return ivForeignModel;
}

bool QRVDTreeClassifier::isPMML20(const QRVDOMDocument &document) {
  // Whatever is not exactly "1.1" counts as version 2, even a missing version.
  const bool isOld = getFirstElementNamed(u"PMML", document).getAttribute(u"version") == u"1.1";
  ivPMMLVersion = ivGlobal->ivPMMLVersion = isOld ? 1 : 2;
  return !isOld;
}

// ---- Features ---------------------------------------------------------------------------------------------

short QRVDTreeClassifier::genFtrList(const QRVDOMDocument &document) {
  std::map<JString, bool> isNumeric;  // by the name of a data field
  for (const DOM_Element &field : document.getDOMDocument().getElementsByTagName(u"DataField")) {
    const JString name = getAttributeText(field, u"name", document);
    const JString optype = getAttributeText(field, u"optype", document);
    // An ordinal field is accepted, but is treated as a categorical one from here on.
    if (optype != "continuous" && optype != "categorical" && optype != "ordinal")
      return refuse(msg::optypeNotSupported, {name, optype});
    isNumeric.emplace(name, optype == "continuous");
  }

  // A missing data field only sets this code, and the loop goes on. From then on no feature is
  // added, so isNumeric is never asked for a name that it lacks.
  short rc = 0;
  std::optional<JString> target;
  const DOM_Element schema = getFirstElementChildNamed(u"MiningSchema", treeModelOf(document));
  for (const DOM_Element &field : schema.getElementsByTagName(u"MiningField")) {
    const JString name = getAttributeText(field, u"name", document);
    const std::u16string_view usage = field.getAttribute(u"usageType");
    if (usage == u"predicted" && target) return refuse(msg::moreThanOnePredictedField);
    if (!isNumeric.contains(name))
      rc = refuse(msg::modelFieldWithoutDataField, {name});  // goes on, to raise all of these
    // The target is set aside and added behind all inputs, wherever the schema names it: AGE, RISK
    // (predicted), JOB become AGE, JOB, RISK. Supplementary fields are no features at all.
    if (usage == u"predicted")
      target = name;
    else if (rc == 0 && usage != u"supplementary")
      addFeature(name, isNumeric[name] ? QRV_FTR_CONTINUOUS : QRV_FTR_CATEGORICAL);
  }
  if (rc < 0) return rc;
  if (!target) return refuse(msg::noPredictedField);
  addFeature(*target, isNumeric[*target] ? QRV_FTR_REGRESSION : QRV_FTR_CLASSIFICATION);

  // The names are entered in the order of the features, so that an index in this list is also the
  // position in ivFeatures. updateHashTablesNonVYK() relies on it.
  if (ivForeignModel) {
    for (const auto &feature : ivFeatures)
      ivFeatureDOMList.insert(JStringToDOMString(feature->name(), document));
  }
  return 0;
}

// Fields of the data and of the model meet by their display names. If the model has a field A1
// shown as "age", the feature whose data field is shown as "age" gets the name A1. A field without
// a display name goes by its own name, and a feature without a partner keeps its name.
void QRVDTreeClassifier::takeNamesOfModel(const QRVDOMDocument &document) {
  std::map<JString, JString> names;  // by alias
  for (const DOM_Element &field : getElementChildrenNamed(u"DataField", dictionaryOf(document))) {
    const JString name = getAttributeText(field, u"name", document);
    const JString alias = getAttributeText(field, u"displayName", document);
    names.emplace(alias.isEmpty() ? name : alias, name);
  }
  const std::vector<QRVField *> &fields = ivGlobal->ivFields;
  // Field i and feature i belong together. The smaller size bounds the loop, as one list may be
  // longer.
  for (size_t i = 0; i < std::min(fields.size(), ivFeatures.size()); ++i) {
    const auto found = names.find(fields[i]->getDisplayName());
    if (found != names.end()) ivFeatures[i]->setName(found->second);
  }
}

short QRVDTreeClassifier::checkTarget(const QRVDOMDocument &document) const {
  const ElementsByKey fields = childrenBy(u"usageType", u"MiningField",
                                          getFirstElementChildNamed(u"MiningSchema", treeModelOf(document)));
  const auto predicted = fields.find(u"predicted");
  const JString &target = classFeature().name();
  // The name of the target is cut to cvLongestName bytes before it is compared, so a longer one
  // matches a model that holds only its beginning.
  const bool isTarget =
      predicted != fields.end() && predicted->second.getAttribute(u"name") ==
                                       JStringToDOMString(target.upToBytes(cvLongestName), document);
  return isTarget ? short{0} : refuse(msg::modelFieldWithoutDataField, {target});
}

void QRVDTreeClassifier::initFtrStatForTest(const QRVDOMDocument &document) {
  if (!ivGlobal->ivCollectStatistics) return;
  // Stays off unless the loop below gets through. A single numeric feature without a minimum or
  // maximum thus turns the statistics off for all, though the features before it keep the ranges
  // they were given.
  ivGlobal->ivCollectStatistics = false;
  const ElementsByKey statistics = childrenBy(
      u"field", u"UnivariateStats", getFirstElementChildNamed(u"ModelStats", treeModelOf(document)));
  if (statistics.empty()) return;
  for (const auto &feature : ivFeatures) {
    if (feature->hasCategories()) continue;
    // The element that saveUnivariateStatsXML() writes directly under UnivariateStats, not the
    // ones in the partitions of the classes.
    const DOM_Element info =
        getFirstElementChildNamed(u"NumericInfo", elementOf(*feature, statistics, document));
    double minimum = 0, maximum = 0;
    if (document.getAttributeValue(info, "minimum", minimum) < 0) return;
    if (document.getAttributeValue(info, "maximum", maximum) < 0) return;
    feature->setMin(minimum);
    feature->setMax(maximum);
  }
  ivGlobal->ivCollectStatistics = true;
}

// ---- Categories and classes -------------------------------------------------------------------------------

short QRVDTreeClassifier::updateHashTablesVYK(const QRVDOMDocument &document) {
  const ElementsByKey fields = childrenBy(u"name", u"DataField", dictionaryOf(document));
  for (const auto &feature : ivFeatures) {
    // Numeric features need nothing from the dictionary here, so a missing field is an error only
    // for those with categories.
    if (!feature->hasCategories()) continue;
    const DOM_Element field = elementOf(*feature, fields, document);
    if (!field) return refuse(msg::modelFieldWithoutDataField, {feature->name()});
    for (const DOM_Element &value : getElementChildrenNamed(u"Value", field))
      feature->ivHashTable.convert(getAttributeText(value, u"value", document).view(), false);
  }
  countClasses();
  return 0;
}

short QRVDTreeClassifier::updateHashTablesNonVYK(const QRVDOMDocument &document) {
  // An own model of version 1.1 also comes here, but its categories are not collected in this
  // step.
  if (!ivForeignModel) return 0;
  // The search covers all depths, so it also finds predicates inside compound ones and in the
  // nodes further down.
  for (const DOM_Element &predicate :
       treeModelOf(document).getElementsByTagName(simplePredicateName(ivPMMLVersion))) {
    const int position = ivFeatureDOMList.getIndex(predicate.getAttribute(u"field"));
    // Supplementary fields were not made into features, so a predicate on one of them is refused
    // as well.
    if (position < 0)
      return refuse(msg::predicateFieldNotInModel, {getAttributeText(predicate, u"field", document)});
    if (QRVDTreeFeature &feature = *ivFeatures[position]; feature.ivType == QRV_FTR_CATEGORICAL)
      feature.ivHashTable.convert(categoryOfPredicate(predicate, document).view(), false);
  }
  return 0;
}

void QRVDTreeClassifier::crtClassFtrHashTable(const QRVDOMDocument &document) {
  if (ivGlobal->ivClassIsCategorical) {
    classFeature().ivHashTable.addAttrValues(document, u"Node", u"score");
    // A class may never win in a node, and so be missing among the scores. The distributions still
    // name it.
    classFeature().ivHashTable.addAttrValues(document, u"ScoreDistribution", u"value");
  }
  countClasses();
}

// Has to run after the categories of the class feature are complete. A numeric target counts as
// one class.
void QRVDTreeClassifier::countClasses() {
  ivNumberOfClasses = ivGlobal->ivNumberOfClasses =
      classFeature().hasCategories() ? classFeature().size() : 1;
}

// ---- Costs ------------------------------------------------------------------------------------------------

// Rows and columns go by position, in the order of the classes in the dictionary. Any excess is dropped.
void QRVDTreeClassifier::readCostMatrixXML(const QRVDOMDocument &document) {
  if (ivForeignModel || ivPMMLVersion != 2) return;
  const DOM_Element matrix = getElementAtPath(
      treeModelOf(document), {u"Extension", u"X-TreeModelExtension", u"X-CostMatrix", u"Matrix"});
  if (!matrix) return;

  QRVDTreeMatrix &costs = ivGlobal->ivGivenCostMatrix;
  int row = 0;
  for (const DOM_Element &array : getElementChildrenNamed(u"Array", matrix)) {
    // Passes over comments and other nodes in front of the numbers. An array without text is
    // skipped and does not count as a row, so the next one takes its place.
    DOM_Node text = array.getFirstChild();
    while (text && text.getNodeType() != DOM_TEXT) text = text.getNextSibling();
    if (!text || row == costs.rows()) continue;
    const std::vector<QRVString> words = DOMStringToJString(text.getNodeValue(), document).words();
    // A row with too few words leaves the costs of the remaining columns as they were.
    for (int column = 0; column < costs.columns() && column < std::ssize(words); ++column) {
      int isNumber;
      // The diagonal is never taken from the document.
      if (column != row) costs[row][column] = words[column].asRealC(isNumber);
    }
    ++row;
  }
  // A tree that has grown from a sample knows classes that only the other records had. They have no row: they are
  // never predicted, and do not count when the costs are normalised.
  if (row > 0) ivGlobal->ivClassesOfGrowth = row;
  // With 3 rows read and 5 classes, the rows and columns 3 and 4 become zero, while the upper left
  // 3 by 3 costs stay.
  for (int other = ivGlobal->ivClassesOfGrowth; other < costs.rows(); ++other)
    for (int id = 0; id < costs.rows(); ++id) costs[other][id] = costs[id][other] = 0;
  // The working matrix starts again as a copy of the given one. The flag for adjusted costs is
  // cleared with it, since it would describe the matrix that was just replaced.
  ivGlobal->ivCostMatrix = costs;
  ivGlobal->ivCostMatrixGiven = true;
  ivGlobal->ivCostMatrixAdjusted = false;
}
