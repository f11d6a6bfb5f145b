// The tasks that build a model: training data and settings, for classification also data that validates the tree.
// A class for each mining function defines a task and has its engine; what they share works on any build task.
#pragma once

#include "QRVDMTask.h"

class QRVDMMiningData;
class QRVDMMiningSettings;

class QRV_EXPORT QRVDMMiningTask : public QRVDMTask {
public:
  enum Kind : int32_t { CLUSTERING, CLASSIFICATION, RULES };

  using QRVDMTask::QRVDMTask;
  // Puts two parsed values side by side. Unlike defTask it does not make the data the training data.
  QRVDMMiningTask(short &rc, const QRVDMBase &call, const QRVDMMiningData &data,
                  const QRVDMMiningSettings &settings);

  // Gives the task its data and settings, and tests it. Only classification looks at the validation data, which
  // may be empty. -3 for an unknown kind. Settings in a text need not say anything about the mining function.
  short defTask(const Xml &trainData, const Xml &validData, const Xml &settings, int32_t kind);
  short defTask(const QRVDMMiningData &trainData, const QRVDMMiningData &validData,
                const QRVDMMiningSettings &settings, int32_t kind);
  // Refuses a task that is incomplete, or has a field on a column whose type does not suit it.
  short test() const;

  Xml getTrainData() const;
  Xml getValiData() const;
  Xml getSettings() const;
  const QRVMiningSettings &getMiningSettings() const;
  const std::vector<QRVMiningData> &getMiningData() const;
  std::optional<int32_t> findMiningData(const QRVString &name) const;  // its index there
  // Whether the settings have a field for this use; without a type, a field that says nothing of its use.
  bool findUsageType(std::optional<QRVFieldUsageEntry::UsageType> type) const;

  // Without a table, a task that says nothing about tables stays as it is.
  short setErrorTable(const Text &table) override;

protected:
  Names names() const override { return {"QRVDMMiningTask", "mining"}; }
  short buildModel() override;

  const QRVMiningTask &task() const { return ivDocument.miningTask.get(0); }

private:
  ParseRules parseRules() const override { return {"<DataMining><MiningTask/></DataMining>"}; }
  short completeParse() override;
  QRVMiningTask &openTask() { return ivDocument.miningTask.open().front(); }
  const QRVXMLChild<QRVTaskControl> &taskControl() const override { return task().taskControl; }
  QRVTaskControl &openTaskControl() override { return openTask().taskControl.open(); }

  Xml getData(const Text &name, msg::Number missingMessage) const;
  short setTrainData(const QRVMiningData &data);  // as the only data
};

class QRV_EXPORT QRVDMClusTask : public QRVDMMiningTask {
public:
  using QRVDMMiningTask::QRVDMMiningTask;
  // A warning, after which the task is complete, when a share of the data is to be used without a time limit.
  short defClusTask(const Xml &trainData, const Xml &settings);

private:
  Names names() const override { return {"QRVDMClusTask", "clustering"}; }
  short buildModel() override;
};

class QRV_EXPORT QRVDMClasTask : public QRVDMMiningTask {
public:
  using QRVDMMiningTask::QRVDMMiningTask;
  short defClasTask(const Xml &trainData, const Xml &validData, const Xml &settings);

private:
  Names names() const override { return {"QRVDMClasTask", "classification"}; }
  short buildModel() override;
};

class QRV_EXPORT QRVDMRuleTask : public QRVDMMiningTask {
public:
  using QRVDMMiningTask::QRVDMMiningTask;
  short defRuleTask(const Xml &trainData, const Xml &settings);

private:
  Names names() const override { return {"QRVDMRuleTask", "association"}; }
  short buildModel() override;
};
