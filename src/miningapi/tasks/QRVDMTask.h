// A task: a value that a stored procedure can run. While it runs it reports into two tables that it names, an error
// table and a progress table; either may be missing.
//
//   QRVDMClusTask task(rc, manager, xml, *manager.getDatabaseDescr());
//   task.setModelId("m1");
//   if (task.run() >= 0) store(task.getModel());
#pragma once

#include "QRVDMValue.h"
#include "QRVHRXDatabaseDescrCS.h"
#include "QRVHeadedModel.h"

class QRV_EXPORT QRVDMTask : public QRVDMValue {
public:
  using QRVDMValue::QRVDMValue;
  QRVDMTask(short &rc, const QRVDMBase &call, const QRVString &xml, QRVHRXDatabaseDescrCS &database)
      : QRVDMValue(rc, call, xml), ivDatabase(&database) {}

  void setXml(const QRVString &xml);

  // ---- A run -------------------------------------------------------------------------------------------------
  // The connection on which the task reads its data; it must outlive the task.
  void setDBInfo(QRVHRXDatabaseDescrCS &database) { ivDatabase = &database; }
  // The name that the model gets.
  void setModelId(const QRVString &id) { ivModelId = id; }
  // Does the work of the task, after a parse if it is still text. The engine reads the text: a change reaches
  // it only after buildXml. The error object knows the reason of a negative status.
  short run();
  // What the run has produced; null without success. The task keeps it.
  QRVHeadedModel *getModel() const { return ivModel.get(); }

  // ---- The tables --------------------------------------------------------------------------------------------
  short setErrorTable(const Text &table) override;
  short setProgressTable(const Text &table) override;
  // These refuse a task that says nothing at all about tables.
  Text getErrorTable() const;
  Text getProgressTable() const;

protected:
  // The element of the task that names the tables.
  virtual const QRVXMLChild<QRVTaskControl> &taskControl() const = 0;
  virtual QRVTaskControl &openTaskControl() = 0;
  // Tells the error object which tables those are.
  void useTables();
  void traceTables() const;

  // ---- The steps of a run (QRVDMTaskRun.cpp) ---------------------------------------------------------------
  // The class and the mining function, for the trace.
  struct Names {
    const char *task, *function;
    const char *entry = "Entering run() method of ";
  };
  virtual Names names() const = 0;
  short startRun();
  // Makes the model with the engine of the task.
  virtual short buildModel() = 0;
  // Reads the task into a parameter object, checks that and hands it to the engine. "result" is the member of
  // the object that describes the model; its constructor gets moreArguments too.
  template <class Parameters>
  short buildWith(const char *parameterClass, auto result, auto engine, auto... moreArguments);

  QRVHRXDatabaseDescrCS *ivDatabase = nullptr;
  QRVString ivModelId;
  std::unique_ptr<QRVHeadedModel> ivModel;
};
