// What a field tells of the column of a table that it is read from.
#pragma once

#include "QRVFieldDescr.h"
#include "QRVHRXColumnDescr.h"

// The field keeps its own copy of the column description, so later changes to the columns of the
// table do not reach it.
class QRV_EXPORT QRVHRXFieldDescr : public QRVFieldDescr {
public:
  // The column has its field type.
  explicit QRVHRXFieldDescr(const QRVHRXColumnDescr &column)
      : QRVFieldDescr(widthOf(column)), ivColumn(column) {}

  Kind fieldDescrType() const override { return TABLE_COLUMN; }
  QRVString getName() const override { return ivColumn.name; }
  QRVString getType() const override { return ivColumn.type; }
  // Follows the field type, not the SQL type: a numeric column that is used as text is fetched as
  // characters. widthOf makes the same choice, and the two must agree.
  int16_t getFCType() const override { return qrvIsNumeric(ivColumn.fieldType) ? SQL_C_DOUBLE : SQL_C_CHAR; }
  int16_t getFSqlType() const override { return ivColumn.sqlType; }
  long getLength() const override { return ivColumn.length; }
  long getScale() const override { return ivColumn.scale; }
  char getNullInd() const override { return ivColumn.acceptsNulls ? 'Y' : 'N'; }
  QRVString getUdtSchema() const override { return ivColumn.udtSchema; }
  QRVString getUdt() const override { return ivColumn.udtName; }

private:
  // Static, since it runs while the base class is constructed and ivColumn does not exist yet.
  static long widthOf(const QRVHRXColumnDescr &column) {
    constexpr long widthOfDouble = 23;
    return qrvIsNumeric(column.fieldType) ? widthOfDouble : column.textLength;
  }

  QRVHRXColumnDescr ivColumn;
};
