#include "QRVLocale.h"

#include <unicode/dcfmtsym.h>

// LC_ALL may have a name of which ICU makes a locale that it cannot use itself.
QRVLocale::QRVLocale(const icu::Locale &locale)
    : ivLocale(locale.isBogus() ? icu::Locale::getRoot() : locale) {
  UErrorCode error = U_ZERO_ERROR;
  const icu::DecimalFormatSymbols symbols(ivLocale, error);
  const icu::UnicodeString separator = symbols.getSymbol(icu::DecimalFormatSymbols::kDecimalSeparatorSymbol);
  // Some locales write a sign that no code page holds in one byte: theirs is '.'.
  if (U_SUCCESS(error) && separator.length() == 1 && separator[0] < 0x80) {
    ivDecimalSeparator = static_cast<char>(separator[0]);
  }
}
