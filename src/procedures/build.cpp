// The nine procedures that build a model and store it: one for each mining function, times three ways in
// which the task comes: as a text, or in a row of a table, with or without a call id.
#include "QRVDMMiningTask.h"
#include "QRVTaskProcedure.h"

QRV_RUNS_TASK_TEXT(qrv_spbuildClusModel, QRVDMClusTask, "DM_buildClusModel",
                   "Stored Precedure: qrv_spbuildClusModel")
QRV_RUNS_TASK_TEXT(qrv_spbuildClasModel, QRVDMClasTask, "DM_buildClasModel",
                   "Stored Procedure: qrv_spbuildClasModel(CLOB + callid)")
QRV_RUNS_TASK_TEXT(qrv_spbuildRuleModel, QRVDMRuleTask, "DM_buildRuleModel",
                   "Stored Procedure: qrv_spbuildRuleModel(CLOB + callid)")

QRV_RUNS_TASK_ROW_WITH_CALL_ID(qrv_spbuildClusModelTC, QRVDMClusTask, "DM_buildClusModel",
                               "Stored Precedure: qrv_spbuildClusModelTC(locator with callid)")
QRV_RUNS_TASK_ROW_WITH_CALL_ID(qrv_spbuildClasModelTC, QRVDMClasTask, "DM_buildClasModel",
                               "Stored Precedure: qrv_spbuildClasModelTC(locator with callid)")
QRV_RUNS_TASK_ROW_WITH_CALL_ID(qrv_spbuildRuleModelTC, QRVDMRuleTask, "DM_buildRuleModel",
                               "Stored Precedure: qrv_spbuildRuleModelTC(locator with callid)")

QRV_RUNS_TASK_ROW(qrv_spbuildClusModelT, QRVDMClusTask, "DM_buildClusModelCmd",
                  "Stored Precedure: qrv_spbuildClusModelCmd(locator without callid)",
                  .endTraceLevel = QRVTRC_NONE, .tracesAnswerOfFailedRead = true)
QRV_RUNS_TASK_ROW(qrv_spbuildClasModelT, QRVDMClasTask, "DM_buildClasModelCmd",
                  "Stored Precedure: qrv_spbuildClasModelT(locator without callid)")
QRV_RUNS_TASK_ROW(qrv_spbuildRuleModelT, QRVDMRuleTask, "DM_buildRuleModelCmd",
                  "Stored Precedure: qrv_spbuildRuleModelCmd(locator without callid)")
