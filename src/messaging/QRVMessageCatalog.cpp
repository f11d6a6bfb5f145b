#include "QRVMessageCatalog.h"

#include <unicode/msgfmt.h>
#include <unicode/udata.h>

#include <filesystem>

#include "QRVMsg.h"
#include "QRVTrace.h"
#include "qrvmsg.h"

namespace {

// The call's code page, for a converter of our own.
QRVConverter copyOf(const UConverter *converter) {
  QRVConverter copy = converter ? QRVString::copyConverter(*converter) : QRVString::createConverter(0);
  if (!copy) throw QRVMemoryException();  // nothing else keeps ICU from its own default
  return copy;
}

icu::UnicodeString unicode(const QRVString &text, UConverter &converter) {
  const std::u16string units = text.asUTF16(converter);
  return icu::UnicodeString(units.data(), static_cast<int32_t>(units.size()));
}

// " ({0}, {1})" for two inserts: the place of the inserts in a text that has none of its own. It ends before
// the first insert that is missing.
icu::UnicodeString placeholders(const QRVInserts &inserts) {
  icu::UnicodeString list;
  for (size_t i = 0; i < QRVInserts::Count && inserts[i]; ++i) {
    list.append(i == 0 ? u" ({" : u", {").append(static_cast<char16_t>(u'0' + i)).append(u'}');
  }
  return list.isEmpty() ? list : list.append(u')');
}

}  // namespace

QRVMessageCatalog::QRVMessageCatalog(const char *path, const UConverter *converter, const icu::Locale &locale)
    : ivLocale(locale),
      ivLocaleName(QRVString(locale.getLanguage()) + "_" + locale.getCountry()),
      ivConverter(copyOf(converter)) {
  UErrorCode status = U_ZERO_ERROR;
  // ICU keeps data under the name behind the last '/', but looks for older data under all that it is given. Given the
  // path it would find none, and free what other threads are reading.
  udata_setAppData(std::filesystem::path(path).filename().c_str(), &qrvmsg_dat, &status);
  if (U_SUCCESS(status)) ivTexts.reset(ures_open(path, ivLocaleName.c_str(), &status));
  if (U_FAILURE(status)) {
    ivTexts.reset();
    QRVTRACE(QRV_DATA_ACCESS, QRVTRC_MINIMUM, "Error opening message catalog, status code " << status);
  }
}

std::string QRVMessageCatalog::asUTF8(const QRVString &text) const {
  std::string result;
  return unicode(text, *ivConverter).toUTF8String(result);
}

QRVString QRVMessageCatalog::text(int32_t number, const char *defaultText, const QRVInserts &inserts) const {
  icu::UnicodeString pattern;
  UErrorCode status = U_ZERO_ERROR;
  int32_t length = 0;
  const char16_t *entry =
      ures_getStringByKey(ivTexts.get(), QRVString::fromInt(number).c_str(), &length, &status);
  if (U_SUCCESS(status)) {
    pattern.setTo(entry, length);
  } else {
    pattern = unicode(defaultText, *ivConverter) + placeholders(inserts);
  }

  std::array<icu::Formattable, QRVInserts::Count> values;
  for (size_t i = 0; i < QRVInserts::Count; ++i) {
    values[i].setString(inserts[i] ? unicode(*inserts[i], *ivConverter) : icu::UnicodeString(u"?"));
  }
  icu::UnicodeString result;
  icu::FieldPosition unused;
  status = U_ZERO_ERROR;
  icu::MessageFormat(pattern, ivLocale, status).format(values.data(), values.size(), result, unused, status);
  if (U_FAILURE(status)) result = pattern;  // a text that is no valid format is shown as it stands
  return QRVString(QRVUTF16ptr{{result.getBuffer(), static_cast<size_t>(result.length())}}, *ivConverter);
}

QRVString QRVMessageCatalog::fullNumber(int32_t number, short severity) {
  return QRVString(QRVMsg::severity(severity)) + " " + QRVString::fromInt(number) + ": ";
}

QRVString QRVMessageCatalog::fullText(int32_t number, short severity, const QRVInserts &inserts) const {
  return fullNumber(number, severity) + text(number, "An exception occurred.", inserts);
}
