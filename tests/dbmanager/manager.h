// A database manager in the tests: on the caller's connection, with a second schema MINE, and with a trace from
// which a test reads what was sent to the server.
#pragma once

#include <utility>

#include "QRVPDbManager.h"
#include "QRVTrace.h"
#include "messaging/messaging.h"
#include "messaging/reportTables.h"

using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;
using testing::StartsWith;

using Texts = std::vector<std::string>;

inline const QRVPDbDialect &serial1 = QRVPDbDialect::of("HRX/TEST", "01.00.0000");
inline const QRVPDbDialect &serial2 = QRVPDbDialect::of("HRX/TEST", "02.01.0000");
inline const QRVPDbDialect &version5 = QRVPDbDialect::of("HRX/TEST", "05.00.0000");
inline const QRVPDbDialect &version52 = QRVPDbDialect::of("HRX/TEST", "05.02.0000");
inline const QRVPDbDialect &version6 = QRVPDbDialect::of("HRX/TEST", "06.01.0000");
inline const QRVPDbDialect &parallel11 = QRVPDbDialect::of("HRX/8800 ZKW", "01.01.0000");
inline const QRVPDbDialect &parallel12 = QRVPDbDialect::of("HRX/8800 ZKW", "01.02.0000");
inline const QRVPDbDialect &mainframe = QRVPDbDialect::of("HRX", "05.01.0000");
inline const QRVPDbDialect *const allDialects[] = {&serial1,  &serial2,    &version5,   &version52,
                                                   &version6, &parallel11, &parallel12, &mainframe};

inline QRVPTableInfo tableNamed(const char *name, const char *tablespace = "") {
  return {.name = name, .schema = "MINE", .type = 'T', .tablespace = tablespace};
}

// "ID ASC, SEQ DESC"
inline std::string columnsOf(const QRVPIndexInfo &index) {
  QRVString text;
  for (const auto &[name, ordering] : index.columns)
    text.append((text.isEmpty() ? "" : ", ") + name + (ordering.isEmpty() ? "" : " ") + ordering);
  return text.c_str();
}

inline Texts definitionsOf(const QRVPDbManager::Columns &columns) {
  Texts definitions;
  for (const QRVPColumnInfo &column : columns) definitions.push_back(column.definition.c_str());
  return definitions;
}

class ManagerTest : public MessagingTest {
protected:
  ManagerTest() {
    database.run("ATTACH ':memory:' AS MINE");
    start();
    QRVTrace::init("", "test.log", "", QRVTRC_BASIC, "", QRV_PROCESSING_LIBRARY, nullptr, nullptr);
    QRVTrace::getInstance()->setTracefileName(folder / "trace.log");
    QRVTrace::getInstance()->setPrintTimestamp(false);
    use(serial2);
  }
  ~ManagerTest() override {
    manager.reset();
    while (QRVMsg::instanceExists()) QRVMsg::exit();  // before its connection ends
    QRVTrace::exit();
  }

  void use(const QRVPDbDialect &dialect) {
    manager = QRVPDbManager::create(connection, dialect);
    trace();
  }
  void run(std::initializer_list<std::string> statements) {
    for (const std::string &statement : statements) database.run(statement);
  }
  // What the connection itself sees, committed or not.
  Texts select(const std::string &query) {
    Client client;
    return Statement(client).rows(query);
  }

  // From here on a table of the catalog stays as it is now, but for the changes that the test makes to it.
  void freeze(const std::string &table) {
    run({"CREATE TEMP TABLE FROZEN AS SELECT * FROM " + table, "DROP VIEW " + table,
         "CREATE TABLE " + table + " AS SELECT * FROM FROZEN", "DROP TABLE FROZEN"});
  }
  // From here on each message commits, with its row of an error table.
  void reportIntoErrorTable() {
    database.run(createErrorTable);
    ASSERT_EQ(start({.errorTable = "ERRORS", .connection = &connection}), 0);
  }
  // Until the next rollback.
  void refuseCommit() {
    run({"PRAGMA foreign_keys = ON", "CREATE TABLE IF NOT EXISTS PARENT (A INTEGER PRIMARY KEY)",
         "CREATE TABLE IF NOT EXISTS CHILD (A INTEGER REFERENCES PARENT DEFERRABLE INITIALLY DEFERRED)",
         "BEGIN", "INSERT INTO CHILD VALUES (1)"});
  }

  // Each of these takes what has come since it was last asked.
  static std::string message() {
    const std::string text = QRVMsg::getInstance()->currentError().text.c_str();
    QRVMsg::getInstance()->iresetMessage();
    return text;
  }
  std::string trace() {
    const std::string all = contentOf(folder / "trace.log");
    return all.substr(std::exchange(ivTraceRead, all.size()));
  }
  // The statements that change something, with "COMMIT" and "ROLLBACK" between them.
  Texts statements() {
    Texts sent;
    std::istringstream lines(trace());
    for (std::string line; std::getline(lines, line);) {
      const std::string label = "  SQL statement = ";
      if (line.starts_with(label)) sent.push_back(line.substr(label.size()));
      if (line.ends_with("COMMIT being issued.")) sent.push_back("COMMIT");
      if (line.ends_with("ROLLBACK being issued.")) sent.push_back("ROLLBACK");
    }
    return sent;
  }

  Connection connection;
  std::unique_ptr<QRVPDbManager> manager;
  short rc = 0;

private:
  size_t ivTraceRead = 0;
};
