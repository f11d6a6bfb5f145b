/*
 * Turns names into quoted parts of SQL text and splits qualified names. Identifiers and constants
 * get their quote character doubled by withQuotesDoubled, which also replaces zero bytes.
 * asSQLIdentifier and asSQLConstantName trim the name first, while asSQLColumn takes it as it
 * stands.
 */
#include "QRVSqlName.h"

#include "QRVNumber.h"

namespace {

constexpr char SUB = '\x1A';

std::string withQuotesDoubled(std::string_view name, char quote) {
  std::string result;
  // With the double quote as quote, A"B becomes A""B.
  for (char character : name) result.append(character == quote ? 2 : 1, character ? character : SUB);
  return result;
}

}  // namespace

std::string_view qrvTrimName(std::string_view name) {
  // For a name of blanks alone the search gives npos, and adding 1 wraps to 0: the result is
  // empty.
  return name.substr(0, name.find_last_not_of(qrvWhiteSpace) + 1);
}

std::string asSQLIdentifier(const QRVString &name) {
  return asSQLColumn(QRVString(qrvTrimName(name.view())));
}

std::string asSQLIdentifier(const QRVString &schema, const QRVString &table) {
  const bool isBlank = qrvTrimName(schema.view()).empty();
  return isBlank ? asSQLIdentifier(table) : asSQLIdentifier(schema) + "." + asSQLIdentifier(table);
}

std::string asSQLColumn(const QRVString &name) {
  return "\"" + withQuotesDoubled(name.view(), '"') + "\"";
}

std::string asSQLConstantName(const QRVString &name) {
  return withQuotesDoubled(qrvTrimName(name.view()), '\'');
}

void qrvExtractSchemaAndTableName(const QRVString &name, QRVString &schema, QRVString &table) {
  const std::string_view text = name.view();
  // A.B.C gives the schema A and the table B.C.
  const size_t point = text.find('.');
  schema = point == text.npos ? QRVString() : QRVString(text.substr(0, point));
  table = QRVString(point == text.npos ? text : text.substr(point + 1));
}
