// Values and columns as expressions of SQL, where all dialects agree.
#include "QRVHRXColumnDescr.h"
#include "QRVPDbManager.h"
#include "QRVSqlName.h"

// Numbers go bare and graphic types get the G prefix; other types, QRVP_NONE included, get plain
// quotes.
QRVString QRVPDbManager::asSQLConstant(const QRVString &value, QRVP_SQL_DATA_TYPE type) const {
  const QRVString text = asSQLConstantName(value);
  if (qrvpNumbers.contains(type)) return text;
  return (qrvpGraphics.contains(type) ? "G'" : "'") + text + "'";
}

// Types in none of the three sets, such as numbers, come back unchanged. A moment becomes a call
// like DATE('...'), named by the dialect.
QRVString QRVPDbManager::asCompatibleValue(const QRVString &value, QRVP_SQL_DATA_TYPE type) const {
  if (qrvpTexts.contains(type) || qrvpGraphics.contains(type)) return asSQLConstant(value, type);
  if (!qrvpMoments.contains(type)) return value;
  return ivDialect.dataType(type) + ("(" + asSQLConstant(value, type) + ")");
}

// The copy is trimmed because the caller's column is const.
QRVString QRVPDbManager::asColumnExpression(const QRVHRXColumnDescr &column) const {
  QRVHRXColumnDescr trimmed = column;
  trimmed.name.stripTrailingBlanks();
  return ::asColumnExpression(trimmed);
}
