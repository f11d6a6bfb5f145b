/*
 * Draws a sample from records as they stream through. A rule decides whether a record is taken at
 * once and computes the sample size from the number of records; rules that are settled only at the
 * end also keep records in a buffer, which is emptied after the input has ended. The setters store
 * the rule in ivChoice, the first read of a pass copies it to ivPass, and advance() then goes
 * through the phases step by step, with ivVerdict telling what becomes of the current record.
 */
#include "QRVSampleFilter.h"

#include <algorithm>
#include <ctime>

#include "QRVDMessages.h"
#include "QRVMessages.h"

namespace {

// No data has more records; with this bound, sums of two counts cannot overflow.
long bounded(long count) {
  return std::clamp(count, 0L, 1L << 61);
}

// Gives 0 to limit - 1; the limit must be at least 1.
long below(long limit, std::mt19937_64 &random) {
  return static_cast<long>(random() % limit);
}

}  // namespace

// ---- The rules --------------------------------------------------------------------------------------------

short QRVSampleFilter::setSampleEveryNth(long step) {
  if (step < 1) return takeAllInstead();
  return choose({.takes = [=](long record, Random &) { return record % step == 0; },
                 .size = [=](long all) { return all / step; }});
}

// With 2 taken and 3 skipped, the block is 5 and records 1, 2, 6, 7, 11 and 12 are taken. For 12
// records the size is 12 / 5 * 2 + min(2, 2) = 6.
short QRVSampleFilter::setSampleAlternate(long nbTaken, long nbSkipped) {
  const long block = bounded(nbTaken) + bounded(nbSkipped);
  if (nbTaken < 0 || nbSkipped < 0 || block < 1) return takeAllInstead();
  return choose({.takes = [=](long record, Random &) { return (record - 1) % block < nbTaken; },
                 .size = [=](long all) { return all / block * nbTaken + std::min(all % block, nbTaken); }});
}

short QRVSampleFilter::setSampleRange(long first, long last) {
  // The outer bound turns a negative length into 0: the range 10 to 20 of 6 records would give 6 -
  // 10 + 1 = -3.
  return choose(
      {.takes = [=](long record, Random &) { return first <= record && record <= last; },
       .size = [=](long all) { return bounded(std::min(all, bounded(last)) - std::max(first, 1L) + 1); }});
}

// Only records after the first nbFirst go to the buffer, so none is taken twice: first 3 and last
// 4 of 5 records give 3 + 2 = 5.
short QRVSampleFilter::setSampleFirstMLastN(long nbFirst, long nbLast) {
  return choose({.takes = [=](long record, Random &) { return record <= nbFirst; },
                 .size = [=](long all) { return std::min(all, bounded(nbFirst) + bounded(nbLast)); },
                 .keeps = Rule::LAST,
                 .nbKept = nbLast});
}

short QRVSampleFilter::setSamplePercent(double percent) {
  // The fraction is cut off, so 12.7 counts as 12. Each record is drawn separately, and the size
  // below is therefore only the expected one.
  const long whole = percent > 0 ? static_cast<long>(std::min(percent, 100.0)) : 0;
  return choose({.isRandom = true,
                 .takes = [=](long, Random &random) { return below(100, random) < whole; },
                 .size = [=](long all) { return (all * whole + 49) / 100; }});  // a half is rounded down
}

short QRVSampleFilter::setSampleRandomNth(long step) {
  if (step < 1) return takeAllInstead();
  // The distance between two taken records is 1 to 2 * step - 1, on average step: for 3 it is 1 to
  // 5. The lambda remembers the next record to take, so it must see the records of a pass in
  // order, starting with 1.
  const auto takes = [nbSteps = 2 * bounded(step) - 1, next = 0L](long record, Random &random) mutable {
    if (record > next) next = record + below(nbSteps, random);
    return record == next;
  };
  return choose({.isRandom = true, .takes = takes, .size = [=](long all) { return all / step; }});
}

