#include "QRVSActiveField.h"

#include "QRVMsg.h"

namespace {

constexpr long cvManyValues = 1000;

void warn(int32_t message, const QRVInserts &inserts = {}) {
  QRVMsg::exception(QRV_WARNING, QRV_KERNEL, message, inserts);
}

}  // namespace

QRVSActiveField::QRVSActiveField(const QRVClusteringFieldSettings &settings)
    : ivField(settings.field),
      ivNumber(ivField->isNumeric() ? static_cast<const QRVNumericField *>(ivField) : nullptr),
      ivWeight(settings.weight),
      ivValueWeighting(settings.valueWeighting),
      ivSimilarities(std::max(0L, ivField->getNbValues())) {
  std::optional<double> scale = settings.similarityScale;
  if (scale && !(*scale > 0)) {
    warn(3107);
    scale.reset();
  }
  if (ivNumber) {
    ivDistanceUnit = distanceUnit(scale);
  } else if (scale) {
    warn(3108);
  }
  if (ivField->getFieldType() == QRV_CONTINUOUS) {
    layOutBuckets();
    return;
  }
  const long nbValues = std::max(0L, ivField->getNbValues());
  if (nbValues > cvManyValues) {
    warn(3146, {ivField->getName(), nbValues});
    if (QRVMsg *messaging = QRVMsg::getInstance())
      messaging->iupdateStatusMessage(3146, {ivField->getName(), nbValues});
  }
  ivRows.resize(nbValues);
  if (ivNumber) compareNumbers();
}

// The scale that the task gives, or half the standard deviation.
double QRVSActiveField::distanceUnit(std::optional<double> scale) const {
  if (scale) return *scale;
  const QRVContinuousStatistics *histogram = ivNumber->getContStatistics();
  const double variance = histogram ? histogram->getVariance()
                                    : ivNumber->numericStats().value_or(QRVNumericField::Summary()).variance;
  if (variance > 0) return 0.5 * std::sqrt(variance);
  warn(3106);
  return 0.001;
}

void QRVSActiveField::compareNumbers() {
  std::vector<std::optional<double>> values;
  for (const double value : ivNumber->getAllRealValues())
    values.push_back(ivNumber->getOutlierValueOfValue(value));
  const double cycle = ivNumber->getCycleLength();
  for (size_t i = 0; i < values.size(); ++i) {
    ivRows[i].takesPart = values[i].has_value();
    for (size_t j = 0; j < i; ++j) {
      if (!values[i] || !values[j]) continue;
      const double distance = *values[i] - *values[j];
      ivSimilarities.setElement(
          i, j, calcSimilarity(cycle > 0 ? std::remainder(distance, cycle) : distance, *ivDistanceUnit));
    }
  }
}

// What lies beyond the limits of the histogram is in the two open buckets. They take part when there is
// anything and outliers count as they are.
void QRVSActiveField::layOutBuckets() {
  const QRVContinuousStatistics &histogram = *ivNumber->getContStatistics();
  const long last = histogram.getNbBuckets() + 1;
  ivIntegrals.emplace(*ivDistanceUnit);
  for (long i = 0; i <= last; ++i) {
    const QRVContinuousStatistics::Bucket bucket = histogram.getBucket(i);
    const double width = bucket.upperLimit - bucket.lowerLimit;
    const bool isOpen = i == 0 || i == last;
    const bool withOutliers = bucket.frequency > 0 && ivNumber->getOutlierTreatment() == QRV_AS_IS;
    ivRows.push_back({.takesPart = !isOpen || withOutliers, .density = width > 0 ? 1 / width : 0});
    if (i < last) ivLimits.push_back(bucket.upperLimit);
  }
}

short QRVSActiveField::doValueMapping(const QRVDValueMapping &similarities) {
  if (ivNumber) return 0;  // only categories have them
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
    // Rounding may have made a probability a little more than 1.
    ivRows[i].weight = probability <= 0 ? 0 : isLog ? std::max(0.0, -std::log(probability)) : 1 / probability;
    ivRows[i].rootWeight = std::sqrt(ivRows[i].weight);
  }
  if (ivValueWeighting != QRV_COMP_LOG && ivValueWeighting != QRV_COMP_PROB) return;
  const size_t nbValues = isContinuous() ? ivLimits.size() - 1 : probabilities.size();
  if (nbValues > 0) ivWeight /= nbValues;  // else a field with many values would outweigh the others
}

QRVSActiveField::Value QRVSActiveField::getCurrentValue() const {
  const std::optional<double> number = ivNumber ? ivNumber->getOutlierValue() : 0;
  if (!number) return {};
  if (isContinuous()) {
    // An outlier that the task moves onto a limit votes from there, but is a member of its open bucket.
    Value value = getValueOfNumber(*number);
    value.row = ivNumber->getContStatistics()->getHistoBucket(ivNumber->getRealValue());
    return value;
  }
  const long row = ivField->getIndexValue();
  return row < 0 ? Value() : Value{row, *number, ivRows[row].rootWeight};
}

QRVSActiveField::Value QRVSActiveField::getValueOfNumber(double number) const {
  const long bucket = ivNumber->getContStatistics()->getHistoBucket(number);
  return {bucket, number, ivRows[bucket].rootWeight};
}
