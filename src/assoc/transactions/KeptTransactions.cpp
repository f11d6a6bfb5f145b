/*
 * Packs transactions into one array of 32-bit words while the state is FILLING and reads them back
 * by position; finish or giveUp ends the filling, and restart empties the array without reopening
 * it.
 */
#include "KeptTransactions.h"

#include <utility>

namespace assoc {

void KeptTransactions::restart() {
  ivWords.clear();
  ivCount = 0;
}

void KeptTransactions::append(const Transaction &transaction, Items items) {
  if (!isFilling()) return;
  // The head counts too: with a limit of 40 bytes, a transaction of 3 items takes 24, and a second
  // like it would make 48.
  if (std::cmp_greater(sizeof(int32_t) * (ivWords.size() + HEAD_SIZE + items.size()), ivLimit)) {
    giveUp();
    return;
  }
  ivWords.insert(ivWords.end(),
                 {static_cast<int32_t>(items.size()), transaction.cust_id, transaction.trans_id});
  ivWords.insert(ivWords.end(), items.begin(), items.end());
  ++ivCount;
}

void KeptTransactions::finish() {
  if (isFilling()) ivState = COMPLETE;
}

void KeptTransactions::giveUp() {
  ivWords = std::vector<int32_t>();
  ivState = GIVEN_UP;
}

bool KeptTransactions::read(size_t &position, Transaction &transaction) const {
  if (position == ivWords.size()) return false;
  const int32_t *const head = &ivWords[position];
  transaction.cust_id = head[CUSTOMER];
  transaction.trans_id = head[TIME];
  transaction.ivItems.assign(head + HEAD_SIZE, head + HEAD_SIZE + head[LENGTH]);
  position += HEAD_SIZE + head[LENGTH];
  return true;
}

}  // namespace assoc
