#include "AprioriGen.h"

namespace assoc {

namespace {

// The itemsets of a sorted list for which part(itemset) is the key. From the begin on, the parts ascend.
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
      ivJoin(options.select ? SUFFIX : PREFIX),
      ivCandidate(ivLength + 1),
      ivPart(ivLength) {
  ivByPrefix.sort(str_cmp);
  if (options.select) {
    ivBySuffix = ivByPrefix;
    ivBySuffix.sort(str_2_cmp);
  }
  progress.lastProgress = 0;
  progress.rangeWidth = !options.select ? 1 : ivLength == 2 ? 0.3333 : 0.5;  // for each join
}

int64_t AprioriGen::memUsed() const {
  return sizeof(AprioriGen) + ivByPrefix.memUsed() + (ivOptions.select ? ivBySuffix.memUsed() : 0);
}

// ---- The pairs to join ------------------------------------------------------------------------------------

bool AprioriGen::nextOuter() {
  while (ivJoin != DONE && ivNextOuter == ivByPrefix.size()) nextJoin();
  if (ivJoin == DONE || !ivProgress.goesOn()) return false;
  ivOuter = (ivJoin == SUFFIX ? ivBySuffix : ivByPrefix).str(ivNextOuter++);
  findPartners(*ivOuter);
  return true;
}

void AprioriGen::findPartners(const String &outer) {
  const size_t begin = ivOptions.ordered_pairs ? 0 : ivNextOuter;
  if (ivJoin == PREFIX) ivPartners = groupOf(ivByPrefix, begin, prefixOf(&outer), prefixOf);
  if (ivJoin == SUFFIX) ivPartners = groupOf(ivBySuffix, begin, suffixOf(&outer), suffixOf);
  if (ivJoin == CHAIN) ivPartners = groupOf(ivBySuffix, 0, prefixOf(&outer), suffixOf);
}

void AprioriGen::nextJoin() {
  if (ivJoin == SUFFIX) ivProgress.rangeStart = ivProgress.rangeWidth;
  if (ivJoin == CHAIN) ivProgress.rangeStart += ivProgress.rangeWidth;
  ivJoin = ivJoin == PREFIX ? DONE : ivJoin == SUFFIX && ivLength == 2 ? CHAIN : PREFIX;
  ivNextOuter = 0;
}

// ---- Candidates -------------------------------------------------------------------------------------------

Items AprioriGen::get_next() {
  do {
    while (!ivPartners.empty()) {
      const String *const partner = ivPartners.front();
      ivPartners = ivPartners.subspan(1);

      // The items of one, and of the other the item that is new.
      if (ivJoin == PREFIX) {
        *std::ranges::copy(ivOuter->ivItems, ivCandidate.begin()).out = partner->ivItems.back();
      } else if (ivJoin == CHAIN) {
        *std::ranges::copy(partner->ivItems, ivCandidate.begin()).out = ivOuter->ivItems.back();
      } else {
        ivCandidate.front() = ivOuter->ivItems.front();
        std::ranges::copy(partner->ivItems, ivCandidate.begin() + 1);
      }
      if (ivOptions.dup_tree && ivOptions.dup_tree->get_str(ivCandidate)) continue;

      // The two parts that were joined need no test.
      const size_t firstToTest = ivJoin == PREFIX ? 0 : ivJoin == CHAIN ? 1 : 2;
      if (!small_substr(firstToTest, firstToTest + ivLength - 1)) return ivCandidate;
      ++ivStat.open().npruned;
    }
  } while (nextOuter());
  return {};
}

// Whether one of the parts is missing that lack the item at one of these positions.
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
