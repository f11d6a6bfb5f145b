// The editions and releases of the server speak different dialects of SQL and of their catalog. What can be
// told of one as data stands in its row of a table; a row begins as a copy of the dialect that it is based
// on.
#pragma once

#include <array>

#include "QRVPDataType.h"
#include "QRVString.h"

// A question to the catalog, as QRVPDbManager::readCatalog asks it.
struct QRVPCatalogQuery {
  const char *operation;  // the names of both in the trace: "sql4Nodes", "node names"
  const char *subject;
  const char *text;               // %0 is the schema of the catalog, %1, %2 ... are the arguments; null: ...
  const char *refusal = nullptr;  // ... the server knows no such thing, which is refused with this text
};

struct QRVPDbDialect {
  const char *className;
  const char *description;              // in the trace
  const QRVPDbDialect *base = nullptr;  // null: the first one

  std::array<const char *, QRVP_TYPE_COUNT> typeNames;  // empty for a type that the server lacks
  const char *sqlSysSchema = "SYSVYK";                  // where the catalog lies
  int maxColumnNameLen = 18;
  bool isParallelDb = false;
  bool bitDataByCodepage = true;  // a text column with code page 0 holds bytes

  bool supportsTablespaces = false;
  bool supportsDatabases = false;
  bool supportsPartitioning = false;
  bool supportsNodeGroups = false;
  bool partitionedByDefault = false;
  bool requiresCommitAfterDrop = false;
  bool requiresTbSpaceDropForPartTableDrop = false;  // a partitioned table goes together with its table space
  bool supportsNLI = false;
  bool supportsActivateNLI = false;
  bool supportsClusteredIndex = false;

  bool supportsUdts = false;
  bool supportsEscapeChars = false;
  bool supportsRANDFunction = false;
  bool supportsLUCASEFunction = false;
  bool supportsFullselectOnInsert = false;
  bool supportsFullselectOnCreateView = false;
  bool supportsJointrex = false;  // the server may stand for others: its catalog is not complete

  // With their arguments, and the columns of the answer.
  QRVPCatalogQuery sql4IndexNames;       // schema of the tables: name
  QRVPCatalogQuery sql4IndexPart;        // schema, index: number, primary and secondary pages, limit key
  QRVPCatalogQuery sql4TableSpacePart;   // database, table space: number, primary and secondary pages
  QRVPCatalogQuery sql4NGName;           // table, schema: node group
  QRVPCatalogQuery sql4Nodes;            // node group: number, name
  QRVPCatalogQuery sql4PartitioningKey;  // schema, table: column, its place in the key

  // Sets up each connection. A server that refuses it does without.
  const char *setupStatement = nullptr;
  const char *setupDone = nullptr;  // in the trace

  const char *dataType(QRVP_SQL_DATA_TYPE type) const { return typeNames[type]; }
  // The type of a name in the catalog. Other names are those of distinct types, where there are any.
  QRV_EXPORT QRVP_SQL_DATA_TYPE sqlDataType(const QRVString &name) const;

  // The dialect of a server, by its product name and a release such as "02.01.0000". Each server has one.
  QRV_EXPORT static const QRVPDbDialect &of(const QRVString &product, const QRVString &release);
};
