// A table or view as its users read and write it: the columns that they want, the statements over them, and the
// making of the table when it is to receive rows.
//
//   QRVHRXTableDescr output(database);
//   output.setName("", "SCORED");
//   for (const QRVHRXColumnDescr &column : input.columns()) output.addColumn(column);
//   if (output.createTablePDb(input) && output.createIndexPDb(&input)) insert(output.getInsertStmt());
//
// The database must be connected while it is asked. An operation that fails answers false and has raised why;
// a question that is answered with false has raised nothing.
#pragma once

#include <span>

#include "QRVHRXColumnDescr.h"
#include "QRVHRXDatabaseDescrCS.h"
#include "QRVPDbManager.h"

class QRVDataInput;

class QRV_EXPORT QRVHRXTableDescr : public QRVCatalogTable {
public:
  using Columns = std::vector<QRVHRXColumnDescr>;
  using Names = std::vector<QRVString>;
  struct Column {
    QRVString name;  // as the catalog has it
    QRV_FieldType type = QRV_FROM_COLUMN;
  };

  explicit QRVHRXTableDescr(QRVHRXDatabaseDescrCS &database)
      : QRVCatalogTable(database), ivDatabase(database) {}
  // Without a schema it is that of the connected user.
  bool setName(const QRVString &schema, const QRVString &table);

  // Makes the manager for the dialect of the connected server; anew after each connect.
  QRVPDbManager &initPDbManager();
  QRVPDbManager &manager() { return ivPDbManager ? *ivPDbManager : initPDbManager(); }

  // ---- Columns --------------------------------------------------------------------------------------------
  // Each reads the catalog and replaces the columns. What is missing or cannot be mined has been raised: a
  // column that was named ends the operation, any other is left out.
  bool addAllColumns();
  bool addColumns(std::span<const Column> wanted);
  // One by one: each is a question to the catalog, unless readCatalog has shown it. A description may also
  // come from another table, for one that is yet to be created.
  bool readCatalog();  // false also for a table that does not exist
  std::optional<QRVHRXColumnDescr> describeColumn(const QRVString &name) const;  // without a field type
  bool addColumn(const QRVString &name, QRV_FieldType type);
  void addColumn(QRVHRXColumnDescr column) { ivColumns.push_back(std::move(column)); }

  const Columns &columns() const { return ivColumns; }
  bool checkHasColumns() const;

  // ---- Statements -----------------------------------------------------------------------------------------
  // Conditions and order are SQL of the caller: "AGE > 20", "ORDER BY AGE". These two are made at the first request
  // and stay, so that all passes read the same. The numeric columns come first; one without a field type is left out.
  const std::string &getSelectStmt(const std::optional<QRVString> &condition,
                                   const std::optional<QRVString> &order);
  const std::string &getCountStmt(const std::optional<QRVString> &condition);
  // A row with a marker for each column.
  std::string getInsertStmt() const;
  // Nothing while the description has no columns.
  std::optional<std::string> getDeleteStmt(const std::optional<QRVString> &condition) const;

  // ---- The partitioning key (QRVHRXPartitioningKey.cpp) ---------------------------------------------------
  // Reads it. For a table that is not partitioned it stays what it was: at first without columns.
  bool determinePartitioningKey();
  const QRVPIndexInfo &partitioningKey() const { return ivPartitioningKey; }
  static bool partKeyInFields(const QRVString &name, const Columns &columns);
  static bool partKeyInFields(const QRVString &name, const Names &fields);
  // Reads it anew: whether there is one, with all its columns among these.
  bool outPartKeyInInputTable(const Columns &columns);
  bool outPartKeyInInputTable(const Names &fields);
  void appendPartitioningKey(Names &fields) const;  // those of its columns that are missing

  // ---- As an output table (QRVHRXOutputTable.cpp) ---------------------------------------------------------
  // Where it is created; what is empty is taken from the table that it is based on, or left to the server.
  void setCreateDatabase(const QRVString &database) { ivCreateDatabase = database; }
  void setCreateTableSpace(const QRVString &tableSpace) { ivCreateTableSpace = tableSpace; }
  void setAppend(bool append) { ivAppend = append; }  // an existing table is kept, not replaced
  void addIndex(QRVPIndexInfo index) { ivIndexes.push_back(std::move(index)); }  // for createIndexPDb

  // Creates the table with the columns of this description, and commits. It is placed and partitioned like the
  // table that it is based on, which may lie in another database; or, for the records of any input, like the table
  // that it replaces. The table that it is based on, or that the records come from, is never replaced. That is not
  // seen through a view, nor when only one of two connections to the same database is the caller's.
  // On releases 5.2 and 6 the answer may be false although the new table is there and committed: when the server
  // does not take the ACTIVATE NOT LOGGED INITIALLY that follows.
  bool createTablePDb(QRVHRXTableDescr &basedOn);
  bool createTablePDb(const QRVDataInput &input);
  // Gives the table the indexes of the other one, or with null those of addIndex. They are committed only when
  // both tables lie in one database; else only a table without any gets them. A table that does not exist needs none.
  bool createIndexPDb(QRVHRXTableDescr *basedOn);
  // Whether the existing table can take rows with these columns. Their types are not compared.
  bool checkForAppend();

private:
  static Names namesOf(const Columns &columns);
  std::string selectList() const;

  bool isInDatabaseOf(const QRVHRXTableDescr &other) const {
    return ivDatabase.dbName() == other.ivDatabase.dbName();
  }
  QRV_OutputOption outputOption() const { return ivAppend ? QRV_APPEND_TO_TABLE : QRV_REPLACE_TABLE; }
  bool commits() { return !manager().dialect().avoidCommits; }
  bool exists();
  short checkKeepsSource(const QRVHRXTableDescr &source);
  QRVPTableInfo beginCreation();
  bool endCreation(const QRVPTableInfo &table, short rc);
  short defineColumns(QRVPDbManager::Columns &definitions);
  short createLikeNeighbour(QRVPTableInfo &table, const QRVHRXTableDescr &basedOn);
  short createLikeForeign(QRVPTableInfo &table, QRVHRXTableDescr &basedOn);
  bool copyIndexes(QRVHRXTableDescr *basedOn);
  bool createIndexes(const QRVPTableInfo &table, QRVPDbManager::Indexes indexes);

  QRVHRXDatabaseDescrCS &ivDatabase;
  std::vector<QRVCatalogColumn> ivCatalog;  // all columns of the table; empty until they are read
  Columns ivColumns;
  std::unique_ptr<QRVPDbManager> ivPDbManager;
  QRVPIndexInfo ivPartitioningKey;
  std::string ivSelectStmt, ivCountStmt;  // empty until they are asked for

  QRVString ivCreateDatabase, ivCreateTableSpace;
  bool ivAppend = false;
  QRVPDbManager::Indexes ivIndexes;
};
