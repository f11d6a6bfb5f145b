// Code pages: the converters and the locale of a thread, and the conversions of QRVString.
#include <algorithm>
#include <charconv>
#include <cstdio>
#include <new>
#include <type_traits>
#include <utility>

#include "QRVPerThread.h"
#include "QRVPlainText.h"
#include "QRVSeverity.h"
#include "QRVString.h"

namespace {

// ---- Plain text ----------------------------------------------------------------------------------

// From blank to tilde, or from tab to carriage return. A unit below such a range wraps round to a large
// number, so that one comparison tests both ends.
template <class Unit>
bool isPlainCharacter(Unit unit) {
  return (Unit(unit - ' ') <= '~' - ' ') | (Unit(unit - '\t') <= '\r' - '\t');
}

// Looks at all characters, without a branch and in numbers of their own width, so that the compiler can test
// many of them at once.
template <class Text>
bool consistsOfPlainCharacters(const Text &text) {
  using Unit = std::make_unsigned_t<typename Text::value_type>;
  Unit others = 0;
  for (auto character : text) others |= !isPlainCharacter<Unit>(character);
  return others == 0;
}

// Whether plain characters have the bytes of ASCII in the converter's code page.
bool holdsPlainText(UConverter &converter) {
  std::string characters;
  for (unsigned char character = 0; character < 0x80; ++character) {
    if (isPlainCharacter(character)) characters += character;
  }
  char16_t units[0x80];
  UErrorCode error = U_ZERO_ERROR;
  const int count = ucnv_toUChars(&converter, units, 0x80, characters.data(), characters.size(), &error);
  return U_SUCCESS(error) && std::equal(units, units + count, characters.begin(), characters.end());
}

// ---- The thread's converters ---------------------------------------------------------------------

// Null stands for a code page that ICU does not know, never for a lack of memory.
QRVConverter opened(UConverter *converter, const UErrorCode &error) {
  if (error == U_MEMORY_ALLOCATION_ERROR) throw std::bad_alloc();
  return QRVConverter(converter);
}

QRVConverter openConverter(const char *name) {
  UErrorCode error = U_ZERO_ERROR;
  return opened(ucnv_open(name, &error), error);
}

QRVConverter openCCSID(int ccsid) {
  constexpr UConverterPlatform platform = {};  // the only one whose numbers ICU knows
  UErrorCode error = U_ZERO_ERROR;
  return opened(ucnv_openCCSID(ccsid, platform, &error), error);
}

// Of some East Asian code pages ICU has two tables. This is the one in which 0x5C is the backslash.
QRVConverter openWithBackslash(int ccsid) {
  const QRVConverter usual = openCCSID(ccsid);
  if (!usual) return nullptr;
  UErrorCode error = U_ZERO_ERROR;
  const std::string name = ucnv_getName(usual.get(), &error);
  return openConverter((name.substr(0, name.find('_')) + "_VSUB_VPUA").c_str());
}

struct DefaultConverter {
  explicit DefaultConverter(QRVConverter opened = openConverter(nullptr)) : converter(std::move(opened)) {
    if (!converter) throw std::bad_alloc();  // nothing else keeps ICU from its own default
    plain = holdsPlainText(*converter);
  }
  QRVConverter converter;
  bool plain;
};

struct UTF8Converter {
  QRVConverter converter = openConverter("UTF-8");
};

struct DefaultLocale {
  QRVLocale locale{icu::Locale::getDefault()};
};

DefaultConverter &defaultConverter() {
  return QRVPerThread<DefaultConverter>::get();
}

short replaceDefaultConverter(QRVConverter converter) {
  if (!converter) return QRV_ERROR;
  QRVString::setDefaultConverter(std::move(converter));
  return 0;
}

UConverter &converterOfUTF8() {
  return *QRVPerThread<UTF8Converter>::get().converter;
}

// As holdsPlainText, but at no cost. True is certain; false can be wrong for a rare code page that is not the
// thread's default.
bool surelyHoldsPlainText(UConverter &converter) {
  const DefaultConverter &known = defaultConverter();
  if (&converter == known.converter.get()) return known.plain;
  const UConverterType type = ucnv_getType(&converter);
  return type == UCNV_UTF8 || type == UCNV_LATIN_1 || type == UCNV_US_ASCII;
}

// ---- Conversions ---------------------------------------------------------------------------------

template <class View>
View upToNul(View text) {
  return text.substr(0, text.find(typename View::value_type()));
}

// Collects what step(target, limit, error) writes, until its source is converted. A short result gets a
// string of its own length; a long one reserves room for the longest possible, whose unused end is never
// touched.
template <class Step>
std::string collect(size_t sourceLength, UConverter &to, int &ok, Step step) {
  char buffer[2048];
  std::string result;
  UErrorCode error;
  do {
    error = U_ZERO_ERROR;
    char *end = buffer;
    step(end, std::end(buffer), error);
    if (error == U_BUFFER_OVERFLOW_ERROR && result.empty()) {
      result.reserve(UCNV_GET_MAX_BYTES_FOR_STRING(sourceLength, ucnv_getMaxCharSize(&to)));
    }
    result.append(buffer, end);
  } while (error == U_BUFFER_OVERFLOW_ERROR);
  ok = U_SUCCESS(error);
  if (!ok) std::fprintf(stderr, "could not convert UCS-2 bytes: %d\n", error);
  return result;
}

std::string convert(std::string_view text, UConverter &from, UConverter &to, int &ok) {
  ok = 1;
  if (surelyHoldsPlainText(from) && surelyHoldsPlainText(to) && consistsOfPlainCharacters(text)) {
    return std::string(text);
  }
  const char *source = text.data(), *sourceEnd = source + text.size();
  char16_t pivot[1024];
  char16_t *pivotSource = pivot, *pivotTarget = pivot;
  bool first = true;
  return collect(text.size(), to, ok, [&](char *&target, const char *limit, UErrorCode &error) {
    ucnv_convertEx(&to, &from, &target, limit, &source, sourceEnd, pivot, &pivotSource, &pivotTarget,
                   std::end(pivot), first, true, &error);
    first = false;
  });
}

std::string fromUTF16(std::u16string_view text, UConverter &native) {
  if (surelyHoldsPlainText(native) && consistsOfPlainCharacters(text)) return {text.begin(), text.end()};
  const char16_t *source = text.data(), *sourceEnd = source + text.size();
  int ok;
  ucnv_resetFromUnicode(&native);
  return collect(text.size(), native, ok, [&](char *&target, const char *limit, UErrorCode &error) {
    ucnv_fromUnicode(&native, &target, limit, &source, sourceEnd, nullptr, true, &error);
  });
}

std::u16string swapBytes(std::u16string text) {
  for (char16_t &unit : text) unit = __builtin_bswap16(unit);
  return text;
}

std::u16string unescape(std::string_view text) {
  std::u16string units;
  while (!text.empty()) {
    uint16_t unit = 0;
    const char *digits = text.data() + 2;
    if (text.size() >= 6 && text.starts_with("\\u") &&
        std::from_chars(digits, digits + 4, unit, 16).ptr == digits + 4) {
      text.remove_prefix(6);
    } else {
      unit = static_cast<unsigned char>(text.front());
      text.remove_prefix(1);
    }
    units += unit;
  }
  return units;
}

}  // namespace

