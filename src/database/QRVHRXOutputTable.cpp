// A table that is to receive rows. The database manager sends the statements; here it is decided what the new table
// takes from the one that it is based on:
//
//   based on a table ...      place and partitioning key                       indexes
//   in the same database      the manager looks them up                        those that its columns allow
//   in another database       read there, else the key of the replaced table   all, if it has none yet
//   or on none                those of the replaced table                      its own list, likewise
#include <strings.h>

#include <algorithm>

#include "QRVDatabaseTrace.h"
#include "QRVHRXDataCursorCS.h"
#include "QRVMessages.h"
#include "QRVPOperation.h"

namespace {

QRV_PARTITION_OPTION byKeyIf(bool hasKey) {
  return hasKey ? QRV_PARTITION_BY_KEY : QRV_PARTITION_NONE;
}

// Where the records come from, below all filters; null when that is no table.
const QRVHRXTableDescr *tableOf(const QRVDataInput &input) {
  const QRVDataInput *source = &input;
  while (const QRVDataInput *lower = source->getLowerLevelInput()) source = lower;
  const auto *cursor = dynamic_cast<const QRVHRXDataCursorCS *>(source);
  return cursor ? cursor->getTableDescr() : nullptr;
}

}  // namespace

// ---- The table --------------------------------------------------------------------------------------------

bool QRVHRXTableDescr::createTablePDb(QRVHRXTableDescr &basedOn) {
  QRVPTableInfo table = beginCreation();
  const short rc =
      isInDatabaseOf(basedOn) ? createLikeNeighbour(table, basedOn) : createLikeForeign(table, basedOn);
  return endCreation(table, rc);
}

bool QRVHRXTableDescr::createTablePDb(const QRVDataInput &input) {
  QRVPTableInfo table = beginCreation();
  const QRVHRXTableDescr *source = tableOf(input);
  if (source && checkKeepsSource(*source) < 0) return endCreation(table, QRV_ERROR);
  Names fields;
  for (const QRVField *field : input.getFields()) fields.push_back(field->getName());
  const QRV_PARTITION_OPTION partitioning = byKeyIf(exists() && outPartKeyInInputTable(fields));
  const short rc = manager().createTable(table, ivColumns, outputOption(), partitioning, "", commits());
  return endCreation(table, rc);
}

QRVPTableInfo QRVHRXTableDescr::beginCreation() {
  qrvTraceStep("Begin QRVHRXTableDescr::createTablePDb");
  ivCatalog.clear();
  return {.name = ivTable,
          .schema = ivSchema,
          .type = 'T',
          .tablespace = ivCreateTableSpace,
          .database = ivCreateDatabase};
}

// The rows that follow need no log, up to the next commit.
bool QRVHRXTableDescr::endCreation(const QRVPTableInfo &table, short rc) {
  if (rc >= 0 && manager().dialect().supportsActivateNLI) rc = manager().activateNotLoggedInitially(table);
  qrvTraceStep("End QRVHRXTableDescr::createTablePDb, returncode: ");
  qrvTraceStep(rc);
  return rc >= 0;
}

// False also when the catalog cannot tell: the creation asks again, and fails then.
bool QRVHRXTableDescr::exists() {
  short rc = 0;
  return manager().queryTable(rc, ivTable, ivSchema, false);
}

// A table must not replace the one that its records come from. The manager checks that only where it is told
// of both tables.
short QRVHRXTableDescr::checkKeepsSource(const QRVHRXTableDescr &source) {
  const bool isSameDatabase =
      strcasecmp(ivDatabase.dbName().c_str(), source.ivDatabase.dbName().c_str()) == 0;
  if (!isSameDatabase || sqlName() != source.sqlName()) return 0;
  bool exists = false;
  if (!getTableInfo(exists)) return QRV_ERROR;
  const bool isKept = !exists || (ivAppend && tableType() == 'T');
  return isKept ? short{0} : qrvpError(msg::outputTableExists, {sqlName(), QRVString(tableType())});
}

short QRVHRXTableDescr::defineColumns(QRVPDbManager::Columns &definitions) {
  for (const QRVHRXColumnDescr &column : ivColumns)
    if (manager().asColumnInfo(definitions.emplace_back(), column) < 0) return QRV_ERROR;
  return 0;
}

short QRVHRXTableDescr::createLikeNeighbour(QRVPTableInfo &table, const QRVHRXTableDescr &basedOn) {
  QRVPDbManager::Columns columns;
  if (defineColumns(columns) < 0) return QRV_ERROR;
  return manager().createTable(table, columns, basedOn.ivSchema, basedOn.ivTable, outputOption(),
                               QRV_PARTITION_BY_KEY, "", commits());
}

