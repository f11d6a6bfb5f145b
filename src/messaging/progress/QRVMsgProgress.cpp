// The part of the messaging object through which a mining engine reports its progress.
#include <algorithm>
#include <cerrno>
#include <system_error>
#include <utility>

#include "QRVKernelInfo.h"
#include "QRVMessageCatalog.h"
#include "QRVMessages.h"
#include "QRVMsg.h"
#include "QRVProgress.h"
#include "QRVTrace.h"

namespace {

// Raises a message about a file with the system's reason.
short fileException(QRVMsg &messaging, msg::Number number, std::optional<QRVString> file = {}) {
  // Read and cleared first, because building the texts below may change errno.
  const int error = std::exchange(errno, 0);
  const std::string reason = std::generic_category().message(error);
  if (file) return messaging.iexception(QRV_ERROR, QRV_DATA_ACCESS, number, {*file, error, reason});
  return messaging.iexception(QRV_ERROR, QRV_DATA_ACCESS, number, {error, reason});
}

}  // namespace

// ---- Set-up ---------------------------------------------------------------------------------------------

short QRVMsg::iinitStatus(const QRVString &tableName, bool ownsRows) {
  QRVTRACE(QRV_DATA_ACCESS, QRVTRC_BASIC, "Initializing Progress Table (iinitStatus)");
  ivProgress->tableName = tableName;
  ivProgress->ownsRows = ownsRows;
  // A task without a connection or a table name simply reports to no table, which is no error.
  if (!ivConnection || tableName.isEmpty()) return 0;

  std::unique_ptr<QRVReportTable> &table = ivProgress->table;
  if (!table) table = std::make_unique<QRVReportTable>(QRVReportTable::progressTable, *ivConnection);
  QRVReportTable::Failure failure = table->check(tableName);
  if (failure.number) {
    // Without its table object, later reports skip the table instead of writing to one that did
    // not pass the check.
    table.reset();
  } else if (ownsRows) {
    // Old rows must go before the start row is written. A start and an end row left under the same
    // id would make three with the new one, and taskIsRunning() takes only a count of one for a
    // running task.
    failure = table->deleteOldRecords(ivCallId);
  }
  if (failure.number) return iexception(QRV_ERROR, QRV_DATA_ACCESS, failure.number, failure.inserts);
  // Whoever does not own the rows, such as a connection that only wants to cancel, must not add a
  // start row, since it would spoil the count of taskIsRunning().
  return ownsRows ? writeProgressTable(QRV_STATUS_START) : 0;
}

short QRVMsg::iinitStatus(const QRVString &name) {
  QRVTRACE(QRV_DATA_ACCESS, QRVTRC_BASIC, "Initializing Progress File (iinitStatus)");
  if (name.isEmpty()) return iexception(QRV_WARNING, QRV_DATA_ACCESS, msg::noProgressFileName);
  ivProgress->file = std::make_unique<QRVULogFile>();
  const bool isOpen = ivProgress->file->open(name.c_str(), QRVULogFile::CONFIGURED, /*append=*/false);
  // A file that could not be opened stays in place, closed, and the next report gives it up.
  return isOpen ? 0 : fileException(*this, msg::progressFileNotOpened, name);
}

// ---- The current status ---------------------------------------------------------------------------------

QRVCancelState QRVMsg::iwriteStatus(const QRVStatus &status) {
  ivProgress->status = status;
  // Passes the progress on once more so that it is clamped like any other.
  return iupdateStatusProgress(status.progress);
}

// Phase, iteration and progress are handed down a chain whose last member writes, so one call
// makes one report and not three.
QRVCancelState QRVMsg::iupdateStatusPhase(msg::Number phase, int32_t iteration, double progress) {
  ivProgress->status.phase = phase;
  return iupdateStatusIteration(iteration, progress);
}

QRVCancelState QRVMsg::iupdateStatusIteration(int32_t iteration, double progress) {
  ivProgress->status.iteration = iteration;
  return iupdateStatusProgress(progress);
}

QRVCancelState QRVMsg::iupdateStatusProgress(double progress) {
  // Steps may add up to more than the whole: 0.9 and a step of 0.2 give 1.
  ivProgress->status.progress = std::clamp(progress, 0.0, 1.0);
  return writeCurrentStatus();
}

QRVCancelState QRVMsg::iincrementStatusIteration(int32_t step) {
  // A new iteration starts again with a progress of 0.
  return iupdateStatusIteration(ivProgress->status.iteration + step, 0);
}

QRVCancelState QRVMsg::iincrementStatusProgress(double step) {
  return iupdateStatusProgress(ivProgress->status.progress + step);
}

QRVCancelState QRVMsg::iupdateStatusQuality(msg::Number quality, double value) {
  ivProgress->status.quality = quality;
  ivProgress->status.qualityValue = value;
  return writeCurrentStatus();
}

