// A build has three phases: it reads the data and counts the items, it searches the large itemsets, and it
// makes their rules and the model. A cancel request stops the first two.
#include "qrvAssocBuild.h"

#include "Apriori.h"
#include "Condition.h"
#include "QRVKernelInfo.h"
#include "QRVMessages.h"

namespace assoc {

namespace {

// The state of one build. The optional members are filled step by step, each from earlier ones:
// the database, its statistics, the names, then the selection. The parameters are held by
// reference and `pp` gets pointers to members, so the object must stay in place until the search
// is over.
class Build {
public:
  explicit Build(QRVAssocSeqPatParameters &parameters) : ivParameters(parameters) {}
  short run(std::unique_ptr<QRVHeadedModel> &model);

private:
  short prepare();
  short openDatabase();
  short countItems();
  short readNames();
  void selectItems();
  short search(Apriori::Model &found);
  void fillResult(Apriori::Model found);
  // False means that the build has to stop; the callers turn it into QRV_ERROR.
  bool report(msg::Number message, double value);

  QRVAssocSeqPatParameters &ivParameters;
  PatternPar pp;
  ControlPar cp;
  QRVKProgressIndicator ivProgress;
  std::optional<Db> ivDb;
  std::optional<AprioriStat> ivStat;
  std::optional<DbStat> ivDbStat;
  std::optional<NumName> ivNames;
  Condition ivCondition;
  std::optional<ItemSelect> ivSelection;
};

// A negative status skips the steps that follow, and `model` is then left as it was.
short Build::run(std::unique_ptr<QRVHeadedModel> &model) {
  static constexpr msg::Number phases[] = {msg::preparingInput, msg::searchingItemsets, msg::generatingRules};
  // Checked first, since the next line goes through the instance without a test.
  if (!QRVMsg::instanceExists()) return QRV_ERROR;
  short rc = QRVMsg::getInstance()->iwriteKernelInfo({.phaseIds = phases, .maxExecTime = -1});
  if (rc >= 0) rc = get_args(pp, cp, ivParameters);
  if (rc >= 0) rc = prepare();
  Apriori::Model found;
  if (rc >= 0) rc = search(found);
  if (rc < 0) return rc;

  ivProgress.messageId = msg::buildingModel;
  // The progress of this phase is reported without looking at an answer, so the result is
  // completed once the search has succeeded.
  ivProgress.reportLate(0);
  fillResult(std::move(found));
  ivProgress.reportLate(1);
  model = QRVHeadedModel::fromResult(ivParameters.ivAssociationResult);
  return model ? 0 : QRV_ERROR;
}

bool Build::report(msg::Number message, double value) {
  ivProgress.messageId = message;
  return ivProgress.report(value);
}

// ---- Preparing --------------------------------------------------------------------------------------------

short Build::prepare() {
  ivProgress.phaseId = msg::preparingInput;
  if (!report(msg::none, 0.1) || !report(msg::readingInput, 0.1)) return QRV_ERROR;
  if (openDatabase() < 0 || !report(msg::collectingItemStatistics, 0.3)) return QRV_ERROR;
  if (ivDb->taxonomy()) ivDb->taxonomy()->display_stat();
  // The int64_t factor widens the product, so that a large limit does not overflow an int. The
  // timer is set only once the database is open.
  ivProgress.PortSetTimer(int64_t{60} * cp.timeLimit);

  if (countItems() < 0 || !report(msg::processingCollectedData, 0.8)) return QRV_ERROR;
  // Without anything to count against there is no support to compute, so the build ends with a
  // message of its own.
  if (ivDbStat->base() == 0) return QRVMsg::exception(QRV_ERROR, QRV_KERNEL, msg::noTransactions);
  // The names come before the selection, because constraints are looked up among them.
  if (readNames() < 0) return QRV_ERROR;
  selectItems();
  return report(msg::processingCollectedData, 1) ? 0 : QRV_ERROR;
}

short Build::openDatabase() {
  short rc = 0;
  // The constructor reports through `rc`, so `ivDb` holds an object even after a failure, and
  // callers must look at the status. Half of the buffer goes to the rows that are kept. A sampling
  // frequency other than 0 is given only when the minimum support is to be found by sampling.
  ivDb.emplace(
      rc, TransactionRows{*ivParameters.ivDataCursor, *ivParameters.ivGroupField, *ivParameters.ivItemField},
      Db::Options{.withTaxonomy = cp.taxonomyPresent,
                  .taxonomyPaths = ivParameters.ivTaxonomyPaths,
                  .max_trans = cp.demo,
                  .date_format = cp.dateFormat,
                  .keptBytes = pp.bufferSize / 2,
                  .progress = &ivProgress,
                  .workDirectory = cp.spaceDir,
                  .sample_freq = pp.minSupport == PatternPar::Sampled ? 100 : 0});
  return rc;
}

short Build::countItems() {
  ivStat.emplace(cp.taxonomyPresent || pp.filterRatio != 0);
  ivStat->negative = pp.negativeBorder;
  // No later step uses the table of pairs, so it gets only a small part of the budget.
  const int64_t pairBuckets = std::min(pp.hashFilterSize, pp.bufferSize / 64);
  short rc = 0;
  ivDbStat.emplace(rc, *ivDb, pp.countCustomers, pairBuckets);

  constexpr int32_t SampleSize = 20000;
  // The number of transactions is known only after the count above. A base of 500000 gives 500000
  // / 20000 = 25; one of 10000 gives 0, which is raised to 1; one of 5000000 gives 250, which is
  // cut to the frequency of 100 set at opening.
  if (const int32_t frequency = ivDb->options.sample_freq; frequency != 0)
    ivDb->set_sample_freq(std::clamp(ivDbStat->base() / SampleSize, 1, frequency));
  return rc;
}

short Build::readNames() {
  std::vector<NumName::Mapping> mappings;
  // Without a taxonomy the level of a mapping has no meaning, and -1 takes its place.
  for (const auto &[mapping, level] : ivParameters.ivItemNameMappings)
    mappings.push_back({mapping, ivParameters.taxonomyPresent() ? level : -1});
  short rc = 0;
  ivNames.emplace(rc, ivDb->item_dict, mappings, cp.itemIds);
  return rc;
}

void Build::selectItems() {
  if (!cp.constraintsPresent) return;
  ivCondition = get_constraints(*cp.itemConstraints, {.names = &*ivNames});
  // One bit more than there are names, so that the highest item number has its own; bit 0 stays
  // unused, as ItemSelect skips items of 0 and below.
  ivSelection.emplace(ivCondition, ivNames->size() + 1, ivDb->taxonomy());
  pp.constraint = &ivCondition;
  pp.selectedItems = &ivSelection->sel_map;
  // One bit for each item cannot express that two items must occur together. A single conjunct
  // with two terms therefore makes the whole condition COMPLEX, whether it includes or excludes.
  if (!ivCondition.noConjunct())
    pp.constraintKind = ConstraintKind::COMPLEX;
  else
    pp.constraintKind = ivCondition.exclude ? ConstraintKind::EXCLUDING : ConstraintKind::INCLUDING;
}

// ---- Searching, and the result ----------------------------------------------------------------------------

short Build::search(Apriori::Model &found) {
  // The support is settled first, because the steps below work with the count in `pp`.
  if (find_support(pp, *ivDbStat) < 0) return QRV_ERROR;
  ivProgress.phaseId = msg::searchingItemsets;
  if (!report(msg::collectingItemStatistics, 0)) return QRV_ERROR;
  ivDbStat->calc_nlarge(pp.minSupportCount);
  if (!report(msg::generatingCandidates, 0)) return QRV_ERROR;
  return Apriori{*ivDb, pp, cp, *ivDbStat, *ivStat, ivProgress, &*ivNames}.compute_rules(found);
}

void Build::fillResult(Apriori::Model found) {
  // Both messages are only information: a build that finds nothing still gives a model.
  if (found.itemsets.size() == 0) QRVMsg::exception(QRV_INFORMATION, QRV_KERNEL, msg::noFrequentItemset);
  if (found.rules.numberOfRules() == 0) QRVMsg::exception(QRV_INFORMATION, QRV_KERNEL, msg::noRule);

  QRVDAssociationResult &result = ivParameters.ivAssociationResult;
  const ItemHash &items = ivDb->item_dict;
  result.ivNbOfTransactions = ivDbStat->ntrans;
  result.ivMaxItemsPerTrans = ivDbStat->max_orig_tlen;
  result.ivAvgItemsPerTrans = ivDbStat->mean_orig_tlen;
  result.ivMinSupport = pp.minSupport;
  result.ivMinConfidence = pp.minConfidence;
  result.ivMaxItemsetLength = pp.maxItemsetLength;
  result.ivNumberOfItemsInDb = items.orig_nitems;

  // The itemsets leave with new item numbers. The same `numbers` and `count` then go to the maps
  // of items and of names, so that all three agree; a map made with other numbers would give
  // itemsets the wrong names.
  auto [itemsets, numbers, count] = found.itemsets.releaseModifiedArray(items.nitems() + 1);
  result.importItemsets(std::move(itemsets));
  result.importItems(items.newItemMap(numbers, count), ivNames->newNameMap(numbers, count));
  result.importRules(found.rules.releaseArray());
}

}  // namespace

}  // namespace assoc

short qrvAssocBuild(QRVAssocSeqPatParameters &parameters, std::unique_ptr<QRVHeadedModel> &model) {
  return assoc::Build(parameters).run(model);
}
