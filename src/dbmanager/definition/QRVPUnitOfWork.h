// Statements that stand or fall together, such as a DROP and the CREATE that follows it. Their messages wait
// until the work is committed or rolled back. An exception rolls it back too, since the report that memory is
// gone would commit the half that is done.
#pragma once

#include "QRVMemory.h"
#include "QRVPDbManager.h"
#include "QRVPOperation.h"

class QRVPUnitOfWork {
public:
  explicit QRVPUnitOfWork(QRVPDbManager &manager) : ivManager(manager) {}
  ~QRVPUnitOfWork() {
    if (!ivHasEnded) qrvCleanUp([this] { ivManager.doRollback(); });
  }

  // Is given the status of the statements: a negative one rolls them back. Returns it, or that of the commit.
  short end(short rc, bool commit) {
    if (rc >= 0 && commit) rc = ivManager.doCommit();
    if (rc < 0) ivManager.doRollback();
    ivHasEnded = true;
    ivMessages.raise();
    return rc;
  }

private:
  QRVPDbManager &ivManager;
  QRVPHeldMessages ivMessages;
  bool ivHasEnded = false;
};
