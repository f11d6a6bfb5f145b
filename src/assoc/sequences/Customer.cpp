/*
 * Keeps a customer's transactions end to end in three parallel arrays, which must grow and be
 * cleared together.
 */
#include "Customer.h"

namespace assoc {

void Customer::add_trans(const Transaction &transaction) {
  for (size_t i = 0; i < transaction.ivItems.size(); ++i) {
    ivItems.push_back(transaction.ivItems[i]);
    // Transactions {3, 5} and {7} give 1, 0, 1; an empty one leaves no trace.
    itemset_starts.push_back(i == 0);
    ivTimes.push_back(transaction.trans_id);
  }
}

void Customer::reset() {
  ivItems.clear();
  itemset_starts.clear();
  ivTimes.clear();
}

void Customer::set_constraints(int32_t mingap, int32_t maxgap, int32_t window) {
  ivMingap = mingap;
  ivMaxgap = maxgap;
  ivWindow = window;
}

bool Customer::contains(const String &sequence) const {
  if (!ivIndex) return Sequence::contains(sequence);
  // The cast is unchecked, so with an index the argument must really be a Sequence.
  return ivIndex->fuzzy_contains(static_cast<const Sequence &>(sequence), ivMingap, ivMaxgap, ivWindow);
}

}  // namespace assoc
