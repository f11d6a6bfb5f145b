// What the catalog of a server tells, and what new tables and indexes are made from. Names stand without
// delimiters and without blanks around them; what a server does not know stays empty, or 0.
#pragma once

#include <algorithm>
#include <vector>

#include "QRVPDataType.h"
#include "QRVString.h"

struct QRVPTableInfo {
  QRVString name = {}, schema = {};
  char type = 0;  // 'T' a table, 'V' a view
  QRVString tablespace = {};
  bool isPartitioned = false;
  int32_t numberOfPartitions = 0;  // or of nodes
  QRVString ngName = {};           // the node group of the table space
  QRVString database = {};         // in which the table space lies, on the mainframe
};

// A column as the catalog describes it.
struct QRVPDeclaredColumn {
  QRVString name;
  QRVString typeName;  // for a distinct type that of its source
  int32_t length = 0, scale = 0;
  bool isNullable = false;
  bool isBitData = false;
  QRVString udtName = {}, udtSchema = {};  // the distinct type; empty for a built-in one
};

// A column as the database manager describes it, for any server.
struct QRVPColumnInfo {
  QRVString name;
  QRVP_SQL_DATA_TYPE dataType = QRVP_NONE;  // for a distinct type that of its source
  QRVString udtName, udtSchema;             // the distinct type; empty for a built-in one
  int32_t length = 0;                       // of a number its digits; -1 when the type has none
  int32_t scale = 0;                        // likewise
  bool isNullable = false;
  bool isNumeric = false;
  QRVString definition;    // as CREATE TABLE takes it: "AGE" INTEGER NOT NULL
  bool lacksType = false;  // no column can be made of the definition: the dialect has no name for the type
};

// A part of a table space or of an index.
struct QRVPPartInfo {
  int32_t partition = 0;                               // the first one is 1
  int32_t primaryQuantity = 0, secondaryQuantity = 0;  // kilobytes
  QRVString limitKey = {};                             // of an index: the highest values of its columns
};

struct QRVPIndexColumnInfo {
  QRVString name;
  QRVString ordering = {};  // "ASC", "DESC"; "INC": only included, no part of the key

  bool isIncluded() const { return ordering == "INC"; }
};

// An index, or the partitioning key of a table.
struct QRVPIndexInfo {
  QRVString name, schema;
  std::vector<QRVPIndexColumnInfo> columns;  // those of the key come first
  bool isUnique = false;
  bool isPrimaryKey = false;
  bool isPartitioned = false;
  int32_t pctFree = -1;     // -1: the server's default
  QRVString indexType;      // "CLUS": the rows lie in its order
  char reverseScans = 'N';  // 'Y' or 'N'
  int16_t minPctUsed = 0;
  QRVString bufferPool;
  char closeRule = 0;  // 'Y' or 'N'
  int32_t numberOfPartitions = 0;
  std::vector<QRVPPartInfo> partitions;

  // Whether a table with these columns can have the index.
  bool fits(const std::vector<QRVString> &names) const {
    return std::ranges::all_of(columns, [&](const QRVPIndexColumnInfo &column) {
      return std::ranges::find(names, column.name) != names.end();
    });
  }
};

struct QRVPTableSpaceInfo {
  QRVString name;
  bool isPartitioned = false;
  int32_t numberOfTables = 0;
  QRVString database;
  QRVString bufferPool;
  char closeRule = 0;              // 'Y' or 'N'
  bool isImplicit = false;         // the server made it for a table
  int32_t numberOfPartitions = 0;  // or of nodes
  std::vector<QRVPPartInfo> partitions;
};

struct QRVPNodeInfo {
  QRVString nodeName;
  int32_t nodeNumber = 0;
};
