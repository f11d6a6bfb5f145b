#include "QRVSqlName.h"

namespace {

QRVString withQuotesDoubled(std::string_view name, char quote) {
  std::string result;
  for (char character : name) result.append(character == quote ? 2 : 1, character);
  return QRVString(std::move(result));
}

}  // namespace

QRVString asSQLIdentifier(const QRVString &name) {
  return asSQLColumn(QRVString(name).stripTrailingBlanks());
}

QRVString asSQLIdentifier(const QRVString &schema, const QRVString &table) {
  const bool isBlank = QRVString(schema).stripTrailingBlanks().isEmpty();
  return isBlank ? asSQLIdentifier(table) : asSQLIdentifier(schema) + "." + asSQLIdentifier(table);
}

QRVString asSQLColumn(const QRVString &name) {
  return "\"" + withQuotesDoubled(name.view(), '"') + "\"";
}

QRVString asSQLConstantName(const QRVString &name) {
  return withQuotesDoubled(QRVString(name).stripTrailingBlanks().view(), '\'');
}

void qrvExtractSchemaAndTableName(const QRVString &name, QRVString &schema, QRVString &table) {
  const std::string_view text = name.view();
  const size_t point = text.find('.');
  schema = point == text.npos ? QRVString() : QRVString(text.substr(0, point));
  table = QRVString(point == text.npos ? text : text.substr(point + 1));
}
