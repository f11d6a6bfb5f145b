#include "QRVULogFile.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unicode/datefmt.h>
#include <unistd.h>

#include <cerrno>
#include <ctime>
#include <memory>

#include "QRVPerThread.h"

namespace {

bool isPlainFile(int descriptor) {
  struct stat status;
  return fstat(descriptor, &status) == 0 && S_ISREG(status.st_mode) && status.st_nlink == 1;
}

// A format is costly to make, and many lines are written within a second.
struct LastTimeStamp {
  icu::Locale locale;
  std::unique_ptr<icu::DateFormat> format;
  std::time_t second = 0;
  std::string text;
};

std::string newTimeStamp(const icu::DateFormat *format) {
  std::string text;
  if (format) {
    icu::UnicodeString time;
    format->format(icu::Calendar::getNow(), time);
    time.findAndReplace(u"\u202F", u" ");  // the narrow blank before AM and PM, which few terminals show
    time.toUTF8String(text);
  }
  if (text.empty()) {
    const std::time_t now = std::time(nullptr);
    std::tm local;
    char fallback[64];
    text.assign(fallback,
                std::strftime(fallback, sizeof fallback, "%a %b %e %H:%M:%S %Y", localtime_r(&now, &local)));
  }
  return text;
}

}  // namespace

bool QRVULogFile::open(const std::string &path, Origin origin, bool append) {
  close();
  int flags = O_WRONLY | O_APPEND | O_CLOEXEC;
  // A pipe that was planted under a well-known name must not hold up the server.
  if (origin == WELL_KNOWN) flags |= O_NOFOLLOW | O_NONBLOCK;
  // In the shared temporary directory the kernel refuses O_CREAT for a file that another account has made.
  ivDescriptor = ::open(path.c_str(), flags);
  if (!isOpen() && errno == ENOENT) {
    ivDescriptor = ::open(path.c_str(), flags | O_CREAT | O_EXCL, 0664);
    ivIsNew = isOpen();
    // Somebody else was faster, or this is a link to a file that is still to be made.
    if (!isOpen() && errno == EEXIST) ivDescriptor = ::open(path.c_str(), flags | O_CREAT, 0664);
    if (isOpen()) errno = 0;
  }
  if (!isOpen()) return false;
  if (origin == WELL_KNOWN && !isPlainFile(ivDescriptor)) {
    close();
    errno = EPERM;
    return false;
  }
  if (!append && ftruncate(ivDescriptor, 0) != 0) errno = 0;  // a device or a pipe has nothing to empty
  return true;
}

void QRVULogFile::close() {
  if (isOpen()) ::close(ivDescriptor);
  ivDescriptor = -1;
  ivIsNew = false;
}

void QRVULogFile::shareWithAll() {
  if (ivIsNew && fchmod(ivDescriptor, 0666) != 0) errno = 0;  // a file system without permissions
}

bool QRVULogFile::writeLine(std::string_view text) {
  std::string line;
  line.reserve(text.size() + 1);
  line.append(text).push_back('\n');
  for (std::string_view rest = line; !rest.empty();) {
    const ssize_t written = ::write(ivDescriptor, rest.data(), rest.size());
    if (written < 0 && errno == EINTR) continue;
    if (written <= 0) return false;
    rest.remove_prefix(written);
  }
  return true;
}

std::string QRVULogFile::timeStamp(const icu::Locale &locale) {
  LastTimeStamp &last = QRVPerThread<LastTimeStamp>::get();
  if (!last.format || locale != last.locale) {
    using Format = icu::DateFormat;
    last = {locale,
            std::unique_ptr<Format>(Format::createDateTimeInstance(Format::kMedium, Format::kMedium, locale)),
            0, ""};
  }
  if (const std::time_t now = std::time(nullptr); now != last.second) {
    last.text = newTimeStamp(last.format.get());
    last.second = now;
  }
  return last.text;
}
