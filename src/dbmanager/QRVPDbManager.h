// The database manager does what differs between the editions and releases of the server: it asks the catalog,
// creates, replaces and drops tables with their indexes, and words pieces of SQL. What differs as data is a
// row of QRVPDbDialect. What differs in behaviour is virtual here, for the workstation editions
// (QRVPDbMirelDovane) and the mainframe (QRVPDbZYV).
//
//   const auto manager = QRVPDbManager::create(connection, QRVPDbDialect::of(product, release));
//   std::vector<QRVPColumnInfo> columns;
//   QRVPTableInfo copy{.name = "COPY", .type = 'T'};
//   if (manager->getColumnDefs(columns, "SALES", "", false) >= 0)
//     manager->createTable(copy, columns, "", "SALES", QRV_REPLACE_TABLE, QRV_PARTITION_BY_KEY, "", true);
//
// All operations share these rules:
// - A status is 0, or -2 after a message has been raised.
// - Names are spelled as the catalog has them. An empty schema is that of the connected user.
// - `commit` ends the connection's unit of work, and a failed statement rolls it back. On the connection of a
//   routine's caller that is the caller's own work too.
#pragma once

#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "QRVHRXDatabaseDescr.h"
#include "QRVPCatalogInfo.h"
#include "QRVPDbDialect.h"
#include "QRVPOptions.h"

class QRVPOperation;
struct QRVHRXColumnDescr;
struct QRVPResultColumn;

class QRV_EXPORT QRVPDbManager {
public:
  static constexpr const char *ClassName = "QRVPDbManager";
  using Names = std::vector<QRVString>;
  using Columns = std::vector<QRVPColumnInfo>;
  using Indexes = std::vector<QRVPIndexInfo>;

  // Sets up the connection as the dialect wants it. Both must outlive the manager.
  static std::unique_ptr<QRVPDbManager> create(QRVHRXDatabaseDescr &connection, const QRVPDbDialect &dialect);
  virtual ~QRVPDbManager();
  QRVPDbManager(const QRVPDbManager &) = delete;
  QRVPDbManager &operator=(const QRVPDbManager &) = delete;

  const QRVPDbDialect &dialect() const { return ivDialect; }  // what the server can do
  QRVString asDebugInfo() const;                              // the same as a report

  // ---- Statements and units of work (QRVPDbManager.cpp) ---------------------------------------------------
  // Runs a statement that changes the database. It fails too when it finds no row to change.
  short executeSql(const QRVString &statement, bool commit);
  short doCommit();  // what it fails to commit stays pending: the row of its message may yet commit that
  short doRollback();
  // The schema of tables without one. The server is asked once.
  short getCurrentUser(QRVString &user);
  short updateCurrentUser();

  // ---- Pieces of SQL (columns/) ---------------------------------------------------------------------------
  // The value of a number is taken as it is: whoever calls this must know that it is one.
  virtual QRVString asSQLConstant(const QRVString &value, QRVP_SQL_DATA_TYPE type = QRVP_NONE) const;
  // An expression for a column of the type. But for texts, dates and times the value must be one already.
  virtual QRVString asCompatibleValue(const QRVString &value, QRVP_SQL_DATA_TYPE type) const;
  QRVString asCLIArgument(const QRVString &text) const { return text; }
  // The column in a select list, so that its values arrive as its field wants them.
  virtual QRVString asColumnExpression(const QRVHRXColumnDescr &column) const;

  // The definition of a column for CREATE TABLE: like a column that is mined, which fails for a type that the
  // server has no name for; like one of the catalog; like one of the result of a query.
  short asColumnInfo(QRVPColumnInfo &column, const QRVHRXColumnDescr &description) const;
  QRVPColumnInfo processSQLColumnInfo(const QRVPDeclaredColumn &declared) const;
  QRVPColumnInfo processSQLColumnInfoFromCLI(const QRVPResultColumn &described) const;
  short getResultColumnDefs(Columns &columns, const QRVString &query, bool commit);  // it is not run

  // ---- Tables and columns (catalog/QRVPReadTables.cpp) ----------------------------------------------------
  // Whether there is such a table or view. That there is none is no failure.
  bool queryTable(short &rc, QRVPTableInfo &table, QRVString name, QRVString schema, bool commit);
  bool queryTable(short &rc, const QRVString &name, const QRVString &schema, bool commit);
  short getColumnDefs(Columns &columns, const QRVString &table, QRVString schema, bool commit);
  short getColumnDef(QRVPColumnInfo &column, const QRVString &name, const QRVString &table, QRVString schema,
                     bool commit);
  short getColumnNames(Names &names, const QRVString &table, QRVString schema, bool commit);  // may be none

