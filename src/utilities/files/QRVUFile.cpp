/*
 * Wraps C files, C++ streams and path strings in static helpers that keep no state of their own.
 * The record operations from opening to reading set errno to 0, make one library call and, when it
 * fails, leave a message number and inserts in QRVUError. A success leaves an older record there,
 * so callers must go by the return value. Finding a line or telling its number means counting line
 * ends from the start of the file, so the cost grows with the position.
 */
#include "QRVUFile.h"

#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstring>
#include <iostream>
#include <istream>
#include <iterator>
#include <limits>

#include "QRVMessages.h"
#include "QRVSeverity.h"
#include "QRVUError.h"

// ---- Files of fixed-size records --------------------------------------------------------------------------

namespace {

// The messages of a failure: for when the system names an error, and for when it doesn't.
struct Messages {
  msg::Number withReason, withoutReason;
};
constexpr Messages openMessages = {msg::fileNotOpened, msg::fileNotOpenedForUnknownReason},
                   closeMessages = {msg::fileNotClosed, msg::fileNotClosedForUnknownReason},
                   writeMessages = {msg::fileNotWritten, msg::fileNotWrittenForUnknownReason},
                   readMessages = {msg::fileNotRead, msg::fileNotReadForUnknownReason};

// Puts errno and its text after the caller's inserts, so a failed open gives the path, the number
// and the text.
short systemFailure(msg::Number number, std::vector<QRVString> inserts = {}) {
  inserts.push_back(QRVString::fromInt(errno));
  inserts.push_back(std::strerror(errno));
  return QRVUError::error(QRV_ERROR, number, std::move(inserts));
}

// Needs errno set to 0 before the failed call, or an older error would pass for the reason. With
// errno still 0 the inserts are dropped.
short failure(Messages messages, std::vector<QRVString> inserts = {}) {
  if (errno == 0) return QRVUError::error(QRV_ERROR, messages.withoutReason);
  return systemFailure(messages.withReason, std::move(inserts));
}

// Converts to double before multiplying, so that a large product cannot wrap around. 128 records
// of 80 bytes give 10, padded to eight characters.
QRVString kilobytes(std::size_t recordSize, std::size_t count) {
  char text[32];
  std::snprintf(text, sizeof text, "%8g",
                static_cast<double>(recordSize) * static_cast<double>(count) / 1024);
  return text;
}

// Unlike failure(), passes the two amounts in both cases, and adds the system's text without its
// number. A read that merely meets the end of the file has no system error to name.
void transferFailure(Messages messages, std::size_t recordSize, std::size_t done, std::size_t count) {
  std::vector<QRVString> inserts = {kilobytes(recordSize, done), kilobytes(recordSize, count)};
  if (errno != 0) inserts.push_back(std::strerror(errno));
  QRVUError::error(QRV_ERROR, errno != 0 ? messages.withReason : messages.withoutReason, std::move(inserts));
}

}  // namespace

QRVUFilePtr QRVUFile::fopenFixRec(const std::string &path, const char *mode) {
  errno = 0;
  QRVUFilePtr file(std::fopen(path.c_str(), mode));
  if (!file) failure(openMessages, {path});
  return file;
}

short QRVUFile::fcloseFixRec(QRVUFilePtr file) {
  errno = 0;
  // release() comes first because fclose ends the stream even when it fails; the deleter must not
  // close it again.
  return std::fclose(file.release()) == 0 ? 0 : failure(closeMessages);
}

short QRVUFile::fflushFixRec(FILE *file) {
  errno = 0;
  return std::fflush(file) == 0 ? 0 : failure(closeMessages);
}

short QRVUFile::rewindFixRec(FILE *file) {
  // rewind returns nothing, so errno is the only sign of a failure.
  errno = 0;
  std::rewind(file);
  return errno == 0 ? 0 : systemFailure(msg::fileNotRewound);
}

std::size_t QRVUFile::fwriteFixRecN(const void *source, std::size_t recordSize, std::size_t count,
                                    FILE *file) {
  errno = 0;
  const std::size_t written = std::fwrite(source, recordSize, count, file);
  if (written < count) transferFailure(writeMessages, recordSize, written, count);
  return written;
}

