#include "DataVector.h"

#include <cstdlib>

#include "QRVCategoricalField.h"
#include "QRVNumber.h"

namespace {

// Nothing for a missing value.
std::optional<float> numberIn(const QRVField &field) {
  if (!field.isValidValue()) return std::nullopt;
  const double value = field.getRealValue();
  if (std::isnan(value) || std::fpclassify(value) == FP_SUBNORMAL) return std::nullopt;
  return QRVDTreeFeature::inRecord(value);
}

// Empty for a missing value. The text lies in the field or, when it had to be made, in the buffer.
std::string_view categoryIn(const QRVField &field, const QRVDTreeFeature &feature, QRVString &buffer) {
  if (!field.isValidValue()) return {};
  if (field.isNumeric()) buffer = field.getStringValue();
  const std::string_view text =
      field.isNumeric() ? buffer.view() : static_cast<const QRVCategoricalField &>(field).getValue();
  return feature.valid(text) ? qrvRemoveTrailingBlanks(text) : std::string_view();
}

// A model keeps its texts in UTF-16, where bytes that the code page lacks are replaced. A category is known
// by that text from the start, or no record would have it any more once the model is stored.
int idOf(std::string_view text, QRVDTreeHashTable &categories, bool lookupOnly) {
  if (const int id = categories.lookup(text); id >= 0) return id;
  const auto isAscii = [](unsigned char byte) { return byte < 0x80; };
  if (std::ranges::all_of(text, isAscii)) return categories.convert(text, lookupOnly);
  const std::u16string units = QRVString(text).asUTF16();
  return categories.convert(QRVString(QRVUTF16ptr{units}).view(), lookupOnly);
}

}  // namespace

short DataVector::read(const QRVDTreeFeatures &features, std::span<QRVField *const> fields,
                       const TreeGlobal &global) {
  values.resize(fields.size());
  known.resize(fields.size());
  const bool isBuild = global.ivMode == QRV_BUILD_MODE;
  QRVString buffer;
  for (size_t i = 0; i < fields.size(); ++i) {
    QRVDTreeFeature &feature = *features[i];
    const bool isClass = feature.ivType == QRV_FTR_CLASSIFICATION || feature.ivType == QRV_FTR_REGRESSION;
    if (!feature.hasCategories()) {
      const std::optional<float> number = numberIn(*fields[i]);
      values[i] = number.value_or(0);
      known[i] = number.has_value();
      if (number) continue;
      if (isClass) return Skipped;
      if (!isBuild || global.phase != TreeGlobal::NOT_GROWN) continue;
      if (std::getenv("QRV_MISS_VAL_X_ROW")) return Skipped;
      known[i] = !std::getenv("QRV_MISS_VAL_X_COL");
      continue;
    }

    std::string_view text = categoryIn(*fields[i], feature, buffer);
    if (text.empty() && isClass) return Skipped;
    if (text.empty()) text = MissingCategory;
    const int id = idOf(text, feature.ivHashTable, !isBuild && !isClass);
    values[i] = static_cast<float>(id);
    known[i] = id < feature.size() || (global.recordTextMode && text != MissingCategory);
    // The confusion counts have no row yet for a class that a stored model lacks, or the sample of a build.
    QRVDClassificationResult *counts = global.ivTestResult.get();
    if (isClass && counts && id >= std::ssize(counts->getLabels()))
      AddNewClassLabel(feature.ivHashTable.lookup(id), counts);
  }
  return 0;
}

void AddNewClassLabel(const QRVString &label, QRVDClassificationResult *result) {
  if (result && std::ranges::find(result->getLabels(), label) == result->getLabels().end())
    result->addLabel(label);
}
