// The settings and the state of one run of the tree kernel, beyond those that the model needs. The options in
// the comments are the power options that set them.
//
// The kernel keeps its own account of its memory. The budget decides where the attribute lists lie and how
// long the runs of a sort are; to exceed it is reported, and never ends a run.
#pragma once

#include <climits>

#include "QRVDTreeGlobal.h"
#include "TreeProgress.h"

class QRVDValueMapping;

struct QRV_EXPORT TreeGlobal : QRVDTreeGlobal {
  // ---- Memory, in bytes -----------------------------------------------------------------------------------
  static constexpr long DefaultMemoryBudget = 128 << 20;
  long memoryBudget = DefaultMemoryBudget;  // -buf, in MiB
  float memChkRelax = 1.2F;                 // -memChkRelax: this many times the budget is tolerated
  long memoryInUse = 0;
  bool memoryWarned = false;
  long freeMemory() const { return memoryBudget - memoryInUse; }

  // ---- How the tree grows; it is the same tree in every way -----------------------------------------------
  bool onDisk = false;      // -onDisk: the lists lie in files, as they do when the budget is too small
  bool multiple = false;    // -multiple: nodes share these files. Without effect: they always do
  bool unified = false;     // -unified: children are evaluated in the pass that distributes their entries
  bool depthFirst = false;  // -depthFirst: node by node, not level by level

  // ---- From which records ---------------------------------------------------------------------------------
  bool sampling = false;        // -S
  float sampleFraction = 0.2F;  // -sampleFraction

  // ---- Which nodes are split, and by what -----------------------------------------------------------------
  int growthDepth = INT_MAX;        // -growthDepth: the most levels
  int growthSize = 5;               // -growthSize: the fewest records
  float growthPurity = 1;           // -growthPurity, in percent: this share of its class makes a node a leaf
  bool skipCategKeyFields = false;  // never by a field that has another category in every record

  enum ImpurityMeasure { GINI, TWOING, NO_MEASURE, DISTANCE, GAIN_RATIO };
  ImpurityMeasure impurityMeasure = GINI;
  char impurityCode = 'g';  // -i

  static constexpr int exhaustiveSubsetLimit = 15;  // of fewer categories all subsets are tried anyway
  enum SubsetMethod { EXHAUSTIVE, GREEDY };
  SubsetMethod subsetMethod = GREEDY;
  char subsetCode = 'g';  // -sub

  // ---- Pruning --------------------------------------------------------------------------------------------
  enum PruningMethod { FULL_MDL, PARTIAL_MDL, FULL_THEN_PARTIAL_MDL };
  PruningMethod pruningMethod = FULL_THEN_PARTIAL_MDL;
  char pruningCode = 'B';  // -pruning
  static constexpr float numericTestCost = 1;
  double pruneFactor = 1;    // -pruneFactor: divides the cost of errors; 0: nothing is pruned
  int pruneDepth = INT_MAX;  // -pruneDepth: nodes of this depth are pruned
  int pruneSize = 5;         // -pruneSize: nodes with fewer records are pruned
  float accuracy = 1;        // -acc, in percent: nodes with at least this share of their class are pruned
  const QRVDValueMapping *costMatrixSource = nullptr;  // the task's; null: none

  // ---- Classification -------------------------------------------------------------------------------------
  int distrSizeThreshold = 500000;      // -distrSizeThreshold: the most counts in the nodes' distributions
  bool confidenceForClassOnly = false;  // -gains: this class is predicted for all, for its confidence
  JString gainsClass;
  int gainsClassId = 0;
  bool confidenceWanted = false;
  bool singleRecordMode = false;  // records come one by one, not from a task's data
  bool recordTextMode = false;    // a category that the model does not know is a value all the same

  // ---- State ----------------------------------------------------------------------------------------------
  enum Phase { NOT_GROWN = 0, GROWING = 1, GROWN = 4, PRUNING = 5, PRUNED = 6 };
  Phase phase = NOT_GROWN;
  int leafCount = 0, nodeCount = 0;  // of the grown tree: its leaves and its inner nodes
  TreeProgress progress;

  bool goesOnWriting(long numbers) override;
};

QRV_EXPORT short ReportMemoryError(const TreeGlobal &global);  // returns -2
QRV_EXPORT short CheckMemoryUsage(const TreeGlobal &global);   // does so beyond what is tolerated
QRV_EXPORT short WarnMemoryUsage(TreeGlobal &global);          // 1 the first time beyond the budget, else 0

// Adds its bytes to the account of memory for as long as it lives.
class MemoryBooking {
public:
  MemoryBooking(TreeGlobal &global, long bytes) : ivGlobal(global), ivBytes(bytes) {
    ivGlobal.memoryInUse += ivBytes;
  }
  MemoryBooking(MemoryBooking &&other) noexcept
      : ivGlobal(other.ivGlobal), ivBytes(std::exchange(other.ivBytes, 0)) {}
  ~MemoryBooking() { change(0); }

  void change(long bytes) {
    ivGlobal.memoryInUse += bytes - ivBytes;
    ivBytes = bytes;
  }

private:
  TreeGlobal &ivGlobal;
  long ivBytes;
};
