// The index of one customer tells when an item was bought, and with that whether the customer has a sequence
// under three constraints of time:
//
//             |<------------- at most maxgap ------------>|
//             start   end                       start   end
//   time -----(1       2)-----------------------(3       4)----->
//             |<----->|<--- at least mingap --->|
//          at most window
//
// Times are not negative. A maxgap of 0 is none; with a window of 0 the items of an itemset have one time.
#pragma once

#include "Sequence.h"
#include "export.h"

namespace assoc {

class Customer;

class QRV_EXPORT CustIndex {
public:
  using Time = int64_t;  // so that gaps can be added
  static constexpr Time Never = -1;

  explicit CustIndex(int32_t nitems) : first_occ(nitems, None) {}  // for the ids below

  // The customer stays unchanged between these two. They take a step for each of its elements.
  void set_index(const Customer &customer);
  void reset_index(const Customer &customer);

  // ---- The earliest time from `from` on, or Never ---------------------------------------------------------
  Time find_item(Item item, Time from) const;
  // Of the itemset that begins at a position of the sequence; the second gives its start and its end.
  Time find_itemset(const Sequence &sequence, size_t position, Time from) const;
  Time find_fuzzy_itemset(const Sequence &sequence, size_t position, Time from, Time window, Time &end) const;

  // ---- Whole sequences ------------------------------------------------------------------------------------
  bool fuzzy_contains(const Sequence &sequence, Time mingap, Time maxgap, Time window) const;
  bool fuzzy_contains(const Sequence &sequence, Time mingap, Time window) const {
    return fuzzy_contains(sequence, mingap, 0, window);
  }
  bool max_contains(const Sequence &sequence, Time mingap, Time maxgap) const {
    return fuzzy_contains(sequence, mingap, maxgap, 0);
  }
  bool contains(const Sequence &sequence, Time mingap) const { return max_contains(sequence, mingap, 0); }

private:
  static constexpr int32_t None = -1;

  // The occurrences of an item are a chain through the elements of the customer.
  std::vector<int32_t> first_occ;           // by item
  std::vector<int32_t> occ_time, occ_next;  // by element

  // Where a search has put the itemsets of its sequence.
  struct Place {
    size_t position;
    Time start = Never, end = Never;
  };
  mutable std::vector<Place> ivPlaces;
};

}  // namespace assoc
