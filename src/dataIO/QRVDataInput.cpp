/*
 * Finds fields by name and kind, and controls the reading of records from a data source. The
 * lookups all filter the one list ivFields, and the variants differ only in how they hand over
 * what they find. For records, getNextRecord either goes straight to getNextRecord2 or, once there
 * are computed fields, a filter or a maximum, through readChosenRecord. ivState decides whether
 * reading, rewinding and closing are possible, and ivRecordNumber counts the records delivered
 * since the last open or rewind.
 */
#include "QRVDataInput.h"

#include <algorithm>

#include "QRVDMessages.h"
#include "QRVMessages.h"

// ---- Fields -----------------------------------------------------------------------------------------------

namespace {

// The kinds of fields that are asked for.
using Kind = bool (*)(const QRVField &);
bool isNumeric(const QRVField &field) {
  return field.isNumeric();
}
bool isContinuous(const QRVField &field) {
  return field.getFieldType() == QRV_CONTINUOUS;
}
bool isDiscreteNumeric(const QRVField &field) {
  return isNumeric(field) && !isContinuous(field);
}
// All that is not numeric, so each field is exactly one of continuous, discrete numeric and
// categorical.
bool isCategorical(const QRVField &field) {
  return !isNumeric(field);
}
bool isBinary(const QRVField &field) {
  return field.getFieldType() == QRV_BINARY;
}

// The cast is not checked, so the kind has to guarantee the class: the numeric kinds go with
// QRVNumericField, the categorical and binary ones with QRVCategoricalField. Of several fields
// with the same name and kind, the first in the list is found.
template <class Field>
Field *first(const std::vector<QRVField *> &fields, Kind isOfKind, const QRVString &name) {
  for (QRVField *field : fields)
    if (isOfKind(*field) && field->getName() == name) return static_cast<Field *>(field);
  return nullptr;
}

// False when there is none.
template <class Field>
bool handOver(Field *&field, Field *found) {
  field = found;
  return found != nullptr;
}

template <class Field>
std::vector<Field *> all(const std::vector<QRVField *> &fields, Kind isOfKind) {
  std::vector<Field *> found;
  for (QRVField *field : fields)
    if (isOfKind(*field)) found.push_back(static_cast<Field *>(field));
  return found;
}

// Names without a field of this kind are passed over silently, so the result may be shorter than
// the names, and its positions need not match theirs. A name given twice yields its field twice.
template <class Field>
std::vector<Field *> named(const QRVDataInput &input, Field *(QRVDataInput::*find)(const QRVString &) const,
                           const QRVDataInput::Names &names) {
  std::vector<Field *> found;
  for (const QRVString &name : names)
    if (Field *field = (input.*find)(name)) found.push_back(field);
  return found;
}

}  // namespace

// A numeric field hides a categorical one of the same name, even if that comes earlier in the
// list.
QRVField *QRVDataInput::findField(const QRVString &name) const {
  if (QRVField *field = findNumField(name)) return field;
  return findDiscrNonNumField(name);
}

QRVField *QRVDataInput::findDiscrField(const QRVString &name) const {
  if (QRVField *field = findDiscrNumField(name)) return field;
  return findDiscrNonNumField(name);
}

QRVNumericField *QRVDataInput::findNumField(const QRVString &name) const {
  return first<QRVNumericField>(ivFields, isNumeric, name);
}

QRVNumericField *QRVDataInput::findContField(const QRVString &name) const {
  return first<QRVNumericField>(ivFields, isContinuous, name);
}

QRVNumericField *QRVDataInput::findDiscrNumField(const QRVString &name) const {
  return first<QRVNumericField>(ivFields, isDiscreteNumeric, name);
}

QRVCategoricalField *QRVDataInput::findDiscrNonNumField(const QRVString &name) const {
  return first<QRVCategoricalField>(ivFields, isCategorical, name);
}

// Like the other variants with a bool, this overwrites the caller's pointer with null when nothing
// is found, so no old value survives.
bool QRVDataInput::getField(const QRVString &name, QRVField *&field) const {
  return handOver(field, findField(name));
}

bool QRVDataInput::getDiscreteField(const QRVString &name, QRVField *&field) const {
  return handOver(field, findDiscrField(name));
}

bool QRVDataInput::getNumericField(const QRVString &name, QRVNumericField *&field) const {
  return handOver(field, findNumField(name));
}

bool QRVDataInput::getContinuousField(const QRVString &name, QRVNumericField *&field) const {
  return handOver(field, findContField(name));
}

bool QRVDataInput::getDiscreteNumericField(const QRVString &name, QRVNumericField *&field) const {
  return handOver(field, findDiscrNumField(name));
}

