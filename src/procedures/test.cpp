// The five procedures that test a stored classification tree against labelled rows and store the result. Three
// get a test task, in the ways in which a build task comes. Two get the test data and the place of the tree.
#include "QRVDMClasTestTask.h"
#include "QRVDMMiningData.h"
#include "QRVMessages.h"
#include "QRVTaskProcedure.h"

// ---- With a test task -------------------------------------------------------------------------------------

QRV_RUNS_TASK_TEXT(qrv_sptestClasModel, QRVDMClasTestTask, "DM_testClasModelT",
                   "Stored Procedure: qrv_sptestClasModel(CLOB + callid)")
QRV_RUNS_TASK_ROW_WITH_CALL_ID(qrv_sptestClasModelTC, QRVDMClasTestTask, "DM_testClasModelT",
                               "Stored Precedure: qrv_sptestClasModelTC(locator with callid)",
                               .endTraceLevel = QRVTRC_ALL, .nameInMemoryTrace = "qrv_stestClasModelTC")
QRV_RUNS_TASK_ROW(qrv_sptestClasModelT, QRVDMClasTestTask, "DM_testClasModelCmdT",
                  "Stored Precedure: qrv_sptestClasModelCmdT(locator without callid)",
                  .endTraceLevel = QRVTRC_ALL)

// ---- With test data and a tree ----------------------------------------------------------------------------

namespace {

// False for a text that is no mining data, and for data without a column.
bool isUsable(QRVDMMiningData &data) {
  QRVTRACE(QRV_MODELING, QRVTRC_ALL, "Parsing QRVDMMiningData object...");
  if (data.parse() < 0) return false;
  const std::optional<QRVString> column = data.getColumnName(1);
  QRVTRACE(QRV_MODELING, QRVTRC_ALL, "getting first column name: " << column.value_or(""));
  return column.has_value();
}

// The two procedures differ in the words of their traces.
void testInputModel(QRVStpManager &manager, const QRVString &document, const QRVCallArguments &arguments) {
  const bool isFromRow = arguments.has(QRVParameterGroup::DOCUMENT_ROW);
  QRVTRACE(QRV_MODELING, QRVTRC_ALL,
           (isFromRow ? "Creating a new QRVDMMiningData object..." : "Creating a new task object..."));
  short rc = 0;
  QRVDMMiningData data(rc, manager, document);
  if (rc < 0 || !isUsable(data)) return manager.exception(QRV_ERROR, QRV_MODELING, msg::taskNotCreated);

  if (isFromRow) QRVTRACE(QRV_MODELING, QRVTRC_ALL, "Creating a new QRVDMClasTestTask object...");
  QRVDMClasTestTask task(rc, manager, data, manager.getDatabaseDescr());
  if (rc < 0) return manager.exception(QRV_ERROR, QRV_MODELING, msg::taskNotCreated);
  QRVTRACE(QRV_MODELING, QRVTRC_ALL,
           (isFromRow ? "The new clas test task object was created successfully."
                      : "The new task object was created successfully."));

  task.setInputModel(arguments.row(QRVParameterGroup::INPUT_MODEL_ROW));
  manager.run(task, arguments.row(QRVParameterGroup::RESULT_ROW));
}

}  // namespace

extern "C" QRV_EXPORT int qrv_sptestClasInputModel(const QRVClob *data, QRV_ROW(tree), QRV_ROW(result),
                                                   const short *nulls, QRV_SERVER_BLOCK) {
  const QRVTaskProcedure procedure = {"qrv_sptestClasInputModel", "DM_testClasModelD",
                                      "Stored Procedure: qrv_sptestClasInputModel(CLOB + callid + locator)",
                                      testInputModel, QRVTRC_ALL};
  const void *const values[] = {data, QRV_ROW_VALUES(tree), QRV_ROW_VALUES(result)};
  return procedure.run({qrvDataTextAndModel, values, nulls}, QRV_SERVER_ANSWER);
}

extern "C" QRV_EXPORT int qrv_sptestClasInputModelT(QRV_ROW(data), QRV_ROW(tree), QRV_ROW(result),
                                                    const short *nulls, QRV_SERVER_BLOCK) {
  const QRVTaskProcedure procedure = {
      "qrv_sptestClasInputModelT", "DM_testClasModelCmdD",
      "Stored Precedure: qrv_sptestClasInputModelT(locator, input model loc. without callid)", testInputModel,
      QRVTRC_ALL};
  const void *const values[] = {QRV_ROW_VALUES(data), QRV_ROW_VALUES(tree), QRV_ROW_VALUES(result)};
  return procedure.run({qrvDataRowAndModel, values, nulls}, QRV_SERVER_ANSWER);
}
