// The loop over the lengths of itemsets. Memory governs it:
// - candidates that do not fit together are counted in batches, with a pass over the data for each;
// - when not even a batch fits, the search ends with the lengths that are complete;
// - when candidates are few and likely to be large, those of the next lengths are made from them at once, and
//   one pass counts them all.
#include "Apriori.h"
#include "AprioriGen.h"
#include "Condition.h"
#include "QRVMessages.h"
#include "QRVMsg.h"
#include "WorkingMem.h"

namespace assoc {

namespace {

// Each step returns false, or nothing, when the search has failed or is cancelled.
class PassLoop {
public:
  PassLoop(Apriori &search, Apriori::Itemsets &found);
  bool run();

private:
  enum Outcome { COMPLETE, OUT_OF_MEMORY, FAILED };

  bool firstPass();
  bool secondPass();
  Outcome nextPass(int32_t &known);
  bool countBatch(HashTree &candidates, int32_t length, bool isFirst, bool isLast);
  std::optional<int32_t> countMerged(HashTree &candidates, int32_t length, double expectedSmall);
  std::optional<int32_t> deriveLengths(HashTree &candidates, int32_t length, double expectedSmall);
  bool endForMemory(int32_t known);
  bool applyConstraints();

  bool count(HashTree &candidates, int32_t longest, bool areAll);
  void startGenerator(StringArr itemsets, const HashTree &pruneTree, const HashTree &target);
  void openLength(int32_t length);
  void updateFilter(const HashTree &large);
  bool flattenTaxonomy(const HashTree &large);
  Scope scope() const;
  bool hasRoomBeside(const HashTree &candidates, int64_t lastBytes) const;
  void chargeFound() { memory.largeMem = found.large.memUsed() + found.negative.memUsed(); }
  void noteMemory(int64_t candidateBytes);

  Apriori &search;
  PatternPar &pp;
  const DbStat &dbStat;
  AprioriStat &stat;
  QRVKProgressIndicator &progress;
  Apriori::Itemsets &found;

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

