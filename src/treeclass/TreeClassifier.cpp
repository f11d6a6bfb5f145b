/*
 * Takes a tree from training records to its pruned form and keeps the costs of wrong predictions.
 * The constructor decides between memory and disk, initialize reads the records and fixes the
 * number of classes, and build needs that number to size the root. Pruning and distributions then
 * work on the tree that build leaves in ivRoot. The steps share their state through treeGlobal,
 * whose phase also tells ReportCurrentState whether there is a tree to print and under which
 * label.
 */
#include "TreeClassifier.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "QRVDValueMapping.h"
#include "QRVMessages.h"
#include "QRVNumber.h"
#include "QRVTrace.h"
#include "SprintAtt.h"
#include "TreePruning.h"

TreeClassifier::TreeClassifier(short &rc, const std::shared_ptr<TreeGlobal> &global)
    : QRVDTreeClassifier(global), treeGlobal(*global) {
  rc = 0;
  // Records that come one by one give no input to measure, so the settings, the input size and the
  // choice between memory and disk are all passed over.
  if (treeGlobal.singleRecordMode) {
    treeGlobal.ivMode = QRV_APPLY_MODE;
    treeGlobal.ivCollectStatistics = false;
    return;
  }
  rc = readSettings();
  if (rc < 0) return;

  ivInputSize = treeGlobal.ivDataInput->getInputSize();
  if (ivInputSize < 0) {
    ivInputSize = 50000;  // a guess that only the progress goes by; lists in files take any number
    treeGlobal.onDisk = true;
  }
  treeGlobal.ivNumberOfRecords = ivInputSize;
  const double lists = ivNumberOfFeatures + 2;  // with room to sort and to distribute one
  // Computed in double, so that a huge input cannot overflow the product. With 10 features and
  // 1,000,000 records it asks for room for 12,000,000 entries. The flag is only ever raised here,
  // so a choice of disk made earlier stands.
  const double needed = static_cast<double>(ivInputSize) * lists * sizeof(SprintAtt);
  if (static_cast<double>(treeGlobal.freeMemory()) < needed) treeGlobal.onDisk = true;
}

TreeClassifier::~TreeClassifier() {
  // There is no root if construction or reading failed. The settings are still alive here, because
  // the base class that owns them is destroyed after this body has run.
  if (ivRoot) deleteRoot(std::move(ivRoot), treeGlobal);
}

// ---- The phases of a build --------------------------------------------------------------------------------

short TreeClassifier::initialize() {
  if (treeGlobal.ivAddNewClassLabels) return 0;
  short rc = treeGlobal.progress.begin(msg::readingTrainingData);
  if (rc >= 0) rc = readData(treeGlobal.sampling ? treeGlobal.sampleFraction : 1);
  // Closed before the status is looked at, so a failed or cancelled read does not leave the data
  // open.
  treeGlobal.ivDataInput->close();
  if (rc < 0) return rc;
  if (treeGlobal.ivClassIsCategorical) treeGlobal.ivNumberOfClasses = classFeature().size();
  // With a continuous class each node has a single group, which counts all its records.
  ivNumberOfClasses = treeGlobal.ivClassIsCategorical ? classFeature().size() : 1;
  return readCostMatrix();
}

short TreeClassifier::build() {
  treeGlobal.phase = TreeGlobal::GROWING;
  short rc = treeGlobal.progress.begin(msg::growingTree);
  if (rc >= 0) rc = initializeRoot();
  if (rc >= 0 && ivNumberOfFeatures > 0) rc = growDecisionTree();
  // Runs after a failure too, or the attribute lists and their files would stay behind. The root
  // is kept in either case, and the destructor frees it.
  cleanup();
  if (rc < 0) return rc;
  removeSame(*ivRoot, treeGlobal);
  restoreCategVals(*ivRoot);
  treeGlobal.phase = TreeGlobal::GROWN;
  traceGrowth();
  return 0;
}

