// What the cursors over matrices share: their records lie in memory, and each can be had by its number.
#pragma once

#include "QRVDataInput.h"

// Holds where a field's value comes from. The column counts from 0 in QRVMatrix2DataCursor and
// from 1 in QRVMatrixDataCursor.
class QRV_EXPORT QRVMatrixFieldDescr : public QRVFieldDescr {
public:
  QRVMatrixFieldDescr(long width, long column) : QRVFieldDescr(width), ivColumn(column) {}
  long getColumn() const { return ivColumn; }

private:
  long ivColumn;
};

// Keeps the number of the next record; a subclass tells how many there are and sets the fields for
// one of them, with numbers from 0 to getNbRecords() - 1.
class QRV_EXPORT QRVMatrixCursor : public QRVDataSourceInput {
public:
  InputType getInputType() const override { return MATRIX_CURSOR; }
  BaseTableType getBaseTableType() const override { return MATRIX; }
  long getInputSize() override { return getNbRecords(); }

protected:
  using QRVDataSourceInput::QRVDataSourceInput;
  virtual long getNbRecords() const = 0;
  virtual void setValues(long record) = 0;  // the first is 0

private:
  short open2() override { return rewind2(); }
  short rewind2() override {
    ivNext = 0;
    ivState = OPEN;
    return 0;
  }
  bool getNextRecord2() override {
    if (ivNext < getNbRecords())
      setValues(ivNext++);
    else
      ivState = END_OF_DATA;
    return ivState == OPEN;
  }
  bool skipRecord2(long count) override {
    // The count is compared with what is left, not added to ivNext first, so a huge one cannot
    // overflow.
    if (count > getNbRecords() - ivNext) return false;
    ivNext += count;
    return true;
  }
  void close2() override {}

  long ivNext = 0;
};
