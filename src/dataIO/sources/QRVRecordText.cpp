/*
 * Writes columns of a record as escaped text and reads such text back symbol by symbol. Each
 * writer returns the record with one more column, and escapes name and value on the way. Reading
 * keeps no state of its own: a call shortens the caller's view by what it took, so that view is
 * the reading position. One table of spellings serves both the next symbol and the search for a
 * later one. Views that come back point into the caller's text or buffer, and hold no longer than
 * these do.
 */
#include "QRVRecordText.h"

#include <algorithm>
#include <cstring>

#include "QRVNumber.h"

namespace {

using enum QRVRecordSymbol;
constexpr size_t npos = std::string_view::npos;

struct Escape {
  char character;
  std::string_view text;
};
constexpr Escape escapes[] = {
    {'&', "&amp;"}, {'<', "&lt;"}, {'>', "&gt;"}, {'\'', "&apos;"}, {'"', "&quot;"}};

// A symbol is its core, any white space, and its tail.
struct Spelling {
  std::string_view core, tail = {};
};
// Indexed by the value of QRVRecordSymbol, so the order has to follow the enum from END_OF_TEXT at
// 0 on. NONE is -1 and must not get here. The tail stands apart because white space may come
// before it: "</row >" is ROW_END too.
constexpr Spelling spellings[] = {  // by symbol
    {""},          {">"},          {"\""},        {"<column"},
    {"name", "="}, {"null", "="},  {"/>"},        {"</column", ">"},
    {"<row", ">"}, {"</row", ">"}, {"<row", "/>"}};

bool isSpace(char c) {
  return c == ' ' || c == '\t' || c == '\n' || c == '\r';
}

std::string_view withoutLeadingSpace(std::string_view text) {
  while (!text.empty() && isSpace(text.front())) text.remove_prefix(1);
  return text;
}

// Faster than starts_with: of a constant start the compiler makes a comparison or two, and no call.
bool startsWith(std::string_view text, std::string_view start) {
  // The size goes first, or memcmp would read past the end of a short text.
  return text.size() >= start.size() && std::memcmp(text.data(), start.data(), start.size()) == 0;
}

// Takes the symbol from the front of the text, if it stands there.
template <QRVRecordSymbol symbol>
bool take(std::string_view &text) {
  constexpr Spelling spelling = spellings[static_cast<int>(symbol)];
  if (!startsWith(text, spelling.core)) return false;
  // Works on a copy: a symbol that fails at its tail leaves the text whole for the next candidate.
  std::string_view rest = text.substr(spelling.core.size());
  if constexpr (!spelling.tail.empty()) {
    rest = withoutLeadingSpace(rest);
    if (!startsWith(rest, spelling.tail)) return false;
  }
  text = rest.substr(spelling.tail.size());
  return true;
}

// Behind "<column" must come the end of the tag, or a blank and an attribute: "<columns" is another tag.
bool takeColumnStart(std::string_view &text) {
  std::string_view behindName = text;
  if (!take<COLUMN_START>(behindName)) return false;
  const std::string_view rest = withoutLeadingSpace(behindName);
  // The null character that ends the literal is searched too, so it starts no attribute either.
  const bool isWord = !rest.empty() && std::ranges::count("\"/<=>", rest.front()) == 0;
  // A shorter rest means that white space was skipped: "<column name" passes, "<columns" does not.
  const bool isAttribute = isWord && rest.size() < behindName.size();
  if (!isAttribute && !rest.starts_with('>') && !rest.starts_with("/>")) return false;
  text = rest;
  return true;
}

template <QRVRecordSymbol first, QRVRecordSymbol... others>
QRVRecordSymbol takeOneOf(std::string_view &text) {
  // The first that fits wins. "<row/>" fails as ROW_START, because no ">" follows the core, and
  // gets through to EMPTY_ROW.
  if (take<first>(text)) return first;
  if constexpr (sizeof...(others) > 0) return takeOneOf<others...>(text);
  return NONE;
}

QRVRecordSymbol takeSymbol(std::string_view &text) {
  if (text.empty()) return END_OF_TEXT;
  // The first character leaves few candidates. One that begins no symbol ends as NONE, with the
  // text unchanged.
  switch (text.front()) {
    case '>':
      return takeOneOf<TAG_END>(text);
    case '"':
      return takeOneOf<QUOTE>(text);
    case '/':
      return takeOneOf<EMPTY_TAG_END>(text);
    case '<':
      return takeColumnStart(text) ? COLUMN_START
                                   : takeOneOf<COLUMN_END, ROW_START, ROW_END, EMPTY_ROW>(text);
    default:
      return takeOneOf<NAME, IS_NULL>(text);
  }
}

}  // namespace

