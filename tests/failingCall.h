// Lets a call of the call-level interface fail, as the small server never would. A test program that wants this uses
// the library failingCall, which has the linker lead its calls through here.
//
//   const FailingCall second("SQLBindCol", 1);
#pragma once

#include <string_view>

class FailingCall {
public:
  // What SQLError tells of it.
  static constexpr char sqlState[] = "HY000", text[] = "failed for the test";

  // So many calls of that name pass; the next one is not made and answers SQL_ERROR. One object at a time.
  explicit FailingCall(std::string_view name, int passing = 0);
  ~FailingCall();
  FailingCall(const FailingCall &) = delete;

  bool hasFailed() const;
};
