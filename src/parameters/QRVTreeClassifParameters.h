// The parameters of a classification, in two levels: which fields it works on, and how far its tree may grow.
// A build takes all that from its task. A test takes the fields from the model that it tests, and has no tree
// settings.
#pragma once

#include "QRVDClassificationResult.h"
#include "QRVMiningParameters.h"

class QRV_EXPORT QRVClassificationParameters : public QRVMiningParameters {
public:
  short checkParameters() override;

  bool ivTestTask = false;
  std::vector<QRVString> ivModelFieldNames;    // of the fields that the engine takes, the target among them
  std::optional<QRVString> ivTargetFieldName;  // its alias, when it has one
  // One of the category matrices: the actual class, the predicted one, and what that costs. Null: none.
  const QRVDValueMapping *ivCostMatrix = nullptr;
  double ivCostRate = 100;      // percent
  QRVDOMDocument ivInputModel;  // of a test; its engine takes it
  size_t ivInputModelHash = 0;  // of the bytes that it was made from: the engine may be given another model
  QRVDClassificationResult ivClassificationResult;

protected:
  using QRVMiningParameters::QRVMiningParameters;
  short readParameterXML(Task &task) override;

private:
  short readBuildTask(const Task &task);
  short readInputModel(const Task &task);
  short takeModelField(const QRVString &displayName, bool isTarget);
  short setTarget(const QRVField &field);
};

class QRV_EXPORT QRVTreeClassifParameters : public QRVClassificationParameters {
public:
  // A test also has the PMML of its model, and the encoding of that, whose converter must live until the engine
  // has run. With a negative rc the object can only be destroyed.
  QRVTreeClassifParameters(short &rc, const QRVString &task, QRVHRXDatabaseDescrCS &database,
                           const QRVDMemData *inputModel = nullptr,
                           const QRVLangContext *inputModelContext = nullptr);
  short checkParameters() override;

  bool ivNodeDistributions = true;  // no setting changes it
  // For each of these, 0 leaves it to the engine.
  long ivMaxTreeDepth = 0;
  double ivMaxPurity = 100;  // percent
  long ivMinRecords = 0;

private:
  short readParameterXML(Task &task) override;
};
