/*
 * Gathers the statistics of the data in one pass, made by the constructor. For each transaction
 * the customer number is brought up to date first, because count() compares with it, and pairs are
 * counted last. The arrays by id grow with the highest id met. The averages follow after the pass.
 */
#include "DbStat.h"

#include <algorithm>
#include <bit>

#include "DbIter.h"

namespace assoc {

DbStat::DbStat(short &rc, Db &db, bool byCustomer, int64_t pairBuckets) : cust(byCustomer) {
  // The size is rounded up to a power of two, 1000 to 1024, because hash() masks with the size
  // less 1.
  if (pairBuckets != 0)
    pair_cnt.resize(std::bit_ceil<uint32_t>(std::clamp<int64_t>(pairBuckets, 1, 1 << 30)));

  int64_t occurrences = 0;
  int32_t customer = 0;
  DbIter transactions(db);
  rc = transactions.forEach([&](const Transaction &transaction) {
    // The first transaction always counts, even if its number equals the initial 0.
    if (ntrans++ == 0 || transaction.cust_id != customer) ++ncust;
    customer = transaction.cust_id;
    occurrences += transaction.num_items();
    max_tlen = std::max(max_tlen, transaction.num_items());
    max_orig_tlen = std::max(max_orig_tlen, transactions.get_orig_tlen());
    count(transaction);
    return pair_cnt.empty() ? db.goesOn() : countPairs(transaction.items(), db);
  });
  if (rc >= 0) rc = db.closeDictionary();
  // Without transactions the averages keep their 1, and nothing is divided by 0.
  if (ntrans == 0) return;
  trans_per_cust = static_cast<double>(ntrans) / ncust;
  mean_tlen = static_cast<double>(occurrences) / ntrans;
  mean_orig_tlen = transactions.orig_avg_tlen() > 0 ? transactions.orig_avg_tlen() : mean_tlen;
}

void DbStat::count(const Transaction &transaction) {
  const Items items = transaction.items();
  // Items ascend and are never empty here, so the last is the highest id.
  if (items.back() >= nids()) {
    item_cnt.resize(items.back() + 1);
    item_tcnt.resize(cust ? nids() : 0);
    last_cust.resize(cust ? nids() : 0);
  }
  if (cust) {
    for (const Item item : items) {
      ++item_tcnt[item];
      // Adds 1 only for the first transaction of a customer with the item. Customers count from 1,
      // so the initial 0 means nobody yet. Two such transactions of one customer give item_tcnt 2
      // and item_cnt 1.
      item_cnt[item] += last_cust[item] != ncust;
      last_cust[item] = ncust;
    }
  } else {
    for (const Item item : items) ++item_cnt[item];
  }
}

// One long transaction may have billions of them. False when the build has to stop.
bool DbStat::countPairs(Items items, const Db &db) {
  for (size_t i = 0; i < items.size(); ++i) {
    if (!db.goesOn()) return false;
    // Items ascend, so the lower id comes first, as hash_count() needs it. With 1024 buckets the
    // pairs 1 3 and 2 3 share bucket 3, so a bucket may exceed the count of a pair.
    for (const Item later : items.subspan(i + 1)) ++pair_cnt[hash(items[i], later)];
  }
  return true;
}

void DbStat::calc_nlarge(int32_t minSupportCount) {
  // The minimum must be above 0, or ids that never occur are counted too.
  nlarge = std::ranges::count_if(item_cnt, [&](int32_t support) { return support >= minSupportCount; });
}

double DbStat::exp_support(Items items) const {
  double product = 1;
  // Each id must be below nids(). Items in 50 and 20 of 100 transactions give 0.5 * 0.2 = 0.1.
  for (const Item item : items) product *= static_cast<double>(item_cnt[item]) / base();
  return product;
}

int64_t DbStat::mem_used() const {
  return sizeof(DbStat) + 4 * (item_cnt.size() + item_tcnt.size() + last_cust.size() + pair_cnt.size());
}

}  // namespace assoc
