/*
 * Takes the fields and features of a tree model from the data of a task, prepares and evaluates
 * its classification results, and writes the PMML that stands before the nodes. Settings, cost
 * matrices and the test result lie in the shared ivGlobal, the features in the classifier itself.
 * readSettings puts the class field last, and updateFieldInfo makes the features in the same
 * order, so that a position means the same in ivFields and ivFeatures. The cost matrices need the
 * number of classes, and the test result needs the table of the class feature.
 */
#include "QRVDTreeClassifier.h"

#include "QRVDataInput.h"
#include "QRVMessages.h"
#include "QRVMsg.h"

// ---- Features ---------------------------------------------------------------------------------------------

namespace {

// The names are those of the task's own data. In its validation data the columns may be called otherwise, and
// only the aliases are the same.
QRVField *findField(const QRVDTreeParameters &task, const QRVString &name, bool inValidationData) {
  QRVField *own = task.data->findField(name);
  if (!own || !inValidationData) return own;
  const std::vector<QRVField *> &fields = task.validationData->getFields();
  const auto found = std::ranges::find_if(fields, [own](const QRVField *field) {
    // A column with the same alias but of the other kind, text for a number say, counts as
    // missing.
    return field->getDisplayName() == own->getDisplayName() && field->isNumeric() == own->isNumeric();
  });
  return found == fields.end() ? nullptr : *found;
}

}  // namespace

short QRVDTreeClassifier::readSettings() {
  QRVDTreeGlobal &global = *ivGlobal;
  const QRVDTreeParameters &task = global.ivParameters;
  global.ivDataInput = global.ivUseValidationData ? task.validationData : task.data;
  if (const short rc = global.ivDataInput->open(); rc < 0) return rc;

  global.ivFields.clear();
  global.ivClassField = nullptr;
  // The class field is held back and appended after the loop: fields a, t, b with the target t
  // become a, b, t. The target is named by its alias, and of two fields with that alias the last
  // one counts.
  for (const QRVString &name : task.fieldNames) {
    QRVField *field = findField(task, name, global.ivUseValidationData);
    if (!field) return QRVMsg::exception(QRV_ERROR, QRV_DATA_ACCESS, msg::testDataLacksField, {name});
    if (field->getDisplayName() == task.targetFieldName)
      global.ivClassField = field;
    else
      global.ivFields.push_back(field);
  }
  if (!global.ivClassField) return QRVMsg::exception(QRV_ERROR, QRV_KERNEL, msg::targetFieldNotFound);

  global.ivFields.push_back(global.ivClassField);
  global.ivNumberOfFields = static_cast<int>(global.ivFields.size());
  global.ivHasClassField = true;
  global.ivStandAlone = false;
  global.ivCollectStatistics = task.nodeDistributions;
  global.ivMode = task.testTask ? QRV_TEST_MODE : QRV_BUILD_MODE;
  global.ivAddNewClassLabels = task.testTask || global.ivUseValidationData;
  updateFieldInfo();
  return 0;
}

void QRVDTreeClassifier::updateFieldInfo() {
  const std::vector<QRVField *> &fields = ivGlobal->ivFields;
  // The old features are destroyed here, and with them the tables that getFtrHashTable gave out.
  ivFeatures.clear();
  for (size_t i = 0; i < fields.size(); ++i) {
    const bool isNumeric = fields[i]->isNumeric();
    if (ivGlobal->ivHasClassField && i + 1 == fields.size())
      addFeature({}, isNumeric ? QRV_FTR_REGRESSION : QRV_FTR_CLASSIFICATION);
    else
      addFeature({}, isNumeric ? QRV_FTR_CONTINUOUS : QRV_FTR_CATEGORICAL);
  }
  takeNamesOfData();
}

void QRVDTreeClassifier::takeNamesOfData() {
  const std::vector<QRVField *> &fields = ivGlobal->ivFields;
  for (size_t i = 0; i < fields.size(); ++i)
    ivFeatures[i]->setName(fields[i]->getName().upToBytes(cvLongestName));
}

