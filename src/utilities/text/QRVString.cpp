#include "QRVString.h"

#include <unicode/unistr.h>

#include <algorithm>
#include <cctype>
#include <cstring>
#include <istream>
#include <ostream>

#include "QRVPlainText.h"
#include "QRVWords.h"

namespace {

// Calls the operation with the units that positions count: with the bytes of the texts when all are plain,
// else with their UTF-16 forms. So each operation is written once, for both.
template <class Operation, class... Texts>
auto onUnits(Operation operation, const Texts &...texts) {
  if ((qrvIsPlain(texts.view()) && ...)) return operation(texts.view()...);
  UConverter &native = QRVString::getDefaultConverter();
  return operation(std::u16string_view(texts.asUTF16(native))...);
}

QRVString fromUnits(std::string_view bytes) {
  return QRVString(bytes);
}
QRVString fromUnits(std::u16string_view units) {
  return QRVString(QRVUTF16ptr{units});
}

template <class Units>
std::vector<Units> splitWords(Units text) {
  std::vector<Units> words;
  qrvForEachWord(text, [&](Units word) {
    words.push_back(word);
    return true;
  });
  return words;
}

// Eight bytes as a number that is ordered as the bytes are when they compare as signed values.
uint64_t orderedWord(const char *bytes) {
  uint64_t word;
  std::memcpy(&word, bytes, 8);
  return __builtin_bswap64(word) ^ 0x8080808080808080u;
}

}  // namespace

int QRVString::compare(const QRVString &other) const {
  const char *a = ivText.data(), *b = other.ivText.data();
  const size_t shared = std::min(ivText.size(), other.ivText.size());
  size_t same = 0;
  while (same + 256 <= shared && std::memcmp(a + same, b + same, 256) == 0) same += 256;
  for (; shared >= 8 && same < shared; same += 8) {
    const size_t at = std::min(same, shared - 8);  // the last word may overlap the one before
    const uint64_t wordA = orderedWord(a + at), wordB = orderedWord(b + at);
    if (wordA != wordB) return wordA < wordB ? -1 : 1;
  }
  for (; same < shared; ++same) {
    if (a[same] != b[same])
      return static_cast<signed char>(a[same]) < static_cast<signed char>(b[same]) ? -1 : 1;
  }
  return ivText.size() < other.ivText.size() ? -1 : ivText.size() > other.ivText.size();
}

unsigned int QRVString::find(const QRVString &pattern, unsigned int start) const {
  const auto position = [&](auto text, auto wanted) {
    return static_cast<unsigned int>(text.find(wanted, start));
  };
  return pattern.isEmpty() ? npos : onUnits(position, *this, pattern);
}

unsigned int QRVString::occurrencesOf(const QRVString &pattern) const {
  const auto count = [](auto text, auto wanted) {
    unsigned int occurrences = 0;
    for (size_t at = 0; (at = text.find(wanted, at)) != text.npos; at += wanted.size()) ++occurrences;
    return occurrences;
  };
  return pattern.isEmpty() ? 0 : onUnits(count, *this, pattern);
}

QRVString QRVString::substr(unsigned int position, unsigned int count) const {
  const auto part = [&](auto text) {
    return fromUnits(text.substr(std::min<size_t>(position, text.size()), count));
  };
  return onUnits(part, *this);
}

QRVString &QRVString::insert(unsigned int position, const QRVString &other) {
  return replace(position, 0, other);
}

QRVString &QRVString::replace(unsigned int position, unsigned int count, const QRVString &other) {
  const auto replaced = [&](auto text, auto inserted) {
    std::basic_string changed(text);
    return fromUnits(changed.replace(std::min<size_t>(position, text.size()), count, inserted));
  };
  if (count > 0 || !other.isEmpty()) *this = onUnits(replaced, *this, other);
  return *this;
}

QRVString &QRVString::replaceAll(const QRVString &pattern, const QRVString &replacement) {
  const auto replaced = [&](auto text, auto wanted, auto inserted) {
    std::basic_string changed(text.substr(0, 0));
    size_t done = 0;
    for (size_t at; (at = text.find(wanted, done)) != text.npos; done = at + wanted.size()) {
      changed.append(text, done, at - done).append(inserted);
    }
    return done == 0 ? *this : fromUnits(changed.append(text, done));
  };
  if (!pattern.isEmpty()) *this = onUnits(replaced, *this, pattern, replacement);
  return *this;
}

QRVString &QRVString::stripLeadingBlanks() {
  const auto stripped = [&](auto text) {
    const size_t blanks = std::find_if_not(text.begin(), text.end(), qrvIsBlank) - text.begin();
    return blanks == 0 ? *this : fromUnits(text.substr(blanks));
  };
  return *this = onUnits(stripped, *this);
}

QRVString &QRVString::stripTrailingBlanks() {
  const auto stripped = [&](auto text) {
    const size_t blanks = std::find_if_not(text.rbegin(), text.rend(), qrvIsBlank) - text.rbegin();
    return blanks == 0 ? *this : fromUnits(text.substr(0, text.size() - blanks));
  };
  return *this = onUnits(stripped, *this);
}

QRVString &QRVString::toUpper(const QRVLocale &locale) {
  const std::u16string text = asUTF16();
  const auto upper = icu::UnicodeString(text.data(), text.size()).toUpper(locale.icuLocale());
  return *this = fromUnits(std::u16string_view(upper.getBuffer(), upper.length()));
}

QRVString &QRVString::leftJustify(unsigned int width, char pad) {
  if (length() > width) *this = upToBytes(width);
  return append(width - length(), pad);
}

QRVString QRVString::upToBytes(unsigned int bytes) const {
  if (length() <= bytes) return *this;
  const char *begin = ivText.data(), *next = begin, *end = begin;
  UErrorCode error = U_ZERO_ERROR;
  UConverter &native = getDefaultConverter();
  ucnv_resetToUnicode(&native);
  while (next <= begin + bytes) {
    end = next;
    ucnv_getNextUChar(&native, &next, begin + length(), &error);
    if (U_FAILURE(error)) break;
  }
  ucnv_resetToUnicode(&native);
  return QRVString(std::string_view(begin, end));
}

unsigned int QRVString::numWords() const {
  const auto count = [](auto text) { return static_cast<unsigned int>(splitWords(text).size()); };
  return onUnits(count, *this);
}

QRVString QRVString::word(unsigned int number) const {
  const auto chosen = [&](auto text) {
    const auto all = splitWords(text);
    return number >= 1 && number <= all.size() ? fromUnits(all[number - 1]) : QRVString();
  };
  return onUnits(chosen, *this);
}

std::vector<QRVString> QRVString::words() const {
  const auto all = [](auto text) {
    std::vector<QRVString> words;
    for (auto word : splitWords(text)) words.push_back(fromUnits(word));
    return words;
  };
  return onUnits(all, *this);
}

std::istream &operator>>(std::istream &in, QRVString &text) {
  const std::streamsize width = in.width(0);
  std::string word;
  if (const std::istream::sentry isGood(in, true); isGood) {
    if (width == 0 && in.flags() & std::ios::skipws) in >> std::ws;
    while (in.good() && (width <= 0 || std::ssize(word) < width - 1)) {
      const int next = in.peek();
      if (next == EOF || std::isspace(next)) break;
      word += static_cast<char>(in.get());
    }
  }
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
