/*
 * Keeps the table of a column's values and what goes by its indexes: descriptions, frequencies,
 * the cached index and the map of stable indexes. A statistics pass runs from init through one
 * update per record to complete; meanwhile getIndexValue adds new values to the table until the
 * limit is exceeded or the range is closed. When the table is exchanged here, takeValues drops
 * what was tied to the old indexes.
 */
#include "QRVField.h"

#include <algorithm>

#include "QRVDMessages.h"
#include "QRVDNameMapping.h"
#include "QRVMessages.h"
#include "QRVNumber.h"
#include "QRVNumericField.h"

void QRVField::setAlias(const QRVString &alias) {
  ivAlias.reset();
  if (alias != ivName) ivAlias = alias;
}

void QRVField::setFieldDescr(std::unique_ptr<QRVFieldDescr> descr) {
  ivFieldDescr = std::move(descr);
  // compute casts the descriptor to a QRVComputation while ivIsComputed holds, so the flag must go
  // together with the old descriptor.
  ivIsComputed = ivIsNonLocal = false;
}

// ---- The current value ------------------------------------------------------------------------------------

long QRVField::getIndexValue(const QRVField &other) const {
  if (!ivValues || !other.isValidValue()) return MissingValue;
  return unlessTooMany(isNumeric() ? ivValues->lookup(other.getRealValue())
                                   : ivValues->lookup(other.getStringValue().view()));
}

long QRVField::putText(std::span<char> place, std::string_view text) const {
  place = place.first(std::clamp(getFieldWidth(), 0L, std::ssize(place)));
  // A text that is too long is blanked, not cut. Given enough room, abc at width 6 becomes three
  // letters and three blanks, and at width 2 just two blanks.
  if (text.size() > place.size()) text = {};
  std::fill(std::ranges::copy(text, place.begin()).out, place.end(), ' ');
  return std::ssize(place);
}

// ---- All values -------------------------------------------------------------------------------------------

long QRVField::getNbValues() const {
  if (!ivValues) return -1;
  // The table can hold more than the limit, because the value that exceeds it is added before that
  // is noticed: 101 entries at a limit of 100 count as 100.
  return ivMaxNbExceeded ? std::min(ivMaxNbOfDiscreteValues, ivValues->numberOfValues())
                         : ivValues->numberOfValues();
}

long QRVField::lookupValue(const QRVString &text) const {
  int canBeValue = true;
  if (isNumeric()) text.asRealC(canBeValue);
  return ivValues && canBeValue ? unlessTooMany(ivValues->lookup(text.view())) : UnknownValue;
}

void QRVField::takeValues(std::unique_ptr<QRVHashTable> values) {
  // This asks the old table, so it must come before the move. Descriptions that were given before
  // there were any values stay, for the values to come.
  if (getNbValues() > 0) ivGivenDescriptions.clear();  // they went by the old indexes
  ivMappedDescriptions.clear();
  ivIndexMap.clear();
  ivIndexCached = false;
  ivValues = std::move(values);
}

void QRVField::updateHashTable(const QRVHashTable &table) {
  if (&table == ivValues.get()) return;
  auto values = std::make_unique<QRVHashTable>(isNumeric() ? QRVHashTable::NUMBERS : QRVHashTable::TEXTS);
  for (long i = 0; i < table.numberOfValues(); ++i) values->convert(table, i);
  takeValues(std::move(values));
}

void QRVField::replaceValues(std::unique_ptr<QRVHashTable> values) {
  // The frequencies are rearranged while the old table can still be asked. If a was counted 5
  // times and b 3 times, the new range b, a gets 3 and 5.
  if (ivDiscrStatistics && ivValues) {
    std::vector<long> frequencies(values->numberOfValues());
    for (long i = 0; i < std::ssize(frequencies); ++i)
      frequencies[i] = ivDiscrStatistics->getFrequency(ivValues->lookup(*values, i));
    ivDiscrStatistics->frequencies = std::move(frequencies);
  }
  takeValues(std::move(values));
  // Raising the limit lets all the new values have an index: 150 of them lift a limit of 100 to
  // 150.
  ivMaxNbOfDiscreteValues = std::max(ivMaxNbOfDiscreteValues, ivValues->numberOfValues());
  ivMaxNbExceeded = false;
  closeValueRange();
}

// ---- Descriptions -----------------------------------------------------------------------------------------

void QRVField::setNameMapping(const QRVDNameMapping *mapping) {
  ivNameMapping = mapping;
  ivMappedDescriptions.clear();
}

void QRVField::setDescriptions(std::vector<QRVString> descriptions) {
  ivGivenDescriptions = std::move(descriptions);
}

// The name mapping is read again when the field has met new values, and after a failure.
const std::vector<QRVString> &QRVField::descriptions() const {
  if (!ivGivenDescriptions.empty() || !ivNameMapping || !ivValues) return ivGivenDescriptions;
  if (std::ssize(ivMappedDescriptions) == getNbValues()) return ivMappedDescriptions;
  // Values that the mapping does not name keep their own text; names for values without an index
  // are passed over.
  std::vector<QRVString> names = getAllStringValues();
  const auto pass = ivNameMapping->forEachName([&](const QRVString &value, const QRVString &name) {
    const long index = ivValues->lookup(value.view());
    if (index >= 0 && index < std::ssize(names)) names[index] = name;
  });
  if (pass != QRVDataInput::Pass::COMPLETE) {
    qrvWarn(msg::nameMappingNotOpened, {ivNameMapping->getName(), ivNameMapping->getName()});
    names.clear();
  }
  ivMappedDescriptions = std::move(names);
  return ivMappedDescriptions;
}

