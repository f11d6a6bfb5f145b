/*
 * Defines and checks the tasks that build a model. Each mining function has its own method, which
 * calls defTask and then checks that the settings use the fields as the function needs. defTask
 * reads settings and data in objects of their own, begins the task anew and passes the data
 * through setTrainData, which runs test on the result. The task refers to its data by name, and
 * getData follows these names back.
 */
#include "QRVDMMiningTask.h"

#include <algorithm>
#include <map>

#include "QRVDMMiningData.h"
#include "QRVDMMiningSettings.h"
#include "QRVTrace.h"

namespace {

// The task refers to its data by name, so data without a name gets a default one; a name that it
// has is kept.
QRVMiningData named(QRVMiningData data, const char *name) {
  if (!data.name.contains()) data.name.set(name);
  return data;
}

}  // namespace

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
  // A task that names no such data gets the message of the caller. When the name is there but no
  // data has it, the result is null without a message from here.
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
  // The method of the base class would create the task control just to clear a table in it, and
  // getErrorTable would then no longer refuse the task.
  if (!table && !task().taskControl.contains()) return 0;
  return QRVDMTask::setErrorTable(table);
}

// ---- A new task ----------------------------------------------------------------------------------------------

short QRVDMMiningTask::defTask(auto functionSettings, const Xml &trainData, const Xml &validData,
                               const Xml &settings) {
  if (!settings) return refuse(1264);
  if (!trainData) return refuse(1261);
  short rc = 0;
  QRVDMMiningSettings how(rc, *this, settings->text);
  if (rc < 0 || how.parse() < 0) return refuse(1267);
  QRVDMMiningData train(rc, *this, trainData->text);
  if (rc < 0 || train.parse() < 0) return refuse(1265);
  // Validation data is optional, and defClusTask and defRuleTask pass none. The object then finds
  // no mining data, which ends the definition successfully further down.
  QRVDMMiningData valid(rc, *this, validData.value_or(QRVDMXml()).text);
  if (rc < 0 || valid.parse() < 0) return refuse(1266);

  if (!train.getDocument().miningData.contains()) return refuse(1261);
  if (!how.getMiningSettings().logicalDataSpec.contains()) return refuse(1253);
  // Everything given has been read by now, so the refusals above leave the old task untouched.
  // After this line a failure leaves the new task partly built.
  ivDocument.reset();
  // The task gets its own copy of the settings. Opening the element of the mining function then
  // makes sure that it is there even when the settings had none.
  QRVMiningSettings &own = ivDocument.miningTask.add().miningSettings.set(how.getMiningSettings());
  (own.*functionSettings).open();

  const QRVMiningData first = named(train.getDocument().miningData.get(), "trainData");
  if (setTrainData(first) < 0) return QRV_ERROR;
  if (!valid.getDocument().miningData.contains()) return 0;
  // What validates a tree has to be as good as what trains it: it passes the test in that place.
  const QRVMiningData second = named(valid.getDocument().miningData.get(), "validData");
  // setTrainData drops all data before it adds its own. The training data therefore goes in last,
  // and the validation data is added beside it afterwards.
  if (setTrainData(second) < 0 || setTrainData(first) < 0) return QRV_ERROR;
  QRVMiningTask &task = ivDocument.miningTask.open().front();
  task.validData.set(*task.miningData.add(second).name.get());
  return 0;
}

short QRVDMMiningTask::setTrainData(const QRVMiningData &data) {
  QRVMiningTask &task = ivDocument.miningTask.open().front();
  task.miningData.reset();
  task.trainData.set(*task.miningData.add(data).name.get());
  return test();
}

// A categorical field may lie on whole numbers and texts, a numerical one on all numbers.
short QRVDMMiningTask::test() const {
  if (!task().compliesToDTD() || ivDocument.hasDanglingReferences()) return refuse(1268);
  for (const QRVMiningData &data : task().miningData.get()) {
    // Columns without an SQL type are left out, so a field on such a column, or on none at all,
    // passes unchecked below.
    std::map<QRVString, int32_t> sqlTypes;  // of the columns, by their aliases
    for (const QRVColumn &column : data.column.get()) {
      if (const auto type = column.sqlType.get())
        sqlTypes.try_emplace(column.alias.get().value_or(""), *type);
    }
    for (const QRVMiningField &field : task().miningSettings.get().logicalDataSpec.get().miningField.get()) {
      const auto column = sqlTypes.find(field.name.get().value_or(""));
      if (column == sqlTypes.end()) continue;
      // SMALLINT suits both kinds of field, REAL a numerical one alone, and a type below SMALLINT
      // a categorical one alone. A field without a type is tested as categorical.
      const bool fits = field.type.get() == QRVMiningField::NUMERICAL ? column->second >= QRVColumn::SMALLINT
                                                                      : column->second < QRVColumn::REAL;
      if (!fits) return refuse(1269);
    }
  }
  return 0;
}

// Looks at the entries, not at the fields: a field without an entry is never found, even when the
// search is for no type.
bool QRVDMMiningTask::findUsageType(std::optional<QRVFieldUsageEntry::UsageType> type) const {
  return std::ranges::any_of(task().miningSettings.get().fieldUsageEntry.get(),
                             [&](const QRVFieldUsageEntry &entry) { return entry.usageType.get() == type; });
}

// Fields without an entry are active.
short QRVDMClusTask::defClusTask(const Xml &trainData, const Xml &settings) {
  if (defTask(&QRVMiningSettings::clusSettings, trainData, {}, settings) < 0) return QRV_ERROR;
  const QRVMiningSettings &own = task().miningSettings.get();
  const size_t entries = own.fieldUsageEntry.get().size();
  // With three fields and two entries, the third field is active by default and the task passes.
  // With three entries, one must be active or leave its use open, or the task is refused with
  // 1254. Without entries there is nothing to check.
  if (entries > 0 && entries >= own.logicalDataSpec.get().miningField.get().size() &&
      !findUsageType(QRVFieldUsageEntry::ACTIVE) && !findUsageType(std::nullopt))
    return refuse(1254);
  if (own.minPercentData.contains() && !own.desiredExecutionTime.contains())
    return exception(QRV_WARNING, QRV_MODELING, 1251), QRV_WARNING;
  return 0;
}

short QRVDMClasTask::defClasTask(const Xml &trainData, const Xml &validData, const Xml &settings) {
  if (defTask(&QRVMiningSettings::clasSettings, trainData, validData, settings) < 0) return QRV_ERROR;
  // The target is the field whose value the tree is to predict, so a task without one is refused
  // although its data and settings are valid.
  return findUsageType(QRVFieldUsageEntry::TARGET) ? 0 : refuse(1257);
}

short QRVDMRuleTask::defRuleTask(const Xml &trainData, const Xml &settings) {
  if (defTask(&QRVMiningSettings::ruleSettings, trainData, {}, settings) < 0) return QRV_ERROR;
  // An association task needs both uses: a field for the items and one for the group that holds
  // them together. When both are missing, 1255 is reported.
  if (!findUsageType(QRVFieldUsageEntry::ITEM)) return refuse(1255);
  if (!findUsageType(QRVFieldUsageEntry::GROUP)) return refuse(1256);
  return 0;
}
