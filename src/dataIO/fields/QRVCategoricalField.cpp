/*
 * Holds the current text of a column with its validity and a cached value index. The setters
 * differ in how they treat blanks, width and index; where they leave the index uncached, the next
 * getIndexValue looks the text up or adds it to ivValues. Stable indexes come from a second table
 * that neither the limit nor a closed range affects, and ivIndexMap leads from them to the value
 * indexes.
 */
#include "QRVCategoricalField.h"

#include <numeric>

#include "QRVNumber.h"

QRVCategoricalField::QRVCategoricalField(const QRVString &name, QRV_FieldType type,
                                         std::unique_ptr<QRVFieldDescr> descr)
    : QRVField(name, type, std::move(descr)) {
  setFieldType(type);
  ivValues = std::make_unique<QRVHashTable>(QRVHashTable::TEXTS);
}

QRVCategoricalField::QRVCategoricalField(const QRVString &name, long width, QRV_FieldType type)
    : QRVCategoricalField(name, type, std::make_unique<QRVOutputFieldDescr>(width)) {}

QRVCategoricalField::QRVCategoricalField(short &rc, QRVBuffer &in, const QRVString &name, QRV_FieldType type,
                                         std::unique_ptr<QRVFieldDescr> descr)
    : QRVCategoricalField(name, type, std::move(descr)) {
  rc = readParFormat(in);
}

std::unique_ptr<QRVCategoricalField> QRVCategoricalField::constant(std::string_view text) {
  auto field = std::make_unique<QRVCategoricalField>("", std::ssize(text), QRV_CATEGORICAL);
  // Without the table the index is UnknownValue. setStringValue, unlike setValue, keeps even a
  // blank constant valid.
  field->ivValues.reset();
  field->setStringValue(text);
  return field;
}

// ---- The current value ------------------------------------------------------------------------------------

void QRVCategoricalField::setValue(std::string_view text) {
  setStringValue(text);
  // Without a descriptor the width reads as 0, which would cut everything. Validity is judged
  // after the cut: at width 3, three blanks followed by abc leave only blanks, and the value is
  // missing.
  if (getFieldDescr() && std::ssize(text) > getFieldWidth())
    ivText.resize(QRVString(getValue()).upToBytes(getFieldWidth()).length());
  ivValid = !qrvIsNullOrOnlyBlanks(ivText);
}

void QRVCategoricalField::setValueN(std::string_view text, bool trimTrailingBlanks) {
  // The width follows the untrimmed text: at width 4, six letters and two blanks widen the field
  // to 8, so setValue has nothing to cut.
  if (getFieldDescr() && std::ssize(text) > getFieldWidth()) getFieldDescr()->setWidth(std::ssize(text));
  setValue(trimTrailingBlanks ? qrvRemoveTrailingBlanks(text) : text);
}

void QRVCategoricalField::setStringValue(std::string_view text) {
  ivText = text;
  ivValid = true;
  ivIndexCached = false;
}

// Nearly every text is among the values already. It is not blank then, and the look-up has given its index.
void QRVCategoricalField::setColumnValue(std::string_view text) {
  text = qrvRemoveTrailingBlanks(text);
  const long index = ivValues ? unlessTooMany(ivValues->lookup(text)) : UnknownValue;
  if (index == UnknownValue && qrvIsNullOrOnlyBlanks(text)) text = {};
  ivText = text;
  ivValid = true;
  ivIndex = index;
  // An unknown text stays uncached, so that getIndexValue can still add it while the range is
  // open.
  ivIndexCached = index != UnknownValue;
}

void QRVCategoricalField::setMissing() {
  ivText = ivReplacement ? ivReplacement->view() : std::string_view();
  ivValid = ivReplacement.has_value();
  ivIndexCached = false;
}

void QRVCategoricalField::setValueByIndex(long index) {
  ivValid = index >= 0 && index < getNbValues();
  ivText = ivValid ? std::string_view(*ivValues->original(index)) : std::string_view();
  // UnknownValue survives as the index although the value is missing; other indexes out of range
  // become MissingValue. With three values, 7 turns into -2, while -1 stays -1.
  ivIndex = ivValid || index == UnknownValue ? index : MissingValue;
  ivIndexCached = true;
}

long QRVCategoricalField::putValue(std::span<char> place, bool) const {
  return putText(place, isValidValue() ? getValue() : std::string_view());
}

double QRVCategoricalField::getRealValue() const {
  int ok;
  return qrvStringToRealC(ivText, ok);
}

long QRVCategoricalField::findIndex() const {
  return indexOf(std::string_view(ivText));
}

// ---- Stable indexes ---------------------------------------------------------------------------------------

int32_t QRVCategoricalField::getStableIndex() {
  // Only ivValid counts here: a missing value gets no stable index even while allValuesAreValid
  // holds.
  if (!ivValid) return MissingValue;
  if (!ivStableValues) ivStableValues = std::make_unique<QRVHashTable>(QRVHashTable::TEXTS);
  return static_cast<int32_t>(ivStableValues->convert(getValue()));
}

// A text is looked up until it has a value index; from then on the map knows that.
void QRVCategoricalField::setValueByStableIndex(int32_t stableIndex) {
  const std::string *text = ivStableValues ? ivStableValues->original(stableIndex) : nullptr;
  if (!text) return setValueByIndex(MissingValue);
  setStringValue(*text);
  if (!ivValues) return;
  if (stableIndex >= std::ssize(ivIndexMap))
    ivIndexMap.resize(ivStableValues->numberOfValues(), UnknownValue);
  long &index = ivIndexMap[stableIndex];
  if (index == UnknownValue) index = ivValues->lookup(*text);
  // The map keeps the raw index and the limit is applied at each use, since it may be exceeded
  // only later. At a limit of 100, a raw index of 120 then gives UnknownValue.
  ivIndex = unlessTooMany(index);
  ivIndexCached = index != UnknownValue;
}

std::optional<QRVString> QRVCategoricalField::getStringValueStable() {
  // Asking for the stable index also enters the text into the stable table.
  if (getStableIndex() == MissingValue) return std::nullopt;
  return getStringValue();
}

// ---- All values -------------------------------------------------------------------------------------------

std::optional<QRVString> QRVCategoricalField::getStringWithIndex(long index) const {
  if (index < 0 || index >= getNbValues()) return std::nullopt;
  return *ivValues->original(index);
}

QRVString QRVCategoricalField::getDescriptionOfValue(const QRVString &text) const {
  return ivValues ? getDescriptionOfIndex(ivValues->lookup(text.view())).value_or(text) : text;
}

std::vector<double> QRVCategoricalField::getAllRealValues() const {
  std::vector<double> indexes(std::max(0L, getNbValues()));
  std::iota(indexes.begin(), indexes.end(), 0);
  return indexes;
}

std::vector<QRVString> QRVCategoricalField::getAllStringValues() const {
  std::vector<QRVString> values;
  for (long i = 0; i < getNbValues(); ++i) values.emplace_back(*ivValues->original(i));
  return values;
}

void QRVCategoricalField::setValueRange(const std::vector<QRVString> &values) {
  auto range = std::make_unique<QRVHashTable>(QRVHashTable::TEXTS);
  // Repeated values share their first index: b, a, b gives b the index 0 and a the index 1.
  for (const QRVString &value : values) range->convert(value.view());
  replaceValues(std::move(range));
}
