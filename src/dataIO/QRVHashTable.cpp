/*
 * Finds the index of a value in a hash map and keeps the values in a vector at that index, for the
 * way back. A key of the other kind is converted first and handed to the overload for the table's
 * own kind.
 */
#include "QRVHashTable.h"

#include "QRVNumber.h"

long QRVHashTable::convert(std::string_view text) {
  if (ivKeys == NUMBERS) {
    int ok;
    return convert(qrvStringToRealC(text, ok));
  }
  if (const auto known = ivTexts.find(text); known != ivTexts.end()) return known->second;
  // The size before the push is the new index: after two texts the third gets 2.
  const auto added = ivTexts.emplace(text, numberOfValues()).first;
  ivOriginals.push_back(&added->first);
  return added->second;
}

long QRVHashTable::convert(double number) {
  if (ivKeys == TEXTS) return convert(qrvRealToStringC(number, 15, 100));
  // 0.0 and -0.0 are equal and share an index.
  const auto [entry, isNew] = ivNumbers.try_emplace(number, numberOfValues());
  if (isNew) ivOriginalReals.push_back(number);
  return entry->second;
}

long QRVHashTable::lookup(std::string_view text) const {
  if (ivKeys == NUMBERS) {
    int ok;
    return lookup(qrvStringToRealC(text, ok));
  }
  const auto known = ivTexts.find(text);
  return known == ivTexts.end() ? Unknown : known->second;
}

long QRVHashTable::lookup(double number) const {
  if (ivKeys == TEXTS) return lookup(qrvRealToStringC(number, 15, 100));
  const auto known = ivNumbers.find(number);
  return known == ivNumbers.end() ? Unknown : known->second;
}
