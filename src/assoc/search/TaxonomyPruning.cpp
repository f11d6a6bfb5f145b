// An itemset with an item and one of its own categories says nothing new: whoever buys tea has bought a hot
// drink. Such itemsets are removed when they are pairs, and then no longer itemsets are made of them.
#include "Apriori.h"

namespace assoc {

void Apriori::prune(HashTree &tree, bool areLarge) {
  const Taxonomy &taxonomy = *db.taxonomy();
  const auto hasAncestor = [&](Items items) {
    for (const Item a : items)
      for (const Item b : items)
        if (taxonomy.ancestor(a, b)) return true;
    return false;
  };
  AlgStat::Row &row = stat.open();
  tree.remove_if([&](const String &itemset) {
    if (!progress.goesOn() || !hasAncestor(itemset.items())) return false;
    if (areLarge) {
      ++row.npruned;
      --row.nlarge;
      row.largesup -= itemset.ivSupport;
    }
    return true;
  });
}

int32_t Apriori::no_common_anc(HashTree &tree) {
  const auto countWithAncestors = [this](std::vector<Item> items) {
    db.taxonomy()->add_ancestors(items);
    return items.size();
  };
  // With a common ancestor, which counts once, the two have fewer ancestors together than one by one.
  return tree.remove_if([&](const String &itemset) {
    if (itemset.num_items() < 2 || !progress.goesOn()) return false;
    const Item a = itemset.ivItems[0], b = itemset.ivItems[1];
    return countWithAncestors({a, b}) < countWithAncestors({a}) + countWithAncestors({b});
  });
}

}  // namespace assoc
