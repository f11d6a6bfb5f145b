// How far a mining task has come.
#pragma once

#include "QRVComponent.h"
#include "QRVInserts.h"

// Phase, quality and message are numbers of texts in the message catalog.
struct QRVStatus {
  msg::Number phase{};
  int32_t iteration = 0;
  double progress = 0;  // from 0 to 1
  msg::Number quality{};
  double qualityValue = 0;
  msg::Number message{};
  QRVInserts inserts;
};

// What a row of the progress table tells.
enum QRVStatusType : int {
  QRV_STATUS_CURRENT = 0,
  QRV_STATUS_START = 1,
  QRV_STATUS_END = 2,
  QRV_STATUS_KERNELINFO = 3,
  QRV_STATUS_CANCEL = 4  // somebody wants the task to stop
};

// The answer to every report of an engine: QRV_CANCEL_REQUESTED means that it has to stop its task.
enum QRVCancelState : int { QRV_NO_CANCEL = 0, QRV_CANCEL_REQUESTED = 1 };
