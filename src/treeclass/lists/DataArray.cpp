/*
 * Training records pass through here in chunks: fill() samples them from the input into one flat
 * buffer, record after record, and distribute() turns that buffer column by column into statistics
 * and list entries. Each fill() drops the chunk before it, so distribute() has to run in between.
 * The number of records read outlives a chunk, so that progress covers the whole data.
 */
#include "DataArray.h"

#include "QRVDataInput.h"

std::atomic<uint32_t> DataArray::_rand = 1;

double DataArray::draw() {
  uint32_t state = _rand.load(std::memory_order_relaxed), next;
  // A failed exchange puts the current state into state, so that no two threads take the same
  // step. From 1 the first draw is 1103527590 / 2^31, about 0.514.
  do {
    next = state * 1103515245U + 12345U;
  } while (!_rand.compare_exchange_weak(state, next, std::memory_order_relaxed));
  return (next & INT32_MAX) * 0x1p-31;
}

bool DataArray::fill(short &rc, float fraction) {
  QRVDataInput &input = *ivGlobal.ivDataInput;
  TreeProgress &progress = ivGlobal.progress;
  const long records = std::max(1L, ivGlobal.ivNumberOfRecords), step = std::max(1L, records / 100);
  ivValues.clear();
  ivCount = 0;
  DataVector record;
  while (input.getNextRecord()) {
    rc = progress.worked(ivGlobal.ivNumberOfFields);
    if (rc >= 0 && ivRecordsRead > 0 && ivRecordsRead % step == 0)
      rc = progress.advanced(static_cast<double>(step) / static_cast<double>(records));
    if (rc < 0) return true;
    ++ivRecordsRead;
    if (draw() > fraction || record.read(ivFeatures, ivGlobal.ivFields, ivGlobal) == DataVector::Skipped)
      continue;
    ivValues.insert(ivValues.end(), record.values.begin(), record.values.end());
    if (++ivCount == ivCapacity) return false;
  }
  rc = input.getState() == QRVDataInput::END_OF_DATA ? progress.reached(1) : short{QRV_ERROR};
  if (rc >= 0) rc = input.rewind();
  return true;
}

short DataArray::distribute(std::span<const std::unique_ptr<AttArray>> lists) {
  const size_t width = ivFeatures.size();
  std::vector<SprintAtt> entries(ivCount);
  for (size_t column = 0; column < width; ++column) {
    for (long i = 0; i < ivCount; ++i) ivFeatures[column]->updateStats(ivValues[i * width + column]);
    if (column >= lists.size()) continue;
    AttArray &list = *lists[column];
    // Ids go on from the length before this chunk: in a list of 500 entries the first record here
    // gets rid 500.
    for (long i = 0; i < ivCount; ++i) {
      const float *record = &ivValues[i * width];
      entries[i] = {record[column], static_cast<int32_t>(list.size() + i), record[width - 1]};
    }
    if (const short rc = list.insert(entries); rc < 0) return rc;
  }
  return 0;
}
