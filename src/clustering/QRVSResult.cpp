// The result of a build: the segments as clusters, and what makes records alike.
#include <algorithm>

#include "QRVSSegmentationModel.h"

// The fields stand in the order of the result already.
short QRVSSegmentationModel::initResult() {
  QRVDDiscreteFields discrete;
  QRVDContinuousFields continuous;
  // Within each kind the order of ivFields is kept. prepareFields numbers the places of discrete
  // and continuous fields apart in the same way, so a place there leads to the same field here.
  for (const QRVFieldSettings &settings : ivFields) {
    if (settings.field->getFieldType() == QRV_CONTINUOUS)
      continuous.push_back({static_cast<const QRVNumericField *>(settings.field), settings.usage});
    else
      discrete.push_back({settings.field, settings.usage});
  }
  return ivResult.initialize(std::move(discrete), std::move(continuous));
}

// Needs the result that initResult has set up, and the quality of a single segment holding all
// records, hence segments[0]. Its field values stand in the order of ivActiveFields.
void QRVSSegmentationModel::describeActiveFields(const QRVSQuality &ofAllRecords) {
  // The settings decide: a weight that is spread over the values may come to 1 again.
  const bool hasWeights = std::ranges::any_of(ivFields, [](const QRVFieldSettings &settings) {
    const bool isSpread = settings.valueWeighting == QRV_COMP_LOG || settings.valueWeighting == QRV_COMP_PROB;
    return settings.usage == QRV_ACTIVE && (settings.weight != 1 || isSpread);
  });
  for (size_t i = 0; i < ivActiveFields.size(); ++i) {
    const QRVSActiveField &field = ivActiveFields[i];
    QRVDClusteringField &described = ivResult.getClusteringField(field.getField());
    // If no active field has a weight of its own, the weights stay as initResult has left them.
    if (hasWeights) described.weight = field.getWeight();
    described.distanceUnit = field.getDistanceUnit();
    described.valueWeighting = field.getValueWeighting();
    described.quality = ofAllRecords.segments[0].fieldCondorcetValues[i];
    if (field.getGivenSimilarities()) described.similarities = *field.getGivenSimilarities();
  }
  ivResult.setAndManageCenterFields(calculateCenterFields());
}

// Runs before the final pass with the segments from training, and after it with those made anew.
// ivQuality must belong to the current ivSegments both times, as its values are taken by the same
// index.
short QRVSSegmentationModel::copySegmentsInResult(QRV_ClusterUseMode useMode) {
  for (long i = 0; i < ivSegments->size(); ++i) {
    const QRVDBasicPartition &segment = (*ivSegments)[i];
    // The final pass may leave a segment empty. The number in the name still counts it, so of
    // three segments with an empty second one, clusters 1 and 3 remain, under the same names as
    // before that pass.
    if (segment.getFrequency() == 0) continue;
    QRVDCluster cluster(segment);
    cluster.name = QRVString::fromInt(i + 1);
    cluster.setCondorcetValue(ivQuality.segments[i].condorcetValue);
    for (size_t field = 0; field < ivActiveFields.size(); ++field) {
      // prepareFields has sorted active fields before supplementary ones within each kind, so the
      // n-th value in either list belongs to the n-th field of that kind in the result.
      std::vector<double> &values = ivActiveFields[field].isContinuous() ? cluster.contFieldCondorcetValues
                                                                         : cluster.discrFieldCondorcetValues;
      values.push_back(ivQuality.segments[i].fieldCondorcetValues[field]);
    }
    cluster.center = calculateCenterVector(segment);
    if (const short rc = ivResult.addCluster(std::move(cluster), useMode); rc < 0) return rc;
  }
  return 0;
}

short QRVSSegmentationModel::copyRestInResult() {
  ivResult.setCondorcetValue(ivQuality.condorcetValue);
  if (const short rc = ivResult.setNbOfPasses(ivPassNumber - 1); rc < 0) return rc;  // without the final one
  return ivResult.setClusterSimilarities(ivQuality.similarities);
}

// ---- Centres ----------------------------------------------------------------------------------------------
//
// A centre has a coordinate for each continuous field and for each discrete number, its mean, and one for
// each category, the part of the members that have it.

std::vector<QRVDNormalizedField> QRVSSegmentationModel::calculateCenterFields() const {
  std::vector<QRVDNormalizedField> centers;
  // Ties the smallest number to 0 and the largest to 1. The centres themselves keep the field's
  // own units.
  const auto addRange = [&centers](const QRVField &field, double minimum, double maximum) {
    centers.push_back({&field, {}, {{minimum, 0}, {maximum, 1}}});
  };
  // Continuous fields come first, then discrete ones. calculateCenterVector must keep to this
  // order and to the same choice of fields, since its coordinates carry no names.
  for (const auto &[field, usage] : ivResult.getContinuousFields()) {
    const QRVContinuousStatistics &statistics = *field->getContStatistics();
    if (usage == QRV_ACTIVE) addRange(*field, statistics.getMinimum(), statistics.getMaximum());
  }
  for (const auto &[field, usage] : ivResult.getDiscreteFields()) {
    if (usage != QRV_ACTIVE) continue;
    if (field->isNumeric()) {
      // Of all values that the field may have, also those that no record has.
      const std::vector<double> values = static_cast<const QRVNumericField *>(field)->getAllRealValues();
      // Without values there is no minimum to take, but the field keeps its place, and its
      // coordinate becomes 0.
      if (values.empty())
        addRange(*field, 0, 0);
      else
        addRange(*field, std::ranges::min(values), std::ranges::max(values));
    } else {
      for (QRVString &category : field->getAllStringValues()) centers.push_back({field, std::move(category)});
    }
  }
  return centers;
}

std::vector<double> QRVSSegmentationModel::calculateCenterVector(const QRVDBasicPartition &segment) const {
  std::vector<double> center;
  for (size_t i = 0; i < segment.continuousStatistics.size(); ++i)
    if (ivResult.getContinuousFields()[i].usage == QRV_ACTIVE)
      center.push_back(segment.continuousStatistics[i].getMean());

  for (size_t i = 0; i < segment.discreteStatistics.size(); ++i) {
    const auto &[field, usage] = ivResult.getDiscreteFields()[i];
    if (usage != QRV_ACTIVE) continue;
    const QRVDiscreteStatistics &members = segment.discreteStatistics[i];
    // At least 1, so that a segment without counted values gets coordinates of 0 instead of a
    // division by zero.
    const double all = std::max(1L, members.getSumOfFrequencies());
    if (field->isNumeric()) {
      const std::vector<double> values = static_cast<const QRVNumericField *>(field)->getAllRealValues();
      // Values 1, 2 and 5 with frequencies 2, 1 and 1 give a sum of 9 and a mean of 9 / 4 = 2.25.
      double sum = 0;
      for (size_t value = 0; value < values.size(); ++value)
        sum += members.getFrequency(value) * values[value];
      center.push_back(sum / all);
    } else {
      // A category that 3 of 4 counted members have gets 0.75.
      for (long value = 0; value < field->getNbValues(); ++value)
        center.push_back(members.getFrequency(value) / all);
    }
  }
  return center;
}
