#include "QRVNumericField.h"

#include <algorithm>

#include "QRVMsg.h"
#include "QRVNumber.h"

QRVNumericField::QRVNumericField(const QRVString &name, QRV_FieldType type)
    : QRVField(name, qrvIsNumeric(type) ? type : QRV_NUMERIC) {
  if (type != QRV_CONTINUOUS) ivValues = std::make_unique<QRVHashTable>(QRVHashTable::NUMBERS);
}

void QRVNumericField::setMissing() {
  int ok = false;
  ivValue = ivReplacement ? ivReplacement->asRealC(ok) : 0;
  ivValid = ok && canHold(ivValue);
  ivIndexCached = false;
}

QRVString QRVNumericField::getStringValue() const {
  return qrvRealToStringC(getRealValue());
}

double QRVNumericField::onCycle(double value) const {
  const double position = std::fmod(value - ivCycleBegin, ivCycleLength);
  return ivCycleBegin + position + (position < 0 ? ivCycleLength : 0);
}

long QRVNumericField::findIndex() const {
  return indexOf(getRealValue());
}

std::optional<double> QRVNumericField::getOutlierValueOfValue(double value) const {
  double lower = ivLowerLimit, upper = ivUpperLimit;
  if (ivContStatistics && !ivContStatistics->getLimits().empty()) {
    lower = ivContStatistics->getLimits().front();
    upper = ivContStatistics->getLimits().back();
  }
  if (!(lower < upper) || (lower <= value && value <= upper)) return value;
  if (ivOutlierTreatment == QRV_AS_MISSING) return std::nullopt;
  return ivOutlierTreatment == QRV_AS_EXTREME ? std::clamp(value, lower, upper) : value;
}

std::vector<double> QRVNumericField::getAllRealValues() const {
  std::vector<double> values;
  for (long i = 0; i < getNbValues(); ++i) values.push_back(ivValues->originalReal(i));
  return values;
}

std::vector<QRVString> QRVNumericField::getAllStringValues() const {
  std::vector<QRVString> texts;
  for (const double value : getAllRealValues()) texts.push_back(qrvRealToStringC(value));
  return texts;
}

void QRVNumericField::setValueRange(const std::vector<double> &values) {
  auto range = std::make_unique<QRVHashTable>(QRVHashTable::NUMBERS);
  for (const double value : values) range->convert(value);
  replaceValues(std::move(range));
}

void QRVNumericField::setLimits(double lower, double upper) {
  if (lower > upper) {
    QRVMsg::exception(QRV_ERROR, QRV_DATA_ACCESS, 1293,
                      {ivName, qrvRealToStringC(lower), qrvRealToStringC(upper)});
    lower = upper = 0;
  }
  ivLowerLimit = lower;
  ivUpperLimit = upper;
}

short QRVNumericField::setCycle(double begin, double length) {
  if (!(length > 0)) return QRV_ERROR;
  ivCycleBegin = begin;
  ivCycleLength = length;
  return 0;
}

void QRVNumericField::initContStatistics() {
  ivContStatistics = std::make_unique<QRVContinuousStatistics>(
      QRVBucketLayout{.lowestLimit = ivLowerLimit, .highestLimit = ivUpperLimit});
}

void QRVNumericField::updateContStatistics() {
  ivContStatistics->update(getRealValue(), ivValid);
}

void QRVNumericField::completeContStatistics() {
  ivContStatistics->complete();
}

bool QRVNumericField::secondPassNeeded() const {
  return ivFieldType == QRV_CONTINUOUS && (!ivContStatistics || ivContStatistics->isSecondPassNeeded());
}

void QRVNumericField::updateContStatistics2() {
  ivContStatistics->update2(getRealValue(), ivValid);
}

void QRVNumericField::completeContStatistics2() {
  ivContStatistics->complete2();
}

void QRVNumericField::setStatistics(const QRVContinuousStatistics &statistics) {
  ivContStatistics = std::make_unique<QRVContinuousStatistics>(statistics);
}

void QRVNumericField::forceContinuous() {
  ivFieldType = QRV_CONTINUOUS;
  ivIndexCached = false;
  if (const auto counted = std::move(ivDiscrStatistics)) {
    QRVBucketLayout layout = {.lowestLimit = ivLowerLimit, .highestLimit = ivUpperLimit};
    // Three standard deviations around the mean hold nearly all values.
    if (!hasLimits()) layout = {.unit = QRV_NICE_STAND_DEV, .lowestLimit = -3, .highestLimit = 3};
    ivContStatistics = std::make_unique<QRVContinuousStatistics>(layout);
    ivContStatistics->startWith(getAllRealValues(), counted->frequencies);
    if (counted->outOfRange > 0)
      QRVMsg::exception(QRV_WARNING, QRV_DATA_ACCESS, 2091, {ivName, counted->outOfRange});
    ivContStatistics->update(0, false, counted->outOfRange + counted->missing());
    if (counted->complete) ivContStatistics->complete2();  // no other values will come
  }
  ivValues.reset();
}

std::optional<QRVNumericField::Summary> QRVNumericField::numericStats() const {
  if (const QRVContinuousStatistics *statistics = ivContStatistics.get()) {
    if (ivCycleLength > 0) return std::nullopt;
    return Summary{statistics->getNbValidValues(), statistics->getMean(), statistics->getVariance(),
                   statistics->getMinimum(), statistics->getMaximum()};
  }
  if (!ivValues || !ivDiscrStatistics) return std::nullopt;

  const std::vector<double> values = getAllRealValues();
  const long mode = ivDiscrStatistics->getMode();
  const double origin = mode < 0 ? 0 : values[mode];
  Summary summary;
  double sum = 0, squares = 0;  // of the distances from the most frequent value
  for (size_t i = 0; i < ivDiscrStatistics->frequencies.size(); ++i) {
    const long frequency = ivDiscrStatistics->frequencies[i];
    const double value = values[i];
    summary.minimum = i == 0 ? value : std::min(summary.minimum, value);
    summary.maximum = i == 0 ? value : std::max(summary.maximum, value);
    double distance = value - origin;
    if (ivCycleLength > 0) distance -= ivCycleLength * std::round(distance / ivCycleLength);
    summary.count += frequency;
    sum += distance * frequency;
    squares += distance * distance * frequency;
  }
  if (summary.count > 0) summary.mean = origin + sum / summary.count;
  if (summary.count > 1)
    summary.variance = std::max(0.0, (squares - sum / summary.count * sum) / (summary.count - 1));
  return summary;
}
