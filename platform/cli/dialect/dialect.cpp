#include "dialect.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <iterator>
#include <ranges>
#include <span>

#include "columntype.h"
#include "database.h"

namespace hrx {

namespace {

// Clauses that tell where and how a table, an index or a table space is stored. There is one place here, and
// one way: they are read and dropped.
enum class Operand { None, Name, Number, List };
constexpr struct {
  std::string_view words;
  Operand operand;
} storageClauses[] = {
    {"IN DATABASE", Operand::Name},
    {"IN", Operand::Name},
    {"PARTITIONING KEY", Operand::List},
    {"NOT LOGGED INITIALLY", Operand::None},
    {"INCLUDE", Operand::List},
    {"CLUSTER", Operand::None},
    {"PCTFREE", Operand::Number},
    {"MINPCTUSED", Operand::Number},
    {"ALLOW REVERSE SCANS", Operand::None},
    {"DISALLOW REVERSE SCANS", Operand::None},
    {"NUMPARTS", Operand::Number},
    {"USING STOGROUP", Operand::Name},
    {"PRIQTY", Operand::Number},
    {"SECQTY", Operand::Number},
    {"BUFFERPOOL", Operand::Name},
    {"CLOSE YES", Operand::None},
    {"CLOSE NO", Operand::None},
};

constexpr std::string_view doNothing = "SELECT 0 WHERE 0";

// What can follow the type of a column.
constexpr std::string_view columnOptions[] = {"NOT",     "NULL",      "DEFAULT",    "WITH",
                                              "PRIMARY", "UNIQUE",    "CHECK",      "CONSTRAINT",
                                              "COLLATE", "GENERATED", "REFERENCES", "AS"};
// What begins a part of a table definition that is no column.
constexpr std::string_view tableConstraints[] = {"CONSTRAINT", "PRIMARY", "UNIQUE", "FOREIGN", "CHECK"};
// What begins a list with commas in a query, besides FROM, whose list alone has tables.
constexpr std::string_view lists[] = {"SELECT", "GROUP", "ORDER",  "PARTITION", "WINDOW",
                                      "LIMIT",  "SET",   "VALUES", "RETURNING"};
// What stands before a table, besides FROM and JOIN. UPDATE may go on with OR IGNORE and the like.
constexpr std::string_view beforeTable[] = {"INTO",    "IN",       "UPDATE", "IGNORE",
                                            "REPLACE", "ROLLBACK", "ABORT",  "FAIL"};
// What stands behind "ON TABLE" in a trigger. In a join a condition would go on.
constexpr std::string_view behindTriggersTable[] = {"BEGIN", "FOR", "WHEN"};

bool isOneOf(const Token &token, std::span<const std::string_view> words) {
  return std::ranges::any_of(words, [&](std::string_view word) { return token.is(word); });
}

// SQLite takes a text in single quotes for a name where it needs one.
bool isName(const Token &token) {
  return token.kind == Token::Word || token.kind == Token::QuotedName || token.text.starts_with('\'');
}

// Plain names are kept in upper case, delimited ones as they are written.
std::string nameOf(const Token &token) {
  std::string name;
  if (token.kind == Token::Word) {
    std::ranges::transform(token.text, std::back_inserter(name), upperCase);
    return name;
  }
  const char quote = token.text.back();
  for (size_t i = 1; i + 1 < token.text.size(); ++i) {
    name += token.text[i];
    if (token.text[i] == quote) ++i;
  }
  return name;
}

// A size such as "1M" as a number; any other text as it is.
std::string sizeOf(std::string_view text) {
  const size_t unit = std::string_view("KMG").find(upperCase(text.back()));
  int64_t size = 0;
  const auto end = std::from_chars(text.begin(), text.end(), size).ptr;
  if (unit == std::string_view::npos || end != text.end() - 1) return std::string(text);
  return std::to_string(size << (10 * (unit + 1)));
}

// Reads one statement from its first token to its last and writes it anew.
class Adapter {
public:
  Adapter(std::string_view statement, std::string_view schema)
      : ivTokens(tokensOf(statement)), ivSchema(schema) {}

