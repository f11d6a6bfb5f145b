// What the catalog tells of where rows lie. A table lies in a table space, which is spread over the nodes of a
// node group or divided into partitions; the table's partitioning key decides the place of each row.
#include "QRVMessages.h"
#include "QRVPCatalogReader.h"
#include "QRVPDbManager.h"
#include "QRVPOperation.h"
#include "QRVSqlName.h"

namespace {

constexpr const char *notAllocated = "Failed to allocate the SQL statement!";
constexpr const char *notExecuted = "Select statment execution failed!";

constexpr QRVPCatalogReader spaceReader = {"queryTableSpaceUsingQuery for non-ZYV-platform"};
// It takes its label from spaceReader, so the two queries about a table space keep one label if
// the text changes.
constexpr QRVPCatalogReader partitionReader = {spaceReader.label, nullptr, nullptr, nullptr};
constexpr QRVPCatalogReader groupReader = {.label = "getNGNameUsingQuery for non-ZYV-platform",
                                           .notFetched = "No data was fetched."};
constexpr QRVPCatalogReader nodeReader = {"getNodesUsingQuery for non-ZYV-platform", notAllocated,
                                          notExecuted, nullptr};
constexpr QRVPCatalogReader keyReader = {"getPartitioningKeyUsingQuery for non-ZYV-platform", notAllocated,
                                         notExecuted, nullptr};

}  // namespace

// ---- Table spaces -----------------------------------------------------------------------------------------

bool QRVPDbManager::queryTableSpace(short &rc, QRVPTableSpaceInfo &space, QRVString name, QRVString database,
                                    bool commit) {
  // The reset comes first so that nothing of an earlier answer survives. If the query fails, space
  // holds just the name and database asked for, with defaults in the rest.
  space = {};
  space.name = std::move(name);
  space.database = database;
  // The default goes only into the statement. space.database was set before it and so stays empty
  // for an empty argument, until a catalog row names the database.
  if (database.isEmpty()) database = ivDialect.defaultDatabase;
  const auto statement = statementFor(ivDialect.queries->sql4QueryTableSpace, {database, space.name});
  // The error is preset because the next line skips the query when there is no statement, and then
  // nothing else would set rc.
  rc = QRV_ERROR;
  const bool exists = statement && queryTableSpaceUsingQuery(rc, space, *statement);
  // exists and rc answer different questions: false with a query result of 0 means that the
  // catalog was read and has no such table space, while true can come with an error from reading
  // the partitions.
  rc = endQuestion({ClassName, "queryTableSpace"}, rc, commit);
  return exists;
}

bool QRVPDbManager::queryTableSpaceUsingQuery(short &rc, QRVPTableSpaceInfo &space,
                                              const QRVString &statement) {
  // These are positions in the select list, counted from 1, so their order must match the columns
  // of sql4QueryTableSpace.
  enum Column { PARTITIONS = 1, TABLES, DATABASE, BUFFER_POOL, CLOSE_RULE, IMPLICIT };
  const auto rows = spaceReader.read(ivConnection, statement);
  rc = rows ? 0 : QRV_ERROR;
  if (!rows || rows->empty()) return false;

  const QRVPCatalogRow &row = rows->front();
  space.numberOfPartitions = row.number(PARTITIONS);
  // A count of 0 marks a table space without partitions, whose one part has the number 0. A count
  // of 4 means partitions 1 to 4, which readTableSpacePartitions checks against its own rows.
  space.isPartitioned = space.numberOfPartitions > 0;
  space.numberOfTables = row.number(TABLES);
  // A row of only two values ends here with rc 0. Its partitions are not read, and the list stays
  // empty from the reset in queryTableSpace.
  if (row.size() < DATABASE) return true;
  // An empty value keeps the database that was asked for. This has to be settled before the
  // partitions are read, since their query takes space.database.
  if (!row.value(DATABASE).empty()) space.database = row.text(DATABASE);
  space.bufferPool = row.text(BUFFER_POOL);
  space.closeRule = row.letter(CLOSE_RULE);
  space.isImplicit = row.letter(IMPLICIT) == 'Y';
  // A failure here changes rc but not the result, because the table space itself was found.
  rc = readTableSpacePartitions(space);
  return true;
}

// A table space has the one part 0, or its partitions from 1 on.
short QRVPDbManager::readTableSpacePartitions(QRVPTableSpaceInfo &space) {
  space.partitions.clear();
  partitionReader.trace("Getting the table space partition info.");
  const auto statement = statementFor(ivDialect.queries->sql4TableSpacePart, {space.database, space.name});
  const auto rows = statement ? partitionReader.read(ivConnection, *statement) : std::nullopt;
  if (!rows) return QRV_ERROR;
  // Unlike in the query for the table space, no rows are an error here: a table space that exists
  // has at least one part.
  if (rows->empty()) return qrvpError(msg::managerFoundNoData);

  const auto mismatch = [&](int32_t found) {
    return qrvpError(msg::partitionCountsDiffer,
                     {asSQLIdentifier(space.database, space.name), found, space.numberOfPartitions});
  };
  const QRVPPartInfo first = qrvpPartitionOf(rows->front());
  // The two queries must agree on whether there are partitions. With a count of 0 and a first
  // partition of 1, for example, this reports 1 found against 0 expected.
  if (space.isPartitioned != (first.partition != 0)) return mismatch(first.partition);
  if (!space.isPartitioned) {
    space.partitions = {first};
    return 0;
  }
  for (const QRVPCatalogRow &row : *rows) space.partitions.push_back(qrvpPartitionOf(row));
  // Only the last number is compared with the count, so the rows must come in ascending order of
  // partition. With a count of 4 and the rows 1, 2, 3, last is 3 and the mismatch is reported.
  const int32_t last = space.partitions.back().partition;
  return last == space.numberOfPartitions ? short{0} : mismatch(last);
}

