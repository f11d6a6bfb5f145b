/*
 * Converts text between the code page of the thread's default converter, in which a QRVString
 * keeps its bytes, and UTF-8, UTF-16 or another code page, by means of ICU. Text of plain ASCII
 * characters is copied without ICU when both sides are known to hold it as ASCII. Everything else
 * goes through collect, which repeats a conversion step until the source is used up, or through
 * asUTF16. The default converter and locale belong to the thread, so a change in one thread
 * doesn't reach another.
 */
#include "QRVCodepage.h"

#include <algorithm>
#include <charconv>
#include <cstdio>
#include <new>
#include <type_traits>

#include "QRVString.h"

namespace {

// ---- Plain text ----------------------------------------------------------------------------------

template <class Unit>
bool isPlainCharacter(Unit unit) {
  // A unit below the start of a range wraps round to a large number, so one comparison checks both
  // ends. For 'A', 65 - 32 = 33 is within 94; for 0x80, 96 is not; a backspace gives 8 - 9 = 255
  // in 8 bits, beyond 4. NUL is not plain. The single | avoids a branch.
  return (Unit(unit - ' ') <= '~' - ' ') | (Unit(unit - '\t') <= '\r' - '\t');
}

// Looks at all characters and counts in their own width, so that the compiler takes many of them at once.
template <class Text>
bool consistsOfPlainCharacters(const Text &text) {
  using Unit = std::make_unsigned_t<typename Text::value_type>;
  Unit others = 0;
  // There is no early exit, which would keep the loop from being vectorized. An empty text counts
  // as plain.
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
  // The success check has to come first: after an overflow, count may be larger than the array.
  return U_SUCCESS(error) && std::equal(units, units + count, characters.begin(), characters.end());
}

// ---- The thread's converters ---------------------------------------------------------------------

QRVConverter openConverter(const char *name) {
  UErrorCode error = U_ZERO_ERROR;
  QRVConverter converter(ucnv_open(name, &error));
  // Lack of memory throws, while an unknown name gives an empty converter that the caller has to
  // check. A null name opens ICU's default.
  if (error == U_MEMORY_ALLOCATION_ERROR) throw std::bad_alloc();
  return converter;
}

// The order of the members matters: plain is computed from converter, which must be initialized
// before it and must not be empty.
struct DefaultConverter {
  explicit DefaultConverter(QRVConverter opened)
      : converter(std::move(opened)), plain(holdsPlainText(*converter)) {}
  QRVConverter converter;
  bool plain;
};

DefaultConverter &defaultConverter() {
  thread_local DefaultConverter converter(openConverter(nullptr));
  return converter;
}

short replaceDefaultConverter(QRVConverter converter) {
  // Checked before the replacement, because DefaultConverter looks into the converter at once.
  // After -2 the former default stays in use.
  if (!converter) return -2;
  QRVString::setDefaultConverter(std::move(converter));
  return 0;
}

UConverter &converterOfUTF8() {
  thread_local const QRVConverter converter = openConverter("UTF-8");
  return *converter;
}

// As holdsPlainText at no cost: false for a rare code page that is not the thread's default.
bool surelyHoldsPlainText(UConverter &converter) {
  const DefaultConverter &known = defaultConverter();
  if (&converter == known.converter.get()) return known.plain;
  const UConverterType type = ucnv_getType(&converter);
  return type == UCNV_UTF8 || type == UCNV_LATIN_1 || type == UCNV_US_ASCII;
}

// ---- Conversions ---------------------------------------------------------------------------------

template <class View>
View upToNul(View text) {
  // Without a NUL, find returns npos and substr gives the whole text.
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
    // The step moves end behind the last byte it wrote. 5000 bytes of output thus arrive as 2048,
    // 2048 and 904, with an overflow reported after the first two rounds.
    char *end = buffer;
    step(end, std::end(buffer), error);
    if (error == U_BUFFER_OVERFLOW_ERROR && result.empty()) {
      result.reserve(UCNV_GET_MAX_BYTES_FOR_STRING(sourceLength, ucnv_getMaxCharSize(&to)));
    }
    result.append(buffer, end);
  } while (error == U_BUFFER_OVERFLOW_ERROR);
  // After a failure the caller still gets what was converted up to that point.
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
  // The pivot and its two pointers must outlive a single step: after an overflow they hold units
  // that are read but not yet written, and the next step goes on from there.
  char16_t pivot[1024];
  char16_t *pivotSource = pivot, *pivotTarget = pivot;
  bool first = true;
  return collect(text.size(), to, ok, [&](char *&target, const char *limit, UErrorCode &error) {
    // Only the first step resets the converters, or a later one would lose their state. The flush
    // flag is true each time, as the whole source is given from the start.
    ucnv_convertEx(&to, &from, &target, limit, &source, sourceEnd, pivot, &pivotSource, &pivotTarget,
                   std::end(pivot), first, true, &error);
    first = false;
  });
}

