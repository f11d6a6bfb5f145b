// The values of some fields as one row of bytes, in the order of the fields: a number takes 8 bytes, and is the
// missing marker when there is none; a text takes 4, its stable index. So a row means something only to its own
// fields, for as long as they live.
#pragma once

#include <cstring>

#include "QRVCategoricalField.h"
#include "QRVNumericField.h"

class QRVRowLayout {
public:
  explicit QRVRowLayout(std::vector<QRVField *> fields = {}) : ivFields(std::move(fields)) {
    for (const QRVField *field : ivFields) ivSize += field->isNumeric() ? sizeof(double) : sizeof(int32_t);
  }
  size_t size() const { return ivSize; }

  void store(std::byte *row) const {
    for (QRVField *field : ivFields) {
      if (field->isNumeric())
        put(row, static_cast<QRVNumericField *>(field)->getValueOrMarker());
      else
        put(row, static_cast<QRVCategoricalField *>(field)->getStableIndex());
    }
  }

  void retrieve(const std::byte *row) const {
    for (QRVField *field : ivFields) {
      if (field->isNumeric())
        static_cast<QRVNumericField *>(field)->setValueAndValidate(take<double>(row));
      else
        static_cast<QRVCategoricalField *>(field)->setValueByStableIndex(take<int32_t>(row));
    }
  }

private:
  template <class Value>
  static void put(std::byte *&place, Value value) {
    std::memcpy(place, &value, sizeof value);
    place += sizeof value;
  }
  template <class Value>
  static Value take(const std::byte *&place) {
    Value value;
    std::memcpy(&value, place, sizeof value);
    place += sizeof value;
    return value;
  }

  std::vector<QRVField *> ivFields;
  size_t ivSize = 0;
};
