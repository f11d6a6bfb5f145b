/*
 * Reports go out through updateProgressIndicator, which takes the answer as the cancel request and
 * then adds the time limit to it. report makes a lasting stop of that and raises the error, while
 * reportLate leaves the stop alone. scanned and goesOn decide from the last value and its time
 * whether a report is due, so that they can be called in a tight loop.
 */
#include "QRVKProgressIndicator.h"

#include <cmath>
#include <ctime>

#include "QRVMessages.h"
#include "QRVMsg.h"

namespace assoc {

namespace {

using namespace std::chrono_literals;

constexpr auto LongestSilence = 500ms;

// This clock is read for every transaction. It takes a few nanoseconds, and is right to a few milliseconds.
std::chrono::milliseconds now() {
  timespec time;
  clock_gettime(CLOCK_MONOTONIC_COARSE, &time);
  return std::chrono::milliseconds(time.tv_sec * 1000 + time.tv_nsec / 1000000);
}

}  // namespace

QRVKProgressIndicator::QRVKProgressIndicator() : ivReportedAt(now()) {}

void QRVKProgressIndicator::updateProgressIndicator(double progress) {
  QRVMsg *const messaging = QRVMsg::getInstance();
  const QRVStatus status = {.phase = phaseId,
                            .iteration = iteration,
                            .progress = progress,
                            .qualityValue = qualityValue,
                            .message = messageId,
                            .inserts = {insert ? insert->c_str() : nullptr}};
  // Set anew by each report, so a request that is not repeated is forgotten here; ivStopped is
  // what remembers it.
  cancelState = !messaging || messaging->iwriteStatus(status) == QRV_CANCEL_REQUESTED;
  ivReported = progress;
  ivReportedAt = now();
  // The limit is looked at only when a report is made, so it may be noticed a little late.
  if (ivDeadline && ivReportedAt >= *ivDeadline) cancelState = true;
}

bool QRVKProgressIndicator::report(double progress) {
  // After a stop nothing more is written, and the error is not raised a second time.
  if (ivStopped) return false;
  updateProgressIndicator(progress);
  ivStopped = cancelState;
  if (ivStopped) QRVMsg::exception(QRV_ERROR, QRV_KERNEL, msg::ruleRunCancelled);
  return !ivStopped;
}

bool QRVKProgressIndicator::scanned(int64_t transactions, int64_t ofAll) {
  constexpr double start = 0.1, width = 0.8, step = 0.05;
  // Rounded down to whole steps: 1100 of 2000 transactions give 0.55 * 0.8 / 0.05 = 8.8, so 8
  // steps and a progress of 0.5.
  const double progress = start + std::floor(1.0 / ofAll * transactions * width / step) * step;
  return progress > ivReported ? report(progress) : goesOn();
}

bool QRVKProgressIndicator::goesOn() {
  // Repeating the old value still fetches the answer and checks the time limit, though there is no
  // progress to tell.
  return now() - ivReportedAt < LongestSilence ? !ivStopped : report(ivReported);
}

void QRVKProgressIndicator::reportLate(double progress) {
  updateProgressIndicator(progress);
  if (!cancelState || cancelReported) return;
  QRVMsg::exception(QRV_INFORMATION, QRV_KERNEL, msg::cancelCameTooLate);
  cancelReported = true;
}

void QRVKProgressIndicator::PortSetTimer(int64_t seconds) {
  ivDeadline.reset();
  if (seconds > 0) ivDeadline = now() + std::chrono::seconds(seconds);
  if (seconds < 0) QRVMsg::exception(QRV_ERROR, QRV_KERNEL, msg::timeLimitNotSet);
}

}  // namespace assoc
