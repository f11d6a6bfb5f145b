#include "QRVSort.h"

#include <utility>

namespace {

constexpr int cvInsertSortKeys = 10;  // ranges of at most this many keys are sorted by insertion

void exchange(double *keys, void **payloads, int a, int b) {
  std::swap(keys[a], keys[b]);
  if (payloads) std::swap(payloads[a], payloads[b]);
}

// Moves the median of the first, middle and last key to last - 1 and returns it. The keys left at first and
// at last - 1 stop the two scans of the partition, which therefore test no bounds.
double placePivot(double *keys, void **payloads, int first, int last) {
  const int middle = first + (last - first) / 2;
  if (keys[first] > keys[middle]) exchange(keys, payloads, first, middle);
  if (keys[first] > keys[last]) exchange(keys, payloads, first, last);
  if (keys[middle] > keys[last]) exchange(keys, payloads, middle, last);
  exchange(keys, payloads, middle, last - 1);
  return keys[last - 1];
}

// Splits the range around its pivot and returns the pivot's final position.
int partition(double *keys, void **payloads, int first, int last) {
  const double pivot = placePivot(keys, payloads, first, last);
  int left = first;
  int right = last - 1;
  while (true) {
    while (keys[++left] < pivot) {
    }
    while (keys[--right] > pivot) {
    }
    if (left >= right) break;
    exchange(keys, payloads, left, right);
  }
  exchange(keys, payloads, left, last - 1);
  return left;
}

}  // namespace

void qrvInsertSortKeyDataptr(double *keys, void **payloads, int n) {
  for (int i = 1; i < n; ++i) {
    for (int gap = i; gap > 0 && keys[gap - 1] > keys[gap]; --gap) exchange(keys, payloads, gap - 1, gap);
  }
}

void qrvQuickSortKeyDataptr(double *keys, void **payloads, int first, int last) {
  while (last - first >= cvInsertSortKeys) {
    const int pivot = partition(keys, payloads, first, last);
    // The shorter side by recursion and the longer one by the loop keeps the stack small for any input.
    if (pivot - first < last - pivot) {
      qrvQuickSortKeyDataptr(keys, payloads, first, pivot - 1);
      first = pivot + 1;
    } else {
      qrvQuickSortKeyDataptr(keys, payloads, pivot + 1, last);
      last = pivot - 1;
    }
  }
  qrvInsertSortKeyDataptr(keys + first, payloads ? payloads + first : nullptr, last - first + 1);
}
