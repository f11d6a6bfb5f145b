// A tree model: its features, its tree, and the settings of the run that it belongs to. It gets its features
// from the data of a task (readSettings) or from a stored model, and its tree from the kernel, which derives
// its classifiers from this class, or from a reader.
#pragma once

#include "QRVDTreeGlobal.h"
#include "QRVDTreeNodeCl.h"

class QRV_EXPORT QRVDTreeClassifier {
public:
  // The model shares in the ownership of the settings, since a result keeps it beyond the end of its run.
  explicit QRVDTreeClassifier(std::shared_ptr<QRVDTreeGlobal> global) : ivGlobal(std::move(global)) {}
  QRVDTreeClassifier(const QRVDTreeClassifier &) = delete;
  QRVDTreeClassifier &operator=(const QRVDTreeClassifier &) = delete;
  virtual ~QRVDTreeClassifier() = default;

  // ---- Features -------------------------------------------------------------------------------------------
  // Opens the data of the task, and takes the model's fields from it.
  short readSettings();
  void updateFieldInfo();  // makes a feature of each of these fields
  // Appends a feature, with the next number unless it is the class feature, which comes last.
  QRVDTreeFeature &addFeature(const JString &name, QRVFTRTYPE type);
  QRVDTreeFeature &classFeature() const { return *ivFeatures[ivNumberOfFeatures]; }
  QRVDTreeHashTable *getFtrHashTable(int position) const;  // null unless a feature with categories is there
  void markActiveFields();

  void readCostMatrix();  // the default for ivNumberOfClasses: every wrong prediction costs 1

  // ---- Results --------------------------------------------------------------------------------------------
  short initializeResult();  // gives the task's result the fields of the data, which have their statistics
  void createTestResult();   // without counts, and with a label for each id of a class
  long correctClassificationSum() const;
  void calculateErrorRate() const;  // not a number when no record was counted

  // ---- PMML: what a TreeModel holds before its statistics and nodes ---------------------------------------
  void writeTreeModelExtXML(QRVUXMLostream &out) const;  // the next two, if there is any, in an Extension
  void writeConfusionMatrixXML(QRVUXMLostream &out) const;
  void writeCostMatrixXML(QRVUXMLostream &out) const;
  void writeMiningSchemaXML(QRVUXMLostream &out) const;  // after markActiveFields

  const std::shared_ptr<QRVDTreeGlobal> ivGlobal;
  QRVDTreeFeatures ivFeatures;
  int ivNumberOfFeatures = 0;        // the input features: also the position of the class feature
  int ivNumberOfClasses = 0;         // 1 for a numeric class
  std::vector<bool> ivActiveFields;  // by feature number: whether the pruned tree asks for the feature
  std::unique_ptr<QRVDTreeNodeCl> ivRoot;

  // Of a model that was read.
  bool ivForeignModel = false;  // another maker wrote it
  int ivPMMLVersion = 0;        // 1 for 1.1, 2 for 2.0
  FeatureDOMList ivFeatureDOMList;
};
