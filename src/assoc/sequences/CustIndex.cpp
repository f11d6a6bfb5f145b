#include "CustIndex.h"

#include <algorithm>
#include <utility>

#include "Customer.h"

namespace assoc {

void CustIndex::set_index(const Customer &customer) {
  occ_time.resize(customer.num_items());
  occ_next.resize(customer.num_items());
  for (int32_t element = customer.num_items() - 1; element >= 0; --element) {
    occ_time[element] = customer.time(element);
    occ_next[element] = std::exchange(first_occ[customer.ivItems[element]], element);
  }
}

void CustIndex::reset_index(const Customer &customer) {
  for (const Item item : customer.ivItems) first_occ[item] = None;
}

CustIndex::Time CustIndex::find_item(Item item, Time from) const {
  int32_t element = first_occ[item];
  while (element != None && occ_time[element] < from) element = occ_next[element];
  return element == None ? Never : occ_time[element];
}

CustIndex::Time CustIndex::find_itemset(const Sequence &sequence, size_t position, Time from) const {
  Time end;
  return find_fuzzy_itemset(sequence, position, from, 0, end);
}

// When the items lie too far apart, the latest of them cannot come earlier: the others are looked for again,
// nearer to it.
CustIndex::Time CustIndex::find_fuzzy_itemset(const Sequence &sequence, size_t position, Time from,
                                              Time window, Time &end) const {
  window = std::max<Time>(window, 0);
  for (const Items itemset = sequence.itemset_at(position);; from = end - window) {
    Time start = INT64_MAX;
    end = Never;
    for (const Item item : itemset) {
      const Time time = find_item(item, from);
      if (time == Never) {
        end = Never;
        return Never;
      }
      start = std::min(start, time);
      end = std::max(end, time);
    }
    if (end - start <= window) return start;
  }
}

// Each itemset is put as early as it can be. When it is too far behind the one before, that one is pulled
// after it, which may pull its own predecessor. Times only grow, so the search ends.
bool CustIndex::fuzzy_contains(const Sequence &sequence, Time mingap, Time maxgap, Time window) const {
  ivPlaces.clear();
  for (size_t position = 0; position < sequence.ivItems.size(); ++position)
    if (sequence.itemset_start(position)) ivPlaces.push_back({position});
  const auto put = [&](Place &place, Time from) {
    place.start = find_fuzzy_itemset(sequence, place.position, from, window, place.end);
    return place.start != Never;
  };

  if (!ivPlaces.empty() && !put(ivPlaces[0], 0)) return false;
  for (size_t k = 1; k < ivPlaces.size();) {
    Place &before = ivPlaces[k - 1], &place = ivPlaces[k];
    if (place.start == Never || place.start < before.end + mingap) {
      if (!put(place, before.end + mingap)) return false;
    } else if (maxgap > 0 && place.end > before.start + maxgap) {
      if (!put(before, place.end - maxgap)) return false;
      if (k > 1) --k;
    } else {
      ++k;
    }
  }
  return true;
}

}  // namespace assoc
