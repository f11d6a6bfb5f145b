/*
 * Turns a classification task into checked parameters, in two levels: the fields with their target
 * and costs, then the limits of the tree. The constructor of the tree class hands the task to
 * readTask, and each level's readParameterXML and checkParameters runs the level below first and
 * stops at a negative code. A build gathers its fields from the task, a test from the model that
 * it tests, and both set the target through setTarget. What cannot be used is refused with a
 * message, while a few settings are only dropped or replaced with a warning.
 */
#include "QRVTreeClassifParameters.h"

#include <algorithm>

#include "QRVDMessages.h"
#include "QRVMessages.h"
#include "QRVNumber.h"
#include "QRVTaskSources.h"
#include "QRVTrace.h"

// ---- Classification ---------------------------------------------------------------------------------------

short QRVClassificationParameters::readParameterXML(Task &task) {
  short rc = returned("QRVMiningParameters::readParameterXML", QRVMiningParameters::readParameterXML(task));
  if (rc < 0) return rc;
  // The kind of the task decides where the fields come from. The tree level and the constructor
  // read this flag later, so it must be set before either.
  ivTestTask = task.element.is("ClasTestTask");
  rc = ivTestTask ? readInputModel(task) : readBuildTask(task);
  if (rc < 0) return rc;
  // Neither way of reading fails when it merely meets no target, so that is caught here for both.
  return ivTargetFieldName ? short{0} : qrvRefuse(msg::noTargetField);
}

// The category matrices must be read before the cost matrix is looked up: ivCostMatrix only points
// to one of them, and ivCategoryMatrices keeps owning it.
short QRVClassificationParameters::readBuildTask(const Task &task) {
  if (task.inputModel) return qrvRefuse(msg::classificationTakesNoInputModel);
  if (const short rc = readCategoryMatrices(task.settings); rc < 0) return rc;
  const QRVTaskElement clasSettings = task.settings.child("ClasSettings");
  if (!clasSettings) return qrvRefuse(msg::taskWithoutClassificationSettings);
  // A missing name and an empty one both mean that there are no costs. A name that matches no
  // matrix is refused rather than ignored.
  if (const QRVString name = clasSettings.text("costMatrix").value_or(""); !name.isEmpty()) {
    ivCostMatrix = findMapping(ivCategoryMatrices, name);
    if (!ivCostMatrix) return qrvRefuse(msg::noCostMatrix, {name});
  }
  clasSettings.number("costRate", ivCostRate);

  // Only a target needs work here. A usage that is none of the three, such as "supplementary",
  // refuses the whole task.
  for (const auto &[entry, settings, usage] : task.fieldUsages) {
    if (usage == "system" || usage == "active") continue;  // every field is active
    if (usage != "target")
      return qrvRefuse(msg::usageTypeNotForClassification, {usage, settings.getDisplayName()});
    if (const short rc = setTarget(*settings.field); rc < 0) return rc;
  }
  // The names come from ivFields and not from the usages, so a field without a usage is taken too.
  // One with two settings would appear twice, hence the removal after it.
  for (const QRVFieldSettings &settings : ivFields) ivModelFieldNames.push_back(settings.field->getName());
  removeDublicateStrings(ivModelFieldNames);
  return 0;
}

// The test data needs the fields that the tree asks for, and the target.
short QRVClassificationParameters::readInputModel(const Task &task) {
  // A test sets no costs: ivCostMatrix stays null and ivCostRate stays 100.
  if (!task.inputModel) return qrvRefuse(msg::testedModelNotReadable);
  ivInputModel = *task.inputModel;
  QRVDClassificationResult model;
  short rc = model.readDataDictionaryMiningSchemaModelStats(*task.inputModel);
  // Once rc is negative both loops run on without taking a field, so the first failure is what the
  // caller gets.
  for (const auto &[field, usage] : model.getDiscreteFields())
    if (rc >= 0 && (usage == QRV_ACTIVE || usage == QRV_PREDICTED))
      rc = takeModelField(field->getDisplayName(), usage == QRV_PREDICTED);
  // A continuous field counts only as an active one. If the model predicts nothing discrete, no
  // target is set and readParameterXML refuses the test.
  for (const auto &[field, usage] : model.getContinuousFields())
    if (rc >= 0 && usage == QRV_ACTIVE) rc = takeModelField(field->getDisplayName(), false);
  return rc;
}

