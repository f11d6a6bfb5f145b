#include "QRVMsg.h"

#include <cerrno>
#include <iostream>
#include <system_error>
#include <utility>

#include "QRVConnection.h"
#include "QRVErrorLog.h"
#include "QRVMessageCatalog.h"
#include "QRVMutex.h"
#include "QRVProgress.h"
#include "QRVTrace.h"

namespace {

thread_local std::unique_ptr<QRVMsg> threadsObject;

constexpr int32_t memoryMessage = 1003;
constexpr const char *memoryText = "Memory allocation error occurred.";

bool replaces(short severity, short current) {
  switch (severity) {
    case QRV_INFORMATION:
      return current == QRV_INFORMATION;
    case QRV_WARNING:
      return current >= QRV_INFORMATION;
    default:
      return true;
  }
}

}  // namespace

// ---- The object of the thread ---------------------------------------------------------------------------

QRVMsg *QRVMsg::getInstance() {
  return threadsObject.get();
}

short QRVMsg::init(const QRVCallSetup &setup) {
  std::unique_ptr<QRVMsg> successor(new QRVMsg(setup));
  if (threadsObject) {
    successor->ivRefCount = threadsObject->ivRefCount + 1;
    if (!setup.connection || setup.connection == threadsObject->ivConnection) {
      successor->takeOver(*threadsObject);
    } else {
      threadsObject->writeEndRow();
    }
  }
  threadsObject = std::move(successor);
  QRVTRACE(QRV_DATA_ACCESS, QRVTRC_ALL,
           "QRVMsg::init() called, RefCount set to " << threadsObject->ivRefCount);
  return threadsObject->start(setup);
}

void QRVMsg::exit() {
  if (!threadsObject) return;
  --threadsObject->ivRefCount;
  QRVTRACE(QRV_DATA_ACCESS, QRVTRC_ALL,
           "QRVMsg::exit() called, RefCount set to " << threadsObject->ivRefCount);
  if (threadsObject->ivRefCount > 0) return;
  threadsObject->writeEndRow();
  threadsObject.reset();
}

QRVMsg::QRVMsg(const QRVCallSetup &setup)
    : ivCallType(setup.type),
      ivCallName(setup.name),
      ivCallId(setup.id),
      ivConnection(setup.connection),
      ivCatalog(std::make_unique<QRVMessageCatalog>(
          setup.catalogPath ? setup.catalogPath : "qrvmsg", setup.converter,
          setup.locale ? setup.locale->icuLocale() : icu::Locale())),
      ivMemoryErrorText(ivCatalog->asUTF8(ivCatalog->text(memoryMessage, memoryText))),
      ivErrorLog(std::make_unique<QRVErrorLog>()),
      ivErrorTableName(setup.errorTable),
      ivProgress(std::make_unique<QRVProgress>()) {
  // The report of memory exhaustion has a date, and ICU crashes when it lacks the memory to load what dates need.
  static const std::string loaded =
      QRVULogFile::timeStamp(setup.locale ? setup.locale->icuLocale() : icu::Locale());
}

// The connection may be gone when a thread ends without its last exit: nothing here uses it.
QRVMsg::~QRVMsg() = default;

void QRVMsg::takeOver(QRVMsg &predecessor) {
  ivConnection = predecessor.ivConnection;
  if (predecessor.ivCallId.getCallId()) ivCallId = predecessor.ivCallId;
  if (ivErrorTableName.isEmpty()) ivErrorTableName = predecessor.ivErrorTableName;
  // The rows that this call has written into its error table stay.
  const bool sameRows = ivErrorTableName == predecessor.ivErrorTableName && ivCallId == predecessor.ivCallId;
  if (sameRows) std::swap(ivErrorTable, predecessor.ivErrorTable);
  std::swap(ivProgress, predecessor.ivProgress);
}

short QRVMsg::start(const QRVCallSetup &setup) {
  QRVTRACE(QRV_DATA_ACCESS, QRVTRC_BASIC, "[Start] Initializing Messaging (iinit)");
  QRVTRACE(QRV_DATA_ACCESS, QRVTRC_MOST,
           "Call Name: [" << ivCallName << "] Converter Name: ["
                          << QRVString::getConverterName(ivCatalog->converter()) << "] Error File: ["
                          << (setup.errorFile ? setup.errorFile : "Null") << "] Error Table: ["
                          << ivErrorTableName << "] DB Descriptor: [" << (ivConnection ? "NOT " : "")
                          << "NULL]");

  // Everything is set up before the first failure is raised, so that each of them finds all that works.
  const bool logIsOpen = ivErrorLog->open(setup.errorFile, setup.errorFileOrigin);
  QRVReportTable::Failure tableFailure;
  if (ivConnection && !ivErrorTableName.isEmpty() && !ivErrorTable) {
    auto table = std::make_unique<QRVReportTable>(QRVReportTable::errorTable, *ivConnection);
    tableFailure = table->check(ivErrorTableName);
    if (!tableFailure.number) tableFailure = table->deleteOldRecords(ivCallId);
    if (!tableFailure.number) ivErrorTable = std::move(table);
  }

  short status = 0;
  if (!logIsOpen) status = iexception(QRV_ERROR, QRV_DATA_ACCESS, 2097, {setup.errorFile});
  if (!ivCatalog->isOpen())
    status = iexception(QRV_ERROR, QRV_DATA_ACCESS, 2499, {setup.catalogPath, ivCatalog->localeName()});
  if (tableFailure.number)
    status = iexception(QRV_ERROR, QRV_DATA_ACCESS, tableFailure.number, tableFailure.inserts);
  QRVTRACE(QRV_DATA_ACCESS, QRVTRC_BASIC, "[End  ] Initializing Messaging (iinit)");
  return status;
}

