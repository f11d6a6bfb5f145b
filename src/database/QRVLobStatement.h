// A statement on one row of a table of large objects. Its steps show in the trace, and its object may lie in a file:
// the server's interface reads or writes that, and the bytes never pass through here.
#pragma once

#include "QRVStatement.h"

class QRVLobStatement : public QRVStatement {
public:
  QRVLobStatement(QRVHRXDatabaseDescr &connection, const char *name);

  // Prepares the text with its first parameters.
  bool start(const std::string &text, std::vector<QRVSqlParameter> parameters);
  // Or runs it at once.
  bool run(const std::string &text, std::vector<QRVSqlParameter> parameters);

  // A statement has one file. That of a column is replaced by the fetch.
  bool bindFileToParameter(SQLUSMALLINT number, const QRVString &fileName);
  bool bindFileToColumn(SQLUSMALLINT number, const QRVString &fileName);
  bool fetchedNull() const { return ivIndicator == SQL_NULL_DATA; }

private:
  void setFile(const QRVString &name, SQLUINTEGER option);
  void traceCall(const char *name, SQLRETURN result, size_t number) const override;

  // The interface keeps their addresses.
  QRVString ivFileName;
  SQLSMALLINT ivFileNameLength = 0;
  SQLUINTEGER ivFileOption = 0;
  SQLINTEGER ivIndicator = 0;
};
