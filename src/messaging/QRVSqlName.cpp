/*
 * Puts names into the form in which they can stand in the text of an SQL statement, as quoted
 * identifiers or inside constants, and splits a qualified name into schema and table.
 */
#include "QRVSqlName.h"

#include "QRVNumber.h"

namespace {

QRVString withQuotesDoubled(const QRVString &name, char quote) {
  std::string result;
  for (char character : qrvRemoveTrailingBlanks(name.view()))
    result.append(character == quote ? 2 : 1, character);
  return QRVString(std::move(result));
}

}  // namespace

QRVString asSQLIdentifier(const QRVString &name) {
  return "\"" + withQuotesDoubled(name, '"') + "\"";
}

QRVString asSQLIdentifier(const QRVString &schema, const QRVString &table) {
  return schema.isEmpty() ? asSQLIdentifier(table) : asSQLIdentifier(schema) + "." + asSQLIdentifier(table);
}

// Only doubles the quotes inside; the enclosing ones are left to the caller.
QRVString asSQLConstantName(const QRVString &name) {
  return withQuotesDoubled(name, '\'');
}

void qrvExtractSchemaAndTableName(const QRVString &name, QRVString &schema, QRVString &table) {
  const std::string_view text = name.view();
  // The first point divides, so A.B.C gives schema A and table B.C.
  const size_t point = text.find('.');
  schema = point == text.npos ? QRVString() : QRVString(text.substr(0, point));
  table = QRVString(point == text.npos ? text : text.substr(point + 1));
}
