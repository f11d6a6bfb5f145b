// QRVMsg is how every layer tells what happens. While a thread of the server runs a routine, it has the messaging
// object of that one (QRVMessagingTurn), which the error objects of the call (QRVDMError) make and end. Through it
// - a failure is raised as a message: severity, component, number and inserts. It reaches the error log, the
//   trace, the task's error table and, as the thread's current error, the caller of the routine;
// - a mining engine reports its progress into the task's progress table, and learns of a cancel request.
//
// A thread without the object reports nothing.
//
//   if (files < 1) return QRVMsg::exception(QRV_ERROR, QRV_DATA_ACCESS, msg::fileCountNotValid, {files});
//
// QRVMessages.h has the names of the messages, platform/messages their texts.
#pragma once

#include <memory>
#include <optional>

#include "QRVCallId.h"
#include "QRVComponent.h"
#include "QRVErrorMap.h"
#include "QRVInserts.h"
#include "QRVMemory.h"
#include "QRVStatus.h"
#include "QRVULogFile.h"
#include "export.h"

class QRVHRXDatabaseDescr;
class QRVErrorLog;
class QRVMessageCatalog;
class QRVReportTable;
struct QRVKernelInfo;
struct QRVProgress;

struct QRV_EXPORT QRVMessage {
  short severity = QRV_INFORMATION;
  msg::Number number{};  // 0: none
  QRVString text;        // "E 2756: A record cannot be written ..."

  std::string_view withoutNumber() const;  // "A record cannot be written ..."
};

// What messaging has to know of a call.
struct QRVCallSetup {
  QRVCallType type = QRV_CALL_SQL;
  QRVString name = {};                // of the routine
  QRVCallId id = {};                  // of the rows in the error table and the progress table
  const char *catalogPath = nullptr;  // null: "qrvmsg"
  const char *errorFile = nullptr;    // null: the standard error stream; "NONE": no error log
  QRVULogFile::Origin errorFileOrigin = QRVULogFile::CONFIGURED;
  QRVString errorTable = {};                  // empty: none
  QRVHRXDatabaseDescr *connection = nullptr;  // to the tables; it must outlive the messaging object
  const UConverter *converter = nullptr;      // of the call's code page; null: the system's
  const QRVLocale *locale = nullptr;          // null: the system's
};

class QRV_EXPORT QRVMsg {
public:
  // ---- The object of the calling thread -----------------------------------------------------------------
  static bool instanceExists() { return getInstance(); }
  static QRVMsg *getInstance();  // null when the thread has none

  // Each init takes a reference and replaces the object; the exit of the last one ends it. As long as the
  // connection stays the same or is not given, the new object goes on for the old one: with its call id, its
  // progress, and its error table unless another one is given. Returns -2 when something could not be set up,
  // which has been raised; the object works without it. An init that ends in an exception takes no reference.
  static short init(const QRVCallSetup &setup);
  static void exit() noexcept;
  ~QRVMsg();

  // Writes the rows that are due at the end of a call, before its answer is settled; exit does it for those who
  // have no answer to give. The rows commit the work of the call: -2 when that fails, which has been raised.
  short iendReports();

  // ---- Messages -----------------------------------------------------------------------------------------
  // Raises a message through the thread's object, if there is one. The result is the severity, which the
  // caller returns as its status.
  static short exception(short severity, QRV_Component component, msg::Number number,
                         const QRVInserts &inserts = {});
  short iexception(short severity, QRV_Component component, msg::Number number,
                   const QRVInserts &inserts = {});

  // The most important message since the last reset: information gives way to everything, a warning to
  // warnings and errors, an error only to the next error.
  const QRVMessage &currentError() const { return ivCurrentError; }
  void iresetMessage() { ivCurrentError = {}; }
  // Lets a warning take the place of an error that the caller tolerates.
  void itolerateError() { ivCurrentError.severity = QRV_INFORMATION; }
  // From now on this message is written as any other, but never becomes the current error.
  void ikeepFromCaller(msg::Number number) { ivKeptFromCaller = number; }

  // The text of a number; the default text when the catalog has none.
  QRVString igetMessage(int32_t number, const char *defaultText, const QRVInserts &inserts = {}) const;
  QRVString igetFullMessage(int32_t number, short severity, const QRVInserts &inserts = {}) const;

