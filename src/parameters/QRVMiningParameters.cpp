/*
 * Turns the text of a mining task into a filled parameter object, then checks the settings that
 * engines have in common. The text is parsed once, and readParameterXML walks the document in a
 * fixed order: data, settings, field usages. Each step needs what the one before it has stored:
 * name mappings come before the cursors that refer to them, the training cursor before the power
 * options, and ivFields before the usage entries. A negative status ends the reading at once and
 * leaves the object partly filled. The drop methods at the end put defaults back for engines that
 * cannot use a setting.
 */
#include "QRVMiningParameters.h"

#include <algorithm>
#include <set>
#include <utility>

#include "QRVDMessages.h"
#include "QRVMessages.h"
#include "QRVNumber.h"
#include "QRVTaskSources.h"
#include "QRVTrace.h"
#include "QRVUDiagnostics.h"

namespace {

// readFieldUsages looks the attribute up here. A word that is not in the table ends the reading
// with outlierTreatmentNotValid.
constexpr QRVTaskWord<QRV_OutlierTreatment> cvOutlierTreatments[] = {
    {"asIs", QRV_AS_IS}, {"asMissing", QRV_AS_MISSING}, {"asExtreme", QRV_AS_EXTREME}};

// The mining data of that name in the task; a false element after an error.
QRVTaskElement findMiningData(const QRVTaskElement &task, const QRVString &name) {
  const QRVTaskElement none(task.document(), {});
  // The loop ends at the first match, so a MiningData without a name is an error only when it
  // stands before the one that is wanted.
  for (const QRVTaskElement &data : task.all("MiningData")) {
    const std::optional<QRVString> dataName = data.text("name");
    if (!dataName) {
      qrvRefuse(msg::miningDataIncomplete);
      return none;
    }
    if (*dataName == name) return data;
  }
  qrvRefuse(msg::taskWithoutMiningData, {name});
  return none;
}

// A test has its data in itself, all other tasks name theirs.
QRVTaskElement findTrainingData(const QRVTaskElement &task, bool isTest) {
  // For a test, trainData is read but has no effect. For another task a MiningData child does not
  // make up for a missing trainData: it ends in the error below.
  const std::optional<QRVString> name = task.text("trainData");
  if (!isTest && name) return findMiningData(task, *name);
  const QRVTaskElement data = task.child("MiningData");
  if (isTest && data) return data;
  qrvRefuse(msg::taskWithoutMiningData);
  return {task.document(), {}};
}

}  // namespace

// ---- Reading ----------------------------------------------------------------------------------------------

void QRVMiningParameters::readTask(short &rc, const char *className, const QRVString &text,
                                   const QRVDMemData *inputModel, const QRVLangContext *inputModelContext) {
  QRVTRACE(QRV_DATA_ACCESS, QRVTRC_BASIC, "Entering " << className << " ctor with XML settings");
  QRVTRACE(QRV_DATA_ACCESS, QRVTRC_ALL, text);
  rc = QRV_ERROR;  // in case an exception ends the reading
  // The task keeps a reference to the text, and its elements point to its document, so nothing
  // taken from it may be used after this function returns.
  Task task{text};
  // The context is dereferenced whenever there is a model, so a caller has to give both or
  // neither.
  if (inputModel) {
    const short parsed =
        QRVDOMDocument::parseDocument(*inputModel, *inputModelContext, task.inputModel.emplace());
    QRVTRACE(QRV_DATA_ACCESS, QRVTRC_MOST, className << " ctor: parse input model returned " << parsed);
    // A model that cannot be parsed does not fail the reading here. The optional is emptied, so
    // that a level that needs the model can see that there is none.
    if (parsed < 0) task.inputModel.reset();
  }
  const QRVLangContext context{.encoding = QRVString::getConverterName()};
  short status = QRVDOMDocument::parseDocument({text.view()}, context, task.document);
  if (status >= 0) {
    // A virtual call: inside a constructor it reaches the override of the class whose constructor
    // is running, not that of a class derived from it. The engine's own class therefore has to
    // call readTask, or its level of settings is not read.
    status = readParameterXML(task);
    QRVTRACE(QRV_DATA_ACCESS, QRVTRC_MOST, className << "::readParameterXML returned " << status);
  }
  QRVTRACE(QRV_DATA_ACCESS, QRVTRC_BASIC, "Leaving " << className << " ctor with rc=" << status);
  rc = status;
}

