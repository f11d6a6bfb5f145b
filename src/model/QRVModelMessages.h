// All messages about stored models are errors of one component.
#pragma once

#include "QRVMsg.h"

// Returns the status that goes with the message.
inline short qrvRefuseModel(msg::Number message, const QRVInserts &inserts = {}) {
  return QRVMsg::exception(QRV_ERROR, QRV_MODELING, message, inserts);
}
