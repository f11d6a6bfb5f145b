#include "QRVDMMiningTask.h"

#include <algorithm>
#include <map>

#include "QRVDMMiningData.h"
#include "QRVDMMiningSettings.h"
#include "QRVTrace.h"

short QRVDMMiningTask::completeParse() {
  if (!ivDocument.miningTask.contains()) {
    QRVTRACE(QRV_MODELING, QRVTRC_ALL, "no mining task found");
    return refuse(1258);
  }
  useTables();
  return 0;
}

// ---- The parts -----------------------------------------------------------------------------------------------

QRVDMMiningTask::Xml QRVDMMiningTask::getData(const std::optional<QRVString> &name,
                                              int32_t missingMessage) const {
  if (!name) return refuse(missingMessage), std::nullopt;
  const QRVMiningData *data = task().miningData.find(*name);
  return data ? Xml(QRVDMXml::of(*data)) : std::nullopt;
}

QRVDMMiningTask::Xml QRVDMMiningTask::getTrainData() const {
  return getData(task().trainData.get(), 1261);
}

QRVDMMiningTask::Xml QRVDMMiningTask::getValiData() const {
  return getData(task().validData.get(), 1262);
}

QRVDMMiningTask::Xml QRVDMMiningTask::getSettings() const {
  if (!task().miningSettings.contains()) return std::nullopt;
  return QRVDMXml::of(task().miningSettings.get());
}

short QRVDMMiningTask::setErrorTable(const std::optional<QRVString> &table) {
  if (!table && !task().taskControl.contains()) return 0;
  return QRVDMTask::setErrorTable(table);
}

// ---- A new task ----------------------------------------------------------------------------------------------

short QRVDMMiningTask::defTask(Function function, const Xml &trainData, const Xml &validData,
                               const Xml &settings) {
  if (!settings) return refuse(1264);
  if (!trainData) return refuse(1261);
  short rc = 0;
  QRVDMMiningSettings givenSettings(rc, *this, settings->text);
  if (rc < 0 || givenSettings.parse() < 0) return refuse(1267);
  QRVDMMiningData givenTrain(rc, *this, trainData->text);
  if (rc < 0 || givenTrain.parse() < 0) return refuse(1265);
  QRVDMMiningData givenValid(rc, *this, validData.value_or(QRVDMXml()).text);
  if (rc < 0 || givenValid.parse() < 0) return refuse(1266);

  if (!givenTrain.getDocument().miningData.contains()) return refuse(1261);
  if (!givenSettings.getMiningSettings().logicalDataSpec.contains()) return refuse(1253);

  ivDocument.reset();
  QRVMiningTask &task = ivDocument.miningTask.add();
  QRVMiningSettings &ownSettings = task.miningSettings.set(givenSettings.getMiningSettings());
  switch (function) {
    case CLUSTERING:
      ownSettings.clusSettings.open();
      break;
    case CLASSIFICATION:
      ownSettings.clasSettings.open();
      break;
    case RULES:
      ownSettings.ruleSettings.open();
      break;
  }

  const auto named = [](QRVMiningData data, const char *name) {
    if (!data.name.contains()) data.name.set(name);
    return data;
  };
  const auto train = [&](const QRVMiningData &data) {
    task.miningData.reset();
    task.trainData.set(*task.miningData.add(data).name.get());
  };
  const QRVMiningData first = named(givenTrain.getDocument().miningData.get(), "trainData");
  train(first);
  if (test() < 0) return QRV_ERROR;

  // What validates the tree must be as good as what trains it.
  if (function == CLASSIFICATION && givenValid.getDocument().miningData.contains()) {
    const QRVMiningData second = named(givenValid.getDocument().miningData.get(), "validData");
    train(second);
    if (test() < 0) return QRV_ERROR;
    train(first);
    task.validData.set(*task.miningData.add(second).name.get());
  }
  return 0;
}

// A categorical field may lie on whole numbers and texts, a numerical one on all numbers.
short QRVDMMiningTask::test() const {
  if (!task().compliesToDTD() || ivDocument.hasDanglingReferences()) return refuse(1268);
  for (const QRVMiningData &data : task().miningData.get()) {
    std::map<QRVString, int32_t> sqlTypes;  // of the columns, by their aliases
    for (const QRVColumn &column : data.column.get()) {
      if (const auto type = column.sqlType.get())
        sqlTypes.try_emplace(column.alias.get().value_or(""), *type);
    }
    for (const QRVMiningField &field : task().miningSettings.get().logicalDataSpec.get().miningField.get()) {
      const auto column = sqlTypes.find(field.name.get().value_or(""));
      if (column == sqlTypes.end()) continue;
      const bool fits = field.type.get() == QRVMiningField::NUMERICAL ? column->second >= QRVColumn::SMALLINT
                                                                      : column->second < QRVColumn::REAL;
      if (!fits) return refuse(1269);
    }
  }
  return 0;
}

bool QRVDMMiningTask::findUsageType(std::optional<QRVFieldUsageEntry::UsageType> type) const {
  return std::ranges::any_of(task().miningSettings.get().fieldUsageEntry.get(),
                             [&](const QRVFieldUsageEntry &entry) { return entry.usageType.get() == type; });
}

// Fields without an entry are active.
short QRVDMClusTask::defClusTask(const Xml &trainData, const Xml &settings) {
  if (defTask(CLUSTERING, trainData, {}, settings) < 0) return QRV_ERROR;
  const QRVMiningSettings &own = task().miningSettings.get();
  const size_t entries = own.fieldUsageEntry.get().size();
  if (entries > 0 && entries >= own.logicalDataSpec.get().miningField.get().size() &&
      !findUsageType(QRVFieldUsageEntry::ACTIVE) && !findUsageType(std::nullopt))
    return refuse(1254);
  if (own.minPercentData.contains() && !own.desiredExecutionTime.contains())
    return exception(QRV_WARNING, QRV_MODELING, 1251), QRV_WARNING;
  return 0;
}

short QRVDMClasTask::defClasTask(const Xml &trainData, const Xml &validData, const Xml &settings) {
  if (defTask(CLASSIFICATION, trainData, validData, settings) < 0) return QRV_ERROR;
  return findUsageType(QRVFieldUsageEntry::TARGET) ? 0 : refuse(1257);
}

short QRVDMRuleTask::defRuleTask(const Xml &trainData, const Xml &settings) {
  if (defTask(RULES, trainData, {}, settings) < 0) return QRV_ERROR;
  if (!findUsageType(QRVFieldUsageEntry::ITEM)) return refuse(1255);
  if (!findUsageType(QRVFieldUsageEntry::GROUP)) return refuse(1256);
  return 0;
}
