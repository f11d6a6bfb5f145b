// A signature tells which fields a function or predicate takes: for each argument a cardinality, and texts, numbers
// or both. Its last element also holds for all further arguments.
#pragma once

#include "QRVField.h"

class QRVExtendedFieldType;
using QRVSignature = std::vector<QRVExtendedFieldType>;
using QRVArgumentList = std::span<QRVField *const>;

class QRV_EXPORT QRVExtendedFieldType {
public:
  static constexpr long AnyCount = 0;  // of arguments

  // QRV_OTHER_DATA admits texts and numbers.
  constexpr explicit QRVExtendedFieldType(QRV_Cardinality cardinality,
                                          QRV_FieldDataType type = QRV_OTHER_DATA)
      : ivCardinality(cardinality), ivType(type) {}
  static QRVSignature signature(QRV_Cardinality cardinality, QRV_FieldDataType type = QRV_OTHER_DATA) {
    return {QRVExtendedFieldType(cardinality, type)};
  }

  bool checkCardinality(QRV_Cardinality cardinality) const { return cardinality == ivCardinality; }
  bool checkType(QRV_FieldDataType type) const {
    return type != QRV_OTHER_DATA && (ivType == QRV_OTHER_DATA || ivType == type);
  }
  const char *cardinalityName() const;
  const char *fieldTypeNames() const;

  // -2 when the arguments do not fit, which has been raised under the name. An empty signature admits all.
  static short checkSignature(const QRVString &name, QRVArgumentList arguments, const QRVSignature &signature,
                              long expectedCount);

private:
  QRV_Cardinality ivCardinality;
  QRV_FieldDataType ivType;
};
