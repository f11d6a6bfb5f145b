// The creation of a table. Its three forms differ in where columns, place and partitioning key come from, and
// share the rest:
//
//   1. the output option   is there a table of that name, and what becomes of it?
//   2. the table space     which one, and is it partitioned?
//   3. the key             the one that is offered, else that of the replaced table, else the server's choice
//   4. the statements      DROP, CREATE TABLE, COMMENT, the partitioning index, other indexes
//   5. commit or rollback
//
// A failure of the first two steps leaves the unit of work alone; any later one rolls it back. Nothing is
// dropped before all has been checked that can be.
#include <iomanip>

#include "QRVHRXColumnDescr.h"
#include "QRVMessages.h"
#include "QRVPDbManager.h"
#include "QRVPList.h"
#include "QRVPOperation.h"
#include "QRVPUnitOfWork.h"

namespace {

using Columns = QRVPDbManager::Columns;

constexpr QRVPOperation creating(QRVPDbManager::ClassName, "createTable");

// ---- The trace --------------------------------------------------------------------------------------------

using Values = std::vector<std::pair<std::string_view, QRVString>>;  // with their labels

// A record for each value; they stand below each other.
void traceValues(const char *heading, const Values &values) {
  size_t width = 0;
  for (const auto &[label, value] : values) width = std::max(width, label.size());
  creating.trace(heading);
  for (const auto &[label, value] : values)
    creating.trace("  ", std::left, std::setw(static_cast<int>(width)), label, " = ", value);
}

void traceOutput(const QRVPTableInfo &table) {
  traceValues("Output parameters:",
              {{"aNewTable.schema", table.schema},
               {"aNewTable.name", table.name},
               {"aNewTable.database", table.database},
               {"aNewTable.tablespace", table.tablespace},
               {"aNewTable.ngName", table.ngName},
               {"aNewTable.isPartitioned", QRVString::fromInt(table.isPartitioned)},
               {"aNewTable.numberOfPartitions", QRVString::fromInt(table.numberOfPartitions)}});
}

// "< A B >"
QRVString tracedKey(const QRVPIndexInfo &key) {
  QRVString text = "< ";
  for (const QRVPIndexColumnInfo &column : key.columns) text.append(column.name + " ");
  return text + ">";
}

// ---- The creation -----------------------------------------------------------------------------------------

// For the server, names that differ only in blanks at their end are the same.
bool hasOneTwice(QRVPDbManager::Names names) {
  for (QRVString &name : names) name.stripTrailingBlanks();
  std::ranges::sort(names);
  return std::ranges::adjacent_find(names) != names.end();
}

bool isSameObject(const QRVPTableInfo &one, const QRVPTableInfo &other) {
  return asSQLIdentifier(one.schema, one.name) == asSQLIdentifier(other.schema, other.name);
}

class Creation {
public:
  Creation(QRVPDbManager &manager, QRVPTableInfo &table, QRV_OutputOption outputOption,
           QRV_PARTITION_OPTION partitionOption, const QRVString &remark, bool commit)
      : ivManager(manager),
        ivDialect(manager.dialect()),
        ivTable(table),
        ivOutputOption(outputOption),
        ivPartitionOption(partitionOption),
        ivRemark(remark),
        ivCommit(commit) {}

  void traceInput(size_t nbColumns, const Values &ofTheForm = {}) const;

  // False when there is nothing to create, with the status of the whole creation.
  bool checkOutputOption(short &rc);
  const QRVPOutputCheck &output() const { return ivOutput; }
  void setColumns(Columns columns);
  short chooseTableSpace(const QRVPTableSpaceInfo &basedOnSpace, const QRVPTableInfo &basedOn);

  bool wantsKey() const { return ivPartitionOption != QRV_PARTITION_NONE && ivTable.isPartitioned; }
  void offerKey(const QRVPIndexInfo &key);
  void offerKeyOf(const QRVPTableInfo &basedOn);

  // The steps 3 to 5. The new table gets the indexes of the other one, if there is one.
  short complete(const QRVPTableInfo *indexesOf = nullptr);

private:
  short chooseKey();
  short buildStatement(QRVString &statement);
  short dropExisting();
  short runStatements(const QRVPTableInfo *indexesOf);
  short readPlace();

  QRVPDbManager &ivManager;
  const QRVPDbDialect &ivDialect;
  QRVPTableInfo &ivTable;
  const QRV_OutputOption ivOutputOption;
  const QRV_PARTITION_OPTION ivPartitionOption;
  const QRVString &ivRemark;
  const bool ivCommit;

