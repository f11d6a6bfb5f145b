// The editions and releases of the server speak different dialects of SQL and of their catalog. What can be
// told of one as data stands in its row of a table; a row begins as a copy of the dialect that it is based
// on.
#pragma once

#include "QRVConnection.h"

struct QRVPDbDialect {
  const char *className;
  const char *description;              // in the trace
  const QRVPDbDialect *base = nullptr;  // null: the first one

  const char *sysSchema = "SYSVYK";  // where the catalog lies
  int maxColumnNameLength = 18;
  bool isParallel = false;
  bool bitDataByCodepage = true;  // a text column with code page 0 holds bytes

  bool supportsTablespaces = false;
  bool supportsDatabases = false;
  bool supportsPartitioning = false;
  bool supportsNodeGroups = false;
  bool partitionedByDefault = false;
  bool requiresCommitAfterDrop = false;
  bool requiresTablespaceDrop = false;  // a partitioned table goes together with its table space
  bool supportsNotLoggedInitially = false;
  bool supportsActivateNotLogged = false;
  bool supportsClusteredIndex = false;

  bool supportsUserDefinedTypes = false;
  bool supportsEscapeCharacters = false;
  bool supportsRand = false;
  bool supportsCaseFunctions = false;
  bool supportsFullselectOnInsert = false;
  bool supportsFullselectOnCreateView = false;
  bool supportsJointrex = false;  // the server may stand for others: its catalog is not complete

  // The dialect of a server, by its product name and a release such as "02.01.0000". Each server has one.
  QRV_EXPORT static const QRVPDbDialect &of(const QRVString &product, const QRVString &release);
};

// What a table asks of the server in its dialect.
class QRV_EXPORT QRVPDbManager {
public:
  explicit QRVPDbManager(const QRVPDbDialect &dialect);
  ~QRVPDbManager();
  QRVPDbManager(const QRVPDbManager &) = delete;
  QRVPDbManager &operator=(const QRVPDbManager &) = delete;

  const QRVPDbDialect &dialect() const { return ivDialect; }

private:
  const QRVPDbDialect &ivDialect;
};
