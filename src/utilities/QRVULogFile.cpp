#include "QRVULogFile.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unicode/datefmt.h>
#include <unistd.h>

#include <cerrno>
#include <ctime>
#include <memory>

namespace {

bool isPlainFile(int descriptor) {
  struct stat status;
  return fstat(descriptor, &status) == 0 && S_ISREG(status.st_mode) && status.st_nlink == 1;
}

std::string newTimeStamp(const icu::Locale &locale) {
  std::string text;
  const std::unique_ptr<icu::DateFormat> format(
      icu::DateFormat::createDateTimeInstance(icu::DateFormat::kMedium, icu::DateFormat::kMedium, locale));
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
    errno = 0;
    ivDescriptor = ::open(path.c_str(), flags | O_CREAT, 0664);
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
}

void QRVULogFile::shareWithAll() {
  if (isOpen() && isPlainFile(ivDescriptor) && fchmod(ivDescriptor, 0666) != 0)
    errno = 0;  // another account's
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
  // A format is costly to make, and many lines are written within a second.
  thread_local struct {
    std::time_t second = 0;
    icu::Locale locale;
    std::string text;
  } last;
  const std::time_t now = std::time(nullptr);
  if (now != last.second || locale != last.locale) last = {now, locale, newTimeStamp(locale)};
  return last.text;
}
