// A parameter: the variable of the caller that gives its value when the statement is executed, the pieces
// that SQLPutData sends, or the file that holds it.
#pragma once

#include <sqlite3.h>

#include <string>

#include "hrxcli.h"

namespace hrx {

// A file that the caller names; the name is read when the file is needed.
struct NamedFile {
  const char *name = nullptr;
  const SQLSMALLINT *nameLength = nullptr;

  std::string path() const;
  std::string read() const;
  void write(std::string_view bytes) const;
};

class Parameter {
public:
  Parameter() = default;
  Parameter(SQLSMALLINT cType, SQLSMALLINT sqlType, const void *value, SQLINTEGER size,
            const SQLINTEGER *indicator)
      : ivCType(cType), ivSqlType(sqlType), ivValue(value), ivSize(size), ivIndicator(indicator) {}
  Parameter(SQLSMALLINT sqlType, const NamedFile &file, const SQLINTEGER *indicator)
      : ivCType(SQL_C_BINARY), ivSqlType(sqlType), ivFile(file), ivIndicator(indicator) {}

  bool isBound() const { return ivCType != 0; }
  bool isSentLater() const { return ivIndicator && *ivIndicator == SQL_DATA_AT_EXEC; }
  const void *token() const { return ivValue; }
  void send(std::string_view piece) { ivData += piece; }
  void forgetData() { ivData = {}; }

  // The value must stay as it is until the statement has run.
  void bindTo(sqlite3_stmt *statement, int number);

private:
  bool isNull() const;
  std::string_view bytes() const;
  int bindText(sqlite3_stmt *statement, int number, std::string_view text);

  SQLSMALLINT ivCType = 0;
  SQLSMALLINT ivSqlType = 0;
  const void *ivValue = nullptr;
  SQLINTEGER ivSize = 0;
  NamedFile ivFile;
  const SQLINTEGER *ivIndicator = nullptr;
  std::string ivData;  // sent or read
};

}  // namespace hrx
