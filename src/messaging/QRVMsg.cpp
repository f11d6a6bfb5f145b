#include "QRVMsg.h"

#include "QRVTrace.h"

QRVMsg *QRVMsg::getInstance() {
  return nullptr;
}

short QRVMsg::exception(short severity, QRV_Component component, int32_t number, const QRVInserts &inserts) {
  if (QRVMsg *messaging = getInstance()) messaging->iexception(severity, component, number, inserts);
  return severity;
}

short QRVMsg::iexception(short severity, QRV_Component, int32_t, const QRVInserts &) {
  return severity;
}

void QRVMsg::newHandlerExtended() {
  throw QRVMemoryException();
}
