#include "QRVCategoricalField.h"

#include "QRVNumber.h"

QRVCategoricalField::QRVCategoricalField(const QRVString &name, QRV_FieldType type)
    : QRVField(name, type == QRV_BINARY ? QRV_BINARY : QRV_CATEGORICAL) {
  ivValues = std::make_unique<QRVHashTable>(QRVHashTable::TEXTS);
}

void QRVCategoricalField::setValue(std::string_view text) {
  setStringValue(text);
  ivValid = !qrvIsNullOrOnlyBlanks(text);
}

void QRVCategoricalField::setStringValue(std::string_view text) {
  ivText = text;
  ivValid = true;
  ivIndexCached = false;
}

void QRVCategoricalField::setMissing() {
  ivText = ivReplacement ? ivReplacement->view() : std::string_view();
  ivValid = ivReplacement.has_value();
  ivIndexCached = false;
}

double QRVCategoricalField::getRealValue() const {
  int ok;
  return qrvStringToRealC(ivText, ok);
}

long QRVCategoricalField::findIndex() const {
  return indexOf(std::string_view(ivText));
}

std::vector<QRVString> QRVCategoricalField::getAllStringValues() const {
  std::vector<QRVString> values;
  for (long i = 0; i < getNbValues(); ++i) values.emplace_back(ivValues->original(i));
  return values;
}

void QRVCategoricalField::setValueRange(const std::vector<QRVString> &values) {
  auto range = std::make_unique<QRVHashTable>(QRVHashTable::TEXTS);
  for (const QRVString &value : values) range->convert(value.view());
  replaceValues(std::move(range));
}
