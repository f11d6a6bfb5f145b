// A thread that runs a call, in the tests: a connection as the extender holds it, and messaging with its
// error log in a file of the test.
#pragma once

#include <gmock/gmock.h>

#include "QRVHRXDatabaseDescr.h"
#include "QRVMsg.h"
#include "QRVTrace.h"
#include "folder.h"
#include "platform/cli/client.h"

// Everything is traced into a file of the test for as long as this lives.
class TraceFile {
public:
  explicit TraceFile(const Folder &folder) : ivPath(folder / "trace.log") {
    QRVTrace::init(nullptr, nullptr, nullptr, QRVTRC_ALL, nullptr, QRV_ALL_COMPONENTS, nullptr, nullptr);
    QRVTrace::getInstance()->setTracefileName(ivPath);
  }
  ~TraceFile() { QRVTrace::exit(); }
  std::string text() const { return contentOf(ivPath); }

private:
  std::string ivPath;
};

inline void expectInOrder(const std::string &text, std::initializer_list<std::string> pieces) {
  size_t place = 0;
  for (const std::string &piece : pieces) {
    place = text.find(piece, place);
    ASSERT_NE(place, std::string::npos) << piece;
  }
}

// The connection of the routine's caller, or one to a file.
class Connection : public QRVHRXDatabaseDescr {
public:
  explicit Connection(const char *file = nullptr) : ivClient(file) {
    ivHenv = ivClient.env;
    ivHdbc = ivClient.dbc;
    ivCallerConnection = !file;
    ivDbProdRelease = "02.01.0000";
  }
  void setRelease(const char *release) { ivDbProdRelease = release; }

private:
  Client ivClient;
};

class MessagingTest : public RoutineTest {
protected:
  ~MessagingTest() override {
    while (QRVMsg::instanceExists()) QRVMsg::exit();
  }

  short start(QRVCallSetup setup = {}) {
    if (!setup.errorFile) setup.errorFile = errorLog.c_str();
    return QRVMsg::init(setup);
  }
  static std::string currentError() { return QRVMsg::getInstance()->currentError().text.c_str(); }
  // What a statement of another connection sees now, a line for each row.
  std::vector<std::string> rows(const std::string &select) {
    Client other(file.c_str());
    return Statement(other).rows(select);
  }

  const std::string file = folder / "test.db", errorLog = folder / "error.log";
};
