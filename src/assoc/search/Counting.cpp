// A pass counts the candidates of a tree. Then those that are large are copied into the trees for their
// lengths.
#include "Apriori.h"
#include "BitRows.h"
#include "QRVMessages.h"

namespace assoc {

// ---- Counting ---------------------------------------------------------------------------------------------

namespace {

// An item of a large itemset of length k + 1 is in k of its parts of length k, and these have all been
// candidates. So a transaction needs no item that was in fewer of its hits. Most transactions are gone after
// the third pass.
class Narrowing {
public:
  Narrowing(Apriori::Rest &rest, int32_t nids) : ivRest(rest), ivHits(nids) {}

  void keepRestOf(const Transaction &transaction, HashTree::Found found) {
    const int32_t length = ivRest.length;
    if (std::ssize(found) <= length || !ivRest.transactions.isFilling()) return;
    for (const String *itemset : found) {
      if (itemset->num_items() != length) continue;
      for (const Item item : itemset->ivItems) ++ivHits[item];
    }
    ivItems.clear();
    for (const Item item : transaction.ivItems) {
      if (ivHits[item] >= length) ivItems.push_back(item);
      ivHits[item] = 0;
    }
    if (std::ssize(ivItems) > length) ivRest.transactions.append(transaction, ivItems);
  }

private:
  Apriori::Rest &ivRest;
  std::vector<int32_t> ivHits;  // by item
  std::vector<Item> ivItems;
};

// To read a transaction from the table takes about as long as to look at this many itemsets.
constexpr int64_t LooksPerReading = 300;

// Calls take(transaction) for each.
template <class Take>
short countPass(Apriori &search, const HashTree &candidates, const Scope &scope, Take take) {
  DbIter transactions(search.db, scope, search.dbStat.nids());
  const short rc = transactions.forEach(take);
  if (rc < 0) return rc;
  search.stat.open().tlen = transactions.avg_tlen();
  search.stat.open().hit_ratio = candidates.comparisons();
  return 0;
}

}  // namespace

short Apriori::count_cand(HashTree &candidates, const Scope &scope, Rest *rest) {
  progress.messageId = msg::countingCandidates;
  std::optional<Narrowing> narrowing;
  if (rest) narrowing.emplace(*rest, dbStat.nids());
  BitRows rows(candidates, dbStat.nids(), pp.countCustomers ? 0 : pp.bufferSize / 4);
  const bool readsTable = !scope.rest && !db.kept.isComplete();

  const int32_t all = scope.rest ? scope.rest->size() : dbStat.ntrans;
  int32_t done = 0;
  const short rc = countPass(*this, candidates, scope, [&](const Transaction &transaction) {
    if (!progress.scanned(++done, all)) return false;
    if (rows.isOpen()) {
      rows.add(transaction);
      return !rows.isFull() || rows.countBlock(progress);
    }
    const HashTree::Found found = candidates.incr_substr(transaction, pp.countCustomers);
    if (narrowing) narrowing->keepRestOf(transaction, found);
    // The rows do not tell which candidates a transaction contains, and so not what is left of it for later
    // passes. They take the memory of what has been kept. When later passes have to read the table again for
    // that, the rows must save more.
    const bool savesReading = readsTable && rest && rest->transactions.isFilling();
    if (rows.openIfDense(savesReading ? LooksPerReading : 0) && rest) rest->transactions.giveUp();
    return true;
  });
  if (rc < 0 || (rows.isOpen() && !rows.countBlock(progress))) return QRV_ERROR;
  if (rest) rest->transactions.finish();
  return 0;
}

short Apriori::count_sample(HashTree &candidates, const Scope &scope) {
  return countPass(*this, candidates, scope, [&](const Transaction &transaction) {
    candidates.incr_substr(transaction, pp.countCustomers);
    return true;
  });
}

// ---- Consolidating ----------------------------------------------------------------------------------------

// Bit i of a cut says that item i belongs to the first part. The last item always belongs to the second part,
// so that each cut comes only once.
SupportEstimate est_support(const String &itemset, const Levels &large, const DbStat &stat,
                            const HashTree *extra) {
  const auto find = [&](Items part) {
    const String *found = large.get_str(part);
    return found || !extra ? found : extra->get_str(part);
  };
  SupportEstimate result = {stat.base(), 0};
  const int32_t length = itemset.num_items();
  std::vector<Item> first, second;
  for (uint64_t cut = 1; length > 1 && cut < uint64_t{1} << (length - 1); ++cut) {
    first.clear();
    second.clear();
    for (int32_t i = 0; i < length; ++i) {
      std::vector<Item> &part = cut >> i & 1 ? first : second;
      part.push_back(itemset.ivItems[i]);
    }
    const String *a = find(first), *b = find(second);
    if (!a || !b) continue;
    const int64_t estimate = int64_t{a->ivSupport} * b->ivSupport / stat.base();
    result = {std::min(result.min_est, estimate), std::max(result.max_est, estimate)};
  }
  return result;
}

namespace {

// Copies a counted candidate into the tree for its length if it is large or negative. Parts of it may be
// among the other candidates, when these have several lengths.
void consolidateOne(Apriori &search, const String &candidate, const HashTree &others,
                    Apriori::Itemsets &found, bool checkDuplicates, AlgStat::Counts &counts) {
  const int32_t length = candidate.num_items(), support = candidate.ivSupport;
  const int32_t minimum = search.pp.minSupportCount;
  const auto store = [&](HashTree &tree) {
    const bool isNew = !checkDuplicates || !tree.get_str(candidate.items());
    if (isNew) tree.add(std::make_unique<XString>(candidate));
    return isNew;
  };
  counts.addCandidate(support);
  if (support >= minimum) {
    if (store(*found.large[length])) counts.addLarge(support);
  } else if (search.pp.negativeBorder &&
             est_support(candidate, found.large, search.dbStat, &others).max_est - support >= minimum) {
    if (store(*found.negative[length])) counts.addNegative(support);
  }
}

}  // namespace

void Apriori::consolidate(const HashTree &candidates, Itemsets &found, bool checkDuplicates) {
  for (const String *candidate : candidates.get_all()) {
    if (!progress.goesOn()) return;
    consolidateOne(*this, *candidate, candidates, found, checkDuplicates, stat.open());
  }
}

void Apriori::consolidate_multiple(const HashTree &candidates, int32_t first, int32_t last, Itemsets &found) {
  std::vector<AlgStat::Counts> counts(last - first + 1);
  for (const String *candidate : candidates.get_all()) {
    if (!progress.goesOn()) return;
    consolidateOne(*this, *candidate, candidates, found, false, counts[candidate->num_items() - first]);
  }
  stat.set_prev(first, counts);
}

}  // namespace assoc
