#include "QRVSampleFilter.h"

#include <ctime>

void QRVInSampleFilter::setSamplePercent(double percent) {
  ivPercent = static_cast<long>(percent);
  ivSeed = static_cast<std::mt19937::result_type>(std::time(nullptr));
}

void QRVInSampleFilter::restart() {
  ivRandom.seed(ivSeed);
  ivRecordNumber = 0;
}

short QRVInSampleFilter::open() {
  restart();
  return ivInput.open();
}

short QRVInSampleFilter::rewind() {
  restart();
  return ivInput.rewind();
}

bool QRVInSampleFilter::getNextRecord() {
  std::uniform_real_distribution<double> percents(0, 100);
  while (ivInput.getNextRecord()) {
    if (percents(ivRandom) >= ivPercent) continue;
    ++ivRecordNumber;
    return true;
  }
  return false;
}

bool QRVInSampleFilter::skipRecord(long count) {
  if (getState() != OPEN) return false;
  for (; count > 0; --count)
    if (!getNextRecord()) return false;
  return true;
}

long QRVInSampleFilter::getInputSize() {
  const long size = ivInput.getInputSize();
  return size < 0 ? size : (size * ivPercent + 49) / 100;  // a half is rounded down
}
