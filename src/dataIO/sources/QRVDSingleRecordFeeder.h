// An input that is handed its records one by one, each as a text (QRVRecordText.h):
//
//   feeder.setFields(fields);
//   if (feeder.setRecordValues(text) >= 0 && feeder.getNextRecord()) use(fields);
//
// Columns find their fields by name. A record never depends on the one before it: a field that it does not
// name has no value. What is wrong with a text is raised for the first record only, since the others of a
// statement are built the same way; the status tells it for all.
#pragma once

#include <span>
#include <utility>

#include "QRVComponent.h"
#include "QRVDataInput.h"
#include "QRVInserts.h"
#include "QRVRecordText.h"

// Finds fields by alias, or else by name. The records of a statement have the same columns, of which many may belong
// to no field: so it remembers the columns of the last record, and the fields have to keep their names.
class QRV_EXPORT QRVFieldCache {
public:
  explicit QRVFieldCache(std::vector<QRVField *> fields = {}) : ivFields(std::move(fields)) {}
  // The position is that of the name among those of its record. Null when no field has it.
  QRVField *findField(std::string_view name, size_t position);

private:
  struct Column {
    std::string name;
    QRVField *field;
  };
  QRVField *search(std::string_view name) const;

  std::vector<QRVField *> ivFields;
  std::vector<Column> ivColumns;
};

class QRV_EXPORT QRVDSingleRecordFeeder : public QRVDataInput {
public:
  // Both add to the fields, which stay the caller's.
  void setFields(std::span<QRVField *const> fields);
  void setFields(std::span<QRVNumericField *const> numeric,
                 std::span<QRVCategoricalField *const> categorical);

  // Returns 1 when fields are left without a column, and -2 for a text that is no record. After <row/> and
  // after an error there is no next record.
  short setRecordValues(std::string_view text);
  void resetValues();  // no field has a value

  short open() override;
  bool getNextRecord() override { return std::exchange(ivHasRecord, false); }
  bool skipRecord(long) override { return getNextRecord(); }
  short rewind() override;  // the next record is the first again
  void close() override { ivState = CLOSED; }
  State getState() const override { return ivState; }
  long getRecordNumber() const override { return 1; }
  long getInputSize() override { return -1; }

private:
  struct Column {
    QRVField *field = nullptr;
    bool isNull = false;
  };
  // Each takes what it names from the front of the text, or nothing.
  bool parseRow(std::string_view &text);
  bool parseColumn(std::string_view &text);

  void setAttribute(Column &column, QRVRecordSymbol attribute, std::string_view value);
  void setValue(const Column &column, std::optional<std::string_view> content);
  short report(short severity, msg::Number message, std::initializer_list<QRVInsert> inserts) const;

  State ivState = CLOSED;
  bool ivHasRecord = false;
  long ivNbTexts = 0;  // since rewind
  // Of the current text:
  size_t ivNbNames = 0;
  size_t ivNbColumns = 0;  // that found a field
  QRVFieldCache ivCache;
  std::string ivUnescaped;
};
