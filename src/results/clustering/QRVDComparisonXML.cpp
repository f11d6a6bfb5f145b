// How a clustering compares records, written and read: as a whole, and by each field that is mined.
//
//   <ComparisonMeasure kind="similarity"><cityBlock/></ComparisonMeasure>
//   <ClusteringField field="AGE" fieldWeight="2" similarityScale="7.5" compareFunction="gaussSim" x-quality="0.5"/>
//   <ClusteringField field="JOB" compareFunction="table" x-weightingType="prob">
//    <Comparisons><Matrix/></Comparisons>           how similar its values are
//   </ClusteringField>
#include <algorithm>
#include <cmath>

#include "QRVDClusteringXML.h"
#include "QRVDMatrixXML.h"
#include "QRVMessages.h"

// ---- ComparisonMeasure ------------------------------------------------------------------------------------

void QRVDClusteringResult::saveComparisonMeasure(QRVUXMLostream &out) const {
  // A result that is of neither kind has no words for its measure, so it gets no element at all.
  const QRVDClusteringKind *kind = qrvClusteringKindOf(getResultType());
  if (!kind) return;
  out.startElem("ComparisonMeasure");
  out.writeAttr("kind", kind->comparison);
  out.startElem(kind->measure);
  out.endElem(kind->measure);
  out.endElem("ComparisonMeasure");
}

// A missing element, kind or measure is an error. Words that do not suit the model class only give
// a warning, and the clustering is read on by its class, not by these words.
short QRVDClusteringResult::readComparisonMeasure(const QRVDOMDocument &document, const DOM_Element &model) {
  if (!document.elementHasTagName(model, "ClusteringModel")) return QRV_ERROR;
  const DOM_Element element = getFirstElementChildNamed(u"ComparisonMeasure", model);
  if (!element) return XWrongType(QRV_ERROR, element, "ComparisonMeasure");
  QRVString comparison;
  if (document.getAttributeValue(element, "kind", comparison) < 0)
    return qrvRefuse(msg::attributeMissing, {"kind", "ComparisonMeasure"});
  // The attribute is optional, so the return code is ignored. The value serves each
  // ClusteringField that names no compare function itself.
  document.getAttributeValue(element, "compareFunction", ivDefaultCompareFunction);
  DOM_Element child;
  if (document.getFirstElementChildWithoutName(element, "Extension", child) < 0)
    return XWrongType(QRV_ERROR, child, cvQRVDemographic.measure);

  const QRVDClusteringKind *kind = qrvClusteringKindOf(getResultType());
  const QRVString measure = document.DOMStringToQRVString(child.getNodeName());
  short rc = 0;
  // Both checks may warn. The code returned is then that of the second, as it overwrites the
  // first.
  if (kind && comparison != kind->comparison)
    rc = qrvWarn(msg::comparisonKindDoesNotSuit, {comparison, kind->modelClass, kind->comparison});
  if (kind && measure != kind->measure)
    rc = qrvWarn(msg::comparisonMeasureDoesNotSuit, {measure, kind->measure});
  return rc;
}

// ---- ClusteringField --------------------------------------------------------------------------------------

namespace {

// The compare function of a discrete field that has a matrix of similarities.
constexpr const char *cvCompareByTable = "table";

// Writer and reader share this table, so a word changed here changes for both. QRV_NO_WEIGHTING
// has no entry: a field without weighting is written without the attribute, and an unknown word
// leaves the weighting as it is.
constexpr std::pair<QRV_WeightingType, const char *> cvWeightings[] = {
    {QRV_LOG, "info"}, {QRV_PROB, "prob"}, {QRV_COMP_LOG, "compInfo"}, {QRV_COMP_PROB, "compProb"}};

// The order of the tests matters. A neural result has "absDiff" for each field, even one with
// similarities. In a demographic result similarities give "table", ahead of "gaussSim" for numbers
// and "equal" for texts. Null means that the attribute is left out.
const char *compareFunction(QRV_ResultType type, const QRVField &field, const QRVDClusteringField &use) {
  if (qrvIsNeuralClustering(type)) return cvQRVNeural.forNumbers;  // its texts are coordinates, too
  if (!qrvIsDemographic(type)) return nullptr;
  if (use.similarities) return cvCompareByTable;
  return field.isNumeric() ? cvQRVDemographic.forNumbers : cvQRVDemographic.forTexts;
}

// Nothing when the attribute is absent or -1. Of a text that is no number, what it begins with counts.
std::optional<double> readSetting(const QRVDOMDocument &document, const DOM_Element &element,
                                  const char *name) {
  // An absent setting differs from one of 0: a fieldWeight of "0" is returned as 0 and replaces
  // the weight.
  double value = -1;
  document.getAttributeValue(element, name, value);
  return value != -1 && std::isfinite(value) ? std::optional(value) : std::nullopt;
}

// Gives a warning at most; the function named in the document is not stored. The kind must be one
// of the two constants itself and not a copy, because its address tells whether it is the neural
// one.
void checkCompareFunction(const QRVString &function, const QRVField &field, const QRVDClusteringKind &kind) {
  const char *expected = field.isNumeric() ? kind.forNumbers : kind.forTexts;
  // For a text field of a neural model "delta" is expected, but compareFunction writes "absDiff"
  // there. Without this exception the system's own documents would give warnings.
  const bool isAsWritten = &kind == &cvQRVNeural && function == kind.forNumbers;  // for texts, too
  if (function != expected && !isAsWritten)
    qrvWarn(msg::compareFunctionDoesNotSuit, {function, field.getName(), expected});
}

// The similarities of the field's values; nothing, after a warning, when they cannot be used.
std::optional<QRVDSymmMatrix<double>> readValueSimilarities(const QRVDOMDocument &document,
                                                            const DOM_Element &element,
                                                            const QRVField &field) {
  const DOM_Element comparisons = getFirstElementChildNamed(u"Comparisons", element);
  const DOM_Element cells = getFirstElementChildNamed(u"Matrix", comparisons);
  if (!cells) {
    // Names the outermost element that is missing: "Comparisons" if there is none, or else the
    // "Matrix" within it.
    XWrongType(QRV_WARNING, {}, comparisons ? "Matrix" : "Comparisons");
    return {};
  }
  // The matrix needs a row for each value of the field. For a field of 4 values, one of 3 rows is
  // dropped with a warning, and the field is read on without similarities.
  auto matrix = qrvReadSimilaritiesXML(document, cells, field.getNbValues());
  if (matrix && matrix->getNbRows() == field.getNbValues()) return matrix;
  qrvWarn(msg::similarityMatrixNotReadable, {field.getName()});
  return {};
}

}  // namespace

