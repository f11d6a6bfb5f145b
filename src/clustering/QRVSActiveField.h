// An active field is one that has a vote in the clustering. This class knows how alike any two values of the
// field are, and how much a vote counts.
//
// Its values have numbers, the rows of QRVSSegments: of a discrete field the value index, of a continuous one
// the bucket of its histogram. Everything is prepared after the statistics of the field are complete, and
// stays as it is while the records are read.
#pragma once

#include <optional>
#include <vector>

#include "QRVDMatrix.h"
#include "QRVMiningParameters.h"
#include "QRVSSimilarity.h"
#include "QRVSUsualNumbers.h"

class QRVSActiveField {
public:
  static constexpr double cvFrequent = 0.02;  // the part of the records that has a frequent value

  // The place is that of the field among the discrete fields of the result, or among the continuous ones.
  // Raises a warning for each setting that it cannot use; rc becomes 1 when that concerns the distance unit, and
  // negative when the build is to stop. A continuous field is measured by its usual numbers; without them, by all.
  QRVSActiveField(short &rc, const QRVFieldSettings &settings, size_t place,
                  const QRVSUsualNumbers::Summary *usual = nullptr);
  // Takes the similarities that the task gives for pairs of discrete values. Those of all other pairs stay.
  short doValueMapping(const QRVDValueMapping &similarities);

  size_t getPlace() const { return ivPlace; }
  const QRVField &getField() const { return *ivField; }
  bool isCategorical() const { return !ivNumber; }
  bool isContinuous() const { return ivIntegrals.has_value(); }
  bool isWithoutOutliers() const { return ivNumber && ivNumber->getOutlierTreatment() == QRV_AS_MISSING; }
  // Two numbers this far apart are half alike. Categories have no distance.
  std::optional<double> getDistanceUnit() const { return ivDistanceUnit; }
  // Null unless the task gives some.
  const QRVDSymmMatrix<double> *getGivenSimilarities() const {
    return ivSimilaritiesGiven ? &ivSimilarities : nullptr;
  }

  double getWeight() const { return ivWeight; }  // of the field among all fields
  QRV_WeightingType getValueWeighting() const { return ivValueWeighting; }
  // Gives rare values more weight: that two records share one says more. The probability of a value is the
  // part of all records that are like it.
  void setValueWeights(const std::vector<double> &probabilities);

  // ---- Values ---------------------------------------------------------------------------------------------
  struct Row {
    double weight = 1;      // of a member with this value, among all members
    double rootWeight = 1;  // both sides of a vote bring in the root of their weight
    bool takesPart = true;  // not when it is an outlier that the task has taken out
    // What a member gives to its own row: how alike its value is to itself, or its density in the bucket,
    // where members count as evenly spread.
    double ownVote = 1;
    // Of a bucket whose members all count as one number.
    std::optional<double> point = {};
  };
  const std::vector<Row> &getRows() const { return ivRows; }
  const std::vector<long> &getRowsWithPoint() const { return ivRowsWithPoint; }

  struct Value {
    long row = -1;      // negative: missing, or without a vote for another reason
    double number = 0;  // of a continuous field
    double rootWeight = 1;
  };
  Value getCurrentValue() const;
  Value getValueOfNumber(double number) const;  // of a continuous field

  // ---- Similarity -----------------------------------------------------------------------------------------
  // Calls take(row, votes) for everything that a member with this value adds to the votes for some value.
  template <class Take>
  void forEachVote(long row, Take take) const {
    const double rootWeight = ivRows[row].rootWeight;
    take(row, rootWeight * ivRows[row].ownVote);
    if (isContinuous() || (isCategorical() && !ivSimilaritiesGiven)) return;
    if (ivSimilarities.getState() == QRVMAT_SYMM_DENSE) {
      for (long other = 0; other < ivSimilarities.getNbRows(); ++other)
        if (other != row) take(other, rootWeight * ivSimilarities.getElement(row, other));
    } else {
      for (const auto &[other, similarity] : ivSimilarities.getCells(row))
        if (other != row) take(other, rootWeight * similarity);
    }
  }
  // Of a continuous field: the limits of its regular buckets, and how alike a number is to those within.
  const std::vector<double> &getLimits() const { return ivLimits; }
  const QRVSIntegralTable &getIntegrals() const { return *ivIntegrals; }

private:
  double distanceUnit(short &rc, const QRVSUsualNumbers::Summary *usual) const;
  long indexOf(const QRVString &value);
  short compareNumbers();
  void layOutBuckets(const QRVSUsualNumbers::Summary *usual);
  void layOutOpenBucket(long number, const QRVSUsualNumbers::Summary *usual);

  QRVField *ivField;
  const QRVNumericField *ivNumber;  // the same; null for categories
  size_t ivPlace;
  double ivWeight;
  QRV_WeightingType ivValueWeighting;
  std::optional<double> ivDistanceUnit;
  std::vector<Row> ivRows;

  QRVDSymmMatrix<double> ivSimilarities;  // of the values of a discrete field
  bool ivSimilaritiesGiven = false;

  std::optional<QRVSIntegralTable> ivIntegrals;  // these of a continuous field
  std::vector<double> ivLimits;
  std::vector<long> ivRowsWithPoint;
};

// Every value of every record goes through these two.

inline QRVSActiveField::Value QRVSActiveField::getCurrentValue() const {
  if (ivNumber && !ivNumber->getOutlierValue()) return {};
  if (!isContinuous()) {
    const long row = ivField->getIndexValue();
    return row < 0 ? Value() : Value{row, 0, ivRows[row].rootWeight};
  }
  const double number = ivNumber->getRealValue(), treated = *ivNumber->getOutlierValue();
  Value value = getValueOfNumber(number);
  if (treated == number || ivRows[value.row].point) return value;
  // An outlier that the task moves votes from there, but is a member of its open bucket.
  return {value.row, treated, getValueOfNumber(treated).rootWeight};
}

inline QRVSActiveField::Value QRVSActiveField::getValueOfNumber(double number) const {
  const long bucket = ivNumber->getContStatistics()->getHistoBucket(number);
  const Row &row = ivRows[bucket];
  return {bucket, row.point.value_or(number), row.rootWeight};
}
