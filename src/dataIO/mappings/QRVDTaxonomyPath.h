// A taxonomy arranges categories in levels: shoes are footwear, footwear is apparel. A taxonomy path is one
// step in it, from the categories of a level to broader ones, their parents. It is a table with a category in
// one column and its parent in another.
#pragma once

#include "QRVDataInput.h"

class QRVDTaxonomyPath {
public:
  // The source has two fields: the category, then its parent.
  QRVDTaxonomyPath(std::unique_ptr<QRVDataSourceInput> source, long childLevel, long parentLevel,
                   bool isRecursive)
      : ivSource(std::move(source)),
        ivChildLevel(childLevel),
        ivParentLevel(parentLevel),
        ivIsRecursive(isRecursive) {}

  const QRVString &getName() const { return ivSource->getName(); }
  long getChildLevel() const { return ivChildLevel; }
  long getParentLevel() const { return ivParentLevel; }
  // In a recursive path, a category that is also a parent belongs to the level of the parents. So one table
  // can hold chains of any length.
  bool isRecursive() const { return ivIsRecursive; }

  // Calls take(category, parent) with two texts for each record; a missing one is empty. Returns -2 when the
  // table cannot be read to its end.
  template <class Take>
  short forEachParent(Take take) const {
    const QRVField &category = *ivSource->getFields()[0], &parent = *ivSource->getFields()[1];
    return ivSource->forEachRecord([&] { take(category.getStringValue(), parent.getStringValue()); });
  }

private:
  std::unique_ptr<QRVDataSourceInput> ivSource;
  long ivChildLevel, ivParentLevel;
  bool ivIsRecursive;
};