  // ---- Indexes (catalog/QRVPReadIndexes.cpp) --------------------------------------------------------------
  // An index whose columns cannot be made out is reported and left out.
  short getIndexes(Indexes &indexes, const QRVString &table, QRVString schema, bool commit);
  short getIndexNames(Names &names, QRVString schema, bool commit);  // on all tables of the schema
  // The primary key, or else the first unique index.
  bool queryCandidateKey(short &rc, QRVPIndexInfo &key, const QRVString &table, const QRVString &schema,
                         bool commit);
  // Reads the columns of an index from a text such as "+NAME-CITY". Those behind the unique ones are only
  // included. Returns 1 when the text has another number of columns.
  static short processIndexColNames(std::string_view text, int32_t count, const QRVString &table,
                                    QRVPIndexInfo &index, int32_t uniqueCount = -1);

  // ---- Table spaces, nodes and partitions (catalog/QRVPReadPlacement.cpp) ---------------------------------
  bool queryTableSpace(short &rc, QRVPTableSpaceInfo &space, QRVString name, QRVString database, bool commit);
  virtual bool isImplicitTableSpace(const QRVString & /*database*/, const QRVString & /*name*/) {
    return false;
  }
  short getNGName(QRVPTableInfo &table, bool commit);
  short getNodes(const QRVString &nodeGroup, std::vector<QRVPNodeInfo> &nodes, bool commit);  // those in use
  virtual short getPartitioningKey(const QRVPTableInfo &table, QRVPIndexInfo &key, bool commit) = 0;
  // Whether the table has a partitioning key, and a table with these columns can take it over.
  bool isPartitioningKeyOK(const QRVPTableInfo &table, const Names &columns, QRVPIndexInfo &key, bool commit);
  // Whether a table with that key can lie in the table space.
  virtual bool isPartitioningInfoOK(const QRVPIndexInfo &, const QRVPTableSpaceInfo &) const { return true; }
  // Several readers share a partitioned table: what one of them, counted from 0, appends to its SELECT. That
  // ends with the table, or with the condition whereClause, in parentheses if it has an OR. The column is any
  // one of the table.
  virtual short getParallelWhereClause(const QRVPTableInfo &table, const QRVString &column,
                                       const QRVString &whereClause, int32_t readers, int32_t reader,
                                       QRVString &clause);

  // ---- The steps of those questions -----------------------------------------------------------------------
  // A query of the dialect with these arguments; nothing when the dialect refuses it.
  std::optional<QRVString> statementFor(const QRVPCatalogQuery &query,
                                        std::initializer_list<QRVString> arguments);
  // Each runs a statement with the columns that QRVPCatalogQueries tells, and adds its rows to the records.
  bool queryTableUsingQuery(short &rc, QRVPTableInfo &table, const QRVString &statement);
  short getColumnDefsUsingQuery(Columns &columns, const QRVString &statement, const Names &wanted = {});
  short getNamesUsingQuery(Names &names, const QRVString &statement);
  short getIndexesUsingQuery(Indexes &indexes, const QRVString &table, const QRVString &statement);
  short getIndexesUsingQuery_GEXNR52(Indexes &indexes, const QRVString &table, const QRVString &statement);
  bool queryTableSpaceUsingQuery(short &rc, QRVPTableSpaceInfo &space, const QRVString &statement);
  short getNGNameUsingQuery(QRVPTableInfo &table, const QRVString &statement);
  short getNodesUsingQuery(std::vector<QRVPNodeInfo> &nodes, const QRVString &statement);
  short getPartitioningKeyUsingQuery(QRVPIndexInfo &key, const QRVString &statement);  // 1: there is none
  // Finds out how a table that has been found is partitioned.
  virtual short moreTableInfo(QRVPTableInfo &table) = 0;

  // ---- Creating a table (definition/QRVPCreateTable.cpp) --------------------------------------------------
  // The table has its name, the type 'T' and perhaps a place; it comes back as it has been created. A table
  // that was to be replaced is still there after a failure, unless the server has to commit a DROP at once.
  //
  // Placed and partitioned like another table. With QRV_APPEND_TO_TABLE a new table gets its indexes too.
  short createTable(QRVPTableInfo &table, const Columns &columns, const QRVString &basedOnSchema,
                    const QRVString &basedOnName, QRV_OutputOption outputOption,
                    QRV_PARTITION_OPTION partitionOption, const QRVString &remark, bool commit);
  // With this partitioning key where it fits, in a table space that is made like this one where it is missing.
  short createTable(QRVPTableInfo &table, const Columns &columns, const QRVPIndexInfo &key,
                    const QRVPTableSpaceInfo &basedOnSpace, QRV_OutputOption outputOption,
                    QRV_PARTITION_OPTION partitionOption, const QRVString &remark, bool commit);
  // For the columns that are mined, like nothing but the table that it replaces.
  short createTable(QRVPTableInfo &table, std::span<const QRVHRXColumnDescr> columns,
                    QRV_OutputOption outputOption, QRV_PARTITION_OPTION partitionOption,
                    const QRVString &remark, bool commit);

