// A column of a table that is mined: what the catalog tells of it, the kind of field that its values go into,
// and with that the form in which the server delivers them, as text or as a double.
#pragma once

#include "QRVCatalogTable.h"
#include "QRVField.h"

struct QRV_EXPORT QRVHRXColumnDescr : QRVCatalogColumn {
  QRV_FieldType fieldType = QRV_FROM_COLUMN;
  SQLSMALLINT sqlType = 0;  // SQL_INTEGER ...
  int32_t textLength = 0;   // bytes that a value takes as text by its declaration, the NUL included

  // QRV_FROM_COLUMN: numbers become QRV_NUMERIC, all others QRV_CATEGORICAL. Returns false for a type that
  // cannot be mined, such as BLOB, which has been raised, and for a number that is no field type.
  bool setFieldType(QRV_FieldType type);
};

// The column in the select list. The server makes numbers of dates (days) and times (seconds) that are read
// as such.
QRV_EXPORT QRVString asColumnExpression(const QRVHRXColumnDescr &column);