std::size_t QRVUFile::freadFixRecN(void *target, std::size_t recordSize, std::size_t count, FILE *file) {
  errno = 0;
  const std::size_t read = std::fread(target, recordSize, count, file);
  if (read < count) transferFailure(readMessages, recordSize, read, count);
  return read;
}

int QRVUFile::fseekFixRec(FILE *file, std::size_t recordSize, long record, int whence) {
  return std::fseek(file, static_cast<long>(recordSize) * record, whence);
}

long QRVUFile::countRecordsFixRec(FILE *file, std::size_t recordSize) {
  if (std::fseek(file, 0, SEEK_END) != 0) return -1;
  const long size = std::ftell(file);
  std::rewind(file);
  // The division drops an incomplete last record: 200 bytes in records of 80 give 2. recordSize
  // must not be 0.
  return size < 0 ? -1 : size / static_cast<long>(recordSize);
}

// ---- Lines ------------------------------------------------------------------------------------------------

namespace {

// Reads this many characters, or what is left, and counts the line ends among them.
template <typename Next>
long countLineEnds(long characters, Next next) {
  long lines = 0;
  for (; characters > 0; --characters) {
    const int character = next();
    if (character == EOF) break;
    if (character == '\n') ++lines;
  }
  return lines;
}

long lineAt(std::istream &in, std::streamoff position) {
  in.clear();
  in.seekg(0);
  return countLineEnds(position, [buffer = in.rdbuf()] { return buffer->sbumpc(); });
}

}  // namespace

long QRVUFile::fscanLine(FILE *file, char *buffer, long max) {
  long length = 0;
  int character = 0;
  // The length is tested first, so that no character is read and lost once the buffer is full; the
  // rest of the line stays for the next call. At the end of the file the result is 0, as for an
  // empty line.
  while (length < max && (character = getc_unlocked(file)) != '\n' && character != EOF)
    buffer[length++] = static_cast<char>(character);
  buffer[length] = '\0';
  return length < max ? length : -1;
}

short QRVUFile::fseekLine(FILE *file, long line) {
  std::rewind(file);
  if (line < 0) return 1;
  while (line > 0) {
    // Takes no lock, for speed on single characters, so no other thread may use the file
    // meanwhile.
    const int character = getc_unlocked(file);
    if (character == EOF) break;
    if (character == '\n') --line;
  }
  std::fseek(file, 0, SEEK_CUR);  // so that writing may follow
  return line == 0 ? 0 : QRV_ERROR;
}

short QRVUFile::seekgLine(std::istream &in, long line) {
  // seekg does nothing while failbit is set, so the state is cleared first.
  in.clear();
  in.seekg(0);
  if (line < 0) return 1;
  for (; line > 0 && in.good(); --line) in.ignore(std::numeric_limits<std::streamsize>::max(), '\n');
  return in.good() ? 0 : QRV_ERROR;
}

short QRVUFile::seekpLine(std::iostream &file, long line) {
  return seekgLine(file, line);
}

long QRVUFile::ftellLine(FILE *file) {
  const long position = std::ftell(file);
  std::rewind(file);
  const long line = countLineEnds(position, [file] { return getc_unlocked(file); });
  std::fseek(file, position, SEEK_SET);
  return line;
}

long QRVUFile::tellgLine(std::istream &in) {
  const std::streamoff position = in.tellg();
  const long line = lineAt(in, position);
  in.seekg(position);
  return line;
}

long QRVUFile::tellpLine(std::iostream &file) {
  // A string stream keeps separate positions for reading and writing, so both are saved and put
  // back.
  const std::streamoff readPosition = file.tellg();
  const std::streamoff position = file.tellp();
  const long line = lineAt(file, position);
  file.seekg(readPosition);
  file.seekp(position);
  return line;
}

std::string QRVUFile::getnewLines(std::istream &in, long count) {
  std::string text;
  for (std::string line; count > 0 && std::getline(in, line); --count) {
    text += line;
    // getline reaches the end only on a last line without a line end, so none is added that was
    // not there.
    if (!in.eof()) text += '\n';
  }
  return text;
}

