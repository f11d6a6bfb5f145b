// Reads the sections that the PMML documents of all results have in common; QRVDResultXML.cpp writes them.
#include <algorithm>

#include "QRVDReadXML.h"
#include "QRVDResult.h"
#include "QRVMsg.h"

namespace {

// It writes no models of its own, but hands ours on.
constexpr std::u16string_view scoringApplication = u"VYK Veldrin Scoring";

// Tests the node type before the name and compares the whole name, so a longer name that merely
// starts the same does not match.
bool isNamed(const DOM_Element &element, std::u16string_view name) {
  return element.isElement() && element.getNodeName() == name;
}

}  // namespace

// Sets ivPMMLVersion and ivOwnModel, the two values that readSettings tests first, so the header
// has to be read before the settings.
short QRVDResult::readPMMLHeader(const QRVDOMDocument &document, const DOM_Element &header) {
  if (!isNamed(header, u"Header")) return XWrongType(QRV_ERROR, header, "Header");
  DOM_Element pmml, application;
  document.getParentElement(header, pmml);
  if (!isNamed(pmml, u"PMML")) return XWrongType(QRV_ERROR, pmml, "PMML");
  document.getAttributeValue(pmml, "version", ivPMMLVersion);

  document.getFirstElementChildWithName(header, "Application", application);
  const std::u16string_view name = application.getAttribute(u"name");
  ivOwnModel = std::ranges::equal(name, cvApplication) || name == scoringApplication;
  // The version counts only for an own model and only above zero. In all other cases
  // ivVersionNumber stays as it was.
  double version = 0;
  if (ivOwnModel && document.getAttributeValue(application, "version", version) == 0 && version > 0)
    ivVersionNumber = version;
  return 0;
}

short QRVDResult::readSettings(const QRVDOMDocument &document, const DOM_Element &buildTask) {
  // The negated comparison would also turn away a version that is not a number, which a plain test
  // for less than 2 would let through. The wrong-type errors below are therefore raised for own
  // models from version 2 on only.
  if (!ivOwnModel || !(ivPMMLVersion >= 2) || !buildTask) return QRV_WARNING;
  if (!isNamed(buildTask, u"MiningBuildTask")) return XWrongType(QRV_ERROR, buildTask, "MiningBuildTask");
  DOM_Element extension;
  document.getFirstElementChild(buildTask, extension);
  if (!isNamed(extension, u"Extension")) return XWrongType(QRV_ERROR, extension, "Extension");
  QRVString task;
  document.getContent(extension, task);
  // Settings that do not start with markup are left alone with a warning, and ivMiningSettings
  // keeps its former value.
  if (!task.startsWith("<")) return QRV_WARNING;
  ivMiningSettings = std::move(task);
  return 0;
}

// Adds the fields in document order, without a usage from the document; readMiningSchema looks
// them up later. An error on a later field leaves the earlier ones in place.
short QRVDResult::readDataDictionary(const QRVDOMDocument &document, const DOM_Element &dictionary) {
  if (!isNamed(dictionary, u"DataDictionary")) return XWrongType(QRV_ERROR, dictionary, "DataDictionary");
  for (const DOM_Element &element : dictionary.getElementsByTagName(u"DataField")) {
    std::unique_ptr<QRVField> field = readDataField(document, element);
    if (!field) return QRV_ERROR;
    addOwnedField(std::move(field));
  }
  // A TransformationDictionary beside the dictionary is accepted as long as it holds no
  // DerivedField. A single one makes the call fail, after the fields have been added.
  DOM_Element transformations;
  document.getNextElementSiblingWithName(dictionary, "TransformationDictionary", transformations);
  if (transformations.getElementsByTagName(u"DerivedField").empty()) return 0;
  return QRVMsg::exception(QRV_ERROR, QRV_DATA_ACCESS, 2550);
}

// ---- MiningSchema -----------------------------------------------------------------------------------------

QRV_FieldUsage QRVDResult::cvtFieldUsageType(const char *usageType, const char *predictedAs) {
  // A null usage counts as active and a null kind as pred.
  const std::string_view usage = usageType ? usageType : "active", kind = predictedAs ? predictedAs : "pred";
  // For example, predicted with class gives QRV_PREDICTED_CLASS, but predicted with an unknown
  // kind falls back to QRV_ACTIVE. An unknown usage ends up as QRV_SUPPLEMENTARY.
  if (usage == "predicted")
    return kind == "pred" ? QRV_PREDICTED : kind == "class" ? QRV_PREDICTED_CLASS : QRV_ACTIVE;
  return usage == "active" ? QRV_ACTIVE : usage == "group" ? QRV_GROUP : QRV_SUPPLEMENTARY;
}

QRV_OutlierTreatment QRVDResult::cvtOutlierTreatment(const char *outliers) {
  // The copy makes == compare the text instead of two pointers. Words other than the two known
  // ones leave outliers as they are.
  const QRVString word = outliers;
  return word == "asMissingValues" ? QRV_AS_MISSING : word == "asExtremeValues" ? QRV_AS_EXTREME : QRV_AS_IS;
}

