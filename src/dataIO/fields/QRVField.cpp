#include "QRVField.h"

#include <algorithm>

#include "QRVDNameMapping.h"
#include "QRVMsg.h"
#include "QRVNumber.h"

void QRVField::setAlias(const QRVString &alias) {
  ivAlias.reset();
  if (alias != ivName) ivAlias = alias;
}

long QRVField::getNbValues() const {
  if (!ivValues) return -1;
  return ivMaxNbExceeded ? ivMaxNbOfDiscreteValues : ivValues->numberOfValues();
}

long QRVField::lookupValue(const QRVString &text) const {
  int canBeValue = true;
  if (isNumeric()) text.asRealC(canBeValue);
  const long index = ivValues && canBeValue ? ivValues->lookup(text.view()) : UnknownValue;
  return index < getNbValues() ? index : UnknownValue;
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
  std::vector<QRVString> names = getAllStringValues();
  const auto pass = ivNameMapping->forEachName([&](const QRVString &value, const QRVString &name) {
    const long index = ivValues->lookup(value.view());
    if (index >= 0 && index < std::ssize(names)) names[index] = name;
  });
  if (pass != QRVDataInput::Pass::COMPLETE) {
    QRVMsg::exception(QRV_WARNING, QRV_DATA_ACCESS, 2028,
                      {ivNameMapping->getName(), ivNameMapping->getName()});
    names.clear();
  }
  ivMappedDescriptions = std::move(names);
  return ivMappedDescriptions;
}

std::optional<QRVString> QRVField::getDescriptionOfIndex(long index) const {
  if (index < 0 || index >= getNbValues()) return std::nullopt;
  const std::vector<QRVString> &known = descriptions();
  if (index < std::ssize(known)) return known[index];
  return isNumeric() ? qrvRealToStringC(ivValues->originalReal(index)) : ivValues->original(index);
}

std::vector<QRVString> QRVField::getAllDescriptionsOnly() const {
  const std::vector<QRVString> &known = descriptions();
  if (known.empty()) return {};
  std::vector<QRVString> all = getAllStringValues();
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

bool QRVField::updateDiscrStatistics() {
  const bool isOneTooMany = getIndexValue() >= ivMaxNbOfDiscreteValues;
  if (isOneTooMany && ivFieldType != QRV_NUMERIC) {
    QRVMsg::exception(QRV_WARNING, QRV_DATA_ACCESS, 2700, {ivName, ivMaxNbOfDiscreteValues});
    ivMaxNbExceeded = true;  // from here on, new values are out of range
    ivIndex = UnknownValue;
  }
  ivDiscrStatistics->update(ivIndex, ivValid);
  if (!isOneTooMany || ivFieldType != QRV_NUMERIC) return false;
  forceContinuous();
  return true;
}

void QRVField::completeDiscrStatistics() {
  ivDiscrStatistics->complete = true;
  if (ivFieldType == QRV_NUMERIC) ivFieldType = QRV_DISCRETE_NUMERIC;
  closeValueRange();
}

short QRVField::setStatistics(const QRVDiscreteStatistics &statistics) {
  const long nbValues = ivValues ? ivValues->numberOfValues() : 0,
             nbFrequencies = std::ssize(statistics.frequencies);
  if (nbValues < nbFrequencies)
    return QRVMsg::exception(QRV_ERROR, QRV_DATA_ACCESS, 2050, {ivName, nbValues, nbFrequencies});
  ivDiscrStatistics = std::make_unique<QRVDiscreteStatistics>(statistics);
  return 0;
}

void QRVField::replaceValues(std::unique_ptr<QRVHashTable> values) {
  if (ivDiscrStatistics && ivValues) {
    std::vector<long> frequencies(values->numberOfValues());
    for (long i = 0; i < std::ssize(frequencies); ++i) {
      const long oldIndex =
          isNumeric() ? ivValues->lookup(values->originalReal(i)) : ivValues->lookup(values->original(i));
      if (oldIndex >= 0) frequencies[i] = ivDiscrStatistics->getFrequency(oldIndex);
    }
    ivDiscrStatistics->frequencies = std::move(frequencies);
  }
  if (getNbValues() > 0) ivGivenDescriptions.clear();  // they went by the old indexes
  ivMappedDescriptions.clear();
  ivValues = std::move(values);
  ivMaxNbOfDiscreteValues = std::max(ivMaxNbOfDiscreteValues, ivValues->numberOfValues());
  ivIndexCached = false;
  ivMaxNbExceeded = false;
  closeValueRange();
}