bool QRVDataInput::getDiscreteNonNumericField(const QRVString &name, QRVCategoricalField *&field) const {
  return handOver(field, findDiscrNonNumField(name));
}

bool QRVDataInput::getField(const QRVString &name, QRVNumericField *&continuous, QRVField *&discrete) const {
  // Has to be cleared here, because getDiscreteField does not run when a continuous field is
  // found. So exactly one pointer is set on success and none on failure.
  discrete = nullptr;
  return getContinuousField(name, continuous) || getDiscreteField(name, discrete);
}

bool QRVDataInput::getField(const QRVString &name, QRVNumericField *&continuous, QRVNumericField *&discrete,
                            QRVCategoricalField *&categorical) const {
  discrete = nullptr;
  categorical = nullptr;
  return getContinuousField(name, continuous) || getDiscreteField(name, discrete, categorical);
}

bool QRVDataInput::getDiscreteField(const QRVString &name, QRVNumericField *&numeric,
                                    QRVCategoricalField *&categorical) const {
  // Only this one needs clearing, as the first lookup writes numeric in any case.
  categorical = nullptr;
  return getDiscreteNumericField(name, numeric) || getDiscreteNonNumericField(name, categorical);
}

std::vector<QRVNumericField *> QRVDataInput::getNumericFields() const {
  return all<QRVNumericField>(ivFields, isNumeric);
}

std::vector<QRVNumericField *> QRVDataInput::getContinuousFields() const {
  return all<QRVNumericField>(ivFields, isContinuous);
}

std::vector<QRVNumericField *> QRVDataInput::getDiscreteNumericFields() const {
  return all<QRVNumericField>(ivFields, isDiscreteNumeric);
}

std::vector<QRVCategoricalField *> QRVDataInput::getCategoricalFields() const {
  return all<QRVCategoricalField>(ivFields, isCategorical);
}

std::vector<QRVCategoricalField *> QRVDataInput::getBinaryFields() const {
  return all<QRVCategoricalField>(ivFields, isBinary);
}

std::vector<QRVField *> QRVDataInput::getMultiValuedFields() const {
  return all<QRVField>(ivFields,
                       [](const QRVField &field) { return field.getCardinality() == QRV_MULTIPLE; });
}

// The categorical fields come first and the discrete numeric ones after them, so the order is not
// that of ivFields.
std::vector<QRVField *> QRVDataInput::getDiscreteFields() const {
  std::vector<QRVField *> fields = all<QRVField>(ivFields, isCategorical);
  for (QRVField *field : getDiscreteNumericFields()) fields.push_back(field);
  return fields;
}

std::vector<QRVField *> QRVDataInput::getFields(const Names &names) const {
  return named(*this, &QRVDataInput::findField, names);
}

std::vector<QRVField *> QRVDataInput::getDiscreteFields(const Names &names) const {
  return named(*this, &QRVDataInput::findDiscrField, names);
}

std::vector<QRVNumericField *> QRVDataInput::getNumericFields(const Names &names) const {
  return named(*this, &QRVDataInput::findNumField, names);
}

std::vector<QRVNumericField *> QRVDataInput::getContinuousFields(const Names &names) const {
  return named(*this, &QRVDataInput::findContField, names);
}

std::vector<QRVNumericField *> QRVDataInput::getDiscreteNumericFields(const Names &names) const {
  return named(*this, &QRVDataInput::findDiscrNumField, names);
}

std::vector<QRVCategoricalField *> QRVDataInput::getDiscreteNonNumericFields(const Names &names) const {
  return named(*this, &QRVDataInput::findDiscrNonNumField, names);
}

void QRVDataInput::allValuesAreValid(bool areValid) {
  for (QRVField *field : ivFields) field->allValuesAreValid(areValid);
}

// ---- Data sources -----------------------------------------------------------------------------------------

std::vector<QRVField *> QRVDataSourceInput::bindFields(const Names &names) const {
  // The result has one entry for each name, in the same order, unlike that of getFields.
  std::vector<QRVField *> bound;
  for (const QRVString &name : names) {
    // A field is bound only once, so that columns of the same name can be told apart: for the
    // names A, A and the fields A, B, A, the first and the third are bound.
    const auto found = std::ranges::find_if(ivFields, [&](const QRVField *field) {
      return field->getName() == name && std::ranges::find(bound, field) == bound.end();
    });
    // The search goes on after a refusal, so each missing name is reported. Its null keeps the
    // positions right, and the caller has to look for it.
    if (found == ivFields.end()) qrvRefuse(msg::noFieldInDataSource, {ivName, name});
    bound.push_back(found == ivFields.end() ? nullptr : *found);
  }
  return bound;
}