QRVDTreeFeature &QRVDTreeClassifier::addFeature(const JString &name, QRVFTRTYPE type) {
  // Two inputs and a class take the positions 0, 1 and 2. The inputs raise ivNumberOfFeatures to 1
  // and 2, and the class leaves it at 2, which is its own position. An input added after the class
  // would set it to 4, where classFeature() finds nothing.
  const int position = static_cast<int>(ivFeatures.size());
  QRVDTreeFeature &feature = *ivFeatures.emplace_back(std::make_unique<QRVDTreeFeature>(name, type));
  if (type == QRV_FTR_CLASSIFICATION || type == QRV_FTR_REGRESSION) {
    ivNumberOfFeatures = position;
    ivGlobal->ivClassIsCategorical = type == QRV_FTR_CLASSIFICATION;
    ivGlobal->ivClassIsContinuous = type == QRV_FTR_REGRESSION;
  } else {
    ivNumberOfFeatures = position + 1;
    feature.ivNumber = feature.ivOrder = position;
  }
  return feature;
}

QRVDTreeHashTable *QRVDTreeClassifier::getFtrHashTable(int position) const {
  if (position < 0 || position >= std::ssize(ivFeatures) || !ivFeatures[position]->hasCategories())
    return nullptr;
  return &ivFeatures[position]->ivHashTable;
}

void QRVDTreeClassifier::markActiveFields() {
  // One place more than the inputs, for the class feature. Without a tree all marks stay false,
  // and writeMiningSchemaXML then calls every input supplementary.
  ivActiveFields.assign(ivNumberOfFeatures + 1, false);
  if (ivRoot) ivRoot->markActiveField(ivActiveFields);
}

short QRVDTreeClassifier::readCostMatrix() {
  // The size is kept for writeCostMatrixXML, in case ivNumberOfClasses changes after this. Three
  // classes give the rows 0 1 1, 1 0 1 and 1 1 0 in both matrices.
  ivGlobal->ivClassesOfGrowth = ivNumberOfClasses;
  for (QRVDTreeMatrix *costs : {&ivGlobal->ivCostMatrix, &ivGlobal->ivGivenCostMatrix}) {
    *costs = QRVDTreeMatrix(0, ivNumberOfClasses);
    costs->reserveRows(ivNumberOfClasses);
    for (int actual = 0; actual < ivNumberOfClasses; ++actual) {
      // Asked for each row, as the work grows with the square of the classes. After a cancel the
      // matrices are not complete.
      if (!ivGlobal->goesOnWriting(ivNumberOfClasses)) return QRV_ERROR;
      costs->addRow(1)[actual] = 0;
    }
  }
  return 0;
}

// ---- Results ----------------------------------------------------------------------------------------------

short QRVDTreeClassifier::initializeResult() {
  // A task may name a field twice. The model gets only the one that the tree uses.
  const std::vector<QRVField *> &ofTree = ivGlobal->ivFields;
  // A twin has the name of a field of the tree but is another object. A field whose name the tree
  // does not have is no twin and stays in the result.
  const auto isTwin = [&ofTree](const QRVField *field) {
    const auto found = std::ranges::find(ofTree, field->getName(), &QRVField::getName);
    return found != ofTree.end() && *found != field;
  };
  QRVDDiscreteFields discrete;
  QRVDContinuousFields continuous;
  for (QRVField *field : ivGlobal->ivDataInput->getDiscreteFields())
    if (!isTwin(field)) discrete.push_back({field});
  for (QRVNumericField *field : ivGlobal->ivDataInput->getContinuousFields())
    if (!isTwin(field)) continuous.push_back({field});
  QRVDClassificationResult &result = *ivGlobal->ivParameters.result;
  result.resetFields();  // those of the training data, when a build goes on with its validation data
  return result.initialize(std::move(discrete), std::move(continuous));
}

void QRVDTreeClassifier::createTestResult() {
  std::unique_ptr<QRVDClassificationResult> &result = ivGlobal->ivTestResult;
  // Dropped before the question for a numeric class, so that no result of an earlier test remains.
  // The methods below take the null pointer as a sign that there is nothing to count or write.
  result.reset();
  if (ivGlobal->ivClassIsContinuous) return;
  result = std::make_unique<QRVDClassificationResult>();
  result->setLabels(classFeature().ivHashTable.gen_map());
  if (ivGlobal->ivHasClassField && ivGlobal->ivClassField)
    result->setClassFieldName(ivGlobal->ivClassField->getName());
}

