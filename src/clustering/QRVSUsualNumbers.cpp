/*
 * Narrows the numbers of a field in rounds: isNear picks those close to the mean, and
 * leaveOutAllBut either takes over their summary or ends the search. Values counted one by one go
 * through all rounds in memory, in of(). A continuous field needs a pass for each round, with
 * look() at each record and then endPass(), until isOver().
 */
#include "QRVSUsualNumbers.h"

// Wrong numbers add to the variance of all. So it follows from the condition below how far from the mean of all the
// farthest of them is at least.
bool QRVSUsualNumbers::isNear(double number) const {
  // With 10000 numbers, of which 10 may be wrong, the bound is 900 * 9989 / 19000, about 473
  // variances or 21.8 deviations of all.
  const double distance = number - ivNumbers.mean;
  return distance * distance * (ivNumbers.count + cvFar * ivMostWrong) <=
         cvFar * (ivNumbers.count - ivMostWrong - 1) * ivNumbers.variance;
}

bool QRVSUsualNumbers::leaveOutAllBut(const Summary &near) {
  const long others = ivNumbers.count - near.count;
  // One number 30 deviations of the others away raises the variance by about 900 / count of
  // theirs, hence the factor, 1.09 for one among 10000. Without near.variance > 0, any number
  // beside equal ones would count as wrong.
  const bool areWrong = others > 0 && others <= ivMostWrong && near.variance > 0 &&
                        ivNumbers.variance > (1 + cvFar * others / ivNumbers.count) * near.variance;
  if (!areWrong) return false;
  // What is left out uses up the allowance, so the rounds together cannot exceed it, and the loop
  // in of() ends.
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
  ivIsOver = !ivUsual->mayHoldWrongOnes();
}

void QRVSUsualNumbersSearch::endPass() {
  if (ivIsOver) return;
  const QRVSUsualNumbers::Summary taken = summarize(ivTaken);
  // Has to be read before emplace. The first summary has nothing to be compared with, so it counts
  // as a change, and another pass follows if one of its extremes is far.
  const bool isFirst = !ivUsual;
  if (isFirst) ivUsual.emplace(taken, ivField->getContStatistics()->getTotalFrequency());
  const bool hasChanged = isFirst || ivUsual->leaveOutAllBut(taken);
  ivHasFoundOthers |= hasChanged;
  ivIsOver = !hasChanged || !ivUsual->mayHoldWrongOnes();
  ivTaken = QRVContinuousStatistics();
}
