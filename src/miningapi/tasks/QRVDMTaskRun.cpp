// How a task runs: the parameter object of its mining function reads the task once more, for the engine, and the
// engine makes the model.
#include "QRVDMClasTestTask.h"
#include "QRVDMMiningTask.h"
#include "QRVMessages.h"
#include "QRVTrace.h"
#include "qrvAssocBuild.h"
#include "qrvDemogrClusterBuild.h"
#include "qrvTreeClassBuild.h"
#include "qrvTreeClassTest.h"

namespace {

// Hands rc back unchanged, so that a caller can trace a failure and return its status in one
// statement.
short failed(const char *what, short rc) {
  QRVTRACE(QRV_MODELING, QRVTRC_MOST, what);
  QRVTRACE(QRV_MODELING, QRVTRC_MOST, "The error was rc = " << rc);
  return rc;
}

}  // namespace

short QRVDMTask::run() {
  QRVTRACE(QRV_MODELING, QRVTRC_MOST, names().entry << names().task << "...\n");
  // A negative status skips the engine. A positive one does not, and the status of buildModel()
  // then takes its place. The closing traces are written in either case.
  short rc = startRun();
  if (rc >= 0) rc = buildModel();
  QRVTRACE(QRV_MODELING, QRVTRC_ALL, names().task << "::run() clean up...");
  QRVTRACE(QRV_MODELING, QRVTRC_ALL, "Leaving " << names().task << "::run()...");
  return rc;
}

// From the end of this on, messages and progress go into the tables of the task.
short QRVDMTask::startRun() {
  // Needed although a run changes nothing: useTables() reads the elements, which a task that is
  // still text does not have.
  if (beginChange() < 0) {
    QRVTRACE(QRV_MODELING, QRVTRC_MOST, "could not parse the " << names().function << " task...");
    return refuse(msg::taskNotReadable);
  }
  // Tested here because buildWith() dereferences ivDatabase without asking again.
  if (!ivDatabase) return refuse(msg::connectionNotOpened);
  // Comes before init() and initStatus(), which need to know the tables to set up messages and
  // progress.
  useTables();
  short rc = init();
  if (rc < 0) return failed("could not initialize the error object...", rc);
  rc = initStatus(true);
  if (rc < 0) return failed("could not initialize the progress indicator...", rc);
  QRVTRACE(QRV_MODELING, QRVTRC_ALL, "error and progress was initialized successfully...");
  return rc;
}

// The layers below raise their messages for the thread; the task takes over the last one after each step.
template <class Parameters>
short QRVDMTask::buildWith(const char *parameterClass, auto result, auto engine, auto... moreArguments) {
  const char *function = names().function;
  QRVTRACE(QRV_MODELING, QRVTRC_ALL, "Create a new " << parameterClass << " object...\n");
  short rc = 0;
  // The constructor reports through rc. Its input is ivXml and not the elements, which is why a
  // change has to go through buildXml() first. The message is taken over before rc is tested, so
  // an early return does not lose the reason.
  Parameters parameters(rc, ivXml, *ivDatabase, moreArguments...);
  error()->synchronizeWithKernelError();
  if (rc < 0) return failed("could not create a new parameter object\n", rc);
  QRVTRACE(QRV_MODELING, QRVTRC_ALL, function << " parameter object was created successfully...");

  QRVTRACE(QRV_MODELING, QRVTRC_ALL, "checking " << function << " parameters...");
  rc = parameters.checkParameters();
  error()->synchronizeWithKernelError();
  if (rc < 0) return failed("parameter object is not consistent\n", rc);
  QRVTRACE(QRV_MODELING, QRVTRC_ALL, "the parameters are consistent and correct...");

  (parameters.*result).updateName(ivModelId);
  QRVTRACE(QRV_MODELING, QRVTRC_ALL, "Calling the " << function << " kernel...");
  // By now the description of the result carries ivModelId. The engine puts its model into
  // ivModel, where getModel() finds it after the run.
  rc = engine(parameters, ivModel);
  error()->synchronizeWithKernelError();
  if (rc < 0) return failed("The mining run was not successful...", rc);
  QRVTRACE(QRV_MODELING, QRVTRC_MOST, "The mining run completed successfully...");
  return rc;
}

short QRVDMClusTask::buildModel() {
  return buildWith<QRVDemoClusteringParameters>(
      "QRVDemoClusteringParameters", &QRVDemoClusteringParameters::ivClusteringResult, qrvDemogrClusterBuild);
}

short QRVDMClasTask::buildModel() {
  return buildWith<QRVTreeClassifParameters>(
      "QRVTreeClassifParameters", &QRVTreeClassifParameters::ivClassificationResult, qrvTreeClassBuild);
}

short QRVDMClasTestTask::buildModel() {
  // One source is enough: ivInputModel, or a model locator in the task. If both are there,
  // ivInputModel wins below.
  if (!ivInputModel && !task().modelLocator.contains())
    return failed("could not found an input model...", refuse(msg::inputModelMissing));
  QRVTRACE(QRV_MODELING, QRVTRC_ALL, "the task names an input model...");
  // Also supplies the names for the message when the model cannot be read, whichever source was
  // used.
  const QRVLobLocator row = ivInputModel.value_or(
      QRVLobLocator{getClasMdlTab(), getClasMdlCol(), getClasMdlIDCol(), getClasMdlID()});
  const std::unique_ptr<QRVHeadedModel> input = ivInputModel ? QRVHeadedModel::fromDb(*ivDatabase, row)
                                                             : QRVHeadedModel::fromDb(*ivDatabase, locator());
  if (!input) {
    const short rc =
        refuse(msg::inputModelNotReadable, {row.tableName, row.lobColName, row.lobIdColName, row.lobId});
    return failed("could not create an Headedmodel from given input model...", rc);
  }
  QRVTRACE(QRV_MODELING, QRVTRC_ALL, "the input model was read successfully...");
  const std::optional<std::string_view> pmml = input->getPMMLOfBareTree();
  // No refuse() here, as the layer below has raised the reason for the thread; it only has to be
  // taken over.
  if (!pmml) {
    error()->synchronizeWithKernelError();
    return QRV_ERROR;
  }
  QRVTRACE(QRV_MODELING, QRVTRC_ALL, "the input model was unpacked successfully...");
  // The text in pmml is a view, so input must stay alive until buildWith() has returned.
  const QRVDMemData document = {*pmml};
  const QRVLangContext context = {.converter = getConverter(), .isUTF16BE = true};
  // buildWith() calls an engine with two arguments, but this one needs the input model as a third,
  // which the lambda adds. Capturing by reference is enough, as are the pointers to document and
  // context: the parameter object is built, checked and used before buildWith() returns.
  const auto engine = [&](auto &parameters, auto &result) {
    return qrvTreeClassTest(parameters, result, *input);
  };
  return buildWith<QRVTreeClassifParameters>("QRVTreeClassifParameters",
                                             &QRVTreeClassifParameters::ivClassificationResult, engine,
                                             &document, &context);
}

short QRVDMRuleTask::buildModel() {
  return buildWith<QRVAssocSeqPatParameters>("QRVAssocSeqPatParameters",
                                             &QRVAssocSeqPatParameters::ivAssociationResult, qrvAssocBuild);
}

// A task of no mining function has no engine.
short QRVDMMiningTask::buildModel() {
  // Reached only after startRun() has succeeded, so the message can already go into the tables of
  // the task.
  return refuse(msg::noModelProduced);
}
