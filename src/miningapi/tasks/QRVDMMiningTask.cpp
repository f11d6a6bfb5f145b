/*
 * Defines, reads and checks training tasks for clustering, classification and rules. The task
 * classes at the end pass their texts to defTask, which parses them, completes the settings for
 * the mining function and calls the second defTask to fill the document. That one goes through
 * setTrainData, which runs test on the outcome. The task classes then check that the field usages
 * suit their mining function. Data sets are held in one list, and the training and validation data
 * are picked out of it by name.
 */
#include "QRVDMMiningTask.h"

#include <algorithm>
#include <functional>
#include <map>

#include "QRVDMMiningData.h"
#include "QRVDMMiningSettings.h"
#include "QRVMessages.h"
#include "QRVTrace.h"

namespace {

// For data without a name of its own.
constexpr const char *trainName = "trainData", *validName = "validData";

// Makes sure that there is a name: setTrainData and defTask dereference it without asking, and the
// task refers to its data by it.
QRVMiningData named(QRVMiningData data, const char *name) {
  if (!data.name.contains()) data.name.set(name);
  return data;
}

// An entry that says nothing about its field would keep a task from its work once the field is gone.
void dropEmptyUsages(QRVMiningSettings &settings) {
  std::vector<QRVFieldUsageEntry> usages = settings.fieldUsageEntry.get();
  std::erase_if(usages, std::mem_fn(&QRVFieldUsageEntry::saysNothing));
  settings.fieldUsageEntry.set(std::move(usages));
}

// Settings have an element for their mining function, if only an empty one.
void completeFor(QRVDMMiningTask::Kind kind, QRVMiningSettings &settings) {
  dropEmptyUsages(settings);
  if (kind == QRVDMMiningTask::CLUSTERING) {
    settings.clusSettings.open();
  } else if (kind == QRVDMMiningTask::CLASSIFICATION) {
    settings.clasSettings.open();
  } else {
    // Constraints whose items have all been removed constrain nothing.
    auto &constraints = settings.ruleSettings.open().itemConstraints;
    if (!constraints.get().item.contains()) constraints.reset();
  }
}

}  // namespace

QRVDMMiningTask::QRVDMMiningTask(short &rc, const QRVDMBase &call, const QRVDMMiningData &data,
                                 const QRVDMMiningSettings &settings)
    : QRVDMTask(rc, call, "") {
  // The settings must have been parsed and the data must have its element before either is put
  // into the task.
  if (rc < 0 || settings.parsedAndContainerCheck() < 0 || !data.getDocument().miningData.contains()) {
    rc = QRV_ERROR;
    return;
  }
  openTask().miningSettings.set(settings.getMiningSettings());
  openTask().miningData.add(data.getMiningData());
  rc = writeText() ? 0 : QRV_ERROR;
}

short QRVDMMiningTask::completeParse() {
  if (!ivDocument.miningTask.contains()) {
    QRVTRACE(QRV_MODELING, QRVTRC_ALL, "no mining task found");
    return refuse(msg::documentWithoutTask);
  }
  if (!taskControl().contains()) QRVTRACE(QRV_MODELING, QRVTRC_MOST, "no task control found ");
  traceTables();
  useTables();
  // A document that defTask has not made may have such entries, for fields that are gone.
  const bool hasEmptyUsages = std::ranges::any_of(task().miningSettings.get().fieldUsageEntry.get(),
                                                  &QRVFieldUsageEntry::saysNothing);
  // The text is rewritten only when both hold: an entry says nothing, and some reference in the
  // document leads nowhere. A document with empty entries but sound references keeps its entries
  // and its text as they came.
  if (!hasEmptyUsages || !ivDocument.hasDanglingReferences()) return 0;
  dropEmptyUsages(openTask().miningSettings.open());
  return writeText() ? 0 : QRV_ERROR;  // the engine reads the text
}

// ---- The parts -----------------------------------------------------------------------------------------------

QRVDMMiningTask::Xml QRVDMMiningTask::getData(const Text &name, msg::Number missingMessage) const {
  if (parsedCheck() < 0) return std::nullopt;
  if (!name) return refuseAnswer(missingMessage);
  // A missing name is refused with the caller's message, while a name that no data set bears gives
  // an empty answer without one.
  const QRVMiningData *data = task().miningData.find(*name);
  return data ? Xml(QRVDMXml::of(*data)) : std::nullopt;
}

QRVDMMiningTask::Xml QRVDMMiningTask::getTrainData() const {
  return getData(task().trainData.get(), msg::trainingDataMissing);
}

