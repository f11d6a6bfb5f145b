// The cursor over a table or view: every engine reads its records through it. Each column is a field, in the order in
// which the columns were named; a row with a NULL there has a missing value.
//
// A date or timestamp that is read as a number counts the days, a time the seconds since midnight. Trailing blanks of
// texts don't count, and a text of blanks alone is a category of its own, without a letter.
#pragma once

#include <optional>
#include <vector>

#include "QRVDataInput.h"
#include "QRVHRXDatabaseDescrCS.h"

class QRV_EXPORT QRVHRXDataCursorCS : public QRVDataSourceInput {
public:
  struct Column {
    QRVString name;  // as the catalog has it
    QRV_FieldType type = QRV_FROM_COLUMN;
  };
  // Without a list of columns the cursor takes all that can be mined, without a schema that of the connected user. The
  // table must exist; with a negative rc it does not, or a column is missing or cannot be read as asked, which has been
  // raised. The database outlives the cursor, which is connected only here and while it is open.
  QRVHRXDataCursorCS(short &rc, const QRVString &name, QRVHRXDatabaseDescrCS &database,
                     const QRVString &schema, const QRVString &table,
                     const std::optional<std::vector<Column>> &columns = std::nullopt);

  const QRVString &getSchema() const;
  const QRVString &getTable() const;

  // SQL of the caller, who may read the table anyway: "AGE > 20", "ORDER BY AGE". Both count from the first open on.
  void setWhereClause(const std::optional<QRVString> &condition);
  void setOrderByClause(const std::optional<QRVString> &clause);

  long getInputSize() override;

private:
  short open2() override;
  bool getNextRecord2() override;
  bool skipRecord2(long count) override;
  short rewind2() override;
  void close2() override;
};