// No record is taken while streaming. All go through the buffer, and the sample is known only at
// the end of the input.
short QRVSampleFilter::setSampleRandomSize(long count) {
  return choose({.isRandom = true,
                 .takes = [](long, Random &) { return false; },
                 .size = [=](long all) { return std::min(all, bounded(count)); },
                 .keeps = Rule::ANY,
                 .nbKept = count});
}

short QRVSampleFilter::choose(Rule rule) {
  // The seed is drawn with the choice and not with the pass, so repeated passes over the same
  // input select the same records.
  if (rule.isRandom) ivSeed = std::time(nullptr);
  ivChoice.rule = std::move(rule);
  return 0;
}

short QRVSampleFilter::takeAllInstead() {
  setSampleEveryNth(1);
  return QRV_ERROR;
}

long QRVSampleFilter::sampleSize() {
  const long all = baseSize();
  if (all < 0 || ivDeliversAll) return all;
  const long taken = ivChoice.rule.size(all);
  return ivChoice.isComplement ? all - taken : taken;
}

// ---- A pass over the data ---------------------------------------------------------------------------------

short QRVSampleFilter::copyAndOptimizeParameters() {
  // The copy gives each pass a rule in its initial state, which matters for rules that remember
  // something, and lets a new choice during a pass wait for the next one.
  ivPass = ivChoice;
  ivRandom.seed(ivSeed);
  ivRecordIndex = 0;

  ivBuffer.reset();
  const Rule &rule = ivPass.rule;
  if (rule.keeps == Rule::NOTHING || rule.nbKept < 1) return 0;
  ivBuffer = rule.keeps == Rule::LAST ? std::make_unique<QRVRecordBufferFIFO>(getSampleFields(), rule.nbKept)
                                      : std::make_unique<QRVRecordBuffer>(getSampleFields(), rule.nbKept);
  ivBuffer->setTempSpaceDirectory(ivTempDir);
  return ivBuffer->open();
}

short QRVSampleFilter::selectCurrentRecord() {
  const bool isTaken = ivPass.rule.takes(++ivRecordIndex, ivRandom);
  judge(isTaken);
  return isTaken || !ivBuffer ? 0 : putRecordToBuffer();
}

short QRVSampleFilter::putRecordToBuffer() {
  if (!ivBuffer) return QRV_ERROR;
  auto *ring = dynamic_cast<QRVRecordBufferFIFO *>(ivBuffer.get());
  const long position = ring ? ring->getNextFIFOIndex() : placeInBuffer();
  judge(false);
  if (position >= ivBuffer->getCapacity()) return 0;

  // When records outside the sample are delivered, the one that loses its place is due now, in
  // place of the current one. It must be saved before the current record overwrites it, and is
  // brought back into the fields only after that one is stored.
  const bool deliversLeaver = isDelivered() && ivBuffer->isAvailable(position);
  if (deliversLeaver && ivBuffer->saveRecord(position) < 0) return QRV_ERROR;
  if ((ring ? ring->putRecord() : ivBuffer->storeRecord(position)) < 0) return QRV_ERROR;
  if (deliversLeaver) return ivBuffer->retrieveSavedRecord();
  ivVerdict = KEPT;
  return 0;
}

// Once the buffer is full, each record draws one of as many places as there were records. Only the first of them
// are in the buffer: so all records so far have the same chance to be there.
long QRVSampleFilter::placeInBuffer() {
  // With 10 places, record 11 draws 0 to 10 and is dropped on 10. It gets in with a chance of
  // 10/11, and each record already there stays with the same chance.
  return ivRecordIndex <= ivBuffer->getCapacity() ? ivRecordIndex - 1 : below(ivRecordIndex, ivRandom);
}

// ---- The input --------------------------------------------------------------------------------------------

short QRVInSampleFilter::open() {
  return startPass(ivInput.open());
}

short QRVInSampleFilter::rewind() {
  return startPass(ivInput.rewind());
}

