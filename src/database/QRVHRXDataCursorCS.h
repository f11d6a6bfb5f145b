// The cursor over a table or view: every engine reads its records through it. Each column is a field, in the
// order in which the columns were named; a row with a NULL there has a missing value.
//
// A date or timestamp that is read as a number counts the days, a time the seconds since midnight. Trailing
// blanks of texts don't count, and a text of blanks alone is a category of its own, without a letter. Texts are read
// whole, however long their column declares them; one with a NUL ends the reading.
//
// The table may change while the cursor is open, also by a commit of the task: the cursor goes on in what it
// found at the open or rewind.
#pragma once

#include "QRVDataInput.h"
#include "QRVHRXTableDescr.h"
#include "QRVRowBlocks.h"

class QRV_EXPORT QRVHRXDataCursorCS : public QRVDataSourceInput {
public:
  using Column = QRVHRXTableDescr::Column;

  // Without a list of columns the cursor takes all that can be mined, without a schema that of the connected
  // user. With a negative rc the table does not exist, or a column is missing or cannot be read as asked,
  // which has been raised. The database outlives the cursor, which is connected only here and while it is
  // open.
  QRVHRXDataCursorCS(short &rc, const QRVString &name, QRVHRXDatabaseDescrCS &database,
                     const QRVString &schema, const QRVString &table,
                     const std::optional<std::vector<Column>> &columns = std::nullopt,
                     QRV_CursorType type = QRV_CURSOR_PLAIN);

  // From a description in a parameter text (QRVHRXCursorText.cpp), on a connection of its own.
  QRVHRXDataCursorCS(short &rc, QRVBuffer &in, const QRVString &name, QRV_CursorType type = QRV_CURSOR_PLAIN);
  // The steps of that constructor after the database has been read. One that fails returns false, and has
  // raised why.
  bool readTable(QRVBuffer &in);
  bool readColumnDescr(QRVBuffer &in);  // adds the fields
  bool readWhereClause(QRVBuffer &in);

  // Null when the constructor did not come so far.
  QRVHRXTableDescr *getTableDescr() { return ivTable ? &*ivTable : nullptr; }
  const QRVHRXTableDescr *getTableDescr() const { return ivTable ? &*ivTable : nullptr; }
  const QRVString &getSchema() const { return ivTable->schema(); }
  const QRVString &getTable() const { return ivTable->table(); }
  QRVString getLocator() const override;
  // Only a cursor from a parameter text has read the key.
  void appendPartitioningKey(Names &fields) const { ivTable->appendPartitioningKey(fields); }

  // SQL of the caller, who may read the table anyway: "AGE > 20", "ORDER BY AGE". They count from the first
  // open on, which makes the statement for all passes.
  void setWhereClause(const std::optional<QRVString> &condition) { ivWhereClause = condition; }
  void setOrderByClause(const std::optional<QRVString> &clause) { ivOrderClause = clause; }

  InputType getInputType() const override { return TABLE_CURSOR; }
  BaseTableType getBaseTableType() const override { return DATABASE_TABLE; }
  long getInputSize() override;

private:
  short open2() override;
  bool getNextRecord2() override;
  bool skipRecord2(long count) override;
  short rewind2() override;
  void close2() override;

  // Returns done. A step of a constructor that is not done is the last one, and shows in the trace.
  static bool succeeded(const char *step, bool done);
  void setFieldDescription(const QRVHRXColumnDescr &column);
  bool setFieldDescription(QRVBuffer &in, const QRVHRXColumnDescr &column);
  void addColumnField(std::unique_ptr<QRVField> field);

  bool readColumn(QRVBuffer &in);
  void addKeyColumns();

  bool DbOpenCursor();
  bool DbFetchRecords();
  void DbCloseCursor();
  void widenFields();
  bool setFields(const char *row);
  bool failAtNul(const QRVField &field);
  bool setInputSize();
  long countRows();
  short fail();

  std::shared_ptr<QRVHRXDatabaseDescrCS> ivOwnDatabase;  // of a cursor from a parameter text
  QRVHRXDatabaseDescrCS *ivDatabase = nullptr;
  std::optional<QRVHRXTableDescr> ivTable;
  std::optional<QRVString> ivWhereClause, ivOrderClause;

  // In the order of the select list, where the numeric ones come first.
  std::vector<QRVNumericField *> ivNumericFields;
  std::vector<QRVCategoricalField *> ivCategoricalFields;
  std::vector<SQLINTEGER> ivDeclaredSizes;  // of the latter, in characters, whatever their texts

  std::optional<QRVDatabaseUse> ivConnected;  // while the cursor is open
  std::optional<QRVRowBlocks> ivRows;
  size_t ivNextRow = 0;                                        // in the block
  long ivRowsRead = 0, ivRowsRejected = 0, ivRowsSkipped = 0;  // in this pass
  long ivInputSize = -1;                                       // -1: not yet counted
};