  int32_t known = 2;  // the large itemsets up to this length are known
  while (known < pp.maxPasses && known < dbStat.max_tlen && found.large.hasItemsets(known)) {
    const Outcome outcome = nextPass(known);
    if (outcome == FAILED) return false;
    if (outcome == OUT_OF_MEMORY) return endForMemory(known) && applyConstraints();
    progress.iteration = known + 1;
    if (!progress.report(0)) return false;
  }
  return applyConstraints();
}

// ---- Single items and pairs -------------------------------------------------------------------------------

bool PassLoop::firstPass() {
  progress.iteration = 1;
  progress.messageId = msg::countingCandidates;
  if (!progress.report(0)) return false;
  found.large.set(1, search.mk_first_pass());
  noteMemory(0);
  stat.next_pass();
  return true;
}

bool PassLoop::secondPass() {
  updateFilter(*found.large[1]);
  if (!flattenTaxonomy(*found.large[1])) {
    QRVMsg::exception(QRV_ERROR, QRV_KERNEL, msg::noMemoryToCountPairs);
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

// Finds the large itemsets of the next length, or of several lengths, and raises known by these.
PassLoop::Outcome PassLoop::nextPass(int32_t &known) {
  const int32_t length = known + 1;
  const HashTree &parts = *found.large[known];
  progress.qualityValue = static_cast<double>(known) / dbStat.max_tlen;
  progress.messageId = msg::generatingCandidates;
  progress.iteration = length;
  if (!progress.report(0)) return FAILED;
  if (!flattenTaxonomy(parts)) return OUT_OF_MEMORY;

  openLength(length);
  const std::unique_ptr<HashTree> candidates = new_HashTree(dbStat, length);
  startGenerator(parts.get_all(), parts, *candidates);

  for (bool isFirst = true; memory.free() > pp.memReserve; isFirst = false) {
    const bool more = apriori_gen(*generator, *candidates, memory.free());
    noteMemory(candidates->memUsed());
    progress.messageId = msg::generatingCandidates;
    if (!progress.report(0.1)) return FAILED;

    const double expectedSmall = candidates->size() * (1 - stat.cand_frac_large(known));
    const bool merges = isFirst && !more && candidates->size() > 0 && pp.mergeLimit > 0 &&
                        pp.mergeLimit > expectedSmall && hasRoomBeside(*candidates, candidates->memUsed());
    if (merges) {
      const std::optional<int32_t> longest = countMerged(*candidates, length, expectedSmall);
      if (!longest) return FAILED;
      known = *longest;
      return COMPLETE;
    }
    if (!countBatch(*candidates, length, isFirst, !more)) return FAILED;
    if (!more) {
      known = length;
      return COMPLETE;
    }
  }
  return OUT_OF_MEMORY;
}

bool PassLoop::countBatch(HashTree &candidates, int32_t length, bool isFirst, bool isLast) {
  if (candidates.size() > 0) {
    progress.messageId = msg::countingCandidates;
    if (!count(candidates, length, isFirst && isLast)) return false;
    search.consolidate(candidates, found, !isFirst && generator->duplicateCheckNeeded());
    chargeFound();
    if (!progress.report(1)) return false;
  }
  candidates.reset();
  stat.next_pass(isLast ? length + 1 : length);
  return true;
}

// Counts all candidates of one length together with those of further lengths. Returns the longest length.
std::optional<int32_t> PassLoop::countMerged(HashTree &candidates, int32_t length, double expectedSmall) {
  const std::optional<int32_t> longest = deriveLengths(candidates, length, expectedSmall);
  if (!longest) return {};
  progress.messageId = msg::generatingCandidates;
  if (!count(candidates, *longest, true)) return {};
  search.consolidate_multiple(candidates, length, *longest, found);
  chargeFound();
  if (!progress.report(1)) return {};
  stat.display();
  // When the candidates of one more length did not fit, the row of that length is open already.
  if (stat.open().item_len == *longest) stat.next_pass(*longest + 1);
  return longest;
}

// Adds the candidates of further lengths, as if all of the last were large. Returns the longest length.
std::optional<int32_t> PassLoop::deriveLengths(HashTree &candidates, int32_t length, double expectedSmall) {
  const std::unique_ptr<HashTree> nextLevel = new_HashTree(dbStat);
  StringArr lastLevel = candidates.get_all();
  int64_t lastBytes = candidates.memUsed();
  int64_t estTotal = static_cast<int64_t>(candidates.size() * expectedSmall);
  while (length < pp.maxPasses && length < dbStat.max_tlen && estTotal < pp.mergeLimit &&
         hasRoomBeside(candidates, lastBytes)) {
    stat.same_pass();
    startGenerator(std::move(lastLevel), candidates, *nextLevel);
    const bool isCutShort = apriori_gen(*generator, *nextLevel, memory.free() - candidates.memUsed());
    noteMemory(candidates.memUsed() + nextLevel->memUsed());
    if (isCutShort) break;

    progress.qualityValue = static_cast<double>(length) / dbStat.max_tlen;
    ++length;
    progress.iteration = length;
    if (!progress.report(0)) return {};
    openLength(length);
    if (nextLevel->size() == 0) break;
    lastLevel = nextLevel->get_all();
    lastBytes = nextLevel->memUsed();
    estTotal += static_cast<int64_t>(nextLevel->size() * expectedSmall);
    add(candidates, *nextLevel);
  }
  return length;
}

// When the tree has all candidates of the longest length, the pass also finds out what the next length needs
// of the transactions.
bool PassLoop::count(HashTree &candidates, int32_t longest, bool areAll) {
  // The joins under constraints bring related items together again.
  if (pp.needsSelectedItem() && search.db.taxonomy()) search.prune(candidates, false);
  std::optional<Apriori::Rest> next;
  if (areAll && !pp.needsSelectedItem() && longest < pp.maxPasses)
    next = {longest, KeptTransactions(pp.bufferSize / 4)};

  if (!progress.report(0.1)) return false;
  if (search.count_cand(candidates, scope(), next ? &*next : nullptr) < 0) return false;
  if (next && next->transactions.isComplete()) rest = std::move(next->transactions);
  return progress.report(0.9);
}

// ---- The end ----------------------------------------------------------------------------------------------

bool PassLoop::endForMemory(int32_t known) {
  found.large.set(known + 1, nullptr);
  found.negative.set(known + 1, nullptr);
  pp.maxItemsetLength = known;
  QRVMsg::exception(QRV_WARNING, QRV_KERNEL, msg::searchEndedForLackOfMemory, {known});
  progress.messageId = msg::searchEndedForLackOfMemory;
  progress.insert = std::to_string(known);
  const bool goesOn = progress.report(1);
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

// Whether there is memory for the candidates of one more length, which may take half as much again as the
// last.
bool PassLoop::hasRoomBeside(const HashTree &candidates, int64_t lastBytes) const {
  return memory.free() - candidates.memUsed() > 1.5 * lastBytes;
}

// Enters the memory in use in the open row of the statistics.
void PassLoop::noteMemory(int64_t candidateBytes) {
  chargeFound();
  stat.open().mem_used = memory.used() + candidateBytes;
}

}  // namespace

short Apriori::apriori_lit(Itemsets &found) {
  return PassLoop(*this, found).run() ? 0 : QRV_ERROR;
}

}  // namespace assoc
