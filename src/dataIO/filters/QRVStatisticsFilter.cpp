#include "QRVStatisticsFilter.h"

#include <algorithm>

void QRVInStatisticsFilter::setWithStatistics(const std::vector<QRVField *> &fields) {
  ivContinuousFields.clear();
  ivDiscreteFields = fields;
  moveContinuousFields();
  ivFieldsChosen = true;
}

short QRVInStatisticsFilter::open() {
  if (!ivFieldsChosen) setWithStatistics(getFields());
  for (QRVNumericField *field : ivContinuousFields) field->initContStatistics();
  for (QRVField *field : ivDiscreteFields) field->initDiscrStatistics();
  ivNbPasses = 0;
  ivStatsComplete = false;
  return ivInput.open();
}

bool QRVInStatisticsFilter::getNextRecord() {
  if (!ivInput.getNextRecord()) return false;
  if (!ivStatsComplete) updateStatistics();
  return true;
}

void QRVInStatisticsFilter::updateStatistics() {
  if (ivNbPasses > 0) {
    for (QRVNumericField *field : ivContinuousFields) field->updateContStatistics2();
    return;
  }
  for (QRVNumericField *field : ivContinuousFields) field->updateContStatistics();
  bool anyTurnedContinuous = false;
  for (QRVField *field : ivDiscreteFields) anyTurnedContinuous |= field->updateDiscrStatistics();
  if (anyTurnedContinuous) moveContinuousFields();
}

// Numeric fields leave the discrete ones with the first value too many.
void QRVInStatisticsFilter::moveContinuousFields() {
  std::erase_if(ivDiscreteFields, [this](QRVField *field) {
    const bool isContinuous = field->getFieldType() == QRV_CONTINUOUS;
    if (isContinuous) ivContinuousFields.push_back(static_cast<QRVNumericField *>(field));
    return isContinuous;
  });
}

void QRVInStatisticsFilter::endPass() {
  if (ivStatsComplete) return;
  if (++ivNbPasses == 1) {
    for (QRVNumericField *field : ivContinuousFields) field->completeContStatistics();
    for (QRVField *field : ivDiscreteFields) field->completeDiscrStatistics();
  } else {
    for (QRVNumericField *field : ivContinuousFields) field->completeContStatistics2();
  }
  ivStatsComplete = std::ranges::none_of(ivContinuousFields, &QRVNumericField::secondPassNeeded);
}

short QRVInStatisticsFilter::rewind() {
  endPass();
  return ivInput.rewind();
}

void QRVInStatisticsFilter::close() {
  endPass();
  ivInput.close();
}

bool QRVInStatisticsFilter::completeStatsInNextPass() const {
  if (ivNbPasses > 0) return true;
  return std::ranges::none_of(ivDiscreteFields,
                              [](const QRVField *field) { return field->getFieldType() == QRV_NUMERIC; }) &&
         std::ranges::all_of(ivContinuousFields, [](const QRVNumericField *field) {
           return field->getContStatistics() && field->getContStatistics()->freqInFirstPass();
         });
}

bool QRVInStatisticsFilter::completedStatsInThisPass() const {
  return ivNbPasses > 0 || std::ranges::none_of(ivContinuousFields, &QRVNumericField::secondPassNeeded);
}
