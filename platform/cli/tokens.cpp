// Splits SQL text into tokens. Every symbol is one character: what the statement wrote together stays together,
// since the text is copied with its gaps, so that operators need no table here.
#include <strings.h>

#include <algorithm>

#include "database.h"
#include "dialect.h"

namespace hrx {

namespace {

bool isSpace(char c) { return c == ' ' || (c >= '\t' && c <= '\r'); }
bool isDigit(char c) { return c >= '0' && c <= '9'; }
// Bytes above 127 belong to letters of the code page.
bool isLetter(char c) {
  return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || c == '_' || c == '$' || c == '#' || c == '@' ||
         static_cast<unsigned char>(c) >= 128;
}

// The end of the white space and comments that begin at the position.
size_t skipGap(std::string_view text, size_t at) {
  while (at < text.size()) {
    if (isSpace(text[at])) {
      ++at;
    } else if (text.substr(at, 2) == "--") {
      at = std::min(text.find('\n', at), text.size());
    } else if (text.substr(at, 2) == "/*") {
      const size_t end = text.find("*/", at + 2);
      at = end == std::string_view::npos ? text.size() : end + 2;
    } else {
      break;
    }
  }
  return at;
}

// The end of the quoted text that begins at the position; a doubled quote stands for one. 0 when it is never closed.
size_t endOfQuoted(std::string_view text, size_t at) {
  const char quote = text[at];
  while ((at = text.find(quote, at + 1)) != std::string_view::npos) {
    if (at + 1 == text.size() || text[at + 1] != quote) return at + 1;
    ++at;
  }
  return 0;
}

size_t endOfWord(std::string_view text, size_t at) {
  while (at < text.size() && (isLetter(text[at]) || isDigit(text[at]))) ++at;
  return at;
}

size_t endOfNumber(std::string_view text, size_t at) {
  while (at < text.size() &&
         (isLetter(text[at]) || isDigit(text[at]) || text[at] == '.' ||
          ((text[at] == '+' || text[at] == '-') && (text[at - 1] == 'e' || text[at - 1] == 'E')))) {
    ++at;
  }
  return at;
}

// The first token at or behind the position.
Token nextToken(std::string_view text, size_t at);

}  // namespace

bool Token::is(std::string_view word) const {
  return text.size() == word.size() && strncasecmp(text.data(), word.data(), word.size()) == 0;
}

namespace {

Token nextToken(std::string_view text, size_t at) {
  at = skipGap(text, at);
  if (at == text.size()) return {Token::End, text.substr(at)};
  const char c = text[at];
  const auto token = [&](Token::Kind kind, size_t end) { return Token{kind, text.substr(at, end - at)}; };
  const bool isBinary = (c == 'x' || c == 'X') && text.substr(at + 1, 1) == "'";
  if (c == '\'' || c == '"' || isBinary) {
    const size_t end = endOfQuoted(text, at + isBinary);
    if (end == 0) {
      const std::string what = c == '"' ? "name" : "literal";
      throw DatabaseError("42603", "The " + what + " that begins with " + std::string(text.substr(at, 20)) +
                                       " is never closed.");
    }
    return token(c == '"' ? Token::QuotedName : Token::Literal, end);
  }
  if (isLetter(c)) return token(Token::Word, endOfWord(text, at));
  if (isDigit(c) || (c == '.' && at + 1 < text.size() && isDigit(text[at + 1]))) {
    return token(Token::Number, endOfNumber(text, at));
  }
  return token(Token::Symbol, at + 1);
}

}  // namespace

std::vector<Token> tokensOf(std::string_view text) {
  std::vector<Token> tokens;
  size_t at = 0;
  do {
    tokens.push_back(nextToken(text, at));
    at = static_cast<size_t>(tokens.back().text.data() - text.data()) + tokens.back().text.size();
  } while (tokens.back().kind != Token::End);
  return tokens;
}

}  // namespace hrx
