#include "QRVULogFile.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unicode/bytestream.h>
#include <unicode/calendar.h>
#include <unicode/datefmt.h>
#include <unistd.h>

#include <array>
#include <cerrno>
#include <ctime>
#include <memory>
#include <mutex>

#include "QRVSharedLog.h"

namespace {

bool isPlainFile(int descriptor) {
  struct stat status;
  return fstat(descriptor, &status) == 0 && S_ISREG(status.st_mode) && status.st_nlink == 1;
}

// The time stamps of the process. A format is costly to make, and ICU may crash when it lacks the memory for
// one; so it is kept. So is the text, since many lines are written within a second.
//
// Nothing under the lock calls operator new: the new-handler wants a time stamp too.
class TimeStamps {
public:
  using Text = std::array<char, 200>;

  Text now(const icu::Locale &locale) {
    const std::lock_guard lock(ivMutex);
    if (!ivCalendar || locale != ivLocale) makeFormat(locale);
    if (const std::time_t second = std::time(nullptr); second != ivSecond) {
      ivSecond = second;
      format();
    }
    return ivText;
  }

private:
  // Without memory ICU may hand out a format that lacks its calendar. The next stamp tries again.
  void makeFormat(const icu::Locale &locale) {
    using Format = icu::DateFormat;
    const icu::Locale &usable = locale.isBogus() ? icu::Locale::getRoot() : locale;  // as in QRVLocale
    ivFormat.reset(Format::createDateTimeInstance(Format::kMedium, Format::kMedium, usable));
    const icu::Calendar *calendar = ivFormat ? ivFormat->getCalendar() : nullptr;
    ivCalendar.reset(calendar ? calendar->clone() : nullptr);
    ivLocale = locale;
    ivSecond = 0;
    constexpr int usesUntilComplete = 4;  // ICU builds the rest of a format during its first uses
    for (int use = 0; use < usesUntilComplete; ++use) format();
  }

  void format() {
    ivText = {};
    if (ivCalendar) {
      UErrorCode error = U_ZERO_ERROR;
      ivCalendar->setTime(icu::Calendar::getNow(), error);
      icu::FieldPosition unused;
      icu::UnicodeString time;
      ivFormat->format(*ivCalendar, time, unused);
      time.findAndReplace(u"\u202F", u" ");  // the narrow blank before AM and PM, which few terminals show
      icu::CheckedArrayByteSink text(ivText.data(), ivText.size() - 1);
      time.toUTF8(text);
    }
    std::tm local;
    if (!ivText[0])
      std::strftime(ivText.data(), ivText.size(), "%a %b %e %H:%M:%S %Y", localtime_r(&ivSecond, &local));
  }

  std::mutex ivMutex;
  icu::Locale ivLocale;
  std::unique_ptr<icu::DateFormat> ivFormat;
  // Handed to the format with each stamp. Without it the format would copy its own each time, and ICU does
  // not check whether there was memory for that.
  std::unique_ptr<icu::Calendar> ivCalendar;
  std::time_t ivSecond = 0;
  Text ivText = {};
};

}  // namespace

bool QRVULogFile::open(const std::string &path, Origin origin, bool append) {
  close();
  if (qrvSharedLog(path) == path) origin = WELL_KNOWN;  // it may have been chosen from SQL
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
  // Neither allocated nor destroyed: the new-handler may be the first to ask, the end of the process the last.
  alignas(TimeStamps) static char place[sizeof(TimeStamps)];
  static TimeStamps &stamps = *new (place) TimeStamps;
  return stamps.now(locale).data();
}
