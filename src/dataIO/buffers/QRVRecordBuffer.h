// Keeps records at the positions 0 to capacity - 1. A record is stored from the current values of some fields, and
// retrieved into the same fields. All records lie in memory, unless there is a limit or memory is short.
//
// A status of -2 for a file or memory that failed has been raised.
#pragma once

#include <optional>

#include "QRVRowLayout.h"
#include "QRVRowStore.h"

class QRVRecBufCursor;

class QRV_EXPORT QRVRecordBuffer {
public:
  QRVRecordBuffer(std::vector<QRVField *> fields, long capacity)  // the fields outlive the buffer
      : ivLayout(std::move(fields)), ivCapacity(std::max(0L, capacity)) {}
  virtual ~QRVRecordBuffer() = default;

  // ---- Before the open ------------------------------------------------------------------------------------
  void limitMemSizeKB(long kilobytes) { ivMemoryLimit = kilobytes * 1024; }  // 0: none
  void limitMemSizeMB(long megabytes) { limitMemSizeKB(megabytes * 1024); }
  void setTempSpaceDirectory(std::string directory) { ivDirectory = std::move(directory); }

  short open();
  void close();
  bool isConsistentAndOpen() const { return ivCapacity == 0 || ivRows; }
  long getCapacity() const { return ivCapacity; }

  // ---- Records --------------------------------------------------------------------------------------------
  bool isAvailable(long position) const {
    return position >= 0 && position < std::ssize(ivIsStored) && ivIsStored[position];
  }
  short storeRecord(long position);     // -2 also for a position that the buffer has not
  short retrieveRecord(long position);  // -2 also when none is available there
  short saveRecord(long position);      // puts a copy aside, so that another record can take its place
  short retrieveSavedRecord();          // -2 when none was saved
  const std::byte *bufValuesRow(long position);  // as QRVRowLayout tells, until the next call; or null

  virtual void clearData() { ivIsStored.clear(); }
  virtual QRVRecBufCursor newCursor();

private:
  QRVRowLayout ivLayout;
  long ivCapacity;
  long ivMemoryLimit = 0;  // in bytes
  std::string ivDirectory;
  std::optional<QRVRowStore> ivRows;
  std::vector<bool> ivIsStored;  // up to the highest position that is
  std::optional<std::vector<std::byte>> ivSavedRow;
};

// A ring of the last records that were put.
class QRV_EXPORT QRVRecordBufferFIFO : public QRVRecordBuffer {
public:
  using QRVRecordBuffer::QRVRecordBuffer;

  // Where the next record goes: in a full ring, to the place of the oldest. -1 without a capacity.
  long getNextFIFOIndex() const { return getCapacity() == 0 ? -1 : ivNbPut % getCapacity(); }
  long putRecord();  // returns that position; -2 after a failure

  void clearData() override;
  QRVRecBufCursor newCursor() override;  // the oldest comes first

private:
  long ivNbPut = 0;
};

// Walks once over the available records of a buffer. Behind the last position comes the first.
class QRV_EXPORT QRVRecBufCursor {
public:
  explicit QRVRecBufCursor(QRVRecordBuffer &buffer) : ivBuffer(&buffer), ivNbToVisit(buffer.getCapacity()) {}

  void setRange(long start, long nbPositions) {
    ivStart = ivPosition = start;
    ivNbToVisit = nbPositions;
  }
  void setToFirst() { ivPosition = ivStart; }  // the number of positions to visit stays
  bool getNextAvailableRecord();               // false at the end, and after a failure
  bool hasFailed() const { return ivHasFailed; }

private:
  QRVRecordBuffer *ivBuffer;
  long ivStart = 0, ivPosition = 0, ivNbToVisit;
  bool ivHasFailed = false;
};