  std::string run() {
    ivIsDefinition = sees("CREATE") || sees("ALTER");
    ivIsStored = sees("CREATE VIEW") || sees("CREATE TRIGGER");
    while (token().kind != Token::End && !sees("FOR FETCH ONLY")) ++ivAt;
    ivIsCursor = token().kind != Token::End;
    ivAt = 0;
    // There is but one degree of parallelism.
    if (skips("SET CURRENT DEGREE =")) return std::string(doNothing);
    if (skips("COMMENT ON TABLE")) {
      comment();
    } else if (sees("CREATE TABLE") || sees("CREATE TEMP TABLE") || sees("CREATE TEMPORARY TABLE")) {
      createTable();
    } else if (sees("CREATE INDEX") || sees("CREATE UNIQUE INDEX")) {
      createIndex();
    } else if (sees("CREATE VIRTUAL TABLE")) {
      createVirtualTable();
    } else if (skips("ALTER TABLE")) {
      alterTable();
    } else if (skips("CREATE TABLESPACE") || skips("DROP TABLESPACE")) {
      tableSpace();
    }
    while (token().kind != Token::End) expression();
    return ivText;
  }

private:
  const Token &token(size_t ahead = 0) const { return ivTokens[std::min(ivAt + ahead, ivTokens.size() - 1)]; }
  bool follows(std::string_view word) const { return ivAt > 0 && ivTokens[ivAt - 1].is(word); }

  // Whether these words, each behind one blank, come next.
  bool sees(std::string_view words) const {
    size_t ahead = 0;
    return std::ranges::all_of(words | std::views::split(' '), [&](const auto &word) {
      return token(ahead++).is(std::string_view(word.begin(), word.end()));
    });
  }

  bool skips(std::string_view words) {
    if (!sees(words)) return false;
    ivAt += static_cast<size_t>(std::ranges::count(words, ' ')) + 1;
    return true;
  }

  void write(std::string_view words) {
    if (!ivText.empty()) ivText += ' ';
    ivText += words;
    ivCopied = nullptr;
  }

  void copy() {
    const Token &next = token();
    if (!ivText.empty() && next.text.data() != ivCopied) ivText += ' ';
    if (next.kind == Token::Word && ivIsDefinition && !follows("DEFAULT")) {  // there a word is a text
      ivText += nameOf(next);
    } else {
      ivText += next.text;
    }
    ivCopied = next.text.data() + next.text.size();
    ++ivAt;
  }

  struct QualifiedName {
    std::string schema, name;
    std::string text() const {
      return schema.empty() ? delimited(name) : delimited(schema) + "." + delimited(name);
    }
  };
  QualifiedName takeName() {
    if (!isName(token()))
      throw DatabaseError("42601", "A name is missing before " + std::string(token().text));
    QualifiedName taken{"", nameOf(token())};
    ++ivAt;
    if (token().is(".") && isName(token(1))) {
      taken = {taken.name, nameOf(token(1))};
      ivAt += 2;
    }
    return taken;
  }

  // Remarks are kept nowhere, but they need a table.
  void comment() {
    const std::string table = takeName().text();
    if (!skips("IS") || token().kind != Token::Literal) {
      throw DatabaseError("42601", "The comment on " + table + " has no text.");
    }
    ++ivAt;
    write("SELECT 0 FROM " + table + " WHERE 0");
  }

  void createTable() {
    while (token().kind != Token::End && !token().is("(") && !token().is("AS")) copy();
    if (!token().is("(")) return;
    do {
      copy();
      if (!isOneOf(token(), tableConstraints)) column();
      while (!endsColumn()) expressionInParentheses();
    } while (token().is(","));
    if (token().is(")")) copy();
    skipStorageClauses();
  }

  // What stands behind USING is the module's, and may be anything.
  void createVirtualTable() {
    while (token().kind != Token::End && !token().is("USING")) copy();
    const size_t end = ivTokens.size() - 1;
    if (ivAt == end) return;
    const Token &last = ivTokens[end - 1];
    write({token().text.data(), last.text.data() + last.text.size()});
    ivAt = end;
  }

  void tableSpace() {
    const std::string name = takeName().text();
    skipStorageClauses();
    if (token().kind != Token::End && !token().is(";"))
      throw DatabaseError("42601", "The table space " + name + " has no clause " + std::string(token().text));
    write(doNothing);
  }

  void skipStorageClauses() {
    while (skipsStorageClause()) {
    }
  }

  bool skipsStorageClause() {
    for (const auto &[words, operand] : storageClauses) {
      if (!skips(words)) continue;
      if (operand == Operand::Name) takeName();
      if ((operand == Operand::Number && token().kind != Token::Number) ||
          (operand == Operand::List && !token().is("(")))
        throw DatabaseError("42601", "Something is missing behind " + std::string(words));
      if (operand == Operand::Number) ++ivAt;
      if (token().is("(")) ivAt = behindList(ivAt);  // of columns, or of partitions
      return true;
    }
    return false;
  }

