// Samples. QRVSampleFilter tells of each record whether it belongs to the sample, by one of a few small rules;
// QRVInSampleFilter is the input that delivers accordingly. Every pass delivers the same records, and a sample and
// its complement make up the whole.
//
// The last records, and a random sample of a fixed size, are not known before the data ends. Their candidates wait
// in a buffer; one that has to leave it is outside the sample, and what is left in it comes at the end.
#pragma once

#include <functional>
#include <random>

#include "QRVDataInput.h"
#include "QRVRecordBuffer.h"

class QRV_EXPORT QRVSampleFilter {
public:
  virtual ~QRVSampleFilter() = default;

  // ---- The choice; it counts from the first record of the next pass ---------------------------------------
  // Without one, all records are in the sample; so they are after -2, for a step or a block below 1. The first
  // record is 1.
  short setSampleEveryNth(long step);  // the records step, 2 * step, 3 * step and so on
  short setSampleAlternate(long nbTaken, long nbSkipped);
  short setSampleFirstN(long count) { return setSampleRange(1, count); }
  short setSampleRange(long first, long last);
  short setSampleLastN(long count) { return setSampleFirstMLastN(0, count); }
  short setSampleFirstMLastN(long nbFirst, long nbLast);
  // These three take the time as their seed, unless a call of setRandomReproducible follows.
  short setSamplePercent(double percent);  // each record with this probability, cut to whole percents
  short setSampleRandomNth(long step);     // with steps from 1 to 2 * step - 1
  short setSampleRandomSize(long count);
  void setRandomReproducible(long seed) { ivSeed = seed; }
  bool modeUsesRand() const { return ivChoice.rule.isRandom; }

  void setComplementBehavior(bool complement) { ivChoice.isComplement = complement; }
  void complementBehavior() { ivChoice.isComplement = !ivChoice.isComplement; }
  void getAll(bool all) { ivDeliversAll = all; }  // also the records outside the sample are delivered

  // ---- The current record ---------------------------------------------------------------------------------
  bool isInSample() const { return ivVerdict == INSIDE; }
  // Offers it to the buffer of a rule that has one. When another record has to leave for it and may be delivered,
  // that one is the current record afterwards. -2 when the buffer fails, and without one.
  short putRecordToBuffer();

protected:
  enum Verdict { NONE, INSIDE, OUTSIDE, KEPT };

  explicit QRVSampleFilter(const char *tempDir) : ivTempDir(tempDir ? tempDir : "") { setSampleEveryNth(1); }
  virtual long baseSize() = 0;  // of the data; -1: not known
  virtual std::vector<QRVField *> getSampleFields() = 0;

  long sampleSize();                  // of a random sample, the expected one
  short copyAndOptimizeParameters();  // starts a pass
  short selectCurrentRecord();        // the next one of the data
  void selectKeptRecord() { judge(true); }
  bool isDelivered() const { return ivVerdict == INSIDE || (ivVerdict == OUTSIDE && ivDeliversAll); }

  Verdict ivVerdict = NONE;
  std::unique_ptr<QRVRecordBuffer> ivBuffer;  // of this pass; null when its rule has none

private:
  using Random = std::mt19937_64;
  struct Rule {
    bool isRandom = false;
    std::function<bool(long record, Random &)> takes;  // at once; called for each record in turn
    std::function<long(long nbRecords)> size;
    enum Keeps { NOTHING, LAST, ANY } keeps = NOTHING;  // of the records that it does not take at once
    long nbKept = 0;
  };
  struct Choice {
    Rule rule;
    bool isComplement = false;
  };

  short choose(Rule rule);
  short takeAllInstead();  // of a rule that makes no sense; returns -2
  long placeInBuffer();
  void judge(bool isTaken) { ivVerdict = isTaken != ivPass.isComplement ? INSIDE : OUTSIDE; }

  std::string ivTempDir;
  Choice ivChoice, ivPass;
  bool ivDeliversAll = false;
  long ivSeed = 0;
  Random ivRandom;
  long ivRecordIndex = 0;  // in the data
};

class QRV_EXPORT QRVInSampleFilter : public QRVInputFilter, public QRVSampleFilter {
public:
  // The directory is for a buffer that outgrows the memory.
  explicit QRVInSampleFilter(QRVDataInput &input, const char *tempDir = nullptr)
      : QRVInputFilter(input), QRVSampleFilter(tempDir) {}

  short open() override;
  bool getNextRecord() override;
  bool skipRecord(long count) override;  // records of the sample
  short rewind() override;
  void close() override;
  State getState() const override;
  long getRecordNumber() const override { return ivRecordNumber; }
  long getInputSize() override { return sampleSize(); }

  // ---- Two parts, as for training and test ----------------------------------------------------------------
  // All records are chosen, and belong by turns to the in-sample and the out-sample. A pass reads only one of the
  // two; rc is -2 for the other.
  short setSampleSplit(long nbIn, long nbOut);
  bool getNextInSampleRecord(short &rc) { return getNextOf(IN_SAMPLE, rc); }
  bool getNextOutSampleRecord(short &rc) { return getNextOf(OUT_SAMPLE, rc); }
  bool recordIsInSample() const;

private:
  enum Phase { SHUT, OPENED, STREAMING, EMPTYING_BUFFER, ENDED, BROKEN };
  enum Part { NO_PART, IN_SAMPLE, OUT_SAMPLE };

  long baseSize() override { return ivInput.getInputSize(); }
  std::vector<QRVField *> getSampleFields() override { return ivInput.getFields(); }
  short startPass(short rc);
  void advance();
  bool getNextOf(Part part, short &rc);

  Phase ivPhase = SHUT;
  long ivRecordNumber = 0;
  std::optional<QRVRecBufCursor> ivKeptRecords;
  long ivNbIn = 0, ivNbOut = 0;  // 0: no split
  Part ivPartBeingRead = NO_PART;
};
