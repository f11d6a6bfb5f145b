// QRVArray is the list of the whole system: a vector with an init value, which stands for every element that
// is not there. A read outside the elements yields it instead of failing, an insertion beyond the end fills
// the gap with it, and when the last element is removed, the init values before it go too.
//
// An array owns its elements, but never what pointer elements point to: those belong to whoever made them.
// Positions count from 0; all operations take any position unless they say otherwise.
#pragma once

#include <algorithm>
#include <cassert>
#include <utility>
#include <vector>

template <class T>
class QRVArray {
public:
  using value_type = T;
  using iterator = typename std::vector<T>::iterator;
  using const_iterator = typename std::vector<T>::const_iterator;

  // The capacity only saves allocations for a caller that knows how many elements will come.
  explicit QRVArray(T initValue = T(), long capacity = 0) : ivInitValue(std::move(initValue)) {
    ivElements.reserve(std::max(capacity, 0L));
  }

  long numberOfElements() const { return static_cast<long>(ivElements.size()); }
  const T &initValue() const { return ivInitValue; }

  const T &operator[](long pos) const { return has(pos) ? ivElements[pos] : ivInitValue; }
  T get(long pos) const { return (*this)[pos]; }
  long find(const T &value) const {  // -1 when no element is equal
    auto found = std::find(ivElements.begin(), ivElements.end(), value);
    return found == ivElements.end() ? -1 : found - ivElements.begin();
  }

  // The elements themselves, for loops that need no bounds test.
  T *array() { return ivElements.data(); }
  const T *array() const { return ivElements.data(); }
  iterator begin() { return ivElements.begin(); }
  iterator end() { return ivElements.end(); }
  const_iterator begin() const { return ivElements.begin(); }
  const_iterator end() const { return ivElements.end(); }

  void addAsLast(T value) { ivElements.push_back(std::move(value)); }
  void addAtPosition(long pos, T value);
  void insert(T value) {  // keeps the array a set
    if (find(value) < 0) addAsLast(std::move(value));
  }
  void append(const QRVArray *other);  // null appends nothing

  // Returns what the value replaced: the init value when there was no element.
  T replaceAtPosition(long pos, T value);
  // For inner loops: setNumberOfElements makes the room, putAtPosition fills it without a test.
  void setNumberOfElements(long n) { ivElements.resize(std::max(n, 0L), ivInitValue); }
  void putAtPosition(long pos, const T &value) {
    assert(has(pos));
    ivElements[pos] = value;
  }

  T removeAtPosition(long pos);
  void removeInitValues() { std::erase(ivElements, ivInitValue); }
  void removeAll() { ivElements.clear(); }  // keeps the storage for the next elements

private:
  bool has(long pos) const { return static_cast<unsigned long>(pos) < ivElements.size(); }

  std::vector<T> ivElements;
  T ivInitValue;
};

template <class T>
void QRVArray<T>::addAtPosition(long pos, T value) {
  if (pos < 0) return;
  if (has(pos)) {
    ivElements.insert(ivElements.begin() + pos, std::move(value));
  } else {
    ivElements.resize(pos + 1, ivInitValue);
    ivElements[pos] = std::move(value);
  }
}

template <class T>
void QRVArray<T>::append(const QRVArray *other) {
  const long count = other ? other->numberOfElements() : 0;  // taken first: other may be this array
  for (long i = 0; i < count; ++i) ivElements.push_back(other->ivElements[i]);
}

template <class T>
T QRVArray<T>::replaceAtPosition(long pos, T value) {
  if (has(pos)) return std::exchange(ivElements[pos], std::move(value));
  addAtPosition(pos, std::move(value));
  return ivInitValue;
}

template <class T>
T QRVArray<T>::removeAtPosition(long pos) {
  if (!has(pos)) return ivInitValue;
  T removed = std::move(ivElements[pos]);
  const bool wasLast = pos == numberOfElements() - 1;
  ivElements.erase(ivElements.begin() + pos);
  while (wasLast && !ivElements.empty() && ivElements.back() == ivInitValue) ivElements.pop_back();
  return removed;
}