std::string fromUTF16(std::u16string_view text, UConverter &native) {
  // Narrowing each unit to a char loses nothing here, since plain characters lie below 0x80.
  if (surelyHoldsPlainText(native) && consistsOfPlainCharacters(text)) return {text.begin(), text.end()};
  const char16_t *source = text.data(), *sourceEnd = source + text.size();
  int ok;
  // ucnv_fromUnicode has no reset flag, and the converter may carry state from an earlier use.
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
      // The cast prevents a byte from 0x80 up from being sign-extended: 0xE9 becomes 0x00E9, not
      // 0xFFE9.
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
    // On overflow ucnv_toUChars returns the length it needs, and the next round converts
    // everything again into a string of that size. A result that just fills the string is only a
    // warning, not an overflow.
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
  // Set beforehand for a code page that can't be opened; otherwise the conversion sets ok itself.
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
    case 1363:
      return openConverter(("ibm-" + number + "_VSUB_VPUA").c_str());  // where 0x5C is the backslash
    case 954:
      // 954 is opened under the number 33722, through ucnv_openCCSID below.
      return createConverter(33722);
  }
  if (ccsid >= 1250 && ccsid <= 1258) return openConverter(("cp" + number).c_str());
  UErrorCode error = U_ZERO_ERROR;
  return QRVConverter(ucnv_openCCSID(ccsid, UCNV_IBM, &error));
}

// An empty name means ICU's default, which need not be the converter set for this thread.
QRVConverter QRVString::createConverter(const QRVString &name) {
  return openConverter(name.isEmpty() ? nullptr : name.c_str());
}

QRVString QRVString::getConverterName(UConverter &converter) {
  UErrorCode error = U_ZERO_ERROR;
  const char *name = ucnv_getName(&converter, &error);
  for (const char *standard : {"MIME", "IANA"}) {
    // The MIME name is preferred to the IANA name; a converter that has neither keeps ICU's own
    // name.
    if (const char *known = ucnv_getStandardName(name, standard, &error)) return known;
  }
  return name;
}

// Don't keep the reference across a setDefaultConverter, which replaces the converter behind it.
UConverter &QRVString::getDefaultConverter() {
  return *defaultConverter().converter;
}

// Strings that already exist keep their bytes and are from now on read in the new code page. The
// converter must not be empty.
void QRVString::setDefaultConverter(QRVConverter converter) {
  defaultConverter() = DefaultConverter(std::move(converter));
}

short QRVString::setDefaultConverter(int ccsid) {
  return replaceDefaultConverter(createConverter(ccsid));
}

short QRVString::setDefaultConverter(const QRVString &name) {
  return replaceDefaultConverter(createConverter(name));
}

QRVLocale &QRVString::getDefaultLocale() {
  thread_local QRVLocale locale(icu::Locale::getDefault());
  return locale;
}

void QRVString::setDefaultLocale(const QRVLocale &locale) {
  getDefaultLocale() = locale;
}

short QRVString::setDefaultLocale(const QRVString &language, const QRVString &country) {
  const icu::Locale locale(language.c_str(), country.c_str());
  // A bogus locale is refused before anything changes, so the thread keeps its former one.
  if (locale.isBogus()) return -2;
  setDefaultLocale(QRVLocale(locale));
  return 0;
}
