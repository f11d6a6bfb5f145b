// The five XML entities, in texts that may have some already: "A&B" becomes "A&amp;B", and "A&lt;B" stays.
//
// Tabs and line ends have references beside them, since a reader of XML makes blanks of those that stand in an
// attribute: the comment in a condition of several lines would swallow all that follows it.
//
// In a document, which may come from people and from other programs, any character can have a reference, such as
// "&#228;".
#include <algorithm>
#include <cctype>
#include <cstdint>
#include <span>

#include "QRVPlainText.h"
#include "QRVXMLElement.h"

namespace {

struct Entity {
  char character;
  std::string_view name;  // what follows the '&'
};
using Entities = std::span<const Entity>;

constexpr Entity amp{'&', "amp;"}, lt{'<', "lt;"}, gt{'>', "gt;"}, apos{'\'', "apos;"}, quot{'"', "quot;"};
constexpr Entity tab{'\t', "#9;"}, lineFeed{'\n', "#10;"}, carriageReturn{'\r', "#13;"};

// In a text that is set. A reference such as "&#10;" is plain text there.
constexpr Entity escapedInTexts[] = {amp, lt, gt, apos, quot, tab, lineFeed, carriageReturn};
constexpr Entity keptInTexts[] = {amp, lt, gt, apos, quot};
// Between the quotes of a document. "&quot;" is escaped once more, and reaches its element as it stands.
constexpr Entity escapedInDocuments[] = {amp, lt, gt};
constexpr Entity keptInDocuments[] = {amp, lt, gt, apos};
// In a text that is read. "&amp;lt;" is "<" too: a text that went through a document twice has such entities.
constexpr Entity resolvedFirst[] = {amp, tab, lineFeed, carriageReturn};
constexpr Entity resolvedThen[] = {lt, gt, apos, quot};

template <class Char>
std::basic_string<Char> fromASCII(std::string_view text) {
  return {text.begin(), text.end()};
}

template <class Char>
bool startsWith(std::basic_string_view<Char> text, std::string_view start) {
  return text.size() >= start.size() && std::equal(start.begin(), start.end(), text.begin());
}

template <class Char>
bool startsWithAny(std::basic_string_view<Char> text, Entities entities) {
  return std::ranges::any_of(entities, [&](const Entity &e) { return startsWith(text, e.name); });
}

// Whether "#228;" or "#xE4;" follows an '&'. The number must be that of a character that XML has: any other stays
// plain text.
template <class Char>
bool startsWithCharacterNumber(std::basic_string_view<Char> text) {
  constexpr std::string_view digits = "0123456789abcdef";
  constexpr uint32_t largest = 0x10FFFF;
  if (!startsWith(text, "#")) return false;
  const uint32_t base = startsWith(text, "#x") ? 16 : 10;
  text.remove_prefix(base == 16 ? 2 : 1);
  uint32_t number = 0;
  size_t length = 0;
  for (; length < text.size() && text[length] != ';'; ++length) {
    const Char next = text[length];
    const size_t digit = next < '0' || next > 'f' ? digits.npos : digits.find(std::tolower(next));
    if (digit >= base) return false;
    number = std::min<uint32_t>(number * base + digit, largest + 1);
  }
  if (length == text.size()) return false;
  if (number < ' ') return number == '\t' || number == '\n' || number == '\r';
  const bool isSurrogate = number >= 0xD800 && number < 0xE000;
  return !isSurrogate && number != 0xFFFE && number != 0xFFFF && number <= largest;
}

// An '&' stays where isReference says so of what follows it.
template <class Char, class IsReference>
void appendWithEntities(std::basic_string<Char> &out, std::basic_string_view<Char> text, Entities escaped,
                        IsReference isReference) {
  size_t copied = 0;
  for (size_t i = 0; i < text.size(); ++i) {
    if (text[i] > '>') continue;  // as most characters are
    const auto entity =
        std::ranges::find_if(escaped, [&](const Entity &e) { return Char(e.character) == text[i]; });
    if (entity == escaped.end()) continue;
    if (text[i] == '&' && isReference(text.substr(i + 1))) continue;
    out.append(text, copied, i - copied);
    out += '&';
    out.append(entity->name.begin(), entity->name.end());
    copied = i + 1;
  }
  out.append(text, copied);
}

template <class Char>
std::basic_string<Char> withEntities(std::basic_string_view<Char> text) {
  std::basic_string<Char> result;
  appendWithEntities(result, text, escapedInTexts,
                     [](auto next) { return startsWithAny(next, keptInTexts); });
  return result;
}

template <class Char>
std::basic_string<Char> withCharacters(std::basic_string_view<Char> text, Entities resolved) {
  std::basic_string<Char> result;
  for (;;) {
    const size_t start = text.find('&');
    result.append(text, 0, start);
    if (start == text.npos) return result;
    text.remove_prefix(start + 1);
    const auto entity =
        std::ranges::find_if(resolved, [&](const Entity &e) { return startsWith(text, e.name); });
    result += entity == resolved.end() ? '&' : entity->character;
    if (entity != resolved.end()) text.remove_prefix(entity->name.size());
  }
}

template <class Char>
std::basic_string<Char> withoutEntities(std::basic_string_view<Char> text) {
  const std::basic_string<Char> once = withCharacters(text, resolvedFirst);
  return withCharacters(std::basic_string_view<Char>(once), resolvedThen);
}

// Where the next condition of a document begins, between its quotes, and where it ends.
template <class Char>
std::pair<size_t, size_t> findCondition(std::basic_string_view<Char> document) {
  constexpr size_t npos = document.npos;
  const std::basic_string<Char> attribute = fromASCII<Char>("whereClause"),
                                white = fromASCII<Char>(" \t\r\n");
  for (size_t i = 0; (i = document.find(attribute, i)) != npos;) {
    i = document.find_first_not_of(white, i + attribute.size());
    if (i == npos || document[i] != '=') continue;
    i = document.find_first_not_of(white, i + 1);
    if (i == npos || (document[i] != '"' && document[i] != '\'')) continue;
    return {i + 1, document.find(document[i], i + 1)};
  }
  return {npos, npos};
}

// Conditions keep their lines, whose ends count as line feeds in every XML document.
template <class Char>
std::basic_string<Char> withLinesInConditions(std::basic_string_view<Char> document) {
  const std::basic_string<Char> reference = fromASCII<Char>("&#10;");
  std::basic_string<Char> result;
  for (;;) {
    const auto [start, end] = findCondition(document);
    if (end == document.npos) return result.append(document);
    result.append(document, 0, start);
    for (size_t i = start; i < end; ++i) {
      const bool isReturn = document[i] == '\r';
      if (isReturn && document[i + 1] == '\n') continue;  // both are one line end
      if (isReturn || document[i] == '\n')
        result += reference;
      else
        result += document[i];
    }
    document.remove_prefix(end);
  }
}

// Quotes are paired wherever they stand. The part behind an odd one stays as it is.
template <class Char>
std::basic_string<Char> withEntitiesInValues(std::basic_string_view<Char> document, bool &paired) {
  std::basic_string<Char> result;
  result.reserve(document.size());
  for (;;) {
    const size_t start = document.find('"');
    const size_t end = start == document.npos ? start : document.find('"', start + 1);
    paired = start == document.npos || end != document.npos;
    if (end == document.npos) return result.append(document);
    result.append(document, 0, start + 1);
    appendWithEntities(
        result, document.substr(start + 1, end - start - 1), escapedInDocuments,
        [](auto next) { return startsWithAny(next, keptInDocuments) || startsWithCharacterNumber(next); });
    result += '"';
    document.remove_prefix(end + 1);
  }
}

// Plain texts are changed as they are, others in UTF-16: in some code pages a byte of '&' is part of a character.
template <class Change>
QRVString changed(const QRVString &text, Change change) {
  if (qrvIsPlain(text.view())) return change(text.view());
  UConverter &native = QRVString::getDefaultConverter();
  return QRVString(QRVUTF16ptr{change(std::u16string_view(text.asUTF16(native)))}, native);
}

}  // namespace

QRVString QRVXMLElement::convertToESCAPE(const QRVString &text) {
  return changed(text, [](auto characters) { return withEntities(characters); });
}

QRVString QRVXMLElement::convertFromESCAPE(const QRVString &text) {
  return changed(text, [](auto characters) { return withoutEntities(characters); });
}

short QRVXMLElement::escapeAttrValues(QRVString &document) {
  bool paired = true;
  document = changed(document, [&](auto characters) {
    const auto lines = withLinesInConditions(characters);
    return withEntitiesInValues(decltype(characters)(lines), paired);
  });
  return paired ? 0 : QRV_ERROR;
}
