/*
 * Ties one call to three things outside the object: the process's trace, the thread's default
 * converter and the thread's messaging object. Construction sets up converter and trace; messaging
 * starts later, in init, which the first raised message calls by itself. ivInitialized records
 * whether a reference on messaging is held, and init and the destructor use it to pair each
 * QRVMsg::init with one exit. The last message is kept in the object, so it can be asked for even
 * when messaging could not be reached.
 */
#include "QRVDMError.h"

#include <cstdlib>
#include <cstring>
#include <utility>

#include "QRVMessages.h"
#include "QRVTrace.h"
#include "QRVUFile.h"

namespace {

constexpr const char *noMessagingText = "Messaging not initialized !";

// The error log that the environment names, if it can be written.
const char *configuredErrorLog() {
  // An unset and an empty variable count the same. NONE is handed on without a probe, since it is
  // no file name; any other name is returned only if the file can be opened now.
  const char *name = std::getenv("QRV_JW_ERRORFILE");
  if (!name || !*name) return nullptr;
  if (std::string_view(name) == "NONE") return name;
  QRVULogFile probe;
  if (!probe.open(name, QRVULogFile::CONFIGURED)) return nullptr;
  probe.shareWithAll();
  return name;
}

bool haveOneCodePage(const UConverter &one, const UConverter &other) {
  UErrorCode error = U_ZERO_ERROR;
  // ICU functions return at once when the error code already holds a failure, so one check after
  // both calls is enough, and it keeps strcmp from a null name.
  const char *name = ucnv_getName(&one, &error), *otherName = ucnv_getName(&other, &error);
  return U_SUCCESS(error) && std::strcmp(name, otherName) == 0;
}

// A routine may run within the SQL of another, whose documents still look at the thread's converter.
void makeDefault(const UConverter &converter) {
  // The thread receives a copy, so the converter passed in stays with its owner.
  if (!haveOneCodePage(converter, QRVString::getDefaultConverter()))
    QRVString::setDefaultConverter(QRVString::copyConverter(converter));
}

}  // namespace

QRVDMError::QRVDMError(QRVCallType callType, const QRVString &callName, const QRVLocale &locale,
                       const QRVCallId &callId)
    : ivCallType(callType), ivCallName(callName), ivLocale(locale), ivCallId(callId) {}

QRVDMError::QRVDMError(short &rc, QRVCallType callType, const QRVString &callName, const QRVLocale &locale,
                       const QRVString &codePage, const QRVCallId &callId)
    : QRVDMError(callType, callName, locale, callId) {
  rc = initInstance(codePage);
}

QRVDMError::QRVDMError(short &rc, QRVCallType callType, const QRVString &callName, const QRVLocale &locale,
                       const QRVString &codePage, const QRVCallId &callId, const QRVString &errorTable,
                       const QRVString &progressTable, QRVHRXDatabaseDescr &connection)
    : QRVDMError(callType, callName, locale, callId) {
  // Must come before initInstance: a failure there raises a message, which starts messaging with
  // the tables and connection known by then.
  setDatabaseInfo(errorTable, progressTable, &connection);
  rc = initInstance(codePage);
}

short QRVDMError::initInstance(const QRVString &codePage) {
  // The converter comes first because the trace is given it. For an unknown code page the trace is
  // not started, and the message becomes the result.
  ivConverter = createConverter(codePage, true);
  short rc = 0;
  if (!ivConverter) {
    rc = exception(QRV_ERROR, QRV_DATA_ACCESS, msg::codePageNotSupported, {codePage});
  } else {
    rc = initTrace(ivConverter.get(), &ivLocale);
    if (rc < 0) exception(QRV_ERROR, QRV_DATA_ACCESS, msg::traceNotStarted);
  }
  QRVTRACE(QRV_DATA_ACCESS, QRVTRC_ALL, "QRVDMError object created.");
  return rc;
}

// ivInitialized is not copied and stays false, so the copy never releases a reference that it did
// not take. Its converter is a new one, made by name without touching the thread's default; the
// connection is shared.
QRVDMError::QRVDMError(const QRVDMError &other)
    : ivCallType(other.ivCallType),
      ivCallName(other.ivCallName),
      ivLocale(other.ivLocale),
      ivCallId(other.ivCallId),
      ivErrorTable(other.ivErrorTable),
      ivProgressTable(other.ivProgressTable),
      ivConnection(other.ivConnection),
      ivLastMessage(other.ivLastMessage) {
  if (other.ivConverter)
    ivConverter = createConverter(QRVString::getConverterName(*other.ivConverter), false);
}

QRVDMError::~QRVDMError() {
  if (ivInitialized) QRVMsg::exit();
  QRVTRACE(QRV_DATA_ACCESS, QRVTRC_ALL, "QRVDMError object deleted.");
}

QRVDMError QRVDMError::initForPMMLConverter(short &rc) {
  return QRVDMError(rc, QRV_CALL_PMML_CONVERSION, "PMML Conversion", QRVString::getDefaultLocale(), "",
                    QRVCallId());
}

