// HRX statements in SQLite's words. SQLite understands nearly all that the extender and its users write; this
// is the one place that knows the rest. Texts are read token by token, so that nothing inside a literal, a
// name or a comment is ever touched.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "database.h"

namespace hrx {

struct HRX_EXPORT Token {
  enum Kind { Word, QuotedName, Literal, Number, Symbol, End };
  Kind kind;
  std::string_view text;  // as written, quotes included; a symbol is one character

  // Words and names compare without regard to case.
  bool is(std::string_view word) const;
};

// The tokens of a text without its comments and white space, closed by one End. Throws DatabaseError (42603)
// for a literal or quoted name that is never closed.
HRX_EXPORT std::vector<Token> tokensOf(std::string_view text);

// The letters of plain names are those from A to Z, whatever the code page.
constexpr char upperCase(char c) {
  return c >= 'a' && c <= 'z' ? static_cast<char>(c - 'a' + 'A') : c;
}

// A name as SQL writes it whatever its letters are: in double quotes.
std::string delimited(std::string_view name);

// Looks for the end of the first statement in a script that grows line by line, and reads nothing twice.
class HRX_EXPORT StatementSearch {
public:
  // The length of the statement, its closing semicolon included; 0 when it is not complete.
  size_t lengthIn(std::string_view script);

private:
  // A trigger holds statements with semicolons of their own: only "; END;" ends it.
  enum Place { Beginning, Explain, Create, Elsewhere, Trigger, TriggerSemicolon, TriggerEnd };
  Place placeBehind(const Token &token) const;

  size_t ivSeen = 0;
  Place ivPlace = Beginning;  // there
  char ivOpenQuote = '\0';    // what closes the literal, name or comment there
};
inline size_t statementLength(std::string_view script) {
  return StatementSearch().lengthIn(script);
}

// One HRX statement as SQLite runs it; the schema is that of names without one. Throws DatabaseError when
// something follows the statement.
std::string asSQLite(std::string_view statement, std::string_view schema);

}  // namespace hrx