QRVDMMiningTask::Xml QRVDMMiningTask::getValiData() const {
  return getData(task().validData.get(), msg::validationOrTestDataMissing);
}

QRVDMMiningTask::Xml QRVDMMiningTask::getSettings() const {
  if (parsedCheck() < 0) return std::nullopt;
  if (!task().miningSettings.contains()) return std::nullopt;
  return QRVDMXml::of(task().miningSettings.get());
}

const QRVMiningSettings &QRVDMMiningTask::getMiningSettings() const {
  return getDocument().miningTask.get(0).miningSettings.get();
}

const std::vector<QRVMiningData> &QRVDMMiningTask::getMiningData() const {
  return getDocument().miningTask.get(0).miningData.get();
}

std::optional<int32_t> QRVDMMiningTask::findMiningData(const QRVString &name) const {
  const std::optional<int32_t> position = task().miningData.positionOf(name);
  if (!position) return std::nullopt;
  // Callers get a position counted from 0, so 1 from positionOf becomes 0.
  return *position - 1;
}

short QRVDMMiningTask::setErrorTable(const Text &table) {
  if (beginChange() < 0) return QRV_ERROR;
  // Taking the table away from a task without a task control changes nothing, so this succeeds
  // without going to the base class.
  if (!table && !task().taskControl.contains()) return 0;
  return QRVDMTask::setErrorTable(table);
}

// ---- A new task ----------------------------------------------------------------------------------------------

short QRVDMMiningTask::defTask(const Xml &trainData, const Xml &validData, const Xml &settings,
                               int32_t kind) {
  // The kind arrives as a plain number; the cast to Kind below relies on this range check.
  if (kind < CLUSTERING || kind > RULES) return QRV_SEVERE;
  if (!settings) return refuse(msg::miningSettingsMissing);
  if (!trainData) return refuse(msg::trainingDataMissing);
  short rc = 0;
  QRVDMMiningSettings how(rc, *this, settings->text);
  if (rc < 0 || how.parse() < 0) return refuse(msg::miningSettingsNotReadable);
  QRVDMMiningData train(rc, *this, trainData->text);
  if (rc < 0 || train.parse() < 0) return refuse(msg::trainingDataNotReadable);
  // Absent validation data becomes an empty text, a value without content. Clustering and rules,
  // which pass none, can therefore take the same path as classification.
  QRVDMMiningData valid(rc, *this, validData.value_or(QRVDMXml()).text);
  if (rc < 0 || valid.parse() < 0) return refuse(msg::validationOrTestDataNotReadable);
  // Must come after the settings are parsed and before they are handed on, because the second
  // defTask puts them into the task as they are and tests them there.
  completeFor(Kind(kind), how.openMiningSettings());
  return defTask(train, valid, how, kind);
}

short QRVDMMiningTask::defTask(const QRVDMMiningData &trainData, const QRVDMMiningData &validData,
                               const QRVDMMiningSettings &settings, int32_t kind) {
  if (kind < CLUSTERING || kind > RULES) return QRV_SEVERE;
  if (settings.parsedAndContainerCheck() < 0) return refuse(msg::miningSettingsMissing);
  if (!trainData.getDocument().miningData.contains()) return refuse(msg::trainingDataMissing);
  if (!settings.getMiningSettings().logicalDataSpec.contains())
    return refuse(msg::taskSettingsWithoutDataSpec);
  // The arguments are checked before the definition begins, so a refusal above leaves the elements
  // of the present task alone.
  beginDefinition();
  openTask().miningSettings.set(settings.getMiningSettings());
  openTask().validData.reset();

  QRVMiningData first = named(trainData.getMiningData(), trainName);
  if (setTrainData(first) < 0) return QRV_ERROR;
  // Validation data counts for classification only; for the other kinds it is passed over without
  // a message.
  if (kind != CLASSIFICATION || !validData.getDocument().miningData.contains()) return 0;

  QRVMiningData second = named(validData.getMiningData(), validName);
  // If both are called "CUST", the validation data becomes "validData" and the training data keeps
  // its name. If both are called "validData", the training data becomes "trainData". Two sets
  // without names have already been given different ones.
  if (second.name.get() == first.name.get()) {  // a task finds its data by name
    second.name.set(validName);
    if (first.name.get() == validName) first.name.set(trainName);
  }
  // The validation data must pass the same test: it stands in for the training data for a moment.
  if (setTrainData(second) < 0 || setTrainData(first) < 0) return QRV_ERROR;
  // The last setTrainData emptied the list and left only the training data in it, so the
  // validation data is added again here.
  openTask().validData.set(*openTask().miningData.add(second).name.get());
  return 0;
}