bool qrvIsPlain(std::string_view text) {
  return defaultConverter().plain && consistsOfPlainCharacters(text);
}

QRVString::QRVString(QRVUTF8ptr text, UConverter &native) {
  int ok;
  ivText = ucnv_getType(&native) == UCNV_UTF8 ? std::string(upToNul(text.text))
                                              : convert(upToNul(text.text), converterOfUTF8(), native, ok);
}

QRVString::QRVString(QRVUTF16ptr text, UConverter &native) : ivText(fromUTF16(upToNul(text.text), native)) {}

QRVString::QRVString(QRVUTF16BEptr text, UConverter &native)
    : ivText(fromUTF16(swapBytes(std::u16string(upToNul(text.text))), native)) {}

QRVString::QRVString(QRVUESCAPE text, UConverter &native)
    : ivText(fromUTF16(upToNul(std::u16string_view(unescape(text.text))), native)) {}

std::u16string QRVString::asUTF16(UConverter &native) const {
  if (surelyHoldsPlainText(native) && consistsOfPlainCharacters(ivText))
    return {ivText.begin(), ivText.end()};
  std::u16string units(ivText.size(), u'\0');
  UErrorCode error;
  do {  // twice for the few code pages that make more units than bytes
    error = U_ZERO_ERROR;
    units.resize(ucnv_toUChars(&native, units.data(), units.size(), ivText.data(), ivText.size(), &error));
  } while (error == U_BUFFER_OVERFLOW_ERROR);
  if (U_FAILURE(error)) std::fprintf(stderr, "could not convert to UCS-2 bytes: %d\n", error);
  return units;
}

