#include "QRVSActiveField.h"

#include "QRVMsg.h"

namespace {

constexpr long cvManyValues = 1000;

void warn(int32_t message, const QRVInserts &inserts = {}) {
  QRVMsg::exception(QRV_WARNING, QRV_KERNEL, message, inserts);
}

double varianceOf(const QRVNumericField &field) {
  if (const QRVContinuousStatistics *statistics = field.getContStatistics()) return statistics->getVariance();
  const std::optional<QRVNumericField::Summary> summary = field.numericStats();
  return summary ? summary->variance : 0;
}

// What the task gives, or half the standard deviation.
double distanceUnitOf(const QRVNumericField &field, std::optional<double> scale) {
  if (scale) return *scale;
  const double unit = 0.5 * std::sqrt(varianceOf(field));
  if (unit > 0) return unit;
  warn(3106);
  return 0.001;
}

}  // namespace

QRVSActiveField::QRVSActiveField(const QRVFieldSettings &settings)
    : ivField(settings.field),
      ivWeight(settings.weight),
      ivValueWeighting(settings.valueWeighting),
      ivSimilarities(ivField->getNbValues()) {
  std::optional<double> scale = settings.similarityScale;
  if (scale && !(*scale > 0)) {
    warn(3107);
    scale.reset();
  }
  if (ivField->isNumeric()) {
    ivDistanceUnit = distanceUnitOf(static_cast<const QRVNumericField &>(*ivField), scale);
  } else if (scale) {
    warn(3108);
  }

  if (ivField->getFieldType() == QRV_CONTINUOUS) {
    layOutBuckets(static_cast<const QRVNumericField &>(*ivField));
    return;
  }
  const long nbValues = ivField->getNbValues();
  if (nbValues > cvManyValues) {
    warn(3146, {ivField->getName(), nbValues});
    if (QRVMsg *messaging = QRVMsg::getInstance())
      messaging->iupdateStatusMessage(3146, {ivField->getName(), nbValues});
  }
  ivRows.resize(nbValues);
  if (ivField->isNumeric()) compareNumbers(static_cast<const QRVNumericField &>(*ivField));
}

void QRVSActiveField::compareNumbers(const QRVNumericField &field) {
  std::vector<std::optional<double>> values;
  for (const double value : field.getAllRealValues()) values.push_back(field.getOutlierValueOfValue(value));
  for (size_t i = 0; i < values.size(); ++i) {
    ivRows[i].takesPart = values[i].has_value();
    for (size_t j = 0; j < i && values[i]; ++j) {
      if (!values[j]) continue;
      double distance = *values[i] - *values[j];
      if (field.getCycleLength() > 0) distance = std::remainder(distance, field.getCycleLength());
      ivSimilarities.setElement(i, j, calcSimilarity(distance, *ivDistanceUnit));
    }
  }
}

// Values beyond the limits of the histogram lie in the open buckets. These take part when outliers count as
// they are.
void QRVSActiveField::layOutBuckets(const QRVNumericField &field) {
  const QRVContinuousStatistics &statistics = *field.getContStatistics();
  const long last = statistics.getNbBuckets() + 1;
  ivIntegrals.emplace(*ivDistanceUnit);
  for (long i = 0; i <= last; ++i) {
    const QRVContinuousStatistics::Bucket bucket = statistics.getBucket(i);
    const double width = bucket.upperLimit - bucket.lowerLimit;
    const bool isOpen = i == 0 || i == last;
    ivRows.push_back({.takesPart = !isOpen || field.getOutlierTreatment() == QRV_AS_IS,
                      .density = width > 0 ? 1 / width : 0});
    if (i < last) ivLimits.push_back(bucket.upperLimit);
  }
}

short QRVSActiveField::doValueMapping(const QRVDValueMapping &similarities) {
  if (ivField->isNumeric()) return 0;
  auto &field = static_cast<QRVCategoricalField &>(*ivField);
  const auto indexOf = [&field](const QRVString &value) {
    field.setStringValue(value.view());
    return field.getIndexValue();
  };
  ivSimilaritiesGiven = true;
  return similarities.forEachPair([&](const QRVString &row, const QRVString &column, double similarity) {
    const long i = indexOf(row), j = indexOf(column);
    if (i >= 0 && j >= 0) ivSimilarities.setElement(i, j, similarity);  // else no record has the value
  });
}

void QRVSActiveField::setValueWeights(const std::vector<double> &probabilities) {
  const bool isLog = ivValueWeighting == QRV_LOG || ivValueWeighting == QRV_COMP_LOG;
  for (size_t i = 0; i < ivRows.size(); ++i) {
    const double probability = i < probabilities.size() ? probabilities[i] : 0;
    // Given similarities may be above 1, and then probabilities too: such a value weighs nothing.
    ivRows[i].weight = probability <= 0 ? 0 : isLog ? std::max(0.0, -std::log(probability)) : 1 / probability;
    ivRows[i].rootWeight = std::sqrt(ivRows[i].weight);
  }
  if (ivValueWeighting != QRV_COMP_LOG && ivValueWeighting != QRV_COMP_PROB) return;
  const size_t nbValues = isContinuous() ? ivLimits.size() - 1 : probabilities.size();
  if (nbValues > 0) ivWeight /= nbValues;  // else a field with many values would outweigh the others
}

QRVSActiveField::Value QRVSActiveField::getCurrentValue() const {
  if (!ivField->isNumeric()) {
    const long row = ivField->getIndexValue();
    return {row, 0, row < 0 ? 0 : ivRows[row].rootWeight};
  }
  const auto &field = static_cast<const QRVNumericField &>(*ivField);
  const std::optional<double> number = field.getOutlierValue();
  if (!number) return {};
  if (!isContinuous()) {
    const long row = field.getIndexValue();
    return {row, *number, row < 0 ? 0 : ivRows[row].rootWeight};
  }
  // An outlier that the task has moved onto a limit is compared there, but stays a member of its open bucket.
  Value value = getValueOfNumber(*number);
  value.row = field.getContStatistics()->getHistoBucket(field.getRealValue());
  return value;
}

QRVSActiveField::Value QRVSActiveField::getValueOfNumber(double number) const {
  const long bucket =
      static_cast<const QRVNumericField &>(*ivField).getContStatistics()->getHistoBucket(number);
  return {bucket, number, ivRows[bucket].rootWeight};
}
