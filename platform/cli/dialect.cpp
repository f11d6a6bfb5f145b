/*
 * Rewrites one statement for SQLite token by token, after making sure that no second one follows
 * its end.
 */
#include "dialect.h"

#include "database.h"

namespace hrx {

size_t statementLength(std::string_view script) {
  try {
    for (const Token &token : tokensOf(script)) {
      const size_t end = static_cast<size_t>(token.text.data() - script.data()) + token.text.size();
      // A semicolon inside the body of a trigger does not end the statement; sqlite3_complete
      // tells the two apart.
      if (token.is(";") && sqlite3_complete(std::string(script.substr(0, end)).c_str())) return end;
    }
  } catch (const DatabaseError &) {  // a literal that is still open
  }
  return 0;
}

std::string asSQLite(std::string_view statement) {
  const size_t length = statementLength(statement);
  if (length != 0 && tokensOf(statement.substr(length)).size() > 1) {
    throw DatabaseError("42601", "Something follows the statement.");
  }
  const std::vector<Token> tokens = tokensOf(statement);
  std::string text;
  const char *end = statement.data();
  for (size_t i = 0; i < tokens.size(); ++i) {
    if (i + 2 < tokens.size() && tokens[i].is("FOR") && tokens[i + 1].is("FETCH") && tokens[i + 2].is("ONLY")) break;
    // Five tokens go, four here and one by the loop: A..XMLDATA() becomes A.
    if (i + 4 < tokens.size() && tokens[i].is(".") && tokens[i + 2].is("XMLDATA")) {
      i += 4;
    } else {
      // Whatever stood between two tokens shrinks to one blank; tokens that touched stay together.
      if (tokens[i].text.data() != end) text += ' ';
      text += tokens[i].text;
    }
    end = tokens[i].text.data() + tokens[i].text.size();
  }
  return text;
}

}  // namespace hrx
