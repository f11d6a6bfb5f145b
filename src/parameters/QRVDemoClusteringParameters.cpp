#include "QRVDemoClusteringParameters.h"

#include "QRVNumber.h"
#include "QRVTaskSources.h"
#include "QRVTrace.h"

namespace {

enum Usage { SYSTEM, ACTIVE, TARGET, SUPPLEMENTARY };
constexpr QRVTaskWord<Usage> cvUsages[] = {
    {"system", SYSTEM}, {"active", ACTIVE}, {"target", TARGET}, {"supplementary", SUPPLEMENTARY}};

constexpr QRVTaskWord<QRV_WeightingType> cvValueWeightings[] = {
    {"log", QRV_LOG}, {"prob", QRV_PROB}, {"compLog", QRV_COMP_LOG}, {"compProb", QRV_COMP_PROB}};

QRVString usageWord(const QRVTaskElement &entry) {
  return entry.text("usageType").value_or("system");
}

}  // namespace

// ---- What fields are for -----------------------------------------------------------------------------------------

short QRVClusPredParameters::readParameterXML(Task &task) {
  const short rc =
      returned("QRVMiningParameters::readParameterXML", QRVMiningParameters::readParameterXML(task));
  if (rc < 0) return rc;
  if (!task.settings) return taskError(2613);
  for (auto &[entry, field] : task.fieldUsages) {
    const std::optional<Usage> usage = meaningOf(usageWord(entry), cvUsages);
    if (!usage) return taskError(2645, {usageWord(entry), field.field->getDisplayName()});
    if (*usage == SUPPLEMENTARY) field.usage = QRV_SUPPLEMENTARY;
    if (*usage == ACTIVE || *usage == TARGET) field.usageGiven = true;
  }
  return 0;
}

short QRVClusPredParameters::checkParameters() {
  short rc = returned("QRVMiningParameters::checkParameters", QRVMiningParameters::checkParameters());
  if (rc < 0) return rc;
  for (QRVFieldSettings &field : ivFields) {
    if (field.usage != QRV_SUPPLEMENTARY) continue;
    if (field.weight != 1) {
      field.weight = 1;
      rc = taskWarning(2642, {field.field->getDisplayName()});
    }
    if (!field.field->isNumeric()) continue;
    QRVNumericField &numeric = static_cast<QRVNumericField &>(*field.field);
    if (numeric.getOutlierTreatment() != QRV_AS_IS) {
      numeric.setOutlierTreatment(QRV_AS_IS);
      rc = taskWarning(2643, {field.field->getDisplayName()});
    }
  }
  return rc;
}

// ---- Clustering --------------------------------------------------------------------------------------------------

short QRVClusteringParameters::readParameterXML(Task &task) {
  short rc =
      returned("QRVClusPredParameters::readParameterXML", QRVClusPredParameters::readParameterXML(task));
  if (rc < 0) return rc;
  const QRVTaskElement settings = task.settings.child("ClusSettings");
  if (!settings) return taskError(2614);
  settings.number("maxNumberOfClusters", ivMaxNumberOfClusters);
  rc = readCategoryMatrices(task.settings);
  if (rc < 0) return rc;

  for (auto &[entry, field] : task.fieldUsages) {
    const QRVString name = field.field->getDisplayName();
    if (usageWord(entry) == "target") return taskError(2645, {"target", name});
    const QRVTaskElement usage = entry.child("FieldUsageClus");
    double scale = -1;  // which counts as none
    usage.number("similarityScale", scale);
    if (scale != -1) field.similarityScale = scale;

    const QRVString matrix = usage.text("similarityMatrix").value_or("");
    if (matrix.isEmpty()) continue;
    field.similarities = findMapping(ivCategoryMatrices, matrix);
    if (!field.similarities) return taskError(2651, {matrix, name});
  }
  ivClusteringResult.setMiningSettings(task.text);
  return 0;
}

short QRVClusteringParameters::checkParameters() {
  short rc = returned("QRVClusPredParameters::checkParameters", QRVClusPredParameters::checkParameters());
  if (rc < 0) return rc;
  if (ivMaxNumberOfClusters < 0) return taskError(2650, {ivMaxNumberOfClusters});
  for (QRVFieldSettings &field : ivFields) {
    const bool isSupplementary = field.usage == QRV_SUPPLEMENTARY, isNumeric = field.field->isNumeric();
    const QRVString name = field.field->getDisplayName();
    if (field.similarityScale && (isSupplementary || !isNumeric)) {
      field.similarityScale = 1;
      rc = isSupplementary ? taskWarning(2653, {name}) : taskWarning(2652, {name});
    }
    if (field.similarities && (isSupplementary || isNumeric)) {
      field.similarities = nullptr;
      rc = isSupplementary ? taskWarning(2655, {name}) : taskWarning(2654, {name});
    }
  }
  return rc;
}

// ---- Demographic clustering --------------------------------------------------------------------------------------

QRVDemoClusteringParameters::QRVDemoClusteringParameters(short &rc, const QRVString &task,
                                                         QRVHRXDatabaseDescrCS &database)
    : QRVClusteringParameters(database) {
  rc = QRV_ERROR;  // also when memory ends
  rc = readTask("QRVDemoClusteringParameters", task);
}

short QRVDemoClusteringParameters::readParameterXML(Task &task) {
  const short rc =
      returned("QRVClusteringParameters::readParameterXML", QRVClusteringParameters::readParameterXML(task));
  if (rc < 0) return rc;
  task.settings.child("ClusSettings")
      .child("DemClusSettings")
      .number("similarityThreshold", ivSimilarityThreshold);
  for (auto &[entry, field] : task.fieldUsages) {
    const QRVString word =
        entry.child("FieldUsageClus").child("FieldUsageDemClus").text("valueWeighting").value_or("");
    if (word.isEmpty()) continue;
    const std::optional<QRV_WeightingType> weighting = meaningOf(word, cvValueWeightings);
    if (!weighting) return taskError(2656, {word, field.field->getDisplayName()});
    field.valueWeighting = *weighting;
  }
  return 0;
}

short QRVDemoClusteringParameters::checkParameters() {
  short rc = returned("QRVClusteringParameters::checkParameters", QRVClusteringParameters::checkParameters());
  if (rc < 0) return rc;
  for (QRVFieldSettings &field : ivFields) {
    if (field.usage != QRV_SUPPLEMENTARY || field.valueWeighting == QRV_NO_WEIGHTING) continue;
    field.valueWeighting = QRV_NO_WEIGHTING;
    rc = taskWarning(2657, {field.field->getDisplayName()});
  }
  if (!(ivSimilarityThreshold >= 0 && ivSimilarityThreshold <= 1))
    return taskError(2658, {qrvRealToStringC(ivSimilarityThreshold, 15, 100)});
  QRVTRACE(QRV_DATA_ACCESS, QRVTRC_BASIC, "Leaving QRVDemoClusteringParameters::checkParameters with rc=0");
  return rc;
}