// ---- Escapes ----------------------------------------------------------------------------------------------

std::string qrvEscapeString(std::string_view text) {
  std::string escaped;
  for (const char c : text) {
    const Escape *escape = std::ranges::find(escapes, c, &Escape::character);
    escaped += escape == std::end(escapes) ? std::string_view(&c, 1) : escape->text;
  }
  return escaped;
}

std::string_view qrvParseEscapedString(std::string_view text, std::string &buffer) {
  size_t ampersand = text.find('&');
  // The usual case costs no copy, and the buffer keeps its old content. Otherwise the buffer is
  // cleared, so the text must not lie in it.
  if (ampersand == npos) return text;
  buffer.clear();
  for (; ampersand != npos; ampersand = text.find('&')) {
    buffer += text.substr(0, ampersand);
    text.remove_prefix(ampersand);
    const Escape *escape =
        std::ranges::find_if(escapes, [&](const Escape &e) { return text.starts_with(e.text); });
    const bool isEscape = escape != std::end(escapes);
    buffer += isEscape ? escape->character : '&';
    // What has been written is not looked at again: "&amp;lt;" becomes "&lt;" and not "<".
    text.remove_prefix(isEscape ? escape->text.size() : 1);
  }
  return buffer += text;
}

std::string qrvParseEscapedString(std::string_view text) {
  std::string buffer;
  // The view may lie in the local buffer, so it has to be copied before the return.
  return std::string(qrvParseEscapedString(text, buffer));
}

// ---- Writing ----------------------------------------------------------------------------------------------

std::string qrvRecordDataPair(std::string_view name, QRVRecordValue value) {
  const std::string start = "<column name=\"" + qrvEscapeString(name) + '"';
  // NULL and an empty value stay distinct: the latter is written as a column with nothing between
  // its tags.
  return value ? start + '>' + qrvEscapeString(*value) + "</column>" : start + " null=\"true\"/>";
}

std::string qrvRecordDataStr(std::string record, std::string_view name, QRVRecordValue value) {
  return std::move(record) + qrvRecordDataPair(name, value);
}

std::string qrvRecordDataNum(std::string record, std::string_view name, double value) {
  return qrvRecordDataStr(std::move(record), name, qrvRealToStringC(value, 16, 32));
}

std::string qrvRecordDataNum0(std::string record, std::string_view name) {
  return qrvRecordDataStr(std::move(record), name, std::nullopt);
}

std::string_view qrvRecordPruneRowTags(std::string_view text) {
  constexpr std::string_view startTag = "<row>", endTag = "</row>";
  if (const std::string_view rest = qrvSkipWhiteSpace(text); rest.starts_with(startTag))
    text = qrvSkipWhiteSpace(rest.substr(startTag.size()));
  const size_t lastTag = text.rfind('<');
  if (lastTag == npos || !text.substr(lastTag).starts_with(endTag)) return text;
  text = text.substr(0, lastTag);
  // For nothing but white space the search gives npos, and npos + 1 is 0: the result is empty.
  return text.substr(0, text.find_last_not_of(qrvWhiteSpace) + 1);
}

// ---- Reading ----------------------------------------------------------------------------------------------

QRVRecordSymbol qrvParseNextID(std::string_view &text) {
  std::string_view rest = withoutLeadingSpace(text);
  const QRVRecordSymbol symbol = takeSymbol(rest);
  // White space goes only along with a symbol. At the end of the text it is taken as well, and the
  // view becomes empty.
  if (symbol != NONE) text = rest;
  return symbol;
}

std::optional<std::string_view> qrvParseNextDataUntil(std::string_view &text, QRVRecordSymbol symbol) {
  // Neither has a first character to look for.
  if (symbol == NONE || symbol == END_OF_TEXT) return std::nullopt;
  const char first = spellings[static_cast<int>(symbol)].core.front();
  for (size_t at = text.find(first); at != npos; at = text.find(first, at + 1)) {
    std::string_view rest = text.substr(at);
    // The same first character may belong to data or to another symbol. Up to COLUMN_END,
    // "a<b</column>" fails at the first "<" and gives "a<b" at the second.
    if (takeSymbol(rest) != symbol) continue;
    // Still with its escapes and all its white space.
    const std::string_view data = text.substr(0, at);
    text = rest;
    return data;
  }
  return std::nullopt;
}