// Works in two passes: the first looks up each name among the fields of the data dictionary, the
// second rebuilds the lists in the order of the schema. The dictionary has to be read before.
short QRVDResult::readMiningSchema(const QRVDOMDocument &document, const DOM_Element &schema) {
  if (!isNamed(schema, u"MiningSchema")) return XWrongType(QRV_ERROR, schema, "MiningSchema");

  // Nothing changes before every name is known.
  std::vector<std::pair<DOM_Element, size_t>> entries;  // with the place among the owned fields
  for (const DOM_Element &element : qrvElementChildren(schema)) {
    if (!isNamed(element, u"MiningField")) {
      XWrongType(QRV_WARNING, element, "MiningField");
      continue;
    }
    QRVString name;
    if (document.getAttributeValue(element, "name", name) < 0)
      return QRVMsg::exception(QRV_ERROR, QRV_DATA_ACCESS, 2170);
    // findFieldByName returns the address of the field, and that address is then sought among the
    // owned ones to get its index. An unknown name gives null, which matches no owned field.
    const auto owned =
        std::ranges::find(ivOwnedFields, findFieldByName(name), &std::unique_ptr<QRVField>::get);
    if (owned == ivOwnedFields.end()) return QRVMsg::exception(QRV_ERROR, QRV_DATA_ACCESS, 2534, {name});
    entries.emplace_back(element, owned - ivOwnedFields.begin());
  }

  // The fields must move out before resetFields, which would otherwise destroy them. Fields
  // without a MiningField stay in this vector and go when the method ends.
  std::vector<std::unique_ptr<QRVField>> fields = std::move(ivOwnedFields);
  resetFields();
  // With a dictionary A, B, C and a schema C, A, C the places are 2, 0, 2. The third entry finds
  // an empty pointer and is skipped, so the result keeps C, A and drops B.
  for (const auto &[element, place] : entries)
    if (fields[place]) readMiningField(document, element, std::move(fields[place]));  // else it came before

  // The first active continuous field speaks for the whole result; without one ivOutlierTreatment
  // stays unchanged.
  const auto firstActive =
      std::ranges::find(ivContinuousFields, QRV_ACTIVE, &QRVDUsedField<QRVNumericField>::usage);
  if (firstActive != ivContinuousFields.end()) ivOutlierTreatment = firstActive->field->getOutlierTreatment();
  ivInitialized = true;
  return 0;
}

// Owns the field while completing it, then hands it to addOwnedField, which enters it again under
// its usage.
void QRVDResult::readMiningField(const QRVDOMDocument &document, const DOM_Element &element,
                                 std::unique_ptr<QRVField> field) {
  QRVString usageType = "active", outliers, replacement;
  document.getAttributeValue(element, "usageType", usageType);
  const QRV_FieldUsage usage = cvtFieldUsageType(usageType.c_str());
  if (field->isNumeric()) {
    auto &numeric = static_cast<QRVNumericField &>(*field);
    document.getAttributeValue(element, "outliers", outliers);
    if (usage == QRV_ACTIVE) numeric.setOutlierTreatment(cvtOutlierTreatment(outliers.c_str()));
    // Without either attribute both limits stay 0 and the comparison fails, so no limits are set.
    // Equal or reversed limits are ignored as well.
    double low = 0, high = 0;
    document.getAttributeValue(element, "lowValue", low);
    document.getAttributeValue(element, "highValue", high);
    if (low < high) numeric.setLimits(low, high);
  }
  if (document.getAttributeValue(element, "missingValueReplacement", replacement) == 0)
    field->setReplacementOfMissingValues(replacement);
  addOwnedField(std::move(field), usage);
}

// ---- ModelStats -------------------------------------------------------------------------------------------

short QRVDResult::readModelStats(const QRVDOMDocument &document, const DOM_Element &statistics) {
  if (!isNamed(statistics, u"ModelStats")) return XWrongType(QRV_ERROR, statistics, "ModelStats");
  // Named elements move the position on too: after one that names any field, an element without a
  // name describes the second owned field. The order is that of ivOwnedFields, so the mining
  // schema comes first.
  size_t position = 0;  // of the field that an element without a name describes
  for (const DOM_Element &element : qrvElementChildren(statistics)) {
    if (!isNamed(element, u"UnivariateStats")) {
      if (!isNamed(element, u"Extension")) XWrongType(QRV_WARNING, element, "UnivariateStats");
      continue;
    }
    QRVField *field = position < ivOwnedFields.size() ? ivOwnedFields[position].get() : nullptr;
    if (QRVString name; document.getAttributeValue(element, "field", name) == 0) {
      field = findOwnedField(name);
      if (!field) return QRVMsg::exception(QRV_ERROR, QRV_DATA_ACCESS, 2534, {name});
    }
    // Reached with null only when an element without a name stands past the last owned field.
    if (!field) return QRVMsg::exception(QRV_ERROR, QRV_DATA_ACCESS, 2541, {position});
    ++position;

    if (field->getFieldType() == QRV_CONTINUOUS)
      static_cast<QRVNumericField *>(field)->setStatistics(
          readUnivariateStatsCont(document, element, *field));
    else
      field->setStatistics(readUnivariateStatsDiscr(document, element, *field));
  }
  return 0;
}
