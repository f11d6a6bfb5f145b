// The tree engine's array. It has a number of slots, of which the first ones hold the elements added so far;
// the others hold the default value, and all of them can be read and written. An index without a slot is
// reported on standard error and answered with the default value, so that a damaged model ends no server
// process.
//
// An array owns its elements, but never what pointer elements point to.
#pragma once

#include <algorithm>
#include <iostream>
#include <utility>
#include <vector>

template <class T>
class QRVDTreeArray {
public:
  QRVDTreeArray(long size, T defaultValue) : ivSlots(size, defaultValue), ivDefaultValue(defaultValue) {}

  long numberOfElements() const { return ivCount; }
  long size() const { return static_cast<long>(ivSlots.size()); }

  const T &operator[](long index) const {
    if (static_cast<unsigned long>(index) < ivSlots.size()) return ivSlots[index];
    std::cerr << "index of array out of range\n";
    return ivDefaultValue;
  }
  T &operator[](long index) { return const_cast<T &>(std::as_const(*this)[index]); }

  void addAsLast(T value) { addAtPosition(ivCount, std::move(value)); }
  void addAtPosition(long pos, T value) {  // 0 to numberOfElements(); later elements move up
    if (ivCount == size()) ivSlots.resize(std::max(2 * ivCount, 20L), ivDefaultValue);
    std::move_backward(ivSlots.begin() + pos, ivSlots.begin() + ivCount, ivSlots.begin() + ivCount + 1);
    ivSlots[pos] = std::move(value);
    ++ivCount;
  }

private:
  std::vector<T> ivSlots;
  T ivDefaultValue;
  long ivCount = 0;
};
