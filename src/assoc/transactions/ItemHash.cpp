/*
 * Maps keys to ids and back. The slots hold only ids, and the keys stand in a vector by id, so a
 * search compares through both. Id 0 marks an empty slot; the vector starts with an entry for it,
 * which makes 1 the first real id. Ids never change, even when the table of slots grows.
 */
#include "ItemHash.h"

#include "KernelTrace.h"

namespace assoc {

std::string itemKey(int32_t level, std::string_view value) {
  return std::to_string(level).append(1, '@').append(value);
}

std::string_view valueOfKey(std::string_view key) {
  // The first @ ends the level, so a value may contain more of them: "1@a@b" gives "a@b".
  const size_t at = key.find('@');
  return at == key.npos ? std::string_view() : key.substr(at + 1);
}

// Bytes from 0x80 on count as negative, on every machine: so the slots have the same order everywhere.
size_t ItemHash::hash(std::string_view key) const {
  uint32_t sum = 0, factor = 1;
  for (const signed char byte : key) {
    sum += factor * static_cast<uint32_t>(byte);
    factor *= 13;
  }
  return sum & (tsize() - 1);
}

size_t ItemHash::slotOf(std::string_view key) const {
  // Goes on to the next slot, from the last to the first. It ends because the fill limit leaves
  // some slots empty.
  size_t slot = hash(key);
  while (ivSlots[slot] != Empty && ivKeys[ivSlots[slot]] != key) slot = (slot + 1) & (tsize() - 1);
  return slot;
}

Item ItemHash::lookup(std::string_view key) const {
  const Item id = ivSlots[slotOf(key)];
  return id == Empty ? NoItem : id;
}

Item ItemHash::convert(std::string_view key) {
  // Must come before the search, since id refers into the table that this replaces. With 16384
  // slots and a fill of 0.6 it happens above 9830 items.
  if (nitems() > ivFill * tsize()) expand_ht();
  Item &id = ivSlots[slotOf(key)];
  if (id == Empty) {
    ivKeys.emplace_back(key);
    ivKeyBytes += key.size() + 1;
    id = nitems();
  }
  return id;
}

void ItemHash::expand_ht() {
  std::vector<Item> slots(2 * tsize(), Empty);
  slots.swap(ivSlots);
  // Slots depend on the table size, so each id is placed anew by its key.
  for (const Item id : slots)
    if (id != Empty) ivSlots[slotOf(ivKeys[id])] = id;
}

std::vector<QRVString> ItemHash::newItemMap(std::span<const int32_t> map, int32_t count) const {
  std::vector<QRVString> values(count);
  // The map {-1, 1, -1, 0} with count 2 puts the value of item 3 first and that of item 1 second.
  for (size_t id = 1; id < std::min(ivKeys.size(), map.size()); ++id)
    if (map[id] >= 0) values[map[id]] = QRVString(valueOfKey(ivKeys[id]));
  return values;
}

void ItemHash::display() const {
  trace("%d items", nitems());
  ItemHashPoke next(*this);
  std::string_view key;
  for (Item id; next(id, key);)
    if (id != Empty) trace("(%s -> %d)", std::string(key).c_str(), id);
}

bool ItemHashPoke::operator()(Item &id, std::string_view &key) {
  const bool isSlot = ivNextSlot < ivItems.tsize();
  id = isSlot ? ivItems.ivSlots[ivNextSlot++] : ItemHash::Empty;
  // Behind the last slot this is the entry of id 0, so the index is valid there too. No key may be
  // added during the walk, as slots and keys can move.
  key = ivItems.ivKeys[id];
  return isSlot;
}

}  // namespace assoc
