// The loop over the lengths of itemsets. Memory governs it:
// - candidates that do not fit together are counted in batches, with a pass over the data for each;
// - when not even a batch fits, the search ends with the lengths that are complete;
// - when candidates are few and likely to be large, those of the next lengths are made from them at once, and
//   one pass counts them all.
#include "Apriori.h"
#include "AprioriGen.h"
#include "Condition.h"
#include "QRVMsg.h"
#include "WorkingMem.h"

namespace assoc {

namespace {

// Each step returns false when the search has failed or is cancelled.
class PassLoop {
public:
  PassLoop(Apriori &search, Apriori::Itemsets &found);
  bool run();

private:
  enum Outcome { COMPLETE, OUT_OF_MEMORY, FAILED };

  bool firstPass();
  bool secondPass();
  Outcome nextPass();
  bool countBatch(HashTree &candidates, bool isFirst, bool isLast);
  bool countMerged(HashTree &candidates, double expectedSmall);
  bool deriveLengths(HashTree &candidates, double expectedSmall, bool &isCutShort);
  bool endForMemory();
  bool applyConstraints();

  bool count(HashTree &candidates, bool areAll);
  void startGenerator(StringArr itemsets, const HashTree &pruneTree, const HashTree &target);
  void openLength(int32_t length);
  void updateFilter(const HashTree &large);
  bool flattenTaxonomy(const HashTree &large);
  Scope scope() const;
  bool hasRoomBeside(const HashTree &candidates, int64_t lastBytes) const;
  void chargeFound() { memory.largeMem = found.large.memUsed() + found.negative.memUsed(); }
  void noteMemory(int64_t candidateBytes);
  bool reportAnew(double value);

  Apriori &search;
  PatternPar &pp;
  const DbStat &dbStat;
  AprioriStat &stat;
  QRVKProgressIndicator &progress;
  Apriori::Itemsets &found;

