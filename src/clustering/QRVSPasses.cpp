// The passes over the data, in which the records find their segments.
#include <algorithm>
#include <numeric>

#include "QRVMessages.h"
#include "QRVSSegmentationModel.h"
#include "QRVTrace.h"

namespace {

constexpr double cvAccuracy = 0.02;       // passes end when a smaller part of the records moves
constexpr double cvProgressStep = 0.01;   // of a pass, between two reports; each costs a commit
constexpr long cvUnscorableRecords = 10;  // warnings about single records; then only their number is told

}  // namespace

short QRVSSegmentationModel::doSegmentation() {
  QRVTRACE(QRV_KERNEL, QRVTRC_MOST, "MDL::doSegmentation - begin");
  if (const short rc = doTrainingPasses(); rc < 0) return rc;
  QRVTRACE(QRV_KERNEL, QRVTRC_MOST, "MDL::doSegmentation - after " << ivPassNumber << " passes.");
  const short rc = doFinalPass();
  QRVTRACE(QRV_KERNEL, QRVTRC_MOST, "MDL::doSegmentation - end with rc=" << rc);
  return rc;
}

short QRVSSegmentationModel::doTrainingPasses() {
  if (const short rc = reportPhase(msg::buildingClusters, 1); rc < 0) return rc;

  ivSegments.emplace(ivResult, ivActiveFields);
  QRVSTimeBudget::Answer answer;
  do {
    ++ivPassNumber;
    short rc = qrvsReport([this](QRVMsg &to) { return to.iupdateStatusIteration(ivPassNumber, ivProgress); });
    if (rc >= 0) rc = doPass();
    if (rc < 0) return rc;
    answer = calcExecTimeIsEnough(QRVS_SEGMENTATION);
    if (answer.rc < 0) return answer.rc;
    if (rc = reportSegments(); rc < 0) return rc;
  } while (answer.morePasses > 0 && ivMovedShare >= cvAccuracy);
  return ivSegments->size() > 0 ? 0 : buildOnlySegment();
}

// Without any value there is one cluster all the same, of the first record.
short QRVSSegmentationModel::buildOnlySegment() {
  if (const short rc = ivDataInput->rewind(); rc < 0) return rc;
  if (!ivDataInput->getNextRecord()) return inputFailure();
  readRecord();
  ivSegments->open();
  ivSegments->addMember(0, ivRecord);
  ivQuality = ivSegments->calculateCondorcet();
  return 0;
}

short QRVSSegmentationModel::doFinalPass() {
  short rc = copySegmentsInResult(QRV_CLUSTER_FOR_APPLICATION);
  if (rc < 0) return rc;

  ++ivPassNumber;
  ivFinalPass = true;
  ivSimilarityThreshold = 0.5;
  ivMaxNbOfSegments = ivSegments->size();
  if (rc = reportPhase(msg::finalPass, 1); rc < 0) return rc;
  if (rc = doPass(); rc < 0) return rc;
  calcExecTimeIsEnough(QRVS_WRITING_RESULT);  // a build that came so far is finished, however late

  if (rc = calculateQuality(); rc < 0) return rc;
  writeFieldCondorcetValues();
  if (ivUnscorableRecords > cvUnscorableRecords)
    QRVMsg::exception(QRV_WARNING, QRV_KERNEL, msg::numberOfRecordsWithoutCluster, {ivUnscorableRecords});
  ivDataInput->close();
  if (QRVMsg *messaging = QRVMsg::getInstance()) messaging->iupdateStatusPhase(msg::clusteringFinished, 1, 1);
  rc = copySegmentsInResult(QRV_CLUSTER_FOR_VISUALIZATION);
  calcExecTimeIsEnough(QRVS_FINISHED);
  return rc;
}

QRVSTimeBudget::Answer QRVSSegmentationModel::calcExecTimeIsEnough(QRVSPhase phase) {
  ivWork.segments = ivSegments->size();
  return ivTimeBudget.calcExecTimeIsEnough(phase, ivWork);
}

// ---- One pass ---------------------------------------------------------------------------------------------

void QRVSSegmentationModel::readRecord() {
  for (size_t i = 0; i < ivRecord.size(); ++i) ivRecord[i] = ivActiveFields[i].getCurrentValue();
}

// Puts each record into a segment.
short QRVSSegmentationModel::doPass() {
  QRVTRACE(QRV_KERNEL, QRVTRC_MOST, "MDL::doPass - begin of pass " << ivPassNumber);
  // From the second pass on, the segments are made anew, beside those that the records are compared with.
  std::optional<QRVSSegments> renewed;
  if (ivPassNumber > 1) renewed.emplace(ivResult, ivActiveFields, ivSegments->size());
  const std::vector<long> membersBefore = ivSegments->getNbMembers();
  const long processedBefore = ivWork.processedRecords;

  if (const short rc = ivDataInput->rewind(); rc < 0) return rc;
  ivWork.recordsInPass = 0;
  ivProgress = 0;
  while (ivDataInput->getNextRecord()) {
    ++ivWork.recordsInPass;
    processOneRecord(renewed ? &*renewed : nullptr);
    const double progress = static_cast<double>(ivWork.recordsInPass) / ivWork.records;
    if (progress < ivProgress + cvProgressStep) continue;
    ivProgress = progress;
    if (const short rc = qrvsReport([=](QRVMsg &to) { return to.iupdateStatusProgress(progress); }); rc < 0)
      return rc;
  }
  if (ivDataInput->getState() != QRVDataInput::END_OF_DATA || ivWork.recordsInPass == 0)
    return inputFailure();
  QRVTRACE(QRV_KERNEL, QRVTRC_MOST, "MDL::doPass - end of pass " << ivPassNumber);

  const bool anyJoined = ivWork.processedRecords > processedBefore;  // else the segments stay what they were
  if (renewed && (ivFinalPass || anyJoined)) ivSegments.emplace(std::move(*renewed));
  if (!ivFinalPass) calcMinPercOfMovedRecords(membersBefore, ivSegments->getNbMembers());
  return 0;
}

