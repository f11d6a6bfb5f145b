// A classifier that holds its training records as attribute lists. The lists of numbers are sorted once,
// before the tree grows; from then on they are only scanned, and whatever is taken from them stays in order.
#pragma once

#include "AttArray.h"
#include "TreeClassifier.h"

class QRV_EXPORT GlobalSortClassifier : public TreeClassifier {
protected:
  using TreeClassifier::TreeClassifier;

  short readData(float sampleFraction) override;
  short prepareData() override;
  void cleanup() override { attLists.clear(); }

  bool isCandidate(const QRVDTreeFeature &feature) const;  // for splits
  short endLevel(int levelsGrown);
  // Raises what a failure means for the step in which it happened, unless the run was cancelled.
  short failed(msg::Number message, const QRVInserts &inserts = {}) const;

  // One for each input feature. Without any there is that of the class, so that the records can be counted.
  std::vector<std::unique_ptr<AttArray>> attLists;

private:
  short distribute(float sampleFraction);
  short checkCategories() const;  // -2 when a feature has too many of them for the classes
};
