#include "QRVSUsualNumbers.h"

#include <algorithm>

namespace {

constexpr double cvTimesAsLarge = 10;  // wrong numbers make the deviation

}  // namespace

// Wrong numbers make up nearly all of the variance. As few as they are, they have to be very far away for that.
bool QRVSUsualNumbers::mayHoldWrongOnes() const {
  const double farthest = std::max(ivNumbers.maximum - ivNumbers.mean, ivNumbers.mean - ivNumbers.minimum);
  constexpr double nearlyAll = 0.9;
  return ivMostWrong * farthest * farthest > nearlyAll * ivNumbers.count * ivNumbers.variance;
}

// The means of those buckets that are near as a whole tell how far the near numbers spread at least.
bool QRVSUsualNumbers::mayHoldWrongOnes(const QRVContinuousStatistics &histogram) const {
  if (!mayHoldWrongOnes()) return false;
  double count = 0, sum = 0, squares = 0;  // of the distances from the mean of all numbers
  for (const long number : histogram.getFilledBuckets()) {
    const QRVContinuousStatistics::Bucket bucket = histogram.getBucket(number);
    if (!isNear(bucket.lowerLimit) || !isNear(bucket.upperLimit)) continue;
    const double distance = bucket.valuesSum / bucket.frequency - ivNumbers.mean;
    count += bucket.frequency;
    sum += bucket.frequency * distance;
    squares += bucket.frequency * distance * distance;
  }
  const double nearSquares = count > 0 ? squares - sum * sum / count : 0;
  return ivNumbers.variance * ivNumbers.count > cvTimesAsLarge * cvTimesAsLarge * nearSquares;
}

bool QRVSUsualNumbers::leaveOutAllBut(const Summary &near) {
  const long others = ivNumbers.count - near.count;
  const bool areWrong = others > 0 && others <= ivMostWrong && near.variance > 0 &&
                        std::sqrt(ivNumbers.variance) > cvTimesAsLarge * std::sqrt(near.variance);
  if (!areWrong) return false;
  ivMostWrong -= others;
  ivNumbers = near;
  return true;
}

QRVSUsualNumbers::Summary QRVSUsualNumbers::of(const QRVNumericField &field) {
  const QRVDiscreteStatistics &counted = *field.getDiscrStatistics();
  const std::vector<double> allValues = field.getAllRealValues();
  const auto summarize = [&](auto isTaken) {
    std::vector<double> values;
    std::vector<long> frequencies;
    for (size_t i = 0; i < allValues.size(); ++i) {
      const std::optional<double> value = field.getOutlierValueOfValue(allValues[i]);
      if (!value || !isTaken(*value)) continue;
      values.push_back(*value);
      frequencies.push_back(counted.getFrequency(i));
    }
    return field.summarize(values, frequencies);
  };
  QRVSUsualNumbers usual(summarize([](double) { return true; }), counted.totalFrequency);
  const auto isNear = [&usual](double value) { return usual.isNear(value); };
  while (usual.leaveOutAllBut(summarize(isNear))) continue;
  return usual.get();
}

// ---- Continuous fields ------------------------------------------------------------------------------------

namespace {

QRVSUsualNumbers::Summary summarize(const QRVContinuousStatistics &numbers) {
  return {numbers.getNbValidValues(), numbers.getMean(), numbers.getVariance(), numbers.getMinimum(),
          numbers.getMaximum()};
}

bool hasTreatedOutliers(const QRVNumericField &field) {
  const QRVContinuousStatistics &all = *field.getContStatistics();
  return field.hasLimits() && field.getOutlierTreatment() != QRV_AS_IS &&
         (all.getMinimum() < field.getLowerLimit() || all.getMaximum() > field.getUpperLimit());
}

}  // namespace

QRVSUsualNumbersSearch::QRVSUsualNumbersSearch(QRVNumericField &field) : ivField(&field) {
  if (hasTreatedOutliers(field)) return;
  const QRVContinuousStatistics &all = *field.getContStatistics();
  ivUsual.emplace(summarize(all), all.getTotalFrequency());
  ivIsOver = field.getCycleLength() > 0 || !ivUsual->mayHoldWrongOnes(all);
}

void QRVSUsualNumbersSearch::endPass() {
  if (ivIsOver) return;
  const QRVSUsualNumbers::Summary taken = summarize(ivTaken);
  const bool isFirst = !ivUsual;
  if (isFirst) ivUsual.emplace(taken, ivField->getContStatistics()->getTotalFrequency());
  const bool hasChanged = isFirst || ivUsual->leaveOutAllBut(taken);
  ivHasFoundOthers |= hasChanged;
  ivIsOver = !hasChanged || !ivUsual->mayHoldWrongOnes();
  ivTaken = QRVContinuousStatistics();
}
