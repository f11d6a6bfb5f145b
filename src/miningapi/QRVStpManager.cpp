#include "QRVStpManager.h"

#include "QRVMessages.h"
#include "QRVTrace.h"

QRVStpManager::QRVStpManager(short &rc, const QRVString &callName, const QRVString &codePage,
                             const QRVCallId &callId, QRVStpAnswer answer, Connects connects)
    : QRVDMBase(rc, QRV_CALL_SQL, callName, QRVString::getDefaultLocale(), codePage, callId),
      ivAnswer(answer) {
  if (rc >= 0) rc = error()->init();
  if (rc >= 0 && connects == ON_CALLER_CONNECTION) rc = stpInit();
}

// Messaging starts before there is a connection, to report why there may be none, and again to work on it.
short QRVStpManager::stpInit() {
  QRVTRACE(QRV_MODELING, QRVTRC_ALL, "Calling QRVStpManager::stpInit()");
  ivDatabase = std::make_unique<QRVHRXDatabaseDescrCS>(QRVHRXDatabaseDescrCS::ofCaller);
  QRVTRACE(QRV_MODELING, QRVTRC_ALL, "Database descriptor successfully created.");
  if (!ivDatabase->DbConnect()) {
    ivDatabase.reset();
    exception(QRV_ERROR, QRV_MODELING, msg::connectionNotOpened);
    return QRV_ERROR;
  }
  error()->setDatabaseInfo("", "", ivDatabase.get());
  try {
    return error()->init();
  } catch (const std::bad_alloc &) {  // no destructor runs for a manager that was not made
    ivDatabase->DbTerminate();
    throw;
  }
}

// Messaging ends first: it may still write its last row on the connection.
QRVStpManager::~QRVStpManager() {
  terminate();
  if (ivDatabase) ivDatabase->DbTerminate();
}

void QRVStpManager::stpExit() {
  QRVMsg *messaging = QRVMsg::getInstance();
  if (!messaging || messaging->iendReports() >= 0) return;
  const std::string_view state = ivAnswer.sqlState ? ivAnswer.sqlState : "";
  if (state.starts_with("38")) return;  // the first failure is the one to be told
  reportKernelError();
}

short QRVStpManager::stpCommit() {
  return ivDatabase && ivDatabase->commit(true) ? 0 : QRV_ERROR;
}

short QRVStpManager::run(QRVDMTask &task, const QRVLobLocator &model) {
  error()->resetErrorState();
  task.setDBInfo(*ivDatabase);
  task.setModelId(model.lobId);
  if (const short rc = task.run(); rc < 0) {
    QRVTRACE(QRV_MODELING, QRVTRC_ALL, "QRVStpManager: run was not successful...");
    // Without an error of its own it would look like a success or a warning.
    if (task.error()->getErrorSeverity() >= 0) task.exception(QRV_ERROR, QRV_MODELING, msg::noModelProduced);
    ivAnswer.set(task.error());
    return rc;
  }

  QRVTRACE(QRV_MODELING, QRVTRC_ALL, "the mining run was successful so write the model into the db...");
  if (!task.getModel()) {
    QRVTRACE(QRV_MODELING, QRVTRC_MOST, "No model found, but mining run was successfull???");
    exception(QRV_ERROR, QRV_MODELING, msg::noModelProduced);
    return QRV_ERROR;
  }
  QRVTRACE(QRV_MODELING, QRVTRC_ALL, "call copyHeadedModelIntoDb()...");
  const int32_t written = task.getModel()->copyHeadedModelIntoDb(*ivDatabase, model);
  if (written < 0) {
    QRVTRACE(QRV_MODELING, QRVTRC_MOST, "Could not write the model into the database.");
    reportKernelError();
    return static_cast<short>(written);
  }
  QRVTRACE(QRV_MODELING, QRVTRC_ALL,
           "The mining run was successful and the model was written into the database.");
  return 0;
}

void QRVStpManager::exception(short severity, QRV_Component component, msg::Number number,
                              const QRVInserts &inserts) {
  QRVDMBase::exception(severity, component, number, inserts);
  stpSetSQLState();
}

void QRVStpManager::stpSetSQLState() const {
  ivAnswer.set(error());
}

void QRVStpManager::reportKernelError() {
  error()->synchronizeWithKernelError();
  stpSetSQLState();
}