short QRVDMMiningTask::setTrainData(const QRVMiningData &data) {
  QRVMiningTask &task = openTask();
  // Empties the whole list, validation data included, so that test sees just this one data set.
  task.miningData.reset();
  task.trainData.set(*task.miningData.add(data).name.get());
  return test();
}

// A categorical field may lie on whole numbers and texts, a numerical one on all numbers.
short QRVDMMiningTask::test() const {
  if (parsedCheck() < 0) return QRV_ERROR;
  if (!task().compliesToDTD() || ivDocument.hasDanglingReferences()) return refuse(msg::taskIncomplete);
  for (const QRVMiningData &data : task().miningData.get()) {
    // The map is made afresh for each data set. Where two columns share an alias, try_emplace
    // keeps the type of the first; a column without an SQL type is left out, and one without an
    // alias is entered under the empty text.
    std::map<QRVString, int32_t> sqlTypes;  // of the columns, by their aliases
    for (const QRVColumn &column : data.column.get()) {
      if (const auto type = column.sqlType.get())
        sqlTypes.try_emplace(column.alias.get().value_or(""), *type);
    }
    for (const QRVMiningField &field : task().miningSettings.get().logicalDataSpec.get().miningField.get()) {
      const auto column = sqlTypes.find(field.name.get().value_or(""));
      // A field without a typed column in this data set is not judged here.
      if (column == sqlTypes.end()) continue;
      // Relies on the order of the type numbers: texts lie below SMALLINT, and whole numbers from
      // there up to, but not including, REAL. A SMALLINT column thus suits both kinds of field, a
      // REAL one only a numerical field. A field without a type is judged like a categorical one.
      const bool fits = field.type.get() == QRVMiningField::NUMERICAL ? column->second >= QRVColumn::SMALLINT
                                                                      : column->second < QRVColumn::REAL;
      if (!fits) return refuse(msg::fieldTypeDoesNotFitColumn);
    }
  }
  return 0;
}

bool QRVDMMiningTask::findUsageType(std::optional<QRVFieldUsageEntry::UsageType> type) const {
  // Optionals are compared, so passing std::nullopt finds an entry that has no usage type.
  return std::ranges::any_of(task().miningSettings.get().fieldUsageEntry.get(),
                             [&](const QRVFieldUsageEntry &entry) { return entry.usageType.get() == type; });
}

// Fields without an entry are active.
short QRVDMClusTask::defClusTask(const Xml &trainData, const Xml &settings) {
  if (defTask(trainData, {}, settings, CLUSTERING) < 0) return QRV_ERROR;
  const QRVMiningSettings &own = task().miningSettings.get();
  const size_t entries = own.fieldUsageEntry.get().size();
  // With three fields and two entries, one field has no entry and is active, so nothing needs
  // checking. With three entries for three fields, at least one must be active or have no usage
  // type.
  if (entries > 0 && entries >= own.logicalDataSpec.get().miningField.get().size() &&
      !findUsageType(QRVFieldUsageEntry::ACTIVE) && !findUsageType(std::nullopt))
    return refuse(msg::taskSettingsWithoutActiveField);
  // A percentage of the data without a desired execution time gives a warning only; the task has
  // been defined by then.
  if (!own.minPercentData.contains() || own.desiredExecutionTime.contains()) return 0;
  exception(QRV_WARNING, QRV_MODELING, msg::dataPercentageWithoutTime);
  return QRV_WARNING;
}

short QRVDMClasTask::defClasTask(const Xml &trainData, const Xml &validData, const Xml &settings) {
  if (defTask(trainData, validData, settings, CLASSIFICATION) < 0) return QRV_ERROR;
  // Looks at the settings as the task now holds them, after defTask has dropped the entries that
  // say nothing.
  return findUsageType(QRVFieldUsageEntry::TARGET) ? 0 : refuse(msg::taskSettingsWithoutTargetField);
}

short QRVDMRuleTask::defRuleTask(const Xml &trainData, const Xml &settings) {
  if (defTask(trainData, {}, settings, RULES) < 0) return QRV_ERROR;
  // The item field is checked first, so a task that lacks both is told only about that one.
  if (!findUsageType(QRVFieldUsageEntry::ITEM)) return refuse(msg::taskSettingsWithoutItemField);
  if (!findUsageType(QRVFieldUsageEntry::GROUP)) return refuse(msg::taskSettingsWithoutGroupField);
  return 0;
}
