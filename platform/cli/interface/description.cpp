#include "description.h"

#include "errors.h"
#include "valuetypes.h"

namespace hrx {

namespace {

std::string_view typeOfFirstValue(Prepared &statement, int index) {
  if (!sqlite3_stmt_readonly(statement.handle()) || !statement.step()) return "";
  const int type = sqlite3_column_type(statement.handle(), index);
  statement.reset();
  return declarationOf(type);
}

ColumnType declaredType(Prepared &statement, SQLUSMALLINT column) {
  if (column == 0 || column > statement.columns()) throw DatabaseError("07009", "There is no such column.");
  return statement.declaredTypeOf(column - 1);
}

SQLSMALLINT sqlTypeOf(const ColumnType &type) {
  if (!type.bitData) return type.sqlType;
  if (type.sqlType == SQL_CHAR) return SQL_BINARY;
  if (type.sqlType == SQL_VARCHAR) return SQL_VARBINARY;
  return SQL_LONGVARBINARY;
}

SQLSMALLINT nullabilityOf(sqlite3_stmt *statement, int index) {
  const char *const table = sqlite3_column_table_name(statement, index);
  if (!table) return SQL_NULLABLE_UNKNOWN;
  sqlite3 *const database = sqlite3_db_handle(statement);
  int isNotNull = 0;
  const int code = sqlite3_table_column_metadata(database, sqlite3_column_database_name(statement, index),
                                                 table, sqlite3_column_origin_name(statement, index), nullptr,
                                                 nullptr, &isNotNull, nullptr, nullptr);
  if (code == SQLITE_ERROR) return SQL_NULLABLE_UNKNOWN;  // the column has gone since
  if (code != SQLITE_OK) throw failureOf(database);
  return isNotNull ? SQL_NO_NULLS : SQL_NULLABLE;
}

}  // namespace

Description::Description(Database &database, Prepared &statement, SQLUSMALLINT column) {
  const int index = column - 1;
  type = declaredType(statement, column);
  if (type.isOpen) {
    const std::string_view ofFirstValue = typeOfFirstValue(statement, index);
    type = settledType(declaredType(statement, column), ofFirstValue);  // it may have found other columns
  }
  name = statement.nameOf(index);
  sqlType = sqlTypeOf(type);
  nullable = nullabilityOf(statement.handle(), index);
  if (type.catalogName == "STRUCT") {
    distinctType = (type.typeSchema.empty() ? database.schema() : type.typeSchema) + "." + type.typeName;
  }
}

}  // namespace hrx
