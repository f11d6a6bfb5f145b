// The last failure of a file operation on this thread: a message number and its inserts. The file layer
// stands below messaging and cannot raise messages; the data input reads the failure here and raises it.
#pragma once

#include <vector>

#include "QRVComponent.h"
#include "QRVString.h"
#include "export.h"

class QRV_EXPORT QRVUError {
public:
  // Replaces the whole record, and returns the severity:
  //
  //   return QRVUError::error(QRV_ERROR, msg::fileNotOpened, {path});
  static short error(short severity, msg::Number number, std::vector<QRVString> inserts = {});

  static msg::Number number();  // 0 until the thread's first failure
  static const std::vector<QRVString> &inserts();
};
