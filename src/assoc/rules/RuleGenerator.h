// An itemset gives a rule for each of its items: that one is the head, and the others are the body. The rule
// is kept when enough of the transactions with the body have the head too.
#pragma once

#include "AssocOptions.h"
#include "HashTree.h"
#include "QRVKRuleArr.h"
#include "export.h"

namespace assoc {

class Taxonomy;

struct QRV_EXPORT RuleGenerator {
  // Appends the rules of all itemsets that have no mark and that the constraints want. The tree holds XString
  // with their ids; the taxonomy may be null.
  static void get_rules(const PatternPar &pp, const ControlPar &cp, const HashTree &tree,
                        const Taxonomy *taxonomy, QRVKRuleArr &rules);
  // Appends those of one itemset whose body and head are in the tree.
  static void process(QRVKRuleArr &rules, const HashTree &tree, double minConfidence, const String &itemset);
};

}  // namespace assoc
