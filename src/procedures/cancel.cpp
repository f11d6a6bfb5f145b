// Asks a running mining task to stop. The task reports into a progress table under its call id; a cancel row there,
// committed from this other connection, is what it finds with its next report.
#include "QRVProcedure.h"

extern "C" QRV_EXPORT int qrv_spCancelRequest(const char *progressTable, const unsigned char *callId,
                                              const short *nulls, QRV_SERVER_BLOCK) {
  const QRVProcedure procedure = {"qrv_spCancelRequest", "DM_cancelTask",
                                  QRVCallId(nulls[1] < 0 ? nullptr : callId)};
  return qrvRunProcedure(procedure, QRV_SERVER_ANSWER, [&](QRVStpManager &manager) {
    if (nulls[0] < 0 || !progressTable) return manager.exception(QRV_ERROR, QRV_MODELING, 1072);
    QRVDMError &error = *manager.error();
    error.setDatabaseInfo("", progressTable, manager.getDatabaseDescr());
    if (error.initStatus(false) < 0) return manager.stpSetSQLState();

    // A task that does not run (any more) needs no cancelling: that leaves no error, unlike a table that fails.
    QRVMsg &messaging = *QRVMsg::getInstance();
    if (messaging.itaskIsRunning()) messaging.writeProgressTable(QRV_STATUS_CANCEL);
    error.synchronizeWithKernelError();
    if (error.getErrorMsgId() != 0) manager.stpSetSQLState();
  });
}