// Finds the task element and passes it through readData, readSettings and readFieldUsages. It
// leaves task.element and task.settings filled for an override that goes on from here.
short QRVMiningParameters::readParameterXML(Task &task) {
  QRVTRACE(QRV_DATA_ACCESS, QRVTRC_MOST, "Entering QRVMiningParameters::readParameterXML");
  const QRVTaskElement root(task.document, task.document.getUniqueElementByTagName("DataMining"));
  // Without the attribute the type counts as DM_Task. A document without the root also gets this
  // default, so the root itself is tested as well.
  const QRVString type = root.text("type").value_or("DM_Task");
  if (!root || (type != "DM_Task" && type != "DM_TestTask")) return qrvRefuse(msg::notAMiningTask);
  ivVersion = root.text("version").value_or("7.2");
  // Only the first element below the root is taken as the task.
  task.element = root.firstChild();
  const bool isTest = task.element.is("ClasTestTask");
  if (!isTest && !task.element.is("MiningTask")) return qrvRefuse(msg::notAMiningTask);

  short rc = readData(task.element, isTest);
  if (rc < 0) return rc;
  task.settings = task.element.child("MiningSettings");
  // A test may end here with its data alone. If it does have settings, they are read like those of
  // any other task.
  if (!task.settings && isTest) return 0;
  if (!task.settings) return qrvRefuse(msg::taskWithoutMiningSettings);
  rc = readSettings(task.settings);
  return rc < 0 ? rc : readFieldUsages(task);
}

// Fills ivNameMappings, ivDataCursor, ivFields and, if the task names validation data,
// ivValidationCursor.
short QRVMiningParameters::readData(const QRVTaskElement &task, bool isTest) {
  const QRVTaskElement trainingData = findTrainingData(task, isTest);
  if (!trainingData) return QRV_ERROR;
  const std::vector<QRVTaskElement> dataSpecs = task.all("LogicalDataSpec");
  if (dataSpecs.empty()) return qrvRefuse(msg::taskWithoutDataSpec);
  // The first specification describes the fields of both the training and the validation data.
  const QRVTaskElement &dataSpec = dataSpecs.front();

  // The mappings have to be complete before newCursor runs, because readProperties looks up the
  // mapping of a field in ivNameMappings.
  for (const QRVTaskElement &element : dataSpec.all("NameMapping")) {
    std::unique_ptr<QRVDNameMapping> mapping = newNameMappingXML(ivDatabase, element);
    if (!mapping) return QRV_ERROR;
    if (findMapping(ivNameMappings, mapping->getName()))
      return qrvRefuse(msg::nameMappingDefinedTwice, {mapping->getName()});
    ivNameMappings.push_back(std::move(mapping));
  }

  ivDataCursor = newCursor(trainingData, dataSpec);
  if (!ivDataCursor) return QRV_ERROR;
  // One entry for each field, in cursor order. Usage entries refer to elements of this vector
  // later, so it must not grow or shrink while the task is being read.
  for (QRVField *field : ivDataCursor->getFields()) ivFields.push_back({field});

  const std::optional<QRVString> validData = task.text("validData");
  if (isTest || !validData) return 0;
  const QRVTaskElement validationData = findMiningData(task, *validData);
  if (!validationData) return QRV_ERROR;
  ivValidationCursor = newCursor(validationData, dataSpec);
  return ivValidationCursor ? 0 : QRV_ERROR;
}

// Makes the cursor and then gives its fields their limits or name mappings. If one field fails,
// the whole cursor is discarded.
std::unique_ptr<QRVHRXDataCursorCS> QRVMiningParameters::newCursor(
    const QRVTaskElement &miningData, const QRVTaskElement &logicalDataSpec) const {
  std::unique_ptr<QRVHRXDataCursorCS> cursor = newMiningDataXML(ivDatabase, miningData, logicalDataSpec);
  if (!cursor) return nullptr;
  const std::vector<QRVTaskElement> miningFields = logicalDataSpec.all("MiningField");
  // The same index fits both lists: newMiningDataXML makes one column for each MiningField in
  // document order, and refuses a bad one instead of skipping it.
  for (size_t i = 0; i < miningFields.size(); ++i) {
    if (readProperties(*cursor->getFields()[i], miningFields[i]) < 0) return nullptr;
  }
  return cursor;
}

