// A feature is a field as the tree sees it: a number with its range, or a category with its table of ids. A
// model lists its input features first and the class feature last.
#pragma once

#include <algorithm>
#include <limits>
#include <memory>

#include "QRVDTreeHashTable.h"

// The numbers stand in text tree files and never change.
enum QRVFTRTYPE : int32_t {
  QRV_FTR_CONTINUOUS = 0,
  QRV_FTR_CATEGORICAL = 1,
  QRV_FTR_CLASSIFICATION = 2,  // a class field of categories
  QRV_FTR_REGRESSION = 3,      // a numeric one
};

class QRV_EXPORT QRVDTreeFeature {
public:
  QRVDTreeFeature(JString name, QRVFTRTYPE type) : ivType(type), ivName(std::move(name)) {}

  static JString typeString(QRVFTRTYPE type);
  const JString &name() const { return ivName; }
  void setName(const JString &name) { ivName = name; }
  bool hasCategories() const { return ivType == QRV_FTR_CATEGORICAL || ivType == QRV_FTR_CLASSIFICATION; }
  int size() const { return ivHashTable.size(); }  // the number of categories

  // A number as a record has it. Beyond the range of floats that is the nearest one, since a threshold has to be
  // finite.
  static float inRecord(double number) {
    constexpr double Largest = std::numeric_limits<float>::max();
    return static_cast<float>(std::clamp(number, -Largest, Largest));
  }

  // ---- The values that were seen --------------------------------------------------------------------------
  void updateStats(float value) {
    if (value > ivMax) ivMax = value;
    if (value < ivMin) ivMin = value;
    ivSum += value;
    ++ivCount;
  }
  double mmax() const { return ivMax; }
  double mmin() const { return ivMin; }
  double sum() const { return ivSum; }
  int count() const { return ivCount; }
  double avg() const { return ivSum / ivCount; }  // not a number before the first value
  void setMax(double value) { ivMax = value; }
  void setMin(double value) { ivMin = value; }
  void setSum(double value) { ivSum = value; }
  void setCount(int count) { ivCount = count; }
  void setAvg(float average);  // as if it were the only value

  // ---- The values that may be used ------------------------------------------------------------------------
  // For a continuous feature: any text but a number out of range. For all others: a text that is not blank
  // and contains none of the invalid values.
  bool valid(std::string_view value) const;
  void readInvalidValues(const JString &words);  // the first 256

  void printNameAndType(std::ostream &out) const;
  void print(std::ostream &out) const;  // and its categories

  int ivNumber = -1;   // the position among the model's features, and of its value in a record
  int ivOrder = -1;    // of two splits that are equally good, that on the feature of lower order wins
  float ivWeight = 1;  // divides the score of a split
  QRVFTRTYPE ivType;
  JString ivName;
  QRVDTreeHashTable ivHashTable;  // empty for a numeric feature

  double ivMax = std::numeric_limits<double>::lowest(), ivMin = std::numeric_limits<double>::max();
  double ivSum = 0;
  int ivCount = 0;

private:
  std::vector<JString> ivInvalidValues;
};

using QRVDTreeCategFtr = QRVDTreeFeature;  // where one with categories is meant
// Split conditions refer to their features, which therefore never move.
using QRVDTreeFeatures = std::vector<std::unique_ptr<QRVDTreeFeature>>;

// The position of the first feature of that name. Returns -2 with index -1 when there is none.
QRV_EXPORT short findFeature(const QRVDTreeFeatures &features, std::string_view name, int &index);

// The names of the features as a document spells them, in the order of the features.
class QRV_EXPORT FeatureDOMList {
public:
  void insert(std::u16string_view name) { _names.emplace_back(name); }
  int getIndex(std::u16string_view name) const;  // of the first such name; -1 when there is none

private:
  std::vector<std::u16string> _names;
};
