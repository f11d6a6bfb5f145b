// The steps of the database access in the trace.
#pragma once

#include "QRVMessages.h"
#include "QRVMsg.h"
#include "QRVTrace.h"

// One record of all the pieces. It is built only when it is written, and never throws.
template <class... Pieces>
void qrvTraceStep(const Pieces &...pieces) {
  if (!QRVTrace::isEnabled(QRV_DATA_ACCESS, QRVTRC_BASIC)) return;
  try {
    QRVTraceText text;
    (text << ... << pieces);
    QRVMsg::trace(QRV_DATA_ACCESS, 1, msg::traceText, {text.str()});
  } catch (const std::bad_alloc &) {
  }
}
