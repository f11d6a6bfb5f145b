// A customer is the sequence of all that somebody has bought, an itemset for each transaction, with the time
// of each. One object serves customer after customer:
//
//   customer.reset();
//   for (...) customer.add_trans(transaction);    in the order of their times
//   customer.set_index();
//   ... customer.contains(candidate) ...
//   customer.reset_index();
#pragma once

#include <memory>

#include "CustIndex.h"
#include "export.h"

namespace assoc {

class QRV_EXPORT Customer final : public Sequence {
public:
  void add_trans(const Transaction &transaction);
  void reset();
  int32_t time(size_t position) const { return ivTimes[position]; }

  // The constraints count only for a customer with an index. CustIndex tells what they mean.
  void build_index(int32_t nitems) { ivIndex = std::make_unique<CustIndex>(nitems); }
  void set_constraints(int32_t mingap, int32_t maxgap, int32_t window);
  void set_index() { ivIndex->set_index(*this); }
  void reset_index() { ivIndex->reset_index(*this); }

  bool contains(const String &sequence) const override;

private:
  std::vector<int32_t> ivTimes;        // by element
  std::unique_ptr<CustIndex> ivIndex;  // null: none
  int32_t ivMingap = 1, ivMaxgap = 0, ivWindow = 0;
};

}  // namespace assoc
