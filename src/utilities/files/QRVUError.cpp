#include "QRVUError.h"

#include "QRVPerThread.h"

namespace {
struct StoredError {
  int number = 0;
  std::vector<QRVString> inserts;
};
using LastError = QRVPerThread<StoredError>;
}  // namespace

short QRVUError::error(short severity, int number, std::vector<QRVString> inserts) {
  LastError::get() = {number, std::move(inserts)};
  return severity;
}

int QRVUError::number() {
  return LastError::get().number;
}

const std::vector<QRVString> &QRVUError::inserts() {
  return LastError::get().inserts;
}
