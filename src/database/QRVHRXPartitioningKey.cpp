// Some editions of the server spread the rows of a table by the values of a few columns, its partitioning key. A
// table that takes over the partitioning of another one needs all of these columns.
#include <algorithm>

#include "QRVDatabaseTrace.h"
#include "QRVHRXTableDescr.h"

// True does not mean that there is a key: a table that is not partitioned succeeds as well and
// leaves ivPartitioningKey alone. Callers therefore test its columns for emptiness.
bool QRVHRXTableDescr::determinePartitioningKey() {
  qrvTraceStep("QRVHRXTableDescr::determinePartitioningKey() begin.");
  short rc = 0;
  QRVPTableInfo table;
  // The dialect is asked first, which spares servers without partitioning the query; isPartitioned
  // is read only once the query has filled the table.
  const bool isPartitioned = manager().dialect().supportsPartitioning &&
                             manager().queryTable(rc, table, ivTable, ivSchema, false) && table.isPartitioned;
  const bool done = !isPartitioned || manager().getPartitioningKey(table, ivPartitioningKey, false) >= 0;
  qrvTraceStep("QRVHRXTableDescr::determinePartitioningKey() ", done ? "end." : "end with error.");
  return done;
}

bool QRVHRXTableDescr::partKeyInFields(const QRVString &name, const Columns &columns) {
  return std::ranges::find(columns, name, &QRVHRXColumnDescr::name) != columns.end();
}

bool QRVHRXTableDescr::partKeyInFields(const QRVString &name, const Names &fields) {
  return std::ranges::find(fields, name) != fields.end();
}

bool QRVHRXTableDescr::outPartKeyInInputTable(const Columns &columns) {
  if (!determinePartitioningKey()) return false;
  const std::vector<QRVPIndexColumnInfo> &key = ivPartitioningKey.columns;
  // With the key (A, B) and the columns A and C the search stops at B. An empty key also ends at
  // end(), hence the separate test for emptiness below.
  const auto missing = std::ranges::find_if_not(
      key, [&](const QRVPIndexColumnInfo &column) { return partKeyInFields(column.name, columns); });
  if (!key.empty() && missing == key.end()) {
    qrvTraceStep("QRVHRXTableDescr::outPartKeyInInputTable() all key fields are part of input fields.");
    return true;
  }
  // When the key is not empty, missing points to a column here, as the branch above has taken the
  // other case.
  qrvTraceStep("QRVHRXTableDescr::outPartKeyInInputTable() key field ",
               key.empty() ? "" : missing->name.c_str(), " is not in input fields.");
  return false;
}

bool QRVHRXTableDescr::outPartKeyInInputTable(const Names &fields) {
  return determinePartitioningKey() && !ivPartitioningKey.columns.empty() && ivPartitioningKey.fits(fields);
}

// Uses the key as it was last read, so determinePartitioningKey comes first. The key (A, B) turns
// the fields (B, C) into (B, C, A).
void QRVHRXTableDescr::appendPartitioningKey(Names &fields) const {
  for (const QRVPIndexColumnInfo &column : ivPartitioningKey.columns) {
    if (partKeyInFields(column.name, fields)) continue;
    fields.push_back(column.name);
    qrvTraceStep("QRVHRXTableDescr::appendPartitioningKey() field ", column.name, " added to output fields.");
  }
}
