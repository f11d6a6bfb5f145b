/*
 * Looks for cancel marks in the progress table, counts rows to tell whether a task is running, and
 * writes the status to the progress file. The two table functions work on the rows of one call id.
 */
#include "QRVProgress.h"

#include <sstream>

#include "QRVMsg.h"
#include "QRVTrace.h"

QRVCancelState checkAndResetCancelRequest(const QRVReportTable &table, const QRVCallId &callId) {
  QRVTRACE(QRV_DATA_ACCESS, QRVTRC_MOST, "[Start] Checking for CancelRequest");
  QRVStatement reset(table.connection(), "UPDATE");
  // One UPDATE both finds and clears the marks, so none can slip in between a query and a reset.
  // They become 0 and not NULL, which keeps cancel rows out of the count in taskIsRunning().
  if (!reset.execute("UPDATE " + table.sqlName() + " SET CANCELREQUEST = 0 WHERE (CANCELREQUEST > 0 AND " +
                     QRVReportTable::sqlCondition(callId) + ")")) {
    return QRV_NO_CANCEL;
  }
  const int32_t marks = reset.rowCount();
  if (marks > 0) QRVTRACE(QRV_DATA_ACCESS, QRVTRC_MOST, "CancelRequest found (" << marks << " row updated)");
  table.connection().commit(true);
  QRVTRACE(QRV_DATA_ACCESS, QRVTRC_MOST, "[End  ] Checking for CancelRequest");
  return marks > 0 ? QRV_CANCEL_REQUESTED : QRV_NO_CANCEL;
}

short taskIsRunning(const QRVReportTable &table, const QRVCallId &callId, bool &isRunning) {
  const std::string text =
      "SELECT COUNT(*) FROM " + table.sqlName() +
      " WHERE KERNELINFO IS NULL AND CANCELREQUEST IS NULL AND KERNELPHASE IS NULL AND " +
      QRVReportTable::sqlCondition(callId);
  QRVTRACE(QRV_DATA_ACCESS, QRVTRC_ALL, "Check for running task: " << text);
  int32_t startAndEndRows = 0;
  QRVStatement select(table.connection(), "SELECT");
  if (!select.execute(text) || !select.bindColumn(1, startAndEndRows) || !select.fetch()) return QRV_ERROR;
  QRVTRACE(QRV_DATA_ACCESS, QRVTRC_MOST, "No. of records found: " << startAndEndRows);
  // No row means that the task has not started, one that only the start row is there, and two that
  // the end row has followed.
  isRunning = startAndEndRows == 1;
  return 0;
}

bool writeProgressFile(QRVULogFile &file, const QRVStatus &status) {
  std::ostringstream lines;
  lines.imbue(std::locale::classic());
  lines.exceptions(std::ios::badbit);  // the end of memory is not the end of the text
  lines << status.phase << '\n'
        << status.iteration << '\n'
        << status.progress << '\n'
        << status.quality << '\n'
        << status.qualityValue << '\n'
        << status.message;
  // An insert that is not set still gets its empty line, so that each insert keeps its place.
  for (const std::optional<QRVString> &insert : status.inserts) lines << '\n' << insert.value_or(QRVString());
  return file.writeLine(lines.view());
}
