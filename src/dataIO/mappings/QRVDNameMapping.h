// A name mapping tells what people call the values of a field: "1" is "married". It is a table with a value
// in one column and its name in another.
#pragma once

#include "QRVDataInput.h"

class QRVDNameMapping {
public:
  // The source has two fields: the value, then its name.
  explicit QRVDNameMapping(std::unique_ptr<QRVDataSourceInput> source) : ivSource(std::move(source)) {}

  const QRVString &getName() const { return ivSource->getName(); }

  // Calls take(value, name) with two texts for each record that has both. A value may come again; its last
  // name counts. Returns -2 when the table cannot be read to its end.
  template <class Take>
  short forEachName(Take take) const {
    const QRVField &value = *ivSource->getFields()[0], &name = *ivSource->getFields()[1];
    return ivSource->forEachRecord([&] {
      if (value.isValidValue() && name.isValidValue()) take(value.getStringValue(), name.getStringValue());
    });
  }

private:
  std::unique_ptr<QRVDataSourceInput> ivSource;
};
