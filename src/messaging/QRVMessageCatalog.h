// The texts of the messages, by number, in the language and the code page of one call. Messages, trace
// records and the names of phases, quality measures and progress messages share one number space.
//
// The texts come from the library libqrvmsg. A number without a text is no failure: the caller's default text
// stands in, followed by the inserts.
#pragma once

#include <unicode/ures.h>

#include <memory>

#include "QRVInserts.h"

class QRV_EXPORT QRVMessageCatalog {
public:
  // Texts come in the code page of the converter, which is copied; null stands for the system's.
  QRVMessageCatalog(const char *path, const UConverter *converter, const icu::Locale &locale);

  bool isOpen() const { return ivTexts != nullptr; }
  const QRVString &localeName() const { return ivLocaleName; }  // "en_US"; "en_" without a country
  const icu::Locale &locale() const { return ivLocale; }
  UConverter &converter() const { return *ivConverter; }

  // Texts of the call, such as those below, for the logs.
  std::string asUTF8(const QRVString &text) const;

  QRVString text(int32_t number, const char *defaultText, const QRVInserts &inserts = {}) const;
  // "E 2756: "
  static QRVString fullNumber(int32_t number, short severity);
  // Both: "E 2756: A record cannot be written to the table T".
  QRVString fullText(int32_t number, short severity, const QRVInserts &inserts) const;

private:
  struct Close {
    void operator()(UResourceBundle *texts) const { ures_close(texts); }
  };

  icu::Locale ivLocale;
  QRVString ivLocaleName;
  QRVConverter ivConverter;
  std::unique_ptr<UResourceBundle, Close> ivTexts;
};
