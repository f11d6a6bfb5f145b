/*
 * Keeps an attribute list in a vector or a temporary file behind the same read and write calls.
 * AttReader lends spans of the vector itself but copies ranges of a file into its own block;
 * AttWriter gathers entries and passes them to write. The length of a list is ivSize, as the
 * vector may hold leftovers after shorten.
 */
#include "AttArray.h"

#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <utility>

#include "QRVMessages.h"
#include "Sorter.h"

namespace {

constexpr long BookedFile = 4000;  // bytes

// Repeats pread or pwrite until all entries are moved. False after a failure, and at the end of the file.
template <class Byte, class Move>
bool moveAll(const QRVUTempFile &file, long position, std::span<Byte> bytes, Move move) {
  off_t offset = position * static_cast<off_t>(sizeof(SprintAtt));
  while (!bytes.empty()) {
    const ssize_t moved = move(fileno(file.stream()), bytes.data(), bytes.size(), offset);
    if (moved < 0 && errno == EINTR) continue;
    if (moved <= 0) return false;
    bytes = bytes.subspan(moved);
    offset += moved;
  }
  return true;
}

}  // namespace

AttArray::AttArray(short &rc, TreeGlobal &global, long size, int attNo)
    : ivGlobal(global),
      ivBooking(global, global.onDisk ? BookedFile : size * long{sizeof(SprintAtt)}),
      ivAttNo(attNo) {
  rc = 0;
  if (!global.onDisk) {
    ivEntries.reserve(size);
    CheckMemoryUsage(global);
    return;
  }
  ivFile = QRVUTempFile(global.ivWorkingDirectory.c_str(), "SLIQ");
  if (!ivFile)
    rc = QRVMsg::exception(QRV_ERROR, QRV_KERNEL, msg::temporaryFileNotOpened,
                           {ivFile.path(), "w+b", attNo, 1, std::strerror(errno)});
}

short AttArray::write(long position, std::span<const SprintAtt> entries) {
  const long end = position + std::ssize(entries);
  if (!ivFile) {
    // Growing can move the storage and so invalidate blocks that an AttReader has handed out.
    // Whoever reads and writes the same list at once must stay within its old end.
    if (end > std::ssize(ivEntries)) ivEntries.resize(end);
    std::ranges::copy(entries, ivEntries.begin() + position);
  } else if (!moveAll(ivFile, position, std::as_bytes(entries), pwrite)) {
    return QRVMsg::exception(QRV_ERROR, QRV_KERNEL, msg::temporaryFileNotWritten,
                             {ivFile.path(), std::strerror(errno)});
  }
  ivSize = std::max(ivSize, end);
  return 0;
}

short AttArray::read(long position, std::span<SprintAtt> entries) const {
  if (!ivFile)
    std::copy_n(ivEntries.begin() + position, entries.size(), entries.begin());
  else if (!moveAll(ivFile, position, std::as_writable_bytes(entries), pread))
    return QRVMsg::exception(QRV_ERROR, QRV_KERNEL, msg::treeRunFileNotRead, {ivFile.path(), 1});
  return 0;
}

short AttArray::sort() {
  if (ivSize == 0) return 1;
  if (ivFile) return Sorter(*this, ivAttNo, ivGlobal).sort();
  std::vector<SprintAtt> scratch;
  // Cuts off what shorten has left behind ivSize, which would otherwise be sorted in among the
  // valid entries.
  ivEntries.resize(ivSize);
  sortByValue(ivEntries, scratch);
  return ivGlobal.progress.worked(ivSize);
}

short AttReader::next(long position, long count, std::span<const SprintAtt> &entries) {
  count = std::min(count, ivBlockSize);
  if (!ivList.ivFile) {
    entries = std::span(ivList.ivEntries).subspan(position, count);
  } else {
    if (position < ivBlockPosition || position >= ivBlockPosition + std::ssize(ivBlock)) {
      ivBlockPosition = position;
      // With blocks of 4096 and an end of 10000, a request for 200 entries at 9000 loads 1000,
      // which also serve the next four such ranges. clamp needs count to be no more than
      // ivBlockSize, which the minimum above ensures.
      ivBlock.resize(std::clamp(ivEnd - position, count, ivBlockSize));
      if (const short rc = ivList.read(position, ivBlock); rc < 0) return rc;
    }
    entries = std::span(ivBlock).subspan(position - ivBlockPosition);
    // The block may end inside the range: if it holds 0 to 4095, a request for 200 at 4000 gets
    // 96, and scan asks again at 4096.
    entries = entries.first(std::min(count, std::ssize(entries)));
  }
  return ivList.ivGlobal.progress.worked(std::ssize(entries));
}

short AttWriter::flush() {
  // The count is reset first, so the buffer is empty again even when the write fails.
  const long count = std::exchange(ivCount, 0);
  if (count == 0) return 0;
  const short rc = ivList->write(ivPosition, std::span(ivBuffer).first(count));
  ivPosition += count;
  return rc;
}
