// The search for the large itemsets, and for their rules.
//
// Every part of a large itemset is large too. So the search goes by length: the large itemsets of one length
// are joined into the candidates of the next, a pass over the transactions counts these, and those with the
// minimum support are the next large ones.
//
//   compute_rules
//     compute_lits
//       apriori_lit                   the loop over the lengths, within the memory budget
//         mk_first_pass               single items: they have been counted
//         mk_second_pass              pairs: a counter for each
//         AprioriGen, count_cand,     all longer itemsets
//         consolidate
//         mk_extra_pass               the bodies of rules that item constraints have left out
//       measures, marks
//     RuleGenerator, measures, pruning
//
// Whatever fails, or is cancelled, has been raised and gives a negative status or a null tree.
#pragma once

#include "AlgStat.h"
#include "AssocOptions.h"
#include "DbIter.h"
#include "DbStat.h"
#include "HashTree.h"
#include "QRVKProgressIndicator.h"
#include "QRVKRuleArr.h"
#include "export.h"

namespace assoc {

class Names;

// ---- What the first pass tells about later ones (FirstPass.cpp) -------------------------------------------

// Empty trees that suit the data: for any itemsets, for candidates of one length, and for large itemsets,
// which are only looked up.
QRV_EXPORT std::unique_ptr<HashTree> new_HashTree(const DbStat &stat);
QRV_EXPORT std::unique_ptr<HashTree> new_HashTree(const DbStat &stat, int32_t length,
                                                  bool byCustomer = false);
QRV_EXPORT std::unique_ptr<HashTree> new_cHashTree(const DbStat &stat);

// The items of its itemsets, and their part of all items in the transactions.
QRV_EXPORT BitMap create_filter(int32_t range, const HashTree &tree);
QRV_EXPORT double filter_ratio(const DbStat &stat, const HashTree &tree);
// The lists for these items; nothing when they take more bytes than the limit.
QRV_EXPORT std::optional<FlatTax> create_ftax(const Taxonomy &taxonomy, const HashTree &tree, int32_t range,
                                              int64_t limit = INT64_MAX);
// The same in the place of earlier lists, whose memory is freed first.
QRV_EXPORT void prune_ftax(std::optional<FlatTax> &lists, const Taxonomy &taxonomy, const HashTree &tree,
                           int32_t range, int64_t limit = INT64_MAX);

// The lowest and the highest support that an itemset would have if two parts of it were independent, over all
// ways to cut it. Parts that are neither among the large itemsets nor in the other tree give no estimate.
struct SupportEstimate {
  int64_t min_est, max_est;
};
QRV_EXPORT SupportEstimate est_support(const String &itemset, const Levels &large, const DbStat &stat,
                                       const HashTree *extra = nullptr);

// One search. All that it refers to outlives it.
struct QRV_EXPORT Apriori {
  Db &db;
  PatternPar &pp;
  const ControlPar &cp;
  const DbStat &dbStat;
  AprioriStat &stat;
  QRVKProgressIndicator &progress;
  const Names *names = nullptr;

  // ---- The whole (Apriori.cpp) ----------------------------------------------------------------------------
  struct Model {
    std::unique_ptr<HashTree> tree;  // of XString, the marked ones too
    StringArr itemsets;              // the same by their ids
    QRVKRuleArr rules;
    int32_t count = 0;  // large itemsets that have been tested
  };
  short compute_rules(Model &model);
  std::unique_ptr<HashTree> compute_lits(int32_t &count);
  // Counts only transactions that have nothing but the items of an itemset, and keeps what is large so.
  short compute_exact(HashTree &tree);

  // ---- The loop (PassLoop.cpp) ----------------------------------------------------------------------------
  struct Itemsets {
    Levels large;
    Levels negative;                  // with negativeBorder: not large, and much rarer than expected
    std::unique_ptr<HashTree> extra;  // of the extra pass, if there is one
  };
  // When memory ends, so does the search, with a warning: pp.maxItemsetLength tells how far it has come.
  short apriori_lit(Itemsets &found);

  // ---- Passes ---------------------------------------------------------------------------------------------
  std::unique_ptr<HashTree> mk_first_pass();
  // The large pairs, in as many passes as their counters need within the budget, in bytes (SecondPass.cpp).
  // The second counts only pairs with a selected item.
  std::unique_ptr<HashTree> mk_second_pass(int64_t budget, HashTree *negative, const Scope &scope);
  std::unique_ptr<HashTree> mk_second_pass_item_constraint(int64_t budget, const Scope &scope);

  // Adds to the support of each candidate the transactions that contain it (Counting.cpp). It can also keep
  // what is left of them for longer itemsets.
  struct Rest {
    int32_t length;  // the tree has all candidates of this length, and no longer ones
    KeptTransactions transactions;
  };
  short count_cand(HashTree &candidates, const Scope &scope, Rest *rest = nullptr);
  short count_sample(HashTree &candidates, const Scope &scope);  // without reports

  // These copy the counted candidates that are large or negative into the trees of their lengths. The first
  // is for a batch of one length, the second for all candidates of several. They break off when the build has
  // to stop.
  void consolidate(const HashTree &candidates, Itemsets &found, bool checkDuplicates);
  void consolidate_multiple(const HashTree &candidates, int32_t first, int32_t last, Itemsets &found);

  // The parts of large itemsets that have not been counted (ExtraPass.cpp): for a list of wanted items, and
  // for any condition.
  std::unique_ptr<HashTree> mk_extra_pass(const Levels &large);
  std::unique_ptr<HashTree> mk_extra_pass_complex(const Levels &large);

  // ---- What the taxonomy says anyway (TaxonomyPruning.cpp) ------------------------------------------------
  // Removes the itemsets with an item and one of its ancestors; large ones also leave the statistics.
  void prune(HashTree &tree, bool areLarge);
  // Removes those whose first two items have a category in common, and returns how many.
  int32_t no_common_anc(HashTree &tree);

  // ---- Pruning by measures (MeasurePruning.cpp) -----------------------------------------------------------
  // Rules are deleted, itemsets marked. Each returns whether it has done so, or how often, which it also
  // traces unless it is quiet.
  static int32_t liftPruneRules(double minLift, QRVKRuleArr &rules, bool quiet = false);
  static int32_t pvaluePruneRules(double threshold, QRVKRuleArr &rules, bool quiet = false);
  static bool liftPruneSet(XString &itemset, double minLift);
  static bool pvaluePruneSet(XString &itemset, double threshold);
  static bool interestPruneSet(XString &itemset, double ratio);
  static int32_t liftPruneSets(double minLift, HashTree &tree, bool quiet = false);
  static int32_t pvaluePruneSets(double threshold, HashTree &tree, bool quiet = false);  // removes them

  // An itemset is uninteresting when its support is within the ratio of what a more general one predicts: one
  // with an item less, or one with a category in the place of an item.
  static int32_t interestPruneSets(HashTree &tree, const DbStat &stat, double ratio, bool quiet = false);
  static int32_t interestPruneSets(HashTree &tree, const Taxonomy *taxonomy, const DbStat &stat, double ratio,
                                   bool quiet = false);
  // Against the nearest large itemsets that have an ancestor of the item at this position.
  static bool interestingSet(const String &itemset, const HashTree &tree, const DbStat &stat,
                             const Taxonomy &taxonomy, double ratio, size_t position);
  // Against one of them, which has the parent in the place of the item.
  static bool interestingSet(const String &itemset, const String &general, Item item, Item parent,
                             const DbStat &stat, double ratio);
};

}  // namespace assoc
