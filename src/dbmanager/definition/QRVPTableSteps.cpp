// The steps of a table's creation where the dialects agree, or most of them, and the other statements on tables.
#include "QRVMessages.h"
#include "QRVPDbManager.h"
#include "QRVPList.h"
#include "QRVPOperation.h"

// ---- Checks -----------------------------------------------------------------------------------------------

short QRVPDbManager::checkOutputOption(QRV_OutputOption option, QRVPTableInfo &table,
                                       QRVPOutputCheck &output) {
  const QRVPOperation operation(ClassName, "checkOutputOption");
  // This trims the caller's own table, so the qualified name below and all later steps see the
  // same schema.
  table.schema.stripLeadingBlanks().stripTrailingBlanks();
  output = {};
  output.qualifiedName = asSQLIdentifier(table.schema, table.name);

  const bool appends = option == QRV_APPEND_TO_TABLE;
  // An append refuses only type 'V' here, while the other options insist on 'T'.
  if (appends && table.type == 'V')
    return operation.failWith(msg::viewTakesNoRows, {table.schema, table.name, "V"});
  if (!appends && table.type != 'T')  // traces the status twice: before the message and after it
    return operation.end(operation.rejectWith(msg::newObjectNotATable, {QRVString(table.type)}));

  short rc = 0;
  const QRVPTableInfo &existing = output.existing;
  output.exists = queryTable(rc, output.existing, table.name, table.schema, false);
  // When the name is free, create is still true from the reset above, so a status of 0 tells the
  // caller to go on.
  if (rc < 0 || !output.exists) return operation.end(rc);
  if (option == QRV_CREATE_NEW_TABLE)
    return operation.failWith(msg::outputTableExists, {output.qualifiedName, QRVString(existing.type)});
  if (appends && existing.type != 'V') {
    // With create false and status 0, createTable ends successfully without running any statement,
    // and the rows go to the table that is there.
    output.create = false;
    return operation.end(0);
  }
  // Only a view gets this far with the append option. Create and exists are both true then, so the
  // view is dropped before the CREATE TABLE.
  if (appends) {
    operation.trace(
        "Output data exists as a View.  Since the QRV_APPEND_TO_TABLE option was specified, we will drop the "
        "existing view and create a table.");
  }

  // A table space that the server made for the old table goes away with it.
  if (!ivDialect.supportsTablespaces) {
    if (table.ngName.isEmpty()) table.ngName = existing.ngName;
  } else if (table.tablespace.isEmpty() && existing.type == 'T' &&
             !isImplicitTableSpace(existing.database, existing.tablespace)) {
    // The old place is taken over only if the caller named no table space. The node group follows
    // the table space, even over one that the caller gave, whereas a database given by the caller
    // stays.
    table.tablespace = existing.tablespace;
    table.ngName = existing.ngName;
    if (table.database.isEmpty()) table.database = existing.database;
  }
  return operation.end(0);
}

short QRVPDbManager::checkTableSpace(const QRVPTableInfo &table, QRV_PARTITION_OPTION,
                                     const QRVPTableSpaceInfo &, const QRVPTableInfo &,
                                     QRVPTableSpaceInfo &space) {
  const QRVPOperation operation(ClassName, "checkTableSpace");
  short rc = 0;
  // Ends here if the table space was found or the query failed; what follows deals only with one
  // that is missing.
  if (queryTableSpace(rc, space, table.tablespace, table.database, false) || rc < 0) return operation.end(rc);
  if (!ivDialect.supportsJointrex)
    return operation.failWith(msg::tableSpaceNotFound, {asSQLIdentifier(table.tablespace)});
  operation.trace("Tablespace does not exist. Processing is not stopped, because maybe Jointrex is used");
  return operation.end(0);
}

void QRVPDbManager::checkPartExisting(QRV_PARTINFO_SRC &source, QRVPIndexInfo &key,
                                      const QRVPOutputCheck &output, const Names &columns,
                                      const QRVPTableSpaceInfo &space) {
  // The order matters: isPartitioningKeyOK reads the old table's key into key, which
  // isPartitioningInfoOK then checks against the table space. A key that was offered earlier has
  // set source and so wins. After a failed check key may hold a rejected one, which chooseKey
  // clears.
  if (source == QRV_PARTINFO_NONE && output.exists &&
      isPartitioningKeyOK(output.existing, columns, key, false) && isPartitioningInfoOK(key, space)) {
    source = QRV_PARTINFO_EXISTING_TABLE;
  }
  QRVPOperation(ClassName, "checkPartExisting").end(0);
}

