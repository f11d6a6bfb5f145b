// Nearly all messages about data, tasks and results are those of one component.
#pragma once

#include "QRVMsg.h"

// Both return the status that goes with the message.
inline short qrvRefuse(msg::Number message, const QRVInserts &inserts = {}) {
  return QRVMsg::exception(QRV_ERROR, QRV_DATA_ACCESS, message, inserts);
}
inline short qrvWarn(msg::Number message, const QRVInserts &inserts = {}) {
  return QRVMsg::exception(QRV_WARNING, QRV_DATA_ACCESS, message, inserts);
}
