// The build up to the first pass: what the data is like, and which fields vote with which weight.
#include "QRVSSegmentationModel.h"

#include <algorithm>
#include <tuple>

#include "QRVKernelInfo.h"
#include "QRVMessages.h"
#include "QRVTrace.h"

namespace {

constexpr long cvDefaultNbOfSegments = 10;

bool isContinuous(const QRVFieldSettings &settings) {
  return settings.field->getFieldType() == QRV_CONTINUOUS;
}

bool hasTwoFrequent(std::span<const long> frequencies, double records) {
  long most = 0, secondMost = 0;
  for (const long frequency : frequencies) {
    secondMost = std::max(secondMost, std::min(most, frequency));
    most = std::max(most, frequency);
  }
  return secondMost >= QRVSActiveField::cvFrequent * records;
}

// Wrong numbers and generous limits leave the usual numbers in a few wide buckets, which tell no groups apart: of four
// equal groups each is 0.9 deviations from the next, of two it is 2. Without either, the field has laid out its buckets
// by its first values, at most 0.8 deviations wide. New ones cost a pass, so they stay unless those values have misled.
bool hasWideBuckets(const QRVSUsualNumbersSearch &search) {
  const QRVNumericField &field = search.getField();
  const double widest = search.hasFoundOthers() || field.hasLimits() ? 0.75 : 1.5;  // in deviations
  return field.getContStatistics()->getBucketWidth() > widest * std::sqrt(search.getUsualNumbers().variance);
}

// Numbers on the highest limit share the open bucket with those beyond it. They need one of their own, unless the task
// moves the others to the limit, too.
bool hidesNumbersOnLimit(const QRVSUsualNumbersSearch &search) {
  const QRVNumericField &field = search.getField();
  const QRVContinuousStatistics &histogram = *field.getContStatistics();
  const double limit = histogram.getHighestLimit();
  return search.getUsualNumbers().maximum == limit && histogram.getMaximum() > limit &&
         !(field.hasLimits() && field.getOutlierTreatment() == QRV_AS_EXTREME);
}

// The same buckets, and a very narrow one for the highest limit itself.
void initBucketsWithLimit(QRVNumericField &field, double deviation) {
  const QRVContinuousStatistics &histogram = *field.getContStatistics();
  std::vector<double> limits;  // one by one: of very many buckets there is no list
  for (long i = 0; i <= histogram.getNbBuckets(); ++i) limits.push_back(histogram.getBucket(i).upperLimit);
  const double limit = limits.back();
  limits.push_back(std::max(limit + deviation / 1e6, std::nextafter(limit, HUGE_VAL)));
  field.setStatistics(QRVContinuousStatistics({.limits = std::move(limits)}));
}

bool hasFrequentBuckets(const QRVContinuousStatistics &statistics) {
  return hasTwoFrequent(statistics.getListedFrequencies(), statistics.getTotalFrequency());
}

// A field without two frequent values says nothing: it is nearly the same for everybody, or different for everybody.
// Numbers that are rare one by one may still lie close together.
bool hasFrequentValues(const QRVField &field) {
  if (field.getFieldType() == QRV_CONTINUOUS)
    return hasFrequentBuckets(*static_cast<const QRVNumericField &>(field).getContStatistics());
  const QRVDiscreteStatistics &statistics = *field.getDiscrStatistics();
  if (hasTwoFrequent(statistics.frequencies, statistics.totalFrequency)) return true;
  if (!field.isNumeric()) return false;
  const auto &number = static_cast<const QRVNumericField &>(field);
  const QRVSUsualNumbers::Summary usual = QRVSUsualNumbers::of(number);
  return hasFrequentBuckets(number.countInBuckets(number.layoutByData(), usual.minimum, usual.maximum));
}

}  // namespace

QRVSSegmentationModel::QRVSSegmentationModel(QRVDataInput &data, std::vector<QRVFieldSettings> fields,
                                             const QRVSSettings &settings, QRVDClusteringResult &result)
    : ivResult(result),
      ivTimeBudget(settings.desiredExecTime, settings.minPercData),
      ivDataInput(&data),
      ivFields(std::move(fields)),
      ivMaxNbOfSegments(settings.maxNbOfSegments > 0 ? settings.maxNbOfSegments : cvDefaultNbOfSegments),
      ivSimilarityThreshold(settings.similarityThreshold) {}

