#include "QRVDResultFile.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cstdio>
#include <filesystem>

#include "QRVDMessages.h"
#include "QRVUTempFile.h"

namespace {

// A stream cannot be told the permissions of a new file. False when there is one already.
bool makeFile(const QRVString &fileName) {
  const int made = ::open(fileName.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0664);
  return made >= 0 && ::close(made) == 0;
}

short writeFile(const QRVString &fileName, const std::function<short(std::fstream &)> &write) {
  std::fstream file;
  qrvOpenResultFile(file, fileName);
  if (!file) return QRV_ERROR;
  const short rc = write(file);
  file.close();
  return rc < 0 || file ? rc : short{QRV_ERROR};
}

}  // namespace

void qrvOpenResultFile(std::fstream &file, const QRVString &fileName, QRVDOldContent oldContent) {
  makeFile(fileName);
  file.imbue(std::locale::classic());
  const std::ios::openmode mode = std::ios::in | std::ios::out;
  file.open(fileName.c_str(), oldContent == QRVDOldContent::DROP ? mode | std::ios::trunc : mode);
}

short qrvReplaceFile(const QRVString &fileName, const std::function<short(std::fstream &)> &write) {
  const bool isNew = makeFile(fileName);
  std::error_code error;
  const std::filesystem::path place = std::filesystem::canonical(fileName.c_str(), error);  // behind links
  const std::filesystem::path folder = place.parent_path();
  struct stat old = {};
  ::stat(place.c_str(), &old);
  // A pipe or a device cannot be replaced, nor can a file in a folder where we must not write. A read-only file
  // could be, but must not: to open it fails.
  const bool isReplaceable =
      S_ISREG(old.st_mode) && ::access(folder.c_str(), W_OK) == 0 && ::access(place.c_str(), W_OK) == 0;
  if (!isReplaceable) return writeFile(fileName, write);

  QRVUTempFile beside(folder, "QRV");
  const char *newFile = beside.path().c_str();
  // A file keeps its owner: where the new one cannot be given to that, the old one is written in place.
  if (beside && ::chown(newFile, old.st_uid, old.st_gid) != 0) return writeFile(fileName, write);
  short rc = beside && beside.close() ? writeFile(newFile, write) : short{QRV_ERROR};
  if (rc >= 0 && (::chmod(newFile, old.st_mode) != 0 || ::rename(newFile, place.c_str()) != 0))
    rc = QRV_ERROR;
  if (rc < 0 && isNew) std::filesystem::remove(place, error);
  return rc;
}

short qrvWriteXMLFile(const QRVString &fileName, int precision,
                      const std::function<short(QRVUXMLostream &)> &write) {
  short rc = 0;
  const short written = qrvReplaceFile(fileName, [&](std::fstream &file) {
    file.precision(precision);
    QRVUXMLostream out(file);
    rc = write(out);
    out.flushPendingStuff();
    return short{0};
  });
  return written < 0 ? written : rc;
}
