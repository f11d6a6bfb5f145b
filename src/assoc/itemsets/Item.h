// The engine knows an item by its id: the item dictionary numbers them from 1, in the order in which it meets
// them. So ids index arrays and sets of bits.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

namespace assoc {

using Item = int32_t;
using Items = std::span<const Item>;

constexpr Item NoItem = -1;  // what a search for an unknown name finds

// A set of ids from 0 to nbits. Id i is the bit of value 1 << i % 8 in byte i / 8.
struct BitMap {
  explicit BitMap(int32_t count) : bits(count / 8 + 1), nbits(count) {}
  BitMap(int32_t count, const uint8_t *bytes) : bits(bytes, bytes + count / 8 + 1), nbits(count) {}

  void set_bit(Item id) { bits[id / 8] |= 1 << id % 8; }
  void clear_bit(Item id) { bits[id / 8] &= ~(1 << id % 8); }
  // False also for an id that the set was not made for.
  bool is_set(Item id) const {
    const size_t byte = static_cast<uint32_t>(id) / 8;
    return byte < bits.size() && (bits[byte] >> (id & 7) & 1);
  }

  std::vector<uint8_t> bits;
  int32_t nbits;
};

}  // namespace assoc
