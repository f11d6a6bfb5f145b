/*
 * Searches, cuts, changes and compares texts that are kept as bytes in the native code page.
 * Methods that take or return positions count units, not bytes: they hand a generic lambda to
 * onUnits, which runs it on the bytes or on UTF-16, and fromUnits turns the result back into a
 * string. A changing method builds its whole result before it assigns it, so an argument may be
 * the string itself. Comparing, justifying and cutting to a width work on bytes.
 */
#include "QRVString.h"

#include <unicode/uchar.h>
#include <unicode/unistr.h>

#include <algorithm>
#include <bit>
#include <cstring>
#include <istream>
#include <ostream>

#include "QRVCodepage.h"

namespace {

// Calls the operation with the units of each text, where its positions count: with the bytes when all texts
// are plain (one byte is one unit then), else with their UTF-16 form. So each operation is written once, for
// both.
template <class Operation, class... Texts>
auto onUnits(Operation operation, const Texts &...texts) {
  // An operation must return a value that owns its text, not a view, since the UTF-16 forms may be
  // gone once the statement ends. Both branches must yield the same type, as the return type is
  // deduced.
  if ((qrvIsPlain(texts.view()) && ...)) return operation(texts.view()...);
  UConverter &native = QRVString::getDefaultConverter();
  return operation(std::u16string_view(texts.asUTF16(native))...);
}

QRVString fromUnits(std::string_view bytes) {
  return QRVString(bytes);
}
QRVString fromUnits(std::u16string_view units) {
  return QRVString(QRVUTF16ptr{units}, QRVString::getDefaultConverter());
}

bool isBlank(char16_t unit) {
  return u_isWhitespace(unit);
}  // there is no white space outside the first 65536

// The runs of units that are no blanks.
template <class Units>
std::vector<Units> splitWords(Units text) {
  std::vector<Units> words;
  for (auto end = text.begin();;) {
    // Each round goes on from the end of the last word, so leading, trailing and repeated blanks
    // give no empty words. The words are views into the text and last no longer than it.
    const auto start = std::find_if_not(end, text.end(), isBlank);
    if (start == text.end()) return words;
    end = std::find_if(start, text.end(), isBlank);
    words.emplace_back(start, end);
  }
}

// How many bytes two texts of the same length have in common at their start: looked for by blocks, words and
// bytes.
size_t commonLength(const char *a, const char *b, size_t length) {
  size_t same = 0;
  while (same + 256 <= length && std::memcmp(a + same, b + same, 256) == 0) same += 256;
  for (; same + 8 <= length; same += 8) {
    uint64_t wordA, wordB;
    std::memcpy(&wordA, a + same, 8);
    std::memcpy(&wordB, b + same, 8);
    // With the low byte stored first, the lowest bit that differs lies in the first byte that
    // differs: bit 19 gives 19 / 8 = 2, so two more bytes are equal.
    if (wordA != wordB) return same + std::countr_zero(wordA ^ wordB) / 8;
  }
  while (same < length && a[same] == b[same]) ++same;
  return same;
}

}  // namespace

int QRVString::compare(const QRVString &other) const {
  const size_t shared = std::min(ivText.size(), other.ivText.size());
  const size_t same = commonLength(ivText.data(), other.ivText.data(), shared);
  // If one text is the start of the other, the shorter is less: "AB" against "ABC" shares 2 bytes
  // and gives -1.
  if (same == shared) return ivText.size() < other.ivText.size() ? -1 : ivText.size() > other.ivText.size();
  // Bytes count as signed, so those from 0x80 up come before ASCII: 0xC4 is -60 and precedes "A",
  // which is 65.
  return static_cast<signed char>(ivText[same]) < static_cast<signed char>(other.ivText[same]) ? -1 : 1;
}

unsigned int QRVString::find(const QRVString &pattern, unsigned int start) const {
  if (pattern.isEmpty()) return npos;
  // When nothing is found, the cast cuts the library's npos to the largest unsigned int.
  return onUnits([&](auto text, auto wanted) { return static_cast<unsigned int>(text.find(wanted, start)); },
                 *this, pattern);
}

unsigned int QRVString::occurrencesOf(const QRVString &pattern) const {
  // An empty pattern would be found at the same place forever, as the search moves on by the
  // pattern's length.
  if (pattern.isEmpty()) return 0;
  return onUnits(
      [](auto text, auto wanted) {
        unsigned int count = 0;
        // Matches don't overlap: "aa" occurs once in "aaa".
        for (size_t at = text.find(wanted); at != text.npos; at = text.find(wanted, at + wanted.size()))
          ++count;
        return count;
      },
      *this, pattern);
}

QRVString QRVString::substr(unsigned int position, unsigned int count) const {
  // The library throws for a position past the end; limiting it gives an empty text instead.
  return onUnits(
      [&](auto text) { return fromUnits(text.substr(std::min<size_t>(position, text.size()), count)); },
      *this);
}

