#include "QRVDataInput.h"

#include <algorithm>

#include "QRVMsg.h"

namespace {

using Fields = std::vector<QRVField *>;
using Kind = bool (*)(const QRVField &);

bool isNumeric(const QRVField &field) {
  return field.isNumeric();
}
bool isCategorical(const QRVField &field) {
  return !field.isNumeric();
}
bool isContinuous(const QRVField &field) {
  return field.getFieldType() == QRV_CONTINUOUS;
}
bool isDiscreteNumeric(const QRVField &field) {
  return field.isNumeric() && !isContinuous(field);
}

// The fields of the first kind, then those of the next one.
template <class Field = QRVField>
std::vector<Field *> fieldsOf(const Fields &fields, std::initializer_list<Kind> kinds) {
  std::vector<Field *> found;
  for (const Kind isOfKind : kinds)
    for (QRVField *field : fields)
      if (isOfKind(*field)) found.push_back(static_cast<Field *>(field));
  return found;
}

// The field with this name; one of an earlier kind comes first.
QRVField *findNamed(const Fields &fields, const QRVString &name, std::initializer_list<Kind> kinds) {
  for (const Kind isOfKind : kinds)
    for (QRVField *field : fields)
      if (isOfKind(*field) && field->getName() == name) return field;
  return nullptr;
}

template <class Field = QRVField>
std::vector<Field *> fieldsNamed(const Fields &fields, std::span<const QRVString> names,
                                 std::initializer_list<Kind> kinds) {
  std::vector<Field *> found;
  for (const QRVString &name : names)
    if (QRVField *field = findNamed(fields, name, kinds)) found.push_back(static_cast<Field *>(field));
  return found;
}

}  // namespace

QRVField *QRVDataInput::findField(const QRVString &name) const {
  return findNamed(ivFields, name, {isNumeric, isCategorical});
}

std::vector<QRVNumericField *> QRVDataInput::getContinuousFields() const {
  return fieldsOf<QRVNumericField>(ivFields, {isContinuous});
}

std::vector<QRVField *> QRVDataInput::getDiscreteFields() const {
  return fieldsOf(ivFields, {isCategorical, isDiscreteNumeric});
}

std::vector<QRVNumericField *> QRVDataInput::getContinuousFields(std::span<const QRVString> names) const {
  return fieldsNamed<QRVNumericField>(ivFields, names, {isContinuous});
}

std::vector<QRVField *> QRVDataInput::getDiscreteFields(std::span<const QRVString> names) const {
  return fieldsNamed(ivFields, names, {isDiscreteNumeric, isCategorical});
}

std::vector<QRVNumericField *> QRVDataInput::getDiscreteNumericFields(
    std::span<const QRVString> names) const {
  return fieldsNamed<QRVNumericField>(ivFields, names, {isDiscreteNumeric});
}

std::vector<QRVCategoricalField *> QRVDataInput::getDiscreteNonNumericFields(
    std::span<const QRVString> names) const {
  return fieldsNamed<QRVCategoricalField>(ivFields, names, {isCategorical});
}

short QRVDataSourceInput::open() {
  ivRecordNumber = 0;
  return open2();
}

bool QRVDataSourceInput::getNextRecord() {
  if (ivState != OPEN || !getNextRecord2()) return false;
  ++ivRecordNumber;
  return true;
}

bool QRVDataSourceInput::skipRecord(long count) {
  if (ivState != OPEN) return false;
  if (count < 1) return true;
  if (!skipRecord2(count)) return false;
  ivRecordNumber += count;
  return true;
}

short QRVDataSourceInput::rewind() {
  if (ivState != OPEN && ivState != END_OF_DATA)
    return QRVMsg::exception(QRV_ERROR, QRV_DATA_ACCESS, 2049, {ivName});
  ivRecordNumber = 0;
  return rewind2();
}

void QRVDataSourceInput::close() {
  if (ivState != OPEN && ivState != END_OF_DATA) return;
  close2();
  ivState = CLOSED;
}

QRVInputFilter::QRVInputFilter(QRVDataInput &input) : ivInput(input) {
  ivFields = fieldsOf(input.getFields(), {isNumeric, isCategorical});
}
