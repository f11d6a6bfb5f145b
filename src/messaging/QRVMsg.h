// QRVMsg is how every layer tells what happens. While a thread of the server runs a call, the thread has one
// messaging object, which the error object of the call (QRVDMError) makes and ends. Through it
// - a failure is raised as a message: severity, component, number and inserts. It reaches the error log, the
// trace,
//   the task's error table and, as the thread's current error, the caller of the routine;
// - a mining engine reports its progress into the task's progress table, and learns of a cancel request.
// A thread without the object reports nothing.
//
//   if (rows < 0) return QRVMsg::exception(QRV_ERROR, QRV_DATA_ACCESS, 2004, {rows});
#pragma once

#include <memory>

#include "QRVCallId.h"
#include "QRVErrorMap.h"
#include "QRVInserts.h"
#include "QRVMemory.h"

// An engine that is told QRV_CANCEL_REQUESTED stops its task.
enum QRVCancelState : int { QRV_NO_CANCEL = 0, QRV_CANCEL_REQUESTED = 1 };

class QRV_EXPORT QRVMsg {
public:
  // ---- The object of the calling thread
  // ----------------------------------------------------------------------
  static bool instanceExists() { return getInstance(); }
  static QRVMsg *getInstance();  // null when the thread has none

  // ---- Messages
  // ---------------------------------------------------------------------------------------------- Raises a
  // message through the thread's object, if there is one. The result is the severity, which the caller
  // returns as its status.
  static short exception(short severity, QRV_Component component, int32_t number,
                         const QRVInserts &inserts = {});
  short iexception(short severity, QRV_Component component, int32_t number, const QRVInserts &inserts = {});

  // Writes a numbered trace record and nothing else; it needs no messaging object. Level 0 and 1 show at
  // QRVTRC_BASIC, 2 at QRVTRC_MOST, higher ones at QRVTRC_ALL, negative ones never.
  static void trace(QRV_Component component, int level, int32_t number, const QRVInserts &inserts = {});

  // ---- Progress; each update writes one row of the progress table
  // ---------------------------------------------
  QRVCancelState iwriteStatus(int32_t phase, int32_t iteration, double progress, int32_t quality,
                              double qualityValue, int32_t message, const QRVInserts &inserts = {});
  QRVCancelState iupdateStatusPhase(int32_t phase, int32_t iteration, double progress);
  QRVCancelState iupdateStatusIteration(int32_t iteration, double progress);
  QRVCancelState iupdateStatusProgress(double progress);
  QRVCancelState iincrementStatusIteration(int32_t step);  // the progress starts again at 0
  QRVCancelState iincrementStatusProgress(double step);
  QRVCancelState iupdateStatusQuality(int32_t quality, double value);
  QRVCancelState iupdateStatusMessage(int32_t message, const QRVInserts &inserts = {});

  // ---- Memory exhaustion
  // ------------------------------------------------------------------------------------- Reports it once an
  // object, and always throws QRVMemoryException.
  [[noreturn]] static void newHandlerExtended();
};
