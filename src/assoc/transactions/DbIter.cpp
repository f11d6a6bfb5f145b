/*
 * Delivers transactions from one of three sources, chosen once in the constructor: the rest of an
 * earlier pass, the kept transactions, or the table. Each one read is extended by ancestors,
 * filtered, measured and cut to the index, in this order. A pass over the table also fills the
 * store for later passes.
 */
#include "DbIter.h"

#include "QRVDataInput.h"

namespace assoc {

DbIter::DbIter(Db &db, const Scope &scope, int32_t indexLength)
    : ivDb(db), ivScope(scope), ivKept(scope.rest) {
  if (!ivKept && db.kept.isComplete()) ivKept = &db.kept;
  ivTransaction.build_index(indexLength);
}

const Transaction *DbIter::operator()(short &rc) {
  std::vector<Item> &items = ivTransaction.ivItems;
  const size_t indexLength = ivTransaction.index.size();
  // The index is that of the last transaction's items, so it is reset before read() replaces them.
  if (ivTransaction.indexed) ivTransaction.reset_index();
  while (read(rc)) {
    ivOrigLength = ivTransaction.num_items();
    // The rest of an earlier pass has its ancestors already.
    if (ivDb.taxonomy() && !ivScope.rest) add_anc();
    if (const BitMap *filter = ivScope.filter)
      std::erase_if(items, [filter](Item item) { return !filter->is_set(item); });
    if (ivDb.taxonomy() || ivScope.filter) {
      // Measured before the test for empty ones, so these count in the averages too.
      ++ivMeasured;
      ivOrigSum += ivOrigLength;
      ivSum += items.size();
    }
    // The table may have changed since the items were counted.
    while (indexLength > 0 && !items.empty() && static_cast<size_t>(items.back()) >= indexLength)
      items.pop_back();
    if (items.empty()) continue;
    if (indexLength > 0) ivTransaction.set_index();
    return &ivTransaction;
  }
  return nullptr;
}

bool DbIter::read(short &rc) {
  rc = 0;
  if (ivEnded) return false;
  ivEnded = ivKept ? !ivKept->read(ivPosition, ivTransaction) : !readTable(rc);
  return !ivEnded;
}

bool DbIter::readTable(short &rc) {
  if (!ivReader) {
    ivReader.emplace(rc, ivDb.rows, ivDb.item_dict, ivDb.options.date_format, ivDb.item_level);
    if (rc < 0) return false;
    ivDb.kept.restart();
  }
  const int32_t limit = ivDb.options.max_trans;
  if ((limit > 0 && ivRead == limit) || !ivReader->get_trans(ivTransaction, rc)) {
    ivDb.rows.cursor.close();
    // Not after a failure, which would pass off a part as the whole. A pass that max_trans ends
    // does count as whole.
    if (rc == 0) ivDb.kept.finish();
    return false;
  }
  ++ivRead;
  ivTransaction.cleanup();
  // Kept before add_anc() runs, so that later passes can extend the items by their own scope.
  ivDb.kept.append(ivTransaction, ivTransaction.items());
  return true;
}

void DbIter::add_anc() {
  if (ivScope.ftax) {
    ivExtended.clear();
    for (const Item item : ivTransaction.ivItems)
      for (const Item each : ivScope.ftax->anc(item)) ivExtended.push_back(each);
    ivTransaction.ivItems.swap(ivExtended);
  } else {
    ivDb.taxonomy()->add_ancestors(ivTransaction.ivItems);
  }
  // Items may share ancestors: the lists [1] and [1 3] give 1 1 3, which becomes 1 3.
  ivTransaction.cleanup();
}

}  // namespace assoc
