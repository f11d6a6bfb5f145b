// What the PMML documents of all results have in common:
//
//   <PMML version="2.0">
//    <Header/>              whose document it is
//    <MiningBuildTask/>     the task, as text
//    <DataDictionary/>      the fields, their values, and a taxonomy of these
//    <ClusteringModel>      or any other
//     <MiningSchema/>       what the model uses the fields for
//     <ModelStats/>         the statistics of all records by field
//     ...
#include <algorithm>

#include "QRVDResult.h"
#include "QRVDStatisticsXML.h"
#include "QRVDTaxonomyPath.h"
#include "QRVMsg.h"
#include "QRVNumber.h"

namespace {

// XML has no place for most control characters, nor for U+FFFE and U+FFFF: a document with them could not be
// read again.
short checkText(const QRVString &text, bool mayHaveLineEnds) {
  const auto isAllowed = [&](char16_t unit) {
    if (unit == '\n') return mayHaveLineEnds;
    return unit == '\t' || unit == '\r' || (unit >= ' ' && unit < 0xFFFE);
  };
  if (std::ranges::all_of(text.asUTF16(), isAllowed)) return 0;
  return QRVDResult::exceptionMessageNL(text);
}

}  // namespace

short QRVDResult::writeDocument(QRVUXMLostream &out, const DocumentForm &form) const {
  if (const short rc = startDocument(out, form); rc < 0) return rc;
  const short modelRc = writeModelElement(out);
  if (modelRc < 0) return modelRc;
  const short rc = endDocument(out);
  return rc != 0 ? rc : modelRc;
}

short QRVDResult::startDocument(QRVUXMLostream &out, const DocumentForm &form) const {
  if (const short rc = checkText(ivName, true); rc < 0) return rc;
  out.writeXMLdecl();
  out.startElem("PMML");
  out.writeAttr("version", "2.0");
  writePMMLHeader(out, form.applicationVersion);
  if (form.withSettings) writeSettings(out);
  return writeDataDictionary(out, form.withValues);
}

short QRVDResult::endDocument(QRVUXMLostream &out) const {
  const short rc = writePMMLFooterExtensions(out);
  out.endElem("PMML");
  out.flushPendingStuff();
  return out.hasFailed() ? short{QRV_ERROR} : rc;
}

void QRVDResult::writePMMLHeader(QRVUXMLostream &out, double applicationVersion) const {
  out.startElem("Header");
  out.writeAttr("copyright", cvCopyright);
  out.startElem("Application");
  out.writeAttr("name", cvApplication);
  out.writeAttr("version", qrvRealToStringC(applicationVersion));
  out.endElem("Application");
  out.endElem("Header");
}

short QRVDResult::writeSettings(QRVUXMLostream &out) const {
  if (!ivMiningSettings.startsWith("<")) return 1;
  out.startElem("MiningBuildTask");
  out.startElem("Extension");
  out.writePCDATA(ivMiningSettings.view());
  out.endElem("Extension");
  out.endElem("MiningBuildTask");
  return 0;
}

// ---- DataDictionary ---------------------------------------------------------------------------------------