QRVString &QRVString::insert(unsigned int position, const QRVString &other) {
  return replace(position, 0, other);
}

QRVString &QRVString::replace(unsigned int position, unsigned int count, const QRVString &other) {
  return *this = onUnits(
             [&](auto text, auto inserted) {
               std::basic_string changed(text);
               // A position past the end appends, and a count that is too large stops at the end.
               return fromUnits(changed.replace(std::min<size_t>(position, text.size()), count, inserted));
             },
             *this, other);
}

QRVString &QRVString::replaceAll(const QRVString &pattern, const QRVString &replacement) {
  if (pattern.isEmpty()) return *this;
  return *this = onUnits(
             [](auto text, auto wanted, auto inserted) {
               // Gives an empty string of the same unit type as the text.
               std::basic_string changed(text.substr(0, 0));
               size_t done = 0;
               for (size_t at = text.find(wanted); at != text.npos; at = text.find(wanted, done)) {
                 changed.append(text, done, at - done).append(inserted);
                 // The search goes on in the old text behind the match, so inserted text is never
                 // searched: "a" to "aa" turns "aba" into "aabaa".
                 done = at + wanted.size();
               }
               return fromUnits(changed.append(text, done));
             },
             *this, pattern, replacement);
}

QRVString &QRVString::stripLeadingBlanks() {
  return *this = onUnits(
             [](auto text) {
               const auto start = std::find_if_not(text.begin(), text.end(), isBlank);
               return fromUnits(text.substr(start - text.begin()));
             },
             *this);
}

QRVString &QRVString::stripTrailingBlanks() {
  return *this = onUnits(
             [](auto text) {
               const auto end = std::find_if_not(text.rbegin(), text.rend(), isBlank);
               // The distance to rend is the number of units up to the last one that is no blank,
               // and 0 for a text of blanks.
               return fromUnits(text.substr(0, text.rend() - end));
             },
             *this);
}

QRVString &QRVString::toUpper(const QRVLocale &locale) {
  const icu::UnicodeString upper =
      icu::UnicodeString(asUTF16(getDefaultConverter()).c_str()).toUpper(locale.icuLocale());
  return *this = fromUnits(std::u16string_view(upper.getBuffer(), upper.length()));
}

QRVString &QRVString::leftJustify(unsigned int width, char pad) {
  // The cut falls between characters and may leave less than the width; the padding below fills
  // that gap too. It also keeps the subtraction from going below zero.
  if (length() > width) *this = upToBytes(width);
  return append(width - length(), pad);
}

QRVString QRVString::upToBytes(unsigned int bytes) const {
  if (length() <= bytes) return *this;
  const char *begin = ivText.data(), *next = begin, *end = begin;
  UErrorCode error = U_ZERO_ERROR;
  UConverter &native = getDefaultConverter();
  // The converter is shared with other calls: state left by one of them must not affect this walk,
  // nor this walk the next, as it stops in the middle of the text.
  ucnv_resetToUnicode(&native);
  while (next <= begin + bytes) {
    // Here end is a character's start within the limit. With characters of 1, 1 and 2 bytes and a
    // limit of 3, it takes 0, 1 and 2; next is then 4 and the loop ends, leaving 2 bytes.
    end = next;
    ucnv_getNextUChar(&native, &next, begin + length(), &error);
    if (U_FAILURE(error)) break;
  }
  ucnv_resetToUnicode(&native);
  return QRVString(std::string_view(begin, end));
}

unsigned int QRVString::numWords() const {
  return onUnits([](auto text) { return static_cast<unsigned int>(splitWords(text).size()); }, *this);
}

QRVString QRVString::word(unsigned int number) const {
  return onUnits(
      [&](auto text) {
        const auto all = splitWords(text);
        // Words are numbered from 1; 0 or a number past the last word gives an empty text.
        return number >= 1 && number <= all.size() ? fromUnits(all[number - 1]) : QRVString();
      },
      *this);
}

std::vector<QRVString> QRVString::words() const {
  return onUnits(
      [](auto text) {
        std::vector<QRVString> all;
        for (auto word : splitWords(text)) all.push_back(fromUnits(word));
        return all;
      },
      *this);
}

std::istream &operator>>(std::istream &in, QRVString &text) {
  std::string word;
  in >> word;
  // A failed read leaves the word empty, so the old text is lost then too.
  text = std::move(word);
  return in;
}

std::istream &getline(std::istream &in, QRVString &line, char delimiter) {
  std::string read;
  std::getline(in, read, delimiter);
  line = std::move(read);
  return in;
}

std::ostream &operator<<(std::ostream &out, const QRVString &text) {
  return out << text.view();
}
