// The database manager runs the statements that differ between servers: it changes tables, and asks the
// catalog in the dialect of the server.
//
//   const auto rows = manager.readCatalog(&QRVPDbDialect::sql4Nodes, {nodeGroup});
//   if (!rows) return QRV_ERROR;
//   for (const QRVPCatalogRow &row : *rows) nodes.push_back({row.text(2), row.number(1)});
#pragma once

#include <initializer_list>
#include <vector>

#include "QRVConnection.h"
#include "QRVPCatalogInfo.h"
#include "QRVPDbDialect.h"

// Columns count from 1. A value that is NULL, or that this dialect doesn't ask for, is empty, or 0.
class QRV_EXPORT QRVPCatalogRow {
public:
  explicit QRVPCatalogRow(std::vector<std::string> values) : ivValues(std::move(values)) {}

  std::string_view value(size_t column) const {
    return column <= ivValues.size() ? std::string_view(ivValues[column - 1]) : "";
  }
  QRVString text(size_t column) const;  // without the blanks around it
  char letter(size_t column) const { return value(column).empty() ? '\0' : value(column).front(); }
  int32_t number(size_t column) const;

private:
  std::vector<std::string> ivValues;
};

class QRV_EXPORT QRVPDbManager {
public:
  // Sets up the connection as the dialect wants it.
  QRVPDbManager(QRVConnection &connection, const QRVPDbDialect &dialect);
  ~QRVPDbManager();
  QRVPDbManager(const QRVPDbManager &) = delete;
  QRVPDbManager &operator=(const QRVPDbManager &) = delete;

  const QRVPDbDialect &dialect() const { return ivDialect; }

  // The schema of tables without one. The server is asked once.
  std::optional<QRVString> getCurrentUser();

  // Runs a statement that changes the database, and commits it if asked to. Returns 0, or -2 when it failed:
  // what was not committed before is then undone with it. The work of the routine's caller is neither
  // committed nor undone.
  short executeSql(const std::string &statement, bool commit);

  // All rows of the answer; nothing when it failed or the dialect refuses, which has been raised.
  std::optional<std::vector<QRVPCatalogRow>> readCatalog(QRVPCatalogQuery QRVPDbDialect::*query,
                                                         std::initializer_list<QRVString> arguments);

private:
  bool run(const std::string &statement);

  QRVConnection &ivConnection;
  const QRVPDbDialect &ivDialect;
  QRVString ivCurrentUser;  // empty until it is known
};
