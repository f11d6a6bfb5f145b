// The two records of an association model. The engine's itemsets and rules are derived from them.
#pragma once

#include <cstdint>
#include <vector>

// Items that occur together.
struct QRVDAssocItemset {
  std::vector<int32_t> ivItems;  // in a result: positions in its list of items
  int32_t ivSupport = 0;         // this many transactions hold them all
};

// Transactions that hold the antecedent, the body of the rule, tend to hold the consequent, its head.
struct QRVDAssocRule {
  // Positions in the list of itemsets; the third is that of body and head together.
  int32_t ivAntecedent = -1, ivConsequent = -1, ivRuleItemset = -1;
  int32_t ivSupportCount = 0;  // of body and head together
  double ivConfidence = 0;     // the part of the transactions with the body that have the head too
};
