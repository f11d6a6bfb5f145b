// The creation of indexes, one by one or as copies of those of another table. An index lies in the schema of
// its table; a primary key is a unique index that ALTER TABLE then declares to be one.
#include "QRVMessages.h"
#include "QRVPDbManager.h"
#include "QRVPList.h"
#include "QRVPOperation.h"
#include "QRVPUnitOfWork.h"

namespace {

bool isTaken(const QRVPDbManager::Names &taken, const QRVString &name) {
  return std::ranges::find(taken, name) != taken.end();
}

QRVString withOrdering(const QRVPIndexColumnInfo &column) {
  return asSQLIdentifier(column.name) + " " + column.ordering;
}

}  // namespace

void QRVPDbManager::createUniqueName(const Names &taken, QRVString &name) {
  // Every server takes names of 18 characters. A longer name comes from a server that takes longer ones.
  constexpr size_t allowedLength = 18;
  const QRVPOperation operation(ClassName, "createUniqueName");
  operation.trace("Input parameters:\n  Initial name   : ", name);
  const QRVString wanted = name;
  const size_t length = wanted.asUTF16().size();
  int number = 0;
  do {
    const QRVString suffix = "_" + QRVString::fromInt(++number);
    const size_t kept = std::min(length, std::max(length, allowedLength) - suffix.length());
    name = wanted.substr(0, static_cast<unsigned int>(kept)) + suffix;
  } while (isTaken(taken, name));
  operation.trace("Output parameters:\n  Generated unique name : ", name);
}

QRVString QRVPDbManager::alterTableStmt(const QRVString &qualifiedName,
                                        const std::vector<QRVPIndexColumnInfo> &key) const {
  return "ALTER TABLE " + qualifiedName + " " + ivDialect.addPrimaryKeyString + " (" + qrvpNameList(key) +
         ")";
}

short QRVPDbManager::createIndex(const QRVPTableInfo &table, QRVPIndexInfo &index, Names &taken) {
  return internalCreateIndex(table, index, QRV_INDEX_AS_DESCRIBED, taken);
}

short QRVPDbManager::internalCreateIndex(const QRVPTableInfo &table, QRVPIndexInfo &index,
                                         QRV_INDEX_OPTION option, Names &taken) {
  const QRVPOperation operation(ClassName, "internalCreateIndex");
  if (taken.empty()) getIndexNames(taken, table.schema, false);  // without them the server tells of a clash
  if (isTaken(taken, index.name)) createUniqueName(taken, index.name);
  taken.push_back(index.name);
  if (index.columns.empty())
    return operation.failWith(msg::indexDefinitionNotValid, {index.name, table.schema, table.name});

  std::vector<QRVPIndexColumnInfo> key = index.columns;
  std::erase_if(key, std::mem_fn(&QRVPIndexColumnInfo::isIncluded));
  const bool isPlain = option == QRV_INDEX_PLAIN;
  const QRVString tableName = asSQLIdentifier(table.schema, table.name);
  QRVString statement = (index.isUnique && !isPlain ? "CREATE UNIQUE INDEX " : "CREATE INDEX ") +
                        asSQLIdentifier(table.schema, index.name) + " ON " + tableName + " (" +
                        qrvpList(key, withOrdering) + ")";
  short rc = addCreateIndexInfo(table, index, statement);
  if (rc >= 0) rc = executeSql(statement, false);
  if (rc >= 0 && index.isPrimaryKey && !isPlain) rc = executeSql(alterTableStmt(tableName, key), false);
  return operation.end(rc);
}

short QRVPDbManager::alterTable(QRVPTableInfo &table, const Names &columns, const QRVString &basedOnSchema,
                                const QRVString &basedOnName, QRV_OutputOption option, bool commit) {
  const QRVPOperation operation(ClassName, "alterTable");
  // A table that rows are appended to keeps the indexes that it has.
  if (option == QRV_APPEND_TO_TABLE) return operation.end(commit ? doCommit() : short{0});
  table.schema.stripLeadingBlanks().stripTrailingBlanks();

  QRVPUnitOfWork work(*this);
  Indexes indexes;
  Names taken;
  QRVString lastName = "unknown";
  bool isCopied = getIndexes(indexes, basedOnName, basedOnSchema, false) >= 0;
  for (auto index = indexes.begin(); isCopied && index != indexes.end(); ++index) {
    if (index->isPartitioned && table.isPartitioned) continue;  // that came with the partitioning key
    if (!columns.empty() && !index->fits(columns)) continue;
    isCopied = internalCreateIndex(table, *index, QRV_INDEX_COPIED, taken) >= 0;
    lastName = index->name;
  }
  const short rc = work.end(isCopied ? 0 : QRV_ERROR, commit);
  if (isCopied) return operation.end(rc);

  // A table is of use without its indexes: the warning takes the place of the error.
  if (QRVMsg *messaging = QRVMsg::getInstance()) messaging->itolerateError();
  return operation.end(qrvpWarning(msg::indexNotCreated, {lastName, table.schema, table.name}));
}
