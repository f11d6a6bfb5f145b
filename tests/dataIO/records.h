// A data source whose records stand in the test, and the messages that a test raises.
#pragma once

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <string>

#include "QRVMatrixCursor.h"
#include "QRVMsg.h"

class Records : public QRVMatrixCursor {
public:
  using Value = std::optional<std::string>;  // none: missing

  explicit Records(std::vector<std::vector<Value>> records = {})
      : QRVMatrixCursor("RECORDS"), ivRecords(std::move(records)) {}
  using QRVDataSourceInput::addField;
  template <class Field>
  Field &add(const char *name, QRV_FieldType type) {
    return addField(std::make_unique<Field>(name, type));
  }
  void append(std::vector<Value> record) { ivRecords.push_back(std::move(record)); }

  long failsAt = -1;  // the number of a record, from 0 on

private:
  long getNbRecords() const override { return std::ssize(ivRecords); }
  void setValues(long record) override {
    if (record == failsAt) ivState = FAILED;
    for (size_t i = 0; i < ivFields.size(); ++i)
      if (!ivFields[i]->isComputed()) setValue(*ivFields[i], ivRecords[record][i]);
  }

  static void setValue(QRVField &field, const Value &value) {
    if (!field.isNumeric()) {
      auto &category = static_cast<QRVCategoricalField &>(field);
      value ? category.setValue(*value) : category.setMissing();
    } else {
      auto &number = static_cast<QRVNumericField &>(field);
      value ? number.setValue(std::stod(*value)) : number.setMissing();
    }
  }

  std::vector<std::vector<Value>> ivRecords;
};

class Messages {
public:
  Messages() { QRVMsg::init({.errorFile = "NONE"}); }
  ~Messages() { QRVMsg::exit(); }
  std::string text() const { return QRVMsg::getInstance()->currentError().text.c_str(); }
  // The number of the message raised since the last call, 0 for none.
  int32_t take() {
    const int32_t number = QRVMsg::getInstance()->currentError().number;
    QRVMsg::getInstance()->iresetMessage();
    return number;
  }
};