std::optional<QRVString> QRVField::getDescriptionOfIndex(long index) const {
  if (index < 0 || index >= getNbValues()) return std::nullopt;
  const std::vector<QRVString> &known = descriptions();
  if (index < std::ssize(known)) return known[index];
  return isNumeric() ? qrvRealToStringC(*ivValues->originalReal(index)) : *ivValues->original(index);
}

std::vector<QRVString> QRVField::getAllDescriptionsOnly() const {
  const std::vector<QRVString> &known = descriptions();
  if (known.empty()) return {};
  std::vector<QRVString> all = getAllStringValues();
  // With three values and two descriptions, the third value keeps its text; surplus descriptions
  // are left out.
  std::copy_n(known.begin(), std::min(known.size(), all.size()), all.begin());
  return all;
}

std::vector<QRVString> QRVField::getAllDescriptions() const {
  const std::vector<QRVString> all = getAllDescriptionsOnly();
  return all.empty() ? getAllStringValues() : all;
}

// ---- Frequencies ------------------------------------------------------------------------------------------

void QRVField::initDiscrStatistics() {
  ivDiscrStatistics = std::make_unique<QRVDiscreteStatistics>();
}

// From here on, new values are out of range.
void QRVField::exceedMaximum() {
  qrvWarn(msg::tooManyDifferentValues, {ivName, ivMaxNbOfDiscreteValues});
  ivMaxNbExceeded = true;
}

bool QRVField::updateDiscrStatistics() {
  // The call also fills ivIndex, under which the value is counted below. At a limit of 100, the
  // 101st value gets index 100 and is one too many.
  const bool isOneTooMany = getIndexValue() >= ivMaxNbOfDiscreteValues;
  if (isOneTooMany && ivFieldType != QRV_NUMERIC) {
    exceedMaximum();
    // The index was cached before exceedMaximum set its flag, so it has to be replaced here. Later
    // new values get UnknownValue from the look-up and raise no further warning.
    ivIndex = UnknownValue;
  }
  ivDiscrStatistics->update(ivIndex, isValidValue());
  if (!isOneTooMany || ivFieldType != QRV_NUMERIC) return false;
  static_cast<QRVNumericField *>(this)->forceContinuous();
  return true;
}

void QRVField::completeDiscrStatistics() {
  ivDiscrStatistics->complete = true;
  if (ivFieldType == QRV_NUMERIC) ivFieldType = QRV_DISCRETE_NUMERIC;
  closeValueRange();
}

short QRVField::checkHashTable(long nbFrequencies) const {
  // This counts the whole table, including values beyond the limit, whose frequencies
  // setStatistics can still move to outOfRange.
  const long nbValues = ivValues ? ivValues->numberOfValues() : 0;
  if (nbFrequencies <= nbValues) return 0;
  return qrvRefuse(msg::moreFrequenciesThanValues, {ivName, nbValues, nbFrequencies});
}

short QRVField::setStatistics(const QRVDiscreteStatistics &statistics) {
  if (&statistics == ivDiscrStatistics.get()) return 0;
  if (const short rc = checkHashTable(std::ssize(statistics.frequencies)); rc < 0) return rc;
  ivDiscrStatistics = std::make_unique<QRVDiscreteStatistics>(statistics);
  return 0;
}

short QRVField::setStatistics(std::vector<long> frequencies, long outOfRange, long total) {
  if (const short rc = checkHashTable(std::ssize(frequencies)); rc < 0) return rc;
  if (const long nbValues = std::max(0L, getNbValues());
      std::ssize(frequencies) > nbValues) {  // the others have no index
    // With 100 indexed values and 101 frequencies, the last one is added to outOfRange. The sum
    // has to be taken before the resize drops it.
    outOfRange = qrvSumOfCounts(std::span(frequencies).subspan(nbValues), outOfRange);
    frequencies.resize(nbValues);
  }
  initDiscrStatistics();
  return ivDiscrStatistics->set(std::move(frequencies), outOfRange, total, ivName);
}

short QRVField::checkSameName(const QRVField &other) const {
  return ivName == other.ivName ? 0 : qrvRefuse(msg::statisticsOfDifferentFields, {ivName, other.ivName});
}

short QRVField::mergeWith(const QRVField &other) {
  if (const short rc = checkSameName(other); rc < 0) return rc;
  if (!other.ivDiscrStatistics) return 0;
  if (!ivDiscrStatistics) initDiscrStatistics();
  // The copy keeps the added counts fixed when a field is merged with itself, as the updates below
  // would change them.
  const QRVDiscreteStatistics added = *other.ivDiscrStatistics;
  for (long i = 0; i < other.getNbValues(); ++i) {
    // New values are added even to a closed range, until the limit is exceeded. If a categorical
    // field holds 100 values at a limit of 100, the next new one gets index 100, raises the
    // warning and counts as out of range; from then on values are only looked up.
    long index = UnknownValue;
    if (ivValues)
      index = ivMaxNbExceeded ? ivValues->lookup(*other.ivValues, i) : ivValues->convert(*other.ivValues, i);
    if (index >= ivMaxNbOfDiscreteValues && ivFieldType == QRV_CATEGORICAL && !ivMaxNbExceeded)
      exceedMaximum();
    ivDiscrStatistics->update(unlessTooMany(index), true, added.getFrequency(i));
  }
  ivDiscrStatistics->update(UnknownValue, true, added.outOfRange);
  ivDiscrStatistics->update(MissingValue, false, added.missing());
  // The current value may have gained an index by the merge, or lost it to the limit.
  ivIndexCached = false;
  return 0;
}
