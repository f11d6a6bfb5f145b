// QRVDataInput is how every engine reads its records: a cursor with fields, which hold the values of the
// current record.
//
//   if (input.open() < 0) ...
//   while (input.getNextRecord()) use(input.getFields());
//   if (input.getState() != QRVDataInput::END_OF_DATA) ...
//
// Data sources (QRVDataSourceInput) make the records: from a table, from a matrix. Filters (QRVInputFilter)
// lie on top of another input and share its fields. After rewind the same records come in the same order.
#pragma once

#include <memory>
#include <vector>

#include "QRVCategoricalField.h"
#include "QRVNumericField.h"

class QRV_EXPORT QRVDataInput {
public:
  enum State : int { OPEN, END_OF_DATA, FAILED, CLOSED };

  QRVDataInput() = default;
  QRVDataInput(const QRVDataInput &) = delete;
  QRVDataInput &operator=(const QRVDataInput &) = delete;
  virtual ~QRVDataInput() = default;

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
    return readAll(take) == Pass::COMPLETE ? 0 : -2;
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

  // All fields of a kind.
  std::vector<QRVNumericField *> getNumericFields() const;
  std::vector<QRVNumericField *> getContinuousFields() const;
  std::vector<QRVNumericField *> getDiscreteNumericFields() const;
  std::vector<QRVCategoricalField *> getCategoricalFields() const;  // the binary ones too
  std::vector<QRVCategoricalField *> getBinaryFields() const;
  std::vector<QRVField *> getDiscreteFields() const;  // the categorical ones, then the numeric ones

  // Those of a kind among the named ones, in the order of the names.
  using Names = std::vector<QRVString>;
  std::vector<QRVField *> getFields(const Names &names) const;
  std::vector<QRVField *> getDiscreteFields(const Names &names) const;
  std::vector<QRVNumericField *> getNumericFields(const Names &names) const;
  std::vector<QRVNumericField *> getContinuousFields(const Names &names) const;
  std::vector<QRVNumericField *> getDiscreteNumericFields(const Names &names) const;
  std::vector<QRVCategoricalField *> getDiscreteNonNumericFields(const Names &names) const;

protected:
  std::vector<QRVField *> ivFields;
};

// An input that makes its records itself. What is left to a source are the five operations at the end: they
// read and move, and set ivState when there is no next record.
class QRV_EXPORT QRVDataSourceInput : public QRVDataInput {
public:
  const QRVString &getName() const { return ivName; }  // in messages, and of mappings; may be empty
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

protected:
  explicit QRVDataSourceInput(const QRVString &name) : ivName(name) {}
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
  QRVString ivName;
  std::vector<std::unique_ptr<QRVField>> ivOwnedFields;
};

// An input on top of another one. By itself it changes nothing.
class QRV_EXPORT QRVInputFilter : public QRVDataInput {
public:
  explicit QRVInputFilter(QRVDataInput &input);  // which outlives the filter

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
};
