// Thinning out itemsets and rules by their measures. One whose measure is not a number is never pruned.
#include <cmath>

#include "Apriori.h"
#include "KernelTrace.h"
#include "StatisticAttribs.h"

namespace assoc {

namespace {

// Counts only the rules it deletes itself: a null entry is passed over before the predicate can
// dereference it.
template <class Predicate>
int32_t deleteRules(QRVKRuleArr &rules, Predicate isUnwanted) {
  int32_t count = 0;
  for (size_t i = 0; i < rules.numberOfRules(); ++i) {
    if (!rules.getRule(i) || !isUnwanted(*rules.getRule(i))) continue;
    rules.deleteRule(i);
    ++count;
  }
  return count;
}

// Marking keeps the itemset in its tree and overwrites its lift, so the old value is lost. The
// condition is handed back so that callers can add it to a count as 0 or 1.
bool markIf(bool condition, XString &itemset, double mark) {
  if (condition) itemset.lift = mark;
  return condition;
}

bool hasLowPvalue(const String &itemset, double threshold) {
  return itemset.get_lift() >= 0 && itemset.num_items() > 1 && itemset.get_pval() < threshold;
}

// The cast is unchecked. It holds for trees filled by mk_first_pass or consolidate, which store
// XString, but not for the plain String candidates of apriori_gen.
XString &scored(String *itemset) {
  return static_cast<XString &>(*itemset);
}

}  // namespace

// ---- Rules ------------------------------------------------------------------------------------------------

int32_t Apriori::liftPruneRules(double minLift, QRVKRuleArr &rules, bool quiet) {
  const int32_t count = deleteRules(rules, [&](const QRVKRule &rule) { return rule.lift < minLift; });
  if (!quiet) trace("Lift measure pruned %d rules.", count);
  return count;
}

// Not the test that itemsets have to stand: an itemset is pruned when its p-value is below the threshold, a
// rule when its p-value is above the logarithm of the threshold. Few rules are left when both are applied.
int32_t Apriori::pvaluePruneRules(double threshold, QRVKRuleArr &rules, bool quiet) {
  // The p-value of a rule is compared as a natural logarithm. A threshold of 0.05 gives about
  // -3.0, so a rule at -2 is deleted and one at -4 stays.
  const double highest = std::log(threshold);
  const int32_t count = deleteRules(rules, [&](const QRVKRule &rule) { return rule.pval > highest; });
  if (!quiet) trace("P-value measure pruned %d rules.", count);
  return count;
}

// ---- Itemsets by their own measures -----------------------------------------------------------------------

bool Apriori::liftPruneSet(XString &itemset, double minLift) {
  // A negative lift is left as it is, although it is below minLift.
  return markIf(itemset.lift >= 0 && itemset.lift < minLift, itemset, Measures::LowLift);
}

bool Apriori::pvaluePruneSet(XString &itemset, double threshold) {
  return markIf(hasLowPvalue(itemset, threshold), itemset, Measures::LowPvalue);
}

bool Apriori::interestPruneSet(XString &itemset, double ratio) {
  // A lift of 1 is what independent items give. With a ratio of 2, lifts between 0.5 and 2 are
  // marked.
  return markIf(isWithinRatio(itemset.lift, 1, ratio), itemset, Measures::Uninteresting);
}

int32_t Apriori::liftPruneSets(double minLift, HashTree &tree, bool quiet) {
  int32_t count = 0;
  for (String *itemset : tree.get_all()) count += liftPruneSet(scored(itemset), minLift);
  if (!quiet) trace("Lift measure pruned %d sets.", count);
  return count;
}

int32_t Apriori::pvaluePruneSets(double threshold, HashTree &tree, bool quiet) {
  // Takes the itemsets out of the tree instead of marking them, so a later interestPruneSets no
  // longer finds them as parts.
  const int32_t count =
      tree.remove_if([&](const String &itemset) { return hasLowPvalue(itemset, threshold); });
  if (!quiet) trace("P-value measure: %f pruned %d rules.", threshold, count);
  return count;
}

// ---- Itemsets against more general ones -------------------------------------------------------------------

int32_t Apriori::interestPruneSets(HashTree &tree, const DbStat &stat, double ratio, bool quiet) {
  if (tree.size() == 0) return 0;
  // The range of isWithinRatio, but with its bounds truncated to whole numbers.
  const auto isPredicted = [&](const String &itemset) {
    // One part that predicts the support is enough. A part that is not in the tree says nothing,
    // and the next position is tried.
    for (size_t i = 0; i < itemset.ivItems.size(); ++i) {
      const String *part = tree.get_str(itemset.truncate(i));
      if (!part) continue;
      // The support to expect if the item were independent of the rest. With a part in 200 and the
      // item in 305 of 1000 transactions it is 61. At a ratio of 1.5 the bounds 40.67 and 91.5
      // become 40 and 91, so supports from 41 to 90 count as predicted. The cast keeps the product
      // from overflowing an integer.
      const double expected =
          static_cast<double>(part->ivSupport) * stat.item_cnt[itemset.ivItems[i]] / stat.ntrans;
      if (std::trunc(expected / ratio) < itemset.ivSupport &&
          itemset.ivSupport < std::trunc(expected * ratio))
        return true;
    }
    return false;
  };
  int32_t count = 0;
  // Marks change only the lift, and parts are judged by their support. So a marked itemset still
  // serves as a part, and the order of the walk does not matter.
  for (String *itemset : tree.get_all())
    count +=
        markIf(itemset->get_lift() >= 0 && isPredicted(*itemset), scored(itemset), Measures::Uninteresting);
  if (!quiet) trace("Interest measure: %f pruned %d sets.", ratio, count);
  return count;
}

int32_t Apriori::interestPruneSets(HashTree &tree, const Taxonomy *taxonomy, const DbStat &stat, double ratio,
                                   bool quiet) {
  // The code below reads the first itemset, so there must be one.
  if (!taxonomy || tree.size() == 0) return 0;
  StringArr itemsets = tree.get_all();
  // Depths are added to the level, which is their plain sum only if it was 0 before: depths 1 and
  // 2 give 3.
  for (String *itemset : itemsets)
    for (const Item item : itemset->ivItems) scored(itemset).level += taxonomy->node(item).depth;
  itemsets.sort(qsort_lvlcmp);

  const auto isPredicted = [&](const String &itemset) {
    for (size_t position = 0; position < itemset.ivItems.size(); ++position)
      if (!interestingSet(itemset, tree, stat, *taxonomy, ratio, position)) return true;
    return false;
  };
  // Relies on the sort above. Itemsets at the level of the first one are not tested against
  // others.
  const int32_t mostGeneral = scored(itemsets.str(0)).level;
  int32_t count = 0;
  for (String *each : itemsets) {
    XString &itemset = scored(each);
    count += markIf(itemset.level != mostGeneral && itemset.num_items() > 1 && isPredicted(itemset), itemset,
                    Measures::Uninteresting);
  }
  if (!quiet) trace("Taxonomy based interest measure: %f pruned %d sets.", ratio, count);
  return count;
}

// Climbs the taxonomy from the item at this position. Where replacing it by a parent gives an
// itemset of the tree, the support is compared with that one and this branch ends; otherwise the
// climb goes on from the parent. True also when no such itemset turns up.
bool Apriori::interestingSet(const String &itemset, const HashTree &tree, const DbStat &stat,
                             const Taxonomy &taxonomy, double ratio, size_t position) {
  std::vector<Item> climbed = {itemset.ivItems[position]};  // the item, and ancestors without a large itemset
  // By index, since the list grows during the loop and push_back may invalidate iterators.
  for (size_t next = 0; next < climbed.size(); ++next) {
    for (const Item parent : taxonomy.node(climbed[next]).parents) {
      String wanted(itemset.ivItems);
      wanted.ivItems[position] = parent;
      // The parent may break the order of the items or repeat one that is already there, so this
      // comes before the lookup.
      wanted.cleanup();
      if (const String *general = tree.get_str(wanted)) {
        if (!interestingSet(itemset, *general, climbed[next], parent, stat, ratio)) return false;
      } else if (std::ranges::find(climbed, parent) == climbed.end()) {
        climbed.push_back(parent);
      }
    }
  }
  return true;
}

bool Apriori::interestingSet(const String &itemset, const String &general, Item item, Item parent,
                             const DbStat &stat, double ratio) {
  // Scales the general support by the item's share of its parent. With 80 for the general itemset,
  // 50 for the item and 200 for the parent, 20 is expected; at a ratio of 2, a support of 30 is no
  // surprise and 50 is interesting.
  const double expected =
      static_cast<double>(general.ivSupport) * stat.item_cnt[item] / stat.item_cnt[parent];
  return !isWithinRatio(itemset.ivSupport, expected, ratio);
}

}  // namespace assoc
