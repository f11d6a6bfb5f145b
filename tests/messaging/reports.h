// A call that reports into tables of the user, in the tests.
#pragma once

#include "messaging.h"
#include "reportTables.h"

constexpr char errorInserts[] =
    ", PARG1 VARCHAR(100), PARG2 VARCHAR(100), PARG3 VARCHAR(100), PARG4 VARCHAR(100), PARG5 VARCHAR(100), "
    "PARG6 VARCHAR(100)";

inline QRVCallId id(unsigned char last) {
  unsigned char bytes[QRVCallId::Length] = {};
  bytes[QRVCallId::Length - 1] = last;
  return QRVCallId(bytes);
}

class ReportTableTest : public MessagingTest {
protected:
  ~ReportTableTest() override {
    while (QRVMsg::instanceExists()) QRVMsg::exit();  // before the connection goes
  }
  void create(const std::string &table, const std::string &columns) {
    database.run("CREATE TABLE " + table + " (" + columns + ")");
  }

  Connection connection;
};
