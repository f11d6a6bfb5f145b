// QRVDataInput is how every engine reads its records: a cursor with fields, which hold the values of the
// current record.
//
//   if (input.open() < 0) ...
//   while (input.getNextRecord()) use(input.getFields());
//   if (input.getState() != QRVDataInput::END_OF_DATA) ...
//
// Data sources (QRVDataSourceInput) make the records: from a table, a file, a pipe or a matrix. Filters
// (QRVInputFilter) lie on top of another input and share its fields. After rewind the same records come in the
// same order.
#pragma once

#include <memory>
#include <vector>

#include "QRVCategoricalField.h"
#include "QRVNumericField.h"
#include "QRVSeverity.h"

// How a source is going to be read. Only flat files make a difference.
enum QRV_CursorType : int {
  QRV_CURSOR_COUNTED = 0,  // its size is known from the open on
  QRV_CURSOR_PLAIN = 1,
  QRV_CURSOR_C_LOCALE = 2,  // numbers have '.' as decimal point, whatever the environment says
};

// What a record has to meet to be delivered. It looks at the fields of its source.
class QRV_EXPORT QRVRecordCondition {
public:
  virtual ~QRVRecordCondition() = default;
  virtual bool eval() const = 0;
};

class QRV_EXPORT QRVDataInput {
public:
  enum State : int { OPEN, END_OF_DATA, FAILED, CLOSED };

  QRVDataInput() = default;
  QRVDataInput(const QRVDataInput &) = delete;
  QRVDataInput &operator=(const QRVDataInput &) = delete;
  virtual ~QRVDataInput() = default;

  // ---- What it is -----------------------------------------------------------------------------------------
  enum InputType : int {
    PLAIN_INPUT = 0,
    INPUT_FILTER = 1,
    TABLE_CURSOR = 3,
    FILE_CURSOR = 4,
    MATRIX_CURSOR = 6
  };
  enum BaseTableType : int { FLAT_FILE, PIPE, DATABASE_TABLE, MATRIX };

  const QRVString &getName() const { return ivName; }  // in messages, and of mappings; may be empty
  virtual InputType getInputType() const { return PLAIN_INPUT; }
  virtual BaseTableType getBaseTableType() const { return FLAT_FILE; }  // of the source below all filters
  virtual QRVDataInput *getLowerLevelInput() const { return nullptr; }
  bool willHandleQueryPar() const { return false; }  // no input takes parameters for its query

  // ---- Records --------------------------------------------------------------------------------------------
  virtual short open() = 0;
  virtual bool getNextRecord() = 0;  // false at the end, after a failure, and when the input is not open
  virtual bool skipRecord(long count) = 0;
  virtual short rewind() = 0;
  virtual void close() = 0;
  virtual State getState() const = 0;
  virtual long getRecordNumber() const = 0;  // records delivered since open or rewind
  virtual long getInputSize() = 0;           // records of a whole pass; -1 when they cannot be counted

  // A whole pass from open to close, with a call of take() for each record.
  enum class Pass { COMPLETE, NOT_OPENED, BROKEN_OFF };
  template <class Take>
  Pass readAll(Take take) {
    if (open() < 0) return Pass::NOT_OPENED;
    while (getNextRecord()) take();
    const bool complete = getState() == END_OF_DATA;
    close();
    return complete ? Pass::COMPLETE : Pass::BROKEN_OFF;
  }
  // The same with a status: -2 when the input fails.
  template <class Take>
  short forEachRecord(Take take) {
    return readAll(take) == Pass::COMPLETE ? 0 : QRV_ERROR;
  }

  // ---- Fields ---------------------------------------------------------------------------------------------
  // They belong to the data source. Two fields may have the same name, when a task reads a column twice.
  const std::vector<QRVField *> &getFields() const { return ivFields; }

  // The first field of a kind that has this name, which is not its alias; numeric fields come first. Null
  // when there is none. Numeric fields are discrete until they turn continuous.
  QRVField *findField(const QRVString &name) const;
  QRVField *findDiscrField(const QRVString &name) const;
  QRVNumericField *findNumField(const QRVString &name) const;
  QRVNumericField *findContField(const QRVString &name) const;
  QRVNumericField *findDiscrNumField(const QRVString &name) const;
  QRVCategoricalField *findDiscrNonNumField(const QRVString &name) const;
  // The same, but these answer whether there is such a field.
  bool getField(const QRVString &name, QRVField *&field) const;
  bool getDiscreteField(const QRVString &name, QRVField *&field) const;
  bool getNumericField(const QRVString &name, QRVNumericField *&field) const;
  bool getContinuousField(const QRVString &name, QRVNumericField *&field) const;
  bool getDiscreteNumericField(const QRVString &name, QRVNumericField *&field) const;
  bool getDiscreteNonNumericField(const QRVString &name, QRVCategoricalField *&field) const;
  // The field goes to the first place that is for its kind; the others get null.
  bool getField(const QRVString &name, QRVNumericField *&continuous, QRVField *&discrete) const;
  bool getField(const QRVString &name, QRVNumericField *&continuous, QRVNumericField *&discrete,
                QRVCategoricalField *&categorical) const;
  bool getDiscreteField(const QRVString &name, QRVNumericField *&numeric,
                        QRVCategoricalField *&categorical) const;

