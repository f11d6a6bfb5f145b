// How a classifier applies its tree: to all records of a task's data, or to one record after the other.
#include "QRVMessages.h"
#include "QRVStatisticsFilter.h"
#include "TreeClassifier.h"
#include "qrvTreeClassApply.h"

short TreeClassifier::classifyData(bool update) {
  markActiveFields();
  QRVDataInput &data = *treeGlobal.ivDataInput;
  // An earlier pass may have left the data open, and the filter has to start from the first
  // record.
  if (data.getState() != QRVDataInput::CLOSED) data.close();
  QRVInStatisticsFilter input(data);
  short rc = input.open();
  if (rc != 0) return rc;
  rc = treeGlobal.progress.begin(msg::classifyingRecords);
  if (rc >= 0) rc = classifyRecords(input, update);
  // Closed after a failure as well; the error rate is computed only from a complete pass.
  input.close();
  if (rc >= 0) calculateErrorRate();
  return rc;
}

short TreeClassifier::classifyRecords(QRVInStatisticsFilter &input, bool update) {
  createTestResult();
  findGainsClass();
  // Growth may have used a sample, but this pass reads all records, so the progress goes by the
  // full input size then. At least 1, because it is a divisor below.
  const long records = std::max(1L, treeGlobal.sampling ? ivInputSize : treeGlobal.ivNumberOfRecords);
  // Progress is reported about a hundred times: every 2,500 records out of 250,000, and after each
  // one when there are fewer than 200.
  const long step = std::max(1L, records / 100);
  long count = 0, nextReport = 0;
  // The router remembers predictions by leaf, and these depend on the gains class, so that has to
  // be settled before the first record.
  TreeRouter router(*this, treeGlobal);
  while (input.getNextRecord()) {
    short rc = treeGlobal.progress.worked(treeGlobal.ivNumberOfFields);
    if (rc >= 0 && count == nextReport) {
      rc = treeGlobal.progress.reached(static_cast<double>(count) / static_cast<double>(records));
      nextReport += step;
    }
    if (rc < 0) return rc;
    if (ivRecord.read(ivFeatures, treeGlobal.ivFields, treeGlobal) == DataVector::Skipped) continue;
    // Checked after each record, since reading it may just have added a class.
    if (rc = checkClasses(); rc < 0) return rc;
    router.classify(ivRecord, update);
    if (rc = treeGlobal.progress.worked(router.steps()); rc < 0) return rc;
    ++count;
  }
  // The loop ends in the same way at the end of the data and on a read error; only the state tells
  // them apart.
  if (input.getState() != QRVDataInput::END_OF_DATA) return QRV_ERROR;  // which the data has raised
  short rc = treeGlobal.progress.reached(1);
  if (rc >= 0) rc = input.rewind();  // which completes the statistics
  if (rc < 0) return rc;
  describeFields();
  return count > 0 ? rc : QRVMsg::exception(QRV_ERROR, QRV_KERNEL, msg::noRecordClassified);
}

short TreeClassifier::checkClasses() const {
  if (classFeature().size() <= cvMaxClasses) return 0;
  return QRVMsg::exception(QRV_ERROR, QRV_KERNEL, msg::noMemoryForTree, {"too many classes"});
}

void TreeClassifier::findGainsClass() {
  if (!treeGlobal.confidenceForClassOnly) return;
  treeGlobal.gainsClassId = getClassFtrId(treeGlobal.gainsClass);
  // A stored tree that has grown from a sample may know the class only from other records.
  treeGlobal.confidenceForClassOnly =
      treeGlobal.gainsClassId >= 0 && ivRoot->_modelGrpCounts[treeGlobal.gainsClassId] > 0;
}

// The model's dictionary is written from the fields. A reader takes the ids from the order of its values.
void TreeClassifier::describeFields() const {
  for (size_t i = 0; i < treeGlobal.ivFields.size(); ++i) {
    QRVField &field = *treeGlobal.ivFields[i];
    if (field.isNumeric())
      static_cast<QRVNumericField &>(field).forceContinuous();
    else
      static_cast<QRVCategoricalField &>(field).setValueRange(ivFeatures[i]->ivHashTable.gen_map());
  }
}

std::vector<std::unique_ptr<QRVField>> TreeClassifier::genInputFields() const {
  std::vector<std::unique_ptr<QRVField>> fields;
  // Stops before the class field. The order is that of the features, because classifyDataXML
  // matches fields to features by position alone.
  for (int i = 0; i < ivNumberOfFeatures; ++i) {
    const QRVDTreeFeature &feature = *ivFeatures[i];
    if (feature.hasCategories())
      fields.push_back(std::make_unique<QRVCategoricalField>(feature.name()));
    else
      fields.push_back(std::make_unique<QRVNumericField>(feature.name()));
  }
  return fields;
}

short TreeClassifier::classifyDataXML(std::span<QRVField *const> fields, QRVModelPredictedClass &result) {
  findGainsClass();
  // A skipped record returns a positive status here, and the result is left as it was.
  if (const short rc = ivRecord.read(ivFeatures, fields, treeGlobal); rc != 0) return rc;
  const TreePrediction prediction = ivRouter.classify(ivRecord, true);
  if (treeGlobal.ivClassIsContinuous) return 0;
  result.predictedClass = classFeature().ivHashTable.lookup(static_cast<int>(prediction.value));
  const bool isCounted = prediction.confidence != TreePrediction::Uncounted;
  // Uncounted comes from a foreign model whose reached leaves hold no records. The score then
  // stands with confidence 1 and without a distribution.
  result.confidence = isCounted ? prediction.confidence : 1;
  if (!isCounted) result.distributionFlag = 0;
  return 0;
}
