/*
 * Reads and changes the two report tables that a task names, and hands them to the error object
 * ahead of a run. The setters get the task ready for a change and then open its task control; the
 * getters only read it, and refuse when there is none. Where that element lies is left to the
 * subclass, through taskControl() and openTaskControl().
 */
#include "QRVDMTask.h"

#include "QRVMessages.h"
#include "QRVTrace.h"

void QRVDMTask::setXml(const QRVString &xml) {
  resetErrorState();
  QRVDMValue::setXml(xml);
}

void QRVDMTask::useTables() {
  // Without a task control nothing is handed over; with one, a table that it does not name goes on
  // as the empty text.
  if (!taskControl().contains()) return;
  const QRVTaskControl &tables = taskControl().get();
  setDatabaseInfo(tables.errorTable.get().value_or(""), tables.progressTable.get().value_or(""), ivDatabase);
}

void QRVDMTask::traceTables() const {
  if (!taskControl().contains()) return;
  const QRVTaskControl &tables = taskControl().get();
  QRVTRACE(QRV_MODELING, QRVTRC_ALL, "we have found a task control...");
  QRVTRACE(QRV_MODELING, QRVTRC_ALL, "error table   : " << tables.errorTable.get().value_or(""));
  QRVTRACE(QRV_MODELING, QRVTRC_ALL, "progress table: " << tables.progressTable.get().value_or(""));
}

short QRVDMTask::setErrorTable(const Text &table) {
  if (beginChange() < 0) return QRV_ERROR;
  assign(openTaskControl().errorTable, table);
  return 0;
}

short QRVDMTask::setProgressTable(const Text &table) {
  if (beginChange() < 0) return QRV_ERROR;
  assign(openTaskControl().progressTable, table);
  return 0;
}

std::optional<QRVString> QRVDMTask::getErrorTable() const {
  if (parsedCheck() < 0) return std::nullopt;
  if (!taskControl().contains()) return refuseAnswer(msg::noReportTables, {__func__});
  return taskControl().get().errorTable.get();
}

std::optional<QRVString> QRVDMTask::getProgressTable() const {
  if (parsedCheck() < 0) return std::nullopt;
  if (!taskControl().contains()) return refuseAnswer(msg::noReportTables, {__func__});
  return taskControl().get().progressTable.get();
}
