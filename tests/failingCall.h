// Lets a call of the call-level interface fail, as the small server never would. A test program that wants this uses
// the library failingCall, which has the linker lead its calls through here.
//
//   const FailingCall second("SQLBindCol", 1);
#pragma once

#include <cstdint>
#include <string_view>
#include <utility>
#include <vector>

class FailingCall {
public:
  // What SQLError tells of it.
  static constexpr char sqlState[] = "HY000", text[] = "failed for the test";

  // This many calls of that name pass; the next one is not made and answers SQL_ERROR. One object at a time.
  explicit FailingCall(std::string_view name, int passing = 0);
  ~FailingCall();
  FailingCall(const FailingCall &) = delete;

  bool hasFailed() const;
};

// Lets SQLColAttributes tell the declared sizes of the columns, in characters, as most servers do. The small one tells
// the bytes of their longest values.
class DeclaredSizes {
public:
  explicit DeclaredSizes(std::vector<int32_t> sizes);
  ~DeclaredSizes();
  DeclaredSizes(const DeclaredSizes &) = delete;
};

// The sizes of the column and of a piece that SQLBindParameter was last told for a large object.
std::pair<uint32_t, int32_t> sizesOfBoundObject();
