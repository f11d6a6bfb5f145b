// The confidence of a rule needs the support of its body. Under item constraints a body may be an itemset
// that nobody wants, and that no pass has counted. One more pass counts all of these.
#include "Apriori.h"
#include "QRVMessages.h"

namespace assoc {

namespace {

// forEachPart(itemset, take) calls take(items) for each part of a large itemset that may be needed.
template <class ForEachPart>
std::unique_ptr<HashTree> countMissing(Apriori &search, const Levels &large, ForEachPart forEachPart) {
  QRVKProgressIndicator &progress = search.progress;
  progress.messageId = msg::generatingCandidates;
  if (!progress.report(0)) return nullptr;

  std::unique_ptr<HashTree> missing = new_HashTree(search.dbStat);
  const auto admit = [&](const std::vector<Item> &part) {
    if (!large.get_str(part) && !missing->get_str(part))
      missing->add(std::make_unique<XString>(String(part)));
  };
  for (int32_t length = 2; length <= large.longest(); ++length) {
    if (!large[length]) continue;
    for (const String *itemset : large[length]->get_all()) {
      if (!progress.goesOn()) return nullptr;
      forEachPart(itemset->items(), admit);
    }
  }

  if (!progress.report(0.1) || search.count_cand(*missing, {}) < 0) return nullptr;
  return progress.report(0.9) && progress.report(1) ? std::move(missing) : nullptr;
}

}  // namespace

// A body is unwanted only when the head is the one selected item of its rule.
std::unique_ptr<HashTree> Apriori::mk_extra_pass(const Levels &large) {
  std::vector<Item> part;
  return countMissing(*this, large, [&](Items items, auto take) {
    part.clear();
    for (const Item item : items)
      if (!pp.selectedItems->is_set(item)) part.push_back(item);
    if (part.size() + 1 == items.size()) take(part);
  });
}

std::unique_ptr<HashTree> Apriori::mk_extra_pass_complex(const Levels &large) {
  std::vector<Item> part;
  return countMissing(*this, large, [&](Items items, auto take) {
    for (uint64_t choice = 1; choice + 1 < uint64_t{1} << items.size(); ++choice) {
      part.clear();
      for (size_t i = 0; i < items.size(); ++i)
        if (choice >> i & 1) part.push_back(items[i]);
      take(part);
    }
  });
}

}  // namespace assoc
