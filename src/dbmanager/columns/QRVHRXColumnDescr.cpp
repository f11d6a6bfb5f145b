/*
 * Settles how a mined column is read: which kind of field it fills, which SQL type it has and how
 * much room its value needs as text. setFieldType looks up the catalog's type name in one table
 * and sets all three together. asColumnExpression then builds the select list entry from them, so
 * setFieldType has to run first.
 */
#include "QRVHRXColumnDescr.h"

#include <algorithm>

#include "QRVMessages.h"
#include "QRVMsg.h"
#include "QRVSqlName.h"

namespace {

struct MinableType {
  const char *catalogName;
  SQLSMALLINT sqlType;
  QRV_FieldType fieldType;  // unless another one is asked for
  int32_t textLength;       // bytes of the longest value as text, with the NUL, ...
  bool addsLength;          // ... beside those of the declared length
};

// The sizes count sign, digits, separators and NUL: INTEGER needs 1 + 10 + 1 = 12 bytes, and a
// date such as 2000-01-31 needs 10 + 1 = 11.
constexpr MinableType minableTypes[] = {
    {"CHAR", SQL_CHAR, QRV_CATEGORICAL, 1, true},
    {"VARCHAR", SQL_VARCHAR, QRV_CATEGORICAL, 1, true},
    {"LONGVAR", SQL_LONGVARCHAR, QRV_CATEGORICAL, 1, true},
    {"DATE", SQL_DATE, QRV_CATEGORICAL, 11, false},
    {"TIME", SQL_TIME, QRV_CATEGORICAL, 9, false},
    {"TIMESTMP", SQL_TIMESTAMP, QRV_CATEGORICAL, 27, false},
    {"SMALLINT", SQL_SMALLINT, QRV_NUMERIC, 7, false},
    {"INTEGER", SQL_INTEGER, QRV_NUMERIC, 12, false},
    {"BIGINT", SQL_BIGINT, QRV_NUMERIC, 21, false},
    {"REAL", SQL_REAL, QRV_NUMERIC, 22, false},
    {"FLOAT", SQL_FLOAT, QRV_NUMERIC, 22, false},
    {"DOUBLE", SQL_DOUBLE, QRV_NUMERIC, 23, false},
    {"DECIMAL", SQL_DECIMAL, QRV_NUMERIC, 3, true},  // sign, point
};

// No text of the server is longer, whatever a foreign table declares.
constexpr int32_t longestText = 32700;

}  // namespace

bool QRVHRXColumnDescr::setFieldType(QRV_FieldType newType) {
  if (newType < QRV_CATEGORICAL || newType > QRV_BINARY) return false;
  const auto *minable = std::ranges::find_if(
      minableTypes, [&](const MinableType &candidate) { return type == candidate.catalogName; });
  // The message depends on the request: without a certain field type the column is not usable at
  // all, otherwise it is not readable as that type. The members keep their old values.
  if (minable == std::end(minableTypes)) {
    if (newType == QRV_FROM_COLUMN)
      QRVMsg::exception(QRV_ERROR, QRV_DATA_ACCESS, msg::columnNotUsable, {name, type});
    else
      QRVMsg::exception(QRV_ERROR, QRV_DATA_ACCESS, msg::columnNotReadableAsType,
                        {name, type, qrvIsNumeric(newType) ? "real" : "string"});
    return false;
  }
  fieldType = newType == QRV_FROM_COLUMN ? minable->fieldType : newType;
  sqlType = minable->sqlType;
  // DECIMAL of length 10 gives 3 + 10 = 13. A declared VARCHAR length of 40000 is cut to 32700 and
  // gives 32701.
  textLength = minable->textLength + (minable->addsLength ? std::min(length, longestText) : 0);
  return true;
}

QRVString asColumnExpression(const QRVHRXColumnDescr &column) {
  const QRVString name = asSQLColumn(column.name);
  if (!qrvIsNumeric(column.fieldType)) return name;
  // Only a date or time read as a number gets here with a need for conversion; 00:01:00, for
  // instance, is delivered as 60.
  switch (column.sqlType) {
    case SQL_DATE:
    case SQL_TIMESTAMP:
      return "DAYS (" + name + ")";
    case SQL_TIME:
      return "MIDNIGHT_SECONDS (" + name + ")";
    default:
      return name;
  }
}