std::u16string QRVString::asUTF16BE(UConverter &native) const {
  return swapBytes(asUTF16(native));
}

QRVString QRVString::fromCodepage(std::string_view text, int &ok, UConverter &codepage) {
  return convert(text, codepage, getDefaultConverter(), ok);
}

QRVString QRVString::fromCodepage(std::string_view text, int &ok, const QRVString &codepage) {
  const QRVConverter converter = createConverter(codepage);
  ok = 0;
  return converter ? fromCodepage(text, ok, *converter) : QRVString();
}

QRVString QRVString::toCodepage(int &ok, UConverter &codepage) const {
  return convert(ivText, getDefaultConverter(), codepage, ok);
}

QRVString QRVString::toCodepage(int &ok, const QRVString &codepage) const {
  const QRVConverter converter = createConverter(codepage);
  ok = 0;
  return converter ? toCodepage(ok, *converter) : QRVString();
}

QRVConverter QRVString::createConverter(int ccsid) {
  switch (ccsid) {
    case 0:
      return openConverter(nullptr);
    case 942:
    case 943:
    case 949:
    case 1363:
      return openWithBackslash(ccsid);
    case 954:
      return createConverter(33722);
  }
  if (ccsid >= 1250 && ccsid <= 1258) return openConverter(("cp" + std::to_string(ccsid)).c_str());
  return openCCSID(ccsid);
}

QRVConverter QRVString::createConverter(const QRVString &name) {
  return openConverter(name.isEmpty() ? nullptr : name.c_str());
}

QRVConverter QRVString::copyConverter(const UConverter &converter) {
  UErrorCode error = U_ZERO_ERROR;
  QRVConverter copy(ucnv_clone(&converter, &error));
  if (!copy) throw std::bad_alloc();
  return copy;
}

QRVString QRVString::getConverterName(UConverter &converter) {
  UErrorCode error = U_ZERO_ERROR;
  const char *name = ucnv_getName(&converter, &error);
  for (const char *standard : {"MIME", "IANA"}) {
    if (const char *known = ucnv_getStandardName(name, standard, &error)) return known;
  }
  return name;
}

UConverter &QRVString::getDefaultConverter() {
  return *defaultConverter().converter;
}

void QRVString::setDefaultConverter(QRVConverter converter) {
  defaultConverter() = DefaultConverter(std::move(converter));
}

short QRVString::setDefaultConverter(int ccsid) {
  return replaceDefaultConverter(createConverter(ccsid));
}

short QRVString::setDefaultConverter(const QRVString &name) {
  return replaceDefaultConverter(createConverter(name));
}

QRVConverter QRVString::temporarilyReplaceDefaultConverter(short &rc, int ccsid) {
  QRVConverter converter = createConverter(ccsid);
  rc = converter ? 0 : QRV_ERROR;
  if (!converter) return nullptr;
  return std::exchange(defaultConverter(), DefaultConverter(std::move(converter))).converter;
}

std::optional<QRVLocale> QRVString::createLocale(const QRVString &language, const QRVString &country) {
  const icu::Locale locale(language.c_str(), country.c_str());
  if (locale.isBogus()) return std::nullopt;
  return QRVLocale(locale);
}

QRVLocale &QRVString::getDefaultLocale() {
  return QRVPerThread<DefaultLocale>::get().locale;
}

void QRVString::setDefaultLocale(const QRVLocale &locale) {
  getDefaultLocale() = locale;
}

short QRVString::setDefaultLocale(const QRVString &language, const QRVString &country) {
  const std::optional<QRVLocale> locale = createLocale(language, country);
  if (!locale) return QRV_ERROR;
  setDefaultLocale(*locale);
  return 0;
}
