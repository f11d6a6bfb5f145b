// A table or view as its users read and write it: the columns that they want, and the statements over them.
#pragma once

#include <span>

#include "QRVHRXColumnDescr.h"
#include "QRVHRXDatabaseDescrCS.h"
#include "QRVPDbManager.h"

class QRV_EXPORT QRVHRXTableDescr : public QRVCatalogTable {
public:
  struct Column {
    QRVString name;  // as the catalog has it
    QRV_FieldType type = QRV_FROM_COLUMN;
  };

  explicit QRVHRXTableDescr(QRVHRXDatabaseDescrCS &database)
      : QRVCatalogTable(database), ivDatabase(database) {}
  // Without a schema it is that of the connected user.
  bool setName(const QRVString &schema, const QRVString &table);

  // Each reads the catalog and replaces the columns. What is missing or cannot be mined has been raised: a
  // column that was named ends the operation, any other is left out.
  bool addAllColumns();
  bool addColumns(std::span<const Column> wanted);
  const std::vector<QRVHRXColumnDescr> &columns() const { return ivColumns; }

  // The numeric columns come first. Conditions and order are SQL of the caller: "AGE > 20", "ORDER BY AGE".
  std::string getSelectStmt(const std::optional<QRVString> &condition,
                            const std::optional<QRVString> &order) const;
  std::string getCountStmt(const std::optional<QRVString> &condition) const;
  // A row with a marker for each column.
  std::string getInsertStmt() const;

  // The dialect of the connected server. It is asked anew after each connect.
  QRVPDbManager &initPDbManager();

private:
  std::optional<std::vector<QRVCatalogColumn>> readTable() const;
  bool hasColumns() const;

  QRVHRXDatabaseDescrCS &ivDatabase;
  std::vector<QRVHRXColumnDescr> ivColumns;
  std::unique_ptr<QRVPDbManager> ivPDbManager;
};