// Settings that keep the root from being split raise no message, as they may be meant so.
void TreeClassifier::traceGrowth() const {
  QRVTRACE(QRV_KERNEL, QRVTRC_MOST,
           ivRoot->countNodes() << " splits with -growthDepth " << treeGlobal.growthDepth << " -growthSize "
                                << treeGlobal.growthSize << " -growthPurity "
                                << treeGlobal.growthPurity * 100);
}

// The order matters: prepareData counts the records into the root, adjustCostMatrix may derive
// costs from those counts, and the label is chosen last, when counts and costs are both final.
short TreeClassifier::initializeRoot() {
  ivRoot = newRoot(ivNumberOfClasses, ivNumberOfFeatures, treeGlobal);
  short rc = prepareData();
  if (rc >= 0) rc = adjustCostMatrix();
  if (rc < 0) return rc;
  normalizeCostMatrix();
  ivRoot->_label = bestDec(*ivRoot);
  return 0;
}

short TreeClassifier::pruneTree() {
  treeGlobal.phase = TreeGlobal::PRUNING;
  if (const short rc = treeGlobal.progress.begin(msg::pruningTree); rc < 0) return rc;
  PruneTreeForAcc();
  // Without a positive factor nothing is removed, yet the phase still becomes PRUNED and the tree
  // is reported as such.
  if (treeGlobal.pruneFactor > 0) {
    removeSmallNodes(*ivRoot, treeGlobal);
    removeDeepNodes(*ivRoot, treeGlobal);
    removeOveraccNodes(*ivRoot, treeGlobal);
  }
  treeGlobal.phase = TreeGlobal::PRUNED;
  return 0;
}

void TreeClassifier::PruneTreeForAcc() {
  TreeNode &root = *ivRoot;
  treeGlobal.nodeCount = root.countNodes();
  // Each split has two children, so there is one leaf more than there are splits: 3 splits make 4
  // leaves.
  treeGlobal.leafCount = treeGlobal.nodeCount + 1;
  if (!(treeGlobal.pruneFactor > 0)) return;
  const TreePruning pruning(root, treeGlobal);
  switch (treeGlobal.pruningMethod) {
    case TreeGlobal::FULL_MDL:
      pruning.fullMdlPruning(root);
      break;
    case TreeGlobal::PARTIAL_MDL:
      pruning.partialMdlPruning(root);
      break;
    case TreeGlobal::FULL_THEN_PARTIAL_MDL:
      pruning.fullMdlPruning(root);
      pruning.partialMdlPruning2(root);
      break;
  }
  restoreChildren(root);
  clearDeleted(root);  // also what lies below a pruned node
}

void TreeClassifier::checkDistributionSize(bool &flag, long threshold) const {
  long categories = 0;
  for (int i = 0; i < ivNumberOfFeatures; ++i) categories += ivFeatures[i]->size();
  const long nodes = 2L * ivRoot->countNodes() + 1;  // with the leaves
  // With 3 classes, 5 splits and 40 categories over all features this is 4 * 11 * 40 = 1760
  // counts. The long operands keep the product from being computed in int.
  const long size = (ivNumberOfClasses + 1L) * nodes * categories;
  if (size <= threshold) return;
  flag = false;
  QRVMsg::exception(QRV_WARNING, QRV_KERNEL, msg::nodeStatisticsNotCollected, {size, threshold});
}

void TreeClassifier::genDistr() {
  if (treeGlobal.ivCollectStatistics) addDistr(*ivRoot, ivFeatures, treeGlobal);
}

void TreeClassifier::ReportCurrentState() const {
  if (treeGlobal.phase < TreeGlobal::GROWN) return;
  const bool isPruned = treeGlobal.phase == TreeGlobal::PRUNED;
  printClassificationTree({}, isPruned ? "QRVSLIQLABEL___  pruned.tree" : "QRVSLIQLABEL___ unpruned.tree",
                          *treeGlobal.ivOut);
}

// ---- Costs ------------------------------------------------------------------------------------------------

