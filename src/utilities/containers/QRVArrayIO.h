// The text form of a list of numbers, as the text result files hold it: one line with the element count, the
// init value and the elements, separated by blanks. The line "-1" stands for a list that is not there.
//
//   3 -1 4 5 6        the longs 4, 5 and 6 with init value -1
//
// Numbers are written with the precision of the stream. A failed read shows in the state of the stream; the
// list then ends with the last element that could be read, whatever count the text promised.
#pragma once

#include <istream>
#include <memory>
#include <ostream>

#include "QRVArray.h"

template <class T>
class QRVArrayIO {
public:
  static void saveNumeric(std::ostream &out, const QRVArray<T> *array) {
    if (array) {
      out << array->numberOfElements() << ' ' << array->initValue();
      for (const T &value : *array) out << ' ' << value;
    } else {
      out << -1;
    }
    out << std::endl;
  }

  static std::unique_ptr<QRVArray<T>> loadNumeric(std::istream &in) {
    long count = 0;
    in >> count;
    if (count < 0) return nullptr;
    T initValue{};
    in >> initValue;
    return loadElements(in, initValue, count);
  }

  // The form of the oldest result files: the init value comes before the count, and every list is there.
  static std::unique_ptr<QRVArray<T>> loadBasic(std::istream &in) {
    T initValue{};
    long count = 0;
    in >> initValue >> count;
    return loadElements(in, initValue, count);
  }

private:
  static std::unique_ptr<QRVArray<T>> loadElements(std::istream &in, T initValue, long count) {
    auto array = std::make_unique<QRVArray<T>>(initValue);
    for (T value{}; count > 0 && in >> value; --count) array->addAsLast(value);
    return array;
  }
};
