/*
 * Strips the temporary directory from the name, accepts only a slash-free ".log" rest, and returns
 * its full path.
 */
#include "QRVSharedLog.h"

#include "QRVUFile.h"

std::optional<std::string> qrvSharedLog(std::string_view name) {
  const std::string directory = QRVUFile::getTempDirectory();
  if (name.starts_with(directory)) name.remove_prefix(directory.size());
  if (name.find('/') != name.npos || !name.ends_with(".log")) return std::nullopt;
  return directory + std::string(name);
}