  QRVPOutputCheck ivOutput;
  Columns ivColumns;
  QRVPDbManager::Names ivColumnNames;
  QRVPTableSpaceInfo ivSpace;
  QRVPIndexInfo ivKey;
  QRV_PARTINFO_SRC ivKeySource = QRV_PARTINFO_NONE;
};

void Creation::traceInput(size_t nbColumns, const Values &ofTheForm) const {
  if (!QRVPOperation::isTraced()) return;
  Values input = {{"aNewTable.schema", ivTable.schema},
                  {"aNewTable.name", ivTable.name},
                  {"aNewTable.type", QRVString(ivTable.type)},
                  {"aNewTable.database", ivTable.database},
                  {"aNewTable.tablespace", ivTable.tablespace},
                  {"aNewTable.ngName", ivTable.ngName},
                  {"aNewTableColList count", std::to_string(nbColumns)}};
  input.insert(input.end(), ofTheForm.begin(), ofTheForm.end());
  input.insert(input.end(), {{"Output option", QRVString::fromInt(ivOutputOption)},
                             {"Partitioning option", QRVString::fromInt(ivPartitionOption)},
                             {"New table's remark", ivRemark},
                             {"Commit", QRVString::fromInt(ivCommit)}});
  traceValues("Input parameters:", input);
}

bool Creation::checkOutputOption(short &rc) {
  ivTable.isPartitioned = false;
  ivTable.numberOfPartitions = 0;
  rc = ivManager.checkOutputOption(ivOutputOption, ivTable, ivOutput);
  return rc >= 0 && ivOutput.create;
}

void Creation::setColumns(Columns columns) {
  ivColumns = std::move(columns);
  for (const QRVPColumnInfo &column : ivColumns) ivColumnNames.push_back(column.name);
}

short Creation::chooseTableSpace(const QRVPTableSpaceInfo &basedOnSpace, const QRVPTableInfo &basedOn) {
  if (!ivDialect.supportsTablespaces) {
    ivTable.isPartitioned = ivDialect.supportsNodeGroups;
  } else if (!ivTable.tablespace.isEmpty()) {
    if (ivManager.checkTableSpace(ivTable, ivPartitionOption, basedOnSpace, basedOn, ivSpace) < 0)
      return QRV_ERROR;
    ivTable.isPartitioned = ivSpace.isPartitioned;
    if (ivSpace.isPartitioned) ivTable.numberOfPartitions = ivSpace.numberOfPartitions;
  }
  return 0;
}

void Creation::offerKey(const QRVPIndexInfo &key) {
  if (key.columns.empty() || !key.fits(ivColumnNames) || !ivManager.isPartitioningInfoOK(key, ivSpace))
    return;
  ivKey = key;
  ivKeySource = QRV_PARTINFO_BASED_ON_TABLE;
}

void Creation::offerKeyOf(const QRVPTableInfo &basedOn) {
  creating.trace("Check the 'based on' table's partitioning key.");
  QRVPIndexInfo key;
  if (ivManager.isPartitioningKeyOK(basedOn, ivColumnNames, key, false)) offerKey(key);
}

short Creation::complete(const QRVPTableInfo *indexesOf) {
  QRVPUnitOfWork work(ivManager);
  short rc = chooseKey();
  if (rc >= 0) rc = runStatements(indexesOf);
  if (rc >= 0) rc = readPlace();
  rc = work.end(rc, ivCommit);

  // The table is committed: a lack of memory for the trace must not fail the creation now.
  if (QRVPOperation::isTraced()) qrvCleanUp([this] { traceOutput(ivTable); });
  return rc;
}

short Creation::chooseKey() {
  if (wantsKey()) ivManager.checkPartExisting(ivKeySource, ivKey, ivOutput, ivColumnNames, ivSpace);
  if (ivKeySource == QRV_PARTINFO_NONE) ivKey = {};  // it may hold one that was looked at and does not fit
  return ivTable.isPartitioned ? ivManager.checkPartDefault(ivTable, ivKeySource, ivSpace) : short{0};
}

short Creation::buildStatement(QRVString &statement) {
  if (ivColumns.empty()) return qrvpError(msg::newTableWithoutColumns, {ivTable.schema, ivTable.name});
  if (std::ranges::any_of(ivColumns, &QRVPColumnInfo::lacksType))
    return qrvpError(msg::managerError, creating.because("The column's data type cannot be determined."));
  statement = "CREATE TABLE " + ivOutput.qualifiedName + " (" +
              qrvpList(ivColumns, &QRVPColumnInfo::definition) + ")";
  return ivManager.addCreateTableInfo(statement, ivTable, ivKey, ivPartitionOption);
}

short Creation::dropExisting() {
  // Where there is no way back, it must be known now that the server can take the columns, and that the partitioning
  // index can be worded.
  if (ivDialect.requiresCommitAfterDrop) {
    if (hasOneTwice(ivColumnNames))
      return qrvpError(msg::managerError, creating.because("Two columns have the same name."));
    QRVString clauses;
    if (wantsKey() && ivManager.addCreateIndexInfo(ivTable, ivKey, clauses) < 0) return QRV_ERROR;
  }
  return ivManager.internalDropTableView(ivTable, ivKeySource, ivOutput.existing, ivSpace);
}

short Creation::runStatements(const QRVPTableInfo *indexesOf) {
  QRVString statement;
  if (buildStatement(statement) < 0) return QRV_ERROR;
  if (ivOutput.exists && dropExisting() < 0) return QRV_ERROR;
  if (ivManager.executeCreateTable(statement, ivOutput.qualifiedName, ivRemark) < 0) return QRV_ERROR;

  const bool isPlain = ivPartitionOption == QRV_PARTITION_BY_KEY_PLAIN_INDEX;
  if (wantsKey() &&
      ivManager.createPartitioningKey(ivTable, ivKey, isPlain ? QRV_INDEX_PLAIN : QRV_INDEX_AS_DESCRIBED) < 0)
    return QRV_ERROR;
  if (!indexesOf) return 0;
  // An index that fails is a mere warning to alterTable, but its rollback has taken the table with it.
  const short rc = ivManager.alterTable(ivTable, ivColumnNames, indexesOf->schema, indexesOf->name,
                                        QRV_CREATE_NEW_TABLE, false);
  return rc == 0 ? 0 : QRV_ERROR;
}

// Asks where the new table lies, if the server has chosen that.
short Creation::readPlace() {
  short rc = ivTable.schema.isEmpty() ? ivManager.getCurrentUser(ivTable.schema) : short{0};
  if (rc < 0) return rc;
  if ((ivDialect.supportsTablespaces && ivTable.tablespace.isEmpty()) ||
      (ivDialect.supportsDatabases && ivTable.database.isEmpty()) ||
      (ivDialect.supportsNodeGroups && ivTable.ngName.isEmpty())) {
    ivManager.queryTable(rc, ivTable, ivTable.name, ivTable.schema, false);
  }
  return rc;
}

}  // namespace