// ---- Messages -------------------------------------------------------------------------------------------

short QRVMsg::exception(short severity, QRV_Component component, int32_t number, const QRVInserts &inserts) {
  if (threadsObject) threadsObject->iexception(severity, component, number, inserts);
  return severity;
}

short QRVMsg::iexception(short severity, QRV_Component component, int32_t number, const QRVInserts &inserts) {
  if (const int error = std::exchange(errno, 0))
    QRVTRACE(component, QRVTRC_BASIC, "OS Error " << error << " " << std::generic_category().message(error));

  const QRVMessage message = {severity, number, igetFullMessage(number, severity, inserts)};
  ivErrorLog->writeMessage(ivCatalog->asUTF8(message.text), ivCatalog->locale());
  QRVTRACE(component, QRVTRC_BASIC, "TID: " << QRVMutex::getCurrentThreadID() << " \n" << message.text);

  if (ivErrorTable && !ivIsWritingErrorRow) {
    struct Guard {  // opened on every way out
      explicit Guard(bool &flag) : ivFlag(flag) { ivFlag = true; }
      ~Guard() { ivFlag = false; }
      bool &ivFlag;
    } guard(ivIsWritingErrorRow);
    if (!writeErrorTable(message, component, inserts))
      iexception(QRV_ERROR, QRV_DATA_ACCESS, 2756, {ivErrorTableName});
  }

  if (replaces(severity, ivCurrentError.severity)) ivCurrentError = message;
  errno = 0;  // what the reports left there says nothing of the next failure
  return severity;
}

bool QRVMsg::writeErrorTable(const QRVMessage &message, QRV_Component component, const QRVInserts &inserts) {
  QRVTRACE(QRV_DATA_ACCESS, QRVTRC_ALL,
           "[Start] Writing record to error table (excId = " << message.number << ")");
  QRVString externalCode;
  QRVErrorMap::getExternalError(ivCallType, message.number, message.severity, externalCode);
  std::vector<QRVSqlValue> row = {
      ivCallId,   QRVErrorMap::severity(message.severity), externalCode,          message.number,
      ivCallName, QRVErrorMap::componentName(component),   QRVReportTable::now(), message.text,
  };
  QRVReportTable::append(row, inserts);
  return ivErrorTable->insert(row);
}

QRVString QRVMsg::igetMessage(int32_t number, const char *defaultText, const QRVInserts &inserts) const {
  return ivCatalog->text(number, defaultText, inserts);
}

QRVString QRVMsg::igetFullMessage(int32_t number, short severity, const QRVInserts &inserts) const {
  return ivCatalog->fullText(number, severity, inserts);
}

void QRVMsg::trace(QRV_Component component, int level, int32_t number,
                   std::initializer_list<QRVInsert> inserts) {
  if (level < 0 || component < 0 || component >= QRV_COMPONENT_COUNT) return;
  const QRVTRCLVL required = level <= 1 ? QRVTRC_BASIC : level == 2 ? QRVTRC_MOST : QRVTRC_ALL;
  if (!QRVTrace::isEnabled(component, required)) return;

  QRVString text = "Trace information.";
  if (threadsObject) {
    text = threadsObject->igetMessage(number, text.c_str(), inserts);
  } else {
    for (const QRVInsert &insert : inserts) text.append(" ").append(insert.text().value_or(""));
  }
  QRVTrace::write(text.c_str(), component, required);
}

// ---- Memory exhaustion ----------------------------------------------------------------------------------

void QRVMsg::newHandlerExtended() {
  // Memory that runs out again while this is reported ends in the exception right away.
  if (threadsObject && threadsObject->ivReserve.spend()) {
    std::cerr << "S 1003: " << memoryText << std::endl;
    threadsObject->ivErrorLog->writeLine("S 1003: " + threadsObject->ivMemoryErrorText);
    threadsObject->iexception(QRV_SEVERE, QRV_DATA_ACCESS, memoryMessage);
  }
  throw QRVMemoryException();
}
