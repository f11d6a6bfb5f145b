/*
 * Replays the chosen field values of an input from a work file once a first pass has stored them.
 * Each buffer moves from CHOSEN through FILLING to READING: startPass() begins the filling,
 * rewind() completes it, and from then on readInputRecord() takes rows instead of asking the lower
 * input. Record n is row n - 1 in both buffers, so ivRecordNumber is also the row to read next.
 * Errors raised through fail() or failAt() set ivHasFailed, which stops opening, rewinding and
 * reading until close().
 */
#include "QRVLookasideBuffer.h"

#include <algorithm>

#include "QRVDMessages.h"
#include "QRVFileErrors.h"
#include "QRVMessages.h"

namespace {

constexpr size_t PageSize = 64 * 1024;

}  // namespace

// The entries fill Messages by position: chosenTwice, sizeUnknown, inUse, notRead, notWritten,
// notRewound. A Buffer keeps only a reference to its set, so the sets must outlive it.
const QRVLookasideBuffer::Messages QRVLookasideBuffer::cvInputMessages = {
    msg::inputBufferFieldsSetAlready, msg::inputBufferSizeUnknown,
    msg::inputBufferDefinedAlready,   msg::inputFileNotRead,
    msg::inputCopyNotWritten,         msg::inputCopyNotRewound};
const QRVLookasideBuffer::Messages QRVLookasideBuffer::cvUpdatableMessages = {
    msg::updatableBufferFieldsSetAlready, msg::updatableBufferSizeUnknown,
    msg::updatableBufferDefinedAlready,   msg::updatableBufferFileNotRead,
    msg::updatableBufferFileNotWritten,   msg::updatableBufferFileNotRewound};

// ---- Buffers ----------------------------------------------------------------------------------------------

short QRVLookasideBuffer::choose(std::optional<Buffer> &buffer, const Messages &messages,
                                 const Numeric &numeric, const Categorical &categorical) {
  if (buffer) return fail(messages.chosenTwice);
  std::vector<QRVField *> fields(numeric.begin(), numeric.end());
  fields.insert(fields.end(), categorical.begin(), categorical.end());
  QRVRowLayout layout(fields);

  QRVRowStore rows(layout.size(), ivWorkDir, "LB");
  // Rows per page, but at least one: rows of 100 bytes give 65536 / 100 = 655, a row larger than a
  // page gives 1. The lower bound of 1 avoids a division by 0 when there are no fields.
  if (!rows.allocatePage(PageSize / std::clamp<size_t>(layout.size(), 1, PageSize)))
    return fail(msg::noMemory);
  if (ivWorkDir.empty()) QRVMsg::exception(QRV_INFORMATION, QRV_DATA_ACCESS, msg::noWorkingDirectory);
  if (!rows.createFile()) return fail(msg::temporaryFileNotCreated);
  // Comes last, so that after a failure above no half-made buffer is left behind.
  buffer.emplace(messages, std::move(layout), std::move(rows));

  if (fields.empty()) return qrvWarn(msg::bufferWithoutFields);
  if (ivAnnouncedSize < 0) ivAnnouncedSize = ivInput.getInputSize();
  if (getInputSize() != -1) return 0;
  QRVMsg::exception(QRV_INFORMATION, QRV_DATA_ACCESS, messages.sizeUnknown);
  return QRV_WARNING;
}

short QRVLookasideBuffer::setInputBufferFields(const Numeric &numeric, const Categorical &categorical) {
  return choose(ivBuffer, cvInputMessages, numeric, categorical);
}

short QRVLookasideBuffer::setInputBufferFields(const Numeric &continuous, const Numeric &discrete,
                                               const Categorical &categorical) {
  // Each group goes in back to front, continuous before discrete: {a, b} and {c, d} become b, a,
  // d, c.
  Numeric numeric(continuous.rbegin(), continuous.rend());
  numeric.insert(numeric.end(), discrete.rbegin(), discrete.rend());
  return setInputBufferFields(numeric, categorical);
}

short QRVLookasideBuffer::setUpdatableBufferFields(const Numeric &numeric, const Categorical &categorical) {
  const short rc = choose(ivUpdatable, cvUpdatableMessages, numeric, categorical);
  if (rc != 0 || getInputSize() < 1 || ivRecordNumber <= getInputSize()) return rc;
  return qrvWarn(msg::positionDoesNotMatchBuffer);
}

