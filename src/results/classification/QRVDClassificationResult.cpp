#include "QRVDClassificationResult.h"

#include "QRVDMessages.h"
#include "QRVDTreeClassifier.h"
#include "QRVMessages.h"

QRVDClassificationResult::QRVDClassificationResult(QRV_ResultType type) : QRVDBasicDescrStatsResult(type) {}

QRVDClassificationResult::QRVDClassificationResult(short &rc, const QRVString &name,
                                                   const QRVString &resultFile)
    : QRVDBasicDescrStatsResult(rc, name, resultFile) {}

QRVDClassificationResult::~QRVDClassificationResult() = default;

QRVDKeyFigures QRVDClassificationResult::getKeyFigures() const {
  return {.targetField = ivClassFieldName, .errorRate = ivErrorRate, .costRate = ivCostRate};
}

// ---- Classes ----------------------------------------------------------------------------------------------

bool QRVDClassificationResult::enterLabel(const QRVString &label) {
  if (label.isEmpty()) return false;
  if (!ivLabelTable) ivLabelTable.emplace(QRVHashTable::TEXTS);
  if (ivLabelTable->convert(label.view()) < std::ssize(ivLabels)) return false;
  ivLabels.push_back(label);
  ivPredictions.emplace_back();
  return true;
}

short QRVDClassificationResult::setLabels(const std::vector<QRVString> &labels) {
  if (ivLabelTable) return qrvRefuse(msg::classLabelsExist, {getName()});
  ivLabelTable.emplace(QRVHashTable::TEXTS);
  for (const QRVString &label : labels) enterLabel(label);
  if (ivLabels.size() < labels.size()) return qrvWarn(msg::classLabelIgnored, {getName()});
  return 0;
}

short QRVDClassificationResult::addLabel(const QRVString &label) {
  if (!enterLabel(label)) return qrvWarn(msg::classLabelIgnored, {getName()});
  return 0;
}

// ---- Confusion counts -------------------------------------------------------------------------------------

short QRVDClassificationResult::updatePrediction(long actual, long predicted) {
  if (!ivLabelTable) return qrvRefuse(msg::noClassLabelsYet, {getName()});
  for (const long index : {actual, predicted})
    if (index < 0 || index >= std::ssize(ivLabels))
      return qrvRefuse(msg::noClassWithNumber, {index, getName()});
  std::optional<QRVArray<long>> &row = ivPredictions[actual];
  if (!row) row.emplace();
  row->replaceAtPosition(predicted, row->get(predicted) + 1);
  return 0;
}

short QRVDClassificationResult::setPredictions(const QRVString &label, const QRVArray<long> *counts) {
  if (label.isEmpty()) return qrvRefuse(msg::classLabelEmpty, {getName()});
  if (!ivLabelTable) return qrvRefuse(msg::noClassLabelsYet, {getName()});
  const long index = ivLabelTable->lookup(label.view());
  if (index < 0) return qrvRefuse(msg::noClassLabel, {label, getName()});
  ivPredictions[index] = counts ? std::optional(*counts) : std::nullopt;
  return 0;
}

const QRVArray<long> *QRVDClassificationResult::getPredictions(const QRVString &label) const {
  const long index = ivLabelTable ? ivLabelTable->lookup(label.view()) : -1;
  return index >= 0 && ivPredictions[index] ? &*ivPredictions[index] : nullptr;
}

long QRVDClassificationResult::getCount(long actual, long predicted) const {
  const bool hasRow = actual >= 0 && actual < std::ssize(ivPredictions) && ivPredictions[actual];
  return hasRow ? ivPredictions[actual]->get(predicted) : 0;
}

short QRVDClassificationResult::setSensitivity(std::vector<QRVString> names, std::vector<double> values) {
  ivFieldNames.clear();
  ivSensitivity.clear();
  if (std::ranges::any_of(names, &QRVString::isEmpty)) return qrvRefuse(msg::fieldNameEmpty);
  ivFieldNames = std::move(names);
  ivSensitivity = std::move(values);
  return 0;
}

// ---- The model --------------------------------------------------------------------------------------------

void QRVDClassificationResult::setTreeClassifier(std::unique_ptr<QRVDTreeClassifier> classifier) {
  ivTreeClassifier = std::move(classifier);
}