// Supplementary fields take no part in the comparison and get no element.
void QRVDClusteringResult::saveClusteringFields(QRVUXMLostream &out) const {
  for (const auto &[field, usage] : getFields())
    if (usage != QRV_SUPPLEMENTARY) saveClusteringField(out, *field);
}

void QRVDClusteringResult::saveClusteringField(QRVUXMLostream &out, const QRVField &field) const {
  const QRVDClusteringField &use = getClusteringField(field);

  out.startElem("ClusteringField");
  out.writeAttr("field", field.getName().view());
  if (use.weight) out.writeAttr("fieldWeight", *use.weight);
  if (use.distanceUnit) out.writeAttr("similarityScale", *use.distanceUnit);
  // Null, for a result of neither kind, leaves the attribute out.
  if (const char *function = compareFunction(getResultType(), field, use))
    out.writeAttr("compareFunction", function);
  for (const auto &[type, word] : cvWeightings)
    if (use.valueWeighting == type) out.writeAttr("x-weightingType", word);
  qrvWriteQualityXML(out, use.quality);
  if (use.similarities) {
    out.startElem("Comparisons");
    saveXML(*use.similarities, out);
    out.endElem("Comparisons");
  }
  out.endElem("ClusteringField");
}

short QRVDClusteringResult::readClusteringFields(const QRVDOMDocument &document, const DOM_Element &model) {
  if (!document.elementHasTagName(model, "ClusteringModel")) return QRV_ERROR;
  // This DOM call finds descendants at any depth, not just the children of the model.
  const DOM_NodeList elements = model.getElementsByTagName(u"ClusteringField");
  long described = 0;
  for (size_t i = 0; i < elements.size(); ++i) {
    QRVString name;
    if (document.getAttributeValue(elements[i], "field", name) < 0)
      return qrvRefuse(msg::attributeMissing, {"field", "ClusteringField", i});
    if (const QRVField *field = findFieldByName(name)) {
      readClusteringField(document, elements[i], *field);
      ++described;
    } else {
      // The code is dropped on purpose, so that the message is given and the next element is still
      // read.
      qrvRefuse(msg::noFieldInModel, {name});  // whether the model can do without shows below
    }
  }
  // Only a demographic clustering needs its active fields described. With 3 active fields and 2
  // elements that were matched it is refused, while a neural one with the same elements is
  // accepted.
  const long active = std::ranges::count_if(getFields(), qrvIsActive, &QRVDUsedField<QRVField>::usage);
  if (qrvIsDemographic(getResultType()) && described < active)
    return XWrongType(QRV_ERROR, {}, "ClusteringField");
  return 0;
}

// Settings that the element lacks keep the value they had. The scale is taken for numeric fields
// only, as a distance between texts has no unit.
void QRVDClusteringResult::readClusteringField(const QRVDOMDocument &document, const DOM_Element &element,
                                               const QRVField &field) {
  QRVDClusteringField &use = getClusteringField(field);
  if (const auto weight = readSetting(document, element, "fieldWeight")) use.weight = weight;
  if (const auto scale = readSetting(document, element, "similarityScale"); scale && field.isNumeric())
    use.distanceUnit = scale;
  use.quality = readSetting(document, element, "x-quality").value_or(use.quality);
  const QRVString weighting = getAttributeText(element, u"x-weightingType", document);
  for (const auto &[type, word] : cvWeightings)
    if (weighting == word) use.valueWeighting = type;

  // The field's own function goes before the default of the ComparisonMeasure. With no attribute
  // and a default of "equal", the method goes on with "equal"; it returns here only when neither
  // names a function.
  QRVString function = ivDefaultCompareFunction;
  if (document.getAttributeValue(element, "compareFunction", function) < 0 && function.isEmpty()) return;
  // For a continuous field "table" falls through to the check, which warns, since no kind expects
  // that word.
  if (function == cvCompareByTable && field.getFieldType() != QRV_CONTINUOUS) {
    if (auto matrix = readValueSimilarities(document, element, field)) use.similarities = std::move(matrix);
  } else if (const QRVDClusteringKind *kind = qrvClusteringKindOf(getResultType())) {
    checkCompareFunction(function, field, *kind);
  }
}