short QRVLookasideBuffer::writeRecordToUpdatableBuffer() {
  if (!ivUpdatable || ivUpdatable->phase == Buffer::CHOSEN || ivRecordNumber == 0) return QRV_ERROR;
  // Row nbRows appends, a lower one overwrites. Record 5 is row 4 and needs rows 0 to 3, so if
  // record 4 was not written, the write for record 5 fails.
  const long row = ivRecordNumber - 1;
  if (row > ivUpdatable->nbRows)
    return fail(msg::bufferRecordCountsDiffer);  // a record before it has no values
  return write(*ivUpdatable, row) ? 0 : QRV_ERROR;
}

short QRVLookasideBuffer::useBuffer(bool use) {
  if (use) {
    for (const std::optional<Buffer> *buffer : {&ivBuffer, &ivUpdatable})
      if (*buffer) qrvWarn((*buffer)->messages.inUse, {"QRVLookasidebuffer::useBuffer()"});
    return 0;
  }
  // A complete input buffer has left the lower input rewound, so it must be moved forward to the
  // current record. In the other phases it was read along and is there already. The phase has to
  // be taken before the reset.
  const bool lowerInputIsAtStart = isIn(Buffer::READING, ivBuffer);
  ivBuffer.reset();
  ivUpdatable.reset();
  return !lowerInputIsAtStart || ivInput.skipRecord(ivRecordNumber) ? 0 : QRV_ERROR;
}

// ---- Passes -----------------------------------------------------------------------------------------------

short QRVLookasideBuffer::open() {
  if (ivHasFailed) return QRV_ERROR;
  const short rc = ivInput.open();
  if (rc < 0) return rc;
  // An input may know its size only once it is open, so a size that is still unknown is asked for
  // again.
  if (isIn(Buffer::CHOSEN, ivBuffer) && ivAnnouncedSize < 0) {
    ivAnnouncedSize = ivInput.getInputSize();
    if (ivAnnouncedSize < 0) QRVMsg::exception(QRV_INFORMATION, QRV_DATA_ACCESS, cvInputMessages.sizeUnknown);
  }
  if (isIn(Buffer::CHOSEN, ivUpdatable) && isIn(Buffer::READING, ivBuffer) && ivRecordNumber != 0 &&
      ivRecordNumber != ivBuffer->nbRows)
    qrvWarn(msg::positionDoesNotMatchBuffer);
  startPass();
  return rc;
}

short QRVLookasideBuffer::rewind() {
  if (ivHasFailed) return QRV_ERROR;
  // The caller must have written a row for each record it got: 10 records with 9 rows are an
  // error. If no record was read yet, the buffer stays in FILLING and startPass() empties it.
  if (isIn(Buffer::FILLING, ivUpdatable) && ivRecordNumber > 0) {
    if (ivUpdatable->nbRows != ivRecordNumber) return fail(msg::bufferRecordCountsDiffer);
    ivUpdatable->phase = Buffer::READING;
  }
  if (isIn(Buffer::FILLING, ivBuffer) && endFirstPass() < 0) return QRV_ERROR;
  startPass();
  return isIn(Buffer::READING, ivBuffer) ? 0 : ivInput.rewind();
}

// Reads on to the end of the input, so that the work file has all records even when the caller
// stopped early. ivRecordNumber stays put meanwhile, which is why readInputRecord() appends at
// nbRows. A failed write ends the loop as well.
short QRVLookasideBuffer::endFirstPass() {
  while (readInputRecord()) continue;
  if (ivInput.getState() != END_OF_DATA) ivHasFailed = true;  // or all later passes would lack records
  if (ivHasFailed) return QRV_ERROR;

  ivBuffer->phase = Buffer::READING;
  const long size = ivBuffer->nbRows;
  // An unknown announced size is negative and leads to neither message.
  if (size < ivAnnouncedSize)
    QRVMsg::exception(QRV_INFORMATION, QRV_DATA_ACCESS, msg::fewerRecordsThanAnnounced,
                      {size, ivAnnouncedSize});
  if (size > ivAnnouncedSize && ivAnnouncedSize >= 0)
    qrvWarn(msg::moreRecordsThanAnnounced, {size, ivAnnouncedSize});
  // The pass ends for the filters below too. An input that cannot go back does no harm: its records are here.
  ivInput.rewind();
  return 0;
}

// A buffer that is not complete begins anew.
void QRVLookasideBuffer::startPass() {
  for (std::optional<Buffer> *buffer : {&ivBuffer, &ivUpdatable}) {
    if (!*buffer || isIn(Buffer::READING, *buffer)) continue;
    (*buffer)->phase = Buffer::FILLING;
    (*buffer)->nbRows = 0;
  }
  ivRecordNumber = 0;
  ivHasReadPastEnd = false;
}

