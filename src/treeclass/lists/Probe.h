// A probe is a set of record ids. When nodes are split, the list of each one's test tells which records go to
// a first child; the probe remembers them, and all other lists ask it.
//
//   consider(rid, flag)   enters the id when the flag is set; false when the probe cannot take it
//   probe(rid)            1 for an id that it holds, 0 for another, -1 for one that it cannot hold
#pragma once

#include <algorithm>
#include <bit>
#include <cstdint>
#include <variant>
#include <vector>

// A bit for each id below its size. An id that is considered without the flag is taken out.
class BitProbe {
public:
  explicit BitProbe(long size) : ivSize(std::max(size, 0L)), ivWords(ivSize / 64 + 1) {}
  static const char *type() { return "BitProbe"; }
  static long requiredMemory(long size) { return size > 0 ? size / 8 + 21 : 0; }

  bool consider(int32_t rid, bool flag) {
    if (!canHold(rid)) return false;
    uint64_t &word = ivWords[rid >> 6];
    word = (word & ~(uint64_t{1} << (rid & 63))) | uint64_t{flag} << (rid & 63);
    return true;
  }
  int probe(int32_t rid) const {
    return canHold(rid) ? static_cast<int>(ivWords[rid >> 6] >> (rid & 63) & 1) : -1;
  }

private:
  bool canHold(int32_t rid) const { return static_cast<uint32_t>(rid) < ivSize; }

  unsigned long ivSize;
  std::vector<uint64_t> ivWords;
};

// A hash table with room for this many ids, of whatever size they are.
class HashProbe {
public:
  explicit HashProbe(long size) : ivRoom(std::max(size, 0L)), ivSlots(slotsFor(ivRoom), Empty) {}
  static const char *type() { return "HashProbe"; }
  static long requiredMemory(long size) { return size > 0 ? 4 * slotsFor(size) + 20 : 0; }

  bool consider(int32_t rid, bool flag) {
    if (rid < 0) return false;
    if (!flag) return true;
    if (ivRoom == 0) return false;
    --ivRoom;
    ivSlots[slotOf(rid)] = rid;
    return true;
  }
  int probe(int32_t rid) const { return ivSlots[slotOf(rid)] != Empty; }

private:
  static constexpr int32_t Empty = -1;
  // At least one stays empty.
  static long slotsFor(long size) { return 1L << std::bit_width(static_cast<unsigned long>(size)); }

  // The slot of the id, or the empty one where it belongs. The ids of a node often follow each other: they
  // are scattered, or they would fill long rows of slots.
  size_t slotOf(int32_t rid) const {
    const size_t mask = ivSlots.size() - 1;
    size_t slot = static_cast<uint64_t>(rid) * 0x9E3779B97F4A7C15 >> 32 & mask;
    while (ivSlots[slot] != Empty && ivSlots[slot] != rid) slot = (slot + 1) & mask;
    return slot;
  }

  long ivRoom;
  std::vector<int32_t> ivSlots;
};

using Probe = std::variant<BitProbe, HashProbe>;

// The smaller of the two for count ids among those of this many records.
inline Probe getRidProbe(long count, long records) {
  const long size = count * 5 / 3;  // with free slots, so that searches are short
  if (HashProbe::requiredMemory(size) < BitProbe::requiredMemory(records)) return HashProbe(size);
  return BitProbe(records);
}