// rc is that of the lower input.
short QRVInSampleFilter::startPass(short rc) {
  // The rule is not fixed here but in the first advance(), so a choice made between the open and
  // the first read still counts for this pass.
  ivPhase = rc < 0 ? BROKEN : OPENED;
  ivRecordNumber = 0;
  ivVerdict = NONE;
  ivPartBeingRead = NO_PART;
  return rc;
}

void QRVInSampleFilter::close() {
  ivPhase = SHUT;
  ivVerdict = NONE;
  ivKeptRecords.reset();
  ivBuffer.reset();
  ivInput.close();
}

QRVDataInput::State QRVInSampleFilter::getState() const {
  if (ivPhase == SHUT) return CLOSED;
  if (ivPhase == BROKEN) return FAILED;
  return ivPhase == ENDED ? END_OF_DATA : OPEN;
}

// Goes on to the next record and decides whether it is in the sample, or goes on to the next phase.
void QRVInSampleFilter::advance() {
  if (ivPhase == OPENED) {
    ivPhase = copyAndOptimizeParameters() < 0 ? BROKEN : STREAMING;
  } else if (ivPhase == EMPTYING_BUFFER) {
    if (ivKeptRecords->getNextAvailableRecord())
      selectKeptRecord();
    else
      ivPhase = ivKeptRecords->hasFailed() ? BROKEN : ENDED;
  } else if (ivInput.getNextRecord()) {
    if (selectCurrentRecord() < 0) ivPhase = BROKEN;
  } else if (ivInput.getState() != END_OF_DATA) {
    ivPhase = BROKEN;
  } else {
    // Kept records come only after the whole input was read, behind those that were taken at once.
    if (ivBuffer) ivKeptRecords = ivBuffer->newCursor();
    ivPhase = ivBuffer ? EMPTYING_BUFFER : ENDED;
  }
}

bool QRVInSampleFilter::getNextRecord() {
  // The verdict is cleared before each step, because a step that only changes the phase does not
  // set it and would otherwise deliver the former record again.
  for (ivVerdict = NONE; QRVInSampleFilter::getState() == OPEN; ivVerdict = NONE) {
    advance();
    if (ivPhase == BROKEN || !isDelivered()) continue;
    ++ivRecordNumber;
    return true;
  }
  return false;
}

bool QRVInSampleFilter::skipRecord(long count) {
  if (getState() != OPEN) return false;
  // Counts delivered records, not those of the lower input. Each must pass through the rule, since
  // its random numbers and buffer depend on all records before.
  for (; count > 0; --count)
    if (!getNextRecord()) return false;
  return true;
}

// ---- Two parts --------------------------------------------------------------------------------------------

short QRVInSampleFilter::setSampleSplit(long nbIn, long nbOut) {
  if (nbIn < 1 || nbOut < 1) return qrvRefuse(msg::blockLengthNotValid);
  ivNbIn = bounded(nbIn);
  ivNbOut = bounded(nbOut);
  // The rule lets all records through; recordIsInSample() then divides them by position. With 2 in
  // and 3 out, records 1 and 2 are in the sample, 3 to 5 are not.
  return setSampleEveryNth(1);
}

bool QRVInSampleFilter::recordIsInSample() const {
  return ivNbIn > 0 ? (ivRecordNumber - 1) % (ivNbIn + ivNbOut) < ivNbIn : isInSample();
}

bool QRVInSampleFilter::getNextOf(Part part, short &rc) {
  // Reading one part drops the records of the other, so a pass serves only one of them. The next
  // open or rewind allows either again.
  if (ivPartBeingRead != NO_PART && ivPartBeingRead != part) {
    rc = qrvRefuse(part == IN_SAMPLE ? msg::inSampleAfterOutSample : msg::outSampleAfterInSample);
    return false;
  }
  ivPartBeingRead = part;
  rc = 0;
  while (getNextRecord())
    if (recordIsInSample() == (part == IN_SAMPLE)) return true;
  if (getState() == FAILED) rc = QRV_ERROR;
  return false;
}