short QRVDMError::initTrace(const UConverter *converter, const QRVLocale *locale) {
  return QRVTrace::init("QRV_JW_TRACEFILE", "qrvJwTrace.log", "QRV_JW_TRACELEVEL", QRVTRC_MINIMUM,
                        "QRV_JW_TRACECOMP", QRV_ALL_COMPONENTS, converter, locale);
}

QRVConverter QRVDMError::createConverter(const QRVString &codePage, bool setDefault) {
  int isNumber = 0;
  // "1208" is taken as a number and looked up as a CCSID, "UTF-8" as a name. A failed lookup gives
  // null and leaves the thread's default as it was.
  const int ccsid = codePage.asInteger(isNumber);  // an empty text is 0: the system's code page
  QRVConverter converter =
      isNumber ? QRVString::createConverter(ccsid) : QRVString::createConverter(codePage);
  if (converter && setDefault) makeDefault(*converter);
  return converter;
}

void QRVDMError::resumeCodePage() const {
  if (ivConverter) makeDefault(*ivConverter);
}

void QRVDMError::setDatabaseInfo(const QRVString &errorTable, const QRVString &progressTable,
                                 QRVHRXDatabaseDescr *connection) {
  ivErrorTable = errorTable;
  ivProgressTable = progressTable;
  // Only the pointer is kept, so the connection must outlive each init that may still use it.
  ivConnection = connection;
}

short QRVDMError::init() {
  // The old reference is given back before a new one is taken, which keeps the count at one per
  // object.
  if (std::exchange(ivInitialized, false)) {
    QRVTRACE(QRV_DATA_ACCESS, QRVTRC_ALL, "QRVDMError::init() was called more than once");
    QRVMsg::exit();
  }
  QRVCallSetup setup = {.type = ivCallType,
                        .name = ivCallName,
                        .id = ivCallId,
                        .catalogPath = "/opt/Quarrox/lib/qrvmsg",
                        .errorFile = configuredErrorLog(),
                        .errorTable = ivErrorTable,
                        .connection = ivConnection,
                        .converter = ivConverter.get(),
                        .locale = &ivLocale};
  // Declared outside the branch because setup holds only a pointer to its characters, which must
  // last until QRVMsg::init returns.
  const std::string usualErrorLog = QRVUFile::getTempDirectory() + "qrvJwError.log";
  if (!setup.errorFile && ivCallType != QRV_CALL_PMML_CONVERSION) {
    setup.errorFile = usualErrorLog.c_str();
    setup.errorFileOrigin = QRVULogFile::WELL_KNOWN;
  }
  const short status = QRVMsg::init(setup);
  // Set even after a bad status, so that the reference is released later;
  // synchronizeWithKernelError also does nothing without it.
  ivInitialized = true;
  if (status != 0) synchronizeWithKernelError();
  return status;
}

short QRVDMError::initStatus(bool ownsRows) {
  QRVMsg *messaging = QRVMsg::getInstance();
  // Messaging is not started here: without a messaging object the result is QRV_ERROR.
  const short status = messaging ? messaging->iinitStatus(ivProgressTable, ownsRows) : short(QRV_ERROR);
  if (status != 0) synchronizeWithKernelError();
  return status;
}

short QRVDMError::exception(short severity, QRV_Component component, msg::Number number,
                            const QRVInserts &inserts) {
  if (!ivInitialized) init();
  // Stored after init, so a message that init left there gives way to this one. The fallback text
  // remains only if there is no messaging object.
  ivLastMessage = {severity, number, QRVString("S 9999: ") + noMessagingText};
  if (QRVMsg *messaging = QRVMsg::getInstance()) {
    messaging->iexception(severity, component, number, inserts);
    ivLastMessage.text = messaging->igetFullMessage(number, severity, inserts);
  }
  return severity;
}

void QRVDMError::synchronizeWithKernelError() {
  if (!ivInitialized) return;
  const QRVMsg *messaging = QRVMsg::getInstance();
  ivLastMessage =
      messaging ? messaging->currentError() : QRVMessage{QRV_ERROR, msg::noMessaging, noMessagingText};
}

void QRVDMError::resetErrorState() {
  ivLastMessage = {};
  // The thread's object is cleared too, or the next synchronizeWithKernelError would bring the old
  // message back.
  if (QRVMsg *messaging = ivInitialized ? QRVMsg::getInstance() : nullptr) messaging->iresetMessage();
}

QRVString QRVDMError::getExternalMsgId() const {
  QRVString code = "00000";
  if (QRVErrorMap::getExternalError(ivCallType, ivLastMessage.number, ivLastMessage.severity, code) != 0)
    QRVTRACE(QRV_DATA_ACCESS, QRVTRC_MINIMUM,
             "QRVDMError::getExternalMsgId() failed (" << ivLastMessage.number << ")");
  return code;
}
