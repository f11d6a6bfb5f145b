// A descriptor tells where the values of a field come from or go to: a column of a table, positions in a file, a
// computation. A field owns its descriptor, and may have none.
#pragma once

#include <cstdint>

#include "QRVString.h"

class QRV_EXPORT QRVFieldDescr {
public:
  enum Kind : int { SOURCE = 0, TABLE_COLUMN = 1, OUTPUT = 4 };

  explicit QRVFieldDescr(long width = 0) : ivWidth(width) {}
  virtual ~QRVFieldDescr() = default;

  long getWidth() const { return ivWidth; }  // of a value as text, in bytes
  void setWidth(long width) { ivWidth = width; }
  virtual Kind fieldDescrType() const { return SOURCE; }

  // ---- Of a table column; all others have these answers ---------------------------------------------------
  virtual QRVString getName() const { return {}; }
  virtual QRVString getType() const { return {}; }
  virtual int16_t getFCType() const { return 0; }  // in which the server delivers the values
  virtual int16_t getFSqlType() const { return 0; }
  virtual long getLength() const { return 0; }
  virtual long getScale() const { return 0; }
  virtual char getNullInd() const { return '0'; }
  virtual QRVString getUdtSchema() const { return {}; }  // of a type that a user has defined
  virtual QRVString getUdt() const { return {}; }

private:
  long ivWidth;
};

// Of a field that is only written, or holds a constant.
class QRV_EXPORT QRVOutputFieldDescr : public QRVFieldDescr {
public:
  explicit QRVOutputFieldDescr(long width) : QRVFieldDescr(width > 0 ? width : 10) {}
  Kind fieldDescrType() const override { return OUTPUT; }
};

// What a data source tells its computed fields, in the order in which they were added.
enum QRV_ComputationState : int {
  QRV_COMPUTE_OPEN,
  QRV_COMPUTE_RECORD,    // one was read; the record filter has not seen it yet
  QRV_COMPUTE_REJECTED,  // by the record filter; told only when a computation is not local
  QRV_COMPUTE_REWIND,
  QRV_COMPUTE_CLOSE,
};

// The descriptor of a computed field. Value is double or std::string.
template <class Value>
class QRVComputation : public QRVFieldDescr {
public:
  // The result is the value of the field, as the call before has left it. Returns whether it is valid.
  virtual bool eval(Value &result, QRV_ComputationState state) = 0;
  // True when the value depends on other records than the current one. No record is passed unread then.
  virtual bool isNonLocal() const { return false; }
};
