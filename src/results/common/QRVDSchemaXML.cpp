// The MiningSchema of a model, written and read. It tells what the model uses each field for:
//
//   <MiningField name="JOB" usageType="predicted"/>         without a usage it is active
//   <MiningField name="HOUR" outliers="asMissingValues" lowValue="6" highValue="18"
//                missingValueTreatment="asValue" missingValueReplacement="12"/>
#include <algorithm>

#include "QRVDReadXML.h"
#include "QRVDResult.h"
#include "QRVMessages.h"

// ---- Writing ----------------------------------------------------------------------------------------------

namespace {

// Null means that writeMiningSchema leaves the attribute out. QRV_TRANSACTION shares this with
// QRV_ACTIVE, so cvtFieldUsageType gives such a field back as active.
const char *usageType(QRV_FieldUsage usage, QRV_ResultType type) {
  switch (usage) {
    case QRV_ACTIVE:
    case QRV_TRANSACTION:
      return nullptr;
    case QRV_SUPPLEMENTARY:
      return "supplementary";
    case QRV_GROUP:
      // An RBF prediction writes its group field as "supplementary", so a reader of that document
      // gets QRV_SUPPLEMENTARY and not QRV_GROUP.
      return type == QRV_RBF_PREDICTION ? "supplementary" : "group";
    case QRV_PREDICTED:
    case QRV_PREDICTED_CLASS:
      return "predicted";
  }
  return nullptr;
}

// PMML has no word for increasing buckets. All fields of a list usually have the same treatment, so only the
// first one gives a warning.
void writeOutlierTreatment(QRVUXMLostream &out, QRV_OutlierTreatment treatment, bool isFirstField) {
  if (treatment == QRV_AS_MISSING) out.writeAttr("outliers", "asMissingValues");
  if (treatment == QRV_AS_EXTREME) out.writeAttr("outliers", "asExtremeValues");
  if (treatment == QRV_INCREASING_BUCKET && isFirstField)
    qrvWarn(msg::outlierTreatmentNotWrittenAsPmml, {"increasingBucket"});
}

// The range beyond which values are outliers. A neural net scales its input by the field's own limits.
void writeRange(QRVUXMLostream &out, const QRVNumericField &field, QRV_ResultType type) {
  const bool isNeural = qrvIsNeuralClassification(type) || qrvIsNeuralPrediction(type);
  const auto [low, high] =
      isNeural ? std::pair(field.getLowerLimit(), field.getUpperLimit()) : field.getOutlierLimits();
  // Equal or reversed limits are no range, and both attributes are left out. With 6 and 18 both
  // are written, with 6 and 6 neither.
  if (low >= high) return;
  out.writeAttr("lowValue", low);
  out.writeAttr("highValue", high);
}

}  // namespace

