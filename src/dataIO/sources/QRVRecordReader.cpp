/*
 * Keeps a block whose bytes from ivBegin to ivEnd have been read from the descriptor but not yet
 * handed out. readLine, readBytes and skipLines look there first and call readMore when that does
 * not suffice; a record is taken by moving ivBegin. readMore may move the bytes or reallocate the
 * block, which is why earlier views end there.
 */
#include "QRVRecordReader.h"

#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>

namespace {

constexpr size_t BlockSize = 64 * 1024;

long sizeOf(int descriptor) {
  struct stat status;
  return fstat(descriptor, &status) == 0 && S_ISREG(status.st_mode) ? status.st_size : -1;
}

}  // namespace

QRVRecordReader::QRVRecordReader(int descriptor) : ivDescriptor(descriptor), ivFileSize(sizeOf(descriptor)) {}

QRVRecordReader::Result QRVRecordReader::readMore() {
  if (ivBegin > 0) {
    std::copy(ivBlock.begin() + ivBegin, ivBlock.begin() + ivEnd, ivBlock.begin());
    ivEnd -= ivBegin;
    ivBegin = 0;
  }
  // Only a full block grows: first to 64 KiB, then to double its size.
  if (ivEnd == ivBlock.size()) ivBlock.resize(std::max(BlockSize, 2 * ivEnd));

  ssize_t count;
  do {
    count = read(ivDescriptor, ivBlock.data() + ivEnd, ivBlock.size() - ivEnd);
  } while (count < 0 && errno == EINTR);
  if (count < 0) return FAILED;
  ivEnd += count;
  ivBytesRead += count;
  if (count > 0) return RECORD;
  // A pipe has the size -1, so its end is END. For a file that ends early errno is set here, as
  // read itself reported no error.
  if (ivBytesRead >= ivFileSize) return END;
  errno = ENODATA;
  return FAILED;
}

QRVRecordReader::Result QRVRecordReader::readLine(size_t maxLength, std::string_view &record) {
  size_t length = unread().find('\n');
  // With a maximum of 13, 13 bytes without a line end need another read, as the 14th may be the
  // line end; 14 such bytes are too long.
  while (length == std::string_view::npos && unread().size() <= maxLength) {
    const size_t searched = unread().size();
    const Result more = readMore();
    if (more == FAILED || unread().empty()) return more;
    length = more == END ? searched : unread().find('\n', searched);
  }
  record = unread().substr(0, length);
  if (length > maxLength) return BAD_LINE;
  ivBegin = std::min(ivBegin + length + 1, ivEnd);
  if (length > 0) return RECORD;

  // An empty line is a bad one, unless nothing follows: then it is the end of the file.
  const Result more = unread().empty() ? readMore() : RECORD;
  return more == RECORD ? BAD_LINE : more;
}

QRVRecordReader::Result QRVRecordReader::readBytes(size_t length, std::string_view &record) {
  while (unread().size() < length) {
    const Result more = readMore();
    if (more != RECORD) return more == END && !unread().empty() ? INCOMPLETE : more;
  }
  record = unread().substr(0, length);
  ivBegin += length;
  return RECORD;
}

QRVRecordReader::Result QRVRecordReader::skipLines(long count) {
  while (count > 0) {
    if (const size_t length = unread().find('\n'); length != std::string_view::npos) {
      ivBegin += length + 1;
      --count;
    } else {
      // The part of a line that has no end yet is dropped, so a long line does not make the block
      // grow.
      ivBegin = ivEnd;
      if (const Result more = readMore(); more != RECORD) return more;
    }
  }
  return RECORD;
}

bool QRVRecordReader::rewind() {
  ivBegin = ivEnd = 0;
  ivBytesRead = 0;
  return lseek(ivDescriptor, 0, SEEK_SET) == 0;
}

long QRVRecordReader::getBytesLeft() const {
  return std::max(0L, ivFileSize - ivBytesRead) + std::ssize(unread());
}
