// The condition by which a node splits its records: a number is below a threshold, or a category is in a set.
// The records for which it holds go to the first child.
#pragma once

#include <algorithm>
#include <span>

#include "QRVDTreeFeature.h"

// Ids of categories, in the order in which they were given: so they are written.
class QRV_EXPORT QRVDTreeSet {
public:
  QRVDTreeSet() = default;
  explicit QRVDTreeSet(std::vector<int> ids);

  const std::vector<int> &ids() const { return ivIds; }
  int numberOfElements() const { return static_cast<int>(ivIds.size()); }
  void addAsLast(int id);
  bool contains(int id) const {
    return isSmall(id) ? ivSmallIds >> id & 1 : std::ranges::binary_search(ivLargeIds, id);
  }
  bool operator==(const QRVDTreeSet &other) const;  // in whatever order

  void print(std::ostream &out) const;
  short read(std::istream &in, int count);  // adds this many bare numbers

private:
  static bool isSmall(int id) { return id >= 0 && id < 64; }

  std::vector<int> ivIds;
  // The same ids in a form that is searched quickly: each record asks whether one of them is its own.
  uint64_t ivSmallIds = 0;      // a bit for each
  std::vector<int> ivLargeIds;  // sorted
};

class QRV_EXPORT QRVDTreeTestCondition {
public:
  // The feature outlives the condition.
  QRVDTreeTestCondition(const QRVDTreeFeature &feature, float threshold)
      : ivFeature(&feature), ivThreshold(threshold) {}
  QRVDTreeTestCondition(const QRVDTreeFeature &feature, QRVDTreeSet set)
      : ivFeature(&feature), ivSet(std::move(set)) {}

  QRVFTRTYPE ftrType() const { return ivFeature->ivType; }
  int ftrNum() const { return ivFeature->ivNumber; }

  // Whether it holds for a number or the id of a category. On a class feature it never does.
  bool apply(float value) const {
    if (ftrType() == QRV_FTR_CONTINUOUS) return value < ivThreshold;
    return ftrType() == QRV_FTR_CATEGORICAL && ivSet.contains(static_cast<int>(value));
  }
  // A record has a value for each feature.
  bool apply(std::span<const float> record) const { return apply(record[ftrNum()]); }
  int index(std::span<const float> record) const { return static_cast<int>(record[ftrNum()]); }

  void print(std::ostream &out) const;               // as in a text tree file
  void print2(std::ostream &out, bool taken) const;  // as in a rule: itself, or its opposite

  const QRVDTreeFeature *ivFeature;
  float ivThreshold = 0;  // for a continuous feature
  QRVDTreeSet ivSet;      // for a categorical one
};
