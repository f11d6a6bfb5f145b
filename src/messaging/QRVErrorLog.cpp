/*
 * Sends each line to the shared file if one is open and otherwise to standard error, unless the
 * log is off.
 */
#include "QRVErrorLog.h"

#include <iostream>
#include <string>

#include "QRVMutex.h"
#include "QRVUTF8.h"

bool QRVErrorLog::open(const char *name, QRVULogFile::Origin origin) {
  ivFile.close();
  // Set before the file is tried: if opening fails, the log stays on with no open file, and
  // writeLine falls back to standard error.
  ivIsOn = !name || std::string_view(name) != "NONE";
  if (!name || !ivIsOn) return true;
  if (!ivFile.open(name, origin)) return false;
  ivFile.shareWithAll();
  return true;
}

void QRVErrorLog::writeMessage(std::string_view message, const icu::Locale &locale) {
  if (!ivIsOn) return;
  constexpr size_t longestMessage = 1024;  // bytes
  writeLine(QRVULogFile::timeStamp(locale) + " TID: " + std::to_string(QRVMutex::getCurrentThreadID()) +
            " \n" + std::string(qrvCutUTF8(message, longestMessage)));
}

void QRVErrorLog::writeLine(std::string_view line) {
  if (!ivIsOn) return;
  if (ivFile.isOpen()) {
    ivFile.writeLine(line);
  } else {
    std::cerr << std::string(line) + '\n';
  }
}
