#include "QRVStpManager.h"

QRVStpManager::QRVStpManager(short &rc, const QRVString &callName, const QRVString &codePage,
                             const QRVCallId &callId, QRVStpAnswer answer, Connects connects)
    : QRVDMBase(rc, QRV_CALL_SQL, callName, QRVString::getDefaultLocale(), codePage, callId),
      ivAnswer(answer) {
  if (rc >= 0) rc = error()->init();
  if (rc >= 0 && connects) rc = stpInit();
}

// Messaging starts before there is a connection, to report why there may be none, and again to work on it.
short QRVStpManager::stpInit() {
  ivDatabase = std::make_unique<QRVHRXDatabaseDescrCS>(QRVHRXDatabaseDescrCS::ofCaller);
  if (!ivDatabase->DbConnect()) {
    ivDatabase.reset();
    exception(QRV_ERROR, QRV_MODELING, 1052);
    return QRV_ERROR;
  }
  error()->setDatabaseInfo("", "", ivDatabase.get());
  return error()->init();
}

// Messaging may still write its last row on the connection.
QRVStpManager::~QRVStpManager() {
  terminate();
  if (ivDatabase) ivDatabase->DbTerminate();
}

short QRVStpManager::stpCommit() {
  return ivDatabase && ivDatabase->commit(true) ? 0 : QRV_ERROR;
}

void QRVStpManager::exception(short severity, QRV_Component component, int32_t number,
                              const QRVInserts &inserts) {
  QRVDMBase::exception(severity, component, number, inserts);
  stpSetSQLState();
}

void QRVStpManager::stpSetSQLState() const {
  ivAnswer.set(error());
}
