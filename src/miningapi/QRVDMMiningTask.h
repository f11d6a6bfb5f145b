// The tasks that build a model: training data and settings, for classification also data that validates the tree.
// A class for each mining function defines a task and has its engine; what they share works on any build task.
#pragma once

#include "QRVDMTask.h"

class QRV_EXPORT QRVDMMiningTask : public QRVDMTask {
public:
  using QRVDMTask::QRVDMTask;
  using Xml = std::optional<QRVDMXml>;

  Xml getTrainData() const;
  Xml getValiData() const;
  Xml getSettings() const;
  // Without a table, a task that says nothing about tables stays as it is.
  short setErrorTable(const std::optional<QRVString> &table);

  short run() override;

protected:
  // Begins the task anew, with the settings of one mining function, which may be empty.
  short defTask(auto functionSettings, const Xml &trainData, const Xml &validData, const Xml &settings);
  // Whether the settings have a field for this use; without a type, a field that says nothing of its use.
  bool findUsageType(std::optional<QRVFieldUsageEntry::UsageType> type) const;

  // The class and the mining function, for the trace.
  struct Names {
    const char *task, *function;
  };
  virtual Names names() const { return {"QRVDMMiningTask", "mining"}; }
  // Builds the model with the engine of the mining function (QRVDMMiningTaskRun.cpp).
  virtual short buildModel();

  template <class Parameters>
  short buildWith(const char *parameterClass, auto result, auto engine);

  const QRVMiningTask &task() const { return ivDocument.miningTask.get(0); }

private:
  short completeParse() override;
  const QRVXMLChild<QRVTaskControl> &taskControl() const override { return task().taskControl; }
  QRVTaskControl &openTaskControl() override {
    return ivDocument.miningTask.open().front().taskControl.open();
  }

  Xml getData(const std::optional<QRVString> &name, int32_t missingMessage) const;
  short setTrainData(const QRVMiningData &data);  // as the only data
  short test() const;
  short startRun();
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
};

class QRV_EXPORT QRVDMRuleTask : public QRVDMMiningTask {
public:
  using QRVDMMiningTask::QRVDMMiningTask;
  short defRuleTask(const Xml &trainData, const Xml &settings);

private:
  Names names() const override { return {"QRVDMRuleTask", "association"}; }
};
