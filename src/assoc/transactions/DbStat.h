// What the first pass finds: how many transactions there are, how long they are, and how often each item
// occurs, the categories of the taxonomy included.
//
// Supports may be counted by customer: transactions that follow each other with the same customer number
// count once. The rows of a table have no customers, so that each transaction is one.
#pragma once

#include "Itemset.h"
#include "export.h"

namespace assoc {

class Db;

class QRV_EXPORT DbStat {
public:
  DbStat() = default;
  // Makes the pass; a negative rc has been raised. pairBuckets asks for a table of hashed pairs of at least
  // that size, up to 2^30; 0 for none.
  DbStat(short &rc, Db &db, bool byCustomer, int64_t pairBuckets = 0);

  int32_t nids() const { return static_cast<int32_t>(item_cnt.size()); }  // above every id that occurs
  int32_t base() const { return cust ? ncust : ntrans; }                  // what supports are a part of
  void calc_nlarge(int32_t minSupportCount);
  // The part of the transactions that would hold the items if they were independent.
  double exp_support(Items items) const;

  // The count of a pair, the lower id first, is at most that of its bucket.
  size_t hash(Item a, Item b) const { return (static_cast<uint32_t>(a) << 10 ^ b) & (pair_cnt.size() - 1); }
  int32_t hash_count(Item a, Item b) const { return pair_cnt[hash(a, b)]; }

  int64_t mem_used() const;

  bool cust = false;
  int32_t ncust = 0, ntrans = 0;
  int32_t max_tlen = 0, max_orig_tlen = 0;  // with the ancestors, and without
  double mean_tlen = 1, mean_orig_tlen = 1, trans_per_cust = 1;
  std::vector<int32_t> item_cnt;   // the support of each id
  std::vector<int32_t> item_tcnt;  // only by customer: its transactions
  int32_t nlarge = -1;             // items that have the minimum support
  std::vector<int32_t> pair_cnt;

private:
  void count(const Transaction &transaction);
  bool countPairs(Items items, const Db &db);

  std::vector<int32_t> last_cust;  // only by customer: who was counted last for each id
};

}  // namespace assoc
