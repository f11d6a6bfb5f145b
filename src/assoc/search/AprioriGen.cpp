#include "AprioriGen.h"

namespace assoc {

namespace {

// The itemsets whose part is the key, from the begin on. The list is sorted by these parts.
template <class Part>
std::span<String *const> groupOf(const StringArr &list, size_t begin, Items key, Part part) {
  const auto isBelow = [](Items a, Items b) { return std::ranges::lexicographical_compare(a, b); };
  return std::ranges::equal_range(list.begin() + begin, list.end(), key, isBelow, part);
}

Items prefixOf(const String *itemset) {
  return itemset->items().first(itemset->ivItems.size() - 1);
}

Items suffixOf(const String *itemset) {
  return itemset->items().subspan(1);
}

}  // namespace

AprioriGen::AprioriGen(StringArr itemsets, const HashTree &pruneTree, AlgStat &stat,
                       QRVKProgressIndicator &progress, const Options &options)
    : ivPruneTree(pruneTree),
      ivStat(stat),
      ivProgress(progress),
      ivOptions(options),
      ivByPrefix(std::move(itemsets)),
      ivLength(ivByPrefix.getMaxItemsetLength()),
      ivJoins(joinsFor(options, ivLength)),
      ivCandidate(ivLength + 1),
      ivPart(ivLength) {
  ivByPrefix.sort(str_cmp);
  if (options.select) {
    ivBySuffix = ivByPrefix;
    ivBySuffix.sort(str_2_cmp);
  }
}

AprioriGen::Joins AprioriGen::joinsFor(const Options &options, size_t length) {
  static constexpr Join all[] = {SUFFIX, CHAIN, PREFIX}, withoutChain[] = {SUFFIX, PREFIX},
                        onlyPrefix[] = {PREFIX};
  if (!options.select) return onlyPrefix;
  return length == 2 ? Joins(all) : Joins(withoutChain);
}

int64_t AprioriGen::memUsed() const {
  return sizeof(AprioriGen) + ivByPrefix.memUsed() + (ivOptions.select ? ivBySuffix.memUsed() : 0);
}

// ---- The pairs to join ------------------------------------------------------------------------------------

bool AprioriGen::nextOuter() {
  while (!ivJoins.empty() && ivNextOuter == ivByPrefix.size()) {
    ivJoins = ivJoins.subspan(1);
    ivNextOuter = 0;
  }
  if (ivJoins.empty() || !ivProgress.goesOn()) return false;
  ivOuter = (ivJoins.front() == SUFFIX ? ivBySuffix : ivByPrefix).str(ivNextOuter++);
  findPartners(*ivOuter);
  return true;
}

void AprioriGen::findPartners(const String &outer) {
  const size_t begin = ivOptions.ordered_pairs ? 0 : ivNextOuter;
  switch (ivJoins.front()) {
    case PREFIX:
      ivPartners = groupOf(ivByPrefix, begin, prefixOf(&outer), prefixOf);
      break;
    case SUFFIX:
      ivPartners = groupOf(ivBySuffix, begin, suffixOf(&outer), suffixOf);
      break;
    case CHAIN:
      ivPartners = groupOf(ivBySuffix, 0, prefixOf(&outer), suffixOf);
      break;
  }
}

// ---- Candidates -------------------------------------------------------------------------------------------

Items AprioriGen::get_next() {
  do {
    while (!ivPartners.empty()) {
      const size_t firstLeftOut = joinWith(*ivPartners.front());
      ivPartners = ivPartners.subspan(1);
      if (ivOptions.dup_tree && ivOptions.dup_tree->get_str(ivCandidate)) continue;
      if (!small_substr(firstLeftOut, firstLeftOut + ivLength - 1)) return ivCandidate;
      ++ivStat.open().npruned;
    }
  } while (nextOuter());
  return {};
}

// Makes the candidate: the items of one itemset, and of the other the item that is new. The two are parts of
// it, and large. Each of its other parts lacks the item at one of ivLength - 1 positions that follow each
// other; returns the first of these.
size_t AprioriGen::joinWith(const String &partner) {
  const auto candidate = ivCandidate.begin();
  switch (ivJoins.front()) {
    case PREFIX:
      *std::ranges::copy(ivOuter->ivItems, candidate).out = partner.ivItems.back();
      return 0;
    case CHAIN:
      *std::ranges::copy(partner.ivItems, candidate).out = ivOuter->ivItems.back();
      return 1;
    case SUFFIX:
      break;
  }
  *candidate = ivOuter->ivItems.front();
  std::ranges::copy(partner.ivItems, candidate + 1);
  return 2;
}

// Whether one of the parts that lack an item at these positions is not large.
bool AprioriGen::small_substr(size_t firstLeftOut, size_t endLeftOut) {
  const auto isSelected = [this](Item item) { return ivOptions.select->is_set(item); };
  for (size_t leftOut = firstLeftOut; leftOut < endLeftOut; ++leftOut) {
    for (size_t i = 0; i < ivLength; ++i) ivPart[i] = ivCandidate[i + (i >= leftOut)];
    const bool isRequired = !ivOptions.select || std::ranges::any_of(ivPart, isSelected);
    if (isRequired && !ivPruneTree.get_str(ivPart)) return true;
  }
  return false;
}

bool apriori_gen(AprioriGen &generator, HashTree &candidates, int64_t limit) {
  constexpr int64_t Margin = 8192;
  for (Items items = generator.get_next(); !items.empty(); items = generator.get_next()) {
    auto candidate = std::make_unique<String>(std::vector(items.begin(), items.end()));
    if (!std::ranges::is_sorted(items)) std::ranges::sort(candidate->ivItems);  // of ordered pairs
    candidates.add(std::move(candidate));
    if (limit - candidates.memUsed() <= Margin) return true;
  }
  return false;
}

}  // namespace assoc