short QRVSSegmentationModel::build() {
  using Step = short (QRVSSegmentationModel::*)();
  for (const Step step :
       {&QRVSSegmentationModel::start, &QRVSSegmentationModel::gatherStatistics,
        &QRVSSegmentationModel::findUsualNumbers, &QRVSSegmentationModel::convertAct2SupplFields,
        &QRVSSegmentationModel::prepareFields, &QRVSSegmentationModel::doSegmentation,
        &QRVSSegmentationModel::copyRestInResult}) {
    if (const short rc = (this->*step)(); rc < 0) return rc;
  }
  return 0;
}

short QRVSSegmentationModel::reportPhase(msg::Number phase, long iteration) {
  ivProgress = 0;
  return qrvsReport([=](QRVMsg &messaging) { return messaging.iupdateStatusPhase(phase, iteration, 0); });
}

short QRVSSegmentationModel::inputFailure() {
  const QRVDataInput::State state = ivDataInput->getState();
  ivDataInput->close();
  if (state == QRVDataInput::END_OF_DATA)
    return QRVMsg::exception(QRV_ERROR, QRV_KERNEL, msg::noInputRecords);
  if (state == QRVDataInput::FAILED) return QRVMsg::exception(QRV_ERROR, QRV_KERNEL, msg::readingInputFailed);
  return QRVMsg::exception(QRV_ERROR, QRV_KERNEL, msg::inputClosed);
}

short QRVSSegmentationModel::checkIsFinite(const QRVSQuality &quality) {
  return quality.isFinite ? 0 : QRVMsg::exception(QRV_ERROR, QRV_KERNEL, msg::weightOrScaleOutOfRange);
}

// ---- The start --------------------------------------------------------------------------------------------

short QRVSSegmentationModel::start() {
  static constexpr msg::Number phases[] = {msg::clusteringStarts, msg::gatheringStatistics,
                                           msg::buildingClusters, msg::finalPass, msg::clusteringFinished};
  QRVTRACE(QRV_KERNEL, QRVTRC_MOST, "MDL::ctor - begin QRVSSegmentationModel(parameters*)");
  QRVMsg *messaging = QRVMsg::getInstance();
  if (!messaging) return QRV_ERROR;
  short rc = messaging->iwriteKernelInfo({.phaseIds = phases, .maxExecTime = ivTimeBudget.getMinutes()});
  if (rc >= 0) rc = reportPhase(msg::clusteringStarts, 1);
  if (rc < 0) return rc;

  if (!(ivSimilarityThreshold >= 0 && ivSimilarityThreshold <= 1)) {
    QRVMsg::exception(QRV_WARNING, QRV_KERNEL, msg::similarityThresholdReplaced);
    ivSimilarityThreshold = 0.5;
  }
  QRVTRACE(QRV_KERNEL, QRVTRC_ALL, "MDL::ctor - read parameters from parameter class done");
  eliminateDuplicateFields();
  return openData();
}

// Opens all of the data or, when there is no time for that, a sample.
short QRVSSegmentationModel::openData() {
  ivWork.allFields = ivFields.size();
  ivWork.activeFields = std::ranges::count(ivFields, QRV_ACTIVE, &QRVFieldSettings::usage);
  ivWork.expectedSegments = std::floor(ivMaxNbOfSegments * std::sqrt(ivSimilarityThreshold));
  if (ivTimeBudget.hasLimit()) ivWork.records = ivDataInput->getInputSize();
  const QRVSTimeBudget::Answer answer = ivTimeBudget.calcExecTimeIsEnough(QRVS_STARTING, ivWork);
  if (answer.rc < 0) return answer.rc;
  if (answer.samplePercent < 100) {
    ivSampleFilter.emplace(*ivDataInput).setSamplePercent(answer.samplePercent);
    ivDataInput = &*ivSampleFilter;
    ivWork.records = ivDataInput->getInputSize();
  }

  std::vector<QRVField *> fields;
  for (const QRVFieldSettings &settings : ivFields) fields.push_back(settings.field);
  ivStatisticsFilter.emplace(*ivDataInput).defineStatsFields(fields);
  ivDataInput = &*ivStatisticsFilter;
  const short rc = ivDataInput->open();
  QRVTRACE(QRV_KERNEL, QRVTRC_ALL, "MDL::ctor - open data cursor returned rc=" << rc);
  if (rc < 0) return rc;
  return qrvsReport([](QRVMsg &messaging) { return messaging.iupdateStatusProgress(1); });
}

