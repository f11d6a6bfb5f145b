/*
 * Runs the work of a stored procedure inside one messaging turn and turns whatever happens into an
 * answer for the server. A manager that cannot start skips the work and sets the SQLSTATE itself;
 * an exception is caught and written straight to the answer.
 */
#include "QRVProcedure.h"

#include "QRVMessagingTurn.h"

int qrvRunProcedure(const QRVProcedure &procedure, const QRVServerBlock &server,
                    const std::function<void(QRVStpManager &)> &work) {
  const QRVNewHandler newHandler;
  try {
    // Made before the manager and so destroyed after it: the manager's destructor still runs
    // within the turn.
    const QRVMessagingTurn turn;
    qrvStartLibraries();
    short rc = 0;
    QRVStpManager manager(rc, procedure.callName, qrvCodePageOf(server.databaseInformation), procedure.callId,
                          server.answer, procedure.connects);
    if (rc < 0) {
      if (procedure.failedStartTrace) QRVTRACE(QRV_MODELING, QRVTRC_BASIC, procedure.failedStartTrace);
      if (procedure.failedStartMessage) manager.exception(rc, QRV_MODELING, procedure.failedStartMessage);
      manager.stpSetSQLState();
    } else {
      work(manager);
      manager.stpExit();
    }
  } catch (const std::bad_alloc &) {
    // This handler must precede the one for std::exception, from which bad_alloc derives.
    server.answer.setOutOfMemory();
    const char *name = procedure.nameInMemoryTrace ? procedure.nameInMemoryTrace : procedure.entryPoint;
    QRVTRACE(QRV_MODELING, QRVTRC_BASIC, "Memory exception in " << name);
  } catch (const std::exception &exception) {
    server.answer.set(QRV_ERROR_SQLSTATE, exception.what());
    QRVTRACE(QRV_MODELING, QRVTRC_BASIC, exception.what() << " in " << procedure.entryPoint);
  } catch (...) {
    server.answer.set(QRV_ERROR_SQLSTATE, "The procedure ended with an unknown exception.");
  }
  QRVTRACE(QRV_MODELING, procedure.endTraceLevel, "Leaving " << procedure.entryPoint);
  return 0;
}
