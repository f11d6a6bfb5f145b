// Any two large items are a candidate, so pairs are counted without a tree. The items get ranks, and the
// counters are a triangle with a row for each:
//
//            rank  1  2  3
//   row 0          .  .  .
//   row 1             .  .
//   row 2                .
//
// When only pairs with a selected item are wanted, the selected items have the first ranks, and only they
// have rows. Rows that do not fit into the budget together are counted in batches, with a pass for each.
#include "Apriori.h"
#include "QRVMessages.h"
#include "QRVMsg.h"

namespace assoc {

namespace {

constexpr int64_t CounterBytes = 4;

class PairCounters {
public:
  // The first nrows items have rows.
  PairCounters(Apriori &search, std::vector<Item> itemOfRank, int32_t nrows);

  std::unique_ptr<HashTree> findLarge(int64_t budget, HashTree *negative, const Scope &scope);

private:
  static constexpr int32_t NoRank = -1;

  int32_t rowLength(int32_t rank) const { return std::ssize(ivItemOfRank) - 1 - rank; }
  bool nextBatch(int64_t budget);
  short sp_count(const Scope &scope);
  void count(const Transaction &transaction);
  bool sp_consolidate(HashTree &large, HashTree *negative);

  Apriori &ivSearch;
  const int32_t ivCopies;  // of each row: by customer there are two
  std::vector<Item> ivItemOfRank;
  std::vector<int32_t> ivRankOfItem;
  int32_t ivRows;

