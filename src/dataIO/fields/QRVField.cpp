#include "QRVField.h"

#include <algorithm>

#include "QRVDNameMapping.h"
#include "QRVMsg.h"

void QRVField::setAlias(const QRVString &alias) {
  ivAlias.reset();
  if (alias != ivName) ivAlias = alias;
}

long QRVField::getNbValues() const {
  if (!ivValues) return 0;
  return ivMaxNbExceeded ? ivMaxNbOfDiscreteValues : ivValues->numberOfValues();
}

std::vector<QRVString> QRVField::getAllDescriptions() const {
  if (!ivNameMapping) return {};
  std::vector<QRVString> descriptions = getAllStringValues();
  const short rc = ivNameMapping->forEachName([&](const QRVString &value, const QRVString &name) {
    const long index = ivValues ? ivValues->lookup(value.view()) : UnknownValue;
    if (index >= 0 && index < std::ssize(descriptions)) descriptions[index] = name;
  });
  if (rc >= 0) return descriptions;
  QRVMsg::exception(QRV_WARNING, QRV_DATA_ACCESS, 2028, {ivNameMapping->getName()});
  return {};
}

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
  ivValues = std::move(values);
  ivMaxNbOfDiscreteValues = std::max(ivMaxNbOfDiscreteValues, ivValues->numberOfValues());
  ivIndexCached = false;
  ivMaxNbExceeded = false;
  closeValueRange();
}