// Of two fields with one name an active one stays, else the first one.
void QRVSSegmentationModel::eliminateDuplicateFields() {
  std::ranges::stable_partition(
      ivFields, [](const QRVFieldSettings &settings) { return settings.usage == QRV_ACTIVE; });
  std::vector<QRVFieldSettings> kept;
  for (const QRVFieldSettings &settings : ivFields) {
    const QRVString &name = settings.field->getName();
    const auto same = std::ranges::find_if(
        kept, [&name](const QRVFieldSettings &other) { return other.field->getName() == name; });
    if (same == kept.end())
      kept.push_back(settings);
    else if (same->usage == QRV_ACTIVE)
      QRVMsg::exception(QRV_WARNING, QRV_KERNEL, msg::repeatedFieldNameIgnored, {name});
  }
  ivFields = std::move(kept);
  QRVTRACE(QRV_KERNEL, QRVTRC_ALL, "MDL::ctor - after elimFields  statFlds=" << ivFields.size());
  for (const QRVFieldSettings &settings : ivFields)
    QRVTRACE(QRV_KERNEL, QRVTRC_ALL, "MDL:: ctor - StatFldName=" << settings.field->getName());
}

// ---- Statistics -------------------------------------------------------------------------------------------

// One pass over the data, or two when the first has to find out what a numeric field is like.
short QRVSSegmentationModel::gatherStatistics() {
  do {
    if (const short rc = doPrePass([] {}); rc < 0) return rc;
    ivWork.continuousFields = std::ranges::count_if(ivFields, isContinuous);
    const short rc = ivTimeBudget.calcExecTimeIsEnough(QRVS_STATISTICS, ivWork).rc;
    if (rc < 0) return rc;
  } while (!ivWork.statsComplete && ivWork.prePasses < 2);
  return 0;
}

template <class Look>
short QRVSSegmentationModel::doPrePass(Look lookAtRecord) {
  const int pass = ++ivWork.prePasses;
  if (const short rc = reportPhase(msg::gatheringStatistics, pass); rc < 0) return rc;
  QRVTRACE(QRV_KERNEL, QRVTRC_MOST, "MDL::doPrePass(" << pass << ") - begin");

  ivWork.statsComplete = ivStatisticsFilter->completeStatsInNextPass();
  ivWork.recordsInPass = 0;
  while (ivDataInput->getNextRecord()) {
    ++ivWork.recordsInPass;
    lookAtRecord();
  }
  if (ivDataInput->getState() != QRVDataInput::END_OF_DATA || ivWork.recordsInPass == 0)
    return inputFailure();
  ivWork.records = ivWork.recordsInPass;
  ivWork.processedRecords += ivWork.recordsInPass;
  ivWork.statsComplete |= ivStatisticsFilter->completedStatsInThisPass();
  if (const short rc = ivDataInput->rewind(); rc < 0) return rc;

  const short rc = qrvsReport([](QRVMsg &messaging) { return messaging.iupdateStatusProgress(1); });
  QRVTRACE(QRV_KERNEL, QRVTRC_MOST, "MDL::doPrePass(" << pass << ") - end rc=" << rc);
  return rc;
}

// Takes more passes, but only when a continuous field has wrong numbers, outliers that the task treats, or limits that
// are far away. The last pass counts the numbers in new buckets, where the old ones are spoilt.
short QRVSSegmentationModel::findUsualNumbers() {
  std::vector<QRVSUsualNumbersSearch> searches;
  for (const QRVFieldSettings &settings : ivFields)
    if (settings.usage == QRV_ACTIVE && isContinuous(settings))
      searches.emplace_back(static_cast<QRVNumericField &>(*settings.field));

  while (!std::ranges::all_of(searches, &QRVSUsualNumbersSearch::isOver)) {
    const short rc = doPrePass([&searches] {
      for (QRVSUsualNumbersSearch &search : searches) search.look();
    });
    if (rc < 0) return rc;
    for (QRVSUsualNumbersSearch &search : searches) search.endPass();
  }

  std::vector<QRVNumericField *> laidOutAnew;
  for (const QRVSUsualNumbersSearch &search : searches) {
    QRVNumericField &field = search.getField();
    const QRVSUsualNumbers::Summary &usual = search.getUsualNumbers();
    if (search.hasFoundOthers()) ivUsualNumbers[&field] = usual;
    if (hasWideBuckets(search))
      field.initBucketsFor(usual);
    else if (hidesNumbersOnLimit(search))
      initBucketsWithLimit(field, std::sqrt(usual.variance));
    else
      continue;
    laidOutAnew.push_back(&field);
  }
  if (laidOutAnew.empty()) return 0;
  const short rc = doPrePass([&laidOutAnew] {
    for (QRVNumericField *field : laidOutAnew) field->updateContStatistics();
  });
  for (QRVNumericField *field : laidOutAnew) field->completeContStatistics();
  return rc;
}

