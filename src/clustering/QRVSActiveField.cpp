#include "QRVSActiveField.h"

#include "QRVMessages.h"
#include "QRVSReport.h"

namespace {

constexpr long cvManyValues = 1000;            // comparing more takes long: the user is told
constexpr double cvUnitWithoutSpread = 0.001;  // the distance unit of a field whose values are all the same

short warn(msg::Number message, const QRVInserts &inserts = {}) {
  return QRVMsg::exception(QRV_WARNING, QRV_KERNEL, message, inserts);
}

}  // namespace

QRVSActiveField::QRVSActiveField(short &rc, const QRVFieldSettings &settings, size_t place,
                                 const QRVSUsualNumbers::Summary *usual)
    : ivField(settings.field),
      ivNumber(ivField->isNumeric() ? static_cast<const QRVNumericField *>(ivField) : nullptr),
      ivPlace(place),
      ivWeight(settings.weight),
      ivValueWeighting(settings.valueWeighting),
      ivSimilarities(std::max(0L, ivField->getNbValues())) {
  std::optional<double> scale = settings.similarityScale;
  if (scale && !(*scale > 0 && std::isfinite(*scale))) {
    rc = warn(msg::similarityScaleNotPositive);
    scale.reset();
  }
  if (ivNumber) {
    ivDistanceUnit = scale ? *scale : distanceUnit(rc, usual);
  } else if (scale) {
    rc = warn(msg::similarityScaleOnCategoricalField);
  }
  if (ivField->getFieldType() == QRV_CONTINUOUS) {
    layOutBuckets(usual);
    return;
  }
  const long nbValues = std::max(0L, ivField->getNbValues());
  if (nbValues > cvManyValues) {
    const QRVInserts inserts = {ivField->getName(), nbValues};
    warn(msg::clusteringMayBeSlow, inserts);
    const short reported =
        qrvsReport([&](QRVMsg &to) { return to.iupdateStatusMessage(msg::clusteringMayBeSlow, inserts); });
    if (reported < 0) rc = QRV_ERROR;
  }
  ivRows.resize(nbValues);
  if (ivNumber && rc >= 0 && compareNumbers() < 0) rc = QRV_ERROR;
}

// Where the task gives no scale: half the standard deviation.
double QRVSActiveField::distanceUnit(short &rc, const QRVSUsualNumbers::Summary *usual) const {
  const QRVContinuousStatistics *histogram = ivNumber->getContStatistics();
  const double variance = usual       ? usual->variance
                          : histogram ? histogram->getVariance()
                                      : QRVSUsualNumbers::of(*ivNumber).variance;
  if (variance > 0) return 0.5 * std::sqrt(variance);
  rc = warn(msg::fieldWithoutSpread);
  return cvUnitWithoutSpread;
}

short QRVSActiveField::compareNumbers() {
  QRVSWatch watch;
  std::vector<std::optional<double>> values;
  for (const double value : ivNumber->getAllRealValues())
    values.push_back(ivNumber->getOutlierValueOfValue(value));
  const double cycle = ivNumber->getCycleLength();
  for (size_t i = 0; i < values.size(); ++i) {
    ivRows[i].takesPart = values[i].has_value();
    if (!values[i]) ivSimilarities.setElement(i, i, 0);
    for (size_t j = 0; j < i; ++j) {
      if (!values[i] || !values[j]) continue;
      const double distance = *values[i] - *values[j];
      ivSimilarities.setElement(
          i, j, calcSimilarity(cycle > 0 ? std::remainder(distance, cycle) : distance, *ivDistanceUnit));
    }
    if (watch.look() < 0) return QRV_ERROR;
  }
  return 0;
}

// Members count as evenly spread over their bucket. In one that is too narrow for that, they all count as its middle.
void QRVSActiveField::layOutBuckets(const QRVSUsualNumbers::Summary *usual) {
  const QRVContinuousStatistics &histogram = *ivNumber->getContStatistics();
  const long last = histogram.getNbBuckets() + 1;
  ivIntegrals.emplace(*ivDistanceUnit);
  ivRows.resize(last + 1);
  ivLimits.push_back(histogram.getBucket(0).upperLimit);
  for (long i = 1; i < last; ++i) {
    const QRVContinuousStatistics::Bucket bucket = histogram.getBucket(i);
    const double width = bucket.upperLimit - bucket.lowerLimit;
    if (ivIntegrals->canMeasure(width))
      ivRows[i].ownVote = 1 / width;
    else
      ivRows[i].point = std::midpoint(bucket.lowerLimit, bucket.upperLimit);
    ivLimits.push_back(bucket.upperLimit);
  }
  layOutOpenBucket(0, usual);
  layOutOpenBucket(last, usual);
  for (long i = 0; i <= last; ++i)
    if (ivRows[i].point) ivRowsWithPoint.push_back(i);
}

