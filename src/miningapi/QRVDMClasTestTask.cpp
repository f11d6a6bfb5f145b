/*
 * Builds or reads a task that tests a classification model. The task comes either from text, where
 * completeParse checks that it is there and directs messages into its tables, or from
 * defClasTestTask, which puts it together from test data and the place of the model. On both ways
 * genLogDataSpec can derive the fields from the columns of the test data.
 */
#include "QRVDMClasTestTask.h"

#include "QRVDMMiningData.h"
#include "QRVTrace.h"

short QRVDMClasTestTask::completeParse() {
  if (!ivDocument.clasTestTask.contains()) {
    QRVTRACE(QRV_MODELING, QRVTRC_ALL, "no mining classification test task found");
    return refuse(1281);
  }
  useTables();
  return task().logicalDataSpec.contains() ? 0 : genLogDataSpec();
}

short QRVDMClasTestTask::genLogDataSpec() {
  const QRVMiningData &data = task().miningData.get();
  if (!data.column.contains()) return refuse(1102);
  // Columns without an SQL type become numerical fields here, while
  // QRVDMMiningData::genLogDataSpec makes them categorical.
  openTask().logicalDataSpec.set(qrvFieldsFor(data, QRVMiningField::NUMERICAL));
  return 0;
}

short QRVDMClasTestTask::defClasTestTask(const std::optional<QRVDMXml> &testData, const Text &modelTable,
                                         const Text &modelColumn, const Text &idColumn, const Text &modelId) {
  if (!testData || !modelTable || !modelColumn || !idColumn || !modelId) return refuse(1280);
  short rc = 0;
  QRVDMMiningData given(rc, *this, testData->text);
  if (rc < 0 || given.parse() < 0) return refuse(1266);
  if (!given.getDocument().miningData.contains()) return refuse(1262);

  // Refusals above leave the old task as it was; after a later one the object holds the new task.
  ivDocument.reset();
  openTask().miningData.set(given.getDocument().miningData.get());
  QRVModelLocator &locator = openTask().modelLocator.open();
  locator.tableName.set(*modelTable);
  locator.modelCol.set(*modelColumn);
  locator.idCol.set(*idColumn);
  locator.id.set(*modelId);
  if (genLogDataSpec() < 0) return QRV_ERROR;
  return task().compliesToDTD() ? 0 : refuse(1268);
}

std::optional<QRVDMXml> QRVDMClasTestTask::getClasTestData() const {
  if (!task().miningData.contains()) return std::nullopt;
  return QRVDMXml::of(task().miningData.get());
}

// There is no engine for classification yet.
short QRVDMClasTestTask::run() {
  if (parse() < 0) return QRV_ERROR;
  return refuse(1054);
}