namespace {

// By names and values a model finds its data again: they hold no line ends.
short writeKey(QRVUXMLostream &out, std::string_view name, const QRVString &key) {
  if (const short rc = checkText(key, false); rc < 0) return rc;
  out.writeAttr(name, key.view());
  return 0;
}

short writeValues(QRVUXMLostream &out, const QRVField &field) {
  const std::vector<QRVString> values = field.getAllStringValues(),
                               descriptions = field.getAllDescriptionsOnly();
  for (size_t i = 0; i < values.size(); ++i) {
    out.startElem("Value");
    short rc = writeKey(out, "value", values[i]);
    if (rc >= 0 && !descriptions.empty()) rc = writeKey(out, "displayValue", descriptions[i]);
    if (rc < 0) return rc;
    out.endElem("Value");
  }
  return 0;
}

void writeInterval(QRVUXMLostream &out, std::optional<double> left, std::optional<double> right) {
  out.startElem("Interval");
  out.writeAttr("closure", left ? "closedOpen" : "openOpen");
  if (left) out.writeAttr("leftMargin", *left);
  if (right) out.writeAttr("rightMargin", *right);
  out.endElem("Interval");
}

// Null for a field of categories.
const QRVNumericField *asNumeric(const QRVField &field) {
  return field.isNumeric() ? static_cast<const QRVNumericField *>(&field) : nullptr;
}

constexpr const char *cvTaxonomyName = "0";  // a result has one at most

short writeDataField(QRVUXMLostream &out, const QRVField &field, bool withValues, bool hasTaxonomy) {
  const QRVNumericField *numeric = asNumeric(field);
  const bool isCyclic = numeric && numeric->getCycleLength() != 0;
  out.startElem("DataField");
  short rc = writeKey(out, "name", field.getName());
  if (rc >= 0) rc = writeKey(out, "displayName", field.getDisplayName());
  if (rc < 0) return rc;
  out.writeAttr("optype", numeric ? "continuous" : "categorical");
  if (isCyclic) out.writeAttr("isCyclic", "1");
  if (field.getFieldType() != QRV_CONTINUOUS) {
    if (hasTaxonomy) out.writeAttr("taxonomy", cvTaxonomyName);
    if (withValues) rc = writeValues(out, field);
    if (rc < 0) return rc;
  } else if (isCyclic) {
    const double begin = numeric->getCycleBegin();
    writeInterval(out, begin, begin + numeric->getCycleLength());
  }
  out.endElem("DataField");
  return 0;
}

// The document only tells where the taxonomy lies.
void writeTaxonomy(QRVUXMLostream &out, const std::vector<const QRVDTaxonomyPath *> &paths) {
  out.startElem("Taxonomy");
  out.writeAttr("name", cvTaxonomyName);
  for (const QRVDTaxonomyPath *path : paths) {
    out.startElem("ChildParent");
    out.writeAttr("childField", path->getLevels()[0].field->getName().view());
    out.writeAttr("parentField", path->getLevels()[1].field->getName().view());
    if (path->isRecursive()) out.writeAttr("isRecursive", "yes");
    out.startElem("TableLocator");
    out.startElem("Extension");
    out.writePCDATA(path->getSource().getLocator().view());
    out.endElem("Extension");
    out.endElem("TableLocator");
    out.endElem("ChildParent");
  }
  out.endElem("Taxonomy");
}

}  // namespace

short QRVDResult::writeDataDictionary(QRVUXMLostream &out, bool withValues) const {
  out.startElem("DataDictionary");
  if (out.hasFailed()) return QRV_ERROR;
  out.writeAttr("numberOfFields", ivDiscreteFields.size() + ivContinuousFields.size());
  for (const auto &[field, usage] : getFields()) {
    const bool hasTaxonomy = !ivTaxonomyPaths.empty() && qrvIsActive(usage);
    if (const short rc = writeDataField(out, *field, withValues, hasTaxonomy); rc < 0) return rc;
  }
  if (!ivTaxonomyPaths.empty()) writeTaxonomy(out, ivTaxonomyPaths);
  out.endElem("DataDictionary");
  return 0;
}

// ---- MiningSchema -----------------------------------------------------------------------------------------

