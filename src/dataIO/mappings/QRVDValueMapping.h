// A value mapping gives a number for each pair of categories: how similar they are, or what it costs to take
// one for the other. It comes from a table, or from a matrix in the task itself.
#pragma once

#include "QRVDataInput.h"

class QRVDValueMapping {
public:
  // The source has three fields: the two categories, then the number.
  explicit QRVDValueMapping(std::unique_ptr<QRVDataSourceInput> source) : ivSource(std::move(source)) {}

  const QRVString &getName() const { return ivSource->getName(); }

  // Calls take(row, column, number) with two texts and a double for each record that has all three. A pair
  // may come again; its last number counts. Returns -2 when the source cannot be read to its end.
  template <class Take>
  short forEachPair(Take take) const {
    const std::vector<QRVField *> &fields = ivSource->getFields();
    const QRVField &row = *fields[0], &column = *fields[1], &number = *fields[2];
    return ivSource->forEachRecord([&] {
      if (row.isValidValue() && column.isValidValue() && number.isValidValue())
        take(row.getStringValue(), column.getStringValue(), number.getRealValue());
    });
  }

private:
  std::unique_ptr<QRVDataSourceInput> ivSource;
};
