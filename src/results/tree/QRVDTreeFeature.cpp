/*
 * Judges whether a field's text may be used as a value, and finds features by name. The kind of
 * the feature picks the test: numeric text is judged by its range alone, other text by blanks and
 * by the list that readInvalidValues fills, so that list has to be read first.
 */
#include "QRVDTreeFeature.h"

#include <algorithm>
#include <cerrno>
#include <cstdlib>

#include "QRVNumber.h"
#include "QRVSeverity.h"

JString QRVDTreeFeature::typeString(QRVFTRTYPE type) {
  switch (type) {
    case QRV_FTR_CONTINUOUS:
      return "Continuous";
    case QRV_FTR_CATEGORICAL:
      return "Categorical";
    case QRV_FTR_CLASSIFICATION:
      return "Classification";
    case QRV_FTR_REGRESSION:
      return "Regression";
  }
  return "Unknown QRVDTreeFeature type";
}

// The minimum and maximum stay as they were.
void QRVDTreeFeature::setAvg(float average) {
  ivSum = average;
  ivCount = 1;
}

bool QRVDTreeFeature::valid(std::string_view value) const {
  if (ivType == QRV_FTR_CONTINUOUS) {
    const std::string text(value);
    // strtod sets errno on a range error but never clears it, so an old error would reject a good
    // number. 1e999 is refused, while abc converts to 0 and passes.
    errno = 0;
    std::strtod(text.c_str(), nullptr);
    return errno == 0;
  }
  if (qrvIsNullOrOnlyBlanks(value)) return false;
  // An invalid value counts wherever it occurs: with "n/a" in the list, "xn/a1" is refused as
  // well.
  const auto occurs = [value](const JString &word) { return JString(value).find(word) != JString::npos; };
  return std::ranges::none_of(ivInvalidValues, occurs);
}

void QRVDTreeFeature::readInvalidValues(const JString &words) {
  constexpr size_t MostInvalidValues = 256;
  ivInvalidValues = words.words();
  if (ivInvalidValues.size() > MostInvalidValues) ivInvalidValues.resize(MostInvalidValues);
}

short findFeature(const QRVDTreeFeatures &features, std::string_view name, int &index) {
  const auto found = std::ranges::find(features, name, [](const auto &each) { return each->name().view(); });
  index = found == features.end() ? -1 : static_cast<int>(found - features.begin());
  return index < 0 ? QRV_ERROR : 0;
}

int FeatureDOMList::getIndex(std::u16string_view name) const {
  const auto found = std::ranges::find(_names, name);
  return found == _names.end() ? -1 : static_cast<int>(found - _names.begin());
}