long QRVDTreeClassifier::correctClassificationSum() const {
  if (!ivGlobal->ivTestResult) return 0;
  long correct = 0;
  for (int id = 0; id < ivNumberOfClasses; ++id) correct += ivGlobal->ivTestResult->getCount(id, id);
  return correct;
}

void QRVDTreeClassifier::calculateErrorRate() const {
  const QRVDClassificationResult *result = ivGlobal->ivTestResult.get();
  if (!result) return;
  const long labels = std::ssize(result->getLabels());
  long total = 0, correct = 0;
  for (long actual = 0; actual < labels; ++actual) {
    correct += result->getCount(actual, actual);
    for (long predicted = 0; predicted < labels; ++predicted) total += result->getCount(actual, predicted);
  }
  // In percent: the rows 40 5 and 10 45 have a total of 100 with 85 on the diagonal, which gives
  // 15. The casts keep an empty test from an integer division by zero.
  ivGlobal->ivErrorRate = static_cast<double>(total - correct) * 100 / static_cast<double>(total);
}

// ---- PMML -------------------------------------------------------------------------------------------------

namespace {

// An element with a square matrix, as an Array for each row.
template <class Cell>
short writeMatrix(QRVUXMLostream &out, QRVDTreeGlobal &global, std::string_view element,
                  std::string_view type, int size, Cell cell) {
  out.startElem(element);
  out.startElem("Matrix");
  for (int row = 0; row < size; ++row) {
    // A return here leaves Matrix and the element around it open, so a caller has to give up the
    // whole output.
    if (!global.goesOnWriting(size)) return QRV_ERROR;
    out.startElem("Array");
    out.writeAttr("type", type);
    out.writeAttr("n", size);
    for (int column = 0; column < size; ++column) {
      // The blank separates the numbers of a row, so that 3, 0 and 7 come out as " 3 0 7".
      out.writePCDATA(" ");
      out.writePCDATA(cell(row, column));
    }
    out.endElem("Array");
  }
  out.endElem("Matrix");
  out.endElem(element);
  return 0;
}

}  // namespace

short QRVDTreeClassifier::writeTreeModelExtXML(QRVUXMLostream &out) const {
  // The same two questions as in the methods called below, so that no empty Extension is written.
  if (!ivGlobal->ivTestResult && !ivGlobal->ivCostMatrixGiven) return 0;
  out.startElem("Extension");
  out.startElem("X-TreeModelExtension");
  short rc = writeConfusionMatrixXML(out);
  if (rc >= 0) rc = writeCostMatrixXML(out);
  if (rc < 0) return rc;
  out.endElem("X-TreeModelExtension");
  out.endElem("Extension");
  return 0;
}

short QRVDTreeClassifier::writeConfusionMatrixXML(QRVUXMLostream &out) const {
  const QRVDClassificationResult *result = ivGlobal->ivTestResult.get();
  if (!result) return 0;
  return writeMatrix(out, *ivGlobal, "X-ConfusionMatrix", "int", static_cast<int>(result->getLabels().size()),
                     [result](int actual, int predicted) { return result->getCount(actual, predicted); });
}

short QRVDTreeClassifier::writeCostMatrixXML(QRVUXMLostream &out) const {
  if (!ivGlobal->ivCostMatrixGiven) return 0;
  return writeMatrix(
      out, *ivGlobal, "X-CostMatrix", "real", ivGlobal->ivClassesOfGrowth,
      [this](int actual, int predicted) { return ivGlobal->ivGivenCostMatrix[actual][predicted]; });
}

void QRVDTreeClassifier::writeMiningSchemaXML(QRVUXMLostream &out) const {
  const auto write = [&out](const QRVDTreeFeature &feature, std::string_view usage) {
    out.startElem("MiningField");
    out.writeAttr("usageType", usage);
    out.writeAttr("name", feature.name().view());
    out.closeElemEmpty("MiningField");
  };
  out.startElem("MiningSchema");
  // Active inputs come first: of a, b and c with only c in the tree the order is c, a, b, and then
  // the class.
  for (int i = 0; i < ivNumberOfFeatures; ++i)
    if (ivActiveFields[i]) write(*ivFeatures[i], "active");
  for (int i = 0; i < ivNumberOfFeatures; ++i)
    if (!ivActiveFields[i]) write(*ivFeatures[i], "supplementary");
  write(classFeature(), "predicted");
  out.endElem("MiningSchema");
}
