#include "QRVServerCall.h"

#include <cstdio>
#include <cstring>

#include "QRVErrorMap.h"
#include "QRVMessageCatalog.h"
#include "QRVXMLReader.h"

void QRVStpAnswer::set(const char *state, const char *text) const {
  if (!sqlState || !diagText) return;
  std::snprintf(sqlState, 6, "%s", state);
  std::snprintf(diagText, longestText + 1, "%s", text);
}

void QRVStpAnswer::set(const QRVMessage &message) const {
  if (message.number == 0) return set(QRV_ERROR_SQLSTATE, "The call failed without a message.");
  QRVString state = QRV_ERROR_SQLSTATE;
  QRVErrorMap::getExternalError(QRV_CALL_SQL, message.number, message.severity, state);
  set(state.c_str(), message.text.upToBytes(longestText).c_str());
}

void QRVStpAnswer::set(const QRVDMError *error) const {
  if (!error) return setOutOfMemory();
  set(QRVMessage{error->getErrorSeverity(), error->getErrorMsgId(), error->getErrorMsg()});
}

QRVString qrvCodePageOf(const void *databaseInformation) {
  struct {
    uint32_t singleByte, doubleByte, mixed;
  } codePages;
  constexpr size_t place = 260;  // in the server's record
  std::memcpy(&codePages, static_cast<const char *>(databaseInformation) + place, sizeof codePages);
  return QRVString::fromNumber(codePages.mixed != 0 ? codePages.mixed : codePages.singleByte);
}

namespace {

// Throws std::bad_alloc without this much memory. A library whose start fails half-way stays broken, so that
// it is better not to begin.
void requireRoom() {
  constexpr size_t room = 4 << 20;  // bytes
  ::operator delete(::operator new(room));
}

}  // namespace

void qrvStartLibraries() {
  // Runs once; after an exception the next call tries again.
  [[maybe_unused]] static const bool started = [] {
    requireRoom();
    const icu::Locale &locale = QRVString::getDefaultLocale().icuLocale();
    QRVString::getConverterName();
    QRVULogFile::timeStamp(locale);
    QRVMessageCatalog("qrvmsg", nullptr, locale).text(0, "", {"an insert"});
    requireRoom();  // ICU gets over a lack of memory in silence
    try {
      qrvStartXMLLibrary();
    } catch (const QRVXMLStartError &) {  // whoever needs XML raises it
    }
    return true;
  }();
}
