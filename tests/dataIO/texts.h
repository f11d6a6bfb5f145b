// Keyword texts and files of a test, and the records of an input as text.
#pragma once

#include <fstream>
#include <sstream>

#include "QRVBuffer.h"
#include "folder.h"
#include "records.h"

// A ';' stands for a line end.
inline std::string lines(std::string text) {
  std::ranges::replace(text, ';', '\n');
  return text;
}

class Text : private std::istringstream, public QRVBuffer {
public:
  explicit Text(const std::string &text)
      : std::istringstream(lines(text)), QRVBuffer(static_cast<std::istream &>(*this)) {}
};

inline std::string written(const std::string &path, const std::string &text) {
  std::ofstream(path) << lines(text);
  return path;
}

// The error log of a call that does this.
template <class Work>
std::string logOf(Work work) {
  const Folder folder;
  const std::string log = folder / "error.log";
  QRVMsg::init({.errorFile = log.c_str()});
  work();
  QRVMsg::exit();
  return contentOf(log);
}

// "1,a,-": a missing value is "-".
inline std::string currentRecord(const QRVDataInput &input) {
  std::string record;
  for (const QRVField *field : input.getFields())
    record += std::string(",") + (field->isValidValue() ? field->getStringValue().c_str() : "-");
  return record.erase(0, 1);
}

// The records that are left in this pass, with blanks between them; a failure is "!".
inline std::string rest(QRVDataInput &input) {
  std::string records;
  while (input.getNextRecord()) records += ' ' + currentRecord(input);
  if (input.getState() != QRVDataInput::END_OF_DATA) records += " !";
  return records.erase(0, 1);
}

inline std::string pass(QRVDataInput &input) {
  input.open();
  return rest(input);
}

// Records with the one field N, from 1 on.
class Numbers : public Records {
public:
  explicit Numbers(int count) {
    for (int i = 1; i <= count; ++i) append({std::to_string(i)});
  }
  QRVNumericField &field = add<QRVNumericField>("N", QRV_NUMERIC);
};

// Announces the size that it is told to, and fails at a record.
struct Unreliable : QRVInputFilter {
  using QRVInputFilter::QRVInputFilter;
  long getInputSize() override { return announced; }
  bool getNextRecord() override { return getState() == OPEN && ivInput.getNextRecord(); }
  State getState() const override { return getRecordNumber() == failsAfter ? FAILED : ivInput.getState(); }
  long announced = -1, failsAfter = -1;
};
