// A prediction as PMML:
//
//   <RBFModel modelName="HOURS" meanPredictedValue="12.875" hasConstantRegions="0">
//    <MiningSchema/> <ModelStats/>
//    <Region name="2" parentName="1" position="1" type="LEAF" weight="1" isConstant="0">
//     <Centers><Array/></Centers> <Variances>... <CoVariances>...
//     <Partition/>
//    <categoricalPredictedValues><Array/>     when the predicted field has categories
//
// and, wherever a document has them:
//
//   <QuantileLabels><Array/></QuantileLabels> <QuantileValues>...      these two are only read
//   <QuantileRegion name="q1">
//    <RBFErrors rootMeanSquaredError="1.5" averageError="1" maxError="4" normalizedError="0.25"/>
//    <Partition/>
#include <cstdlib>

#include "QRVArrayXML.h"
#include "QRVDPredictionResult.h"
#include "QRVDReadXML.h"
#include "QRVDResultFile.h"
#include "QRVMessages.h"

namespace {

using Errors = QRVDPredictionQuality::Errors;

// Writing looks up the word for a type here, reading the type for a word. QRV_QUANTILE_REGION has
// no word because those regions go into QuantileRegion elements, which carry no type.
constexpr struct {
  QRV_RegionType type;
  const char *word;
} cvRegionTypes[] = {
    {QRV_BRANCH_REGION, "BRANCH"}, {QRV_CONSTANT_REGION, "CONSTANT"}, {QRV_LEAF_REGION, "LEAF"}};

// Writer and reader share these names. Writing follows the order of the table, while reading looks
// up each child by its name. An entry added here is at once demanded from every Region that is
// read.
constexpr struct {
  const char *element;
  std::vector<double> QRVDRegion::*numbers;
} cvRegionArrays[] = {{"Centers", &QRVDRegion::centerCoordinates},
                      {"Variances", &QRVDRegion::variances},
                      {"CoVariances", &QRVDRegion::coVariances}};

// An entry added here is written by saveQuantilesXML and at once demanded by readQuantilesXML, so
// documents without the new attribute are then refused.
constexpr struct {
  const char *attribute;
  double Errors::*error;
} cvErrors[] = {{"rootMeanSquaredError", &Errors::rootMeanSquared},
                {"averageError", &Errors::average},
                {"maxError", &Errors::maximum},
                {"normalizedError", &Errors::normalized}};

// The place of a region below its parent: 0 for the root, 1 for a first child, 2 for a second. Names are
// numbers, and the children of region n are called 2n and 2n + 1.
int positionOf(const QRVString &name) {
  // Region "6" is the first child of "3" and gets 1, region "7" is the second and gets 2. A name
  // that does not begin with a number is 0 to strtol, which is even, so it gets 1.
  const long number = std::strtol(name.c_str(), nullptr, 10);
  if (number == 1) return 0;
  return number % 2 == 0 ? 1 : 2;
}

short refuseAttribute(const QRVDOMDocument &document, const DOM_Element &element, const char *name) {
  return qrvRefuse(msg::attributeMissing, {name, document.DOMStringToQRVString(element.getNodeName())});
}

template <class T>
short requireAttribute(const QRVDOMDocument &document, const DOM_Element &element, const char *name,
                       T &value) {
  // Whatever negative code getAttributeValue returns, the caller gets the one refusal that names
  // the attribute and its element. Other codes become 0.
  return document.getAttributeValue(element, name, value) < 0 ? refuseAttribute(document, element, name) : 0;
}

// The items of the Array in an element of that name. Nothing when they are not there, which has been raised.
template <class T>
std::optional<std::vector<T>> requireArray(const QRVDOMDocument &document, const DOM_Element &element,
                                           const char *name) {
  // Callers may pass the outcome of a lookup untested. The error names the outermost thing that is
  // absent: the element itself when it is null, otherwise its Array. An Array that is there but
  // cannot be read is refused with the name of the element.
  const DOM_Element array = getFirstElementChildNamed(u"Array", element);
  std::optional<std::vector<T>> items = qrvReadArray<T>(document, array);
  if (!array)
    XWrongType(QRV_ERROR, array, element ? "Array" : name);
  else if (!items)
    qrvRefuse(msg::valueMissing, {nullptr, name});
  return items;
}

// Adds the region with the name that the element gives it, and the statistics of the Partition in it.
short addWithPartition(QRVDPredictionResult &result, const QRVDOMDocument &document,
                       const DOM_Element &element, QRVDRegion region) {
  // The name is read after the Partition, so the attribute of the element decides, whatever the
  // reading of the Partition has put there. The region joins the result only when both have
  // succeeded.
  short rc = result.readPartitionXML(document, getFirstElementChildNamed(u"Partition", element), region);
  if (rc >= 0) rc = requireAttribute(document, element, "name", region.name);
  return rc < 0 ? rc : result.addRegion(std::move(region));
}

}  // namespace

// ---- The model --------------------------------------------------------------------------------------------

short QRVDPredictionResult::saveResults(QRVUXMLostream &out) const {
  return writeDocument(out, {.withSettings = false});
}

