// What becomes of an operation when a call of the call-level interface fails under it.
#pragma once

#include <functional>

#include "failingCall.h"
#include "messaging.h"

struct Failure {
  const char *call;
  int passing;         // calls of that name before it
  std::string record;  // that the trace must show
};

// With each failure the operation answers false, raises the server's diagnostics and leaves an error; without one
// it succeeds.
inline void expectToFailAt(std::initializer_list<Failure> failures, const std::function<bool()> &operation) {
  for (const auto &[call, passing, record] : failures) {
    SCOPED_TRACE(call + (" " + std::to_string(passing)));
    const Folder folder;
    const TraceFile trace(folder);
    QRVMsg::getInstance()->iresetMessage();
    const FailingCall failing(call, passing);
    EXPECT_FALSE(operation());
    EXPECT_TRUE(failing.hasFailed());
    EXPECT_EQ(QRVMsg::getInstance()->currentError().severity, QRV_ERROR);
    EXPECT_THAT(trace.text(),
                testing::AllOf(testing::HasSubstr(FailingCall::text), testing::HasSubstr(record)));
  }
  EXPECT_TRUE(operation());
}
