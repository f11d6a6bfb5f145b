// A temporary file of an engine or cursor. It is removed with its object or, should the process end before,
// at normal exit and on the signals that end a process.
//
// It is made exclusively, under a name that nobody can foresee, and only the server's account can read it.
// The name is the prefix of the use, six characters of chance, and the host id: /tmp/SLIQx3Tq9a.7f0101
#pragma once

#include <cstdint>
#include <string>

#include "QRVUFile.h"
#include "export.h"

class QRV_EXPORT QRVUTempFile {
public:
  QRVUTempFile() = default;  // no file
  // Opens a new file for reading and writing. An empty directory stands for the system's temporary directory.
  // After a failure the object is false, errno tells the reason, and path() the pattern of the name.
  QRVUTempFile(const std::string &directory, const std::string &prefix);
  QRVUTempFile(QRVUTempFile &&other) noexcept { swap(other); }
  QRVUTempFile &operator=(QRVUTempFile &&other) noexcept {
    QRVUTempFile(std::move(other)).swap(*this);
    return *this;
  }
  ~QRVUTempFile();

  explicit operator bool() const { return ivRegistration != 0; }
  const std::string &path() const { return ivPath; }
  FILE *stream() const { return ivStream.get(); }  // null while the file is closed

  // Whoever has more files than the process may open closes them in between. Both return false with errno set
  // when that fails; close also when data could not be written.
  bool close();
  bool reopen();  // at its start, with its contents

private:
  void swap(QRVUTempFile &other) noexcept;

  std::string ivPath;
  QRVUFilePtr ivStream;
  uint64_t ivRegistration = 0;
};
