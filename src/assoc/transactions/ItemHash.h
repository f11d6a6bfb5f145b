// The item dictionary gives each key an id. A key is the level of the taxonomy and the value, "1@shoes", so
// that the same text on two levels is two items. Without a taxonomy the level is -1.
//
// It is asked for every row of the data: open addressing over a table of ids, which doubles when it fills.
#pragma once

#include <string>
#include <string_view>

#include "Item.h"
#include "QRVString.h"
#include "export.h"

namespace assoc {

QRV_EXPORT std::string itemKey(int32_t level, std::string_view value);
QRV_EXPORT std::string_view valueOfKey(std::string_view key);

class QRV_EXPORT ItemHash {
public:
  // The number of slots is a power of two; fill, below 1, is the part of them that may be in use.
  explicit ItemHash(size_t tsize = 16384, double fill = 0.6) : ivSlots(tsize, Empty), ivFill(fill) {}

  int32_t nitems() const { return static_cast<int32_t>(ivKeys.size()) - 1; }  // and the highest id
  size_t tsize() const { return ivSlots.size(); }
  size_t hash(std::string_view key) const;  // the slot where its search begins

  Item convert(std::string_view key);                                 // a new key gets the next id
  Item lookup(std::string_view key) const;                            // or NoItem
  const std::vector<std::string> &gen_map() const { return ivKeys; }  // the keys by id

  // The values of the count items that have a number in the model; map gives that by id, or -1.
  std::vector<QRVString> newItemMap(std::span<const int32_t> map, int32_t count) const;

  int64_t memUsed() const { return sizeof(ItemHash) + 8 * tsize() + ivKeyBytes; }
  void display() const;  // in the trace

  // Items of the data, without the categories of the taxonomy; -1 until the data has been read once.
  int32_t orig_nitems = -1;

private:
  friend class ItemHashPoke;
  static constexpr Item Empty = 0;

  size_t slotOf(std::string_view key) const;  // where it is, or would be put
  void expand_ht();

  std::vector<Item> ivSlots;
  std::vector<std::string> ivKeys{1};
  double ivFill;
  int64_t ivKeyBytes = 0;
};

// Delivers every slot of a dictionary, an empty one with the id 0. False behind the last.
class QRV_EXPORT ItemHashPoke {
public:
  explicit ItemHashPoke(const ItemHash &items) : ivItems(items) {}
  bool operator()(Item &id, std::string_view &key);

private:
  const ItemHash &ivItems;
  size_t ivNextSlot = 0;
};

}  // namespace assoc
