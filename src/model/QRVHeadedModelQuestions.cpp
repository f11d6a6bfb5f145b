// What a model answers about itself, from what the scan of its PMML has found.
#include <set>

#include "QRVDataMining.h"
#include "QRVHeadedModel.h"
#include "QRVMessages.h"
#include "QRVModelMessages.h"
#include "QRVTrace.h"

namespace {

// The kinds of models that a question concerns.
bool isAny(QRV_ResultType) {
  // Even a document in which no kind of model was found passes.
  return true;
}
bool hasTarget(QRV_ResultType kind) {
  // The kinds with a target are those left over, so QRV_NO_RESULT has to be excluded by name.
  return kind != QRV_NO_RESULT && !qrvIsAssociation(kind) && !qrvIsClustering(kind);
}

}  // namespace

const QRVHMDLTransferStruct &QRVHeadedModel::assertBasicInformation() {
  if (ivPMMLScanned) return ivTransfer;
  const auto pmml = getPMMLUTF16BEInBuffer();
  if (!pmml) {  // the next question tries again, and is told of the damage again
    ivTransfer.ivRC = QRV_ERROR;
    return ivTransfer;
  }
  // This replaces the kind and name from the headers as well. The flag is set even when ivRC is
  // negative, so a document with errors is not parsed a second time.
  ivTransfer = parsePMML(*pmml, u"UTF-16BE", *ivCodePage);
  ivPMMLScanned = true;
  return ivTransfer;
}

QRV_ResultType QRVHeadedModel::getType() {
  // QRV_NO_RESULT counts as false here, so an unknown kind leads to the scan. Once that is done,
  // asking again costs nothing.
  return ivTransfer.ivModelType ? ivTransfer.ivModelType : assertBasicInformation().ivModelType;
}

std::optional<QRVString> QRVHeadedModel::getName() {
  return ivTransfer.ivModelName ? ivTransfer.ivModelName : assertBasicInformation().ivModelName;
}

// Whether the scan went well and the question concerns models of this kind.
//
// The first question has the document scanned, and fails when something in it cannot be read. Later questions
// are answered from the rest, as long as it is a PMML document.
bool QRVHeadedModel::canAnswer(short &rc, bool (*isOfKind)(QRV_ResultType)) {
  // The flag has to be read before the call below, which sets it.
  const bool isFirst = !ivPMMLScanned;
  const QRVHMDLTransferStruct &found = assertBasicInformation();
  // If the scan ends with -2 but has found a version, the first question gets -2 and the next one
  // 0. Without a version, each of them gets QRV_ERROR.
  rc = isFirst ? found.ivRC : 0;
  if (!found.ivPMMLVersion) rc = QRV_ERROR;
  return rc >= 0 && isOfKind(found.ivModelType);
}

std::optional<double> QRVHeadedModel::getPMMLVersion(short &rc) {
  return canAnswer(rc, isAny) ? ivTransfer.ivPMMLVersion : std::nullopt;
}

std::optional<QRVString> QRVHeadedModel::getTask(short &rc) {
  return canAnswer(rc, isAny) ? ivTransfer.ivTask : std::nullopt;
}

const std::vector<QRVDataField> &QRVHeadedModel::getFields(short &rc) {
  // The answer is ignored because a reference has to be returned in any case. With a negative rc,
  // the list holds the fields that could be read, or none.
  canAnswer(rc, isAny);
  return ivTransfer.ivDataFields;
}

std::optional<QRVString> QRVHeadedModel::getTargetField(short &rc) {
  if (!canAnswer(rc, hasTarget)) return std::nullopt;
  // A missing target is an error for a linear regression only. For the other kinds that have one,
  // the answer is empty and rc stays as it was.
  if (!ivTransfer.ivTargetField && ivTransfer.ivModelType == QRV_LINEAR_REGRESSION)
    rc = qrvRefuseModel(msg::regressionWithoutTarget);
  return ivTransfer.ivTargetField;
}

std::optional<double> QRVHeadedModel::getCostRate(short &rc) {
  return canAnswer(rc, qrvIsTree) ? ivTransfer.ivCostRate : std::nullopt;
}

std::optional<QRVString> QRVHeadedModel::getClusteringModelType(short &rc) {
  return canAnswer(rc, qrvIsClustering) ? ivTransfer.ivClusteringModelType : std::nullopt;
}

