/*
 * Translates the SQL type codes of the ODBC/CLI interface into the column types used here, by a
 * search through a fixed table. Binary codes become the matching character types with the bit data
 * flag set, so SQL_VARBINARY gives QRVP_VARCHAR and true.
 */
#include "QRVPDataType.h"

QRVPColumnType sqlDataTypeFromColDescr(SQLSMALLINT sqlType) {
  static constexpr struct {
    SQLSMALLINT sqlType;
    QRVPColumnType column;
  } types[] = {
      {SQL_CHAR, {QRVP_CHARACTER}},
      {SQL_NUMERIC, {QRVP_DECIMAL}},
      {SQL_DECIMAL, {QRVP_DECIMAL}},
      {SQL_INTEGER, {QRVP_INTEGER}},
      {SQL_SMALLINT, {QRVP_SMALLINT}},
      {SQL_FLOAT, {QRVP_DOUBLE}},
      {SQL_REAL, {QRVP_REAL}},
      {SQL_DOUBLE, {QRVP_DOUBLE}},
      {SQL_DATE, {QRVP_DATE}},
      {SQL_TIME, {QRVP_TIME}},
      {SQL_TIMESTAMP, {QRVP_TIMESTAMP}},
      {SQL_VARCHAR, {QRVP_VARCHAR}},
      {SQL_LONGVARCHAR, {QRVP_LVARCHAR}},
      {SQL_BINARY, {QRVP_CHARACTER, true}},
      {SQL_VARBINARY, {QRVP_VARCHAR, true}},
      {SQL_LONGVARBINARY, {QRVP_LVARCHAR, true}},
      {SQL_BIGINT, {QRVP_BIGINT}},
      {SQL_GRAPHIC, {QRVP_GRAPHIC}},
      {SQL_VARGRAPHIC, {QRVP_VARGRAPH}},
      {SQL_LONGVARGRAPHIC, {QRVP_LVARGRAPH}},
      {SQL_BLOB, {QRVP_BLOB}},
      {SQL_CLOB, {QRVP_CLOB}},
      {SQL_DBCLOB, {QRVP_DBCLOB}},
  };
  for (const auto &[code, column] : types)
    if (code == sqlType) return column;
  // An unknown code gives a default value, not an error. Callers compare its type with QRVP_NONE
  // and then refuse the column or try its type name.
  return {};
}
