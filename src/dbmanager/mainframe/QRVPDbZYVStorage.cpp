// Where the mainframe keeps table spaces and indexes. The environment variable QRV_STOGROUP_PREFIX names the
// storage group of all that is not partitioned. Partitions go round the groups whose names begin with it and
// are longer: those of a table space forwards, those of its index backwards, so that the two lie apart.
#include <cstdlib>

#include "QRVMessages.h"
#include "QRVPDbZYV.h"
#include "QRVPList.h"
#include "QRVPOperation.h"

namespace {

// Read anew each time, since qrv_spSetenv may change it.
QRVString storageGroupPrefix() {
  return std::getenv("QRV_STOGROUP_PREFIX");
}

QRVString storageOf(const QRVString &group, const QRVPPartInfo &part) {
  QRVString clauses = " USING STOGROUP " + asSQLIdentifier(group);
  if (part.primaryQuantity != 0) clauses.append(" PRIQTY " + QRVString::fromInt(part.primaryQuantity));
  if (part.secondaryQuantity != 0) clauses.append(" SECQTY " + QRVString::fromInt(part.secondaryQuantity));
  return clauses;
}

// For a table space or an index that is not partitioned. It may have one part with the number 0, which tells
// its size.
QRVString storageOfWhole(const std::vector<QRVPPartInfo> &parts) {
  const QRVString group = storageGroupPrefix();
  if (group.isEmpty()) return "";
  return storageOf(group, parts.size() == 1 && parts.front().partition == 0 ? parts.front() : QRVPPartInfo());
}

enum LimitKeys { WITHOUT_LIMIT_KEYS, WITH_LIMIT_KEYS };

QRVString storageOfPartitions(const std::vector<QRVPPartInfo> &parts, const QRVPDbManager::Names &groups,
                              LimitKeys limitKeys) {
  size_t turn = 0;
  const auto clausesOf = [&](const QRVPPartInfo &part) {
    QRVString clauses = "PART " + QRVString::fromInt(part.partition);
    if (limitKeys == WITH_LIMIT_KEYS) clauses.append(" VALUES (" + part.limitKey + ")");
    return clauses + storageOf(groups[turn++ % groups.size()], part);
  };
  return " ( " + qrvpList(parts, clausesOf) + ")";
}

QRVString bufferingOf(const QRVString &bufferPool, char closeRule) {
  QRVString clauses = bufferPool.isEmpty() ? "" : " BUFFERPOOL " + bufferPool;
  if (closeRule == 'Y') clauses += " CLOSE YES";
  if (closeRule == 'N') clauses += " CLOSE NO";
  return clauses;
}

}  // namespace

short QRVPDbZYV::getQRVStorageGroups(Names &groups, bool commit) {
  constexpr unsigned int bytesOfName = 8;  // the catalog fills it up with blanks
  const QRVPOperation operation(ClassName, "getQRVStorageGroups");
  groups.clear();
  const QRVString prefix = storageGroupPrefix();
  if (prefix.isEmpty()) return operation.end(0);

  const QRVString excluded = QRVString(prefix).leftJustify(bytesOfName, ' ').replaceAll("'", "''");
  const QRVString statement = "SELECT NAME FROM " + QRVString(ivDialect.sqlSysSchema) +
                              ".SYSSTOGROUP WHERE NAME LIKE " + asSQLConstant(prefix + "%") +
                              " AND NAME NOT LIKE '" + excluded + "' FOR FETCH ONLY";
  operation.trace("SQL for STOGROUP names:  ", statement);
  const short rc = getNamesUsingQuery(groups, statement);
  operation.trace("STOGROUP count = ", groups.size());
  return endQuestion(operation, rc, commit);
}

// The groups for the partitions of a table space or an index. There must be at least one.
short QRVPDbZYV::storageGroupsFor(const QRVString &owner, Names &groups) {
  if (getQRVStorageGroups(groups, false) < 0) return QRV_ERROR;
  return groups.empty() ? qrvpError(msg::noStorageGroup, {owner}) : short{0};
}

short QRVPDbZYV::validatePartitions(const std::vector<QRVPPartInfo> &partitions, const QRVString &owner) {
  const QRVPOperation operation(ClassName, "validatePartitions");
  for (const QRVPPartInfo &part : partitions)
    if (part.primaryQuantity == 0 || part.secondaryQuantity == 0)
      return operation.failWith(msg::partitionWithoutSpaceQuantity, {owner});
  return operation.end(0);
}

short QRVPDbZYV::createTableSpace(const QRVPTableSpaceInfo &space) {
  QRVPHeldMessages messages;
  QRVString statement;
  short rc = tableSpaceStmt(space, statement);
  if (rc >= 0) rc = executeSql(statement, true);
  QRVPOperation(ClassName, "createTableSpace").end(rc);
  messages.raise();
  return rc;
}

short QRVPDbZYV::tableSpaceStmt(const QRVPTableSpaceInfo &space, QRVString &statement) {
  const QRVString database = space.database.isEmpty() ? ivDialect.defaultDatabase : space.database;
  statement = "CREATE TABLESPACE " + asSQLIdentifier(space.name) + " IN " + asSQLIdentifier(database);
  if (space.isPartitioned) {
    const QRVString name = asSQLIdentifier(space.database, space.name);
    Names groups;
    if (storageGroupsFor(name, groups) < 0) return QRV_ERROR;
    if (space.partitions.empty()) return qrvpError(msg::tableSpaceWithoutPartitions, {name});
    statement.append(" NUMPARTS " + QRVString::fromInt(space.numberOfPartitions));
    statement.append(storageOfPartitions(space.partitions, groups, WITHOUT_LIMIT_KEYS));
  } else {
    statement.append(storageOfWhole(space.partitions));
  }
  statement.append(bufferingOf(space.bufferPool, space.closeRule));
  return 0;
}

short QRVPDbZYV::addCreateIndexInfo(const QRVPTableInfo &table, const QRVPIndexInfo &index,
                                    QRVString &statement) {
  const QRVPOperation operation(ClassName, "addCreateIndexInfo");
  const QRVString name = asSQLIdentifier(index.schema, index.name);
  if (validatePartitions(index.partitions, name) < 0) return operation.end(QRV_ERROR);
  if (index.isPartitioned && table.isPartitioned) {
    Names groups;
    if (storageGroupsFor(name, groups) < 0) return operation.end(QRV_ERROR);
    if (index.partitions.empty())
      return operation.failWith(msg::indexDefinitionNotValid, {index.name, table.schema, table.name});
    std::ranges::reverse(groups);
    statement.append(" CLUSTER" + storageOfPartitions(index.partitions, groups, WITH_LIMIT_KEYS));
  } else {
    statement.append(storageOfWhole(index.partitions));
  }
  statement.append(bufferingOf(index.bufferPool, index.closeRule));
  return operation.end(0);
}