  // The place behind a list in parentheses.
  size_t behindList(size_t at) const {
    size_t depth = 0;
    do {
      if (ivTokens[at].kind == Token::End) throw DatabaseError("42601", "A parenthesis is never closed.");
      if (ivTokens[at].is("(")) ++depth;
      if (ivTokens[at].is(")")) --depth;
      ++at;
    } while (depth > 0);
    return at;
  }

  void column() {
    copy();
    const std::string declared = takeType();
    if (!declared.empty()) write(declared);
    const ColumnType type = columnTypeOf(declared);
    if ((isText(type) || type.isOpen) && !hasCollation()) write("COLLATE RTRIM");
  }

  // Whether the options of the column name one, as those of a dump do.
  bool hasCollation() const {
    size_t depth = 0;
    for (size_t ahead = 0; token(ahead).kind != Token::End && (depth > 0 || !endsColumn(ahead)); ++ahead) {
      if (token(ahead).is("(")) ++depth;
      if (token(ahead).is(")")) --depth;
      if (depth == 0 && token(ahead).is("COLLATE")) return true;
    }
    return false;
  }

  bool endsColumn(size_t ahead = 0) const {
    const Token &next = token(ahead);
    return next.kind == Token::End || next.is(",") || next.is(")") || next.is(";");
  }

  // The type as SQLite takes it: one name, the length at its end, all in quotes when it is not made of words.
  std::string takeType() {
    std::string name, length;
    bool isPlain = true;
    for (; !isOneOf(token(), columnOptions); ++ivAt) {
      if (token().is("(")) {
        for (++ivAt; token().kind != Token::End && !token().is(")"); ++ivAt) length += sizeOf(token().text);
      } else if (token().is(".")) {
        name += '.';
        isPlain = false;
      } else if (isName(token())) {
        if (!name.empty() && !name.ends_with('.')) name += ' ';
        name += nameOf(token());
        isPlain = isPlain && token().kind == Token::Word;
      } else {
        break;
      }
    }
    const std::string type = length.empty() ? name : name + "(" + length + ")";
    return isPlain ? type : delimited(type);
  }

  // An index lies in the schema of its table, which SQLite wants to hear once.
  void createIndex() {
    while (!sees("INDEX")) copy();
    copy();
    while (isOneOf(token(), std::array<std::string_view, 3>{"IF", "NOT", "EXISTS"})) copy();
    QualifiedName index = takeName();
    if (!skips("ON")) throw DatabaseError("42601", "The index " + index.text() + " names no table.");
    const QualifiedName table = takeName();
    if (!table.schema.empty()) index.schema = table.schema;
    write(index.text() + " ON " + delimited(table.name));
    if (token().is("(")) expressionInParentheses();
    skipStorageClauses();
  }

  void alterTable() {
    const QualifiedName table = takeName();
    if (skips("ADD PRIMARY KEY") || skips("PRIMARY KEY")) {
      write("CREATE UNIQUE INDEX " + QualifiedName{table.schema, "PK_" + table.name}.text() + " ON " +
            delimited(table.name));
      return;
    }
    if (skips("ACTIVATE NOT LOGGED INITIALLY")) return write("SELECT 0 FROM " + table.text() + " WHERE 0");
    write("ALTER TABLE " + table.text());
    if (!sees("ADD")) return;
    copy();
    if (sees("COLUMN")) copy();
    column();
  }

  // The next token, and when that opens a parenthesis, all up to its end.
  void expressionInParentheses() {
    size_t depth = 0;
    do {
      if (token().is("(")) ++depth;
      if (token().is(")")) --depth;
      expression();
    } while (depth > 0 && token().kind != Token::End);
  }

  // The next token, or words that stand for others.
  void expression() {
    // A structured value is stored as its text; any other passes for one.
    if (skips(". . XMLDATA ( )") || skips("FOR FETCH ONLY") || ordersCursor() || convertsColumnToText() ||
        takesGraphicConstant())
      return;
    // SQLite keeps the text of a view, and refuses the file to users of another name when ours is in it.
    if (ivIsStored && isSchema()) {
      ivAt += 2;
    } else {
      copy();
    }
  }

