/*
 * Keeps pointers to itemsets in a list where removal nulls an entry, so the other positions stay
 * valid and a count of the holes gives the size. Compacting closes the holes and shifts what
 * follows them. The release numbers the items in use, moves the item vectors out and empties the
 * list, while the itemsets themselves, now without items, are not deleted.
 */
#include "StringArr.h"

#include "QRVMessages.h"
#include "QRVMsg.h"

namespace assoc {

void StringArr::add(String *itemset) {
  ivStrings.push_back(itemset);
  if (!itemset) ++ivHoles;
}

void StringArr::rm_str(size_t position) {
  if (!str(position)) return;
  ivStrings[position] = nullptr;
  ++ivHoles;
}

short StringArr::del_str(size_t position) {
  if (!str(position)) return QRVMsg::exception(QRV_ERROR, QRV_KERNEL, msg::itemsetNotFound);
  rm_str(position);
  return 0;
}

void StringArr::compact() {
  std::erase(ivStrings, nullptr);
  ivHoles = 0;
}

void StringArr::reset() {
  ivStrings.clear();
  ivHoles = 0;
}

int32_t StringArr::getMaxItemsetLength() const {
  int32_t longest = 0;
  for (const String *itemset : ivStrings)
    if (itemset) longest = std::max(longest, itemset->num_items());
  return longest;
}

void StringArr::fillInStringIDs() {
  for (size_t position = 0; position < ivStrings.size(); ++position)
    if (ivStrings[position]) ivStrings[position]->setStringID(static_cast<int32_t>(position));
}

StringArr::Renumbered StringArr::releaseModifiedArray(int32_t nitems) {
  // The loops below dereference the entries without a test, so the holes must go first.
  compact();
  BitMap used(nitems);
  for (const String *itemset : ivStrings)
    for (const Item item : itemset->ivItems) used.set_bit(item);

  Renumbered result;
  // With nitems 4 and items 1 and 3 in use, map becomes -1, 0, -1, 1 and nused 2.
  for (Item item = 0; item < nitems; ++item) result.map.push_back(used.is_set(item) ? result.nused++ : -1);
  result.itemsets.reserve(ivStrings.size());
  for (String *itemset : ivStrings) {
    for (Item &item : itemset->ivItems) item = result.map[item];
    result.itemsets.push_back({std::move(itemset->ivItems), itemset->ivSupport});
  }
  reset();
  return result;
}

String *StringArrIter::operator()() {
  while (ivNext < ivList.tot_size())
    if (String *itemset = ivList.str(ivNext++)) return itemset;
  return nullptr;
}

}  // namespace assoc
