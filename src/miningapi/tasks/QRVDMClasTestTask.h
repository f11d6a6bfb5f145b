// The task that tests a classification model: labelled test data, and the place where the model is stored. The fields
// of the data follow from its columns where the task has none.
#pragma once

#include "QRVDMTask.h"

class QRVDMMiningData;

class QRV_EXPORT QRVDMClasTestTask : public QRVDMTask {
public:
  using QRVDMTask::QRVDMTask;
  // A task for test data that has been parsed; setInputModel completes it.
  QRVDMClasTestTask(short &rc, const QRVDMBase &call, const QRVDMMiningData &testData,
                    QRVHRXDatabaseDescrCS *database = nullptr);

  // Begins the task anew. All five are needed.
  short defClasTestTask(const Xml &testData, const Text &modelTable, const Text &modelColumn,
                        const Text &idColumn, const Text &modelId);
  short setInputModel(const QRVString &table, const QRVString &modelColumn, const QRVString &idColumn,
                      const QRVString &id);
  // The model for a run of this object, whichever the task itself names. Its id is taken as it is, while "a&amp;b" in a
  // task means "a&b".
  void setInputModel(const QRVLobLocator &row) { ivInputModel = row; }
  // Puts a field for each column of the test data in the place of all fields.
  short genLogDataSpec();
  // Refuses a task that is incomplete.
  short test() const;

  Xml getClasTestData() const;
  // The place of the model; empty where the task doesn't say.
  QRVString getClasMdlTab() const { return locator().tableName.get().value_or(""); }
  QRVString getClasMdlCol() const { return locator().modelCol.get().value_or(""); }
  QRVString getClasMdlIDCol() const { return locator().idCol.get().value_or(""); }
  QRVString getClasMdlID() const { return locator().id.get().value_or(""); }

private:
  ParseRules parseRules() const override;
  short completeParse() override;
  Names names() const override {
    return {"QRVDMClasTestTask", "classification", "Entering run() methode of "};
  }
  short buildModel() override;  // the model of a test is its result

  const QRVClasTestTask &task() const { return ivDocument.clasTestTask.get(0); }
  QRVClasTestTask &openTask() { return ivDocument.clasTestTask.open().front(); }
  const QRVModelLocator &locator() const { return getDocument().clasTestTask.get(0).modelLocator.get(); }
  const QRVXMLChild<QRVTaskControl> &taskControl() const override { return task().taskControl; }
  QRVTaskControl &openTaskControl() override { return openTask().taskControl.open(); }

  std::optional<QRVLobLocator> ivInputModel;
};