short QRVDPredictionResult::saveResultsXMLFile(const QRVString &fileName) const {
  // The file gets the same document as a stream does, since both go through saveResults; only the
  // precision is set here.
  return qrvWriteXMLFile(fileName, cvQRVFullPrecision, [this](auto &out) { return saveResults(out); });
}

short QRVDPredictionResult::writeModelElement(QRVUXMLostream &out) const {
  out.startElem("RBFModel");
  if (!getName().isEmpty()) out.writeAttr("modelName", getName().view());
  out.writeAttr("meanPredictedValue", getMeanOfPredictedField());
  const auto isConstant = [](const QRVDRegion *region) { return region->type == QRV_CONSTANT_REGION; };
  out.writeAttr("hasConstantRegions", std::ranges::any_of(getRegions(), isConstant));
  writeMiningSchema(out);
  if (const short rc = writeModelStats(out); rc < 0) return rc;
  saveRegionsXML(out);

  // The first discrete field with the usage QRV_PREDICTED decides. If there is none, or if it is
  // numeric, the element is left out, which loadResultXML accepts.
  const auto predicted = std::ranges::find(ivDiscreteFields, QRV_PREDICTED, &QRVDUsedField<QRVField>::usage);
  if (predicted != ivDiscreteFields.end() && !predicted->field->isNumeric()) {
    const std::vector<QRVString> values = predicted->field->getAllStringValues();
    out.startElem("categoricalPredictedValues");
    // The told number can differ from the values that the field knows. With 5 told and 3 known, 3
    // are written; a number below 0 writes none. This keeps the index in the lambda within the
    // values.
    qrvWriteArrayXML(out, std::clamp(getNbOfPredictedValues(), 0L, std::ssize(values)),
                     [&values](long i) { return values[i]; });
    out.endElem("categoricalPredictedValues");
  }
  out.endElem("RBFModel");
  return 0;
}

short QRVDPredictionResult::loadResultXML(const QRVDMemData &data, const QRVLangContext *context) {
  QRVDOMDocument document;
  short rc = QRVDOMDocument::parseDocument(data, context ? *context : QRVLangContext(), document);
  if (rc < 0) return rc;
  // Comes only after the parsing, so a document that cannot be parsed leaves the values told
  // earlier untouched. All that is told further down must come after this call, or it would be
  // forgotten again.
  forgetTold();
  if (rc = readDataDictionaryMiningSchemaModelStats(document); rc < 0) return rc;
  setResultType(QRV_RBF_PREDICTION);

  const DOM_Element model = document.getUniqueElementByTagName("RBFModel");
  if (!model) return XWrongType(QRV_ERROR, model, "RBFModel");
  updateName(getAttributeText(model, u"modelName", document));
  // The outcome of qrvReadReal is not tested: unless it sets a mean, 0 is told and the loading
  // goes on.
  double mean = 0;
  qrvReadReal(document, model, "meanPredictedValue", mean);
  ivMeanOfPredictedField.tell(mean);
  if (rc = readRegionsXML(document); rc < 0) return rc;

  // The element may be absent, but once it is there its Array must be readable. With the items
  // red, green and blue the number told below is 3.
  if (const DOM_Element element = document.getUniqueElementByTagName("categoricalPredictedValues")) {
    auto values = requireArray<QRVString>(document, element, "categoricalPredictedValues");
    if (!values) return QRV_ERROR;
    ivPredictedValues = std::move(*values);
  }
  ivNbOfPredictedValues.tell(std::ssize(ivPredictedValues));

  // What the document does not tell.
  numberActiveFields();
  ivErrors.tell({-1, -1, -1, -1});
  ivAccuracy.tell(0);
  ivUseMode.tell(QRV_APPLY_MODE);
  ivVersionNumber.tell(cvVersion);
  return 0;
}

// The usage of an active field becomes its first place among the coordinates of a centre: numbers have one,
// categories one for each value.
void QRVDPredictionResult::numberActiveFields() {
  // The places run on from the continuous to the discrete fields. Two active numbers, then active
  // categories with 3 values and another active field get 0, 1, 2 and 5. Fields that are not
  // active keep their usage and take no place. The fields must have been read from the document
  // before this, and afterwards the usage of an active field is a place and no longer a role.
  long next = 0;
  const auto number = [&next](auto &fields) {
    for (auto &[field, usage] : fields) {
      if (usage != QRV_ACTIVE) continue;
      usage = static_cast<QRV_FieldUsage>(next);
      // A negative number of values counts as 0, so that the places never run backwards.
      next += field->isNumeric() ? 1 : std::max(0L, field->getNbValues());
    }
  };
  number(ivContinuousFields);
  number(ivDiscreteFields);
}

// ---- Regions ----------------------------------------------------------------------------------------------

