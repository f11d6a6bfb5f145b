// QRVHashTable numbers the distinct values of a field: 0, 1, 2 ... in the order in which they are first met.
// With this index everything else counts, compares and stores a value.
//
// A table holds texts or numbers. An index never changes. Every value of every record goes through here, so
// the values lie in flat lists, and the slots that lead to them hold the hashes.
#pragma once

#include <concepts>
#include <iosfwd>
#include <string>
#include <string_view>
#include <vector>

#include "export.h"

class QRV_EXPORT QRVHashTable {
public:
  static constexpr long Unknown = -1;

  enum Keys : bool { TEXTS, NUMBERS };
  explicit QRVHashTable(Keys keys) : ivKeys(keys) {}

  long numberOfValues() const {
    return static_cast<long>(ivKeys == TEXTS ? ivTexts.size() : ivNumbers.size());
  }

  // The index of a value: convert gives a new value the next one, lookup answers Unknown. A table of numbers
  // reads a text as number, a table of texts writes a real number with up to 15 digits, a whole one with all.
  long convert(std::string_view text);
  long convert(double number);
  long lookup(std::string_view text) const;
  long lookup(double number) const;
  long convert(std::integral auto number) { return convert(std::to_string(number)); }
  long lookup(std::integral auto number) const { return lookup(std::to_string(number)); }

  // The value of an index, in a table of texts and in one of numbers; null when the table has none such.
  const std::string *original(long index) const {
    return index >= 0 && index < std::ssize(ivTexts) ? &ivTexts[index] : nullptr;
  }
  const double *originalReal(long index) const {
    return index >= 0 && index < std::ssize(ivNumbers) ? &ivNumbers[index] : nullptr;
  }
  // The index here of a value of another table, which may be of the other kind.
  long convert(const QRVHashTable &other, long index);
  long lookup(const QRVHashTable &other, long index) const;

  const std::vector<std::string> &gen_map() const { return ivTexts; }  // by index; empty for numbers
  void display(std::ostream &out) const;  // for people: how many values there are, and the texts

private:
  struct Slot {
    size_t hash;
    long index = Unknown;  // Unknown: the slot is empty
  };
  // The slot of the value, or the empty one where it belongs.
  template <class Values, class Value>
  size_t findSlot(const Values &values, const Value &value, size_t hash) const;
  template <class Values, class Value>
  long add(Values &values, const Value &value, size_t hash);
  void grow();

  Keys ivKeys;
  // The values by index, in the list for their kind.
  std::vector<std::string> ivTexts;
  std::vector<double> ivNumbers;
  // A power of two, at least twice as many as values. The highest bits of a hash tell where to start looking.
  std::vector<Slot> ivSlots = std::vector<Slot>(16);
  int ivShift = 60;
};