short QRVHRXTableDescr::createLikeForeign(QRVPTableInfo &table, QRVHRXTableDescr &basedOn) {
  QRVPDbManager::Columns columns;
  if (defineColumns(columns) < 0 || checkKeepsSource(basedOn) < 0) return QRV_ERROR;

  short rc = 0;
  QRVPDbManager &foreign = basedOn.manager();
  QRVPTableInfo model;
  const bool isFound = foreign.queryTable(rc, model, basedOn.ivTable, basedOn.ivSchema, false);
  if (rc < 0) return rc;
  if (!isFound) return qrvpError(msg::tableNotInCatalog, {basedOn.ivSchema, basedOn.ivTable});
  QRVPTableSpaceInfo space;
  space.name = model.tablespace;
  space.database = model.database;

  QRVPIndexInfo key;
  bool hasKey = false;
  if (manager().dialect().supportsPartitioning) {
    const bool bringsKey = foreign.dialect().supportsPartitioning && model.isPartitioned;
    if (bringsKey && foreign.getPartitioningKey(model, key, false) < 0) return QRV_ERROR;
    hasKey = bringsKey || (exists() && outPartKeyInInputTable(basedOn.ivColumns));
  }
  return manager().createTable(table, columns, key, space, outputOption(), byKeyIf(hasKey), "", commits());
}

// ---- Its indexes ------------------------------------------------------------------------------------------

bool QRVHRXTableDescr::createIndexPDb(QRVHRXTableDescr *basedOn) {
  qrvTraceStep("QRVHRXTableDescr::createIndexPDb begin.");
  const bool done = copyIndexes(basedOn);
  qrvTraceStep("QRVHRXTableDescr::createIndexPDb end ");
  return done;
}

bool QRVHRXTableDescr::copyIndexes(QRVHRXTableDescr *basedOn) {
  short rc = 0;
  QRVPTableInfo table;
  if (!manager().queryTable(rc, table, ivTable, ivSchema, false)) return rc >= 0;
  if (basedOn && isInDatabaseOf(*basedOn)) {
    return manager().alterTable(table, namesOf(ivColumns), basedOn->ivSchema, basedOn->ivTable,
                                outputOption(), commits()) == 0;
  }

  QRVPDbManager::Indexes indexes;
  if (manager().getIndexes(indexes, ivTable, ivSchema, false) < 0) return false;
  if (!indexes.empty()) return true;
  if (!basedOn) return createIndexes(table, ivIndexes);
  return basedOn->manager().getIndexes(indexes, basedOn->ivTable, basedOn->ivSchema, false) >= 0 &&
         createIndexes(table, std::move(indexes));
}

// Tries every index. When the server refuses one, the rollback undoes those that were created before it.
bool QRVHRXTableDescr::createIndexes(const QRVPTableInfo &table, QRVPDbManager::Indexes indexes) {
  bool done = true;
  Names taken;
  for (QRVPIndexInfo &index : indexes) {
    if (manager().createIndex(table, index, taken) >= 0) continue;
    // A table is of use without its indexes: the warning takes the place of the error.
    if (QRVMsg *messaging = QRVMsg::getInstance()) messaging->itolerateError();
    QRVMsg::exception(QRV_WARNING, QRV_DATA_ACCESS, msg::indexNotCreated, {index.name, ivSchema, ivTable});
    done = false;
  }
  return done;
}

// ---- Appending --------------------------------------------------------------------------------------------

bool QRVHRXTableDescr::checkForAppend() {
  QRVPDbManager::Columns existing;
  if (manager().getColumnDefs(existing, ivTable, ivSchema, false) < 0) return false;
  if (existing.size() < ivColumns.size()) {
    QRVMsg::exception(QRV_ERROR, QRV_DATA_ACCESS, msg::tooFewColumnsToAppend, {ivSchema, ivTable});
    return false;
  }
  for (const QRVHRXColumnDescr &column : ivColumns) {
    if (std::ranges::find(existing, column.name, &QRVPColumnInfo::name) != existing.end()) continue;
    QRVMsg::exception(QRV_ERROR, QRV_DATA_ACCESS, msg::noColumnToAppendTo, {column.name, ivSchema, ivTable});
    return false;
  }
  for (const QRVPColumnInfo &column : existing) {
    if (column.isNullable ||
        std::ranges::find(ivColumns, column.name, &QRVHRXColumnDescr::name) != ivColumns.end())
      continue;
    QRVMsg::exception(QRV_ERROR, QRV_DATA_ACCESS, msg::unfilledColumnNotNullable,
                      {column.name, ivSchema, ivTable});
    return false;
  }
  return true;
}
