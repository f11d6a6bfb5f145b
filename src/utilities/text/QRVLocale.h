// The locale of an API call: that of message texts, time stamps and case mapping, with the character that stands
// for the decimal point when numbers are written or read for the user.
#pragma once

#include <unicode/locid.h>

#include "export.h"

class QRV_EXPORT QRVLocale {
public:
  QRVLocale() = default;  // ICU's default locale, with '.' whatever that locale uses
  explicit QRVLocale(const icu::Locale &locale);

  const icu::Locale &icuLocale() const { return ivLocale; }
  char decimalSeparator() const { return ivDecimalSeparator; }

private:
  icu::Locale ivLocale;
  char ivDecimalSeparator = '.';
};