// Without a key the server may choose one itself, but not for a single node.
short QRVPDbManager::checkPartDefault(QRVPTableInfo &table, QRV_PARTINFO_SRC source,
                                      const QRVPTableSpaceInfo &space) {
  const QRVPOperation operation(ClassName, "checkPartDefault");
  if (source != QRV_PARTINFO_NONE) return operation.end(0);
  // Clearing the flag also makes Creation::wantsKey false, so no partitioning index is created
  // later.
  if (!ivDialect.partitionedByDefault) {
    table.isPartitioned = false;
    table.numberOfPartitions = 0;
  } else if (ivDialect.supportsTablespaces && space.numberOfPartitions == 1) {
    // Only the flag changes here; the number of partitions stays as it was.
    table.isPartitioned = false;
  }
  return operation.end(0);
}

// ---- Statements -------------------------------------------------------------------------------------------

QRVString QRVPDbManager::getPKeyString(const QRVPIndexInfo &key) const {
  const QRVPOperation operation(ClassName, "getPKeyString");
  QRVString clause;
  if (!key.columns.empty()) {
    // Columns A and B give PARTITIONING KEY("A", "B" ), with a blank in front so that it can
    // follow other text of a statement. A key without columns gives an empty string.
    clause = " PARTITIONING KEY(" + qrvpNameList(key.columns) + " )";
    operation.trace("Partitioning key string:  ", clause);
  }
  operation.end(0);
  return clause;
}

short QRVPDbManager::executeCreateTable(const QRVString &statement, const QRVString &qualifiedName,
                                        const QRVString &remark) {
  // Neither statement commits, so a failing COMMENT lets the unit of work take back the new table
  // too.
  short rc = executeSql(statement, false);
  if (rc >= 0 && !remark.isEmpty())
    rc = executeSql("COMMENT ON TABLE " + qualifiedName + " IS " + asSQLConstant(remark), false);
  return QRVPOperation(ClassName, "executeCreateTable").end(rc);
}

short QRVPDbManager::internalDropTableView(const QRVPTableInfo &, QRV_PARTINFO_SRC,
                                           const QRVPTableInfo &existing, const QRVPTableSpaceInfo &) {
  // Where the dialect needs the commit, a later rollback cannot bring the old table back. That is
  // why dropExisting makes its additional checks before it calls this.
  const short rc = dropTableView(existing, ivDialect.requiresCommitAfterDrop);
  return QRVPOperation(ClassName, "internalDropTableView").end(rc);
}

short QRVPDbManager::dropTableView(const QRVPTableInfo &object, bool commit) {
  return dropByName({ClassName, "dropTableView"}, object, commit);
}

short QRVPDbManager::dropByName(const QRVPOperation &operation, const QRVPTableInfo &object, bool commit) {
  const QRVString name = asSQLIdentifier(object.schema, object.name);
  // The type decides the wording of the statement, so any other type is refused before SQL is
  // sent.
  if (object.type != 'T' && object.type != 'V')
    return operation.rejectWith(msg::objectCannotBeDropped, {name, QRVString(object.type)});
  return operation.end(executeSql((object.type == 'T' ? "DROP TABLE " : "DROP VIEW ") + name, commit));
}

short QRVPDbManager::activateNotLoggedInitially(const QRVPTableInfo &table) {
  const QRVPOperation operation(ClassName, "activateNotLoggedInitially");
  if (!ivDialect.supportsActivateNLI) {
    return qrvpError(
        msg::managerError,
        operation.because("The ACTIVATE NOT LOGGED INITIALLY clause is not supported by this Db Manager."));
  }
  if (table.type != 'T') return operation.rejectWith(msg::newObjectNotATable, {QRVString(table.type)});
  const QRVString name = asSQLIdentifier(table.schema, table.name);
  // Not committed, because in Db2 the setting lasts only for the current unit of work: a commit
  // here would end it before any rows are written.
  return operation.end(executeSql("ALTER TABLE " + name + " ACTIVATE NOT LOGGED INITIALLY", false));
}
