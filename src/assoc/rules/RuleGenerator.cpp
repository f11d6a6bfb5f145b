/*
 * Makes rules from the itemsets of a finished search, without another pass over the data.
 * get_rules drops itemsets by mark, interest and constraint, and process splits the others, taking
 * the supports of body and head from the same tree. The measures of the rules stay unset here.
 */
#include "RuleGenerator.h"

#include "Condition.h"
#include "StatisticAttribs.h"

namespace assoc {

void RuleGenerator::get_rules(const PatternPar &pp, const ControlPar &cp, const HashTree &tree,
                              const Taxonomy *taxonomy, QRVKRuleArr &rules) {
  if (pp.negativeBorder) return;
  FlatTax lists;
  if (taxonomy && pp.constraintKind == ConstraintKind::COMPLEX) lists.init(*taxonomy, nullptr);

  const auto isWanted = [&](const String &itemset) {
    if (pp.constraintKind == ConstraintKind::COMPLEX)
      return pp.constraint->eval(itemset, taxonomy ? &lists : nullptr);
    return pp.constraintKind != ConstraintKind::INCLUDING || itemset.selected(*pp.selectedItems);
  };
  // Of several levels of interest, an itemset has to reach only one.
  const auto isInteresting = [&](double lift) {
    // A lift of 1.8 is within the ratio 2 but not within 1.5, so levels of 2 and 1.5 let it pass.
    // An empty list lets nothing pass.
    return !cp.interests ||
           std::ranges::any_of(*cp.interests, [&](double ratio) { return !isWithinRatio(lift, 1, ratio); });
  };
  for (const String *itemset : tree.get_all()) {
    const double lift = itemset->get_lift();
    // A negative lift is a mark. Such itemsets give no rules of their own, but process still finds
    // them as a body or head.
    if (itemset->num_items() > 1 && lift >= 0 && isInteresting(lift) && isWanted(*itemset))
      process(rules, tree, pp.minConfidence, *itemset);
  }
}

void RuleGenerator::process(QRVKRuleArr &rules, const HashTree &tree, double minConfidence,
                            const String &itemset) {
  const Items items = itemset.items();
  std::vector<Item> others(items.begin() + 1, items.end());
  for (size_t i = 0; i < items.size(); ++i) {
    // Puts the previous head back in place of the new one, which keeps the order: from {a, b, c}
    // the bodies are {b, c}, {a, c} and {a, b}.
    if (i > 0) others[i - 1] = items[i - 1];
    const String *body = tree.get_str(others);
    // Also keeps the division below from a support of 0.
    if (!body || body->ivSupport <= 0) continue;
    const double confidence = static_cast<double>(itemset.ivSupport) / body->ivSupport;
    const String *head = confidence < minConfidence ? nullptr : tree.get_str(items[i]);
    if (!head) continue;
    rules.addRule({{.ivAntecedent = body->getStringID(),
                    .ivConsequent = head->getStringID(),
                    .ivRuleItemset = itemset.getStringID(),
                    .ivSupportCount = itemset.ivSupport,
                    .ivConfidence = confidence}});
  }
}

}  // namespace assoc
