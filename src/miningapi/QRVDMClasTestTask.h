// The task that tests a classification model: labelled test data, and the place where the model is stored. The fields
// of the data follow from its columns where the task has none.
#pragma once

#include "QRVDMTask.h"

class QRV_EXPORT QRVDMClasTestTask : public QRVDMTask {
public:
  using QRVDMTask::QRVDMTask;
  using Text = std::optional<QRVString>;

  // Begins the task anew. All five are needed.
  short defClasTestTask(const std::optional<QRVDMXml> &testData, const Text &modelTable,
                        const Text &modelColumn, const Text &idColumn, const Text &modelId);

  std::optional<QRVDMXml> getClasTestData() const;
  // The place of the model; empty where the task doesn't say.
  QRVString getClasMdlTab() const { return locator().tableName.get().value_or(""); }
  QRVString getClasMdlCol() const { return locator().modelCol.get().value_or(""); }
  QRVString getClasMdlIDCol() const { return locator().idCol.get().value_or(""); }
  QRVString getClasMdlID() const { return locator().id.get().value_or(""); }

  short run() override;

private:
  short completeParse() override;
  short genLogDataSpec();

  const QRVClasTestTask &task() const { return ivDocument.clasTestTask.get(0); }
  QRVClasTestTask &openTask() { return ivDocument.clasTestTask.open().front(); }
  const QRVModelLocator &locator() const { return task().modelLocator.get(); }
  const QRVXMLChild<QRVTaskControl> &taskControl() const override { return task().taskControl; }
  QRVTaskControl &openTaskControl() override { return openTask().taskControl.open(); }
};
