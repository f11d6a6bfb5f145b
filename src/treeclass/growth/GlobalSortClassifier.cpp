/*
 * Loads the training records into attribute lists and makes them ready for growth. readData fills
 * the lists chunk by chunk through distribute, then checks that a tree can be built from what
 * arrived. prepareData needs the filled lists: it sorts the numeric ones and counts the records
 * into the root.
 */
#include "GlobalSortClassifier.h"

#include "DataArray.h"
#include "QRVMessages.h"
#include "SubsetSearch.h"

short GlobalSortClassifier::readData(float sampleFraction) {
  short rc = 0;
  for (int i = 0; rc >= 0 && i < std::max(ivNumberOfFeatures, 1); ++i)
    attLists.push_back(std::make_unique<AttArray>(rc, treeGlobal, treeGlobal.ivNumberOfRecords, i));
  if (rc >= 0) rc = distribute(sampleFraction);
  if (rc < 0) return rc;

  if (attLists[0]->size() == 0) return QRVMsg::exception(QRV_ERROR, QRV_KERNEL, msg::noUsableTrainingRecords);
  // Until here this was the expected number, by which the lists were sized. From now on it is the
  // number loaded, which isCandidate, and so checkCategories, compares with.
  treeGlobal.ivNumberOfRecords = attLists[0]->size();
  if (treeGlobal.ivClassIsCategorical && classFeature().size() < 2)
    return QRVMsg::exception(QRV_ERROR, QRV_KERNEL, msg::tooFewClasses,
                             {classFeature().ivHashTable.lookup(0), 2});
  return checkCategories();
}

short GlobalSortClassifier::checkCategories() const {
  const int groups = treeGlobal.ivClassIsCategorical ? classFeature().size() : 1;
  for (const auto &feature : std::span(ivFeatures).first(ivNumberOfFeatures))
    if (feature->ivType == QRV_FTR_CATEGORICAL && isCandidate(*feature) &&
        !SubsetSearch::canTake(feature->size(), groups))
      return QRVMsg::exception(QRV_ERROR, QRV_KERNEL, msg::noMemoryForTree,
                               {feature->name() + " has too many values"});
  return 0;
}

short GlobalSortClassifier::distribute(float sampleFraction) {
  DataArray chunk(ivFeatures, treeGlobal, AttArray::BlockSize);
  short rc = 0;
  for (bool isLast = false; rc >= 0 && !isLast;) {
    isLast = chunk.fill(rc, sampleFraction);
    // The total must fit into 32 bits: 2147483000 entries and a chunk of 4096 make 2147487096,
    // more than 2147483647, and the chunk is refused before any of it is stored.
    const bool lacksRecordIds = attLists[0]->size() + chunk.count() > INT32_MAX;
    if (rc >= 0 && lacksRecordIds) rc = ReportMemoryError(treeGlobal);
    if (rc >= 0) rc = checkClasses();
    if (rc >= 0) rc = chunk.distribute(attLists);
  }
  return rc;
}

short GlobalSortClassifier::prepareData() {
  for (int i = 0; i < ivNumberOfFeatures; ++i) {
    if (ivFeatures[i]->ivType != QRV_FTR_CONTINUOUS) continue;
    if (const short rc = attLists[i]->sort(); rc < 0) return rc;
  }
  // Later nodes are counted when their parent is split, but the root has no parent. The growth
  // relies on its _points as the number of entries.
  return AttReader(*attLists[0]).scan(0, attLists[0]->size(), [this](std::span<const SprintAtt> entries) {
    for (const SprintAtt &entry : entries) addVector(*ivRoot, entry.classValue);
  });
}

bool GlobalSortClassifier::isCandidate(const QRVDTreeFeature &feature) const {
  // With 500 records, a categorical feature of 500 values counts as a key, and one of 499 does
  // not.
  const bool isKey = feature.ivType == QRV_FTR_CATEGORICAL && feature.size() == treeGlobal.ivNumberOfRecords;
  return !(isKey && treeGlobal.skipCategKeyFields);
}

short GlobalSortClassifier::endLevel(int levelsGrown) {
  const short rc = treeGlobal.progress.grownLevels(levelsGrown);
  if (rc >= 0) CheckMemoryUsage(treeGlobal);
  return rc;
}

short GlobalSortClassifier::failed(msg::Number message, const QRVInserts &inserts) const {
  if (treeGlobal.progress.isCancelled()) return QRV_ERROR;
  return QRVMsg::exception(QRV_ERROR, QRV_KERNEL, message, inserts);
}