  int32_t ivFirst = 0, ivEnd = 0;       // the ranks of the batch
  std::vector<size_t> ivRowStart;       // for each of them
  std::vector<int32_t> ivCounts;        // their rows
  std::vector<int32_t> ivLastCustomer;  // only by customer: who was counted last for each pair
  std::vector<int32_t> ivRanks;         // of a transaction
};

PairCounters::PairCounters(Apriori &search, std::vector<Item> itemOfRank, int32_t nrows)
    : ivSearch(search),
      ivCopies(search.pp.countCustomers ? 2 : 1),
      ivItemOfRank(std::move(itemOfRank)),
      ivRankOfItem(search.dbStat.nids(), NoRank),
      ivRows(nrows) {
  for (int32_t rank = 0; rank < std::ssize(ivItemOfRank); ++rank) ivRankOfItem[ivItemOfRank[rank]] = rank;
}

std::unique_ptr<HashTree> PairCounters::findLarge(int64_t budget, HashTree *negative, const Scope &scope) {
  QRVKProgressIndicator &progress = ivSearch.progress;
  const auto report = [&](msg::Number message, double done) {
    progress.messageId = message;
    return progress.report(done);
  };
  const auto outOfMemory = [] {
    QRVMsg::exception(QRV_ERROR, QRV_KERNEL, msg::noMemoryToCountPairs);
    return nullptr;
  };

  if (!report(msg::generatingCandidates, 0)) return nullptr;
  budget -= CounterBytes * (std::ssize(ivRankOfItem) + std::ssize(ivItemOfRank) + ivCopies * ivRows);
  std::unique_ptr<HashTree> large = new_cHashTree(ivSearch.dbStat);
  while (ivEnd < ivRows) {
    if (ivEnd > 0) ivSearch.stat.next_pass(2);
    if (!nextBatch(budget - large->memUsed())) return outOfMemory();
    if (!report(msg::generatingCandidates, 0.1) || sp_count(scope) < 0 ||
        !report(msg::countingCandidates, 0.9))
      return nullptr;
    if (!sp_consolidate(*large, negative)) return outOfMemory();
  }
  return report(msg::countingCandidates, 1) ? std::move(large) : nullptr;
}

// The last row of a batch may overdraw the budget.
bool PairCounters::nextBatch(int64_t budget) {
  const int64_t mostCells = (budget + budget / 8) / (CounterBytes * ivCopies);
  ivRowStart.clear();
  size_t size = 0;
  for (ivFirst = ivEnd; ivEnd < ivRows && budget > 0; ++ivEnd) {
    ivRowStart.push_back(size);
    size += rowLength(ivEnd);
    budget -= CounterBytes * ivCopies * rowLength(ivEnd);
  }
  // To get new memory can take longer than to count. So a batch uses that of the last one, unless it needs more or the
  // large pairs have grown by an eighth of it. The old memory goes first; the new has room for one more long row.
  const auto fill = [&](std::vector<int32_t> &cells, int32_t value) {
    if (cells.capacity() < size || static_cast<int64_t>(cells.capacity()) > mostCells) {
      cells = std::vector<int32_t>();
      cells.reserve(size + rowLength(ivFirst));
    }
    cells.assign(size, value);
  };
  fill(ivCounts, 0);
  if (ivCopies == 2) fill(ivLastCustomer, -1);
  return ivEnd > ivFirst;
}

short PairCounters::sp_count(const Scope &scope) {
  ivSearch.progress.messageId = msg::countingCandidates;
  DbIter transactions(ivSearch.db, scope);
  int32_t done = 0;
  const short rc = transactions.forEach([&](const Transaction &transaction) {
    count(transaction);
    return ivSearch.progress.scanned(++done, ivSearch.dbStat.ntrans);
  });
  ivSearch.stat.open().tlen = transactions.avg_tlen();
  return rc;
}

void PairCounters::count(const Transaction &transaction) {
  // Ranks before the batch have had their rows, and are in none of its rows.
  ivRanks.clear();
  for (const Item item : transaction.ivItems)
    if (item < std::ssize(ivRankOfItem) && ivRankOfItem[item] >= ivFirst)
      ivRanks.push_back(ivRankOfItem[item]);
  if (ivRows < std::ssize(ivItemOfRank)) std::sort(ivRanks.begin(), ivRanks.end());

  const std::span<const int32_t> ranks = ivRanks;
  for (size_t i = 0; i < ranks.size() && ranks[i] < ivEnd; ++i) {
    const size_t row = ivRowStart[ranks[i] - ivFirst];
    const int32_t firstRank = ranks[i] + 1;
    int32_t *const counts = ivCounts.data() + row;
    if (ivLastCustomer.empty()) {
      for (const int32_t rank : ranks.subspan(i + 1)) ++counts[rank - firstRank];
      continue;
    }
    for (const int32_t rank : ranks.subspan(i + 1)) {
      int32_t &last = ivLastCustomer[row + (rank - firstRank)];
      counts[rank - firstRank] += last != transaction.cust_id;
      last = transaction.cust_id;
    }
  }
}

// As an itemset, a pair takes twenty times the bytes of its counter. False when the large pairs far exceed
// the budget.
bool PairCounters::sp_consolidate(HashTree &large, HashTree *negative) {
  const DbStat &dbStat = ivSearch.dbStat;
  const int32_t minimum = ivSearch.pp.minSupportCount;
  AlgStat::Counts &counts = ivSearch.stat.open();
  for (int32_t rank = ivFirst; rank < ivEnd && ivSearch.progress.goesOn(); ++rank) {
    for (int32_t cell = 0; cell < rowLength(rank); ++cell) {
      const int32_t support = ivCounts[ivRowStart[rank - ivFirst] + cell];
      const Item a = ivItemOfRank[rank], b = ivItemOfRank[rank + 1 + cell];
      const auto pair = [&] {
        return std::make_unique<XString>(String({std::min(a, b), std::max(a, b)}, support));
      };
      counts.addCandidate(support);
      if (support >= minimum) {
        large.add(pair());
        counts.addLarge(support);
      } else if (negative &&
                 int64_t{dbStat.item_cnt[a]} * dbStat.item_cnt[b] / dbStat.ntrans - support >= minimum) {
        negative->add(pair());
        counts.addNegative(support);
      }
    }
    if (large.memUsed() + (negative ? negative->memUsed() : 0) > ivSearch.pp.overdraftLimit()) return false;
  }
  return true;
}

template <class Predicate>
std::vector<Item> largeItems(const Apriori &search, Predicate isWanted) {
  std::vector<Item> items;
  for (Item item = 1; item < search.dbStat.nids(); ++item)
    if (search.dbStat.item_cnt[item] >= search.pp.minSupportCount && isWanted(item)) items.push_back(item);
  return items;
}

}  // namespace

std::unique_ptr<HashTree> Apriori::mk_second_pass(int64_t budget, HashTree *negative, const Scope &scope) {
  const std::vector<Item> items = largeItems(*this, [this](Item item) {
    return pp.constraintKind != ConstraintKind::EXCLUDING || !pp.selectedItems->is_set(item);
  });
  return PairCounters(*this, items, items.size()).findLarge(budget, negative, scope);
}

std::unique_ptr<HashTree> Apriori::mk_second_pass_item_constraint(int64_t budget, const Scope &scope) {
  std::vector<Item> items = largeItems(*this, [](Item) { return true; });
  const auto unselected = std::stable_partition(items.begin(), items.end(),
                                                [this](Item item) { return pp.selectedItems->is_set(item); });
  return PairCounters(*this, items, unselected - items.begin()).findLarge(budget, nullptr, scope);
}

}  // namespace assoc
