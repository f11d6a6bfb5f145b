// A taxonomy arranges categories in levels: shoes are footwear, footwear is apparel. A taxonomy path leads from
// the categories of a level to broader ones, their parents. It is a table with a category in one column and its
// parent in the next.
#pragma once

#include "QRVDataInput.h"

class QRV_EXPORT QRVDTaxonomyPath {
public:
  struct Level {
    const QRVCategoricalField *field;  // of the source
    long number;
  };

  // The level of the children comes first.
  QRVDTaxonomyPath(std::unique_ptr<QRVDataSourceInput> source, std::vector<Level> levels, bool isRecursive)
      : ivSource(std::move(source)), ivLevels(std::move(levels)), ivIsRecursive(isRecursive) {}
  // A recursive one, from a keyword text (factory/QRVMappingTexts.cpp). A negative rc has been raised.
  QRVDTaxonomyPath(short &rc, QRVBuffer &in);

  const QRVString &getName() const { return ivSource->getName(); }
  QRVDataSourceInput &getSource() const { return *ivSource; }
  const std::vector<Level> &getLevels() const { return ivLevels; }
  const Level &childLevel() const { return ivLevels[0]; }
  const Level &parentLevel() const { return ivLevels[1]; }
  // In a recursive path, a category that is also a parent belongs to the level of the parents. So one table
  // can hold chains of any length.
  bool isRecursive() const { return ivIsRecursive; }

  // Calls take(category, parent) with two texts for each record and each step from a level to the next; a
  // missing one is empty.
  template <class Take>
  QRVDataInput::Pass forEachParent(Take take) const {
    return ivSource->readAll([&] {
      for (size_t i = 1; i < ivLevels.size(); ++i)
        take(ivLevels[i - 1].field->getStringValue(), ivLevels[i].field->getStringValue());
    });
  }

private:
  std::unique_ptr<QRVDataSourceInput> ivSource;
  std::vector<Level> ivLevels;
  bool ivIsRecursive;
};
