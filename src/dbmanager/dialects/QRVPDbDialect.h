// The editions and releases of the server speak different dialects of SQL and of their catalog. What can be
// told of one as data stands in its row of a table; a row begins as a copy of the dialect that it is based
// on.
#pragma once

#include <array>

#include "QRVPCatalogQueries.h"
#include "QRVPDataType.h"
#include "QRVString.h"

struct QRVPDbDialect {
  enum Family { WORKSTATION, MAINFRAME };
  Family family = WORKSTATION;  // chooses the class of its manager, and nothing else

  const char *className;
  const char *description;              // in the trace
  const QRVPDbDialect *base = nullptr;  // null: the first one
  bool tracesItsEnd = true;
  bool hasShortReport = false;  // of what it can do

  // ---- Words ----------------------------------------------------------------------------------------------
  std::array<const char *, QRVP_TYPE_COUNT> typeNames;  // empty for a type that the server lacks
  bool hasLargeObjectCodes = false;
  const char *addPrimaryKeyString = "PRIMARY KEY";  // in ALTER TABLE
  const char *defaultDatabase = "";                 // of a table space that names none
  int maxColumnNameLen = 18;
  char escapeChar = '\0';
  // Sets up each connection. A server that refuses it does without.
  const char *setupStatement = nullptr;
  const char *setupDone = nullptr;  // in the trace

  // ---- The catalog ----------------------------------------------------------------------------------------
  const char *sqlSysSchema = "SYSVYK";  // where it lies
  const QRVPCatalogQueries *queries = &QRVPCatalogQueries::common;
  bool bitDataByCodepage = true;  // a text column holds bytes when its code page is 0, ...
  bool bitDataByCcsid = false;    // ... or else when its character set is 65535; or else by its subtype
  bool supportsJointrex = false;  // the server may stand for others: its catalog is not complete

  // ---- Tables and indexes ---------------------------------------------------------------------------------
  bool isParallelDb = false;
  bool supportsTablespaces = false;
  bool supportsDatabases = false;
  bool supportsPartitioning = false;
  bool supportsNodeGroups = false;
  bool partitionedByDefault = false;
  bool requiresCommitAfterDrop = false;
  bool requiresTbSpaceDropForPartTableDrop = false;  // a partitioned table goes together with its table space
  bool supportsNLI = false;                          // NOT LOGGED INITIALLY
  bool supportsActivateNLI = false;
  bool supportsClusteredIndex = false;  // INCLUDE, CLUSTER, PCTFREE
  bool supportsReverseScans = false;    // MINPCTUSED, ALLOW REVERSE SCANS

  // ---- Statements -----------------------------------------------------------------------------------------
  bool avoidCommits = false;    // executeSql does not commit, even when it is asked to
  bool avoidRollbacks = false;  // only reported
  bool supportsUdts = false;
  bool supportsEscapeChars = false;
  bool supportsRANDFunction = false;
  bool supportsLUCASEFunction = false;
  bool supportsFullselectOnInsert = false;
  bool supportsFullselectOnCreateView = false;

  int getMaxColumnNameLen() const { return maxColumnNameLen; }
  char getEscapeChar() const { return escapeChar; }
  const char *dataType(QRVP_SQL_DATA_TYPE type) const {
    return type >= 0 && type < QRVP_TYPE_COUNT ? typeNames[type] : "";
  }
  bool hasType(QRVP_SQL_DATA_TYPE type) const { return *dataType(type) != '\0'; }
  // The type of a name in the catalog. Other names are those of distinct types, where there are any.
  QRV_EXPORT QRVP_SQL_DATA_TYPE sqlDataType(const QRVString &name) const;
  // The type of a code in the server's own descriptors, such as 496, or 497 where it may be NULL.
  QRV_EXPORT QRVP_SQL_DATA_TYPE sqlDataType(int32_t code, int32_t length) const;

  // The dialect of a server, by its product name and a release such as "02.01.0000". Each server has one.
  QRV_EXPORT static const QRVPDbDialect &of(const QRVString &product, const QRVString &release);
};
