/*
 * Moves records between the fields and rows in paged storage. The layout turns field values into
 * bytes and back, the row store supplies the bytes, and a flag for each position tells whether a
 * record is there. The ring picks the positions itself from the count of puts, and a cursor
 * retrieves the available records one after the other. Storing needs a successful open first.
 */
#include "QRVRecordBuffer.h"

#include <algorithm>

#include "QRVDMessages.h"
#include "QRVFileErrors.h"
#include "QRVMessages.h"

short QRVRecordBuffer::open() {
  constexpr long MaxNbPages = 1000;  // with more and smaller pages, each record would cost a write and a read

  close();
  if (ivCapacity == 0) return 0;
  const long rowSize = static_cast<long>(ivLayout.size());
  long rowsPerPage = ivCapacity;
  // At least one row, even when the limit is smaller: 1024 bytes with rows of 100 give 10 rows.
  if (ivMemoryLimit > 0 && rowSize > 0) rowsPerPage = std::clamp(ivMemoryLimit / rowSize, 1L, ivCapacity);

  QRVRowStore rows(rowSize, ivDirectory, "qrvdr");
  // Halves the page until one can be allocated. A capacity of 1000000 without a limit goes down to
  // 976 rows at the last try, since that already means 1024 pages.
  for (; !rows.allocatePage(rowsPerPage); rowsPerPage /= 2)
    if (rowsPerPage == 1 || ivCapacity / rowsPerPage > MaxNbPages)
      return qrvRefuse(msg::noMemoryForPage, {std::lround(rowsPerPage / 1024.0 * rowSize)});
  ivRows = std::move(rows);
  return 0;
}

void QRVRecordBuffer::close() {
  // Virtual, so a ring starts again at position 0 too.
  clearData();
  ivRows.reset();
  ivSavedRow.reset();
}

short QRVRecordBuffer::storeRecord(long position) {
  if (!ivRows || position < 0 || position >= ivCapacity) return QRV_ERROR;
  std::byte *row = ivRows->write(position);
  if (!row) return qrvRaiseFileError();
  ivLayout.store(row);
  // Positions skipped on the way count as not stored.
  if (position >= std::ssize(ivIsStored)) ivIsStored.resize(position + 1);
  ivIsStored[position] = true;
  return 0;
}

const std::byte *QRVRecordBuffer::bufValuesRow(long position) {
  if (!isAvailable(position)) return nullptr;
  const std::byte *row = ivRows->read(position);
  if (!row) qrvRaiseFileError();
  return row;
}

short QRVRecordBuffer::retrieveRecord(long position) {
  const std::byte *row = bufValuesRow(position);
  if (!row) return QRV_ERROR;
  ivLayout.retrieve(row);
  return 0;
}

short QRVRecordBuffer::saveRecord(long position) {
  const std::byte *row = bufValuesRow(position);
  if (!row) return QRV_ERROR;
  if (!ivSavedRow) ivSavedRow.emplace();
  // A copy, because the row pointer holds only until the next call; clearData leaves it, close
  // drops it.
  ivSavedRow->assign(row, row + ivLayout.size());
  return 0;
}

short QRVRecordBuffer::retrieveSavedRecord() {
  if (!ivSavedRow) return QRV_ERROR;
  ivLayout.retrieve(ivSavedRow->data());
  return 0;
}

QRVRecBufCursor QRVRecordBuffer::newCursor() {
  QRVRecBufCursor cursor(*this);
  cursor.setRange(0, std::ssize(ivIsStored));
  return cursor;
}

// ---- The ring ---------------------------------------------------------------------------------------------

long QRVRecordBufferFIFO::putRecord() {
  const long position = getNextFIFOIndex();
  if (position < 0) return position;
  if (storeRecord(position) < 0) return QRV_ERROR;
  // Counted only after success, so a failed put is followed by one to the same position.
  ++ivNbPut;
  return position;
}

void QRVRecordBufferFIFO::clearData() {
  QRVRecordBuffer::clearData();
  ivNbPut = 0;
}

QRVRecBufCursor QRVRecordBufferFIFO::newCursor() {
  QRVRecBufCursor cursor(*this);
  // With capacity 4 and 6 puts the oldest lies at 2, and the visit goes 2, 3, 0, 1.
  cursor.setRange(ivNbPut < getCapacity() ? 0 : getNextFIFOIndex(), std::min(ivNbPut, getCapacity()));
  return cursor;
}

// ---- The cursor -------------------------------------------------------------------------------------------

bool QRVRecBufCursor::getNextAvailableRecord() {
  while (ivNbToVisit > 0 && !ivHasFailed) {
    const long position = ivPosition;
    ivPosition = position + 1 < ivBuffer->getCapacity() ? position + 1 : 0;
    --ivNbToVisit;
    if (!ivBuffer->isAvailable(position)) continue;
    // A failure sticks and ends the walk for good.
    ivHasFailed = ivBuffer->retrieveRecord(position) < 0;
    return !ivHasFailed;
  }
  return false;
}