  // ORDER BY "NAME" FOR FETCH ONLY. Whoever reads through a cursor of HRX finds equal texts side by side: they come
  // in the order of their bytes, whatever collation SQLite has for the column. (Between a text and the same one
  // with blanks at its end can come only what goes on with a control character.) SQLite sorts fastest by that order
  // and by a place in the select list.
  bool ordersCursor() {
    if (!ivIsCursor || !sees("ORDER BY") || !isName(token(2)) || !token(3).is("FOR")) return false;
    const size_t place = placeInSelectList(token(2));
    write("ORDER BY " + (place ? std::to_string(place) : std::string(token(2).text)) + " COLLATE BINARY");
    ivAt += 3;
    return true;
  }

  // From 1 on; 0 for what is not in the list. Only the engines' own lists are read, of columns and functions: where
  // aliases, stars or other queries may stand, SQLite finds what the name means.
  size_t placeInSelectList(const Token &name) const {
    if (!ivTokens[0].is("SELECT")) return 0;
    size_t at = 0, place = 0, found = 0;
    do {
      const Token &item = ivTokens[++at];
      ++place;
      if (!isName(item)) return 0;
      if (ivTokens[++at].is("(")) {
        at = behindList(at);
      } else if (item.text == name.text) {
        found = place;
      }
    } while (ivTokens[at].is(","));
    return ivTokens[at].is("FROM") ? found : 0;
  }

  // Whether a name that ends with a point is that of the user's schema. SCHEMA.X may also be a column of
  // something with that name: only tables, and columns with their table, have a schema.
  bool isSchema() const {
    return isName(token()) && token(1).is(".") && Token{Token::Word, nameOf(token())}.is(ivSchema) &&
           (token(3).is(".") || isOneOf(ivTokens[ivAt - 1], beforeTable) || isInFrom(ivAt) ||
            (follows("ON") && isOneOf(token(3), behindTriggersTable)));
  }

  // Whether a table stands there: behind FROM or JOIN, or in the list of a FROM. Parentheses may enclose it.
  bool isInFrom(size_t at) const {
    while (true) {
      --at;
      while (ivTokens[at].is("(")) --at;
      if (!ivTokens[at].is(",")) return ivTokens[at].is("JOIN") || isFrom(at);
      // Back to what begins the list, past all that stands in parentheses.
      for (size_t depth = 0; depth > 0 || !beginsList(at); --at) {
        if (at == 0) return false;
        if (ivTokens[at].is(")")) ++depth;
        if (ivTokens[at].is("(")) --depth;
      }
      if (!ivTokens[at].is("(")) return isFrom(at);
    }
  }

  bool beginsList(size_t at) const {
    return ivTokens[at].is("(") || isOneOf(ivTokens[at], lists) || isFrom(at);
  }

  // "A IS DISTINCT FROM B" is a comparison.
  bool isFrom(size_t at) const {
    return at > 0 && ivTokens[at].is("FROM") && !ivTokens[at - 1].is("DISTINCT");
  }

  // CHAR ("COLUMN"). Elsewhere it is SQLite's function, which makes a character of a number.
  bool convertsColumnToText() {
    if (!ivIsCursor || !sees("CHAR (") || token(2).kind != Token::QuotedName || !token(3).is(")"))
      return false;
    write("CAST(" + std::string(token(2).text) + " AS TEXT)");
    ivAt += 4;
    return true;
  }

  // G'text' is a text like any other, without the control characters that may enclose it.
  bool takesGraphicConstant() {
    const bool touchesText =
        token(1).text.starts_with('\'') && token(1).text.data() == token().text.data() + 1;
    if (!token().is("G") || !touchesText) return false;
    std::string text(token(1).text);
    std::erase_if(text, [](char c) { return c == '\x0E' || c == '\x0F'; });
    write(text);
    ivAt += 2;
    return true;
  }

  std::vector<Token> ivTokens;
  std::string_view ivSchema;
  bool ivIsDefinition = false;  // names come into being
  bool ivIsStored = false;      // SQLite keeps the text
  bool ivIsCursor = false;      // FOR FETCH ONLY
  size_t ivAt = 0;
  std::string ivText;
  const char *ivCopied = nullptr;  // the end of the last token, when it was copied
};

}  // namespace

std::string delimited(std::string_view name) {
  std::string text = "\"";
  for (const char c : name) {
    if (c == '"') text += c;
    text += c;
  }
  return text + '"';
}

std::string asSQLite(std::string_view statement, std::string_view schema) {
  const size_t length = statementLength(statement);
  if (length != 0 && tokensOf(statement.substr(length)).size() > 1) {
    throw DatabaseError("42601", "More text follows the end of the statement.");
  }
  return Adapter(statement, schema).run();
}

}  // namespace hrx
