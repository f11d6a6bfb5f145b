#include "QRVHashTable.h"

#include <bit>
#include <cstdint>
#include <ostream>
#include <utility>

#include "QRVNumber.h"

namespace {

// A word times this number is the hash of the word. It spreads the bits of the word over the highest ones,
// and is different for any two words.
constexpr uint64_t Spread = 0x9E3779B97F4A7C15;

// Most categories are so short that their bytes fit into a word. Two of the same length are equal when their
// hashes are.
bool isShort(std::string_view text) {
  return text.size() <= sizeof(uint64_t);
}

size_t hashOf(std::string_view text) {
  if (!isShort(text)) return std::hash<std::string_view>()(text);
  uint64_t word = 0;
  for (const unsigned char byte : text) word = word << 8 | byte;
  return word * Spread;
}

// 0.0 and -0.0 are one value.
size_t hashOf(double number) {
  return std::bit_cast<uint64_t>(number + 0.0) * Spread;
}

// Whether two values with the same hash are equal.
bool areSame(std::string_view a, std::string_view b) {
  return a.size() == b.size() && (isShort(a) || a == b);
}
bool areSame(double a, double b) {
  return a == b;
}

double asNumber(std::string_view text) {
  int ok;
  return qrvStringToRealC(text, ok);
}

}  // namespace

template <class Values, class Value>
inline size_t QRVHashTable::findSlot(const Values &values, const Value &value, size_t hash) const {
  size_t slot = hash >> ivShift;
  while (ivSlots[slot].index != Unknown &&
         (ivSlots[slot].hash != hash || !areSame(values[ivSlots[slot].index], value)))
    slot = (slot + 1) & (ivSlots.size() - 1);
  return slot;
}

template <class Values, class Value>
long QRVHashTable::add(Values &values, const Value &value, size_t hash) {
  const size_t slot = findSlot(values, value, hash);
  if (ivSlots[slot].index != Unknown) return ivSlots[slot].index;
  const long index = std::ssize(values);
  values.emplace_back(value);
  ivSlots[slot] = {hash, index};
  if (2 * values.size() > ivSlots.size()) grow();
  return index;
}

void QRVHashTable::grow() {
  const std::vector<Slot> old = std::exchange(ivSlots, std::vector<Slot>(2 * ivSlots.size()));
  --ivShift;
  for (const Slot &moved : old) {
    if (moved.index == Unknown) continue;
    size_t slot = moved.hash >> ivShift;
    while (ivSlots[slot].index != Unknown) slot = (slot + 1) & (ivSlots.size() - 1);
    ivSlots[slot] = moved;
  }
}

long QRVHashTable::convert(std::string_view text) {
  return ivKeys == TEXTS ? add(ivTexts, text, hashOf(text)) : convert(asNumber(text));
}

long QRVHashTable::convert(double number) {
  return ivKeys == NUMBERS ? add(ivNumbers, number, hashOf(number)) : convert(qrvRealToStringC(number));
}

long QRVHashTable::lookup(std::string_view text) const {
  return ivKeys == TEXTS ? ivSlots[findSlot(ivTexts, text, hashOf(text))].index : lookup(asNumber(text));
}

long QRVHashTable::lookup(double number) const {
  return ivKeys == NUMBERS ? ivSlots[findSlot(ivNumbers, number, hashOf(number))].index
                           : lookup(qrvRealToStringC(number));
}

long QRVHashTable::convert(const QRVHashTable &other, long index) {
  return other.ivKeys == TEXTS ? convert(other.ivTexts[index]) : convert(other.ivNumbers[index]);
}

long QRVHashTable::lookup(const QRVHashTable &other, long index) const {
  return other.ivKeys == TEXTS ? lookup(other.ivTexts[index]) : lookup(other.ivNumbers[index]);
}

void QRVHashTable::display(std::ostream &out) const {
  out << numberOfValues() << " items. \n";
  for (size_t index = 0; index < ivTexts.size(); ++index)
    out << '(' << ivTexts[index] << " -> " << index << ")\t";
  out << std::endl;
}
