#include "QRVDMBase.h"

#include "QRVTrace.h"

QRVDMBase::QRVDMBase(short &rc, QRVCallType callType, const QRVString &callName, const QRVLocale &locale,
                     const QRVString &codePage, const QRVCallId &callId)
    : ivCallType(callType), ivCallName(callName), ivLocale(locale), ivCodePage(codePage), ivCallId(callId) {
  try {
    ivError = std::make_unique<QRVDMError>(rc, callType, callName, locale, codePage, callId);
  } catch (const QRVMemoryException &) {
    rc = QRV_ERROR;  // every operation copes without the error object
  }
}

void QRVDMBase::exception(short severity, QRV_Component component, int32_t number,
                          const QRVInserts &inserts) const {
  if (ivError) {
    ivError->exception(severity, component, number, inserts);
  } else {
    QRVTRACE(QRV_MODELING, QRVTRC_MOST, "ERROR: could not initialize the error object...");
  }
}
