// An array for callers in C++; the libraries do not use it. It has a number of slots, of which the first ones hold the
// elements added so far; the others hold the default value, and all of them can be read and written. An index without
// a slot is reported on standard error and ends no process: it reads as the default value, and what is written to it
// is lost.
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
  QRVDTreeArray(long size, T defaultValue)
      : ivSlots(size, defaultValue), ivDefaultValue(defaultValue), ivSpare(defaultValue) {}

  long numberOfElements() const { return ivCount; }
  long size() const { return static_cast<long>(ivSlots.size()); }

  const T &operator[](long index) const {
    if (hasSlot(index)) return ivSlots[index];
    std::cerr << "index of array out of range\n";
    return ivDefaultValue;
  }
  T &operator[](long index) {
    if (hasSlot(index)) return ivSlots[index];
    ivSpare = std::as_const(*this)[index];
    return ivSpare;
  }

  void addAsLast(T value) { addAtPosition(ivCount, std::move(value)); }
  void addAtPosition(long pos, T value) {  // 0 to numberOfElements(); later elements move up
    if (ivCount == size()) ivSlots.resize(std::max(2 * ivCount, 20L), ivDefaultValue);
    std::move_backward(ivSlots.begin() + pos, ivSlots.begin() + ivCount, ivSlots.begin() + ivCount + 1);
    ivSlots[pos] = std::move(value);
    ++ivCount;
  }

private:
  bool hasSlot(long index) const { return index >= 0 && index < size(); }

  std::vector<T> ivSlots;
  T ivDefaultValue;
  T ivSpare;  // stands in for a slot that is not there
  long ivCount = 0;
};