// Matches by display name but stores getName(), as a build does, so that ivModelFieldNames holds
// the same kind of name in both cases.
short QRVClassificationParameters::takeModelField(const QRVString &displayName, bool isTarget) {
  const auto settings = std::ranges::find(ivFields, displayName, &QRVFieldSettings::getDisplayName);
  if (settings == ivFields.end()) return qrvRefuse(msg::testDataLacksField, {displayName});
  ivModelFieldNames.push_back(settings->field->getName());
  return isTarget ? setTarget(*settings->field) : short{0};
}

// Takes one target at most: a second call is refused even for the same field. The numeric check
// looks through all of ivFields, so the order in which the two settings of a field appear does not
// matter.
short QRVClassificationParameters::setTarget(const QRVField &field) {
  if (ivTargetFieldName)
    return qrvRefuse(msg::moreThanOneTargetField, {*ivTargetFieldName, field.getDisplayName()});
  // A task may name a field twice, once as a number.
  const bool isNumeric = std::ranges::any_of(ivFields, [&field](const QRVFieldSettings &each) {
    return each.isNumeric() && each.getDisplayName() == field.getDisplayName();
  });
  if (isNumeric) return qrvRefuse(msg::targetFieldNotCategorical, {field.getDisplayName()});
  ivTargetFieldName = field.getDisplayName();
  return 0;
}

short QRVClassificationParameters::checkParameters() {
  short rc = returned("QRVMiningParameters::checkParameters", QRVMiningParameters::checkParameters());
  if (rc < 0) return rc;
  // A bad cost rate does not end the task. The warning must come before the assignment, because it
  // quotes the rejected value.
  if (!isPercentage(ivCostRate)) {
    rc = qrvWarn(msg::costRateNotValid, {qrvRealToStringC(ivCostRate)});
    ivCostRate = 100;
  }
  // Both calls change the settings as well as test them. With several warnings, rc keeps the code
  // of the last.
  if (dropWeights()) rc = qrvWarn(msg::weightsIgnoredByClassification);
  if (dropOutlierTreatments()) rc = qrvWarn(msg::outlierTreatmentsIgnoredByClassification);
  return rc;
}

// ---- Trees ------------------------------------------------------------------------------------------------

QRVTreeClassifParameters::QRVTreeClassifParameters(short &rc, const QRVString &task,
                                                   QRVHRXDatabaseDescrCS &database,
                                                   const QRVDMemData *inputModel,
                                                   const QRVLangContext *inputModelContext)
    : QRVClassificationParameters(database) {
  ivKernelKind = QRV_TREE_KERNEL;
  if (inputModel) ivInputModelHash = std::hash<std::string_view>()(inputModel->bytes);
  // Called from this body, because a virtual call made during a base constructor would not reach
  // the overrides of this class.
  readTask(rc, "QRVTreeClassifParameters", task, inputModel, inputModelContext);
  ivResultType = ivTestTask ? QRV_TREE_CLASSIFICATION_TEST : QRV_TREE_CLASSIFICATION;
  ivClassificationResult.setResultType(ivResultType);
  ivClassificationResult.setMiningSettings(task);
}

short QRVTreeClassifParameters::readParameterXML(Task &task) {
  const short rc = returned("QRVClassificationParameters::readParameterXML",
                            QRVClassificationParameters::readParameterXML(task));
  // A test leaves here with the limits at their defaults: depth 0, purity 100, records 0.
  if (rc < 0 || ivTestTask) return rc;
  const QRVTaskElement tree = task.settings.child("ClasSettings").child("TreeClasSettings");
  tree.number("maxTreeDepth", ivMaxTreeDepth);
  tree.number("maxPurity", ivMaxPurity);
  tree.number("minRecords", ivMinRecords);
  return 0;
}

short QRVTreeClassifParameters::checkParameters() {
  const short rc = returned("QRVClassificationParameters::checkParameters",
                            QRVClassificationParameters::checkParameters());
  if (rc < 0) return rc;
  // Only negative values are refused: -1 fails, while 0 passes and leaves the depth to the engine.
  if (ivMaxTreeDepth < 0) return qrvRefuse(msg::maximumDepthNegative, {ivMaxTreeDepth});
  if (!isPercentage(ivMaxPurity))
    return qrvRefuse(msg::maximumPurityNotValid, {qrvRealToStringC(ivMaxPurity)});
  if (ivMinRecords < 0) return qrvRefuse(msg::minimumRecordsNegative, {ivMinRecords});
  QRVTRACE(QRV_DATA_ACCESS, QRVTRC_BASIC, "Leaving QRVTreeClassifParameters::checkParameters with rc=0");
  return rc;
}