// ---- Node groups ------------------------------------------------------------------------------------------

short QRVPDbManager::getNGName(QRVPTableInfo &table, bool commit) {
  const QRVPOperation operation(ClassName, "getNGName");
  // Both refusals return before a statement is built, and they bypass endQuestion, so commit has
  // no effect on them.
  if (!ivDialect.supportsNodeGroups)
    return operation.rejectWith(msg::managerError,
                                operation.because(QRVPCatalogQueries::common.sql4NGName.refusal));
  if (table.name.isEmpty())
    return operation.rejectWith(msg::managerError,
                                operation.because("Cannot find NGName without a table name!"));

  // It stays empty if no schema can be settled or no statement can be made. Both cases then end as
  // QRV_ERROR, still by way of endQuestion.
  std::optional<QRVString> statement;
  if (useDefaultSchema(table.schema) >= 0)
    statement = statementFor(ivDialect.queries->sql4NGName, {table.schema, table.name});
  return endQuestion(operation, statement ? getNGNameUsingQuery(table, *statement) : short{QRV_ERROR},
                     commit);
}

// Takes the node group from the first row. ngName is set only on success, so a failed read or an
// empty result leaves the old value in the table.
short QRVPDbManager::getNGNameUsingQuery(QRVPTableInfo &table, const QRVString &statement) {
  const auto rows = groupReader.read(ivConnection, statement);
  if (!rows) return QRV_ERROR;
  if (rows->empty()) {
    groupReader.trace(groupReader.notFetched);
    return qrvpError(msg::managerFoundNoData);
  }
  table.ngName = rows->front().text(1);
  return 0;
}

short QRVPDbManager::getNodes(const QRVString &nodeGroup, std::vector<QRVPNodeInfo> &nodes, bool commit) {
  const QRVPOperation operation(ClassName, "getNodes");
  if (!ivDialect.supportsNodeGroups)
    return operation.rejectWith(msg::managerError,
                                operation.because(QRVPCatalogQueries::common.sql4Nodes.refusal));
  if (nodeGroup.isEmpty())
    return operation.rejectWith(msg::managerError,
                                operation.because("Cannot find node names without a NODEGROUP name!"));

  // The list is cleared only after the checks, so a rejected call leaves the caller's nodes as
  // they were.
  nodes.clear();
  const auto statement = statementFor(ivDialect.queries->sql4Nodes, {nodeGroup});
  return endQuestion(operation, statement ? getNodesUsingQuery(nodes, *statement) : short{QRV_ERROR}, commit);
}

// Appends one node for each row and does not clear the list itself. The test for no data looks at
// the whole list, so the caller must pass it empty, as getNodes does.
short QRVPDbManager::getNodesUsingQuery(std::vector<QRVPNodeInfo> &nodes, const QRVString &statement) {
  const auto rows = nodeReader.read(ivConnection, statement);
  if (!rows) return QRV_ERROR;
  // The select list has the number first and the text second, while QRVPNodeInfo takes them the
  // other way round.
  for (const QRVPCatalogRow &row : *rows) nodes.push_back({row.text(2), row.number(1)});
  return nodes.empty() ? qrvpError(msg::managerFoundNoData) : short{0};
}

// ---- Partitioning keys ------------------------------------------------------------------------------------

const char *QRVPDbManager::whyNoPartitioningKey(const QRVPTableInfo &table) {
  // A null result means that nothing speaks against the query. The order decides the message: a
  // non-partitioned table without a name gets this first one.
  if (!table.isPartitioned) return "Partitioning keys cannot be queried non-partitioned tables.";
  return table.name.isEmpty() ? "Cannot find Partitioning Key without a table name!" : nullptr;
}

// Adds the key's columns in the order of the rows, behind those that the key already has. A key
// without columns is no error but gives 1, so callers have to tell negative, 0 and 1 apart.
short QRVPDbManager::getPartitioningKeyUsingQuery(QRVPIndexInfo &key, const QRVString &statement) {
  const auto rows = keyReader.read(ivConnection, statement);
  if (!rows) return QRV_ERROR;
  for (const QRVPCatalogRow &row : *rows) key.columns.push_back({row.text(1)});
  key.isPartitioned = !key.columns.empty();
  return key.isPartitioned ? 0 : 1;
}

// Compares the table's partitioning key with the given columns. A non-partitioned table gives
// false without a query, and so key stays untouched.
bool QRVPDbManager::isPartitioningKeyOK(const QRVPTableInfo &table, const Names &columns, QRVPIndexInfo &key,
                                        bool commit) {
  if (!table.isPartitioned) return false;
  const short rc =
      QRVPOperation(ClassName, "isPartitioningKeyOK").end(getPartitioningKey(table, key, commit));
  // A result of 1, for no key found, passes this test as well, and fits then decides on a key as
  // it was read.
  return rc >= 0 && key.fits(columns);
}

// The parameters have no names because none is read: the call is refused whatever is passed, and
// the output string is left unchanged.
short QRVPDbManager::getParallelWhereClause(const QRVPTableInfo &, const QRVString &, const QRVString &,
                                            int32_t, int32_t, QRVString &) {
  const QRVPOperation operation(ClassName, "getParallelWhereClause");
  return operation.rejectWith(msg::managerError,
                              operation.because("Parallel processing is not supported by this Db Manager."));
}
