// A text file to which threads and processes append whole lines: the trace and the error log.
#pragma once

#include <unicode/locid.h>

#include <string>
#include <string_view>
#include <utility>

#include "export.h"

class QRV_EXPORT QRVULogFile {
public:
  // Where a path comes from. Anybody can foresee our own file names in the shared temporary directory and
  // plant a link there, which would make the server write into another of its files: such a name must be a
  // plain file.
  enum Origin { CONFIGURED, WELL_KNOWN };

  QRVULogFile() = default;
  QRVULogFile(QRVULogFile &&other) noexcept : ivDescriptor(std::exchange(other.ivDescriptor, -1)) {}
  QRVULogFile &operator=(QRVULogFile &&other) noexcept {
    std::swap(ivDescriptor, other.ivDescriptor);
    return *this;
  }
  ~QRVULogFile() { close(); }

  // Opens the file in place of the one that was open, creating it with the permissions 0664 less the
  // process's mask. Errors leave errno set and no file open.
  bool open(const std::string &path, Origin origin, bool append = true);
  bool isOpen() const { return ivDescriptor >= 0; }
  void close();
  // Lets every account of the machine append to a plain file of ours; does nothing to devices and linked
  // files.
  void shareWithAll();
  // Appends the text and a line end with one call of the system, so that lines never mix.
  bool writeLine(std::string_view text);

  // The date and time now, as people of this locale write them, in UTF-8.
  static std::string timeStamp(const icu::Locale &locale);

private:
  int ivDescriptor = -1;
};
