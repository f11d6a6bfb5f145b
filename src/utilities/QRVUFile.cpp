/*
 * Asks the file system about paths, and picks the directory for temporary files.
 */
#include "QRVUFile.h"

#include <sys/stat.h>
#include <unistd.h>

#include <cstdlib>

std::string QRVUFile::getTempDirectory() {
  // In a set-user-ID program secure_getenv yields null, so /tmp is used there.
  const char *configured = secure_getenv("TMPDIR");
  std::string directory = configured && isDirectory(configured) ? configured : "/tmp";
  if (!directory.ends_with('/')) directory += '/';
  return directory;
}

bool QRVUFile::exists(const std::string &path) {
  return access(path.c_str(), F_OK) == 0;
}

bool QRVUFile::isDirectory(const std::string &path) {
  struct stat status;
  return stat(path.c_str(), &status) == 0 && S_ISDIR(status.st_mode);
}
