// The large single items, and what their counts tell about the trees and the passes to come.
#include "Apriori.h"

namespace assoc {

namespace {

// A transaction is compared with every itemset in the leaves that it reaches. So a leaf holds only a few, but
// more where transactions are long, because these reach most leaves anyway.
std::unique_ptr<HashTree> newTree(double perLeaf, int64_t fanout, int64_t widest) {
  return std::make_unique<HashTree>(static_cast<int32_t>(perLeaf) + 5, std::min(fanout, widest));
}

}  // namespace

std::unique_ptr<HashTree> new_HashTree(const DbStat &stat) {
  return newTree(0.25 * stat.mean_tlen, int64_t{2} * stat.nlarge, 2048);
}

std::unique_ptr<HashTree> new_HashTree(const DbStat &stat, int32_t length, bool byCustomer) {
  const double perLeaf =
      byCustomer ? stat.trans_per_cust * stat.mean_tlen / (2 * length) : stat.mean_tlen / length;
  return newTree(perLeaf, int64_t{2} * stat.nlarge, 2048);
}

std::unique_ptr<HashTree> new_cHashTree(const DbStat &stat) {
  return newTree(2 * stat.mean_tlen, stat.nlarge, 1024);
}

BitMap create_filter(int32_t range, const HashTree &tree) {
  BitMap filter(range);
  for (const String *itemset : tree.get_all())
    for (const Item item : itemset->ivItems) filter.set_bit(item);
  return filter;
}

double filter_ratio(const DbStat &stat, const HashTree &tree) {
  const BitMap filter = create_filter(stat.nids(), tree);
  const std::vector<int32_t> &transactions = stat.cust ? stat.item_tcnt : stat.item_cnt;
  double occurrences = 0;
  for (Item item = 0; item < stat.nids(); ++item)
    if (filter.is_set(item)) occurrences += transactions[item];
  return occurrences / stat.ntrans / stat.mean_tlen;
}

std::optional<FlatTax> create_ftax(const Taxonomy &taxonomy, const HashTree &tree, int32_t range,
                                   int64_t limit) {
  const BitMap filter = create_filter(range, tree);
  FlatTax lists;
  if (!lists.init(taxonomy, &filter, limit)) return std::nullopt;
  return lists;
}

void prune_ftax(std::optional<FlatTax> &lists, const Taxonomy &taxonomy, const HashTree &tree, int32_t range,
                int64_t limit) {
  lists.reset();
  lists = create_ftax(taxonomy, tree, range, limit);
}

// Takes also the items that constraints do not select, since they may stand beside selected ones.
std::unique_ptr<HashTree> Apriori::mk_first_pass() {
  std::unique_ptr<HashTree> large = new_cHashTree(dbStat);
  AlgStat::Row &row = stat.open();
  for (Item item = 1; item < dbStat.nids(); ++item) {
    const int32_t support = dbStat.item_cnt[item];
    row.candsup += support;
    if (support < pp.minSupportCount) continue;
    large->add(std::make_unique<XString>(String({item}, support)));
    row.addLarge(support);
  }
  row.tlen = dbStat.mean_tlen;
  return large;
}

}  // namespace assoc
