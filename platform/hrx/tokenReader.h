// Reads a list of tokens from front to back, as the declarations in routines.txt and the CALL statement are
// read.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "database.h"
#include "dialect.h"

namespace hrx {

class TokenReader {
public:
  // The text must outlive the reader.
  explicit TokenReader(std::string_view text) : ivTokens(tokensOf(text)) {}

  const Token &next() const { return ivTokens[ivNext]; }
  bool atEnd() const { return next().kind == Token::End; }

  Token take() {
    Token token = next();
    if (!atEnd()) ++ivNext;
    return token;
  }
  bool takeIf(std::string_view word) {
    bool found = next().is(word);
    if (found) take();
    return found;
  }
  void expect(std::string_view word) {
    if (!takeIf(word)) fail("\"" + std::string(word) + "\"");
  }
  std::string word(std::string_view meaning) {
    if (next().kind != Token::Word) fail(std::string(meaning));
    return std::string(take().text);
  }

  [[noreturn]] void fail(const std::string &expected) const {
    throw DatabaseError("42601", "expected " + expected + " instead of " +
                                     (atEnd() ? "the end" : "\"" + std::string(next().text) + "\""));
  }

private:
  std::vector<Token> ivTokens;
  size_t ivNext = 0;
};

}  // namespace hrx
