// Large objects in tables of the user: stored models, and the documents of tasks. One row holds one object;
// its id column names it.
//
// All runs in the caller's unit of work, which is the caller's to commit. A write that fails leaves the row
// as it was.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "QRVHRXDatabaseDescrCS.h"
#include "QRVResultType.h"
#include "QRVStatement.h"

// Where an object lies. The names are as the catalog has them; the table may stand alone or as SCHEMA.TABLE.
struct QRVLobLocator {
  QRVString tableName, lobColName, lobIdColName, lobId;
};

class QRV_EXPORT QRVDBLobHandler {
public:
  explicit QRVDBLobHandler(QRVHRXDatabaseDescrCS &database) : ivDatabase(database) {}

  // The bytes of an object; nothing when they cannot be read, which has been raised. A column of a structured
  // type can give the text of its value instead.
  enum Form { STORED, XMLDATA };
  std::optional<std::string> readLOBIntoBuffer(const QRVLobLocator &locator, Form form = STORED);

  // Puts the object in the place of whatever has the id. A model of a kind that has a column type of its own
  // must go into such a column. Returns 0, or -2 when nothing was written, which has been raised.
  short writeLOBFromBuffer(const QRVLobLocator &locator, std::string_view bytes,
                           QRV_ResultType kind = QRV_NO_RESULT);

private:
  // Whether the table has both columns, of suitable types. The result is the id as a parameter.
  std::optional<QRVSqlParameter> checkTable(const QRVLobLocator &locator, QRV_ResultType kind);
  bool replace(const QRVLobLocator &locator, const QRVSqlParameter &id, std::string_view bytes);

  QRVHRXDatabaseDescrCS &ivDatabase;
};
