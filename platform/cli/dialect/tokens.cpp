// Splits SQL text into tokens. A symbol is one character: statements are copied with the gaps that they have,
// so that what was written together, such as "<=", stays together without a table of operators.
#include <strings.h>

#include <algorithm>

#include "database.h"
#include "dialect.h"

namespace hrx {

namespace {

bool isSpace(char c) {
  return c == ' ' || (c >= '\t' && c <= '\r');
}
bool isDigit(char c) {
  return c >= '0' && c <= '9';
}
// Bytes above 127 belong to letters of the code page.
bool isLetter(char c) {
  return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || static_cast<unsigned char>(c) > 127 ||
         c == '_' || c == '$';
}

// Some editors begin a file with it.
constexpr std::string_view byteOrderMark = "\xEF\xBB\xBF";

constexpr char endOfComment = '/';  // stands for "*/" among the closing quotes

// The place behind the closing quote. A doubled quote stands for one; there is none between [ and ].
size_t endOfQuoted(std::string_view text, size_t at, char quote) {
  if (quote == endOfComment) {
    at = text.find("*/", at);
    return at == text.npos ? at : at + 2;
  }
  while ((at = text.find(quote, at)) != text.npos) {
    if (quote == ']' || at + 1 == text.size() || text[at + 1] != quote) return at + 1;
    at += 2;
  }
  return at;
}

// Walks one text from token to token.
class Tokenizer {
public:
  explicit Tokenizer(std::string_view text, size_t begin = 0) : ivText(text), ivAt(begin) {}

  Token next() {
    skipGap();
    const size_t start = ivAt;
    const Token::Kind kind = skipToken();
    return {kind, ivText.substr(start, ivAt - start)};
  }

  // What would close the literal, name or comment in which the text ends; 0 when it ends in none.
  char openQuote() const { return ivOpenQuote; }

private:
  char at(size_t offset) const { return ivAt + offset < ivText.size() ? ivText[ivAt + offset] : '\0'; }

  void skipGap() {
    while (true) {
      if (isSpace(at(0))) {
        ++ivAt;
      } else if (at(0) == '-' && at(1) == '-') {
        ivAt = std::min(ivText.find('\n', ivAt), ivText.size());
      } else if (at(0) == '/' && at(1) == '*') {
        ivAt += 2;
        skipThrough(endOfComment);
      } else if (ivText.substr(ivAt).starts_with(byteOrderMark)) {
        ivAt += byteOrderMark.size();
      } else {
        return;
      }
    }
  }

  void skipThrough(char quote) {
    const size_t end = endOfQuoted(ivText, ivAt, quote);
    ivOpenQuote = end == ivText.npos ? quote : '\0';
    ivAt = std::min(end, ivText.size());
  }

  Token::Kind skipToken() {
    const char c = at(0);
    if (ivAt == ivText.size()) return Token::End;
    if (c == '"' || c == '`' || c == '[') return skipQuoted(Token::QuotedName);
    if (c == '\'') return skipQuoted(Token::Literal);
    if ((c == 'x' || c == 'X') && at(1) == '\'') {
      ++ivAt;
      return skipQuoted(Token::Literal);
    }
    if (isDigit(c) || (c == '.' && isDigit(at(1)))) return skipNumber();
    if (isLetter(c)) {
      while (isLetter(at(0)) || isDigit(at(0))) ++ivAt;
      return Token::Word;
    }
    ++ivAt;
    return Token::Symbol;
  }

  Token::Kind skipQuoted(Token::Kind kind) {
    const std::string_view rest = ivText.substr(ivAt);
    ++ivAt;
    skipThrough(rest[0] == '[' ? ']' : rest[0]);
    if (ivOpenQuote) {
      const std::string what = kind == Token::Literal ? "literal" : "name";
      throw DatabaseError("42603", "The " + what + " that begins with " + std::string(rest.substr(0, 20)) +
                                       " is never closed.");
    }
    return kind;
  }

  Token::Kind skipNumber() {
    while (isDigit(at(0)) || isLetter(at(0)) || at(0) == '.') {
      const bool isExponent =
          (at(0) == 'e' || at(0) == 'E') && (at(1) == '+' || at(1) == '-') && isDigit(at(2));
      ivAt += isExponent ? 2 : 1;
    }
    return Token::Number;
  }

  std::string_view ivText;
  size_t ivAt;
  char ivOpenQuote = '\0';
};

}  // namespace

bool Token::is(std::string_view word) const {
  return text.size() == word.size() && strncasecmp(text.data(), word.data(), word.size()) == 0;
}

std::vector<Token> tokensOf(std::string_view text) {
  Tokenizer tokenizer(text);
  std::vector<Token> tokens;
  do {
    tokens.push_back(tokenizer.next());
  } while (tokens.back().kind != Token::End);
  return tokens;
}

size_t StatementSearch::lengthIn(std::string_view script) {
  if (ivOpenQuote) {
    const size_t end = endOfQuoted(script, ivSeen, ivOpenQuote);
    ivSeen = std::min(end, script.size());
    if (end == script.npos) return 0;
  }
  Tokenizer tokenizer(script, ivSeen);
  try {
    for (Token token = tokenizer.next(); token.kind != Token::End; token = tokenizer.next()) {
      const bool isInTrigger = ivPlace == Trigger || ivPlace == TriggerSemicolon;
      if (token.is(";") && !isInTrigger) return static_cast<size_t>(token.text.end() - script.begin());
      ivPlace = placeBehind(token);
    }
  } catch (const DatabaseError &) {  // later lines may close the literal or name
    ivPlace = placeBehind({Token::Literal, {}});
  }
  ivOpenQuote = tokenizer.openQuote();
  ivSeen = script.size();
  return 0;
}

StatementSearch::Place StatementSearch::placeBehind(const Token &token) const {
  switch (ivPlace) {
    case Beginning:
    case Explain:
      if (token.is("CREATE")) return Create;
      return ivPlace == Explain || token.is("EXPLAIN") ? Explain : Elsewhere;
    case Create:
      if (token.is("TEMP") || token.is("TEMPORARY")) return Create;
      return token.is("TRIGGER") ? Trigger : Elsewhere;
    case Elsewhere:
      return Elsewhere;
    default:
      if (token.is(";")) return TriggerSemicolon;
      return ivPlace == TriggerSemicolon && token.is("END") ? TriggerEnd : Trigger;
  }
}

}  // namespace hrx
