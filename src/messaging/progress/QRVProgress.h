// Where a mining task reports how far it has come: in the progress table, in a progress file, in both or
// nowhere. The state outlives the messaging object of its thread when the same call starts messaging again.
//
// A row of the progress table is of one of five types. A start row and an end row frame the rows of a task,
// so that a task with the one and without the other is running. To cancel it, another connection writes a
// cancel row, the mark; the task looks for marks after each row of its own and takes them away.
#pragma once

#include <memory>

#include "QRVReportTable.h"
#include "QRVStatus.h"
#include "QRVULogFile.h"

struct QRVProgress {
  QRVStatus status;
  QRVString tableName;                    // as the task names it
  std::unique_ptr<QRVReportTable> table;  // null without one, and after it failed
  bool ownsRows = false;                  // the task writes start and end row; whoever cancels it does not
  bool cancelFound = false;               // a mark was taken away that the engine has not been told of yet
  std::unique_ptr<QRVULogFile> file;      // null without one; closed from its failure until it is given up
};

// The marks of a call in its progress table.
QRVCancelState checkAndResetCancelRequest(const QRVReportTable &table, const QRVCallId &callId);
short taskIsRunning(const QRVReportTable &table, const QRVCallId &callId, bool &isRunning);

// Appends the status to the progress file: fifteen lines, the numbers first, then the inserts. False with errno set.
bool writeProgressFile(QRVULogFile &file, const QRVStatus &status);
