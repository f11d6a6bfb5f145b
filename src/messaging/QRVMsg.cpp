#include "QRVMsg.h"

#include <algorithm>
#include <cerrno>
#include <iostream>
#include <system_error>
#include <utility>

#include "QRVErrorLog.h"
#include "QRVHRXDatabaseDescr.h"
#include "QRVMessageCatalog.h"
#include "QRVMessages.h"
#include "QRVMutex.h"
#include "QRVPerThread.h"
#include "QRVProgress.h"
#include "QRVTrace.h"

namespace {

using ThreadsObject = QRVPerThread<QRVMsg>;

// A trace record without a text from the catalog shows this many inserts; one that is not given is a blank.
constexpr size_t tracedInserts = 6;

constexpr const char *memoryText = "Memory allocation error occurred.";

QRVMessage memoryError(const QRVMessageCatalog &catalog) {
  return {QRV_SEVERE, msg::noMemory,
          QRVMessageCatalog::fullNumber(msg::noMemory, QRV_SEVERE) + catalog.text(msg::noMemory, memoryText)};
}

// Whether a message takes the place of the current error, by the severities of the two.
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

std::string_view QRVMessage::withoutNumber() const {
  const size_t numberLength = QRVMessageCatalog::fullNumber(number, severity).length();
  return text.view().substr(std::min<size_t>(numberLength, text.length()));
}

// ---- The object of the thread ---------------------------------------------------------------------------

QRVMsg *QRVMsg::getInstance() {
  return ThreadsObject::find();
}

short QRVMsg::init(const QRVCallSetup &setup) {
  std::unique_ptr<QRVMsg> successor(new QRVMsg(setup));
  if (QRVMsg *predecessor = getInstance()) {
    successor->ivRefCount = predecessor->ivRefCount + 1;
    if (!setup.connection || setup.connection == predecessor->ivConnection) {
      successor->takeOver(*predecessor);
    } else {
      predecessor->iendReports();
    }
  }
  QRVMsg &messaging = ThreadsObject::set(std::move(successor));
  QRVTRACE(QRV_DATA_ACCESS, QRVTRC_ALL, "QRVMsg::init() called, RefCount set to " << messaging.ivRefCount);
  try {
    return messaging.iinit(setup);
  } catch (...) {
    exit();
    throw;
  }
}

void QRVMsg::exit() noexcept {
  QRVMsg *messaging = getInstance();
  if (!messaging) return;
  --messaging->ivRefCount;
  QRVTRACE(QRV_DATA_ACCESS, QRVTRC_ALL, "QRVMsg::exit() called, RefCount set to " << messaging->ivRefCount);
  if (messaging->ivRefCount > 0) return;
  qrvCleanUp([&] { messaging->iendReports(); });
  ThreadsObject::reset();
}

// The work of the call is committed first, since a row that the server refuses may roll back the whole unit
// of work. Only that commit decides the status: a call does not fail for a row that is not written.
short QRVMsg::iendReports() {
  const bool endRowIsDue = ivProgress->table && ivProgress->ownsRows;
  if (!endRowIsDue && !(ivErrorTable && ivMemoryRowIsDue)) return 0;
  const bool committed = ivConnection->undoToSavepoint() && ivConnection->commit(true);
  QRVMessage outcome = std::exchange(ivCurrentError, {});
  qrvCleanUp([&] {
    writeDueMemoryRow();
    if (endRowIsDue) writeProgressTable(QRV_STATUS_END);
    ivProgress->ownsRows = false;
  });
  ivCurrentError = std::move(outcome);
  return committed ? 0 : QRV_ERROR;
}

QRVMsg::QRVMsg(const QRVCallSetup &setup)
    : ivNewHandlerBuffer(std::make_unique_for_overwrite<NewHandlerBuffer>()),
      ivCallType(setup.type),
      ivCallName(setup.name),
      ivCallId(setup.id),
      ivConnection(setup.connection),
      ivCatalog(std::make_unique<QRVMessageCatalog>(
          setup.catalogPath ? setup.catalogPath : "qrvmsg", setup.converter,
          setup.locale ? setup.locale->icuLocale() : icu::Locale())),
      ivMemoryError(memoryError(*ivCatalog)),
      ivMemoryErrorText(ivCatalog->asUTF8(ivMemoryError.text)),
      ivErrorLog(std::make_unique<QRVErrorLog>()),
      ivErrorTableName(setup.errorTable),
      ivProgress(std::make_unique<QRVProgress>()) {}

// Must not use the connection: that may be gone when a thread ends without its last exit.
QRVMsg::~QRVMsg() = default;

void QRVMsg::takeOver(QRVMsg &predecessor) {
  ivMemoryRowIsDue = predecessor.ivMemoryRowIsDue;
  ivConnection = predecessor.ivConnection;
  if (predecessor.ivCallId.getCallId()) ivCallId = predecessor.ivCallId;
  if (ivErrorTableName.isEmpty()) ivErrorTableName = predecessor.ivErrorTableName;
  // The rows that this call has written into its error table stay.
  const bool sameRows = ivErrorTableName == predecessor.ivErrorTableName && ivCallId == predecessor.ivCallId;
  if (sameRows) std::swap(ivErrorTable, predecessor.ivErrorTable);
  std::swap(ivProgress, predecessor.ivProgress);
}

short QRVMsg::iinit(const QRVCallSetup &setup) {
  QRVTRACE(QRV_DATA_ACCESS, QRVTRC_BASIC, "[Start] Initializing Messaging (iinit)");
  QRVTRACE(QRV_DATA_ACCESS, QRVTRC_MOST,
           "Call Name: [" << ivCallName << "] Converter Name: ["
                          << QRVString::getConverterName(ivCatalog->converter()) << "] Error File: ["
                          << (setup.errorFile ? setup.errorFile : "Null") << "] Error Table: ["
                          << ivErrorTableName << "] DB Descriptor: [" << (ivConnection ? "NOT " : "")
                          << "NULL]");

  // All is set up before the first failure is raised, so that its message reaches everything that works.
  const bool logIsOpen = ivErrorLog->open(setup.errorFile, setup.errorFileOrigin);
  QRVReportTable::Failure tableFailure;
  if (ivConnection && !ivErrorTableName.isEmpty() && !ivErrorTable) {
    auto table = std::make_unique<QRVReportTable>(QRVReportTable::errorTable, *ivConnection);
    tableFailure = table->check(ivErrorTableName);
    if (!tableFailure.number) {
      // In use before its old rows are removed: when the server refuses that, its reason is written into it.
      ivErrorTable = std::move(table);
      tableFailure = ivErrorTable->deleteOldRecords(ivCallId);
    }
    if (tableFailure.number) ivErrorTable.reset();
  }
  if (QRVTrace::isEnabled(QRV_DATA_ACCESS, QRVTRC_MOST)) {
    const QRVConverter system = QRVString::createConverter(0);
    QRVTRACE(QRV_DATA_ACCESS, QRVTRC_MOST,
             "System Codepage: [" << (system ? QRVString::getConverterName(*system) : "Null") << "]");
  }

  short status = 0;
  if (!logIsOpen) status = iexception(QRV_ERROR, QRV_DATA_ACCESS, msg::errorLogNotOpened, {setup.errorFile});
  if (!ivCatalog->isOpen())
    status = iexception(QRV_ERROR, QRV_DATA_ACCESS, msg::messageCatalogNotOpened,
                        {setup.catalogPath, getLocaleName()});
  if (tableFailure.number)
    status = iexception(QRV_ERROR, QRV_DATA_ACCESS, tableFailure.number, tableFailure.inserts);
  QRVTRACE(QRV_DATA_ACCESS, QRVTRC_BASIC, "[End  ] Initializing Messaging (iinit)");
  return status;
}

// ---- Messages -------------------------------------------------------------------------------------------

short QRVMsg::exception(short severity, QRV_Component component, msg::Number number,
                        const QRVInserts &inserts) {
  if (QRVMsg *messaging = getInstance()) messaging->iexception(severity, component, number, inserts);
  return severity;
}

short QRVMsg::iexception(short severity, QRV_Component component, msg::Number number,
                         const QRVInserts &inserts) {
  if (const int error = std::exchange(errno, 0))
    QRVTRACE(component, QRVTRC_BASIC, "OS Error " << error << " " << std::generic_category().message(error));

  const QRVMessage message = {severity, number, igetFullMessage(number, severity, inserts)};
  log(message, ivCatalog->asUTF8(message.text), component);
  writeDueMemoryRow();
  writeErrorTable(message, component, inserts);

  if (number != ivKeptFromCaller && replaces(severity, ivCurrentError.severity)) ivCurrentError = message;
  errno = 0;  // which the reports may have set; the next message must not show it
  return severity;
}

void QRVMsg::log(const QRVMessage &message, const std::string &textAsUTF8, QRV_Component component) {
  ivErrorLog->writeMessage(textAsUTF8, ivCatalog->locale());
  QRVTRACE(component, QRVTRC_BASIC, "TID: " << QRVMutex::getCurrentThreadID() << " \n" << message.text);
}

void QRVMsg::writeErrorTable(const QRVMessage &message, QRV_Component component, const QRVInserts &inserts) {
  if (!ivErrorTable || ivIsWritingErrorRow) return;
  struct Flag {  // set while the row is written, and reset also by an exception
    explicit Flag(bool &flag) : ivFlag(flag) { ivFlag = true; }
    ~Flag() { ivFlag = false; }
    bool &ivFlag;
  } isWriting(ivIsWritingErrorRow);

  QRVTRACE(QRV_DATA_ACCESS, QRVTRC_ALL,
           "[Start] Writing record to error table (excId = " << message.number << ")");
  QRVString externalCode;
  QRVErrorMap::getExternalError(ivCallType, message.number, message.severity, externalCode);
  using Column = QRVErrorColumn;
  QRVReportRow row;
  row[Column::CALLID] = ivCallId;
  row[Column::RC] = severity(message.severity);
  row[Column::SQLSTATE] = externalCode;
  row[Column::EXCID] = message.number;
  row[Column::PROCNAME] = ivCallName;
  row[Column::COMPNAME] = componentName(component);
  row[Column::TIMESTMP] = QRVReportTable::now();
  row[Column::MESSAGE] = message.text;
  if (!ivErrorTable->insert(row, &inserts))
    iexception(QRV_ERROR, QRV_DATA_ACCESS, msg::reportRecordNotWritten, {ivErrorTableName});
}

const QRVString &QRVMsg::getLocaleName() const {
  return ivCatalog->localeName();
}

QRVString QRVMsg::igetMessage(int32_t number, const char *defaultText, const QRVInserts &inserts) const {
  return ivCatalog->text(number, defaultText, inserts);
}

QRVString QRVMsg::igetFullMessage(int32_t number, short severity, const QRVInserts &inserts) const {
  return ivCatalog->fullText(number, severity, inserts);
}

void QRVMsg::trace(QRV_Component component, int level, msg::Number number,
                   std::initializer_list<QRVInsert> inserts) {
  if (level < 0 || component < 0 || component >= QRV_COMPONENT_COUNT) return;
  constexpr QRVTRCLVL requiredLevels[] = {QRVTRC_BASIC, QRVTRC_BASIC, QRVTRC_MOST, QRVTRC_ALL};
  const QRVTRCLVL required = requiredLevels[std::min(level, 3)];
  if (!QRVTrace::isEnabled(component, required)) return;

  try {
    QRVString text = "Trace information.";
    if (const QRVMsg *messaging = getInstance()) {
      text = messaging->igetMessage(number, text.c_str(), inserts);
    } else {
      const QRVInserts places = inserts;
      for (size_t i = 0; i < tracedInserts; ++i) text.append(" ").append(places[i].value_or(""));
    }
    QRVTrace::write(text.c_str(), component, required);
  } catch (const std::bad_alloc &) {  // dropped, like every line of the trace for which there is no memory
  }
}

// ---- Memory exhaustion ----------------------------------------------------------------------------------

// Memory that runs out again while this is reported ends in the exception right away. The current error needs none.
void QRVMsg::newHandlerExtended() {
  QRVMsg *messaging = getInstance();
  if (!messaging || !messaging->ivNewHandlerBuffer) throw QRVMemoryException();
  messaging->ivNewHandlerBuffer.reset();
  messaging->ivMemoryRowIsDue = true;
  std::swap(messaging->ivCurrentError, messaging->ivMemoryError);
  std::cerr << "S 1003: " << memoryText << std::endl;
  messaging->ivErrorLog->writeLine(messaging->ivMemoryErrorText);
  messaging->log(messaging->ivCurrentError, messaging->ivMemoryErrorText, QRV_DATA_ACCESS);
  throw QRVMemoryException();
}

void QRVMsg::writeDueMemoryRow() {
  if (ivIsWritingErrorRow || !std::exchange(ivMemoryRowIsDue, false)) return;
  writeErrorTable(memoryError(*ivCatalog), QRV_DATA_ACCESS, {});
}
