#include "QRVDResultFile.h"

#include <fcntl.h>
#include <sys/sendfile.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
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

bool isPipe(const QRVString &fileName) {
  struct stat status = {};
  return ::stat(fileName.c_str(), &status) == 0 && S_ISFIFO(status.st_mode);
}

short writeFile(const QRVString &fileName, const std::function<short(std::fstream &)> &write) {
  const QRVDBrokenPipe isAFailure;
  std::fstream file;
  qrvOpenResultFile(file, fileName);
  if (!file) return QRV_ERROR;
  const short rc = write(file);
  file.close();
  return rc < 0 || file ? rc : short{QRV_ERROR};
}

// The new file takes the name of the old one, its permissions and its owner. False when it must not, and for a mount
// point: the old one has not changed then.
bool moveTo(const char *place, const char *newFile, const struct stat &old) {
  return ::chown(newFile, old.st_uid, old.st_gid) == 0 && ::chmod(newFile, old.st_mode) == 0 &&
         ::rename(newFile, place) == 0;
}

// Overwrites a file with a new one. It begins with the room that this takes, so that a full disk changes nothing.
bool overwrite(const char *place, const char *newFile) {
  const QRVUFilePtr from(std::fopen(newFile, "rbe"));
  QRVUFilePtr to(std::fopen(place, "r+be"));
  if (!from || !to) return false;
  const int target = ::fileno(to.get());
  const int64_t size = QRVUFile::getFileSize(newFile), oldSize = QRVUFile::getFileSize(place);
  if (size > oldSize && ::posix_fallocate(target, 0, size) != 0) {
    std::error_code ignored;
    std::filesystem::resize_file(place, oldSize, ignored);
    return false;
  }
  for (int64_t left = size; left > 0;) {
    const ssize_t copied = ::sendfile(target, ::fileno(from.get()), nullptr, left);
    if (copied <= 0) return false;
    left -= copied;
  }
  return ::ftruncate(target, size) == 0 && std::fclose(to.release()) == 0;
}

}  // namespace

QRVDBrokenPipe::QRVDBrokenPipe() {
  ::sigemptyset(&ivSignal);
  ::sigaddset(&ivSignal, SIGPIPE);
  ::pthread_sigmask(SIG_BLOCK, &ivSignal, &ivCallersMask);
}

QRVDBrokenPipe::~QRVDBrokenPipe() {
  const int error = errno;  // of the file, for the message
  constexpr timespec noTime = {};
  ::sigtimedwait(&ivSignal, nullptr, &noTime);  // takes the signal that has come, if any
  ::pthread_sigmask(SIG_SETMASK, &ivCallersMask, nullptr);
  errno = error;
}

void qrvOpenResultFile(std::fstream &file, const QRVString &fileName, QRVDOldContent oldContent) {
  makeFile(fileName);
  file.imbue(std::locale::classic());
  std::ios::openmode mode = std::ios::in | std::ios::out;
  if (oldContent == QRVDOldContent::DROP) {
    // A stream that reads, too, would be a reader of its own pipe: it would not wait for the other one, and what he
    // has not read by its end would be lost.
    mode = isPipe(fileName) ? std::ios::out : mode | std::ios::trunc;
  }
  file.open(fileName.c_str(), mode);
}

short qrvReplaceFile(const QRVString &fileName, const std::function<short(std::fstream &)> &write) {
  const bool isNew = makeFile(fileName);
  std::error_code error;
  const std::filesystem::path place = std::filesystem::canonical(fileName.c_str(), error);  // behind links
  struct stat old = {};
  ::stat(place.c_str(), &old);
  // A pipe or a device has no content that could be lost. A read-only file could be replaced, but must not be: to
  // open it fails.
  if (!S_ISREG(old.st_mode) || ::access(place.c_str(), W_OK) != 0) return writeFile(fileName, write);

  const std::filesystem::path folder = place.parent_path();
  const bool isInFolder = ::access(folder.c_str(), W_OK) == 0;  // else in that for temporary files
  QRVUTempFile written(isInFolder ? folder : "", "QRV");
  const char *newFile = written.path().c_str();
  short rc = written && written.close() ? writeFile(newFile, write) : short{QRV_ERROR};
  if (rc >= 0 && !(isInFolder && moveTo(place.c_str(), newFile, old)) && !overwrite(place.c_str(), newFile))
    rc = QRV_ERROR;
  if (rc < 0 && isNew) std::filesystem::remove(place, error);
  return rc;
}

short qrvWriteXMLFile(const QRVString &fileName, int precision,
                      const std::function<short(QRVUXMLostream &)> &write) {
  return qrvReplaceFile(fileName, [&](std::fstream &file) {
    file.precision(precision);
    QRVUXMLostream out(file);
    const short rc = write(out);
    out.flushPendingStuff();
    return rc;
  });
}
