#include "Sorter.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <numeric>
#include <queue>

#include "QRVMessages.h"

namespace {

// A whole number for each value. These numbers have the order of the values, and that of NaN is the highest.
uint32_t keyOf(float value) {
  if (std::isnan(value)) return UINT32_MAX;
  const auto bits = std::bit_cast<uint32_t>(value);
  constexpr uint32_t Sign = 1U << 31;
  return bits & Sign ? ~bits : bits | Sign;
}

}  // namespace

// A radix sort: by each of the three digits of the keys, the lowest first.
void sortByValue(std::vector<SprintAtt> &entries, std::vector<SprintAtt> &scratch) {
  constexpr int Digits = 3, DigitBits = 11;
  const auto digitOf = [](uint32_t key, int digit) {
    return key >> (digit * DigitBits) & ((1U << DigitBits) - 1);
  };
  std::array<std::array<uint32_t, 1 << DigitBits>, Digits> counts = {};
  for (const SprintAtt &entry : entries) {
    const uint32_t key = keyOf(entry.value);
    for (int digit = 0; digit < Digits; ++digit) ++counts[digit][digitOf(key, digit)];
  }
  scratch.resize(entries.size());
  for (int digit = 0; digit < Digits; ++digit) {
    auto &positions = counts[digit];
    std::exclusive_scan(positions.begin(), positions.end(), positions.begin(), 0U);
    for (const SprintAtt &entry : entries) scratch[positions[digitOf(keyOf(entry.value), digit)]++] = entry;
    entries.swap(scratch);
  }
}

// A run needs its room twice. Without any free memory it is a block.
Sorter::Sorter(AttArray &list, int attNo, TreeGlobal &global)
    : ivList(list),
      ivAttNo(attNo),
      ivGlobal(global),
      ivRunSize(std::max(AttArray::BlockSize, global.freeMemory() / long{2 * sizeof(SprintAtt)})) {}

short Sorter::sort() {
  if (ivList.size() <= ivRunSize) return createRuns(ivList);
  short rc;
  AttArray runs(rc, ivGlobal, ivList.size(), ivAttNo);
  if (rc >= 0) rc = createRuns(runs);
  if (rc < 0) return rc;
  rc = mergeRuns(runs);
  return rc >= 0 || ivGlobal.progress.isCancelled()
             ? rc
             : QRVMsg::exception(QRV_ERROR, QRV_KERNEL, msg::sortedFileNotWritten);
}

// Each run lies where its entries lie in the list.
short Sorter::createRuns(AttArray &runs) {
  std::vector<SprintAtt> run, scratch;
  for (long first = 0; first < ivList.size(); first += ivRunSize) {
    run.resize(std::min(ivRunSize, ivList.size() - first));
    short rc = ivList.read(first, run);
    if (rc < 0) return rc;
    sortByValue(run, scratch);
    rc = runs.write(first, run);
    if (rc >= 0) rc = ivGlobal.progress.worked(std::ssize(run));
    if (rc < 0) return rc;
  }
  return 0;
}

short Sorter::mergeRuns(const AttArray &runs) {
  struct Run {
    AttReader reader;
    long position, end;                     // of what has not been read
    std::span<const SprintAtt> block = {};  // read, and not yet merged
  };
  const long nbRuns = (runs.size() + ivRunSize - 1) / ivRunSize;
  const long blockSize = std::clamp(ivRunSize / nbRuns, 64L, AttArray::BlockSize);
  std::vector<Run> all;
  for (long first = 0; first < runs.size(); first += ivRunSize) {
    const long end = std::min(first + ivRunSize, runs.size());
    all.push_back({AttReader(runs, end, blockSize), first, end});
  }

  using Head = std::pair<uint32_t, size_t>;  // the key of a run's next entry, and the run
  std::priority_queue<Head, std::vector<Head>, std::greater<>> heads;
  const auto offerNext = [&](size_t number) -> short {
    Run &run = all[number];
    if (run.block.empty() && run.position < run.end) {
      if (const short rc = run.reader.next(run.position, run.end - run.position, run.block); rc < 0)
        return rc;
      run.position += std::ssize(run.block);
    }
    if (!run.block.empty()) heads.emplace(keyOf(run.block.front().value), number);
    return 0;
  };

  short rc = 0;
  for (size_t number = 0; rc >= 0 && number < all.size(); ++number) rc = offerNext(number);
  AttWriter writer;
  writer.start(ivList, 0);
  while (rc >= 0 && !heads.empty()) {
    const size_t number = heads.top().second;
    heads.pop();
    std::span<const SprintAtt> &block = all[number].block;
    *writer.room() = block.front();
    block = block.subspan(1);
    rc = writer.add(1);
    if (rc >= 0) rc = offerNext(number);
  }
  return rc < 0 ? rc : writer.flush();
}
