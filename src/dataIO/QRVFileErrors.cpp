/*
 * Raises the failure of a file operation as a message, taking the details from errno or from what
 * QRVUError holds.
 */
#include "QRVFileErrors.h"

#include <cerrno>
#include <cstdio>

#include "QRVDMessages.h"
#include "QRVUError.h"

short qrvRaiseWithErrno(msg::Number message, const std::string &fileName) {
  char number[16];
  std::snprintf(number, sizeof number, "0x%04x", errno);
  return qrvRefuse(message, {fileName, number});
}

short qrvRaiseFileError() {
  const std::vector<QRVString> &texts = QRVUError::inserts();
  // Missing inserts are passed as null.
  const auto text = [&](size_t i) { return i < texts.size() ? texts[i].c_str() : nullptr; };
  return qrvRefuse(QRVUError::number(), {text(0), text(1), text(2)});
}
