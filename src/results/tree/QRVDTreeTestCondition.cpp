/*
 * Builds and extends a set of category ids, keeping its search forms in step with the ordered
 * list: ids 0 to 63 as bits, others in a sorted list.
 */
#include "QRVDTreeTestCondition.h"

QRVDTreeSet::QRVDTreeSet(std::vector<int> ids) : ivIds(std::move(ids)) {
  for (const int id : ivIds) {
    if (isSmall(id))
      ivSmallIds |= uint64_t{1} << id;
    else
      ivLargeIds.push_back(id);
  }
  // contains() does a binary search on this list.
  std::ranges::sort(ivLargeIds);
}

void QRVDTreeSet::addAsLast(int id) {
  ivIds.push_back(id);
  if (isSmall(id))
    ivSmallIds |= uint64_t{1} << id;
  else
    ivLargeIds.insert(std::ranges::upper_bound(ivLargeIds, id), id);
}

bool QRVDTreeSet::operator==(const QRVDTreeSet &other) const {
  return ivIds.size() == other.ivIds.size() &&
         std::ranges::all_of(ivIds, [&other](int id) { return other.contains(id); });
}
