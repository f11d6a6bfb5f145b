// Counting by bit vectors, for dense data. Where a transaction contains a good part of the candidates, the
// walk through their tree has to touch all of these. Here an item has a row instead, with a bit for each
// transaction that holds it, and the support of a candidate is the number of bits that the rows of its items
// have in common:
//
//   transaction   0 1 2 3 4 5 6 7
//   a             1 1 0 1 1 1 0 1
//   b             1 0 0 1 1 1 1 1
//   c             0 1 1 1 0 1 1 1
//   {a b c}       . . . 1 . 1 . 1    3
//
// The walks tell how dense the data is. When few of them have looked at each itemset several times, the rows
// take over for a block of transactions, which fits the budget and the cache of the processor. Then it is the
// walks' turn again, and they may find that the data has become sparse.
#pragma once

#include "HashTree.h"
#include "QRVKProgressIndicator.h"

namespace assoc {

class BitRows {
public:
  // The rows take at most limit bytes; with 0 they never take over. All ids are below nids, also those in
  // the transactions.
  BitRows(const HashTree &candidates, int32_t nids, int64_t limit)
      : ivTree(candidates),
        ivLooksBefore(candidates.comparisons()),
        ivRowOfItem(nids, NoRow),
        ivLimit(limit) {}

  bool isOpen() const { return ivWords > 0; }  // for transactions
  // Asked after each walk. The walks must also have looked at leastLooks itemsets on average.
  bool openIfDense(int64_t leastLooks);

  bool isFull() const { return ivCount == ivWords * WordBits; }
  void add(const Transaction &transaction);
  // Adds the block to the supports, and closes the rows. False when the build has to stop, which has been
  // raised.
  bool countBlock(QRVKProgressIndicator &progress);

private:
  using Word = uint64_t;
  static constexpr size_t WordBits = 64, LongestRow = 256, ShortestRow = 16;  // rows in words
  static constexpr int32_t NoRow = -1;
  // A walk's look at an itemset takes as long as ten words of a row, and a word counts 64 transactions. So
  // both ways are equally fast when 640 walks look at as many itemsets as the tree has. The rows have to be
  // more than twice as fast, since they do not shorten the transactions for the next pass: 256 walks must do.
  // As a single long transaction may look at all itemsets, four times as many are asked for.
  static constexpr int32_t ManyLooks = 4, FewWalks = ManyLooks * 256;

  void open();
  int32_t supportOf(Items items);
  static int32_t countOfBits(Word word);

  const HashTree &ivTree;
  int32_t ivWalks = 0;
  int64_t ivLooksBefore;  // at itemsets, before these walks

  StringArr ivCandidates;
  std::vector<int32_t> ivRowOfItem;
  int32_t ivRows = 0;
  int64_t ivLimit;
  size_t ivWords = 0;  // of each row
  size_t ivCount = 0;  // of transactions
  std::vector<Word> ivBits;

  // What the first items of the last candidate have in common, for each number of them. The next candidate
  // often begins like it.
  std::vector<Word> ivCommon;
  Items ivLast;
};

inline bool BitRows::openIfDense(int64_t leastLooks) {
  ++ivWalks;
  const int64_t looks = ivTree.comparisons() - ivLooksBefore;
  const bool isDense = looks > int64_t{ManyLooks} * ivTree.size() && looks >= leastLooks * ivWalks;
  if (isDense && ivLimit > 0) open();
  if (isDense || ivWalks == FewWalks) {
    ivWalks = 0;
    ivLooksBefore = ivTree.comparisons();
  }
  return isOpen();
}

inline void BitRows::open() {
  if (ivRows == 0) {
    ivCandidates = ivTree.get_all();
    for (const String *candidate : ivCandidates)
      for (const Item item : candidate->ivItems)
        if (ivRowOfItem[item] == NoRow) ivRowOfItem[item] = ivRows++;
  }
  ivWords = std::min<size_t>(ivLimit / sizeof(Word) / ivRows, LongestRow);
  if (ivWords < ShortestRow) {  // too many items for the budget, now and later
    ivWords = 0;
    ivLimit = 0;
  }
  ivBits.assign(ivRows * ivWords, 0);
  ivCount = 0;
}

inline void BitRows::add(const Transaction &transaction) {
  Word *const word = &ivBits[ivCount / WordBits];
  const Word bit = Word{1} << ivCount % WordBits;
  for (const Item item : transaction.ivItems)
    if (ivRowOfItem[item] != NoRow) word[ivRowOfItem[item] * ivWords] |= bit;
  ++ivCount;
}

inline bool BitRows::countBlock(QRVKProgressIndicator &progress) {
  ivCommon.assign(ivCandidates.getMaxItemsetLength() * ivWords, ~Word{0});
  ivLast = {};
  for (String *candidate : ivCandidates) {
    if (!progress.goesOn()) return false;
    candidate->ivSupport += supportOf(candidate->items());
  }
  ivWords = 0;
  return true;
}

inline int32_t BitRows::supportOf(Items items) {
  const size_t nwords = (ivCount + WordBits - 1) / WordBits;
  const auto rowOf = [&](Item item) { return &ivBits[ivRowOfItem[item] * ivWords]; };
  const auto common = [&](size_t nitems) { return &ivCommon[nitems * ivWords]; };

  const Items first = items.first(items.size() - 1);
  size_t known = std::ranges::mismatch(first, ivLast).in1 - first.begin();
  for (; known < first.size(); ++known) {
    const Word *const before = common(known), *const row = rowOf(first[known]);
    Word *const both = common(known + 1);
    for (size_t i = 0; i < nwords; ++i) both[i] = before[i] & row[i];
  }
  ivLast = first;

  const Word *const others = common(first.size()), *const row = rowOf(items.back());
  int32_t support = 0;
  for (size_t i = 0; i < nwords; ++i) support += countOfBits(others[i] & row[i]);
  return support;
}

// By hand, since not every processor has an instruction for it: the library's own way takes more than twice
// as long.
inline int32_t BitRows::countOfBits(Word word) {
  word -= word >> 1 & 0x5555555555555555;
  word = (word & 0x3333333333333333) + (word >> 2 & 0x3333333333333333);
  word = (word + (word >> 4)) & 0x0f0f0f0f0f0f0f0f;
  return static_cast<int32_t>(word * 0x0101010101010101 >> 56);
}

}  // namespace assoc
