// A text file to which threads and processes append whole lines: the trace, the error log, a progress file.
#pragma once

#include <unicode/locid.h>

#include <string>
#include <string_view>

#include "export.h"

class QRV_EXPORT QRVULogFile {
public:
  // Where a path comes from. CONFIGURED: from whoever runs the server; it may be any kind of file.
  // WELL_KNOWN: the system's own name in the shared temporary directory. Anybody can foresee that and plant a
  // link there, through which the server would write into another of its files: so only a plain file is
  // opened.
  enum Origin { CONFIGURED, WELL_KNOWN };

  QRVULogFile() = default;
  QRVULogFile(const QRVULogFile &) = delete;
  QRVULogFile &operator=(const QRVULogFile &) = delete;
  ~QRVULogFile() { close(); }

  // Opens the file in place of the one that was open, creating it with the permissions 0664 less the
  // process's mask. Errors leave errno set and no file open.
  bool open(const std::string &path, Origin origin, bool append = true);
  bool isOpen() const { return ivDescriptor >= 0; }
  void close();
  // Lets every account append, if open has just made the file. One that was there keeps its permissions: whoever
  // can name the log must not get at the other files of the server's account.
  void shareWithAll();
  // Appends the text and a line end with one call of the system, so that lines never mix.
  bool writeLine(std::string_view text);

  // The date and time now, as people of this locale write them, in UTF-8.
  static std::string timeStamp(const icu::Locale &locale);

private:
  int ivDescriptor = -1;
  bool ivIsNew = false;
};