// A numeric field can get limits, any other field a name mapping; properties of the wrong kind are
// not looked at.
short QRVMiningParameters::readProperties(QRVField &field, const QRVTaskElement &miningField) const {
  if (field.isNumeric()) {
    const QRVTaskElement properties = miningField.child("NumericalProperties");
    double lower = 0, upper = 0;
    const bool hasLower = properties.number("lowerBound", lower) && QRVNumericField::canHold(lower);
    const bool hasUpper = properties.number("upperBound", upper) && QRVNumericField::canHold(upper);
    // Limits count only as a pair. With bounds 0 and 100 the field gets both; with 0 alone it gets
    // none and a warning is raised. A bound that canHold rejects counts as absent.
    if (hasLower && hasUpper) {
      static_cast<QRVNumericField &>(field).setLimits(lower, upper);
    } else if (hasLower || hasUpper) {
      qrvWarn(msg::singleOutlierLimitIgnored, {field.getDisplayName()});
    }
    return 0;
  }
  const std::optional<QRVString> name = miningField.child("CategoricalProperties").name("nameMapping");
  if (!name) return 0;
  const QRVDNameMapping *mapping = findMapping(ivNameMappings, *name);
  if (!mapping) return qrvRefuse(msg::taskLacksNameMappingForField, {*name, field.getDisplayName()});
  // The field gets a pointer to a mapping that ivNameMappings owns. That vector is declared before
  // the cursors, so it is destroyed after them.
  field.setNameMapping(mapping);
  return 0;
}

// Needs ivDataCursor, since a power option is passed on to its fields.
short QRVMiningParameters::readSettings(const QRVTaskElement &settings) {
  // The results of number are not looked at: without the attributes the defaults 0 and 100 stay.
  // The ranges are tested in checkParameters.
  settings.number("desiredExecutionTime", ivDesiredExecutionTime);
  settings.number("minPercentData", ivMinPercentData);
  ivPowerOptions = settings.text("powerOptions").value_or("");

  const std::vector<QRVString> words = ivPowerOptions.words();
  // An option needs a word behind it, so the last word is never taken as one. In
  // "-QRV_MAX_DISCR_COUNT 50 -x" the first word takes 50, the index moves to 2, and the loop ends
  // because 2 + 1 is not below 3. Writing i + 1 also keeps an empty list from wrapping below zero.
  for (size_t i = 0; i + 1 < words.size(); ++i) {
    const QRVString &option = words[i], &value = words[i + 1];
    if (option == "-QRV_MAX_DISCR_COUNT") {
      int ok;
      const long maximum = value.asInteger(ok);
      if (!ok || maximum <= 1) return qrvRefuse(msg::powerOptionValueNotValid, {option, value});
      ivMaxDiscreteCount = maximum;
      for (QRVField *field : ivDataCursor->getFields()) field->setMaxNbOfDiscreteValues(maximum);
    } else if (option == "-QRV_WORKING_DIRECTORY") {
      ivWorkingDirectory = value;
    } else {
      continue;  // an option of an engine, or a value
    }
    ++i;  // past the value
  }
  return 0;
}

// Carries outlier treatment and weight over to the fields, and collects the entries in
// task.fieldUsages for the levels above.
short QRVMiningParameters::readFieldUsages(Task &task) {
  for (const QRVTaskElement &element : task.settings.all("FieldUsageEntry")) {
    const std::optional<QRVString> name = element.name("field");
    if (!name) return qrvRefuse(msg::usageEntryWithoutField);
    const QRVString word = element.text("outlierTreatment").value_or("asIs");
    const std::optional<QRV_OutlierTreatment> treatment = meaningOf(word, cvOutlierTreatments);
    if (!treatment) return qrvRefuse(msg::outlierTreatmentNotValid, {word, *name});
    const auto settings = std::ranges::find_if(
        ivFields, [&](const QRVFieldSettings &each) { return each.getDisplayName() == *name; });
    if (settings == ivFields.end()) return qrvRefuse(msg::usageEntryWithoutField, {*name});

    // The cast is valid only after isNumeric. For any other field a treatment is dropped with a
    // warning, and the reading goes on.
    if (settings->isNumeric()) {
      static_cast<QRVNumericField *>(settings->field)->setOutlierTreatment(*treatment);
    } else if (*treatment != QRV_AS_IS) {
      qrvWarn(msg::outlierTreatmentNeedsNumericField, {*name});
    }
    const double weight = element.factor("weight", 1);
    // A weight of 1 is not written, so if a field has two entries, the first with 2 and the second
    // without a weight, it keeps 2.
    if (weight != 1) settings->weight = weight;
    task.fieldUsages.push_back({element, *settings, element.text("usageType").value_or("system")});
  }
  return 0;
}

