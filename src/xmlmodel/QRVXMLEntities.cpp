// The five XML entities, in texts that may have some already: "A&B" becomes "A&amp;B", and "A&lt;B" stays.
//
// Tabs and line ends have references beside them, since a reader of XML makes blanks of those that stand in an
// attribute: the comment in a condition of several lines would swallow all that follows it.
#include <algorithm>

#include "QRVCodepage.h"
#include "QRVXMLElement.h"

namespace {

struct Entity {
  char character;
  std::string_view name;  // what follows the '&'
};
constexpr Entity entities[] = {{'&', "amp;"}, {'<', "lt;"},   {'>', "gt;"},   {'\'', "apos;"},
                               {'\t', "#9;"}, {'\n', "#10;"}, {'\r', "#13;"}, {'"', "quot;"}};

template <class Char>
bool startsWith(std::basic_string_view<Char> text, std::string_view start) {
  return text.size() >= start.size() && std::equal(start.begin(), start.end(), text.begin());
}

// Puts entities for the first so many characters, and leaves the first so many entities alone.
template <class Char>
void appendWithEntities(std::basic_string<Char> &out, std::basic_string_view<Char> text, int characters,
                        int kept) {
  const Entity *end = entities + characters;
  size_t copied = 0;
  for (size_t i = 0; i < text.size(); ++i) {
    if (text[i] > '>') continue;  // as most characters are
    const Entity *entity =
        std::find_if(entities, end, [&](const Entity &e) { return Char(e.character) == text[i]; });
    if (entity == end) continue;
    const auto isNext = [&](const Entity &e) { return startsWith(text.substr(i + 1), e.name); };
    if (text[i] == '&' && std::any_of(entities, entities + kept, isNext)) continue;
    (out.append(text, copied, i - copied) += '&').append(entity->name.begin(), entity->name.end());
    copied = i + 1;
  }
  out.append(text, copied);
}

template <class Char>
std::basic_string<Char> withEntities(std::basic_string_view<Char> text) {
  std::basic_string<Char> result;
  appendWithEntities(result, text, std::size(entities), std::size(entities));
  return result;
}

// Puts the characters for the entities from first to last.
template <class Char>
std::basic_string<Char> withCharacters(std::basic_string_view<Char> text, const Entity *first,
                                       const Entity *last) {
  std::basic_string<Char> result;
  for (;;) {
    const size_t start = text.find('&');
    result.append(text, 0, start);
    if (start == text.npos) return result;
    text.remove_prefix(start + 1);
    const Entity *entity =
        std::find_if(first, last, [&](const Entity &e) { return startsWith(text, e.name); });
    result += entity == last ? '&' : entity->character;
    if (entity != last) text.remove_prefix(entity->name.size());
  }
}

// "&amp;lt;" is "<" too: a text that went through a document twice has such entities.
template <class Char>
std::basic_string<Char> withoutEntities(std::basic_string_view<Char> text) {
  const std::basic_string<Char> once = withCharacters(text, entities, entities + 1);
  return withCharacters(std::basic_string_view<Char>(once), entities + 1, std::end(entities));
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
    appendWithEntities(result, document.substr(start + 1, end - start - 1), 3, 7);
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
  return paired ? 0 : -2;
}
