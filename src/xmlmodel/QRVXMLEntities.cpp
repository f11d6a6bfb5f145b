// The five XML entities, in texts that may have some already: "A&B" becomes "A&amp;B", and "A&lt;B" stays.
//
// Tabs and line ends have references beside them, since a reader of XML makes blanks of those that stand in an
// attribute: the comment in a condition of several lines would swallow all that follows it.
#include <algorithm>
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
constexpr Entity keptInDocuments[] = {amp, lt, gt, apos, tab, lineFeed, carriageReturn};
// In a text that is read. "&amp;lt;" is "<" too: a text that went through a document twice has such entities.
constexpr Entity resolvedFirst[] = {amp, tab, lineFeed, carriageReturn};
constexpr Entity resolvedThen[] = {lt, gt, apos, quot};

template <class Char>
bool startsWith(std::basic_string_view<Char> text, std::string_view start) {
  return text.size() >= start.size() && std::equal(start.begin(), start.end(), text.begin());
}

template <class Char>
void appendWithEntities(std::basic_string<Char> &out, std::basic_string_view<Char> text, Entities escaped,
                        Entities kept) {
  size_t copied = 0;
  for (size_t i = 0; i < text.size(); ++i) {
    if (text[i] > '>') continue;  // as most characters are
    const auto entity =
        std::ranges::find_if(escaped, [&](const Entity &e) { return Char(e.character) == text[i]; });
    if (entity == escaped.end()) continue;
    const auto isNext = [&](const Entity &e) { return startsWith(text.substr(i + 1), e.name); };
    if (text[i] == '&' && std::ranges::any_of(kept, isNext)) continue;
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
  appendWithEntities(result, text, escapedInTexts, keptInTexts);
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
    appendWithEntities(result, document.substr(start + 1, end - start - 1), escapedInDocuments,
                       keptInDocuments);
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
  document = changed(document, [&](auto characters) { return withEntitiesInValues(characters, paired); });
  return paired ? 0 : QRV_ERROR;
}
