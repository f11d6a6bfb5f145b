// A statement of the database manager. What the server answers becomes a message of the processing library,
// and a warning is told but ends nothing: a table that was created with one exists.
#pragma once

#include "QRVStatement.h"

// Raises what a call on the statement, or without one on the connection, has to tell. Returns 0, also after a
// warning, or -2. That there is no data counts as a failure.
QRV_EXPORT short processSQLRETURN(QRVHRXDatabaseDescr &connection, SQLRETURN result, SQLHANDLE statement = 0);

// A column of the result of a query, as the call-level interface describes it.
struct QRVPResultColumn {
  QRVString name;
  SQLSMALLINT sqlType = 0;
  int32_t size = 0;
  int16_t scale = 0;
  SQLSMALLINT nullability = SQL_NO_NULLS;
  QRVString typeName;
  QRVString distinctType;  // SCHEMA.NAME; empty for a built-in type
};

class QRV_EXPORT QRVPStatement : public QRVStatement {
public:
  explicit QRVPStatement(QRVHRXDatabaseDescr &connection);

  // Unlike execute it fails when a change finds no row to change.
  bool executeDirect(const QRVString &text);

  // Of a statement that has been prepared; columns count from 1.
  bool describe(SQLUSMALLINT number, QRVPResultColumn &column);  // all but the names of its types
  bool readAttribute(SQLUSMALLINT number, SQLUSMALLINT attribute, QRVString &text);

protected:
  bool check(SQLRETURN result, const std::string &step = {}) override;
};
