// A table as the catalog of the server describes it: where it lies, and its columns with their types and
// lengths. Names are compared with the catalog as they stand: a lower-case name finds only a lower-case
// table.
#pragma once

#include <optional>
#include <vector>

#include "QRVHRXDatabaseDescr.h"

struct QRVCatalogColumn {
  QRVString name;
  QRVString type;  // "VARCHAR", "TIMESTMP" ...; for a distinct type that of its source
  int32_t length;  // in bytes or digits
  int16_t scale;
  bool acceptsNulls;
  QRVString udtName, udtSchema;  // the user-defined type; empty for a built-in one
};

class QRV_EXPORT QRVCatalogTable {
public:
  explicit QRVCatalogTable(QRVHRXDatabaseDescr &connection) : ivConnection(connection) {}

  // TABLE or SCHEMA.TABLE. Without a schema the table keeps the one that it has.
  void setName(const QRVString &name);
  // Gives a table without a schema that of the connection: its user id, or the name of the connected user in
  // upper case. Returns false when the server cannot tell the name.
  bool setSchema();

  QRVHRXDatabaseDescr &connection() const { return ivConnection; }
  const QRVString &schema() const { return ivSchema; }
  const QRVString &table() const { return ivTable; }

  // All columns in the order of the table: empty for a table that doesn't exist, nothing when the catalog
  // cannot be read, which has been reported.
  std::optional<std::vector<QRVCatalogColumn>> readColumns() const;
  // Likewise those that have this name, apart from blanks at its end.
  std::optional<std::vector<QRVCatalogColumn>> readColumnsNamed(const QRVString &name) const;
  // Names the table and reads its columns, for those who check a table of the user. There are none when it does
  // not exist, or cannot be looked up.
  std::vector<QRVCatalogColumn> lookUp(const QRVString &name);

  // For those who need less than that. Nothing, or false, when the catalog cannot be read, which has been reported.
  std::optional<int32_t> getNumberOfColumns() const;
  bool tableExist(bool &exists) const;  // it does, unless the catalog says that it has no column
  // The names of this many columns, from the first on. A table that has fewer is raised as not found.
  std::optional<std::vector<QRVString>> getAllColumnNames(size_t count) const;

  // Reads type and table space. That there is no such table is no failure.
  bool getTableInfo(bool &exists);
  char tableType() const { return ivTableType; }                // 'T' a table, 'V' a view
  const QRVString &tableSpace() const { return ivTableSpace; }  // empty where the server has none

  std::string sqlName() const;  // "S"."T"
  // The condition is SQL of the caller; without one all rows go.
  std::string deleteStatement(const std::optional<QRVString> &condition) const;

protected:
  QRVHRXDatabaseDescr &ivConnection;
  QRVString ivSchema, ivTable;

private:
  char ivTableType = 0;
  QRVString ivTableSpace;
};
