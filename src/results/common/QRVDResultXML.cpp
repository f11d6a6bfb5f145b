// What the PMML documents of all results have in common:
//
//   <PMML version="2.0">
//    <Header/>              whose document it is
//    <MiningBuildTask/>     the task, as text
//    <DataDictionary/>      the fields and their values
//    <ClusteringModel>      or any other
//     <MiningSchema/>       what the model uses the fields for
//     <ModelStats/>         the statistics of all records by field
//     ...
#include <algorithm>

#include "QRVDResult.h"
#include "QRVDStatisticsXML.h"
#include "QRVMsg.h"

namespace {

// XML has no place for most control characters, nor for U+FFFE and U+FFFF: a document with them could not be
// read again.
short checkText(const QRVString &text, bool mayHaveLineEnds) {
  const auto isAllowed = [&](char16_t unit) {
    if (unit == '\n') return mayHaveLineEnds;
    return unit == '\t' || unit == '\r' || (unit >= ' ' && unit < 0xFFFE);
  };
  if (std::ranges::all_of(text.asUTF16(), isAllowed)) return 0;
  return QRVMsg::exception(QRV_ERROR, QRV_DATA_ACCESS, 2213, {text});
}

}  // namespace

short QRVDResult::saveResults(QRVUXMLostream &out) const {
  if (const short rc = checkText(ivName, true); rc < 0) return rc;
  out.writeXMLdecl();
  out.startElem("PMML");
  out.writeAttr("version", "2.0");
  writeHeader(out);
  writeSettings(out);
  if (const short rc = writeDataDictionary(out); rc < 0) return rc;
  if (const short rc = saveModelXML(out); rc < 0) return rc;
  out.endElem("PMML");
  out.flushPendingStuff();
  return out.hasFailed() ? -2 : 0;
}

void QRVDResult::writeHeader(QRVUXMLostream &out) const {
  out.startElem("Header");
  out.writeAttr("copyright", cvCopyright);
  out.startElem("Application");
  out.writeAttr("name", cvApplication);
  out.writeAttr("version", "8.1");
  out.endElem("Application");
  out.endElem("Header");
}

void QRVDResult::writeSettings(QRVUXMLostream &out) const {
  if (!ivMiningSettings.startsWith("<")) return;
  out.startElem("MiningBuildTask");
  out.startElem("Extension");
  out.writePCDATA(ivMiningSettings.view());
  out.endElem("Extension");
  out.endElem("MiningBuildTask");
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

short writeDataField(QRVUXMLostream &out, const QRVField &field) {
  const QRVNumericField *numeric = asNumeric(field);
  const bool isCyclic = numeric && numeric->getCycleLength() != 0;
  out.startElem("DataField");
  short rc = writeKey(out, "name", field.getName());
  if (rc >= 0) rc = writeKey(out, "displayName", field.getDisplayName());
  if (rc < 0) return rc;
  out.writeAttr("optype", numeric ? "continuous" : "categorical");
  if (isCyclic) out.writeAttr("isCyclic", "1");
  if (field.getFieldType() != QRV_CONTINUOUS) {
    if (rc = writeValues(out, field); rc < 0) return rc;
  } else if (isCyclic) {
    const double begin = numeric->getCycleBegin();
    writeInterval(out, begin, begin + numeric->getCycleLength());
  }
  out.endElem("DataField");
  return 0;
}

}  // namespace

short QRVDResult::writeDataDictionary(QRVUXMLostream &out) const {
  out.startElem("DataDictionary");
  out.writeAttr("numberOfFields", ivDiscreteFields.size() + ivContinuousFields.size());
  for (const auto &[field, usage] : getFields())
    if (const short rc = writeDataField(out, *field); rc < 0) return rc;
  out.endElem("DataDictionary");
  return 0;
}

// ---- MiningSchema -----------------------------------------------------------------------------------------

namespace {

const char *usageType(QRV_FieldUsage usage) {
  switch (usage) {
    case QRV_ACTIVE:
      return nullptr;
    case QRV_SUPPLEMENTARY:
      return "supplementary";
    case QRV_GROUP:
      return "group";
    case QRV_PREDICTED:
    case QRV_PREDICTED_CLASS:
      return "predicted";
  }
  return nullptr;
}

const char *outliers(QRV_OutlierTreatment treatment) {
  switch (treatment) {
    case QRV_AS_IS:
      return nullptr;
    case QRV_AS_MISSING:
      return "asMissingValues";
    case QRV_AS_EXTREME:
      return "asExtremeValues";
  }
  return nullptr;
}

// The range beyond which values are outliers: for continuous values that of the histogram.
void writeRange(QRVUXMLostream &out, const QRVNumericField &field) {
  const QRVContinuousStatistics *histogram = field.getContStatistics();
  const double low = histogram ? histogram->getLowestLimit() : field.getLowerLimit();
  const double high = histogram ? histogram->getHighestLimit() : field.getUpperLimit();
  if (low >= high) return;
  out.writeAttr("lowValue", low);
  out.writeAttr("highValue", high);
}

}  // namespace

void QRVDResult::writeMiningSchema(QRVUXMLostream &out) const {
  const auto writeIfAny = [&out](const char *name, const char *value) {
    if (value) out.writeAttr(name, value);
  };
  out.startElem("MiningSchema");
  for (const auto &[field, usage] : getFields()) {
    out.startElem("MiningField");
    out.writeAttr("name", field->getName().view());
    writeIfAny("usageType", usageType(usage));
    if (const QRVNumericField *numeric = asNumeric(*field)) {
      if (usage == QRV_ACTIVE) writeIfAny("outliers", outliers(numeric->getOutlierTreatment()));
      writeRange(out, *numeric);
    }
    if (const auto &replacement = field->getReplacementOfMissingValues()) {
      out.writeAttr("missingValueTreatment", "asValue");
      out.writeAttr("missingValueReplacement", replacement->view());
    }
    out.endElem("MiningField");
  }
  out.endElem("MiningSchema");
}

// ---- ModelStats -------------------------------------------------------------------------------------------

namespace {

void writeStatistics(QRVUXMLostream &out, const QRVField &field) {
  const QRVDiscreteStatistics &statistics = *field.getDiscrStatistics();
  qrvWriteAggregateXML(out, statistics);
  out.startElem("DiscrStats");
  qrvWriteValuesXML(out, statistics, field.getNbValues());
  out.endElem("DiscrStats");
}

void writeStatistics(QRVUXMLostream &out, const QRVContinuousStatistics &statistics) {
  qrvWriteAggregateXML(out, statistics);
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
  if (const QRVField *field = findFieldWithoutStatistics())
    return QRVMsg::exception(QRV_ERROR, QRV_DATA_ACCESS, 2025, {ivName, field->getName()});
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
