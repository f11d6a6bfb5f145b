// The usual numbers of a field. They give the unit in which it is measured, and the buckets of its histogram.
//
// Wrong numbers would spoil both: one amount of 99999999 makes a few thousand others look all the same. So numbers
// beyond three standard deviations from the mean are left out when they are at most one in a thousand records, and
// make the deviation more than ten times as large. More frequent ones may be a group of their own.
//
// A large wrong number may hide a smaller one, so the rest is looked through in the same way until that finds none.
#pragma once

#include "QRVNumericField.h"

class QRVSUsualNumbers {
public:
  using Summary = QRVNumericField::Summary;
  // Of a field whose values were counted one by one. They count as the task treats outliers.
  static Summary of(const QRVNumericField &field);

  QRVSUsualNumbers(const Summary &numbers, long records)
      : ivNumbers(numbers), ivMostWrong(records / cvRecordsForOneWrong) {}
  const Summary &get() const { return ivNumbers; }

  // A quick look, which spares fields without wrong numbers the search. A histogram of all numbers makes it sharper:
  // amounts often have a long tail that is not wrong.
  bool mayHoldWrongOnes() const;
  bool mayHoldWrongOnes(const QRVContinuousStatistics &histogram) const;
  bool isNear(double number) const {
    return std::abs(number - ivNumbers.mean) <= cvNear * std::sqrt(ivNumbers.variance);
  }
  // Leaves out all but the near numbers if the others are wrong, and tells whether they are.
  bool leaveOutAllBut(const Summary &near);

private:
  static constexpr long cvRecordsForOneWrong = 1000;
  static constexpr double cvNear = 3;  // standard deviations from the mean

  Summary ivNumbers;
  long ivMostWrong;
};

// The search for the usual numbers of a continuous field. Each step takes a pass over the data.
class QRVSUsualNumbersSearch {
public:
  explicit QRVSUsualNumbersSearch(QRVNumericField &field);  // whose statistics are complete
  bool isOver() const { return ivIsOver; }
  void look() {  // at the current record
    if (ivIsOver) return;
    const std::optional<double> number = ivField->getOutlierValue();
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
