// The error log: every message that is raised, with its time and thread, appended to a text file that all
// threads and processes share, or to the standard error stream.
#pragma once

#include <unicode/locid.h>

#include <string_view>

#include "QRVULogFile.h"

class QRVErrorLog {
public:
  // A null name is the standard error stream, "NONE" no log at all, any other a file. When the file cannot be
  // opened the result is false and the standard error stream takes its place.
  bool open(const char *name, QRVULogFile::Origin origin);

  // Writes two lines at once: the time and the thread, then the message, cut to 1024 bytes. Texts are UTF-8.
  void writeMessage(std::string_view message, const icu::Locale &locale);
  void writeLine(std::string_view line);

private:
  bool ivIsOn = true;
  QRVULogFile ivFile;  // the standard error stream while it is not open
};
