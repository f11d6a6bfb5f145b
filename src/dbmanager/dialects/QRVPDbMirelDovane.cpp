/*
 * Adapts the manager to the workstation dialects: literals for large objects, partitioned tables,
 * and the clauses added to CREATE TABLE and CREATE INDEX. One class serves all these releases, and
 * the flags of ivDialect choose the branch. Where tables lie in table spaces, the node group is
 * reached through them; in the older parallel edition a table names its node group directly.
 */
#include "QRVPDbMirelDovane.h"

#include "QRVMessages.h"
#include "QRVPList.h"
#include "QRVPOperation.h"

// Only large objects whose type the dialect can name are treated here. A CLOB is a plain constant,
// while others are wrapped in their type, as in BLOB('abc'). The inner parentheses are needed
// because two plain C strings cannot be added.
QRVString QRVPDbMirelDovane::asCompatibleValue(const QRVString &value, QRVP_SQL_DATA_TYPE type) const {
  if (!qrvpLargeObjects.contains(type) || !ivDialect.hasType(type))
    return QRVPDbManager::asCompatibleValue(value, type);
  if (type == QRVP_CLOB) return asSQLConstant(value);
  return ivDialect.dataType(type) + ("(" + asSQLConstant(value) + ")");
}

// ---- Partitioned tables -----------------------------------------------------------------------------------

short QRVPDbMirelDovane::moreTableInfo(QRVPTableInfo &table) {
  if (!ivDialect.supportsNodeGroups) return 0;
  if (!ivDialect.supportsTablespaces) {  // tables lie right in their node groups
    table.isPartitioned = table.type == 'T' && !table.ngName.isEmpty();
    return 0;
  }

  const auto statement = statementFor(ivDialect.queries->sql4PartitioningKey, {table.schema, table.name});
  if (!statement) return QRV_ERROR;
  QRVPIndexInfo key;
  short rc = getPartitioningKeyUsingQuery(key, *statement);
  // A positive rc means that there is no key, which is no error here: 100 becomes 0, while a
  // negative rc is passed on. Either way the table counts as one partition.
  if (rc != 0) {
    table.numberOfPartitions = 1;
    return std::min<short>(rc, 0);
  }
  table.isPartitioned = true;
  QRVPTableSpaceInfo space;
  queryTableSpace(rc, space, table.tablespace, "", false);
  // If the table space cannot be read, isPartitioned stays true and the number keeps its former
  // value.
  if (rc >= 0) table.numberOfPartitions = space.numberOfPartitions;
  return rc;
}

short QRVPDbMirelDovane::getPartitioningKey(const QRVPTableInfo &table, QRVPIndexInfo &key, bool commit) {
  const QRVPOperation operation(ClassName, "getPartitioningKey");
  // A refused table leaves key as it was; it is cleared only after this test.
  if (const char *reason = whyNoPartitioningKey(table))
    return qrvpError(msg::managerError, operation.because(reason));
  key = {};
  QRVString schema = table.schema;
  if (useDefaultSchema(schema) < 0) return operation.end(QRV_ERROR);
  const auto statement = statementFor(ivDialect.queries->sql4PartitioningKey, {schema, table.name});
  if (!statement) return operation.end(QRV_ERROR);
  const short rc = getPartitioningKeyUsingQuery(key, *statement);
  return endQuestion(operation, rc > 0 ? qrvpError(msg::noPartitioningKey, {schema, table.name}) : rc,
                     commit);
}

// Gives one of several parallel readers its share of the nodes, by position in the list. With 5
// nodes and 2 readers, reader 0 takes positions 0, 2 and 4 and reader 1 takes 1 and 3. With
// readers at 0 or below, reader picks a single node. The shares fit together only if all readers
// get the nodes in the same order.
short QRVPDbMirelDovane::getParallelWhereClause(const QRVPTableInfo &table, const QRVString &column,
                                                const QRVString &whereClause, int32_t readers, int32_t reader,
                                                QRVString &clause) {
  const QRVPOperation operation(ClassName, "getParallelWhereClause");
  clause = "";
  if (!ivDialect.supportsNodeGroups)
    return operation.failWith(msg::managerError,
                              operation.because("Parallel processing is not supported by this Db Manager."));
  if (reader < 0 || (readers > 0 && reader >= readers))
    return operation.failWith(msg::managerError, operation.because("There is no such reader."));

  // Only the emptiness of whereClause counts; its text is not copied. The parentheses keep the ORs
  // below from loosening the caller's condition.
  clause = whereClause.isEmpty() ? " WHERE " : " AND ( ";
  std::vector<QRVPNodeInfo> nodes;
  if (getNodes(table.ngName, nodes, false) < 0) return operation.end(QRV_ERROR);

  const auto liesOn = [&](size_t node) {
    return " NODENUMBER(" + asSQLIdentifier(column) + ")=" + QRVString::fromInt(nodes[node].nodeNumber);
  };
  const auto first = static_cast<size_t>(reader);
  if (first >= nodes.size()) {
    clause += " 1=0 ";  // there are more readers than nodes
  } else if (readers <= 0) {
    clause.append(liesOn(first));
  } else {
    for (size_t node = first; node < nodes.size(); node += static_cast<size_t>(readers))
      clause.append((node == first ? "" : "OR ") + liesOn(node) + " ");
  }
  if (!whereClause.isEmpty()) clause += " ) ";
  return operation.end(0);
}