// Takes the matrices at any depth below the settings. They are held by pointer, so the address of
// a matrix stays the same while the vector grows.
short QRVMiningParameters::readCategoryMatrices(const QRVTaskElement &settings) {
  for (const QRVTaskElement &element : settings.all("CategoryMatrix")) {
    std::unique_ptr<QRVDValueMapping> matrix = newValueMappingXML(ivDatabase, element);
    if (!matrix) return QRV_ERROR;
    if (findMapping(ivCategoryMatrices, matrix->getName()))
      return qrvRefuse(msg::categoryMatrixDefinedTwice, {matrix->getName()});
    ivCategoryMatrices.push_back(std::move(matrix));
  }
  return 0;
}

// ---- Checking ---------------------------------------------------------------------------------------------

short QRVMiningParameters::checkParameters() {
  QRVTRACE(QRV_DATA_ACCESS, QRVTRC_MOST, "Entering QRVMiningParameters::checkParameters");
  if (!ivDataCursor || ivDataCursor->getState() == QRVDataInput::FAILED) return refuseMiningData();
  if (ivKernelKind == QRV_NO_KERNEL) return qrvRefuse(msg::notAMiningTask);
  if (ivValidationCursor && ivValidationCursor->getState() == QRVDataInput::FAILED) return refuseMiningData();
  if (ivDesiredExecutionTime < 0) return qrvRefuse(msg::executionTimeNegative, {ivDesiredExecutionTime});
  // Without a time limit the percentage is set to 100, and the status stays 0. This comes before
  // the range test: with time 0 a percentage of 150 is mended with a warning, with time 5 it is
  // refused.
  if (ivDesiredExecutionTime == 0 && ivMinPercentData != 100) {
    ivMinPercentData = 100;
    qrvWarn(msg::dataPercentageIgnored, {100});
  }
  if (!isPercentage(ivMinPercentData))
    return qrvRefuse(msg::dataPercentageNotValid, {qrvRealToStringC(ivMinPercentData)});
  return 0;
}

// The exchange stores 1 and hands back the old weight, so a second call returns false.
bool QRVFieldSettings::dropWeight() {
  return std::exchange(weight, 1) != 1;
}

bool QRVFieldSettings::dropOutlierTreatment() {
  if (!isNumeric()) return false;
  QRVNumericField &numeric = static_cast<QRVNumericField &>(*field);
  // The old treatment has to be read before the next line overwrites it.
  const bool hadOne = numeric.getOutlierTreatment() != QRV_AS_IS;
  numeric.setOutlierTreatment(QRV_AS_IS);
  return hadOne;
}

bool QRVMiningParameters::dropWeights() {
  bool hadOne = false;
  // The |= calls dropWeight for every field. A short-circuiting || would stop dropping after the
  // first field that had a weight.
  for (QRVFieldSettings &settings : ivFields) hadOne |= settings.dropWeight();
  return hadOne;
}

bool QRVMiningParameters::dropOutlierTreatments() {
  bool hadOne = false;
  // As in dropWeights, no field may be skipped once the result is true. The treatment is changed
  // in the field of the training cursor itself.
  for (QRVFieldSettings &settings : ivFields) hadOne |= settings.dropOutlierTreatment();
  return hadOne;
}

// Hands the status back unchanged, so that a call can be traced and its result used in one
// expression.
short QRVMiningParameters::returned(const char *operation, short rc) {
  QRVTRACE(QRV_DATA_ACCESS, QRVTRC_MOST, operation << " returned " << rc);
  return rc;
}

// ---- For the engines --------------------------------------------------------------------------------------

void QRVMiningParameters::removeDublicateStrings(std::vector<QRVString> &texts) {
  std::set<QRVString> seen;
  // insert reports false in second for a text that is already in the set, and that text is erased:
  // "a", "b", "a" becomes "a", "b". The set holds copies, because erase_if moves the strings of
  // the vector while it works.
  std::erase_if(texts, [&seen](const QRVString &text) { return !seen.insert(text).second; });
}

void QRVMsg_AssertHandler(const char *expression, const char *file, int line) {
  qrvRefuse(msg::internalCheckFailed, {file, line, expression});
}

void QRVMiningParameters__initDacc() {
  qrvSetAssertHandler(QRVMsg_AssertHandler);
}

int QRVMiningParameters__distributeInput(const char *) {
  return 0;
}