namespace {

const char *usageType(QRV_FieldUsage usage, QRV_ResultType type) {
  switch (usage) {
    case QRV_ACTIVE:
    case QRV_TRANSACTION:
      return nullptr;
    case QRV_SUPPLEMENTARY:
      return "supplementary";
    case QRV_GROUP:
      return type == QRV_RBF_PREDICTION ? "supplementary" : "group";
    case QRV_PREDICTED:
    case QRV_PREDICTED_CLASS:
      return "predicted";
  }
  return nullptr;
}

// The fields of a list are treated alike as a rule: one warning tells of a treatment that PMML lacks.
void writeOutlierTreatment(QRVUXMLostream &out, QRV_OutlierTreatment treatment, bool isFirstField) {
  if (treatment == QRV_AS_MISSING) out.writeAttr("outliers", "asMissingValues");
  if (treatment == QRV_AS_EXTREME) out.writeAttr("outliers", "asExtremeValues");
  if (treatment == QRV_INCREASING_BUCKET && isFirstField)
    QRVMsg::exception(QRV_WARNING, QRV_DATA_ACCESS, 2536, {"increasingBucket"});
}

// The range beyond which values are outliers: for continuous values that of the histogram, but a neural net
// scales its input by the field's own limits.
void writeRange(QRVUXMLostream &out, const QRVNumericField &field, QRV_ResultType type) {
  const bool isNeural = qrvIsNeuralClassification(type) || qrvIsNeuralPrediction(type);
  const QRVContinuousStatistics *histogram = isNeural ? nullptr : field.getContStatistics();
  const double low = histogram ? histogram->getLowestLimit() : field.getLowerLimit();
  const double high = histogram ? histogram->getHighestLimit() : field.getUpperLimit();
  if (low >= high) return;
  out.writeAttr("lowValue", low);
  out.writeAttr("highValue", high);
}

}  // namespace

void QRVDResult::writeMiningSchema(QRVUXMLostream &out) const {
  const auto writeFields = [&](const auto &fields) {
    bool isFirst = true;
    for (const auto &[field, usage] : fields) {
      out.startElem("MiningField");
      out.writeAttr("name", field->getName().view());
      if (const char *word = usageType(usage, ivResultType)) out.writeAttr("usageType", word);
      if (const QRVNumericField *numeric = asNumeric(*field)) {
        if (qrvIsActive(usage))
          writeOutlierTreatment(out, numeric->getOutlierTreatment(), std::exchange(isFirst, false));
        writeRange(out, *numeric, ivResultType);
      }
      if (const auto &replacement = field->getReplacementOfMissingValues()) {
        out.writeAttr("missingValueTreatment", "asValue");
        out.writeAttr("missingValueReplacement", replacement->view());
      }
      out.endElem("MiningField");
    }
  };
  out.startElem("MiningSchema");
  writeFields(ivDiscreteFields);
  writeFields(ivContinuousFields);
  out.endElem("MiningSchema");
}

// ---- ModelStats -------------------------------------------------------------------------------------------

namespace {

void writeStatistics(QRVUXMLostream &out, const QRVField &field) {
  const QRVDiscreteStatistics &statistics = *field.getDiscrStatistics();
  writeAggregateXML(out, statistics);
  out.startElem("DiscrStats");
  qrvWriteValuesXML(out, statistics, field.getNbValues());
  out.endElem("DiscrStats");
}

void writeStatistics(QRVUXMLostream &out, const QRVContinuousStatistics &statistics) {
  writeAggregateXML(out, statistics);
  out.startElem("ContStats");
  out.writeAttr("totalValuesSum", statistics.getValuesSum());
  out.writeAttr("totalSquaresSum", statistics.getSquaresSum());
  const long last = statistics.getNbBuckets() + 1;
  writeInterval(out, {}, statistics.getBucket(0).upperLimit);
  for (long number = 1; number < last; ++number) {
    const QRVContinuousStatistics::Bucket bucket = statistics.getBucket(number);
    writeInterval(out, bucket.lowerLimit, bucket.upperLimit);
  }
  writeInterval(out, statistics.getBucket(last).lowerLimit, {});
  qrvWriteValuesXML(out, statistics);
  out.endElem("ContStats");
}

}  // namespace

short QRVDResult::writeModelStats(QRVUXMLostream &out) const {
  if (!basicStatsComplete(true)) return QRV_ERROR;
  out.startElem("ModelStats");
  const auto write = [&out](const QRVField &field, const auto &statistics) {
    out.startElem("UnivariateStats");
    out.writeAttr("field", field.getName().view());
    writeStatistics(out, statistics);
    out.endElem("UnivariateStats");
  };
  for (const auto &[field, usage] : ivDiscreteFields) write(*field, *field);
  for (const auto &[field, usage] : ivContinuousFields) write(*field, *field->getContStatistics());
  out.endElem("ModelStats");
  return 0;
}
