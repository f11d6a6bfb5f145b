/*
 * Keeps one failure for each thread, which error() replaces and number() and inserts() read back.
 */
#include "QRVUError.h"

#include "QRVPerThread.h"

namespace {
struct StoredError {
  msg::Number number{};
  std::vector<QRVString> inserts;
};
using LastError = QRVPerThread<StoredError>;
}  // namespace

short QRVUError::error(short severity, msg::Number number, std::vector<QRVString> inserts) {
  LastError::get() = {number, std::move(inserts)};
  return severity;
}

msg::Number QRVUError::number() {
  return LastError::get().number;
}

// Refers to the thread's live record, so copy the inserts before another failure replaces them.
const std::vector<QRVString> &QRVUError::inserts() {
  return LastError::get().inserts;
}
