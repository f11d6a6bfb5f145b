// The one loop that reads an answer of the catalog. Answers are short, so they are read whole, and every value
// as a text of whatever length.
#pragma once

#include <optional>
#include <vector>

#include "QRVHRXDatabaseDescr.h"
#include "QRVPCatalogInfo.h"

// Columns count from 1. A value that is NULL, or that this dialect doesn't ask for, is empty, or 0.
class QRVPCatalogRow {
public:
  explicit QRVPCatalogRow(std::vector<std::string> values) : ivValues(std::move(values)) {}

  size_t size() const { return ivValues.size(); }
  std::string_view value(size_t column) const {
    return column <= ivValues.size() ? std::string_view(ivValues[column - 1]) : "";
  }
  QRVString text(size_t column) const;  // without the blanks around it
  char letter(size_t column) const { return value(column).empty() ? '\0' : value(column).front(); }
  int32_t number(size_t column) const;

private:
  std::vector<std::string> ivValues;
};

using QRVPCatalogRows = std::vector<QRVPCatalogRow>;

// What the trace says when a step of the reading fails; null for nothing.
struct QRVPCatalogReader {
  const char *label;
  const char *notAllocated = "Call to SQLAllocStmt failed.";
  const char *notExecuted = "Call to SQLExecDirect failed.";
  const char *notFetched = "Call to SQLFetch failed.";
  const char *fetchLabel = label;  // of that last record

  // Nothing when it failed, which has been raised.
  std::optional<QRVPCatalogRows> read(QRVHRXDatabaseDescr &connection, const QRVString &statement) const;
  void trace(const char *text) const;
};

// A row of number, primary pages, secondary pages and perhaps a limit key.
QRVPPartInfo qrvpPartitionOf(const QRVPCatalogRow &row);
