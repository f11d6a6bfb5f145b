// How a build tells its progress, and learns that it is to stop. Each report is a row of the progress table,
// and its answer is the cancel request, if there is one. A time limit that has run out counts as one too.
//
// While itemsets are searched, a request stops the build:
//
//   if (!progress.report(0.1)) return QRV_ERROR;
//
// Afterwards the model is nearly complete, and reportLate only acknowledges the request.
#pragma once

#include <chrono>
#include <cstdint>
#include <optional>
#include <string>

#include "QRVMessages.h"
#include "export.h"

namespace assoc {

class QRV_EXPORT QRVKProgressIndicator {
public:
  QRVKProgressIndicator();

  // Writes a report and sets cancelState, which is true also for a thread without messaging.
  void updateProgressIndicator(double progress);

  // ---- Reports that can stop the build: false when it has to stop, which has been raised ------------------
  [[nodiscard]] bool report(double progress);
  // For each transaction of a pass, which takes the scale from 0.1 to 0.9. Reports every 0.05 above the last
  // report: so each pass begins with report(0.1).
  [[nodiscard]] bool scanned(int64_t transactions, int64_t ofAll);
  // For long loops, and cheap: repeats the last report when it is half a second old. A loop may just break
  // off then, since all of these stay false.
  [[nodiscard]] bool goesOn();

  void reportLate(double progress);

  // The build may take this many seconds from now on; 0 is no limit. A negative time is raised, and is none
  // either.
  void PortSetTimer(int64_t seconds);

  // ---- What the next report says --------------------------------------------------------------------------
  msg::Number phaseId = msg::none, messageId = msg::none;
  int32_t iteration = 0;
  std::optional<std::string> insert;  // of the message
  double qualityValue = 0;            // the part of the passes that is done, at least

  bool cancelState = false;     // the answer to the last report
  bool cancelReported = false;  // a late request has been acknowledged

private:
  using Time = std::chrono::milliseconds;

  double ivReported = 0;
  Time ivReportedAt;
  std::optional<Time> ivDeadline;
  bool ivStopped = false;
};

}  // namespace assoc