// The first and the last bucket hold what lies beyond the limits of the histogram.
void QRVSActiveField::layOutOpenBucket(long number, const QRVSUsualNumbers::Summary *usual) {
  const QRVContinuousStatistics &histogram = *ivNumber->getContStatistics();
  const auto [lower, upper, frequency, valuesSum, squaresSum] = histogram.getBucket(number);
  Row &row = ivRows[number];

  // An empty one needs no point, which would cost an exponential for every record.
  row.takesPart = frequency > 0;
  if (!row.takesPart) return;

  // Outliers take part when the task moves them to its limit, where they all count as that. Without limits of its own,
  // only wrong numbers do.
  const double extreme = number == 0 ? lower : upper;
  const QRV_OutlierTreatment treatment = ivNumber->getOutlierTreatment();
  if (ivNumber->getOutlierValueOfValue(extreme) != extreme) {
    row.takesPart = treatment == QRV_AS_EXTREME && (ivNumber->hasLimits() || usual);
    if (ivNumber->hasLimits()) {
      row.point = number == 0 ? ivNumber->getLowerLimit() : ivNumber->getUpperLimit();
      return;
    }
  }

  // The others are spread up to the extreme usual number. Where the bucket is too narrow for that, they count as the
  // extreme number
  //   - when there are wrong numbers, which are all that lies beyond the usual ones;
  //   - when the task treats outliers, so that the others lie on the limit;
  //   - when they are frequent, such as 100 among percentages: the last limit may be the largest number itself;
  //   - when those of the bucket next to it count as one number, too.
  const double width =
      usual ? std::min(upper, usual->maximum) - std::max(lower, usual->minimum) : upper - lower;
  const bool isFrequent = frequency >= cvFrequent * histogram.getTotalFrequency();
  const bool isNextOnePoint = ivRows[number == 0 ? 1 : number - 1].point.has_value();
  if (!ivIntegrals->canMeasure(width) && (usual || treatment != QRV_AS_IS || isFrequent || isNextOnePoint))
    row.point = extreme;
  else
    row.ownVote = width > 0 ? 1 / width : 0;
}

// Negative when no record has the value: complete statistics take no new ones.
long QRVSActiveField::indexOf(const QRVString &value) {
  if (ivNumber) {
    int isNumber;
    const double number = value.asRealC(isNumber);
    if (!isNumber) return QRVField::UnknownValue;
    static_cast<QRVNumericField *>(ivField)->setValue(number);
  } else {
    static_cast<QRVCategoricalField *>(ivField)->setStringValue(value.view());
  }
  return ivField->getIndexValue();
}

short QRVSActiveField::doValueMapping(const QRVDValueMapping &similarities) {
  if (isContinuous()) return 0;
  ivSimilaritiesGiven = true;
  return similarities.forEachPair([this](const QRVString &row, const QRVString &column, double similarity) {
    const long i = indexOf(row), j = indexOf(column);
    if (i < 0 || j < 0) return;
    ivSimilarities.setElement(i, j, similarity);
    if (i == j) ivRows[i].ownVote = similarity;
  });
}

void QRVSActiveField::setValueWeights(const std::vector<double> &probabilities) {
  const bool isLog = ivValueWeighting == QRV_LOG || ivValueWeighting == QRV_COMP_LOG;
  for (size_t i = 0; i < ivRows.size(); ++i) {
    const double probability = i < probabilities.size() ? probabilities[i] : 0;
    double &weight = ivRows[i].weight;
    if (probability <= 0) {
      weight = 0;
    } else if (isLog) {
      // Rounding may have made a probability a little more than 1.
      weight = std::max(0.0, -std::log(probability));
    } else {
      weight = 1 / probability;
    }
    ivRows[i].rootWeight = std::sqrt(weight);
  }
  if (ivValueWeighting != QRV_COMP_LOG && ivValueWeighting != QRV_COMP_PROB) return;
  const size_t nbValues = isContinuous() ? ivLimits.size() - 1 : probabilities.size();
  if (nbValues > 0) ivWeight /= nbValues;  // else a field with many values would outweigh the others
}
