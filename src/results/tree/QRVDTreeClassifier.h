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
  void updateFieldInfo();                          // makes a feature of each of these fields
  static constexpr unsigned cvLongestName = 1998;  // bytes: it fits on a line of a text tree file
  void takeNamesOfData();
  // Appends a feature, with the next number unless it is the class feature, which comes last.
  QRVDTreeFeature &addFeature(const JString &name, QRVFTRTYPE type);
  QRVDTreeFeature &classFeature() const { return *ivFeatures[ivNumberOfFeatures]; }
  QRVDTreeHashTable *getFtrHashTable(int position) const;  // null unless a feature with categories is there
  void markActiveFields();

  // The costs and the confusion counts grow with the square of the classes. A short document, or a target
  // that is a key, could ask for all memory.
  static constexpr int cvMaxClasses = 8192;
  // The default for ivNumberOfClasses: every wrong prediction costs 1. Returns -2 when the run is cancelled.
  short readCostMatrix();

  // ---- Results --------------------------------------------------------------------------------------------
  short initializeResult();  // gives the task's result the fields of the data, which have their statistics
  void createTestResult();   // without counts, and with a label for each id of a class
  long correctClassificationSum() const;
  void calculateErrorRate() const;  // not a number when no record was counted

  // ---- PMML: what a TreeModel holds before its statistics and nodes ---------------------------------------
  // The next two, if there is any, in an Extension. Each returns -2 when the run is cancelled.
  short writeTreeModelExtXML(QRVUXMLostream &out) const;
  short writeConfusionMatrixXML(QRVUXMLostream &out) const;
  short writeCostMatrixXML(QRVUXMLostream &out) const;
  void writeMiningSchemaXML(QRVUXMLostream &out) const;  // after markActiveFields

  // ---- Reading PMML (QRVDTreeReadModel.cpp) ---------------------------------------------------------------
  // Reads the first TreeModel of a document into a new classifier. With featuresFromModel it takes any
  // maker's model; without, the features are those of a task, and the model must be an own one of PMML 2.0.
  // hasScoreDistributions becomes 0 when a node has none. The document is not needed afterwards.
  short readTreeXML(const QRVDOMDocument &document, int &hasScoreDistributions, bool featuresFromModel);
  // Its steps, in their order.
  bool isNonVYKModel(const QRVDOMDocument &document);  // by the copyright
  bool isPMML20(const QRVDOMDocument &document);       // any version but 1.1
  // Gives features of a task the names that the model has for these fields: they meet by their aliases.
  void takeNamesOfModel(const QRVDOMDocument &document);
  // Refuses a tree that predicts another field than the task's target, with whose values it would be compared.
  short checkTarget(const QRVDOMDocument &document) const;
  short genFtrList(const QRVDOMDocument &document);  // of the active fields, and the predicted one
  short updateHashTablesVYK(const QRVDOMDocument &document);
  // Gives numeric features the ranges of the training. Without all of them, no statistics are collected.
  void initFtrStatForTest(const QRVDOMDocument &document);
  short updateHashTablesNonVYK(const QRVDOMDocument &document);
  void crtClassFtrHashTable(const QRVDOMDocument &document);
  void readCostMatrixXML(const QRVDOMDocument &document);  // over the default one

  // ---- Text (QRVDTreeText.cpp, QRVDTreePrintouts.cpp) -----------------------------------------------------
  using CommandLine = std::span<const char *const>;
  static void printHeader(CommandLine arguments, std::ostream &out);
  void printClassificationTree(CommandLine arguments, std::string_view title, std::ostream &out) const;
  void printDistr(std::string_view title, std::ostream &out) const;
  void printRules(CommandLine arguments, std::ostream &out) const;  // only in a build with an ivRulesName
  // Reads the block with that title. Its features are added, or in a test matched with those that are there.
  // With resetCounts the nodes have counted no records yet, and know those of the training only.
  short readTree(const JString &label, std::istream &in, bool resetCounts);
  static bool findFilePosition(std::istream &in, const JString &label);  // behind the first such line

  const std::shared_ptr<QRVDTreeGlobal> ivGlobal;
  QRVDTreeFeatures ivFeatures;
  int ivNumberOfFeatures = 0;        // the input features: also the position of the class feature
  int ivNumberOfClasses = 0;         // 1 for a numeric class
  std::vector<bool> ivActiveFields;  // by feature number: whether the pruned tree asks for the feature
  std::unique_ptr<QRVDTreeNodeCl> ivRoot;

  // Of a model that was read.
  bool ivForeignModel = false;  // another maker wrote it
  int ivPMMLVersion = 0;        // 1 for 1.1, 2 for 2.0
  int ivCountPlaces = 0;        // the nodes hold counts of the training as multiples of 2^-ivCountPlaces
  FeatureDOMList ivFeatureDOMList;

private:
  void countClasses();
};