// ---- New tables and indexes -------------------------------------------------------------------------------

short QRVPDbMirelDovane::collocate(QRVPTableInfo &table, const QRVPTableInfo &basedOn) {
  // A new table follows the placement of the one it is based on only if it names no place of its
  // own. Table space and node group are then taken over together, so that they agree.
  if (!ivDialect.supportsPartitioning || basedOn.type != 'T' || !basedOn.isPartitioned) return 0;
  if (!ivDialect.supportsTablespaces) {
    if (table.ngName.isEmpty()) table.ngName = basedOn.ngName;
  } else if (table.tablespace.isEmpty()) {
    table.tablespace = basedOn.tablespace;
    table.ngName = basedOn.ngName;
  }
  return 0;
}

short QRVPDbMirelDovane::createTableSpace(const QRVPTableSpaceInfo &) {
  const QRVPOperation operation(ClassName, "createTableSpace");
  return qrvpError(msg::managerError,
                   operation.because("Table spaces cannot be created automaticallyby ZV for this dbms."));
}

short QRVPDbMirelDovane::addCreateTableInfo(QRVString &statement, const QRVPTableInfo &table,
                                            const QRVPIndexInfo &key, QRV_PARTITION_OPTION option) {
  QRVString place;
  // Table spaces go first: xnr5 supports both, and there the table space decides the node group.
  // With neither, no IN clause is written.
  if (ivDialect.supportsTablespaces) {
    place = table.tablespace;
  } else if (ivDialect.supportsNodeGroups) {
    place = table.ngName;
  }
  if (!place.isEmpty()) statement.append(" IN " + asSQLIdentifier(place));
  if (option != QRV_PARTITION_NONE && table.isPartitioned) statement.append(getPKeyString(key));
  if (ivDialect.supportsNLI) statement += " NOT LOGGED INITIALLY";
  return 0;
}

// The key has been part of CREATE TABLE.
short QRVPDbMirelDovane::createPartitioningKey(const QRVPTableInfo &table, const QRVPIndexInfo &,
                                               QRV_INDEX_OPTION) {
  const QRVPOperation operation(ClassName, "createPartitioningKey");
  if (!table.isPartitioned)
    return qrvpError(msg::managerError,
                     operation.because("Partitioning keys cannot be created on non-partitioned tables."));
  if (!ivDialect.supportsNodeGroups)
    return qrvpError(msg::managerError,
                     operation.because("Partitioning keys cannot be created on tables in this dbms."));
  return 0;
}

short QRVPDbMirelDovane::addCreateIndexInfo(const QRVPTableInfo &, const QRVPIndexInfo &index,
                                            QRVString &statement) {
  if (!ivDialect.supportsClusteredIndex) return 0;
  std::vector<QRVPIndexColumnInfo> included;
  std::ranges::copy_if(index.columns, std::back_inserter(included), &QRVPIndexColumnInfo::isIncluded);
  if (!included.empty()) statement.append(" INCLUDE ( " + qrvpNameList(included) + " )");
  if (index.indexType == "CLUS") statement += " CLUSTER ";
  // A negative value leaves the clause out, but 0 is written as PCTFREE 0.
  if (index.pctFree >= 0) statement.append(" PCTFREE " + QRVString::fromInt(index.pctFree));
  if (ivDialect.supportsReverseScans) {
    statement.append(" MINPCTUSED " + QRVString::fromInt(index.minPctUsed));
    // Anything but 'Y', an unset value too, is written as DISALLOW.
    statement += index.reverseScans == 'Y' ? " ALLOW REVERSE SCANS " : " DISALLOW REVERSE SCANS ";
  }
  return QRVPOperation(ivDialect.className, "addCreateIndexInfo").end(0);
}
