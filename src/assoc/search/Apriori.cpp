// From the trees of the search to the itemsets and rules of the model.
#include "Apriori.h"

#include "KernelTrace.h"
#include "QRVMessages.h"
#include "QRVMsg.h"
#include "RuleGenerator.h"
#include "StatisticAttribs.h"

namespace assoc {

namespace {

// Moves the itemsets of a tree, if there is one, into the result, after treat(itemset) for each.
template <class Treat>
void gather(HashTree *tree, HashTree &result, Treat treat) {
  if (!tree) return;
  for (std::unique_ptr<String> &itemset : tree->release_all()) {
    // The mark or the measures have to be set before the itemset is given away in the next line.
    // The cast relies on trees that hold XString.
    treat(static_cast<XString &>(*itemset));
    result.add(std::move(itemset));
  }
}

// Gives large itemsets their measures, and marks those that fail a test. The first mark counts.
class Examiner {
public:
  explicit Examiner(const Apriori &search)
      : pp(search.pp), cp(search.cp), dbStat(search.dbStat), ivConfidenceLevel(cp.confLevel) {}

  void examine(XString &itemset) {
    // True for single items under an item constraint. It also guards the use of selectedItems
    // below.
    const bool isBesideConstraint = itemset.num_items() == 1 && pp.needsSelectedItem();
    if (isBesideConstraint && !itemset.selected(*pp.selectedItems)) {
      // Stays in the result, because a rule may need its support, but gets no measures.
      itemset.lift = Measures::Unselected;
      return;
    }
    // Writes the lift, so it has to come before the tests, which may put a mark there.
    StatisticAttribs::setPvalLiftConf(itemset, dbStat, dbStat.base(), ivConfidenceLevel);
    if (cp.interest != 1) ivUninteresting += Apriori::interestPruneSet(itemset, cp.interest);
    // A selected single item takes the interest test at most, and is not counted.
    if (isBesideConstraint) return;
    if (cp.pvalue != 0) ivLowPvalue += Apriori::pvaluePruneSet(itemset, cp.pvalue);
    if (cp.minLift > 0) ivLowLift += Apriori::liftPruneSet(itemset, cp.minLift);
    // Counts marked itemsets as well: what matters is that they came this far.
    ++count;
  }

  void traceMarks() const {
    if (cp.interest != 1) trace("Interest measure: %f pruned %d rules.", cp.interest, ivUninteresting);
    if (cp.pvalue != 0) trace("P-value measure: %f pruned %d rules.", cp.pvalue, ivLowPvalue);
    if (cp.minLift > 0) trace("Lift measure pruned %d sets.", ivLowLift);
  }

  int32_t count = 0;  // that have gone through all tests

private:
  const PatternPar &pp;
  const ControlPar &cp;
  const DbStat &dbStat;
  ConfidenceLevel ivConfidenceLevel;
  int32_t ivUninteresting = 0, ivLowPvalue = 0, ivLowLift = 0;
};

}  // namespace

std::unique_ptr<HashTree> Apriori::compute_lits(int32_t &count) {
  Itemsets found;
  if (apriori_lit(found) < 0) return nullptr;

  std::unique_ptr<HashTree> result = new_HashTree(dbStat);
  Examiner examiner(*this);
  for (int32_t length = 1; length <= found.large.longest(); ++length) {
    gather(found.large[length], *result, [&](XString &itemset) { examiner.examine(itemset); });
    // The itemsets have moved on, so the emptied tree is given up before the next length.
    found.large.set(length, nullptr);
  }
  examiner.traceMarks();
  // Taken before the negative and extra itemsets join the tree, so these are not in the count.
  count = examiner.count;
  for (int32_t length = 2; length <= found.negative.longest(); ++length)
    gather(found.negative[length], *result, [](XString &itemset) { itemset.lift = Measures::Negative; });
  // The mark keeps them from giving rules themselves, while RuleGenerator can still look them up.
  gather(found.extra.get(), *result, [](XString &itemset) { itemset.lift = Measures::OnlyBody; });
  if (!pp.exactCount) return result;

  progress.phaseId = msg::generatingRules;
  progress.messageId = msg::processingCollectedData;
  // The last point where a request stops the build; compute_rules only uses reportLate after this.
  if (!progress.report(0) || compute_exact(*result) < 0) return nullptr;
  // The marked itemsets go too, so rules find bodies and heads only among those that are left.
  result->remove_if([](const String &itemset) { return itemset.get_lift() < 0; });
  return result;
}

short Apriori::compute_exact(HashTree &tree) {
  // The earlier passes counted transactions that contain the itemset, so their numbers must not be
  // mixed with these.
  for (String *itemset : tree.get_all()) itemset->ivSupport = 0;
  const short rc = DbIter(db).forEach([&](const Transaction &transaction) {
    // Looks up the transaction as a whole: {a, b, c} adds to that itemset and not to {a, b}.
    if (String *itemset = tree.get_str(transaction.items())) ++itemset->ivSupport;
    return progress.goesOn();
  });
  if (rc < 0) return rc;
  // Counted this way, a large itemset may have parts that are not large. RuleGenerator skips a
  // split whose body or head is gone.
  tree.remove_if([this](const String &itemset) { return itemset.ivSupport < pp.minSupportCount; });
  trace("Number of Exact Large Itemsets = %d", tree.size());
  return 0;
}

short Apriori::compute_rules(Model &model) {
  model.tree = compute_lits(model.count);
  if (!model.tree) return QRV_ERROR;

  progress.phaseId = msg::generatingRules;
  progress.messageId = msg::processingCollectedData;
  double done = 0;
  progress.reportLate(done);
  // With itemsets there are four steps, which end at 0.8; without, just one.
  const auto reportStep = [&] { progress.reportLate(done += 0.2); };

  model.itemsets = model.tree->get_all();
  // Has to come before the rules, which store these ids and are later measured by them.
  model.itemsets.fillInStringIDs();
  if (model.itemsets.size() > 0) {
    for (int32_t level = 0; cp.interests && level < std::ssize(*cp.interests); ++level)
      trace("Interest Level[%d] = %f", level, (*cp.interests)[level]);
    RuleGenerator::get_rules(pp, cp, *model.tree, db.taxonomy(), model.rules);
    reportStep();
    // New rules have -1 for pval and lift, so the measures are set before the pruning by them.
    StatisticAttribs::rules_pv_lift_ci(model.rules, model.itemsets, dbStat);
    reportStep();
    if (cp.pvalue != 0) pvaluePruneRules(cp.pvalue, model.rules);
    reportStep();
    if (cp.minLift > 0) liftPruneRules(cp.minLift, model.rules);
  }
  reportStep();
  // Pruned rules were only emptied until now, which kept the positions steady; the gaps are closed
  // once, after both tests.
  model.rules.removeGaps();
  return 0;
}

}  // namespace assoc
