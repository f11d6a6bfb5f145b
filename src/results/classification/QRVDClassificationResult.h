// A classification, in one of two roles. As the result of a task it holds the tree model and writes its
// document. While records are classified, another one counts how often each class was predicted as each class.
#pragma once

#include "QRVArray.h"
#include "QRVDBasicDescrStatsResult.h"

class QRVDTreeClassifier;

class QRV_EXPORT QRVDClassificationResult : public QRVDBasicDescrStatsResult {
public:
  // A text result file without a type cannot be loaded: to save one, name it.
  explicit QRVDClassificationResult(QRV_ResultType type = QRV_NO_RESULT);
  // rc is negative without a file name, which has been raised.
  QRVDClassificationResult(short &rc, const QRVString &name, const QRVString &resultFile);
  // These read a text result file; only the first also what follows the sections.
  QRVDClassificationResult(short &rc, const QRVString &resultFile);
  QRVDClassificationResult(short &rc, const QRVString &resultFile, std::ifstream &in);  // opens the stream
  QRVDClassificationResult(short &rc, std::istream &in, const QRVString &resultFile);
  ~QRVDClassificationResult() override;

  using QRVDResult::resetFields;

  const std::optional<QRVString> &getClassFieldName() const { return ivClassFieldName; }
  void setClassFieldName(std::optional<QRVString> name) { ivClassFieldName = std::move(name); }
  double getErrorRate() const { return ivErrorRate; }  // both in percent
  void setErrorRate(double rate) { ivErrorRate = rate; }
  double getCostRate() const { return ivCostRate; }
  void setCostRate(double rate) { ivCostRate = rate; }
  QRVDKeyFigures getKeyFigures() const override;

  // ---- Classes. An empty or repeated label is left out, with a warning. -----------------------------------
  short setLabels(const std::vector<QRVString> &labels);  // once
  short addLabel(const QRVString &label);
  const std::vector<QRVString> &getLabels() const { return ivLabels; }  // by class index

  // ---- Confusion counts: a row for each actual class, in it a count for each predicted class --------------
  short updatePrediction(long actual, long predicted);                         // one more record
  short setPredictions(const QRVString &label, const QRVArray<long> *counts);  // null takes the row away
  // Null for an unknown label, and until a record of the class is counted. A row may be short.
  const QRVArray<long> *getPredictions(const QRVString &label) const;
  long getCount(long actual, long predicted) const;  // 0 where nothing was counted

  // ---- How much the class depends on each of some fields --------------------------------------------------
  short setSensitivity(std::vector<QRVString> names, std::vector<double> values);
  const std::vector<QRVString> &getFieldNames() const { return ivFieldNames; }
  const std::vector<double> &getSensitivity() const { return ivSensitivity; }

  // ---- The model, and its PMML (QRVDClassificationResultXML.cpp) ------------------------------------------
  void setTreeClassifier(std::unique_ptr<QRVDTreeClassifier> classifier);
  const QRVDTreeClassifier *getTreeClassifier() const { return ivTreeClassifier.get(); }
  // Returns -2 for a tree classification without its tree.
  short saveResults(QRVUXMLostream &out) const override;
  // Reads name, fields and statistics of a tree model. Its own tree, classes and rates stay as they are.
  using QRVDBasicDescrStatsResult::loadResults;
  short loadResults(const QRVDMemData &data, const QRVLangContext *context) override;
  short loadResults(const QRVDOMDocument &document);

  // ---- The text form (QRVDClassificationResultText.cpp) ---------------------------------------------------
  using QRVDBasicDescrStatsResult::saveResultsV6;
  short saveResultsV6(std::ostream &out) const override;

protected:
  short writeModelElement(QRVUXMLostream &out) const override;

private:
  short readText(QRVDTextReader &in) override;
  short readTextV1(QRVDTextReader &in);
  void resetClasses();
  void readClasses(QRVDTextReader &in, long nbLabels);
  bool enterLabel(const QRVString &label);
  short writeTreeModel(QRVUXMLostream &out) const;

  std::optional<QRVString> ivClassFieldName;
  double ivErrorRate = 100, ivCostRate = 100;

  std::optional<QRVHashTable> ivLabelTable;  // nothing until labels are set or added
  std::vector<QRVString> ivLabels;
  std::vector<std::optional<QRVArray<long>>> ivPredictions;  // as many as labels

  std::vector<QRVString> ivFieldNames;
  std::vector<double> ivSensitivity;

  std::unique_ptr<QRVDTreeClassifier> ivTreeClassifier;
};
