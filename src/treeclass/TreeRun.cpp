/*
 * Sets up a classifier from the parameters of a task and, once it has its tree, turns it into a
 * model. newClassifier creates the shared settings, lets modelingInit fill them and hands them to
 * the classifier. classifyIntoModel runs the last pass over the data and passes the classifier on
 * to the task's result, from which the model is written.
 */
#include "TreeRun.h"

#include <cstdlib>

#include "QRVMessages.h"
#include "QRVTrace.h"
#include "SPRINTClassifier.h"
#include "TreeOptions.h"

void traceStep(const char *step) {
  QRVTRACE(QRV_KERNEL, QRVTRC_MOST, step);
}

short modelingInit(QRVTreeClassifParameters &parameters, TreeGlobal &global) {
  if (const short rc = global.progress.reset(); rc < 0) return rc;
  // The settings only point to the cursors and to the result, so the parameters have to stay in
  // place while the classifier is in use.
  global.ivParameters = {.data = parameters.ivDataCursor.get(),
                         .validationData = parameters.ivValidationCursor.get(),
                         .fieldNames = parameters.ivModelFieldNames,
                         .targetFieldName = parameters.ivTargetFieldName.value_or(""),
                         .testTask = parameters.ivTestTask,
                         .nodeDistributions = parameters.ivNodeDistributions,
                         .result = &parameters.ivClassificationResult};
  global.ivCostRate = parameters.ivCostRate;
  global.costMatrixSource = parameters.ivCostMatrix;
  if (std::getenv("QRV_TREE_SKIP_CATEG_KEY_FIELDS")) global.skipCategKeyFields = true;
  setOrdinaryOptions(parameters, global);
  setPowerAndCmdLineOptions(parameters.ivPowerOptions, global);
  return SetFlags(global);
}

short newClassifier(QRVTreeClassifParameters &parameters, bool useValidationData,
                    std::unique_ptr<TreeClassifier> &classifier) {
  const auto global = std::make_shared<TreeGlobal>();
  global->ivUseValidationData = useValidationData;
  short rc = modelingInit(parameters, *global);
  // The constructor reports through rc, so the caller may receive a classifier together with a
  // negative status.
  if (rc >= 0) classifier = std::make_unique<SPRINTClassifier>(rc, global);
  return rc;
}

short classifyIntoModel(std::unique_ptr<TreeClassifier> classifier, bool update,
                        std::unique_ptr<QRVHeadedModel> &model) {
  TreeGlobal &global = classifier->treeGlobal;
  // Has to come before genDistr, which creates distributions only if this flag is still set.
  classifier->checkDistributionSize(global.ivCollectStatistics, global.distrSizeThreshold);
  classifier->genDistr();
  traceStep("classifyData called");
  short rc = classifier->classifyData(update);
  if (rc < 0) return rc;
  traceStep("initializeResult called");
  if (rc = classifier->initializeResult(); rc < 0) return rc;

  traceStep("setTreeClassifier called");
  QRVDClassificationResult &result = *global.ivParameters.result;
  // The classifier is empty from here on. The reference to its settings stays valid, because the
  // result now owns the classifier and with it the settings.
  result.setTreeClassifier(std::move(classifier));
  result.setClassFieldName(global.ivParameters.targetFieldName);
  result.setErrorRate(global.ivErrorRate);
  result.setCostRate(global.ivCostRate);
  traceStep("QRVHeadedModel ctor called");
  model = QRVHeadedModel::fromResult(result);
  if (model) return rc;
  // The caller is to learn of the cancel request, not that the model could not be written.
  return global.progress.isCancelled() ? QRVMsg::exception(QRV_ERROR, QRV_KERNEL, msg::treeRunCancelled)
                                       : short{QRV_ERROR};
}