void QRVLookasideBuffer::close() {
  ivBuffer.reset();
  ivUpdatable.reset();
  ivAnnouncedSize = -1;
  ivHasFailed = false;
  ivInput.close();
}

// With a complete buffer, the end is reported as soon as the last record has been delivered. An
// empty one has no last record, so it counts as OPEN until a read has met the end.
QRVDataInput::State QRVLookasideBuffer::getState() const {
  if (ivHasFailed) return FAILED;
  if (!isIn(Buffer::READING, ivBuffer)) return ivInput.getState();
  return ivHasReadPastEnd || (ivRecordNumber > 0 && ivRecordNumber == ivBuffer->nbRows) ? END_OF_DATA : OPEN;
}

long QRVLookasideBuffer::getInputSize() {
  if (isIn(Buffer::READING, ivBuffer))
    return ivBuffer->nbRows == 0 && ivHasReadPastEnd ? EmptyPassEnded : ivBuffer->nbRows;
  return ivAnnouncedSize >= 0 ? ivAnnouncedSize : ivInput.getInputSize();
}

// ---- Records ----------------------------------------------------------------------------------------------

bool QRVLookasideBuffer::getNextRecord() {
  if (ivHasFailed || !readInputRecord()) return false;
  // The updatable buffer can be shorter than the input buffer: if the first pass was left after 10
  // records, asking for the 11th in a later pass is an error.
  if (isIn(Buffer::READING, ivUpdatable) && !read(*ivUpdatable, ivRecordNumber)) return false;
  ++ivRecordNumber;
  return true;
}

bool QRVLookasideBuffer::readInputRecord() {
  if (isIn(Buffer::READING, ivBuffer)) {
    ivHasReadPastEnd = ivRecordNumber == ivBuffer->nbRows;
    return !ivHasReadPastEnd && read(*ivBuffer, ivRecordNumber);
  }
  return ivInput.getNextRecord() && (!isIn(Buffer::FILLING, ivBuffer) || write(*ivBuffer, ivBuffer->nbRows));
}

bool QRVLookasideBuffer::skipRecord(long count) {
  if (getState() != OPEN) return false;
  if (count < 1) return true;
  // While the buffer fills, skipped records must still be read one by one, or their rows would be
  // missing in later passes.
  if (isIn(Buffer::FILLING, ivBuffer)) {
    for (; count > 0 && readInputRecord(); --count) ++ivRecordNumber;
    return count == 0;
  }
  if (!isIn(Buffer::READING, ivBuffer)) {
    const bool hasSkipped = ivInput.skipRecord(count);
    ivRecordNumber = ivInput.getRecordNumber();
    return hasSkipped;
  }
  // Only the position moves; the fields keep their values until the next read. With 10 rows and 7
  // records done, skipping 3 succeeds, while skipping 5 stops at 10 and returns false.
  const long left = ivBuffer->nbRows - ivRecordNumber;
  ivRecordNumber += std::min(count, left);
  ivHasReadPastEnd = count > left;
  if (ivHasReadPastEnd && isIn(Buffer::READING, ivUpdatable)) fail(msg::bufferRecordCountsDiffer);
  return !ivHasReadPastEnd;
}

// ---- Work files -------------------------------------------------------------------------------------------

bool QRVLookasideBuffer::read(Buffer &buffer, long row) {
  if (row >= buffer.nbRows) {
    fail(msg::bufferRecordCountsDiffer);
    return false;
  }
  const std::byte *bytes = buffer.rows.read(row);
  if (!bytes) return failAt(buffer);
  buffer.layout.retrieve(bytes);
  return true;
}

bool QRVLookasideBuffer::write(Buffer &buffer, long row) {
  std::byte *bytes = buffer.rows.write(row);
  if (!bytes) return failAt(buffer);
  buffer.layout.store(bytes);
  buffer.nbRows = std::max(buffer.nbRows, row + 1);
  return true;
}

// A failure that is neither of reading nor of seeking is reported as one of writing.
bool QRVLookasideBuffer::failAt(const Buffer &buffer) {
  msg::Number message = buffer.messages.notWritten;
  if (buffer.rows.getFailure() == QRVRowStore::READING) message = buffer.messages.notRead;
  if (buffer.rows.getFailure() == QRVRowStore::SEEKING) message = buffer.messages.notRewound;
  ivHasFailed = true;
  qrvRaiseWithErrno(message, buffer.rows.getPath());
  return false;
}

short QRVLookasideBuffer::fail(msg::Number message) {
  ivHasFailed = true;
  return qrvRefuse(message);
}