int TreeClassifier::getClassFtrId(const JString &label) const {
  const int id = classFeature().ivHashTable.lookup(label.view());
  // Reading records can add classes to the table after growth. Their ids lie past this number and
  // have no row in the cost matrix: with 3 classes, a new one with id 3 gives -1.
  return id < treeGlobal.ivNumberOfClasses ? id : -1;
}

short TreeClassifier::adjustCostMatrix() {
  if (treeGlobal.ivClassIsContinuous) return 0;
  // Both matrices get the cost, but normalizeCostMatrix scales only ivCostMatrix, so the other
  // keeps the costs as given.
  const auto setCost = [this](int actual, int predicted, double cost) {
    treeGlobal.ivCostMatrix[actual][predicted] = treeGlobal.ivGivenCostMatrix[actual][predicted] = cost;
  };
  if (treeGlobal.costMatrixSource) {
    treeGlobal.ivCostMatrixGiven = true;
    return treeGlobal.costMatrixSource->forEachPair(
        [&](const JString &row, const JString &column, double cost) {
          // The classes have lost the blanks that a column of fixed width adds.
          const int actual = getClassFtrId(JString(qrvRemoveTrailingBlanks(row.view())));
          const int predicted = getClassFtrId(JString(qrvRemoveTrailingBlanks(column.view())));
          // Pairs with a class that the data lacks are passed over without a message, as are costs
          // for correct predictions.
          if (actual < 0 || predicted < 0 || actual == predicted) return;
          setCost(actual, predicted, cost);
          if (cost != 1) treeGlobal.ivCostMatrixAdjusted = true;
        });
  }
  if (!std::getenv("QRV_SKEWED_DATA")) return 0;
  treeGlobal.ivCostMatrixGiven = treeGlobal.ivCostMatrixAdjusted = true;
  // One cost of each pair is enough, since only their ratio counts. With 900 records of class 0
  // and 100 of class 1, taking a 1 for a 0 costs 9 times its former cost. With the counts swapped
  // it costs a ninth. A class without records is left out, as it would divide by zero.
  const std::vector<int32_t> &records = ivRoot->_grpCounts;
  for (int actual = 0; actual < ivNumberOfClasses; ++actual)
    for (int predicted = 0; predicted < actual && records[actual] > 0; ++predicted)
      setCost(actual, predicted,
              static_cast<double>(records[predicted]) / records[actual] *
                  treeGlobal.ivCostMatrix[actual][predicted]);
  return 0;
}

// All costs are multiplied by one factor, which keeps their ratios. Costs of 1 and 9 have the
// product 9 and the geometric mean 3, so they become 1/3 and 3.
void TreeClassifier::normalizeCostMatrix() {
  QRVDTreeMatrix &costs = treeGlobal.ivCostMatrix;
  double product = 1, sumOfLogs = 0, count = 0;
  for (int actual = 0; actual < costs.rows(); ++actual)
    for (int predicted = 0; predicted < costs.columns(); ++predicted) {
      const double cost = costs[actual][predicted];
      // Zero and negative costs have no usable logarithm. They do not enter the mean but are
      // scaled with the others below.
      if (actual == predicted || !(cost > 0)) continue;
      product *= cost;
      sumOfLogs += std::log(cost);
      ++count;
    }
  if (count == 0) return;
  // The product of many costs may be too large or too small for a double, and the factor of tiny costs may be
  // too large. Logarithms take their place then.
  const double meanLog = (std::isnormal(product) ? std::log(product) : sumOfLogs) / count;
  const double factor = 1 / std::exp(meanLog);
  constexpr double highest = 1e290;  // so that the sum of the costs of all records stays finite
  for (int actual = 0; actual < costs.rows(); ++actual)
    for (int predicted = 0; predicted < costs.columns(); ++predicted) {
      double &cost = costs[actual][predicted];
      // With an infinite factor a cost of zero would become NaN. By way of logarithms it stays
      // zero, and copysign gives a negative cost its sign back.
      cost = std::isfinite(factor) ? cost * factor
                                   : std::copysign(std::exp(std::log(std::abs(cost)) - meanLog), cost);
      cost = std::clamp(cost, -highest, highest);
    }
}