// ---- Fields -----------------------------------------------------------------------------------------------

// Makes the active fields supplementary that say nothing, unless the task wants them to be active. They
// follow those that the task itself has made supplementary.
short QRVSSegmentationModel::convertAct2SupplFields() {
  const auto converted = std::ranges::stable_partition(ivFields, [](const QRVFieldSettings &settings) {
    return settings.usage != QRV_ACTIVE || settings.usageGiven || hasFrequentValues(*settings.field);
  });
  for (QRVFieldSettings &settings : converted) {
    QRVMsg::exception(QRV_WARNING, QRV_KERNEL, msg::fieldMadeSupplementary, {settings.field->getName()});
    settings.usage = QRV_SUPPLEMENTARY;
  }
  ivWork.activeFields = std::ranges::count(ivFields, QRV_ACTIVE, &QRVFieldSettings::usage);
  return ivWork.activeFields > 0 ? 0 : QRVMsg::exception(QRV_ERROR, QRV_KERNEL, msg::noActiveFieldLeft);
}

short QRVSSegmentationModel::prepareFields() {
  std::ranges::stable_sort(ivFields, {}, [](const QRVFieldSettings &settings) {
    return std::tuple(isContinuous(settings), settings.usage != QRV_ACTIVE, !settings.field->isNumeric());
  });
  if (const short rc = initResult(); rc < 0) return rc;

  short warned = 0;
  size_t nbDiscrete = 0, nbContinuous = 0;
  for (const QRVFieldSettings &settings : ivFields) {
    const size_t place = isContinuous(settings) ? nbContinuous++ : nbDiscrete++;
    if (settings.usage != QRV_ACTIVE) continue;
    const auto usual = ivUsualNumbers.find(settings.field);
    QRVSActiveField &field = ivActiveFields.emplace_back(
        warned, settings, place, usual == ivUsualNumbers.end() ? nullptr : &usual->second);
    if (warned < 0) return warned;
    if (!settings.similarities) continue;
    if (const short rc = field.doValueMapping(*settings.similarities); rc < 0) return rc;
  }
  ivRecord.resize(ivActiveFields.size());
  if (const short rc = calculateValueWeights(); rc < 0) return rc;
  QRVTRACE(QRV_KERNEL, QRVTRC_ALL, "MDL::ctor - after calculateValueWeights rc=" << warned);

  QRVSSegments all(ivResult, ivActiveFields, 1);
  if (const short rc = all.addAllRecords(); rc < 0) return rc;
  const QRVSQuality quality = all.calculateCondorcet();
  QRVTRACE(QRV_KERNEL, QRVTRC_ALL, "MDL::ctor - after constructGlobalSegment rc=" << warned);
  if (const short rc = checkIsFinite(quality); rc < 0) return rc;
  describeActiveFields(quality);
  QRVTRACE(QRV_KERNEL, QRVTRC_MOST, "MDL::ctor - end QRVSSegmentationModel(parameters*)");
  return 0;
}

short QRVSSegmentationModel::calculateValueWeights() {
  QRVSSegments all(ivResult, ivActiveFields, 1);
  if (const short rc = all.addAllRecords(); rc < 0) return rc;
  for (size_t i = 0; i < ivActiveFields.size(); ++i) {
    QRVSActiveField &field = ivActiveFields[i];
    if (field.getValueWeighting() != QRV_NO_WEIGHTING) field.setValueWeights(all.calculateProbabilities(i));
  }
  return 0;
}
