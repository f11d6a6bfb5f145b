// QRVString is the text of the whole system: names, values, SQL and XML travel in it. It is a value that owns its
// bytes, which are in the code page of the calling database.
//
// Lengths are bytes. Positions and counts of the text operations (find, substr, insert, replace, words) are UTF-16
// code units, so that they do not depend on the code page; a text of plain ASCII never needs a conversion for them.
// Numbers: '.' is the decimal point, whatever the process's locale, except in the operations that take a locale.
#pragma once

#include <unicode/ucnv.h>

#include <compare>
#include <cstdint>
#include <iosfwd>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "QRVLocale.h"
#include "export.h"

// A converter between a code page and UTF-16. It keeps conversion state: one thread at a time.
struct QRVConverterClose {
  void operator()(UConverter *converter) const { ucnv_close(converter); }
};
using QRVConverter = std::unique_ptr<UConverter, QRVConverterClose>;

// Texts in another form than the native one; each selects a constructor of QRVString. A NUL ends the text.
struct QRVUTF8ptr {
  std::string_view text;
};
struct QRVUTF16ptr {
  std::u16string_view text;  // machine byte order
};
using QRVUTF16LEptr = QRVUTF16ptr;  // the machines that the system runs on are little-endian
struct QRVUTF16BEptr {
  std::u16string_view text;  // units in big-endian byte order, as stored models hold them
};
struct QRVUESCAPE {
  std::string_view text;  // ASCII, where \uXXXX stands for one UTF-16 unit
};

class QRV_EXPORT QRVString {
public:
  static constexpr unsigned int npos = 0xFFFFFFFFu;

  QRVString() = default;
  QRVString(const char *text) : ivText(text ? text : "") {}  // null is the empty text
  QRVString(std::string text) : ivText(std::move(text)) {}
  explicit QRVString(std::string_view text) : ivText(text) {}
  explicit QRVString(char character) : ivText(1, character) {}
  // From other forms of text (QRVCodepage.cpp).
  QRVString(QRVUTF8ptr text, UConverter &native);
  QRVString(QRVUTF16ptr text, UConverter &native = getDefaultConverter());
  QRVString(QRVUTF16BEptr text, UConverter &native = getDefaultConverter());
  QRVString(QRVUESCAPE text, UConverter &native);

  const char *c_str() const { return ivText.c_str(); }
  unsigned int length() const { return static_cast<unsigned int>(ivText.size()); }
  bool isEmpty() const { return ivText.empty(); }
  std::string_view view() const { return ivText; }

  // Bytes compare as signed values: a byte above 127 sorts before every ASCII character.
  int compare(const QRVString &other) const;  // -1, 0 or 1
  friend bool operator==(const QRVString &a, const QRVString &b) { return a.ivText == b.ivText; }
  friend bool operator==(const QRVString &a, const char *b) { return a.ivText == (b ? b : ""); }
  friend std::strong_ordering operator<=>(const QRVString &a, const QRVString &b) {
    return a.compare(b) <=> 0;
  }

  QRVString &append(const QRVString &other) { return *this += other.view(); }
  QRVString &append(unsigned int count, char character) {
    ivText.append(count, character);
    return *this;
  }
  QRVString &operator+=(std::string_view text) {
    ivText.append(text);
    return *this;
  }
  friend QRVString operator+(QRVString a, const QRVString &b) { return std::move(a.append(b)); }

  // ---- Text operations (QRVString.cpp) --------------------------------------------------------------------
  // Those that are not const change the text in place and return it.
  unsigned int find(const QRVString &pattern, unsigned int start = 0) const;
  unsigned int occurrencesOf(const QRVString &pattern) const;
  QRVString substr(unsigned int position, unsigned int count = npos) const;
  QRVString &insert(unsigned int position, const QRVString &other);
  QRVString &replace(unsigned int position, unsigned int count, const QRVString &other);
  QRVString &replaceAll(const QRVString &pattern, const QRVString &replacement);
  QRVString &stripLeadingBlanks();
  QRVString &stripTrailingBlanks();
  QRVString &toUpper(const QRVLocale &locale);
  // Makes the text exactly width bytes long, cutting whole characters only and filling up with pad.
  QRVString &leftJustify(unsigned int width, char pad);
  // At most this many bytes of the text, cut back to a character border.
  QRVString upToBytes(unsigned int bytes) const;
  unsigned int numWords() const;
  QRVString word(unsigned int number) const;  // the first is 1
  std::vector<QRVString> words() const;
  bool startsWith(const QRVString &prefix) const { return view().starts_with(prefix.view()); }

