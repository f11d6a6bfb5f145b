/*
 * Keeps the regions of a prediction as partitions of the base class and answers questions about
 * them and the predicted field. addRegion and adoptPartition store a QRVDRegion, on which the cast
 * in getRegions relies. The other queries filter that list; their pointers are borrowed and hold
 * only as long as ivPartitions keeps the regions.
 */
#include "QRVDPredictionResult.h"

#include <set>

QRVDPredictionResult::QRVDPredictionResult(short &rc, const QRVString &name, const QRVString &resultFile,
                                           QRV_UseMode useMode)
    : QRVDBasicDescrStatsResult(rc, name, resultFile), ivUseMode(useMode) {
  setResultType(QRV_RBF_PREDICTION);
  setVersionNumber(cvVersion);
}

void QRVDPredictionResult::resetMembers() {
  ivPredictedFieldName = {};
  ivPredictedValues.clear();
  ivQuantileLabels = ivQuantiles = ivOriginalQuantiles = std::nullopt;
  ivAuxiliary = {};
  QRVDBasicDescrStatsResult::resetMembers();
}

// Brings back what the caller had set, so that nothing told by one document lasts into the next.
void QRVDPredictionResult::forgetTold() {
  ivErrors.forget();
  ivAccuracy.forget();
  ivMeanOfPredictedField.forget();
  ivNbOfPredictedValues.forget();
  ivUseMode.forget();
  ivNbOfPasses.forget();
  QRVDBasicDescrStatsResult::forgetTold();
}

// ---- Regions ----------------------------------------------------------------------------------------------

short QRVDPredictionResult::addRegion(QRVDRegion region) {
  // A region that fails the check is not stored, and the caller gets the negative code.
  if (const short rc = checkPartition(region); rc < 0) return rc;
  ivPartitions.push_back(std::make_unique<QRVDRegion>(std::move(region)));
  return 0;
}

void QRVDPredictionResult::adoptPartition(QRVDBasicPartition partition) {
  // The plain partition is wrapped in a region with default members; stored as it is, it would
  // break the cast in getRegions.
  ivPartitions.push_back(std::make_unique<QRVDRegion>(std::move(partition)));
}

QRVDPredictionResult::Regions QRVDPredictionResult::getRegions() const {
  Regions regions;
  for (const auto &partition : ivPartitions)
    regions.push_back(static_cast<const QRVDRegion *>(partition.get()));
  return regions;
}

QRVDPredictionResult::Regions QRVDPredictionResult::getQuantileRegions() const {
  Regions regions = getRegions();
  std::erase_if(regions, [](const QRVDRegion *region) { return region->type != QRV_QUANTILE_REGION; });
  return regions;
}

std::vector<const QRVDBasicPartition *> QRVDPredictionResult::getDisjointPartitions() const {
  const Regions regions = getRegions(), quantiles = getQuantileRegions();
  // Equal sizes mean that there are only quantile regions, or none at all.
  if (regions.size() == quantiles.size()) return {quantiles.begin(), quantiles.end()};
  std::set<QRVString> parents;
  for (const QRVDRegion *region : regions) parents.insert(region->parentName);
  parents.erase(QRVString());  // the root has none
  std::vector<const QRVDBasicPartition *> undivided;
  // A region that another one names as its parent is divided further and left out. For a root with
  // the children A and B, where B is the parent of C, the result is A and C.
  for (const QRVDRegion *region : regions)
    if (region->type != QRV_QUANTILE_REGION && !parents.contains(region->name)) undivided.push_back(region);
  return undivided;
}

// ---- The predicted field ----------------------------------------------------------------------------------

short QRVDPredictionResult::setPredictedFieldName(const QRVString &name) {
  ivPredictedFieldName = name;
  return name.isEmpty() ? 0 : setFieldIndicator(name, QRV_PREDICTED);
}

QRVString QRVDPredictionResult::getPredictedFieldName() const {
  const QRVField *field = findFieldByIndicator(QRV_PREDICTED);
  return ivPredictedFieldName.isEmpty() && field ? field->getName() : ivPredictedFieldName;
}
