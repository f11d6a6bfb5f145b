// What every object of one call from SQL has: who called and how (routine, locale, code page, call id), and the
// error object through which it reports. After an operation has failed, getExternalMsgId and getErrorMsg give what
// the server hands back to the user.
#pragma once

#include <memory>
#include <optional>

#include "QRVDMError.h"

class QRV_EXPORT QRVDMBase {
public:
  QRVDMBase(const QRVDMBase &) = delete;
  QRVDMBase &operator=(const QRVDMBase &) = delete;

  QRVCallType getCallType() const { return ivCallType; }
  const QRVString &getCallName() const { return ivCallName; }
  const QRVLocale &getLocale() const { return ivLocale; }
  const QRVString &getCodePage() const { return ivCodePage; }
  const QRVCallId &getCallId() const { return ivCallId; }

  // The last message: its number (0: none), its SQLSTATE and its full text.
  msg::Number getErrorMsgId() const { return ivError ? ivError->getErrorMsgId() : msg::Number{}; }
  QRVString getExternalMsgId() const { return ivError ? ivError->getExternalMsgId() : QRVString(); }
  QRVString getErrorMsg() const { return ivError ? ivError->getErrorMsg() : QRVString(); }

  void exception(short severity, QRV_Component component, msg::Number number,
                 const QRVInserts &inserts = {}) const;

  // Where messages and progress go from the next init on; without a name, nowhere. A task writes these tables into its
  // text, from where its run takes them.
  virtual short setErrorTable(const std::optional<QRVString> &table);
  virtual short setProgressTable(const std::optional<QRVString> &table);

  // These are operations of the error object, as are the two above. Without one they give -2 or null.
  short setDatabaseInfo(const QRVString &errorTable, const QRVString &progressTable,
                        QRVHRXDatabaseDescr *connection);
  short init() const;
  short initStatus(bool ownsRows);
  UConverter *getConverter() const;
  QRVConverter createConverter(const QRVString &codePage, bool setDefault) const;

  // The error object, for its other operations; null after terminate, and when there was no memory for it.
  QRVDMError *error() const { return ivError.get(); }

protected:
  // rc becomes negative when the code page is unknown, the trace cannot start or memory has run out.
  QRVDMBase(short &rc, QRVCallType callType, const QRVString &callName, const QRVLocale &locale,
            const QRVString &codePage, const QRVCallId &callId);
  virtual ~QRVDMBase() = default;

  // Ends the error object, and with it the messaging of the call, before the rest of this object.
  void terminate() { ivError.reset(); }
  void resetErrorState();

private:
  QRVCallType ivCallType;
  QRVString ivCallName;
  QRVLocale ivLocale;
  QRVString ivCodePage;
  QRVCallId ivCallId;
  std::unique_ptr<QRVDMError> ivError;
};