// Discrete fields come before continuous ones, the order that getFields promises for every list of
// the document.
void QRVDResult::writeMiningSchema(QRVUXMLostream &out) const {
  const auto writeFields = [&](const auto &fields) {
    // Starts anew for each of the two lists, so each list can give the warning of
    // writeOutlierTreatment once.
    bool isFirst = true;
    for (const auto &[field, usage] : fields) {
      out.startElem("MiningField");
      out.writeAttr("name", field->getName().view());
      if (const char *word = usageType(usage, ivResultType)) out.writeAttr("usageType", word);
      if (field->isNumeric()) {
        const auto &numeric = static_cast<const QRVNumericField &>(*field);
        // The exchange runs only for a field that passes this test. A supplementary field at the
        // head of the list therefore does not use up the warning of the first active one.
        if (qrvIsActive(usage))
          writeOutlierTreatment(out, numeric.getOutlierTreatment(), std::exchange(isFirst, false));
        writeRange(out, numeric, ivResultType);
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

// ---- Reading ----------------------------------------------------------------------------------------------

QRV_FieldUsage QRVDResult::cvtFieldUsageType(const char *usageType, const char *predictedAs) {
  const std::string_view usage = usageType ? usageType : "active";
  if (usage == "active") return QRV_ACTIVE;
  if (usage == "group") return QRV_GROUP;
  // Every word not known here, not just "supplementary", ends as supplementary.
  if (usage != "predicted") return QRV_SUPPLEMENTARY;

  // Without a second word "predicted" means QRV_PREDICTED. readMiningField passes none, so
  // QRV_PREDICTED_CLASS does not come back from a document that writeMiningSchema wrote.
  const std::string_view kind = predictedAs ? predictedAs : "pred";
  if (kind == "pred") return QRV_PREDICTED;
  return kind == "class" ? QRV_PREDICTED_CLASS : QRV_ACTIVE;
}

QRV_OutlierTreatment QRVDResult::cvtOutlierTreatment(const char *outliers) {
  const QRVString word = outliers;
  if (word == "asMissingValues") return QRV_AS_MISSING;
  return word == "asExtremeValues" ? QRV_AS_EXTREME : QRV_AS_IS;
}

// Works in two passes over the fields that the result already owns, so the data dictionary must
// have been read before. The first pass only looks up names and can still refuse; the second
// rebuilds the lists.
short QRVDResult::readMiningSchema(const QRVDOMDocument &document, const DOM_Element &schema) {
  if (!document.elementHasTagName(schema, "MiningSchema"))
    return XWrongType(QRV_ERROR, schema, "MiningSchema");

  // Nothing changes before every name is known.
  std::vector<std::pair<DOM_Element, size_t>> entries;  // with the place among the owned fields
  // Runs parallel to ivOwnedFields: the same index stands for the same field.
  std::vector<bool> isNamed(ivOwnedFields.size());
  for (const DOM_Element &element : qrvElementChildren(schema)) {
    if (!document.elementHasTagName(element, "MiningField")) {
      XWrongType(QRV_WARNING, element, "MiningField");
      continue;
    }
    QRVString name;
    if (document.getAttributeValue(element, "name", name) < 0) return qrvRefuse(msg::fieldNameMissing);
    // findFieldByName gives null for an unknown name, and null matches no owned field. Such a name
    // is thus refused just like a field that belongs to somebody else.
    const auto owned =
        std::ranges::find(ivOwnedFields, findFieldByName(name), &std::unique_ptr<QRVField>::get);
    if (owned == ivOwnedFields.end()) return qrvRefuse(msg::noFieldInModel, {name});
    const size_t place = owned - ivOwnedFields.begin();
    // Each field can be moved out of its place only once. A second entry would hand a null pointer
    // to readMiningField.
    if (isNamed[place]) return qrvRefuse(msg::fieldGivenTwice, {name});
    isNamed[place] = true;
    entries.emplace_back(element, place);
  }

  // Must come before resetFields, which ends the fields that ivOwnedFields still holds. Those that
  // the schema does not name end with this local vector.
  std::vector<std::unique_ptr<QRVField>> fields = std::move(ivOwnedFields);
  resetFields();
  for (const auto &[element, place] : entries) readMiningField(document, element, std::move(fields[place]));

  // Without an active continuous field the result keeps the treatment it had.
  const auto firstActive =
      std::ranges::find(ivContinuousFields, QRV_ACTIVE, &QRVDUsedField<QRVNumericField>::usage);
  if (firstActive != ivContinuousFields.end()) ivOutlierTreatment = firstActive->field->getOutlierTreatment();
  ivInitialized = true;
  return 0;
}

void QRVDResult::readMiningField(const QRVDOMDocument &document, const DOM_Element &element,
                                 std::unique_ptr<QRVField> field) {
  QRVString usageType = "active", outliers, replacement;
  document.getAttributeValue(element, "usageType", usageType);
  const QRV_FieldUsage usage = cvtFieldUsageType(usageType.c_str());
  if (field->isNumeric()) {
    auto &numeric = static_cast<QRVNumericField &>(*field);
    document.getAttributeValue(element, "outliers", outliers);
    // An active field without the attribute gets QRV_AS_IS. Fields of another usage keep the
    // treatment they have.
    if (usage == QRV_ACTIVE) numeric.setOutlierTreatment(cvtOutlierTreatment(outliers.c_str()));
    // A single one is ignored, as in a task.
    double low = 0, high = 0;
    // Limits of 18 and 6, or two equal ones, leave the field's own limits alone, matching what
    // writeRange leaves out.
    if (document.getAttributeValue(element, "lowValue", low) == 0 &&
        document.getAttributeValue(element, "highValue", high) == 0 && low < high)
      numeric.setLimits(low, high);
  }
  if (document.getAttributeValue(element, "missingValueReplacement", replacement) == 0)
    field->setReplacementOfMissingValues(replacement);
  // Comes last because it gives the field away: the pointer is empty afterwards. Appending in the
  // order of the calls is what puts the lists into the order of the schema.
  addOwnedField(std::move(field), usage);
}
