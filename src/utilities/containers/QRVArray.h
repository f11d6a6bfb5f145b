// QRVArray is the list of the whole system: a vector with an init value, which stands for every element that
// is not there. A read outside the elements yields it instead of failing, an insertion beyond the end fills
// the gap with it, and when the last element is removed, the init values before it go too.
//
// An array owns its elements, but never what pointer elements point to: those belong to whoever made them.
// Positions count from 0; all operations take any position unless they say otherwise.
//
// The elements lie in the first of size() slots, and the others hold the init value. So size() is NOT the
// number of elements. The slots double when they are full, and never become fewer.
#pragma once

#include <algorithm>
#include <cassert>
#include <iterator>
#include <utility>
#include <vector>

template <class T>
class QRVArray {
public:
  using value_type = T;
  using iterator = typename std::vector<T>::iterator;
  using const_iterator = typename std::vector<T>::const_iterator;

  explicit QRVArray(T initValue = T(), long capacity = 0)
      : ivSlots(std::max(capacity, cvFewestSlots), initValue), ivInitValue(std::move(initValue)) {}
  QRVArray(const QRVArray &other);  // with no slots to spare
  QRVArray &operator=(const QRVArray &other);
  QRVArray(QRVArray &&other) noexcept { *this = std::move(other); }
  QRVArray &operator=(QRVArray &&other) noexcept;

  long numberOfElements() const { return ivCount; }
  long size() const { return static_cast<long>(ivSlots.size()); }
  const T &initValue() const { return ivInitValue; }

  const T &operator[](long pos) const { return has(pos) ? ivSlots[pos] : ivInitValue; }
  T get(long pos) const { return (*this)[pos]; }
  long find(const T &value) const {  // -1 when no element is equal
    auto found = std::find(begin(), end(), value);
    return found == end() ? -1 : found - begin();
  }

  // The elements themselves, for loops that need no bounds test.
  T *array() { return ivSlots.data(); }
  const T *array() const { return ivSlots.data(); }
  iterator begin() { return ivSlots.begin(); }
  iterator end() { return begin() + ivCount; }
  const_iterator begin() const { return ivSlots.begin(); }
  const_iterator end() const { return begin() + ivCount; }

  void grow(long more);  // makes room for this many more elements
  void addAsLast(T value) {
    if (ivCount == size()) grow(1);
    ivSlots[ivCount++] = std::move(value);
  }
  void addAtPosition(long pos, T value);
  void insert(T value) {  // keeps the array a set
    if (find(value) < 0) addAsLast(std::move(value));
  }
  void append(const QRVArray *other);  // null appends nothing

  // Returns what the value replaced: the init value when there was no element.
  T replaceAtPosition(long pos, T value);
  // For inner loops, in any order: the one fills a slot below size(), the other says how many slots are
  // elements and changes none of them.
  void putAtPosition(long pos, const T &value) {
    assert(pos >= 0 && pos < size());
    ivSlots[pos] = value;
  }
  void setNumberOfElements(long n) {
    if (n > size()) grow(n - ivCount);
    ivCount = std::max(n, 0L);
  }

  T removeAtPosition(long pos);
  void removeInitValues() { endAt(std::remove(begin(), end(), ivInitValue)); }
  void removeAll() {
    std::fill(ivSlots.begin(), ivSlots.end(), ivInitValue);
    ivCount = 0;
  }

private:
  static constexpr long cvFewestSlots = 2;

  bool has(long pos) const { return static_cast<unsigned long>(pos) < static_cast<unsigned long>(ivCount); }
  void endAt(iterator newEnd) {
    std::fill(newEnd, end(), ivInitValue);
    ivCount = newEnd - begin();
  }

  std::vector<T> ivSlots;
  long ivCount = 0;
  T ivInitValue{};
};

// Ranges and spans are to count the elements, not to ask size().
template <class T>
inline constexpr bool std::ranges::disable_sized_range<QRVArray<T>> = true;

template <class T>
QRVArray<T>::QRVArray(const QRVArray &other)
    : ivSlots(other.begin(), other.end()), ivCount(other.ivCount), ivInitValue(other.ivInitValue) {
  if (ivCount == 0) ivSlots.resize(cvFewestSlots, ivInitValue);
}

template <class T>
QRVArray<T> &QRVArray<T>::operator=(const QRVArray &other) {
  if (this == &other) return *this;
  QRVArray copy(other.ivInitValue, std::max(size(), other.size()));
  copy.append(&other);
  return *this = std::move(copy);
}

template <class T>
QRVArray<T> &QRVArray<T>::operator=(QRVArray &&other) noexcept {
  ivSlots.swap(other.ivSlots);
  std::swap(ivCount, other.ivCount);
  std::swap(ivInitValue, other.ivInitValue);
  return *this;
}

template <class T>
void QRVArray<T>::grow(long more) {
  if (ivCount + more <= size()) return;
  long slots = std::max(size(), 1L);
  while (slots < ivCount + more) slots *= 2;
  ivSlots.resize(slots, ivInitValue);
}

template <class T>
void QRVArray<T>::addAtPosition(long pos, T value) {
  if (pos < 0) return;
  const long count = std::max(ivCount, pos) + 1;
  grow(count - ivCount);
  if (has(pos)) std::move_backward(begin() + pos, end(), end() + 1);
  ivSlots[pos] = std::move(value);
  ivCount = count;
}

template <class T>
void QRVArray<T>::append(const QRVArray *other) {
  if (!other) return;
  grow(other->ivCount);
  std::copy(other->begin(), other->end(), end());
  ivCount += other->ivCount;
}

template <class T>
T QRVArray<T>::replaceAtPosition(long pos, T value) {
  if (has(pos)) return std::exchange(ivSlots[pos], std::move(value));
  addAtPosition(pos, std::move(value));
  return ivInitValue;
}

template <class T>
T QRVArray<T>::removeAtPosition(long pos) {
  if (!has(pos)) return ivInitValue;
  T removed = std::move(ivSlots[pos]);
  const bool wasLast = pos == ivCount - 1;
  endAt(std::move(begin() + pos + 1, end(), begin() + pos));
  while (wasLast && ivCount > 0 && ivSlots[ivCount - 1] == ivInitValue) --ivCount;
  return removed;
}
