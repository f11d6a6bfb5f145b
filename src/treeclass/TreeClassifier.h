// A tree model with the kernel's phases. A build runs all of them, in this order; a test and an application
// read their tree from a model and only classify:
//
//   initialize   reads the training records into attribute lists
//   build        grows the tree until its leaves are pure or too small
//   pruneTree    marks what fits only these records
//   genDistr     gives the nodes that remain empty distributions
//   classifyData reads the data again, for the distributions, the confusion counts and the error rate
//
// Each phase reports its progress and can be cancelled. It returns 0, or a negative status that has been
// raised. How the lists are made and how the tree grows from them is left to the classes below this one.
#pragma once

#include "TreeRouter.h"

class QRVInStatisticsFilter;
struct QRVModelPredictedClass;

class QRV_EXPORT TreeClassifier : public QRVDTreeClassifier {
public:
  ~TreeClassifier() override;

  short initialize();  // does nothing when the tree is to come from a model
  short build();
  short pruneTree();
  void PruneTreeForAcc();  // its first part, by description length

  // Clears the flag, with a warning, when the distributions of all nodes would have more counts than that.
  void checkDistributionSize(bool &flag, long threshold) const;
  void genDistr();

  // Writes the tree into ivOut as a block of a text tree file, whose label tells whether it has been pruned.
  // Before the tree has grown it writes nothing.
  void ReportCurrentState() const;

  // ---- Costs ----------------------------------------------------------------------------------------------
  // Takes the task's costs or, without any and with QRV_SKEWED_DATA set, makes errors on rare classes dear.
  short adjustCostMatrix();
  void normalizeCostMatrix();  // so that the geometric mean of the positive costs is 1

  // ---- Classification (TreeClassifierData.cpp) ------------------------------------------------------------
  // A tree that was read has the nodes and the splits of a grown one; only its costs are still as given.
  void prepareTree4Classify() { normalizeCostMatrix(); }
  // With update each record is also counted among the nodes' own, which a test result shows. Afterwards the
  // data is closed, and its fields hold the statistics of this pass and the categories of the model.
  short classifyData(bool update);
  // A field for each input feature, and the prediction for the values that such fields hold.
  std::vector<std::unique_ptr<QRVField>> genInputFields() const;
  short classifyDataXML(std::span<QRVField *const> fields, QRVModelPredictedClass &result);
  int getClassFtrId(const JString &label) const;  // -1: the model has no such class

  TreeGlobal &treeGlobal;  // the settings that ivGlobal owns

protected:
  // Takes the features from the task's data, unless records are to come one by one, and decides where the
  // lists will lie. With a negative rc the classifier can only be destroyed.
  TreeClassifier(short &rc, const std::shared_ptr<TreeGlobal> &global);

  virtual short readData(float sampleFraction) = 0;
  virtual short prepareData() = 0;  // for the growth; counts the records into the root
  virtual short growDecisionTree() = 0;
  virtual void cleanup() = 0;  // frees the lists, and removes their files

  short checkClasses() const;  // -2 when the records have too many of them

private:
  short initializeRoot();
  void traceGrowth() const;
  short classifyRecords(QRVInStatisticsFilter &input, bool update);
  void findGainsClass();
  void describeFields() const;

  long ivInputSize = 0;  // as far as the data can tell: with the records that a sample leaves out
  DataVector ivRecord;
  TreeRouter ivRouter{*this, treeGlobal};  // for records that come one by one
};