void QRVDPredictionResult::saveRegionsXML(QRVUXMLostream &out) const {
  for (const QRVDRegion *region : getRegions()) {
    // saveQuantilesXML writes these. Here they would get no type attribute, as the table has no
    // word for them, and readRegionsXML would refuse them.
    if (region->type == QRV_QUANTILE_REGION) continue;
    out.startElem("Region");
    out.writeAttr("name", region->name.view());
    out.writeAttr("parentName", region->parentName.view());
    out.writeAttr("position", positionOf(region->name));
    // A region without a type has no word in the table either. It is written as BRANCH to be
    // readable, and therefore comes back as QRV_BRANCH_REGION.
    const QRV_RegionType shown = region->type == QRV_NO_REGION_TYPE ? QRV_BRANCH_REGION : region->type;
    for (const auto &[type, word] : cvRegionTypes)
      if (type == shown) out.writeAttr("type", word);
    out.writeAttr("weight", region->weight);
    out.writeAttr("isConstant", region->type == QRV_CONSTANT_REGION);
    for (const auto &[element, member] : cvRegionArrays) {
      const std::vector<double> &numbers = region->*member;
      // Written for an empty list too, because readRegionsXML demands all three elements.
      out.startElem(element);
      qrvWriteArrayXML(out, std::ssize(numbers), [&numbers](long i) { return numbers[i]; });
      out.endElem(element);
    }
    savePartitionXML(out, *region);
    out.endElem("Region");
  }
}

short QRVDPredictionResult::readRegionsXML(const QRVDOMDocument &document) {
  // The regions are added in the order of the document. One that is refused ends the reading, and
  // those before it stay added.
  const DOM_NodeList elements = document.getDOMDocumentElement().getElementsByTagName(u"Region");
  for (const DOM_Element &element : elements) {
    QRVDRegion region;
    const QRVString typeWord = getAttributeText(element, u"type", document);
    for (const auto &[type, word] : cvRegionTypes)
      if (typeWord == word) region.type = type;
    // A word outside the table sets nothing, so the region still has the type it was made with.
    // The check relies on that being QRV_NO_REGION_TYPE.
    if (region.type == QRV_NO_REGION_TYPE) return refuseAttribute(document, element, "type");
    if (requireAttribute(document, element, "parentName", region.parentName) < 0) return QRV_ERROR;
    if (requireAttribute(document, element, "weight", region.weight) < 0) return QRV_ERROR;
    for (const auto &[name, member] : cvRegionArrays) {
      DOM_Element child;
      document.getFirstElementChildWithName(element, name, child);
      // The child is still null when there is no such element; requireArray then raises the error
      // under this name.
      Numbers numbers = requireArray<double>(document, child, name);
      if (!numbers) return QRV_ERROR;
      region.*member = std::move(*numbers);
    }
    if (const short rc = addWithPartition(*this, document, element, std::move(region)); rc < 0) return rc;
  }
  // A model needs at least one Region, so finding none is an error and not an empty result.
  return elements.empty() ? XWrongType(QRV_ERROR, {}, "Region") : 0;
}

// ---- Quantiles --------------------------------------------------------------------------------------------

void QRVDPredictionResult::saveQuantilesXML(QRVUXMLostream &out) const {
  for (const QRVDRegion *region : getQuantileRegions()) {
    out.startElem("QuantileRegion");
    out.writeAttr("name", region->name.view());
    out.startElem("RBFErrors");
    for (const auto &[attribute, error] : cvErrors) out.writeAttr(attribute, region->getErrors().*error);
    out.endElem("RBFErrors");
    savePartitionXML(out, *region);
    out.endElem("QuantileRegion");
  }
}

short QRVDPredictionResult::readQuantilesXML(const QRVDOMDocument &document) {
  const auto read = [&document](const DOM_Element &element, const char *name, Numbers &numbers) {
    const Numbers found = requireArray<double>(document, element, name);
    // The member is replaced only by an array that was read; after a failure it keeps its old
    // numbers.
    if (found) numbers = found;
    return found.has_value();
  };
  const DOM_Element labels = document.getUniqueElementByTagName("QuantileLabels");
  // Without labels the document counts as one without quantiles, and nothing more is looked for.
  // With them, QuantileValues and at least one QuantileRegion become compulsory.
  if (!labels) return 0;
  if (!read(labels, "QuantileLabels", ivQuantileLabels)) return QRV_ERROR;
  if (!read(document.getUniqueElementByTagName("QuantileValues"), "QuantileValues", ivQuantiles))
    return QRV_ERROR;

  const DOM_NodeList elements = document.getDOMDocumentElement().getElementsByTagName(u"QuantileRegion");
  for (const DOM_Element &element : elements) {
    Errors errors;
    const DOM_Element figures = getFirstElementChildNamed(u"RBFErrors", element);
    if (!figures) return XWrongType(QRV_ERROR, figures, "RBFErrors");
    for (const auto &[attribute, error] : cvErrors)
      if (requireAttribute(document, figures, attribute, errors.*error) < 0) return QRV_ERROR;
    QRVDRegion region({}, QRV_QUANTILE_REGION);
    // A QuantileRegion has no weight attribute, so the weight is fixed here instead of being read.
    region.weight = 0;
    region.setErrors(errors);
    if (const short rc = addWithPartition(*this, document, element, std::move(region)); rc < 0) return rc;
  }
  return elements.empty() ? XWrongType(QRV_ERROR, {}, "QuantileRegion") : 0;
}
