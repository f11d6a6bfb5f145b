// Asks a running mining task to stop. The task reports into a progress table under its call id; a cancel row there,
// committed from this other connection, is what it finds with its next report.
#include "QRVMessages.h"
#include "QRVProcedure.h"

namespace {

// A task that does not run (any more) needs no cancelling: that is no error.
short requestCancel(QRVMsg &messaging) {
  bool isRunning = false;
  if (messaging.itaskIsRunning(isRunning) < 0) return QRV_ERROR;
  return isRunning ? messaging.writeProgressTable(QRV_STATUS_CANCEL) : short{0};
}

}  // namespace

extern "C" QRV_EXPORT int qrv_spCancelRequest(const char *progressTable, const unsigned char *callId,
                                              const short *nulls, QRV_SERVER_BLOCK) {
  const QRVProcedure procedure = {.entryPoint = "qrv_spCancelRequest",
                                  .callName = "DM_cancelTask",
                                  .callId = QRVCallId(nulls[1] < 0 ? nullptr : callId),
                                  .failedStartMessage = msg::callNotStarted};
  return qrvRunProcedure(procedure, QRV_SERVER_ANSWER, [&](QRVStpManager &manager) {
    if (nulls[0] < 0 || !progressTable)
      return manager.exception(QRV_ERROR, QRV_MODELING, msg::noProgressTable);
    QRVTRACE(QRV_MODELING, QRVTRC_BASIC,
             "Calling qrv_spCancelRequest with 1. progress table " << progressTable);
    QRVTRACE(QRV_MODELING, QRVTRC_BASIC,
             "Calling qrv_spCancelRequest with 2. callid "
                 << (procedure.callId.getCallId() ? procedure.callId.asHexadecimal() : "NULL"));
    manager.setDatabaseInfo("", progressTable, manager.getDatabaseDescr());
    if (manager.initStatus(false) < 0) return manager.stpSetSQLState();
    if (requestCancel(*QRVMsg::getInstance()) < 0) manager.reportKernelError();
  });
}
