// A record as the kernel sees it: one float for each feature, a category as its id.
//
// What becomes of a missing value:
//   the class    the record is skipped
//   a category   it is a category of its own, MissingCategory; unknown where the model lacks that
//   a number     in the data of a build before its tree has grown, and in its validation data, it is 0,
//                unless QRV_MISS_VAL_X_ROW skips the record or QRV_MISS_VAL_X_COL makes it unknown; elsewhere
//                it is unknown
#pragma once

#include <span>

#include "QRVDTreeFeature.h"
#include "TreeGlobal.h"

struct QRV_EXPORT DataVector {
  static constexpr std::string_view MissingCategory = "\"\"";
  static constexpr short Skipped = 1;

  // Takes the current values of the fields, each of which belongs to the feature at its position. New classes
  // get their ids here, and in a build new categories too. Returns 0 or Skipped.
  short read(const QRVDTreeFeatures &features, std::span<QRVField *const> fields, const TreeGlobal &global);

  std::vector<float> values;
  std::vector<char> known;  // false: a split on this feature cannot be decided
};

// Gives a class its row and its column in the confusion counts, if there are any and it lacks them.
QRV_EXPORT void AddNewClassLabel(const QRVString &label, QRVDClassificationResult *result);
