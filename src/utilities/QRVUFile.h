// Files: the temporary directory, temporary files and their removal, files of fixed-size records, lines and
// paths. Paths are std::string, as the system knows them.
#pragma once

#include <string>

#include "export.h"

class QRV_EXPORT QRVUFile {
public:
  // TMPDIR when that is a directory, else the system's; ends with "/".
  static std::string getTempDirectory();
  static bool exists(const std::string &path);
  static bool isDirectory(const std::string &path);
};