  int32_t k = 1;  // the large itemsets up to this length are known, or are being counted with the next
  WorkingMem memory;
  std::optional<AprioriGen> generator;
  // What later passes need of the transactions.
  std::optional<BitMap> filter;
  std::optional<FlatTax> ftax;
  std::optional<KeptTransactions> rest;
};

PassLoop::PassLoop(Apriori &apriori, Apriori::Itemsets &itemsets)
    : search(apriori),
      pp(search.pp),
      dbStat(search.dbStat),
      stat(search.stat),
      progress(search.progress),
      found(itemsets),
      memory{.budget = pp.bufferSize,
             .itemHashMem = search.db.item_dict.memUsed(),
             .namesMem = search.names ? search.names->memUsed() : 0,
             .taxonomyMem = search.db.taxonomy() ? search.db.taxonomy()->memUsed() : 0,
             .dbStatMem = dbStat.mem_used()} {}

bool PassLoop::run() {
  if (!firstPass()) return false;
  if (!found.large.hasItemsets(1) || pp.maxPasses <= 1) return true;
  if (!secondPass()) return false;

  for (k = 2; k < pp.maxPasses && k < dbStat.max_tlen && found.large.hasItemsets(k); ++k) {
    const Outcome outcome = nextPass();
    if (outcome == FAILED) return false;
    if (outcome == OUT_OF_MEMORY) return endForMemory() && applyConstraints();
    progress.iteration = k + 2;
    if (!progress.report(0)) return false;
  }
  return applyConstraints();
}

// ---- Single items and pairs -------------------------------------------------------------------------------

bool PassLoop::firstPass() {
  progress.iteration = 1;
  progress.messageId = COUNTING;
  if (!progress.report(0)) return false;
  found.large.set(1, search.mk_first_pass());
  noteMemory(0);
  stat.next_pass();
  return true;
}

bool PassLoop::secondPass() {
  updateFilter(*found.large[1]);
  if (!flattenTaxonomy(*found.large[1])) {
    QRVMsg::exception(QRV_ERROR, QRV_KERNEL, 8010);
    return false;
  }
  progress.qualityValue = 1.0 / dbStat.max_tlen;
  progress.iteration = 2;
  if (!progress.report(0)) return false;

  openLength(2);
  found.large.set(2, pp.needsSelectedItem()
                         ? search.mk_second_pass_item_constraint(memory.free(), scope())
                         : search.mk_second_pass(memory.free(), found.negative[2], scope()));
  HashTree *const pairs = found.large[2];
  if (!pairs) return false;
  if (search.db.taxonomy()) {
    search.prune(*pairs, true);
    if (pp.noCommonAnc) search.no_common_anc(*pairs);
  }
  noteMemory(0);
  stat.next_pass();
  updateFilter(*pairs);
  return true;
}

// ---- Longer itemsets --------------------------------------------------------------------------------------

PassLoop::Outcome PassLoop::nextPass() {
  progress.qualityValue = static_cast<double>(k) / dbStat.max_tlen;
  progress.messageId = GENERATING;
  progress.iteration = k + 1;
  if (!reportAnew(0)) return FAILED;
  if (!flattenTaxonomy(*found.large[k])) return OUT_OF_MEMORY;

  openLength(k + 1);
  const std::unique_ptr<HashTree> candidates = new_HashTree(dbStat, k + 1);
  startGenerator(found.large[k]->get_all(), *found.large[k], *candidates);

  for (bool isFirst = true; memory.free() > pp.memReserve; isFirst = false) {
    const bool more = apriori_gen(*generator, *candidates, memory.free());
    noteMemory(candidates->memUsed());
    progress.messageId = GENERATING;
    if (!progress.report(0.1)) return FAILED;

    const double expectedSmall = candidates->size() * (1 - stat.cand_frac_large(k));
    const bool merges = isFirst && !more && candidates->size() > 0 && pp.mergeLimit > 0 &&
                        pp.mergeLimit > expectedSmall && hasRoomBeside(*candidates, candidates->memUsed());
    if (!(merges ? countMerged(*candidates, expectedSmall) : countBatch(*candidates, isFirst, !more)))
      return FAILED;
    if (!more) return COMPLETE;
  }
  return OUT_OF_MEMORY;
}

bool PassLoop::countBatch(HashTree &candidates, bool isFirst, bool isLast) {
  if (candidates.size() > 0) {
    progress.messageId = COUNTING;
    if (!count(candidates, isFirst && isLast)) return false;
    search.consolidate(candidates, found, !isFirst && generator->duplicateCheckNeeded());
    chargeFound();
    if (!reportAnew(1)) return false;
  }
  candidates.reset();
  stat.next_pass(isLast ? k + 2 : k + 1);
  return true;
}

bool PassLoop::countMerged(HashTree &candidates, double expectedSmall) {
  const int32_t firstLength = k + 1;
  bool isCutShort = false;
  if (!deriveLengths(candidates, expectedSmall, isCutShort)) return false;
  progress.messageId = GENERATING;
  if (!count(candidates, true)) return false;
  search.consolidate_multiple(candidates, firstLength, k + 1, found);
  chargeFound();
  if (!reportAnew(1)) return false;
  stat.display();
  if (!isCutShort) stat.next_pass(k + 2);  // else the row of the length that did not fit is open
  return true;
}

// Adds the candidates of further lengths, as if all of the last were large, and raises k with each.
bool PassLoop::deriveLengths(HashTree &candidates, double expectedSmall, bool &isCutShort) {
  const std::unique_ptr<HashTree> nextLevel = new_HashTree(dbStat);
  StringArr lastLevel = candidates.get_all();
  int64_t lastBytes = candidates.memUsed();
  int64_t estTotal = static_cast<int64_t>(candidates.size() * expectedSmall);
  while (k + 1 < pp.maxPasses && k + 1 < dbStat.max_tlen && estTotal < pp.mergeLimit &&
         hasRoomBeside(candidates, lastBytes)) {
    stat.same_pass();
    startGenerator(std::move(lastLevel), candidates, *nextLevel);
    isCutShort = apriori_gen(*generator, *nextLevel, memory.free() - candidates.memUsed());
    noteMemory(candidates.memUsed() + nextLevel->memUsed());
    if (isCutShort) break;

    ++k;
    progress.qualityValue = static_cast<double>(k) / dbStat.max_tlen;
    progress.iteration = k + 1;
    if (!reportAnew(0)) return false;
    openLength(k + 1);
    if (nextLevel->size() == 0) break;
    lastLevel = nextLevel->get_all();
    lastBytes = nextLevel->memUsed();
    estTotal += static_cast<int64_t>(nextLevel->size() * expectedSmall);
    add(candidates, *nextLevel);
  }
  return true;
}

// When the tree has all candidates of length k + 1, the pass also finds out what the next ones need.
bool PassLoop::count(HashTree &candidates, bool areAll) {
  // The joins under constraints bring related items together again.
  if (pp.needsSelectedItem() && search.db.taxonomy()) search.prune(candidates, false);
  std::optional<Apriori::Rest> next;
  if (areAll && !pp.needsSelectedItem() && k + 1 < pp.maxPasses)
    next = {k + 1, KeptTransactions(pp.bufferSize / 4)};

  if (!progress.beginRange(0.1, 0.8)) return false;
  if (search.count_cand(candidates, scope(), next ? &*next : nullptr) < 0) return false;
  if (next && next->transactions.isComplete()) rest = std::move(next->transactions);
  return progress.beginRange(0.9, 0.1);
}

// ---- The end ----------------------------------------------------------------------------------------------

bool PassLoop::endForMemory() {
  found.large.set(k + 1, nullptr);
  found.negative.set(k + 1, nullptr);
  pp.maxItemsetLength = k;
  constexpr int32_t message = 8012;
  QRVMsg::exception(QRV_WARNING, QRV_KERNEL, message, {k});
  progress.messageId = message;
  progress.insert = std::to_string(k);
  const bool goesOn = reportAnew(1);
  progress.insert.reset();
  return goesOn;
}

bool PassLoop::applyConstraints() {
  const bool isComplex = pp.constraintKind == ConstraintKind::COMPLEX;
  if (isComplex) check_condition(found.large, *pp.constraint, search.db.taxonomy());
  if (!pp.needsSelectedItem() || !(pp.minConfidence > 0)) return progress.goesOn();
  found.extra = isComplex ? search.mk_extra_pass_complex(found.large) : search.mk_extra_pass(found.large);
  return found.extra != nullptr;
}

// ---- Small steps ------------------------------------------------------------------------------------------

// The target is the tree that its candidates go into.
void PassLoop::startGenerator(StringArr itemsets, const HashTree &pruneTree, const HashTree &target) {
  AprioriGen::Options options;
  if (pp.needsSelectedItem()) options = {.select = pp.selectedItems, .dup_tree = &target};
  generator.emplace(std::move(itemsets), pruneTree, stat, progress, options);
  memory.generatorMem = generator->memUsed();
}

void PassLoop::openLength(int32_t length) {
  found.large.set(length, new_cHashTree(dbStat));
  if (pp.negativeBorder) found.negative.set(length, new_cHashTree(dbStat));
}

// A filter pays when it removes a good part of the items. With a taxonomy, its lists do the same.
void PassLoop::updateFilter(const HashTree &large) {
  if (pp.filterRatio == 0 || search.db.taxonomy()) return;
  if (filter || filter_ratio(dbStat, large) < pp.filterRatio) filter = create_filter(dbStat.nids(), large);
}

// False when there is no memory for it.
bool PassLoop::flattenTaxonomy(const HashTree &large) {
  if (!search.db.taxonomy()) return true;
  prune_ftax(ftax, *search.db.taxonomy(), large, dbStat.nids(), pp.overdraftLimit());
  memory.flatTaxMem = ftax ? ftax->memUsed() : 0;
  return ftax.has_value();
}

Scope PassLoop::scope() const {
  return {ftax ? &*ftax : nullptr, filter ? &*filter : nullptr, rest ? &*rest : nullptr};
}

// For one more length, which may take half as much again as the last.
bool PassLoop::hasRoomBeside(const HashTree &candidates, int64_t lastBytes) const {
  return memory.free() - candidates.memUsed() > 1.5 * lastBytes;
}

// In the open row of the statistics.
void PassLoop::noteMemory(int64_t candidateBytes) {
  chargeFound();
  stat.open().mem_used = memory.used() + candidateBytes;
}

// On the whole scale.
bool PassLoop::reportAnew(double value) {
  progress.endRange();
  progress.lastProgress = value;
  return progress.report(value);
}

}  // namespace

short Apriori::apriori_lit(Itemsets &found) {
  return PassLoop(*this, found).run() ? 0 : QRV_ERROR;
}

}  // namespace assoc
