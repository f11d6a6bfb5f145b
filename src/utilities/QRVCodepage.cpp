#include "QRVCodepage.h"

#include <algorithm>
#include <cstdio>
#include <new>
#include <type_traits>

#include "QRVString.h"

namespace {

// ---- Converters
// ------------------------------------------------------------------------------------------------

QRVConverter openConverter(const char *name) {
  UErrorCode error = U_ZERO_ERROR;
  return QRVConverter(ucnv_open(name, &error));
}

template <class Unit>
bool isPlainCharacter(Unit unit) {
  return (Unit(unit - ' ') <= '~' - ' ') | (Unit(unit - '\t') <= '\r' - '\t');
}

// Looks at all characters and counts in their own width, so that the compiler takes many of them at once.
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

struct DefaultConverter {
  explicit DefaultConverter(QRVConverter opened) : converter(std::move(opened)) {
    if (!converter)
      throw std::bad_alloc();  // ICU's default converter is built in: only memory can be missing
    plain = holdsPlainText(*converter);
  }
  QRVConverter converter;
  bool plain;
};

DefaultConverter &defaultConverter() {
  thread_local DefaultConverter converter(openConverter(nullptr));
  return converter;
}

UConverter &converterOfUTF8() {
  thread_local DefaultConverter converter(openConverter("UTF-8"));
  return *converter.converter;
}

// As holdsPlainText, but costs nothing: false for rare code pages that are not the thread's default.
bool isKnownToHoldPlainText(UConverter &converter) {
  if (&converter == defaultConverter().converter.get()) return defaultConverter().plain;
  const UConverterType type = ucnv_getType(&converter);
  return type == UCNV_UTF8 || type == UCNV_LATIN_1 || type == UCNV_US_ASCII;
}

// ---- Conversions
// -----------------------------------------------------------------------------------------------

// Collects what step(target, limit, error) writes, until it is through with its source. Short texts get a
// string of their own length; long ones reserve the longest possible one, whose unused end is never touched.
template <class Step>
std::string collect(size_t longest, int &ok, Step step) {
  char buffer[2048];
  std::string result;
  UErrorCode error;
  do {
    error = U_ZERO_ERROR;
    char *end = buffer;
    step(end, buffer + sizeof buffer, error);
    if (error == U_BUFFER_OVERFLOW_ERROR && result.empty()) result.reserve(longest);
    result.append(buffer, end);
  } while (error == U_BUFFER_OVERFLOW_ERROR);
  ok = U_SUCCESS(error);
  if (!ok) std::fprintf(stderr, "could not convert UCS-2 bytes: %d\n", error);
  return result;
}

std::string convert(std::string_view text, UConverter &from, UConverter &to, int &ok) {
  ok = 1;
  if (isKnownToHoldPlainText(from) && isKnownToHoldPlainText(to) && consistsOfPlainCharacters(text)) {
    return std::string(text);
  }
  const char *source = text.data();
  char16_t pivot[1024];
  char16_t *pivotSource = pivot, *pivotTarget = pivot;
  bool first = true;
  return collect(UCNV_GET_MAX_BYTES_FOR_STRING(text.size(), ucnv_getMaxCharSize(&to)), ok,
                 [&](char *&target, const char *limit, UErrorCode &error) {
                   ucnv_convertEx(&to, &from, &target, limit, &source, text.data() + text.size(), pivot,
                                  &pivotSource, &pivotTarget, std::end(pivot), first, true, &error);
                   first = false;
                 });
}

std::string fromUTF16(std::u16string_view text, UConverter &native) {
  text = text.substr(0, text.find(u'\0'));
  if (isKnownToHoldPlainText(native) && consistsOfPlainCharacters(text)) return {text.begin(), text.end()};
  ucnv_resetFromUnicode(&native);
  const char16_t *source = text.data();
  int ok;
  return collect(UCNV_GET_MAX_BYTES_FOR_STRING(text.size(), ucnv_getMaxCharSize(&native)), ok,
                 [&](char *&target, const char *limit, UErrorCode &error) {
                   ucnv_fromUnicode(&native, &target, limit, &source, text.data() + text.size(), nullptr,
                                    true, &error);
                 });
}

std::u16string swapBytes(std::u16string_view text) {
  std::u16string swapped(text);
  for (char16_t &unit : swapped) unit = __builtin_bswap16(unit);
  return swapped;
}

std::u16string unescape(std::string_view text) {
  std::u16string units;
  units.reserve(text.size());
  for (size_t position = 0; position < text.size();) {
    const std::string_view digits =
        text.substr(position).starts_with("\\u") ? text.substr(position + 2, 4) : "";
    if (digits.size() == 4 && std::all_of(digits.begin(), digits.end(), isxdigit)) {
      units += static_cast<char16_t>(std::stoi(std::string(digits), nullptr, 16));
      position += 6;
    } else {
      units += static_cast<unsigned char>(text[position++]);
    }
  }
  return units;
}

}  // namespace