  // ---- Its steps in their order, and other statements on tables (definition/QRVPTableSteps.cpp) -----------
  // A table without a place of its own gets that of the one that it replaces.
  short checkOutputOption(QRV_OutputOption option, QRVPTableInfo &table, QRVPOutputCheck &output);
  virtual short collocate(QRVPTableInfo & /*table*/, const QRVPTableInfo & /*basedOn*/) { return 0; }
  // Finds the table space that the table names. A model without a name, or without a table space, is none.
  virtual short checkTableSpace(const QRVPTableInfo &table, QRV_PARTITION_OPTION option,
                                const QRVPTableSpaceInfo &basedOnSpace, const QRVPTableInfo &basedOn,
                                QRVPTableSpaceInfo &space);
  virtual short createTableSpace(const QRVPTableSpaceInfo &space) = 0;
  // A table that has no key yet takes that of the table that it replaces, if it fits.
  void checkPartExisting(QRV_PARTINFO_SRC &source, QRVPIndexInfo &key, const QRVPOutputCheck &output,
                         const Names &columns, const QRVPTableSpaceInfo &space);
  virtual short checkPartDefault(QRVPTableInfo &table, QRV_PARTINFO_SRC source,
                                 const QRVPTableSpaceInfo &space);
  virtual short addCreateTableInfo(QRVString &statement, const QRVPTableInfo &table, const QRVPIndexInfo &key,
                                   QRV_PARTITION_OPTION option) = 0;
  QRVString getPKeyString(const QRVPIndexInfo &key) const;
  virtual short internalDropTableView(const QRVPTableInfo &table, QRV_PARTINFO_SRC source,
                                      const QRVPTableInfo &existing, const QRVPTableSpaceInfo &space);
  short executeCreateTable(const QRVString &statement, const QRVString &qualifiedName,
                           const QRVString &remark);
  virtual short createPartitioningKey(const QRVPTableInfo &table, const QRVPIndexInfo &key,
                                      QRV_INDEX_OPTION option) = 0;

  virtual short dropTableView(const QRVPTableInfo &object, bool commit);
  short activateNotLoggedInitially(const QRVPTableInfo &table);  // until the next commit

  // ---- Creating indexes (definition/QRVPCreateIndex.cpp) --------------------------------------------------
  // Commits nothing. An index whose name is taken gets another one. The list of taken names starts empty and
  // serves for all indexes of one table.
  short createIndex(const QRVPTableInfo &table, QRVPIndexInfo &index, Names &taken);
  short internalCreateIndex(const QRVPTableInfo &table, QRVPIndexInfo &index, QRV_INDEX_OPTION option,
                            Names &taken);
  // Gives the table those indexes of another one that its columns allow: all of them or none. Returns 1, with
  // a warning, when one of them failed. Without columns all are allowed.
  short alterTable(QRVPTableInfo &table, const Names &columns, const QRVString &basedOnSchema,
                   const QRVString &basedOnName, QRV_OutputOption option, bool commit);
  // Appends "_1", or a higher number; the name grows to 18 characters at most.
  static void createUniqueName(const Names &taken, QRVString &name);
  virtual short addCreateIndexInfo(const QRVPTableInfo &table, const QRVPIndexInfo &index,
                                   QRVString &statement) = 0;
  QRVString alterTableStmt(const QRVString &qualifiedName, const std::vector<QRVPIndexColumnInfo> &key) const;

protected:
  QRVPDbManager(QRVHRXDatabaseDescr &connection, const QRVPDbDialect &dialect);

  short useDefaultSchema(QRVString &schema) { return schema.isEmpty() ? getCurrentUser(schema) : short{0}; }
  // The end of a question to the catalog: it commits when it is asked to, whatever the answer was.
  short endQuestion(const QRVPOperation &operation, short rc, bool commit);
  // Why the partitioning key of a table cannot be asked for; null when it can.
  static const char *whyNoPartitioningKey(const QRVPTableInfo &table);
  short dropByName(const QRVPOperation &operation, const QRVPTableInfo &object, bool commit);

  QRVHRXDatabaseDescr &ivConnection;
  const QRVPDbDialect &ivDialect;

private:
  short run(const QRVString &statement, bool commit);  // leaves the unit of work alone
  short endUnitOfWork(const char *operation, const char *word, SQLUSMALLINT completion);

  short readColumnDefs(Columns &columns, QRVString &schema, const QRVString &table, const QRVString &column);
  short readIndexPartitions(QRVPIndexInfo &index);
  short readTableSpacePartitions(QRVPTableSpaceInfo &space);

  QRVString ivCurrentUser;  // empty until it is known
};
