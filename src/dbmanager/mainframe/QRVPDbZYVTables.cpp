// The mainframe's steps in the creation of a table: they revolve around its table space.
#include "QRVMessages.h"
#include "QRVPDbZYV.h"
#include "QRVPOperation.h"
#include "QRVSqlName.h"

namespace {

QRVString spaceNameOf(const QRVPTableInfo &table) {
  return asSQLIdentifier(table.database, table.tablespace);
}

// All that remains of the partitions is the size of the first one.
void removePartitioning(QRVPTableSpaceInfo &space) {
  // The single part that remains gets the number 0, by which storageOfWhole recognises a size for
  // the whole space. Of four partitions, the first one's quantities become PRIQTY and SECQTY; with
  // its old number 1 they would be ignored. Without partitions the space has no size of its own.
  space.isPartitioned = false;
  space.numberOfPartitions = 0;
  if (space.partitions.empty()) return;
  space.partitions.resize(1);
  space.partitions.front().partition = 0;
  space.partitions.front().limitKey = "0";
}

}  // namespace

// ---- The place of the new table ---------------------------------------------------------------------------

short QRVPDbZYV::checkTableSpace(const QRVPTableInfo &table, QRV_PARTITION_OPTION option,
                                 const QRVPTableSpaceInfo &basedOnSpace, const QRVPTableInfo &basedOn,
                                 QRVPTableSpaceInfo &space) {
  const QRVPOperation operation(ClassName, "checkTableSpace");
  short rc = 0;
  // The table names no table space, so there is nothing to look up or create. addCreateTableInfo
  // then names the database alone, or no place at all.
  if (table.tablespace.isEmpty()) return operation.end(0);
  // A table space that is found is used as it is, and its description is left in space. Only an
  // answer of "not there" without an error goes on to create one.
  if (queryTableSpace(rc, space, table.tablespace, table.database, false) || rc < 0) return operation.end(rc);

  QRVString modelName;
  if (readModelSpace(table, basedOnSpace, basedOn, space, modelName) < 0) return operation.end(QRV_ERROR);
  // This comes before the check of the quantities, so that only the partition that is kept has to
  // have both. A gap in the third partition of a model does not matter when the new space has no
  // partitions.
  if (option == QRV_PARTITION_NONE && space.isPartitioned) removePartitioning(space);
  if (validatePartitions(space.partitions, modelName) < 0) return operation.end(QRV_ERROR);
  // From here on the description is that of the new space: name and database come from the table,
  // while partitions and close rule stay those of the model. The model's count of tables must not
  // stay either, since checkReplacement refuses a partitioned space whose count is above 0.
  space.name = table.tablespace;
  space.database = table.database;
  space.numberOfTables = 0;
  space.isImplicit = false;
  return operation.end(createTableSpace(space));
}

short QRVPDbZYV::readModelSpace(const QRVPTableInfo &table, const QRVPTableSpaceInfo &basedOnSpace,
                                const QRVPTableInfo &basedOn, QRVPTableSpaceInfo &space,
                                QRVString &modelName) {
  // A description handed in takes precedence over the catalog. Without one, the table space of the
  // table it is based on is looked up.
  if (!basedOnSpace.name.isEmpty()) {
    modelName = asSQLIdentifier(basedOnSpace.database, basedOnSpace.name);
    space = basedOnSpace;
    space.bufferPool = "";  // it may be one of another server
    return 0;
  }
  // There is no model at all, so the message names the missing space of the new table; further
  // down it names the model that was not found.
  if (basedOn.tablespace.isEmpty()) return qrvpError(msg::tableSpaceNotFound, {spaceNameOf(table)});
  modelName = spaceNameOf(basedOn);
  short rc = 0;
  if (queryTableSpace(rc, space, basedOn.tablespace, basedOn.database, false) || rc < 0) return rc;
  return qrvpError(msg::tableSpaceNotFound, {modelName});
}

// The server chooses no partitioning key by itself.
short QRVPDbZYV::checkPartDefault(QRVPTableInfo &table, QRV_PARTINFO_SRC source,
                                  const QRVPTableSpaceInfo &space) {
  const QRVPOperation operation(ClassName, "checkPartDefault");
  // Partitioning information from any source, or a space without partitions, passes. What is left
  // is a partitioned space for which nobody has given a key.
  if (source != QRV_PARTINFO_NONE || !space.isPartitioned) return operation.end(0);
  // The table is reset before the error is returned, so the caller does not go on holding it for
  // partitioned.
  table.isPartitioned = false;
  table.numberOfPartitions = 0;
  return operation.failWith(msg::noPartitioningKey, {table.schema, table.name});
}

// Key and option go unused, because the partitioning is not part of CREATE TABLE here: it comes
// with the index that createPartitioningKey makes afterwards.
short QRVPDbZYV::addCreateTableInfo(QRVString &statement, const QRVPTableInfo &table, const QRVPIndexInfo &,
                                    QRV_PARTITION_OPTION) {
  if (!table.tablespace.isEmpty()) {
    statement.append(" IN " + spaceNameOf(table));
  } else if (!table.database.isEmpty()) {
    statement.append(" IN DATABASE " + asSQLIdentifier(table.database));
  }
  return QRVPOperation(ClassName, "addCreateTableInfo").end(0);
}