bool qrvIsPlain(std::string_view text) {
  return defaultConverter().plain && consistsOfPlainCharacters(text);
}

QRVString::QRVString(QRVUTF8ptr text, UConverter &native) {
  int ok;
  if (ucnv_getType(&native) == UCNV_UTF8) {
    ivText = text.text;
  } else {
    ivText = convert(text.text, converterOfUTF8(), native, ok);
  }
}

QRVString::QRVString(QRVUTF16ptr text, UConverter &native) : ivText(fromUTF16(text.text, native)) {}
QRVString::QRVString(QRVUTF16BEptr text, UConverter &native)
    : ivText(fromUTF16(swapBytes(text.text), native)) {}
QRVString::QRVString(QRVUESCAPE text, UConverter &native) : ivText(fromUTF16(unescape(text.text), native)) {}

std::u16string QRVString::asUTF16(UConverter &native) const {
  if (isKnownToHoldPlainText(native) && consistsOfPlainCharacters(ivText))
    return {ivText.begin(), ivText.end()};
  std::u16string units(ivText.size(), u'\0');
  UErrorCode error = U_BUFFER_OVERFLOW_ERROR;
  while (error ==
         U_BUFFER_OVERFLOW_ERROR) {  // few code pages make more units than bytes: these take a second turn
    error = U_ZERO_ERROR;
    units.resize(ucnv_toUChars(&native, units.data(), units.size(), ivText.data(), ivText.size(), &error));
  }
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
  const std::string number = std::to_string(ccsid);
  switch (ccsid) {
    case 0:
      return openConverter(nullptr);
    case 942:
    case 943:
    case 949:
    case 1363:  // the variant that maps 0x5C to the backslash
      return openConverter(("ibm-" + number + "_VSUB_VPUA").c_str());
    case 954:
      return createConverter(33722);
  }
  if (ccsid >= 1250 && ccsid <= 1258) return openConverter(("cp" + number).c_str());
  UErrorCode error = U_ZERO_ERROR;
  return QRVConverter(ucnv_openCCSID(ccsid, UCNV_IBM, &error));
}

QRVConverter QRVString::createConverter(const QRVString &name) {
  return openConverter(name.isEmpty() ? nullptr : name.c_str());
}

QRVString QRVString::getConverterName(UConverter &converter) {
  UErrorCode error = U_ZERO_ERROR;
  const char *name = ucnv_getName(&converter, &error);
  for (const char *standard : {"MIME", "IANA"}) {
    error = U_ZERO_ERROR;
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
  QRVConverter converter = createConverter(ccsid);
  if (!converter) return -2;
  setDefaultConverter(std::move(converter));
  return 0;
}

short QRVString::setDefaultConverter(const QRVString &name) {
  QRVConverter converter = createConverter(name);
  if (!converter) return -2;
  setDefaultConverter(std::move(converter));
  return 0;
}

QRVLocale &QRVString::getDefaultLocale() {
  thread_local QRVLocale locale(icu::Locale::getDefault());
  return locale;
}

void QRVString::setDefaultLocale(const QRVLocale &locale) {
  getDefaultLocale() = locale;
}

short QRVString::setDefaultLocale(const QRVString &language, const QRVString &country) {
  const icu::Locale locale(language.c_str(), country.isEmpty() ? nullptr : country.c_str());
  if (locale.isBogus()) return -2;
  setDefaultLocale(QRVLocale(locale));
  return 0;
}
