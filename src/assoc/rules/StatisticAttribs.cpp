/*
 * Sets the observed fraction of an itemset, sequence or rule against the one expected of
 * independent parts, as a difference and as a quotient. Itemsets and sequences share measure,
 * which adds the confidence interval; rules already carry their confidence and are compared with
 * the support of their head. A lift below 0 is a mark, and the loops over trees pass over it,
 * since new measures would erase it.
 */
#include "StatisticAttribs.h"

#include <tuple>

#include "Numerics.h"
#include "Sequence.h"

namespace assoc {

namespace {

void measure(Measures &measures, int32_t support, int32_t base, double expected,
             const ConfidenceLevel &level) {
  // A support of 30 in 100 with 0.2 expected gives a pval of 10 and a lift of 1.5.
  const double observed = static_cast<double>(support) / base;
  measures.pval = (observed - expected) * 100;
  measures.lift = observed / expected;
  // Without a quantile both bounds become 0.
  std::tie(measures.lconf, measures.rconf) =
      level.z ? Binomial::scoreInterval(*level.z, observed, base) : Binomial::Interval();
}

}  // namespace

ConfidenceLevel::ConfidenceLevel(double level) {
  // What the level leaves out is shared by both tails: 0.95 leaves 0.025 for each.
  if (level > 0) z = Stat::findZ((1 - level) * 0.5);
}

void StatisticAttribs::setPvalLiftConf(XString &itemset, const DbStat &db, int32_t base,
                                       const ConfidenceLevel &level) {
  measure(itemset, itemset.ivSupport, base, db.exp_support(itemset.items()), level);
}

void StatisticAttribs::itemsets_pv_lift_ci(HashTree &tree, const DbStat &db, int32_t base,
                                           const ConfidenceLevel &level) {
  for (String *itemset : tree.get_all())
    if (itemset->get_lift() >= 0) setPvalLiftConf(static_cast<XString &>(*itemset), db, base, level);
}

void StatisticAttribs::sequences_pv_lift_ci(HashTree &tree, const DbStat &db, const ConfidenceLevel &level) {
  for (String *each : tree.get_all()) {
    XSequence &sequence = static_cast<XSequence &>(*each);
    if (sequence.lift >= 0)
      measure(sequence, sequence.ivSupport, db.ncust, sequence.expectedSeqSupport(tree, db), level);
  }
}

void StatisticAttribs::rules_pv_lift_ci(QRVKRuleArr &rules, const StringArr &itemsets, const DbStat &db) {
  for (size_t i = 0; i < rules.numberOfRules(); ++i) {
    QRVKRule *const rule = rules.getRule(i);
    if (!rule) continue;
    // The ids in the rules index this array, so it must be the one that gave them out. A head in
    // 500 of 1000 transactions expects 0.5; a confidence of 0.75 then has the lift 1.5.
    const double expected = static_cast<double>(itemsets.str(rule->ivConsequent)->ivSupport) / db.ntrans;
    rule->pval = (rule->ivConfidence - expected) * 100;
    rule->lift = rule->ivConfidence / expected;
  }
}

}  // namespace assoc