  // All fields of a kind.
  std::vector<QRVNumericField *> getNumericFields() const;
  std::vector<QRVNumericField *> getContinuousFields() const;
  std::vector<QRVNumericField *> getDiscreteNumericFields() const;
  std::vector<QRVCategoricalField *> getCategoricalFields() const;  // the binary ones too
  std::vector<QRVCategoricalField *> getDiscreteNonNumericFields() const { return getCategoricalFields(); }
  std::vector<QRVCategoricalField *> getBinaryFields() const;
  std::vector<QRVField *> getMultiValuedFields() const;
  std::vector<QRVField *> getDiscreteFields() const;  // the categorical ones, then the numeric ones

  // Those of a kind among the named ones, in the order of the names.
  using Names = std::vector<QRVString>;
  std::vector<QRVField *> getFields(const Names &names) const;
  std::vector<QRVField *> getDiscreteFields(const Names &names) const;
  std::vector<QRVNumericField *> getNumericFields(const Names &names) const;
  std::vector<QRVNumericField *> getContinuousFields(const Names &names) const;
  std::vector<QRVNumericField *> getDiscreteNumericFields(const Names &names) const;
  std::vector<QRVCategoricalField *> getDiscreteNonNumericFields(const Names &names) const;

  void allValuesAreValid(bool areValid);  // in each field

protected:
  QRVString ivName;
  std::vector<QRVField *> ivFields;
};

// An input that makes its records itself. What is left to a source are the five operations at the end: they
// read and move, and set ivState when there is no next record. They know nothing of computed fields, of the
// record filter and of the maximum, and so keep their position themselves.
class QRV_EXPORT QRVDataSourceInput : public QRVDataInput {
public:
  virtual QRVString getLocator() const { return {}; }  // of a table: SALES.ORDERS, or ORDERS without a schema
  // A field for each name; a name that comes again means the next field of that name. Null for a name without
  // a field, which has been raised.
  std::vector<QRVField *> bindFields(const Names &names) const;

  short open() override;
  bool getNextRecord() override;
  bool skipRecord(long count) override;
  short rewind() override;
  void close() override;
  State getState() const override { return ivState; }
  long getRecordNumber() const override { return ivRecordNumber; }
  // False: nobody will rewind, so a source need not keep its records.
  virtual void needMultiplePasses(bool) {}

  // ---- What any source can do to its records; before the open ---------------------------------------------
  // The field has a computation, which may look at all fields before it. It becomes the last one.
  void addComputedField(std::unique_ptr<QRVField> field);
  QRVField *findComputedField(const QRVString &name) const;  // null: none
  void updateComputedFields(QRV_ComputationState state);
  void setRecordFilter(std::unique_ptr<QRVRecordCondition> filter);  // null: none
  bool checkFilterConditions() const { return !ivRecordFilter || ivRecordFilter->eval(); }
  void setMaxNbRecords(long maximum);  // that a pass delivers; below 0: all
  long getMaxNbRecords() const { return ivMaxNbRecords; }
  QRV_CursorType getCursorType() const { return ivCursorType; }

protected:
  explicit QRVDataSourceInput(const QRVString &name, QRV_CursorType type = QRV_CURSOR_PLAIN)
      : ivCursorType(type) {
    ivName = name;
  }
  template <class Field>
  Field &addField(std::unique_ptr<Field> field) {
    Field &added = *field;
    ivFields.push_back(field.get());
    ivOwnedFields.push_back(std::move(field));
    return added;
  }

  virtual short open2() = 0;
  virtual bool getNextRecord2() = 0;
  virtual bool skipRecord2(long count) = 0;
  virtual short rewind2() = 0;
  virtual void close2() = 0;

  State ivState = CLOSED;
  long ivRecordNumber = 0;

private:
  bool endsAtMaximum();
  bool readChosenRecord();

  QRV_CursorType ivCursorType;
  std::vector<std::unique_ptr<QRVField>> ivOwnedFields;
  bool ivIsPlain = true;  // it has none of the following, and does not pay for them
  std::vector<QRVField *> ivComputedFields;
  bool ivHasNonLocalField = false;
  std::unique_ptr<QRVRecordCondition> ivRecordFilter;
  long ivMaxNbRecords = -1;
};

// An input on top of another one. By itself it changes nothing.
class QRV_EXPORT QRVInputFilter : public QRVDataInput {
public:
  explicit QRVInputFilter(QRVDataInput &input);  // which outlives the filter
  explicit QRVInputFilter(std::unique_ptr<QRVDataInput> input) : QRVInputFilter(*input) {
    ivOwnedInput = std::move(input);
  }

  InputType getInputType() const override { return INPUT_FILTER; }
  BaseTableType getBaseTableType() const override { return ivInput.getBaseTableType(); }
  QRVDataInput *getLowerLevelInput() const override { return &ivInput; }

  short open() override { return ivInput.open(); }
  bool getNextRecord() override { return ivInput.getNextRecord(); }
  bool skipRecord(long count) override { return ivInput.skipRecord(count); }
  short rewind() override { return ivInput.rewind(); }
  void close() override { ivInput.close(); }
  State getState() const override { return ivInput.getState(); }
  long getRecordNumber() const override { return ivInput.getRecordNumber(); }
  long getInputSize() override { return ivInput.getInputSize(); }

protected:
  QRVDataInput &ivInput;

private:
  std::unique_ptr<QRVDataInput> ivOwnedInput;
};
