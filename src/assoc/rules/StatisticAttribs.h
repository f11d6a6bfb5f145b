// The measures of itemsets and rules: how what was counted compares with what independent items would give.
// Models do not show them; power options prune by them.
#pragma once

#include <optional>

#include "DbStat.h"
#include "HashTree.h"
#include "QRVKRuleArr.h"
#include "export.h"

namespace assoc {

// Above expected / ratio and below expected * ratio.
inline bool isWithinRatio(double value, double expected, double ratio) {
  return expected / ratio < value && value < expected * ratio;
}

// The level of the confidence intervals, as a fraction. Unless it is above 0 there are no intervals.
struct QRV_EXPORT ConfidenceLevel {
  explicit ConfidenceLevel(double level);
  std::optional<double> z;  // searched once for all itemsets
};

// Supports are taken as parts of all transactions, or customers: base is their number.
struct QRV_EXPORT StatisticAttribs {
  static void setPvalLiftConf(XString &itemset, const DbStat &db, int32_t base, const ConfidenceLevel &level);
  // The same for all itemsets of a tree that have no mark: a tree of XString, and one of XSequence.
  static void itemsets_pv_lift_ci(HashTree &tree, const DbStat &db, int32_t base,
                                  const ConfidenceLevel &level);
  static void sequences_pv_lift_ci(HashTree &tree, const DbStat &db, const ConfidenceLevel &level);
  // The itemsets stand at their ids.
  static void rules_pv_lift_ci(QRVKRuleArr &rules, const StringArr &itemsets, const DbStat &db);
};

}  // namespace assoc