short QRVPDbZYV::createPartitioningKey(const QRVPTableInfo &table, const QRVPIndexInfo &key,
                                       QRV_INDEX_OPTION option) {
  const QRVPOperation operation(ClassName, "createPartitioningKey");
  if (!table.isPartitioned) {
    return operation.rejectWith(
        msg::managerError,
        operation.because("Partitioning keys cannot be created on non-partitioned tables."));
  }
  QRVPIndexInfo index = key;  // it may get another name
  Names taken;
  return operation.end(internalCreateIndex(table, index, option, taken));
}

// ---- The end of the old one -------------------------------------------------------------------------------

short QRVPDbZYV::dropTableView(const QRVPTableInfo &object, bool commit) {
  const QRVPOperation operation(ClassName, "dropTableView");
  // Without partitions only the table or view itself is dropped, and its table space stays.
  // Otherwise the whole space is dropped, which takes the table with it and therefore needs the
  // name of the space.
  if (!object.isPartitioned) return dropByName(operation, object, commit);
  if (object.tablespace.isEmpty())
    return operation.rejectWith(msg::tableNotDroppedWithTableSpace,
                                {object.schema, object.name, spaceNameOf(object)});
  return operation.end(executeSql("DROP TABLESPACE " + spaceNameOf(object), commit));
}

short QRVPDbZYV::internalDropTableView(const QRVPTableInfo &table, QRV_PARTINFO_SRC source,
                                       const QRVPTableInfo &existing, const QRVPTableSpaceInfo &newSpace) {
  const QRVPOperation operation(ClassName, "internalDropTableView");
  // A copy, since checkReplacement may fill it with the old table's space, which is then the one
  // to create again.
  QRVPTableSpaceInfo space = newSpace;
  bool isCreatedAgain = false;
  short rc = 0;
  // Only tables are checked. For anything else isCreatedAgain stays false, and the object is
  // simply dropped.
  if (existing.type == 'T') rc = checkReplacement(table, source, existing, space, isCreatedAgain);
  // The table space must not be dropped when the statement that creates it again cannot be made: try that first.
  QRVString unused;
  // This finds, for example, that there are no storage groups or no partitions while the old table
  // still exists.
  if (rc >= 0 && isCreatedAgain) rc = tableSpaceStmt(space, unused);
  if (rc >= 0) rc = dropTableView(existing, ivDialect.requiresCommitAfterDrop);
  if (rc >= 0 && isCreatedAgain) rc = createTableSpace(space);
  return operation.end(rc);
}

// The table space is that of the new table; without a name it becomes that of the old one.
short QRVPDbZYV::checkReplacement(const QRVPTableInfo &table, QRV_PARTINFO_SRC source,
                                  const QRVPTableInfo &existing, QRVPTableSpaceInfo &space,
                                  bool &isCreatedAgain) {
  QRVString spaceName = asSQLIdentifier(space.database, space.name);
  // The description has no name, so the old table's space is read from the catalog now, while it
  // still exists. After the drop its partitions and quantities could not be read any more.
  if (space.name.isEmpty()) {
    spaceName = spaceNameOf(existing);
    short rc = 0;
    const bool exists = queryTableSpace(rc, space, existing.tablespace, existing.database, false);
    if (rc < 0) return rc;
    if (!exists) return qrvpError(msg::tableSpaceNotFound, {spaceName});
  }

  // The new table goes where the old one was.
  if (table.tablespace == existing.tablespace && table.database == existing.database) {
    if (space.isImplicit)
      return qrvpError(msg::tableSpaceCreatedImplicitly, {table.schema, table.name, spaceName});
    // The quantities are checked here because createTableSpace does not check them itself, and
    // after the drop it would be too late to refuse.
    if (space.isPartitioned && validatePartitions(space.partitions, spaceName) < 0) return QRV_ERROR;
    // Only a partitioned space goes with its table. One without partitions outlives the drop, and
    // creating it again would fail.
    isCreatedAgain = space.isPartitioned;
  } else if (space.isPartitioned && space.numberOfTables > 0) {
    // The new table goes elsewhere, into a partitioned space that already has a table. Such a
    // space has room for one only.
    return qrvpError(msg::tableSpaceHoldsTable, {table.schema, table.name, spaceName});
  }

  // Dropping a partitioned table removes its space as well, so it may be replaced only by a table
  // that is partitioned too and has a source for its partitioning. With QRV_PARTINFO_NONE as the
  // source, the old table is kept and an error returned.
  const bool keepsPartitioning = source != QRV_PARTINFO_NONE && table.isPartitioned;
  if (existing.isPartitioned && !keepsPartitioning)
    return qrvpError(msg::tableNotDroppedWithTableSpace,
                     {existing.schema, existing.name, spaceNameOf(existing)});
  return 0;
}
