// A value mapping gives a number for each pair of categories: how similar they are, or what it costs to take
// one for the other. It comes from a table, or from a matrix in the task itself.
#pragma once

#include "QRVDataInput.h"

class QRV_EXPORT QRVDValueMapping {
public:
  // With a negative rc the source lacks one of the fields, which has been raised; the mapping can only be
  // destroyed then.
  QRVDValueMapping(short &rc, std::unique_ptr<QRVDataSourceInput> source, QRVDataInput::Names argumentNames,
                   const QRVString &valueName);

  const QRVString &getName() const { return ivSource->getName(); }
  QRVDataSourceInput &getSource() const { return *ivSource; }
  const std::vector<QRVField *> &getArgumentFields() const { return ivArgumentFields; }
  const QRVField &getValueField() const { return *ivValueField; }

  // Calls take(row, column, number) with two texts and a double for each record that has all three. A pair
  // may come again; its last number counts. Returns -2 when the mapping has not two arguments, or its source
  // cannot be read to its end.
  template <class Take>
  short forEachPair(Take take) const {
    if (ivArgumentFields.size() != 2) return -2;
    const QRVField &row = *ivArgumentFields[0], &column = *ivArgumentFields[1], &number = *ivValueField;
    return ivSource->forEachRecord([&] {
      if (row.isValidValue() && column.isValidValue() && number.isValidValue())
        take(row.getStringValue(), column.getStringValue(), number.getRealValue());
    });
  }

private:
  std::unique_ptr<QRVDataSourceInput> ivSource;
  std::vector<QRVField *> ivArgumentFields;
  const QRVField *ivValueField = nullptr;
};
