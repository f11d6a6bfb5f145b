// QRVOutputCursor writes records: the current values of a list of fields, which belong to somebody else.
//
//   output.initRecord(input.getFields());
//   if (output.open(input.getInputSize()) < 0) ...
//   while (input.getNextRecord()) if (!output.putRecord()) ...
//   if (output.close() < 0) ...
#pragma once

#include "QRVDMessages.h"
#include "QRVDataInput.h"
#include "QRVMessages.h"

class QRV_EXPORT QRVOutputCursor {
public:
  using State = QRVDataInput::State;  // OPEN, FAILED or CLOSED

  QRVOutputCursor(const QRVOutputCursor &) = delete;
  QRVOutputCursor &operator=(const QRVOutputCursor &) = delete;
  virtual ~QRVOutputCursor() = default;

  const QRVString &getName() const { return ivName; }
  const std::string &getOutParFileName() const { return ivOutParFileName; }  // empty: none
  State getState() const { return ivState; }

  virtual short initRecord(std::vector<QRVField *> fields) = 0;
  // A second open, and the close of what is closed, give a warning and change nothing.
  short open(long expectedRecords) {
    return ivState == State::CLOSED ? open2(expectedRecords) : qrvWarn(msg::outputOpenAlready, {ivName});
  }
  short close() { return ivState != State::CLOSED ? close2() : qrvWarn(msg::outputClosedAlready, {ivName}); }
  bool putRecord() { return putRecord2() >= 0; }
  short putRecordRC() { return putRecord2(); }

protected:
  QRVOutputCursor(const QRVString &name, std::string outParFileName)
      : ivName(name), ivOutParFileName(std::move(outParFileName)) {}

  // These set ivState.
  virtual short open2(long expectedRecords) = 0;
  virtual short putRecord2() = 0;
  virtual short close2() = 0;

  QRVString ivName;
  std::string ivOutParFileName;  // of the file that describes what was written
  State ivState = State::CLOSED;
};