QRVCancelState QRVMsg::iupdateStatusMessage(msg::Number message, const QRVInserts &inserts) {
  ivProgress->status.message = message;
  ivProgress->status.inserts = inserts;
  return writeCurrentStatus();
}

const QRVStatus &QRVMsg::igetStatus() const {
  return ivProgress->status;
}

QRVCancelState QRVMsg::writeCurrentStatus() {
  // A table or a file that fails gets no more reports, and the task goes on.
  if (ivProgress->table && writeProgressTable(QRV_STATUS_CURRENT) != 0) ivProgress->table.reset();

  // A file fails in two steps. The report that cannot be written raises the system's reason and
  // closes the file; the next report finds it closed, raises that it is given up and removes it.
  if (std::unique_ptr<QRVULogFile> &file = ivProgress->file; file && !file->isOpen()) {
    iexception(QRV_ERROR, QRV_DATA_ACCESS, msg::progressFileGivenUp);
    file.reset();
  } else if (file && !writeProgressFile(*file, ivProgress->status)) {
    // Raised before the file is closed, since closing may overwrite errno.
    fileException(*this, msg::progressFileNotWritten);
    file->close();
  }
  // A request is told once, because the flag is cleared as it is read. It may stem from an earlier
  // row, as the start row and the kernel information look for marks too but do not return what
  // they found.
  return std::exchange(ivProgress->cancelFound, false) ? QRV_CANCEL_REQUESTED : QRV_NO_CANCEL;
}

// ---- Rows of the progress table -------------------------------------------------------------------------

short QRVMsg::writeProgressTable(QRVStatusType type, const QRVKernelInfo *info) {
  QRVTRACE(QRV_DATA_ACCESS, QRVTRC_ALL, "[Start] Writing record to progress table (type = " << type << ")");
  // Without a table this is an error with no message, so callers for whom a table is optional ask
  // for it first.
  if (!ivProgress->table || type < QRV_STATUS_CURRENT || type > QRV_STATUS_CANCEL) return QRV_ERROR;
  const QRVStatus &status = ivProgress->status;

  using Column = QRVProgressColumn;
  // Columns that are not set stay NULL, and the type of a row is known by them: start and end rows
  // leave KERNELPHASE, KERNELINFO and CANCELREQUEST all NULL.
  QRVReportRow row;
  row[Column::CALLID] = ivCallId;
  row[Column::PROCNAME] = ivCallName;
  row[Column::TIMESTMP] = QRVReportTable::now();
  if (type == QRV_STATUS_CURRENT) {
    if (status.phase != 0) row[Column::KERNELPHASEID] = status.phase;
    // The text is set for phase 0 as well, whose id stays NULL. With a NULL here, taskIsRunning()
    // would count the row as a start or end row.
    row[Column::KERNELPHASE] = igetMessage(status.phase, status.phase == 0 ? "---" : "Unknown Kernel Phase");
    row[Column::ITERATIONNO] = status.iteration;
    row[Column::PROGRESS] = status.progress;
    row[Column::QUALITYID] = status.quality;
    row[Column::QUALITYMEASURE] = igetMessage(status.quality, "Unknown Quality Measure");
    row[Column::QUALITYVALUE] = status.qualityValue;
    row[Column::MESSAGEID] = status.message;
    row[Column::MESSAGE] = igetMessage(status.message, "Unknown Progress Message", status.inserts);
  }
  if (info) row[Column::KERNELINFO] = kernelInfoAsXML(*info, *ivCatalog);
  // Any value above 0 is a mark to checkAndResetCancelRequest().
  if (type == QRV_STATUS_CANCEL) row[Column::CANCELREQUEST] = 1;

  if (!ivProgress->table->insert(row, type == QRV_STATUS_CURRENT ? &status.inserts : nullptr)) {
    if (type == QRV_STATUS_END) return QRV_ERROR;  // the task is done, whether its table knows or not
    return iexception(QRV_ERROR, QRV_DATA_ACCESS, msg::reportRecordNotWritten, {ivProgress->tableName});
  }
  // A cancel row is a mark for the task. Whoever has written it must not take it away.
  if (type != QRV_STATUS_CANCEL &&
      checkAndResetCancelRequest(*ivProgress->table, ivCallId) == QRV_CANCEL_REQUESTED)
    ivProgress->cancelFound = true;
  return 0;
}

short QRVMsg::iwriteKernelInfo(const QRVKernelInfo &info) {
  // A task without a table has nobody to tell, which counts as success.
  return ivProgress->table ? writeProgressTable(QRV_STATUS_KERNELINFO, &info) : 0;
}

short QRVMsg::itaskIsRunning(bool &isRunning) const {
  isRunning = false;
  // Without a table the answer is a success with isRunning false.
  return ivProgress->table ? taskIsRunning(*ivProgress->table, ivCallId, isRunning) : short{0};
}
