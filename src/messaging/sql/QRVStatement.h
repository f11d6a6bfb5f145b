// One SQL statement on a connection. A step that fails is reported here and nowhere else: the server's
// diagnostics become an error, the trace names the step, and every later step answers false at once. So a
// caller writes
//
//   QRVStatement insert(connection, "INSERT");
//   bool written = insert.prepare(text) && insert.bind(std::move(values)) && insert.execute();
//
// SQL_SUCCESS alone is success; a change that finds no row to change is one, too.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "QRVCallId.h"
#include "QRVHRXDatabaseDescr.h"

// Bytes of any number, which the server asks for piece by piece. They stay the caller's.
struct QRVLargeObject {
  std::string_view bytes;
};

// A value for a column; std::monostate is NULL.
using QRVSqlValue =
    std::variant<std::monostate, int32_t, double, QRVString, QRVCallId, TIMESTAMP_STRUCT, QRVLargeObject>;

// How the values of a column travel.
struct QRVSqlType {
  const char *catalogName;  // as the server's catalog spells it
  SQLSMALLINT cType, sqlType;
};

struct QRVSqlParameter {
  QRVSqlType type;
  int32_t size;  // of the column in bytes; 0 for numbers
  QRVSqlValue value;
  int16_t scale = 0;  // of a DECIMAL column
};

class QRV_EXPORT QRVStatement {
public:
  // The name, such as "INSERT", stands for the statement in the trace.
  QRVStatement(QRVHRXDatabaseDescr &connection, const char *name);
  virtual ~QRVStatement() { drop(); }
  QRVStatement(const QRVStatement &) = delete;
  QRVStatement &operator=(const QRVStatement &) = delete;

  bool prepare(const std::string &text);
  bool bind(std::vector<QRVSqlParameter> parameters);  // one for each marker of the text
  bool execute();                                      // what was prepared
  bool execute(const std::string &text);
  int32_t rowCount();  // rows that were changed

  // Results: bind the columns after the execution, then fetch as long as there are rows.
  bool bindColumn(SQLUSMALLINT column, int32_t &value) { return bindColumn(column, SQL_C_LONG, &value, 0); }
  bool bindColumn(SQLUSMALLINT column, int16_t &value) { return bindColumn(column, SQL_C_SSHORT, &value, 0); }
  template <size_t Size>
  bool bindColumn(SQLUSMALLINT column, char (&text)[Size]) {
    return bindColumn(column, SQL_C_CHAR, text, Size);
  }
  SQLUSMALLINT nbColumns();
  bool fetch();  // false after the last row, and when it failed
  // A value of that row, however long it is, as bytes or as text (SQL_C_CHAR): nothing for NULL, and when it
  // failed.
  std::optional<std::string> getData(SQLUSMALLINT column, SQLSMALLINT type = SQL_C_BINARY);
  bool hasFailed() const { return !ivHandle; }
  // Ends the statement as the destructor would, but raises a failure, and tells whether all of it went well.
  // What the statement has done stands. Nothing can follow.
  bool freeStmt();

protected:
  // Takes over a handle; 0 when none could be had, which has been reported.
  QRVStatement(QRVHRXDatabaseDescr &connection, const char *name, SQLHANDLE handle)
      : ivConnection(connection), ivHandle(handle), ivName(name) {}

  // Reports a result that is no success, and ends the statement.
  virtual bool check(SQLRETURN result, const std::string &step);
  void drop();
  // Hears the result of each call of the interface, such as "SQLFetch", for a trace of its own. The number tells
  // calls of one name apart: it is that of one of several parameters, or of a piece of a value; else 0.
  virtual void traceCall(const char * /*name*/, SQLRETURN /*result*/, size_t /*number*/) const {}
  SQLRETURN called(const char *name, SQLRETURN result) const {
    traceCall(name, result, 0);
    return result;
  }

  QRVHRXDatabaseDescr &ivConnection;
  SQLHANDLE ivHandle = 0;

private:
  bool bindColumn(SQLUSMALLINT column, SQLSMALLINT type, void *value, SQLINTEGER size);
  bool executed(SQLRETURN result);
  SQLRETURN send(const QRVLargeObject &object);

  const std::string ivName;
  std::vector<QRVSqlParameter> ivParameters;  // read by the execution
  std::vector<SQLINTEGER> ivIndicators;
  bool ivFoundRows = false;
};