short QRVPDbManager::createTable(QRVPTableInfo &table, const Columns &columns, const QRVString &basedOnSchema,
                                 const QRVString &basedOnName, QRV_OutputOption outputOption,
                                 QRV_PARTITION_OPTION partitionOption, const QRVString &remark, bool commit) {
  const QRVPOperation operation(ClassName, "createTable using 'based on' table");
  Creation creation(*this, table, outputOption, partitionOption, remark, commit);
  creation.traceInput(columns.size(),
                      {{"aBasedOnTableSchema", basedOnSchema}, {"aBasedOnTableName", basedOnName}});

  short rc = 0;
  if (!creation.checkOutputOption(rc)) return operation.end(rc);
  QRVPTableInfo basedOn;
  const bool isFound = queryTable(rc, basedOn, basedOnName, basedOnSchema, false);
  if (rc < 0) return operation.end(rc);
  if (!isFound) return operation.failWith(msg::tableNotInCatalog, {basedOnSchema, basedOnName});
  // A table must not replace the one that it is based on, whose rows it is to receive.
  if (const QRVPOutputCheck &output = creation.output();
      output.exists && isSameObject(output.existing, basedOn))
    return operation.failWith(msg::outputTableExists, {output.qualifiedName, QRVString(basedOn.type)});

  creation.setColumns(columns);
  if (collocate(table, basedOn) < 0 || creation.chooseTableSpace({}, basedOn) < 0)
    return operation.end(QRV_ERROR);
  if (creation.wantsKey()) creation.offerKeyOf(basedOn);
  rc = creation.complete(outputOption == QRV_APPEND_TO_TABLE ? &basedOn : nullptr);
  return QRVPOperation(ClassName, "createTable using based on table").end(rc);
}

short QRVPDbManager::createTable(QRVPTableInfo &table, const Columns &columns, const QRVPIndexInfo &key,
                                 const QRVPTableSpaceInfo &basedOnSpace, QRV_OutputOption outputOption,
                                 QRV_PARTITION_OPTION partitionOption, const QRVString &remark, bool commit) {
  const QRVPOperation operation(ClassName, "createTable using 'based on' table space");
  Creation creation(*this, table, outputOption, partitionOption, remark, commit);
  creation.traceInput(columns.size(), {{"aPartitioningKey", tracedKey(key)},
                                       {"aBasedOnTableSpace.database", basedOnSpace.database},
                                       {"aBasedOnTableSpace.name", basedOnSpace.name}});

  short rc = 0;
  if (!creation.checkOutputOption(rc)) return operation.end(rc);
  creation.setColumns(columns);
  if (creation.chooseTableSpace(basedOnSpace, {}) < 0) return operation.end(QRV_ERROR);
  if (creation.wantsKey()) creation.offerKey(key);
  return operation.end(creation.complete());
}

short QRVPDbManager::createTable(QRVPTableInfo &table, std::span<const QRVHRXColumnDescr> descriptions,
                                 QRV_OutputOption outputOption, QRV_PARTITION_OPTION partitionOption,
                                 const QRVString &remark, bool commit) {
  const QRVPOperation operation(ClassName, "createTable with NO based on information");
  Creation creation(*this, table, outputOption, partitionOption, remark, commit);
  creation.traceInput(descriptions.size());

  short rc = 0;
  if (!creation.checkOutputOption(rc)) return operation.end(rc);
  Columns columns;
  for (const QRVHRXColumnDescr &description : descriptions)
    if (asColumnInfo(columns.emplace_back(), description) < 0) return operation.end(QRV_ERROR);
  creation.setColumns(std::move(columns));
  if (creation.chooseTableSpace({}, creation.output().existing) < 0) return operation.end(QRV_ERROR);
  return operation.end(creation.complete());
}
