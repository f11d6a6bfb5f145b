/*
 * Keeps the names of the error and progress tables in the task control of a task. The setters
 * change the document alone; useTables later hands the names, with the connection, to the error
 * object. Derived classes supply the element through taskControl and openTaskControl.
 */
#include "QRVDMTask.h"

#include "QRVTrace.h"

void QRVDMTask::useTables() const {
  if (!taskControl().contains()) {
    QRVTRACE(QRV_MODELING, QRVTRC_MOST, "no task control found ");
    return;
  }
  // A missing table becomes an empty name, so one table can be used without the other.
  const QRVString errorTable = taskControl().get().errorTable.get().value_or("");
  const QRVString progressTable = taskControl().get().progressTable.get().value_or("");
  QRVTRACE(QRV_MODELING, QRVTRC_ALL, "we have found a task control...");
  QRVTRACE(QRV_MODELING, QRVTRC_ALL, "error table   : " << errorTable);
  QRVTRACE(QRV_MODELING, QRVTRC_ALL, "progress table: " << progressTable);
  error()->setDatabaseInfo(errorTable, progressTable, ivDatabase);
}

short QRVDMTask::setErrorTable(const std::optional<QRVString> &table) {
  // The task control is created even when a table is cleared, so afterwards the task no longer
  // counts as one that says nothing about tables.
  table ? openTaskControl().errorTable.set(*table) : openTaskControl().errorTable.reset();
  return 0;
}

short QRVDMTask::setProgressTable(const std::optional<QRVString> &table) {
  table ? openTaskControl().progressTable.set(*table) : openTaskControl().progressTable.reset();
  return 0;
}

std::optional<QRVString> QRVDMTask::getErrorTable() const {
  if (!taskControl().contains()) refuse(1250, {"getErrorTable"});
  return taskControl().get().errorTable.get();
}

std::optional<QRVString> QRVDMTask::getProgressTable() const {
  if (!taskControl().contains()) refuse(1250, {"getProgressTable"});
  return taskControl().get().progressTable.get();
}
