/*
 * Runs a build as a chain of steps that the first negative status ends: make the classifier,
 * initialize it, grow the tree, prune it and classify with it into a model. If there is a
 * validation cursor, the finished model is then tested, and the test result is put into it.
 */
#include "qrvTreeClassBuild.h"

#include "TreeRun.h"
#include "qrvTreeClassTest.h"

namespace {

short buildModel(QRVTreeClassifParameters &parameters, std::unique_ptr<QRVHeadedModel> &model) {
  std::unique_ptr<TreeClassifier> classifier;
  traceStep("modelingInit called");
  short rc = newClassifier(parameters, false, classifier);
  // Only negative statuses end the run; a positive one, such as that of a warning, lets it go on.
  if (rc < 0) return rc;
  traceStep("initialize called");
  if (rc = classifier->initialize(); rc < 0) return rc;
  traceStep("build called");
  if (rc = classifier->build(); rc < 0) return rc;
  traceStep("pruneTree called");
  if (rc = classifier->pruneTree(); rc < 0) return rc;
  return classifyIntoModel(std::move(classifier), false, model);
}

short addValidation(QRVTreeClassifParameters &parameters, std::unique_ptr<QRVHeadedModel> &model) {
  std::unique_ptr<QRVHeadedModel> test;
  traceStep("qrvTreeClassTest called");
  if (const short rc = qrvTreeClassTest(parameters, test, *model); rc < 0) return rc;
  traceStep("qrvTreeClassCombineTrainingAndTest called");
  return qrvTreeClassCombineTrainingAndTest(*test, model);
}

}  // namespace

short qrvTreeClassBuild(QRVTreeClassifParameters &parameters, std::unique_ptr<QRVHeadedModel> &model) {
  traceStep("qrvTreeClassBuild begin");
  model.reset();
  short rc = buildModel(parameters, model);
  if (rc >= 0 && parameters.ivValidationCursor) rc = addValidation(parameters, model);
  // When validation fails the trained model exists already. It is dropped, so that the caller
  // never gets a model along with a negative status.
  if (rc < 0) model.reset();
  traceStep("qrvTreeClassBuild end");
  return rc;
}
