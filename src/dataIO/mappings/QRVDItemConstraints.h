// Item constraints tell which itemsets, and so which rules, a user wants to see: only those that contain
// certain items, or only those that do not.
#pragma once

#include <vector>

#include "QRVString.h"

class QRVBuffer;

struct QRV_EXPORT QRVDItemConstraints {
  // Wants the itemsets with at least one of the items, or those with none of them.
  QRVDItemConstraints(bool isIncluding, const std::vector<QRVString> &items) : including(isIncluding) {
    for (const QRVString &item : items) conjunctions.push_back({item});
  }
  // From a keyword text; rc is -2 for a wrong one. An item is all that follows the blank behind "equal".
  //
  //   + 1                  including, or -; this many conjunctions
  //   conjunctions 2       this many items
  //   equal milk
  //   equal butter
  QRVDItemConstraints(short &rc, QRVBuffer &in);

  void show() const;  // for people, on the standard output

  bool including;  // false: itemsets that meet the condition are dropped, not kept
  // The condition: the itemset contains all items of at least one of these lists.
  std::vector<std::vector<QRVString>> conjunctions;
};
