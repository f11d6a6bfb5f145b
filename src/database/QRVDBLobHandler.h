// Large objects in tables of the user: stored models, and the documents of tasks. One row holds one object;
// its id column names it.
//
// Further columns are the user's: they stay as they are when the object of a row is replaced. Where several rows have
// the id, each of them gets the object, and the first one is read. In a table without further columns, and in a view, one
// new row takes the place of them all.
//
// All runs in the caller's unit of work, which is the caller's to commit. A write that fails leaves the rows
// as they were.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "QRVCatalogTable.h"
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
  // The same into a file, which is replaced. Returns 0 or -2.
  short readLOBIntoFile(const QRVLobLocator &locator, const QRVString &fileName, Form form = STORED);

  // Stores the object under the id. A model of a kind that has a column type of its own must go into such a column.
  // Returns 0, also when a row of that id is kept, or -2 after a failure, which has been raised. Then nothing was
  // written, unless the failure came when a connection of its own was closed, after the commit.
  enum Overwrite : bool { KEEP_EXISTING, OVERWRITE };
  short writeLOBFromBuffer(const QRVLobLocator &locator, std::string_view bytes,
                           QRV_ResultType kind = QRV_NO_RESULT, Overwrite overwrite = OVERWRITE);
  short writeLOBFromFile(const QRVLobLocator &locator, const QRVString &fileName,
                         QRV_ResultType kind = QRV_NO_RESULT, Overwrite overwrite = OVERWRITE);

private:
  // A row in a table that has passed the check.
  struct Row {
    const QRVLobLocator &locator;
    QRVSqlParameter id;
    QRVCatalogTable table;
    bool hasFurtherColumns;
  };
  struct Object;

  // Whether the table has both columns, of suitable types.
  std::optional<Row> checkTable(const QRVLobLocator &locator, QRV_ResultType kind);
  bool ignoreFurtherColumnsOfView(Row &row);
  bool checkLobExistence(const Row &row, bool &exists);
  bool checkStored(const Row &row, const Object &object);

  short write(const QRVLobLocator &locator, QRV_ResultType kind, Overwrite overwrite, const Object &object);
  bool replace(const Row &row, Overwrite overwrite, const Object &object);
  bool store(const Row &row, Overwrite overwrite, const Object &object);
  bool deleteLob(const Row &row);
  bool insertLob(const Row &row, const Object &object);
  bool updateLob(const Row &row, const Object &object, bool &isChanged);

  QRVHRXDatabaseDescrCS &ivDatabase;
};
