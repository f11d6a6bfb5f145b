// Transactions in memory, so that later passes need not read the table again. They are kept only if all of
// them fit: the first one beyond the limit ends the attempt.
//
// One array holds them one after the other:
//
//   | length | customer | time | item ... | length | ...
#pragma once

#include "Itemset.h"
#include "export.h"

namespace assoc {

class QRV_EXPORT KeptTransactions {
public:
  explicit KeptTransactions(int64_t limit) : ivLimit(limit) {}  // bytes

  // ---- Filling --------------------------------------------------------------------------------------------
  bool isFilling() const { return ivState == FILLING; }
  void restart();                                            // forgets those of a pass that was broken off
  void append(const Transaction &transaction, Items items);  // with these in the place of its own
  void finish();
  void giveUp();  // and frees the memory: none are kept, whatever is still appended

  // ---- Reading --------------------------------------------------------------------------------------------
  bool isComplete() const { return ivState == COMPLETE; }
  int32_t size() const { return ivCount; }
  // The first is at position 0. Moves the position to the next; false behind the last.
  bool read(size_t &position, Transaction &transaction) const;

private:
  enum State { FILLING, COMPLETE, GIVEN_UP };
  enum Head { LENGTH, CUSTOMER, TIME, HEAD_SIZE };

  std::vector<int32_t> ivWords;
  int64_t ivLimit;
  int32_t ivCount = 0;
  State ivState = FILLING;
};

}  // namespace assoc
