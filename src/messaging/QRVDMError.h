// The error object of one API call: every object of the task layer has one, and asks it at the end of the
// call what to tell the server. It starts the call's trace, makes the call's code page that of the thread,
// and starts messaging with the first message or with init.
//
// It keeps the last message that was raised through it. What other layers raise on the messaging object of
// the thread reaches it with synchronizeWithKernelError.
#pragma once

#include "QRVCallId.h"
#include "QRVMsg.h"

class QRV_EXPORT QRVDMError {
public:
  // The code page is a CCSID, the name of a converter, or empty for the system's. rc becomes -2 when there is
  // no such code page or the trace refused its settings; the object works all the same.
  QRVDMError(short &rc, QRVCallType callType, const QRVString &callName, const QRVLocale &locale,
             const QRVString &codePage, const QRVCallId &callId);
  // The same for a call whose tables are known; see setDatabaseInfo.
  QRVDMError(short &rc, QRVCallType callType, const QRVString &callName, const QRVLocale &locale,
             const QRVString &codePage, const QRVCallId &callId, const QRVString &errorTable,
             const QRVString &progressTable, QRVHRXDatabaseDescr &connection);
  // A copy knows the last message, but starts messaging anew when it needs it.
  QRVDMError(const QRVDMError &other);
  QRVDMError &operator=(const QRVDMError &) = delete;
  ~QRVDMError();

  static QRVDMError initForPMMLConverter(short &rc);
  // Starts the trace of a call in place of the process's last one. The environment decides its file, level
  // and components (QRV_JW_TRACEFILE, QRV_JW_TRACELEVEL, QRV_JW_TRACECOMP).
  static short initTrace(const UConverter *converter, const QRVLocale *locale);

  // Where the task reports to: empty names for no table. Holds for the next init.
  void setDatabaseInfo(const QRVString &errorTable, const QRVString &progressTable,
                       QRVHRXDatabaseDescr *connection);
  void setErrorTable(const QRVString &table) { ivErrorTable = table; }
  void setProgressTable(const QRVString &table) { ivProgressTable = table; }
  // Starts messaging, or starts it again with what is known now.
  short init();
  // Starts the reports into the progress table; see QRVMsg::iinitStatus.
  short initStatus(bool ownsRows);

  // Raises a message and keeps it as the last one. Returns its severity.
  short exception(short severity, QRV_Component component, msg::Number number,
                  const QRVInserts &inserts = {});
  void synchronizeWithKernelError();
  void resetErrorState();

  const QRVString &getErrorMsg() const { return ivLastMessage.text; }
  msg::Number getErrorMsgId() const { return ivLastMessage.number; }
  short getErrorSeverity() const { return ivLastMessage.severity; }
  QRVString getExternalMsgId() const;  // "00000" without a message

  UConverter *getConverter() const { return ivConverter.get(); }  // null for an unknown code page
  // A converter of the caller's own, which also becomes the thread's default when asked to.
  static QRVConverter createConverter(const QRVString &codePage, bool setDefault);
  // For a call that goes on, perhaps on another thread: its code page becomes that of the thread again.
  void resumeCodePage() const;

private:
  // The members alone. A constructor that goes on from here and fails leaves no reference behind.
  QRVDMError(QRVCallType callType, const QRVString &callName, const QRVLocale &locale,
             const QRVCallId &callId);
  short initInstance(const QRVString &codePage);

  QRVCallType ivCallType;
  QRVString ivCallName;
  QRVLocale ivLocale;
  QRVCallId ivCallId;
  QRVConverter ivConverter;
  QRVString ivErrorTable, ivProgressTable;
  QRVHRXDatabaseDescr *ivConnection = nullptr;
  QRVMessage ivLastMessage;
  bool ivInitialized = false;  // it holds a reference on the thread's messaging object
};
