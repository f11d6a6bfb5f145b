// Sorts keys into ascending order in place, each with a payload pointer that moves along and is never
// followed. Up to 10 keys keep the order of equal keys. Beyond that the order of equal keys depends on the
// exact exchanges: callers' results follow from it, so the steps must stay as they are.
#pragma once

#include "export.h"

QRV_EXPORT void qrvInsertSortKeyDataptr(double *keys, void **payloads, int n);
// From the first position to the last, both included.
QRV_EXPORT void qrvQuickSortKeyDataptr(double *keys, void **payloads, int first, int last);

inline void qrvInsertSort(double *keys, int n) {
  qrvInsertSortKeyDataptr(keys, nullptr, n);
}
inline void qrvQuickSort(double *keys, int first, int last) {
  qrvQuickSortKeyDataptr(keys, nullptr, first, last);
}
