// The usual numbers of a field. They give the unit in which it is measured, and the buckets of its histogram.
//
// Wrong numbers would spoil both: one amount of 99999999 makes a few thousand others look all the same. So numbers that
// are more than 30 standard deviations of the others away are left out when they are at most one in a thousand records,
// or a single one. More frequent ones may be a group of their own.
//
// A large wrong number may hide a smaller one, so the rest is looked through in the same way until that finds none.
#pragma once

#include <algorithm>

#include "QRVNumericField.h"

class QRVSUsualNumbers {
public:
  using Summary = QRVNumericField::Summary;
  // Of a field whose values were counted one by one. They count as the task treats outliers.
  static Summary of(const QRVNumericField &field);

  QRVSUsualNumbers(const Summary &numbers, long records)
      : ivNumbers(numbers), ivMostWrong(std::max(1L, records / cvRecordsForOneWrong)) {}
  const Summary &get() const { return ivNumbers; }

  // Too near the mean to be a wrong number, or hidden by one that is farther away.
  bool isNear(double number) const;
  // A quick look, which spares fields the search: all but some with a very long tail.
  bool mayHoldWrongOnes() const { return !isNear(ivNumbers.minimum) || !isNear(ivNumbers.maximum); }
  // Leaves out all but the near numbers if the others are wrong, and tells whether they are.
  bool leaveOutAllBut(const Summary &near);

private:
  static constexpr long cvRecordsForOneWrong = 1000;
  static constexpr double cvFar = 30 * 30;  // the square of the 30 deviations

  Summary ivNumbers;
  long ivMostWrong;  // of those that are left
};

// The search for the usual numbers of a continuous field. Each step takes a pass over the data.
class QRVSUsualNumbersSearch {
public:
  explicit QRVSUsualNumbersSearch(QRVNumericField &field);  // whose statistics are complete
  bool isOver() const { return ivIsOver; }
  void look() {  // at the current record
    if (ivIsOver || !ivField->isValidValue()) return;
    // Without limits of its own, a field treats what lies beyond its histogram, which wrong numbers may have spoilt.
    const double value = ivField->getRealValue();
    const std::optional<double> number =
        ivField->hasLimits() ? ivField->getOutlierValueOfValue(value) : value;
    if (number && (!ivUsual || ivUsual->isNear(*number))) ivTaken.update(*number, true);
  }
  void endPass();

  QRVNumericField &getField() const { return *ivField; }
  bool hasFoundOthers() const { return ivHasFoundOthers; }
  const QRVSUsualNumbers::Summary &getUsualNumbers() const { return ivUsual->get(); }

private:
  QRVNumericField *ivField;
  // Nothing before the first pass when the task treats outliers: the statistics do not tell what becomes of them.
  std::optional<QRVSUsualNumbers> ivUsual;
  QRVContinuousStatistics ivTaken;  // in this pass
  bool ivIsOver = false, ivHasFoundOthers = false;
};
