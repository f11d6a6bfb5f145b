// A list of itemsets, to sort them, to number them, or to visit them while their tree changes. It only looks
// at them: they belong to a tree. What is taken out of the list leaves a hole until the list is compacted.
#pragma once

#include <algorithm>

#include "Itemset.h"
#include "export.h"

namespace assoc {

class QRV_EXPORT StringArr {
public:
  explicit StringArr(size_t capacity = 0) { ivStrings.reserve(capacity); }

  void add(String *itemset);  // null is a hole
  void rm_str(size_t position);
  short del_str(size_t position);  // the same, but it is an error when no itemset is there
  void swap(size_t first, size_t second) { std::swap(ivStrings[first], ivStrings[second]); }
  void compact();
  void reset();

  size_t size() const { return ivStrings.size() - ivHoles; }
  size_t tot_size() const { return ivStrings.size(); }  // with the holes
  // Null for a hole, and behind the end.
  String *str(size_t position) const { return position < ivStrings.size() ? ivStrings[position] : nullptr; }
  auto begin() const { return ivStrings.begin(); }
  auto end() const { return ivStrings.end(); }

  // Compacts and sorts. All itemsets must be of the class that the order is for.
  template <class Itemset>
  void sort(int64_t (*compare)(const Itemset &, const Itemset &)) {
    compact();
    std::stable_sort(ivStrings.begin(), ivStrings.end(), [compare](const String *a, const String *b) {
      return compare(static_cast<const Itemset &>(*a), static_cast<const Itemset &>(*b)) < 0;
    });
  }

  int32_t getMaxItemsetLength() const;
  int64_t memUsed() const { return 32 + 4 * std::max<int64_t>(ivStrings.capacity(), 2); }
  void fillInStringIDs();  // an itemset's id is its position

  // A model numbers only the items that occur in it, from 0, in the order of their ids.
  struct Renumbered {
    std::vector<QRVDAssocItemset> itemsets;  // in the order of the list
    std::vector<int32_t> map;                // by item id: its number, or -1
    int32_t nused = 0;                       // items with a number
  };
  // Takes the items away from the itemsets, whose ids are below nitems, and empties the list.
  Renumbered releaseModifiedArray(int32_t nitems);

private:
  std::vector<String *> ivStrings;
  size_t ivHoles = 0;
};

// Delivers the itemsets of a list one by one, and then null.
class QRV_EXPORT StringArrIter {
public:
  explicit StringArrIter(StringArr list) : ivList(std::move(list)) {}
  String *operator()();

private:
  StringArr ivList;
  size_t ivNext = 0;
};

}  // namespace assoc