std::optional<QRVString> QRVHeadedModel::getLogicalDataSpec(short &rc) {
  if (!canAnswer(rc, isAny)) return std::nullopt;
  QRVDataMining document;
  QRVLogicalDataSpec &spec = document.logicalDataSpec.open();
  std::set<QRVString> names;
  for (const QRVDataField &field : ivTransfer.ivDataFields) {
    if (field.ivUsage != QRV_ACTIVE) continue;
    // The display name goes into the specification where there is one, so two fields with
    // different names still collide when both are displayed as "Age".
    const QRVString &name = field.ivDisplayName ? *field.ivDisplayName : field.ivName;
    if (!names.insert(name).second) {
      rc = qrvRefuseModel(msg::fieldExists, {name});
      return std::nullopt;
    }
    // This is also the initial value of ivType, so a field whose type was never set ends up here.
    if (field.ivType == QRV_FROM_COLUMN) {
      rc = qrvRefuseModel(msg::fieldTypeNotValid);
      return std::nullopt;
    }
    QRVMiningField &entry = spec.miningField.add();
    entry.name.set(name);
    entry.type.set(qrvIsNumeric(field.ivType) ? QRVMiningField::NUMERICAL : QRVMiningField::CATEGORICAL);
  }
  QRVString text;
  document.buildXML(text);
  return text;
}

std::optional<double> QRVHeadedModel::getErrorRate(short &rc) {
  if (!canAnswer(rc, qrvIsTree)) return std::nullopt;
  // The default of -1 lets one comparison cover both a missing rate and a negative one.
  if (ivTransfer.ivErrorRate.value_or(-1) >= 0) return ivTransfer.ivErrorRate;
  const std::vector<int32_t> &cells = ivTransfer.ivConfusionMatrix;
  // In 64 bits the square cannot overflow: 50000 rows would give 2500000000 cells, too many for an
  // int32_t.
  const int64_t size = ivTransfer.ivConfusionMatrixSize.value_or(0);
  double all = 0, wrong = 0;
  if (size > 0 && size * size == std::ssize(cells)) {
    for (int64_t i = 0; i < std::ssize(cells); ++i) {
      all += cells[i];
      // The cells lie row after row, so i / size is the row and i % size the column, and those off
      // the diagonal are wrong. For size 2 and the cells 50, 10, 5, 35, all is 100, wrong is 15
      // and the rate 15 percent.
      if (i / size != i % size) wrong += cells[i];
    }
  }
  // A matrix that is missing, not square or full of zeros leaves all at 0. There is then no
  // division, and rc does not turn negative for it.
  if (all > 0) return 100 * wrong / all;
  QRVTRACE(QRV_MODELING, QRVTRC_BASIC, "WARNING: Error rate was requested but is not available");
  return std::nullopt;
}

std::optional<int32_t> QRVHeadedModel::getNumberOfClusters(short &rc) {
  if (!canAnswer(rc, qrvIsClustering)) return std::nullopt;
  if (!ivTransfer.ivNumberOfClusters) {
    QRVTRACE(QRV_MODELING, QRVTRC_BASIC, "WARNING: Number of clusters was requested but is not available");
    rc = qrvRefuseModel(msg::clusterCountUnknown);
  }
  return ivTransfer.ivNumberOfClusters;
}

std::optional<QRVString> QRVHeadedModel::getClusterName(short &rc, int32_t number) {
  if (!canAnswer(rc, qrvIsClustering)) return std::nullopt;
  // An unknown count becomes 0, so that every number is out of range.
  const int32_t count = ivTransfer.ivNumberOfClusters.value_or(0);
  if (number < 1 || number > count) {
    QRVTRACE(QRV_MODELING, QRVTRC_BASIC,
             "WARNING: Name of cluster " << number << " was requested but is not available!");
    rc = qrvRefuseModel(msg::noClusterWithNumber, {number});
  } else if (std::ssize(ivTransfer.ivClusterNames) != count) {
    // With five clusters but three names, number 5 would pass the range check and index past the
    // end of the names.
    rc = qrvRefuseModel(msg::clusterNameCountWrong);
  } else {
    // The entry can itself be empty, for a cluster without a name. That is no error.
    return ivTransfer.ivClusterNames[number - 1];
  }
  return std::nullopt;
}

std::optional<int32_t> QRVHeadedModel::getNumberOfAssocRules(short &rc) {
  if (!canAnswer(rc, qrvIsAssociation)) return std::nullopt;
  if (!ivTransfer.ivNumberOfAssocRules) rc = qrvRefuseModel(msg::ruleCountUnknown);
  return ivTransfer.ivNumberOfAssocRules;
}