void QRVSSegmentationModel::processOneRecord(QRVSSegments *renewed) {
  readRecord();
  if (std::ranges::none_of(ivRecord, [](const auto &value) { return value.row >= 0; })) {
    if (ivPassNumber == 1 && ++ivUnscorableRecords <= cvUnscorableRecords)
      QRVMsg::exception(QRV_WARNING, QRV_KERNEL, msg::recordJoinsNoCluster);
    return;
  }

  const std::span<const double> scores = ivSegments->score(ivRecord, ivSimilarityThreshold);
  ivWork.scorings += scores.size();
  // Of equal ones the last is the best. No branch: the processor could not foresee its way.
  size_t best = 0;
  double bestScore = -HUGE_VAL;
  for (size_t i = 0; i < scores.size(); ++i) {
    best = scores[i] >= bestScore ? i : best;
    bestScore = std::max(bestScore, scores[i]);
  }

  if (bestScore <= 0 && ivSegments->size() < ivMaxNbOfSegments) {
    best = scores.size();
    QRVTRACE(QRV_KERNEL, QRVTRC_ALL,
             "MDL::processOneRecord - create new segment " << best << " after reading record "
                                                           << ivWork.recordsInPass);
    ivSegments->open();
    if (renewed) renewed->open();
  }
  if (renewed) renewed->addMember(best, ivRecord);
  if (!ivFinalPass) ivSegments->addMember(best, ivRecord);
  ++ivWork.processedRecords;
}

// Sets the part of the records that have changed their segment, as far as the sizes of the segments show it.
// It stays 1 in the first pass, and becomes 0 when it has not become smaller, so that the passes end.
void QRVSSegmentationModel::calcMinPercOfMovedRecords(std::vector<long> before,
                                                      const std::vector<long> &now) {
  if (ivPassNumber > 1) {
    before.resize(now.size());
    long moved = 0;
    for (size_t i = 0; i < now.size(); ++i) moved += std::abs(now[i] - before[i]);
    const double share = 0.5 * moved / ivWork.records;
    ivMovedShare = share < ivMovedShare ? share : 0;
  }
  QRVTRACE(QRV_KERNEL, QRVTRC_ALL, "Mdl::calcMinPercOfMovedRecords => " << ivMovedShare);
}

// ---- Quality ----------------------------------------------------------------------------------------------

short QRVSSegmentationModel::calculateQuality() {
  ivQuality = ivSegments->calculateCondorcet();
  if (const short rc = checkIsFinite(ivQuality); rc < 0) return rc;
  return qrvsReport(
      [this](QRVMsg &to) { return to.iupdateStatusQuality(msg::condorcetValue, ivQuality.condorcetValue); });
}

// After a training pass.
short QRVSSegmentationModel::reportSegments() {
  if (ivSegments->removeEmpty() > 0) {
    const short rc =
        qrvsReport([](QRVMsg &to) { return to.iupdateStatusMessage(msg::emptyClustersRemoved); });
    if (rc < 0) return rc;
  }
  if (const short rc = calculateQuality(); rc < 0) return rc;
  traceQuality();
  return qrvsReport([this](QRVMsg &to) {
    return to.iupdateStatusMessage(
        msg::clusteringPassFinished,
        {ivPassNumber, ivSegments->size(), QRVString::fromRealCDecimal(ivQuality.condorcetValue, 3)});
  });
}

void QRVSSegmentationModel::traceQuality() const {
  if (!QRVTrace::isEnabled(QRV_KERNEL, QRVTRC_BASIC)) return;
  for (size_t i = 0; i < ivQuality.segments.size(); ++i)
    QRVMsg::trace(QRV_KERNEL, 1, msg::qualityOfCluster,
                  {ivPassNumber, i, QRVString::fromRealCDecimal(ivQuality.segments[i].condorcetValue, 6)});
  QRVMsg::trace(QRV_KERNEL, 1, msg::qualityOfClustering,
                {ivPassNumber, QRVString::fromRealCDecimal(ivQuality.condorcetValue, 6)});
}

void QRVSSegmentationModel::writeFieldCondorcetValues() const {
  if (!QRVTrace::isEnabled(QRV_KERNEL, QRVTRC_BASIC)) return;
  std::vector<size_t> fields(ivActiveFields.size());  // categories first, unlike the result
  std::iota(fields.begin(), fields.end(), 0);
  std::ranges::stable_partition(fields,
                                [this](size_t field) { return ivActiveFields[field].isCategorical(); });
  for (size_t i = 0; i < ivQuality.segments.size(); ++i)
    for (const size_t field : fields)
      QRVMsg::trace(QRV_KERNEL, 1, msg::qualityOfFieldInCluster,
                    {ivActiveFields[field].getField().getName(), i,
                     QRVString::fromRealCDecimal(ivQuality.segments[i].fieldCondorcetValues[field], 6)});
}
