// A task: a value that a stored procedure can run. While it runs it reports into two tables that it names, an error
// table and a progress table; either may be missing.
//
//   QRVDMClusTask task(rc, manager, xml);
//   task.setDBInfo(*manager.getDatabaseDescr());
//   task.setModelId("m1");
//   if (task.run() >= 0) store(task.getModel());
#pragma once

#include "QRVDMValue.h"
#include "QRVHRXDatabaseDescrCS.h"
#include "QRVHeadedModel.h"

class QRV_EXPORT QRVDMTask : public QRVDMValue {
public:
  using QRVDMValue::QRVDMValue;

  // ---- A run -------------------------------------------------------------------------------------------------
  // The connection on which the task reads its data; it must outlive the task.
  void setDBInfo(QRVHRXDatabaseDescrCS &database) { ivDatabase = &database; }
  // The name that the model gets.
  void setModelId(const QRVString &id) { ivModelId = id; }
  // Reads the task and does its work. A negative status is told by the error object.
  virtual short run() = 0;
  // What the run has produced; null without success. It stays the task's.
  QRVHeadedModel *getModel() const { return ivModel.get(); }

  // ---- The tables --------------------------------------------------------------------------------------------
  short setErrorTable(const std::optional<QRVString> &table);
  short setProgressTable(const std::optional<QRVString> &table);
  // They refuse a task that says nothing at all about tables.
  std::optional<QRVString> getErrorTable() const;
  std::optional<QRVString> getProgressTable() const;

protected:
  // The element of the task that names the tables.
  virtual const QRVXMLChild<QRVTaskControl> &taskControl() const = 0;
  virtual QRVTaskControl &openTaskControl() = 0;
  // From here on messages and progress go into the tables of the task.
  void useTables() const;

  QRVHRXDatabaseDescrCS *ivDatabase = nullptr;
  QRVString ivModelId;
  std::unique_ptr<QRVHeadedModel> ivModel;
};
