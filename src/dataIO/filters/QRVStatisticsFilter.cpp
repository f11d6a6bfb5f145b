/*
 * Gathers field statistics as a side effect of handing on records that another reader asks for.
 * The open prepares both field lists, each delivered record updates them, and a rewind or close
 * ends the pass and completes its figures. The first pass serves continuous and discrete fields, a
 * later one only continuous fields. A field moves from the discrete to the continuous list when it
 * turns continuous, even in the middle of a pass.
 */
#include "QRVStatisticsFilter.h"

#include <algorithm>

// ---- Fields -----------------------------------------------------------------------------------------------

void QRVInStatisticsFilter::defineStatsFields(const std::vector<QRVField *> &fields) {
  // All fields start out as discrete; cleanupChangesToCont then moves those that are continuous
  // already, so it has to come after the assignment.
  ivContinuousFields.clear();
  ivDiscreteFields = fields;
  cleanupChangesToCont();
  ivStatsFieldsDefined = true;
}

void QRVInStatisticsFilter::setWithStatistics(const Names &names) {
  std::vector<QRVField *> fields;
  for (QRVField *field : getFields(names))
    if (std::ranges::find(fields, field) == fields.end()) fields.push_back(field);  // or it would count twice
  defineStatsFields(fields);
  ivWithStatistics = true;
}

void QRVInStatisticsFilter::stateChangedToCont(QRVNumericField &field) {
  std::erase(ivDiscreteFields, &field);
  if (std::ranges::find(ivContinuousFields, &field) == ivContinuousFields.end())
    ivContinuousFields.push_back(&field);
  // Unfinished statistics call for another pass, even if gathering had already ended.
  if (field.getContStatistics() && !field.getContStatistics()->isComplete()) ivStatsComplete = false;
}

void QRVInStatisticsFilter::cleanupChangesToCont() {
  // Loops over a copy, because stateChangedToCont erases from ivDiscreteFields.
  for (QRVField *field : std::vector(ivDiscreteFields))
    if (field->getFieldType() == QRV_CONTINUOUS) stateChangedToCont(static_cast<QRVNumericField &>(*field));
}

short QRVInStatisticsFilter::updateStatsFields(QRVFieldsStatistics &statistics) {
  const short rc = statistics.updateFields(ivContinuousFields, ivDiscreteFields);
  cleanupChangesToCont();  // also after a failure some may have turned continuous
  if (std::ranges::any_of(ivContinuousFields, &QRVNumericField::secondPassNeeded)) ivStatsComplete = false;
  return rc;
}

// ---- Passes -----------------------------------------------------------------------------------------------

short QRVInStatisticsFilter::open() {
  if (!ivStatsFieldsDefined) defineStatsFields(getFields());
  if (ivWithStatistics) initStatistics();
  return ivInput.open();
}

void QRVInStatisticsFilter::initStatistics() {
  for (QRVNumericField *field : ivContinuousFields)
    if (!ivStatsAreInitialized || !field->getContStatistics()) field->initContStatistics();
  for (QRVField *field : ivDiscreteFields)
    if (!ivStatsAreInitialized || !field->getDiscrStatistics()) field->initDiscrStatistics();
  ivNbPasses = 0;
  ivStatsComplete = false;
}

bool QRVInStatisticsFilter::getNextRecord() {
  if (!ivInput.getNextRecord()) return false;
  if (isGathering()) updateStatistics();
  return true;
}

void QRVInStatisticsFilter::updateStatistics() {
  if (ivNbPasses > 0) {
    for (QRVNumericField *field : ivContinuousFields) field->updateContStatistics2();
    return;
  }
  // Continuous fields go first: a field that turns continuous in the loop below joins their list
  // only afterwards, so the current record does not reach updateContStatistics for it as well.
  for (QRVNumericField *field : ivContinuousFields) field->updateContStatistics();
  bool anyTurnedContinuous = false;
  for (QRVField *field : ivDiscreteFields) anyTurnedContinuous |= field->updateDiscrStatistics();
  if (anyTurnedContinuous) cleanupChangesToCont();
}

void QRVInStatisticsFilter::gatherStats() {
  if (!isGathering()) return;
  if (++ivNbPasses == 1) {
    for (QRVNumericField *field : ivContinuousFields) field->completeContStatistics();
    for (QRVField *field : ivDiscreteFields) field->completeDiscrStatistics();
  } else {
    for (QRVNumericField *field : ivContinuousFields) field->completeContStatistics2();
  }
  ivStatsComplete = std::ranges::none_of(ivContinuousFields, &QRVNumericField::secondPassNeeded);
}

short QRVInStatisticsFilter::rewind() {
  gatherStats();
  return ivInput.rewind();
}

void QRVInStatisticsFilter::close() {
  gatherStats();
  ivInput.close();
}

// A discrete field of type QRV_NUMERIC may still turn continuous during the pass, so it rules out
// a promise.
bool QRVInStatisticsFilter::completeStatsInNextPass() const {
  if (ivNbPasses > 0) return true;
  return std::ranges::none_of(ivDiscreteFields,
                              [](const QRVField *field) { return field->getFieldType() == QRV_NUMERIC; }) &&
         std::ranges::all_of(ivContinuousFields, [](const QRVNumericField *field) {
           return field->getContStatistics() && field->getContStatistics()->freqInFirstPass();
         });
}

// During the first pass ivNbPasses is still 0, as only the rewind or close raises it, so the
// fields decide; in a second pass it is 1 and the answer is true.
bool QRVInStatisticsFilter::completedStatsInThisPass() const {
  return ivNbPasses > 0 || std::ranges::none_of(ivContinuousFields, &QRVNumericField::secondPassNeeded);
}
