// The generator makes the candidates of the next length. It joins two itemsets that differ in one item, and
// lets the result pass when all its other parts of their length are known too.
//
//   prefix join    {1 2 3} + {1 2 4}    they differ in the last item
//   suffix join    {1 3 4} + {2 3 4}    in the first
//   chain join     {1 2}   + {2 3}      only for pairs
//
// The first join alone finds all candidates. But when every itemset must hold a selected item, parts without
// one have never been counted: they are neither asked for nor there to be joined. Then it takes all three,
// and a candidate may come out of several.
//
// The generator keeps its place, so that candidates can be counted in batches.
#pragma once

#include "AlgStat.h"
#include "HashTree.h"
#include "QRVKProgressIndicator.h"
#include "export.h"

namespace assoc {

class QRV_EXPORT AprioriGen {
public:
  struct Options {
    const BitMap *select = nullptr;      // null: no constraint
    const HashTree *dup_tree = nullptr;  // a candidate that is in this tree does not come again
    bool ordered_pairs = false;          // each itemset is joined with all of its group, and with itself
  };
  // The itemsets have the same length, two at least; they and the trees outlive the generator. The parts are
  // looked for in the prune tree.
  AprioriGen(StringArr itemsets, const HashTree &pruneTree, AlgStat &stat, QRVKProgressIndicator &progress,
             const Options &options);

  // The items of the next candidate, valid until the next call. None at the end, and when the build stops.
  Items get_next();
  bool duplicateCheckNeeded() const { return ivOptions.select; }
  int64_t memUsed() const;

private:
  enum Join { SUFFIX, CHAIN, PREFIX };
  using Joins = std::span<const Join>;
  static Joins joinsFor(const Options &options, size_t length);

  bool nextOuter();
  void findPartners(const String &outer);
  size_t joinWith(const String &partner);
  bool small_substr(size_t firstLeftOut, size_t endLeftOut);

  const HashTree &ivPruneTree;
  AlgStat &ivStat;
  QRVKProgressIndicator &ivProgress;
  Options ivOptions;
  StringArr ivByPrefix, ivBySuffix;  // the second only with a selection
  size_t ivLength;                   // of these itemsets

  Joins ivJoins;  // that are not finished, the current one first; none at the end
  // One itemset, the outer one, is being joined with a range of partners.
  size_t ivNextOuter = 0;
  const String *ivOuter = nullptr;
  std::span<String *const> ivPartners;

  std::vector<Item> ivCandidate, ivPart;
};

// Adds candidates to the tree until that takes nearly limit bytes, which makes it return true, or until there
// are no more.
QRV_EXPORT bool apriori_gen(AprioriGen &generator, HashTree &candidates, int64_t limit);

}  // namespace assoc