void QRVDataSourceInput::addComputedField(std::unique_ptr<QRVField> field) {
  if (!field) return;
  // Asked before the field is moved away. One such field is enough to make all computed fields
  // hear of rejected records.
  ivHasNonLocalField |= field->nonLocalCompField();
  ivComputedFields.push_back(&addField(std::move(field)));
  // Without this, getNextRecord would take the short way, on which nothing is computed.
  ivIsPlain = false;
}

QRVField *QRVDataSourceInput::findComputedField(const QRVString &name) const {
  const auto found = std::ranges::find(ivComputedFields, name, &QRVField::getName);
  return found == ivComputedFields.end() ? nullptr : *found;
}

void QRVDataSourceInput::updateComputedFields(QRV_ComputationState state) {
  for (QRVField *field : ivComputedFields) field->updateComputedValue(state);
}

void QRVDataSourceInput::setRecordFilter(std::unique_ptr<QRVRecordCondition> filter) {
  ivRecordFilter = std::move(filter);
  // Taking a filter away leaves ivIsPlain as it is; the longer way then delivers the same records.
  if (ivRecordFilter) ivIsPlain = false;
}

// A negative maximum means no limit, and 0 means that no record is delivered at all.
void QRVDataSourceInput::setMaxNbRecords(long maximum) {
  ivMaxNbRecords = maximum;
  if (maximum >= 0) ivIsPlain = false;
}

short QRVDataSourceInput::open() {
  // Starts the count again, and the computed fields begin anew before the source itself is opened.
  ivRecordNumber = 0;
  updateComputedFields(QRV_COMPUTE_OPEN);
  return open2();
}

bool QRVDataSourceInput::getNextRecord() {
  if (ivState != OPEN || !(ivIsPlain ? getNextRecord2() : readChosenRecord())) return false;
  // Records that the filter rejects are not counted, so the maximum applies to those delivered.
  ++ivRecordNumber;
  return true;
}

bool QRVDataSourceInput::endsAtMaximum() {
  if (ivMaxNbRecords < 0 || ivRecordNumber < ivMaxNbRecords) return false;
  // Later reads then fail at the test of the state, while rewind and close still work. With a
  // maximum of 100, it is the 101st call that gets here.
  ivState = END_OF_DATA;
  return true;
}

bool QRVDataSourceInput::readChosenRecord() {
  if (endsAtMaximum()) return false;
  while (getNextRecord2()) {
    // Comes before the filter, so that its conditions meet the computed values of this record and
    // not those of the one before.
    updateComputedFields(QRV_COMPUTE_RECORD);
    if (checkFilterConditions()) return true;
    // By now the computed fields have taken in a record that will not be delivered. When one of
    // them is non-local, all are told of the rejection; otherwise the call is spared.
    if (ivHasNonLocalField) updateComputedFields(QRV_COMPUTE_REJECTED);
  }
  return false;
}

bool QRVDataSourceInput::skipRecord(long count) {
  if (ivState != OPEN) return false;
  if (count < 1) return true;
  if (endsAtMaximum()) return false;
  // On this way count means records that pass the filter, and getNextRecord has already added them
  // to ivRecordNumber. With count 3 and only two such records left, both are used up and the
  // answer is false.
  if (ivRecordFilter || ivHasNonLocalField) {  // they have to see each record
    while (count > 0 && getNextRecord()) --count;
    return count == 0;
  }
  // No computed field is updated for the records skipped here. If the skip fails, ivRecordNumber
  // stays as it was.
  if (!skipRecord2(count)) return false;
  ivRecordNumber += count;
  return true;
}

// Also possible at the end of the data, including an end set by the maximum. As the count starts
// at 0 again, the maximum holds for each pass and not for all together.
short QRVDataSourceInput::rewind() {
  if (ivState != OPEN && ivState != END_OF_DATA) return qrvRefuse(msg::closedInputNotRewound, {ivName});
  ivRecordNumber = 0;
  updateComputedFields(QRV_COMPUTE_REWIND);
  return rewind2();
}

void QRVDataSourceInput::close() {
  // Closing twice does nothing, so the computed fields hear of it once for each opening.
  if (ivState != OPEN && ivState != END_OF_DATA) return;
  // Before close2, while the source is still open.
  updateComputedFields(QRV_COMPUTE_CLOSE);
  close2();
  ivState = CLOSED;
}

QRVInputFilter::QRVInputFilter(QRVDataInput &input) : ivInput(input) {
  ivFields = input.getFields();
  // Numeric fields move to the front, and within both groups the order of the input is kept. Only
  // this list is rearranged; the fields in it are those of the input itself, not copies.
  std::ranges::stable_partition(ivFields, &QRVField::isNumeric);
}
