// The options of a build: first the settings of the task, then its power options, word by word. The words
// are in OptionWords.cpp. Some are accepted and stored without changing anything.
#pragma once

#include <algorithm>
#include <optional>
#include <string>

#include "DaccDbIter.h"
#include "export.h"

class QRVAssocSeqPatParameters;
struct QRVDItemConstraints;

namespace assoc {

class DbStat;
struct Condition;

enum class ConstraintKind {
  NONE,
  INCLUDING,  // itemsets have one of the selected items
  EXCLUDING,  // they have none
  COMPLEX     // the condition has a conjunct of several terms
};

// What is searched, and how.
struct QRV_EXPORT PatternPar {
  // One of the two is given and the other is NotGiven, or neither is above 0. find_support completes them.
  static constexpr int32_t NotGiven = -2;
  static constexpr double Sampled = -0.01;  // a support that the data decides, and a sample is asked for
  int32_t minSupportCount = 0;
  double minSupport = 0;
  double minConfidence = 0;

  bool countCustomers = false;
  bool negativeBorder = false;    // also itemsets that are much rarer than expected, and no rules
  bool exactCount = false;        // only transactions that have nothing else support an itemset
  bool noCommonAnc = false;       // no itemsets with two items of one category
  int32_t maxPasses = 250;        // the longest itemsets that are searched
  int32_t maxItemsetLength = -1;  // the limit that the model tells

  ConstraintKind constraintKind = ConstraintKind::NONE;
  const Condition *constraint = nullptr;
  const BitMap *selectedItems = nullptr;
  bool needsSelectedItem() const;  // an itemset without one is not wanted

  // The budget of the search, in bytes. The transactions that are kept in memory may take as much again.
  static constexpr int64_t DefaultBufferSize = 128 << 20;
  int64_t bufferSize = DefaultBufferSize;
  int64_t memReserve = 102400;  // a batch of candidates needs more than this
  // Some steps learn their size only as they go. They may overdraw the budget, but not beyond this.
  int64_t overdraftLimit() const { return std::max(2 * bufferSize, leastOverdraftLimit); }
  int64_t leastOverdraftLimit = 2 * DefaultBufferSize;

  double filterRatio = 0.75;   // items are filtered when less than this part of them is left; 0: never
  int32_t mergeLimit = 1000;   // lengths share a pass while fewer candidates are expected to fail
  int64_t hashFilterSize = 0;  // buckets for pairs in the first pass

  // ---- Without effect -------------------------------------------------------------------------------------
  bool useHashFilter = false, maximalSequences = false;
  int32_t minGap = 1, maxGap = 0, slideWindow = 0, sampleFreq = 100;
};

// What is read, and what is thinned out.
struct ControlPar {
  using Text = std::optional<std::string>;

  bool nameMappingPresent = false, taxonomyPresent = false, constraintsPresent = false;
  const QRVDItemConstraints *itemConstraints = nullptr;
  bool itemIds = false;  // names begin with the key of their item
  int32_t demo = 0;      // only this many transactions are read, if above 0
  DateFormat dateFormat = DateFormat::none;
  Text spaceDir;
  int32_t timeLimit = 0;  // minutes

  // The defaults prune nothing.
  double pvalue = 0, minLift = 0, confLevel = 0;
  double interest = 1;  // itemsets whose lift is within this factor of 1 give no rules
  std::optional<std::vector<double>> interests;  // the same for all of these factors

  // ---- Without effect -------------------------------------------------------------------------------------
  Text dataFile, namesFile, taxFile, itemsFile, convertDb, outFile;
  bool fileInput = false, largeOnly = false, sequences = false, printStat = false, printGroups = false;
  bool multiRules = false, timing = false, trace = false, newResultFormat = false;
  bool grouping = true, ruleKind = true;
};

// A minimum confidence of 0 asks for the default.
inline double confidenceOf(double given) {
  return given == 0 ? 0.25 : given;
}

// Each of these returns 0, or -2 for the first value that is refused, which has been raised.
QRV_EXPORT short get_args(PatternPar &pp, ControlPar &cp, const QRVAssocSeqPatParameters &parameters);
QRV_EXPORT short read_args(PatternPar &pp, ControlPar &cp, std::span<const std::string_view> words);
// Completes the minimum support as a count and as a fraction. Without either, the data decides.
QRV_EXPORT short find_support(PatternPar &pp, const DbStat &stat);

// The words between blanks, tabs and line feeds.
QRV_EXPORT std::vector<std::string_view> tokenize_string(std::string_view text);

}  // namespace assoc