  const QRVString &getLocaleName() const;       // of those texts: "en_US"; "en_" without a country
  static const char *severity(short severity);  // "I", "W", "S"; "E" for everything else
  static const char *componentName(QRV_Component component);

  // Writes a numbered trace record and nothing else; it needs no messaging object. Levels 0 and 1 show at
  // QRVTRC_BASIC, 2 at QRVTRC_MOST, higher ones at QRVTRC_ALL, negative ones never.
  static void trace(QRV_Component component, int level, msg::Number number,
                    std::initializer_list<QRVInsert> inserts = {});

  // ---- Progress -----------------------------------------------------------------------------------------
  // Starts the reports into a progress table. A task owns its rows: those of an earlier run are removed, a
  // start row is written now and an end row when messaging ends. Whoever wants to cancel a task only looks at
  // them.
  short iinitStatus(const QRVString &table, bool ownsRows);
  // Starts the reports into a file, which is emptied. Returns 1 without a name.
  short iinitStatus(const QRVString &fileName);

  // Each of these writes the whole status once. What it does not name stays as it was.
  QRVCancelState iwriteStatus(const QRVStatus &status);
  QRVCancelState iupdateStatusPhase(msg::Number phase, int32_t iteration, double progress);
  QRVCancelState iupdateStatusIteration(int32_t iteration, double progress);
  QRVCancelState iupdateStatusProgress(double progress);
  QRVCancelState iincrementStatusIteration(int32_t step);  // the progress starts again at 0
  QRVCancelState iincrementStatusProgress(double step);
  QRVCancelState iupdateStatusQuality(msg::Number quality, double value);
  QRVCancelState iupdateStatusMessage(msg::Number message, const QRVInserts &inserts = {});
  const QRVStatus &igetStatus() const;

  short iwriteKernelInfo(const QRVKernelInfo &info);  // 0 also without a progress table
  // Whether the task with this object's call id has begun and not ended. -2 when the progress table cannot
  // tell, which has been raised.
  short itaskIsRunning(bool &isRunning) const;
  // Writes one row; after one of the type QRV_STATUS_CANCEL the task with this object's call id stops. -2 without
  // a table and when the row is not written, which is raised except for an end row.
  short writeProgressTable(QRVStatusType type, const QRVKernelInfo *info = nullptr);

  // ---- Memory exhaustion --------------------------------------------------------------------------------
  // Reports it once an object, and always throws QRVMemoryException.
  [[noreturn]] static void newHandlerExtended();
  // Makes that the new-handler of the process, for as long as this object lives.
  void setNewHandler() { ivNewHandler.emplace(); }

private:
  // Memory that is held back for the report that there is none.
  using NewHandlerBuffer = std::array<char, 10000>;

  explicit QRVMsg(const QRVCallSetup &setup);
  void takeOver(QRVMsg &predecessor);
  short iinit(const QRVCallSetup &setup);
  void log(const QRVMessage &message, const std::string &textAsUTF8, QRV_Component component);
  void writeErrorTable(const QRVMessage &message, QRV_Component component, const QRVInserts &inserts);
  void writeDueMemoryRow();
  QRVCancelState writeCurrentStatus();

  std::unique_ptr<NewHandlerBuffer> ivNewHandlerBuffer;  // null once it is spent
  std::optional<QRVNewHandler> ivNewHandler;
  int ivRefCount = 1;

  QRVCallType ivCallType;
  QRVString ivCallName;
  QRVCallId ivCallId;
  QRVHRXDatabaseDescr *ivConnection;

  std::unique_ptr<QRVMessageCatalog> ivCatalog;
  // Looked up while there is memory: the message, and its text in UTF-8.
  QRVMessage ivMemoryError;
  std::string ivMemoryErrorText;
  std::unique_ptr<QRVErrorLog> ivErrorLog;
  QRVMessage ivCurrentError;
  msg::Number ivKeptFromCaller{};

  QRVString ivErrorTableName;
  std::unique_ptr<QRVReportTable> ivErrorTable;  // null without one, and when it failed its check
  bool ivIsWritingErrorRow = false;              // what fails meanwhile gets no row of its own
  bool ivMemoryRowIsDue = false;

  std::unique_ptr<QRVProgress> ivProgress;
};
