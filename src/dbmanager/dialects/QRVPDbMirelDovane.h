// The database manager of the workstation editions: serial, parallel, and from release 5 on both in one. Their
// partitioned tables are spread over the nodes of a node group, by a key that is part of CREATE TABLE. What a
// release can do is told by the flags of its dialect.
#pragma once

#include "QRVPDbManager.h"

class QRV_EXPORT QRVPDbMirelDovane : public QRVPDbManager {
public:
  static constexpr const char *ClassName = "QRVPDbMirelDovane";

  QRVPDbMirelDovane(QRVHRXDatabaseDescr &connection, const QRVPDbDialect &dialect)
      : QRVPDbManager(connection, dialect) {}

  QRVString asCompatibleValue(const QRVString &value, QRVP_SQL_DATA_TYPE type) const override;

  short moreTableInfo(QRVPTableInfo &table) override;
  short getPartitioningKey(const QRVPTableInfo &table, QRVPIndexInfo &key, bool commit) override;
  // The nodes are dealt out to the readers in turn. Without a number of readers, each has one node.
  short getParallelWhereClause(const QRVPTableInfo &table, const QRVString &column,
                               const QRVString &whereClause, int32_t readers, int32_t reader,
                               QRVString &clause) override;

  // A table without a place of its own gets that of a partitioned one that it is based on.
  short collocate(QRVPTableInfo &table, const QRVPTableInfo &basedOn) override;
  short createTableSpace(const QRVPTableSpaceInfo &space) override;  // is refused
  short addCreateTableInfo(QRVString &statement, const QRVPTableInfo &table, const QRVPIndexInfo &key,
                           QRV_PARTITION_OPTION option) override;
  short createPartitioningKey(const QRVPTableInfo &table, const QRVPIndexInfo &key,
                              QRV_INDEX_OPTION option) override;
  short addCreateIndexInfo(const QRVPTableInfo &table, const QRVPIndexInfo &index,
                           QRVString &statement) override;
};
