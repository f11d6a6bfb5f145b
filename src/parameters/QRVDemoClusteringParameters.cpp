/*
 * Reads and checks the parameters of clustering in three levels, where each level first runs the
 * one below and stops if that fails. Reading stores what the task says in the settings of the
 * fields, whether or not it suits them. The checks come afterwards and rely on the usage found by
 * the lowest level: settings that do not suit a field are taken back with a warning, and values
 * out of range are refused. A refusal ends the check at once, while of several warnings the last
 * one is returned.
 */
#include "QRVDemoClusteringParameters.h"

#include <algorithm>

#include "QRVDMessages.h"
#include "QRVMessages.h"
#include "QRVNumber.h"
#include "QRVTaskSources.h"
#include "QRVTrace.h"

namespace {

enum Usage { SYSTEM, ACTIVE, TARGET, SUPPLEMENTARY };
// A word outside this table is refused at the lowest level. "target" passes there, but
// QRVClusteringParameters::readParameterXML refuses it.
constexpr QRVTaskWord<Usage> cvUsages[] = {
    {"system", SYSTEM}, {"active", ACTIVE}, {"target", TARGET}, {"supplementary", SUPPLEMENTARY}};

// There is no word for no weighting: a task leaves the attribute out, and the field keeps
// QRV_NO_WEIGHTING.
constexpr QRVTaskWord<QRV_WeightingType> cvValueWeightings[] = {
    {"log", QRV_LOG}, {"prob", QRV_PROB}, {"compLog", QRV_COMP_LOG}, {"compProb", QRV_COMP_PROB}};

}  // namespace

// ---- What fields are for ----------------------------------------------------------------------------------

short QRVClusPredParameters::readParameterXML(Task &task) {
  const short rc =
      returned("QRVMiningParameters::readParameterXML", QRVMiningParameters::readParameterXML(task));
  if (rc < 0) return rc;
  if (!task.settings) return qrvRefuse(msg::taskWithoutMiningSettings);
  for (const auto &[entry, settings, usageType] : task.fieldUsages) {
    const QRVString &name = settings.getDisplayName();
    const std::optional<Usage> usage = meaningOf(usageType, cvUsages);
    if (!usage) return qrvRefuse(msg::usageTypeNotForClustering, {usageType, name});
    // Several fields may have this name: the entry is for the first that no earlier one has made supplementary.
    const auto meant = std::ranges::find_if(ivFields, [&](const QRVFieldSettings &each) {
      // With two fields named AGE and the entries supplementary, active, the first entry takes the
      // first field and the second entry the other. Two active entries both meet the first field,
      // since being active does not take it out of the search.
      return !each.isSupplementary() && each.getDisplayName() == name;
    });
    // No field is left when a name has more supplementary entries than fields; such an entry has
    // no effect.
    if (meant == ivFields.end()) continue;
    if (*usage == SUPPLEMENTARY) meant->usage = QRV_SUPPLEMENTARY;
    // The usage itself needs no change, as fields start out active. A system entry leaves the
    // field as it was, with usageGiven still false.
    if (*usage == ACTIVE || *usage == TARGET) meant->usageGiven = true;
  }
  return 0;
}

short QRVClusPredParameters::checkParameters() {
  short rc = returned("QRVMiningParameters::checkParameters", QRVMiningParameters::checkParameters());
  if (rc < 0) return rc;
  for (QRVFieldSettings &settings : ivFields) {
    // Active fields keep their weights and outlier treatments; a supplementary field loses both,
    // with a warning for each.
    if (!settings.isSupplementary()) continue;
    if (settings.dropWeight()) rc = qrvWarn(msg::weightOnSupplementaryField, {settings.getDisplayName()});
    if (settings.dropOutlierTreatment())
      rc = qrvWarn(msg::outlierTreatmentOnSupplementaryField, {settings.getDisplayName()});
  }
  return rc;
}

// ---- Clustering -------------------------------------------------------------------------------------------

short QRVClusteringParameters::readParameterXML(Task &task) {
  short rc =
      returned("QRVClusPredParameters::readParameterXML", QRVClusPredParameters::readParameterXML(task));
  if (rc < 0) return rc;
  const QRVTaskElement clusSettings = task.settings.child("ClusSettings");
  if (!clusSettings) return qrvRefuse(msg::taskWithoutClusteringSettings);
  clusSettings.number("maxNumberOfClusters", ivMaxNumberOfClusters);
  // Must come before the loop, which looks up the matrices of the fields by name and refuses a
  // name it cannot find.
  rc = readCategoryMatrices(task.settings);
  if (rc < 0) return rc;

  for (const auto &[entry, settings, usageType] : task.fieldUsages) {
    const QRVString &name = settings.getDisplayName();
    if (usageType == "target") return qrvRefuse(msg::usageTypeNotForClustering, {"target", name});
    const QRVTaskElement usage = entry.child("FieldUsageClus");
    constexpr double noScale = -1;  // a task may say so, too
    const double scale = usage.factor("similarityScale", noScale);
    // The scale stays empty for -1, so that checkParameters does not warn about a scale that
    // nobody gave.
    if (scale != noScale) settings.similarityScale = scale;

    const QRVString matrix = usage.text("similarityMatrix").value_or("");
    if (matrix.isEmpty()) continue;
    // Only a pointer is kept, so the matrix in ivCategoryMatrices has to live as long as the
    // settings are used.
    settings.similarities = findMapping(ivCategoryMatrices, matrix);
    if (!settings.similarities) return qrvRefuse(msg::noSimilarityMatrixForField, {matrix, name});
  }
  ivClusteringResult.setMiningSettings(task.text);
  return 0;
}

