// QRVHashTable numbers the distinct values of a field: 0, 1, 2 ... in the order in which they are first met. With
// this index everything else counts, compares and stores a value.
//
// A table holds texts or numbers. An index never changes; the texts it gives out live as long as the table.
#pragma once

#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "export.h"

class QRV_EXPORT QRVHashTable {
public:
  static constexpr long Unknown = -1;

  enum Keys : bool { TEXTS, NUMBERS };
  explicit QRVHashTable(Keys keys) : ivKeys(keys) {}
  QRVHashTable(const QRVHashTable &) = delete;
  QRVHashTable &operator=(const QRVHashTable &) = delete;

  long numberOfValues() const {
    return static_cast<long>(ivKeys == TEXTS ? ivOriginals.size() : ivOriginalReals.size());
  }

  // The index of a value: convert gives a new value the next one, lookup answers Unknown. A table of numbers reads a
  // text as number, a table of texts writes a number with up to 15 digits.
  long convert(std::string_view text);
  long convert(double number);
  long lookup(std::string_view text) const;
  long lookup(double number) const;

  // The value of an index below numberOfValues, in a table of texts and in one of numbers.
  std::string_view original(long index) const { return *ivOriginals[index]; }
  double originalReal(long index) const { return ivOriginalReals[index]; }

private:
  struct TextHash {
    using is_transparent = void;
    size_t operator()(std::string_view text) const { return std::hash<std::string_view>()(text); }
  };

  Keys ivKeys;
  std::unordered_map<std::string, long, TextHash, std::equal_to<>> ivTexts;
  std::vector<const std::string *> ivOriginals;  // into the map, whose keys never move
  std::unordered_map<double, long> ivNumbers;
  std::vector<double> ivOriginalReals;
};
