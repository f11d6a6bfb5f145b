/*
 * Builds or reads a task that tests a classification model, and keeps its elements and its text in
 * step. The test data comes first, since the field list is derived from its columns; the place of
 * the model is added by setInputModel, and test then checks that the task is complete.
 * defClasTestTask does all of this in one call, while a parsed document goes through
 * completeParse.
 */
#include "QRVDMClasTestTask.h"

#include "QRVDMMiningData.h"
#include "QRVMessages.h"
#include "QRVTrace.h"

QRVDMClasTestTask::QRVDMClasTestTask(short &rc, const QRVDMBase &call, const QRVDMMiningData &testData,
                                     QRVHRXDatabaseDescrCS *database)
    : QRVDMTask(rc, call, "") {
  if (rc < 0) return;
  ivDatabase = database;
  const auto trace = [&](const char *step) {
    if (database) QRVTRACE(QRV_MODELING, QRVTRC_MOST, "QRVDMClasTestTask:: after " << step);
  };
  QRVClasTestTask &task = openTask();
  trace("openClasTestTask");
  const auto &data = testData.getDocument().miningData;
  task.miningData.set(data.get());
  // Without test data rc becomes QRV_ERROR here, and neither the fields nor the text are made.
  rc = data.contains() ? 0 : QRV_ERROR;
  trace(rc < 0 ? "getMiningData -2" : "getMiningData 0");
  if (rc >= 0) rc = genLogDataSpec();
  trace("genLogDataSpec");
  if (rc < 0) return;
  rc = writeText() ? 0 : QRV_ERROR;
  trace("buildXML");
}

QRVDMValue::ParseRules QRVDMClasTestTask::parseRules() const {
  return {.emptyValue = "<DataMining><ClasTestTask/></DataMining>", .tracesResultAgain = true};
}

short QRVDMClasTestTask::completeParse() {
  if (!ivDocument.clasTestTask.contains()) {
    QRVTRACE(QRV_MODELING, QRVTRC_ALL, "no mining classification test task found");
    return refuse(msg::noTestTaskOrDiagnostics);
  }
  traceTables();
  useTables();
  // A task that brings its own fields keeps them, and its text stays as it was read.
  if (task().logicalDataSpec.contains()) return 0;
  return genLogDataSpec() >= 0 && writeText() ? 0 : QRV_ERROR;  // the engine reads the text
}

short QRVDMClasTestTask::genLogDataSpec() {
  if (beginChange() < 0) return QRV_ERROR;
  const QRVMiningData &data = task().miningData.get();
  // Fields come from columns, so data with none is refused before the present specification is
  // replaced.
  if (!data.column.contains()) return refuse(msg::miningDataWithoutColumns);
  openTask().logicalDataSpec.set(qrvFieldsFor(data, QRVMiningField::NUMERICAL));
  return 0;
}

short QRVDMClasTestTask::defClasTestTask(const Xml &testData, const Text &modelTable, const Text &modelColumn,
                                         const Text &idColumn, const Text &modelId) {
  if (!testData || !modelTable || !modelColumn || !idColumn || !modelId)
    return refuse(msg::testTaskArgumentNull);
  short rc = 0;
  QRVDMMiningData given(rc, *this, testData->text);
  if (rc < 0 || given.parse() < 0) return refuse(msg::validationOrTestDataNotReadable);
  if (!given.getDocument().miningData.contains()) return refuse(msg::validationOrTestDataMissing);

  // The test data has been read and found by now, so a refusal above leaves the elements of the
  // present task alone.
  beginDefinition();
  openTask().reset();
  openTask().miningData.set(given.getMiningData());
  // genLogDataSpec reads the test data out of the task, which is why miningData is set first.
  if (setInputModel(*modelTable, *modelColumn, *idColumn, *modelId) < 0 || genLogDataSpec() < 0)
    return QRV_ERROR;
  return test();
}

short QRVDMClasTestTask::setInputModel(const QRVString &table, const QRVString &modelColumn,
                                       const QRVString &idColumn, const QRVString &id) {
  if (beginChange() < 0) return QRV_ERROR;
  openTask().modelLocator.open().setPlace(table, modelColumn, idColumn, id);
  return 0;
}

short QRVDMClasTestTask::test() const {
  return task().compliesToDTD() ? 0 : refuse(msg::taskIncomplete);
}

std::optional<QRVDMXml> QRVDMClasTestTask::getClasTestData() const {
  if (parsedCheck() < 0) return std::nullopt;
  // A task without test data is no refusal: the answer is empty and no message is raised here.
  if (!task().miningData.contains()) return std::nullopt;
  return QRVDMXml::of(task().miningData.get());
}