  // ---- Numbers (QRVNumber.cpp) ----------------------------------------------------------------------------
  // ok receives 1 for a valid text and 0 for any other, which still gives the part that was read.
  static QRVString fromInt(long value);
  static QRVString fromSmallInt(short value);
  static QRVString fromNumber(unsigned long value);
  // The shortest text with at most precision digits that fits in width characters; empty with ok 0 when none does.
  static QRVString fromRealC(double value, int &ok, unsigned int precision = 15, unsigned int width = 100);
  static QRVString fromRealNLS(double value, int &ok, const QRVLocale &locale, unsigned int precision = 15,
                               unsigned int width = 100);
  static QRVString fromRealCDecimal(double value, unsigned int decimals);
  static QRVString fromRealNLSDecimal(double value, const QRVLocale &locale, unsigned int decimals);
  int32_t asInteger(int &ok) const;
  int16_t asSmallInt(int &ok) const;
  uint32_t asNumber(int &ok) const;
  double asRealC(int &ok) const;
  double asDoubleC(int &ok) const { return asRealC(ok); }
  double asRealNLS(int &ok, const QRVLocale &locale) const;
  double asDoubleNLS(int &ok, const QRVLocale &locale) const { return asRealNLS(ok, locale); }

  // ---- Code pages and locales (QRVCodepage.cpp) -----------------------------------------------------------
  // The text in UTF-16; native is the converter of the code page that its bytes are in.
  std::u16string asUTF16(UConverter &native = getDefaultConverter()) const;
  std::u16string asUTF16LE(UConverter &native = getDefaultConverter()) const { return asUTF16(native); }
  std::u16string asUTF16BE(UConverter &native = getDefaultConverter()) const;
  // Between the thread's default code page and another one.
  static QRVString fromCodepage(std::string_view text, int &ok, UConverter &codepage);
  static QRVString fromCodepage(std::string_view text, int &ok, const QRVString &codepage);
  QRVString toCodepage(int &ok, UConverter &codepage) const;
  QRVString toCodepage(int &ok, const QRVString &codepage) const;

  static QRVConverter createConverter(int ccsid);  // null for an unknown CCSID; 0 is ICU's default
  static QRVConverter createConverter(const QRVString &name);      // an empty name is ICU's default
  static QRVConverter copyConverter(const UConverter &converter);  // never null
  static QRVString getConverterName(UConverter &converter = getDefaultConverter());
  // Nothing for names that make no locale. The country may be empty.
  static std::optional<QRVLocale> createLocale(const QRVString &language, const QRVString &country);

  // Each thread has its own default converter and locale, made on its first use.
  static UConverter &getDefaultConverter();
  static void setDefaultConverter(QRVConverter converter);  // never null
  static short setDefaultConverter(int ccsid);              // -2 for an unknown CCSID, which changes nothing
  static short setDefaultConverter(const QRVString &name);  // likewise
  // Hands the previous default to the caller, who may put it back. Null with rc -2 for an unknown CCSID.
  static QRVConverter temporarilyReplaceDefaultConverter(short &rc, int ccsid);
  static QRVLocale &getDefaultLocale();
  static void setDefaultLocale(const QRVLocale &locale);
  static short setDefaultLocale(const QRVString &language, const QRVString &country);

private:
  std::string ivText;
};

// The trees' name for the same text.
using JString = QRVString;

// Reads one word; with a width, at most one character fewer and from where the stream stands. When only blanks
// are left the word is empty, and it is the read after that one which fails.
QRV_EXPORT std::istream &operator>>(std::istream &in, QRVString &text);
QRV_EXPORT std::istream &getline(std::istream &in, QRVString &line, char delimiter);
QRV_EXPORT std::ostream &operator<<(std::ostream &out, const QRVString &text);
