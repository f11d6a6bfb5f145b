// An attribute list has an entry for each training record that still matters. It is one flat row of entries,
// in memory or in a temporary file, and a node's entries are a range in it. Either way it is read and written
// in blocks, from front to back:
//
//   AttReader reader(list);
//   rc = reader.scan(first, count, [](std::span<const SprintAtt> block) { ... });
//
// A negative status has been raised.
#pragma once

#include <span>

#include "QRVUTempFile.h"
#include "SprintAtt.h"
#include "TreeGlobal.h"

class QRV_EXPORT AttArray {
public:
  static constexpr long BlockSize = 4096;  // entries: a few blocks fit into the processor's second cache

  // An empty list for the feature of this number; size is what it is expected to take. It lies where the
  // settings say. With a negative rc it can only be destroyed.
  AttArray(short &rc, TreeGlobal &global, long size, int attNo);

  long size() const { return ivSize; }
  void shorten(long size) { ivSize = size; }
  // The position may be behind the end of the list. The caller then writes the entries between them later.
  short write(long position, std::span<const SprintAtt> entries);
  short insert(std::span<const SprintAtt> entries) { return write(ivSize, entries); }
  short read(long position, std::span<SprintAtt> entries) const;
  // Sorts by value; equal values keep their order. Returns 1 for an empty list.
  short sort();

private:
  friend class AttReader;

  TreeGlobal &ivGlobal;
  MemoryBooking ivBooking;
  int ivAttNo;
  long ivSize = 0;
  std::vector<SprintAtt> ivEntries;  // without a file
  QRVUTempFile ivFile;
};

// Hands out ranges of a list. From a file it reads ahead, so that short ranges that follow each other share a
// read. Every block counts as work that a cancel request ends.
class QRV_EXPORT AttReader {
public:
  explicit AttReader(const AttArray &list) : AttReader(list, list.size()) {}
  // Nothing beyond the end is read.
  AttReader(const AttArray &list, long end, long blockSize = AttArray::BlockSize)
      : ivList(list), ivEnd(end), ivBlockSize(blockSize) {}

  // The entries from a position on, at least one and at most count. They stay until the next call.
  short next(long position, long count, std::span<const SprintAtt> &entries);

  // Calls take with each block of a range. It may return a status, which ends the scan when it is negative.
  template <class Take>
  short scan(long first, long count, Take take) {
    std::span<const SprintAtt> block;
    for (const long end = first + count; first < end; first += std::ssize(block)) {
      if (const short rc = next(first, end - first, block); rc < 0) return rc;
      if constexpr (std::is_void_v<decltype(take(block))>)
        take(block);
      else if (const short rc = take(block); rc < 0)
        return rc;
    }
    return 0;
  }

private:
  const AttArray &ivList;
  long ivEnd, ivBlockSize;
  std::vector<SprintAtt> ivBlock;  // of a file
  long ivBlockPosition = 0;
};

// Collects entries, and writes them into a list one behind the other. The caller fills the room that it asks
// for, and then tells how much of it counts.
class QRV_EXPORT AttWriter {
public:
  AttWriter() : ivBuffer(2 * AttArray::BlockSize) {}

  void start(AttArray &list, long position) {
    ivList = &list;
    ivPosition = position;
    ivCount = 0;
  }
  SprintAtt *room() { return ivBuffer.data() + ivCount; }  // for a block
  short add(long count) {
    ivCount += count;
    return ivCount < AttArray::BlockSize ? short{0} : flush();
  }
  short flush();  // after the last entries
  long position() const { return ivPosition + ivCount; }

private:
  AttArray *ivList = nullptr;
  long ivPosition = 0;  // of the buffer in the list
  std::vector<SprintAtt> ivBuffer;
  long ivCount = 0;
};
