// Sorts attribute lists by value, once before the tree grows. Equal values keep their order, so that the
// result is the same wherever a list lies; what is not a number comes last.
#pragma once

#include "AttArray.h"

// In memory. The scratch becomes as long as the entries.
QRV_EXPORT void sortByValue(std::vector<SprintAtt> &entries, std::vector<SprintAtt> &scratch);

// For a list in a file. It is cut into runs that can be sorted in the free memory; these go into one more
// file, and are merged from there in a single pass.
class QRV_EXPORT Sorter {
public:
  Sorter(AttArray &list, int attNo, TreeGlobal &global);
  short sort();

private:
  short createRuns(AttArray &runs);
  short mergeRuns(const AttArray &runs);

  AttArray &ivList;
  int ivAttNo;
  TreeGlobal &ivGlobal;
  long ivRunSize;  // entries
};
