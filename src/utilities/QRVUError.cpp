/*
 * Keeps each thread's latest error until the next one replaces it.
 */
#include "QRVUError.h"

namespace {
struct StoredError {
  int number = 0;
  std::vector<QRVString> inserts;
};
thread_local StoredError lastError;
}  // namespace

short QRVUError::error(short severity, int number, std::vector<QRVString> inserts) {
  lastError = {number, std::move(inserts)};
  return severity;
}

int QRVUError::number() {
  return lastError.number;
}

// The next error on this thread changes what this reference shows.
const std::vector<QRVString> &QRVUError::inserts() {
  return lastError.inserts;
}