short QRVClusteringParameters::checkParameters() {
  short rc = returned("QRVClusPredParameters::checkParameters", QRVClusPredParameters::checkParameters());
  if (rc < 0) return rc;
  if (ivMaxNumberOfClusters < 0) return qrvRefuse(msg::maximumClustersNegative, {ivMaxNumberOfClusters});
  for (QRVFieldSettings &settings : ivFields) {
    const bool isSupplementary = settings.isSupplementary(), isNumeric = settings.isNumeric();
    const QRVString &name = settings.getDisplayName();
    // A scale suits active numeric fields only. An active categorical field with scale 5 gets 1
    // and the warning about numeric fields; a supplementary one gets the warning about its usage,
    // whatever its type.
    if (settings.similarityScale && (isSupplementary || !isNumeric)) {
      settings.similarityScale = 1;
      rc = isSupplementary ? qrvWarn(msg::similarityScaleOnSupplementaryField, {name})
                           : qrvWarn(msg::similarityScaleNeedsNumericField, {name});
    }
    // The reverse of the scale: a matrix suits active categorical fields only. A supplementary
    // field that has both loses both, and rc is then the warning about the matrix.
    if (settings.similarities && (isSupplementary || isNumeric)) {
      settings.similarities = nullptr;
      rc = isSupplementary ? qrvWarn(msg::similarityMatrixOnSupplementaryField, {name})
                           : qrvWarn(msg::similarityMatrixNeedsCategoricalField, {name});
    }
  }
  return rc;
}

// ---- Demographic clustering -------------------------------------------------------------------------------

QRVDemoClusteringParameters::QRVDemoClusteringParameters(short &rc, const QRVString &task,
                                                         QRVHRXDatabaseDescrCS &database)
    : QRVClusteringParameters(database) {
  ivKernelKind = QRV_DEMOGRAPHIC_KERNEL;
  ivResultType = QRV_DEMOGRAPHIC_CLUSTERING;
  // Called here and not in a base constructor, where virtual calls would not reach the overrides
  // of this class and the initial values of its members would be set only after the reading.
  readTask(rc, "QRVDemoClusteringParameters", task);
}

short QRVDemoClusteringParameters::readParameterXML(Task &task) {
  const short rc =
      returned("QRVClusteringParameters::readParameterXML", QRVClusteringParameters::readParameterXML(task));
  if (rc < 0) return rc;
  // Unlike ClusSettings, a missing DemClusSettings is not refused here.
  task.settings.child("ClusSettings")
      .child("DemClusSettings")
      .number("similarityThreshold", ivSimilarityThreshold);
  for (const auto &[entry, settings, usageType] : task.fieldUsages) {
    const QRVString word =
        entry.child("FieldUsageClus").child("FieldUsageDemClus").text("valueWeighting").value_or("");
    if (word.isEmpty()) continue;
    const std::optional<QRV_WeightingType> weighting = meaningOf(word, cvValueWeightings);
    // A word that is present must be known; it is not replaced by no weighting.
    if (!weighting) return qrvRefuse(msg::valueWeightingNotValid, {word, settings.getDisplayName()});
    settings.valueWeighting = *weighting;
  }
  return 0;
}

short QRVDemoClusteringParameters::checkParameters() {
  short rc = returned("QRVClusteringParameters::checkParameters", QRVClusteringParameters::checkParameters());
  if (rc < 0) return rc;
  for (QRVFieldSettings &settings : ivFields) {
    // Skipping fields without a weighting keeps the warning to those where one is really taken
    // back.
    if (!settings.isSupplementary() || settings.valueWeighting == QRV_NO_WEIGHTING) continue;
    settings.valueWeighting = QRV_NO_WEIGHTING;
    rc = qrvWarn(msg::valueWeightingOnSupplementaryField, {settings.getDisplayName()});
  }
  // Both 0 and 1 are allowed. The condition is written as a negation so that NaN, for which every
  // comparison is false, is refused as well.
  if (!(ivSimilarityThreshold >= 0 && ivSimilarityThreshold <= 1))
    return qrvRefuse(msg::similarityThresholdNotValid, {qrvRealToStringC(ivSimilarityThreshold)});
  QRVTRACE(QRV_DATA_ACCESS, QRVTRC_BASIC, "Leaving QRVDemoClusteringParameters::checkParameters with rc=0");
  return rc;
}
