/*
 * Holds the error object of a call and passes messages, table names and status requests on to it.
 * The object is absent when memory ran out in the constructor, so each method tests ivError first.
 * Those that return a code then answer QRV_ERROR, getConverter gives null, and createConverter
 * gives a default-constructed converter.
 */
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

void QRVDMBase::exception(short severity, QRV_Component component, msg::Number number,
                          const QRVInserts &inserts) const {
  if (ivError) {
    ivError->exception(severity, component, number, inserts);
  } else {
    // The number and inserts of the message are dropped here: the trace gets a fixed text instead.
    QRVTRACE(QRV_MODELING, QRVTRC_MOST, "ERROR: could not initialize the error object...");
  }
}

void QRVDMBase::resetErrorState() {
  if (ivError) ivError->resetErrorState();
}

short QRVDMBase::setDatabaseInfo(const QRVString &errorTable, const QRVString &progressTable,
                                 QRVHRXDatabaseDescr *connection) {
  if (!ivError) return QRV_ERROR;
  ivError->setDatabaseInfo(errorTable, progressTable, connection);
  // Zero tells that an error object took the names; the tables themselves are not tested here.
  return 0;
}

short QRVDMBase::setErrorTable(const std::optional<QRVString> &table) {
  if (!ivError) return QRV_ERROR;
  // A missing name doesn't skip the call: the default given here is passed on instead.
  ivError->setErrorTable(table.value_or(""));
  return 0;
}

short QRVDMBase::setProgressTable(const std::optional<QRVString> &table) {
  if (!ivError) return QRV_ERROR;
  ivError->setProgressTable(table.value_or(""));
  return 0;
}

short QRVDMBase::init() const {
  return ivError ? ivError->init() : short(QRV_ERROR);
}

short QRVDMBase::initStatus(bool ownsRows) {
  return ivError ? ivError->initStatus(ownsRows) : short(QRV_ERROR);
}

UConverter *QRVDMBase::getConverter() const {
  if (ivError) return ivError->getConverter();
  QRVTRACE(QRV_MODELING, QRVTRC_ALL, "QRVDMBase was not initialized successfully");
  QRVTRACE(QRV_MODELING, QRVTRC_ALL, "no QRVDMError instance found");
  return nullptr;
}

QRVConverter QRVDMBase::createConverter(const QRVString &codePage, bool setDefault) const {
  // The function is called through the class and needs no object, yet it is still tied to ivError,
  // so a failed construction yields no working converter.
  return ivError ? QRVDMError::createConverter(codePage, setDefault) : QRVConverter();
}
