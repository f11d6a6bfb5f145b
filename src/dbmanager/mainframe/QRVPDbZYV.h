// The database manager of the mainframe edition. There every table lies in a table space, and every table space
// in a database. A partitioned table has its table space to itself and is dropped with it; one of its indexes
// bounds each partition by a limit key. The partitions of both lie in storage groups.
//
// A DROP is committed at once: a table that is replaced cannot be brought back.
#pragma once

#include "QRVPDbManager.h"

class QRV_EXPORT QRVPDbZYV : public QRVPDbManager {
public:
  static constexpr const char *ClassName = "QRVPDbZYV";

  QRVPDbZYV(QRVHRXDatabaseDescr &connection, const QRVPDbDialect &dialect)
      : QRVPDbManager(connection, dialect) {}

  // ---- Expressions and the catalog (QRVPDbZYV.cpp) --------------------------------------------------------
  QRVString asSQLConstant(const QRVString &value, QRVP_SQL_DATA_TYPE type = QRVP_NONE) const override;
  QRVString asColumnExpression(const QRVHRXColumnDescr &column) const override;

  short moreTableInfo(QRVPTableInfo &table) override;
  bool isImplicitTableSpace(const QRVString &database, const QRVString &name) override;
  short getPartitioningKey(const QRVPTableInfo &table, QRVPIndexInfo &key, bool commit) override;
  bool isPartitioningInfoOK(const QRVPIndexInfo &key, const QRVPTableSpaceInfo &space) const override {
    return key.numberOfPartitions == space.numberOfPartitions;
  }

  // ---- Creating and dropping tables (QRVPDbZYVTables.cpp) -------------------------------------------------
  // A table space that is missing is created like its model, and committed.
  short checkTableSpace(const QRVPTableInfo &table, QRV_PARTITION_OPTION option,
                        const QRVPTableSpaceInfo &basedOnSpace, const QRVPTableInfo &basedOn,
                        QRVPTableSpaceInfo &space) override;
  short checkPartDefault(QRVPTableInfo &table, QRV_PARTINFO_SRC source,
                         const QRVPTableSpaceInfo &space) override;
  short addCreateTableInfo(QRVString &statement, const QRVPTableInfo &table, const QRVPIndexInfo &key,
                           QRV_PARTITION_OPTION option) override;
  // A table space that goes with the old table and is needed for the new one is created again.
  short internalDropTableView(const QRVPTableInfo &table, QRV_PARTINFO_SRC source,
                              const QRVPTableInfo &existing, const QRVPTableSpaceInfo &space) override;
  short dropTableView(const QRVPTableInfo &object, bool commit) override;
  short createPartitioningKey(const QRVPTableInfo &table, const QRVPIndexInfo &key,
                              QRV_INDEX_OPTION option) override;

  // ---- Storage (QRVPDbZYVStorage.cpp) ---------------------------------------------------------------------
  short getQRVStorageGroups(Names &groups, bool commit);
  // Each must have both its quantities. The name of their owner is for the message.
  static short validatePartitions(const std::vector<QRVPPartInfo> &partitions, const QRVString &owner);
  short createTableSpace(const QRVPTableSpaceInfo &space) override;  // and commits it
  short addCreateIndexInfo(const QRVPTableInfo &table, const QRVPIndexInfo &index,
                           QRVString &statement) override;

  // ---- Ranges of partitions (QRVPDbZYVRanges.cpp) ---------------------------------------------------------
  // Each reader gets partitions that follow each other. The clause is empty for one who reads everything.
  short getParallelWhereClause(const QRVPTableInfo &table, const QRVString &column,
                               const QRVString &whereClause, int32_t readers, int32_t reader,
                               QRVString &clause) override;
  // The conditions for the rows after the low limit key, and for those up to the high one, which hold together.
  // An empty limit key gives an empty condition.
  short prepareWhereClause(const QRVPTableInfo &table, const QRVPIndexInfo &key, QRVString lowLimitKey,
                           QRVString highLimitKey, QRVString &low, QRVString &high);
  // Takes the value for a column from the front of a limit key, as a constant; empty when there is none.
  QRVString getNextLimitKey(const QRVPColumnInfo &column, QRVString &limitKey) const;

private:
  short readModelSpace(const QRVPTableInfo &table, const QRVPTableSpaceInfo &basedOnSpace,
                       const QRVPTableInfo &basedOn, QRVPTableSpaceInfo &space, QRVString &modelName);
  short checkReplacement(const QRVPTableInfo &table, QRV_PARTINFO_SRC source, const QRVPTableInfo &existing,
                         QRVPTableSpaceInfo &space, bool &isCreatedAgain);
  short storageGroupsFor(const QRVString &owner, Names &groups);
  short tableSpaceStmt(const QRVPTableSpaceInfo &space, QRVString &statement);
  short readKeyColumns(const QRVPTableInfo &table, std::span<const QRVPIndexColumnInfo> key,
                       Columns &columns);
  short rangeOfReader(const QRVPOperation &operation, const QRVPTableInfo &table, int32_t readers,
                      int32_t reader, QRVString &range);
};