std::string QRVUFile::getnewUntilEOF(std::istream &in) {
  return {std::istreambuf_iterator<char>(in), {}};  // a stream would take a lack of memory for the end
}

// ---- Paths ------------------------------------------------------------------------------------------------

std::string QRVUFile::concatPathFileName(const std::string &directory, const std::string &name) {
  // An empty directory gives the bare name, not one in the root. An empty name gives the directory
  // with its "/".
  const bool complete = directory.empty() || directory.ends_with('/');
  return directory + (complete ? "" : "/") + name;
}

std::size_t QRVUFile::basenameIndex(const std::string &path) {
  if (path.size() < 2) return 0;
  // Starts before the last character, so that a final "/" is passed over: "/a/b/" gives 3, the
  // index of "b/".
  const std::size_t slash = path.rfind('/', path.size() - 2);
  return slash == path.npos ? 0 : slash + 1;
}

std::string QRVUFile::dirname(const std::string &path) {
  const std::size_t index = basenameIndex(path);
  if (index == 0) return ".";
  // Index 1 means that the parent is the root, whose "/" must stay: "/a" gives "/", while "/a/b"
  // gives "/a".
  return path.substr(0, index == 1 ? 1 : index - 1);
}

std::string QRVUFile::makeTaskFileName(const std::string &name, int taskNumber) {
  const std::string suffix = ".I" + std::to_string(taskNumber);
  const bool quoted = name.starts_with("//'") && name.ends_with('\'');
  return quoted ? name.substr(0, name.size() - 1) + suffix + "'" : name + suffix;
}

// Follows links, so a link whose target is missing counts as absent.
bool QRVUFile::exists(const std::string &path) {
  return access(path.c_str(), F_OK) == 0;
}

bool QRVUFile::isDirectory(const std::string &path) {
  struct stat status;
  return stat(path.c_str(), &status) == 0 && S_ISDIR(status.st_mode);
}

bool QRVUFile::isWritableFile(const std::string &path) {
  // Tests by opening; "a+" keeps the contents, and the temporary pointer closes the file at once.
  return QRVUFilePtr(std::fopen(path.c_str(), "a+")) != nullptr;
}

int64_t QRVUFile::getFileSize(const std::string &path) {
  struct stat status;
  return stat(path.c_str(), &status) == 0 ? status.st_size : -1;
}

void QRVUFile::showPermissions(const std::string &path, std::ostream &out) {
  struct stat status;
  if (stat(path.c_str(), &status) != 0) {
    out << "stat error: (" << errno << ") " << std::strerror(errno) << std::endl;
    errno = 0;
    return;
  }
  // Runs parallel to the letters below, so both must keep the same order and length.
  constexpr mode_t bits[] = {S_IRUSR, S_IWUSR, S_IXUSR, S_IRGRP, S_IWGRP, S_IXGRP,
                             S_IROTH, S_IWOTH, S_IXOTH, S_ISVTX, S_ISUID, S_ISGID};
  std::string letters = "rwxrwxrwxXUG";
  // Blanks the letter of each bit that is not set: permissions 0644 leave "rw-r--r-----".
  for (std::size_t bit = 0; bit < letters.size(); ++bit)
    if (!(status.st_mode & bits[bit])) letters[bit] = '-';
  char mode[16];
  std::snprintf(mode, sizeof mode, "%08Xx0", status.st_mode);
  out << "'" << path << "': st_mode=" << mode << ' ' << letters << ", st_uid=" << status.st_uid
      << ", st_gid=" << status.st_gid << std::endl;
}

void QRVUFile::showAllPermissions(const std::string &path, std::ostream &out) {
  for (std::string rest = path; !rest.empty();) {
    showPermissions(rest, out);
    const std::size_t index = basenameIndex(rest);
    // Cuts off the last name and its "/", so "/a/b" becomes "/a" and then empty; the root is
    // therefore shown after the loop.
    rest.resize(index == 0 ? 0 : index - 1);
  }
  if (path.starts_with('/')) showPermissions("/", out);
}
