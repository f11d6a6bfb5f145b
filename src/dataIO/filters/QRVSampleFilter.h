// A filter that lets only a random part of the records through. Every pass over the data delivers the same
// ones.
#pragma once

#include <random>

#include "QRVDataInput.h"

class QRV_EXPORT QRVInSampleFilter : public QRVInputFilter {
public:
  explicit QRVInSampleFilter(QRVDataInput &input) : QRVInputFilter(input) {}

  // Each record passes with this probability, cut to whole percents; without a call, all of them do. Another
  // call, later, makes another choice.
  void setSamplePercent(double percent);

  short open() override;
  bool getNextRecord() override;
  bool skipRecord(long count) override;  // records of the sample
  short rewind() override;
  long getRecordNumber() const override { return ivRecordNumber; }
  long getInputSize() override;  // the expected one

private:
  void restart();

  long ivPercent = 100;
  std::mt19937::result_type ivSeed = 0;
  std::mt19937 ivRandom;
  long ivRecordNumber = 0;
};
