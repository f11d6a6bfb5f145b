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
  cancelState = !messaging || messaging->iwriteStatus(status) == QRV_CANCEL_REQUESTED;
  ivReported = progress;
  ivReportedAt = now();
  if (ivDeadline && ivReportedAt >= *ivDeadline) cancelState = true;
}

bool QRVKProgressIndicator::report(double progress) {
  if (ivStopped) return false;
  updateProgressIndicator(progress);
  ivStopped = cancelState;
  if (ivStopped) QRVMsg::exception(QRV_ERROR, QRV_KERNEL, msg::ruleRunCancelled);
  return !ivStopped;
}

bool QRVKProgressIndicator::beginRange(double start, double width) {
  lastProgress = rangeStart = start;
  rangeWidth = width;
  return report(start);
}

void QRVKProgressIndicator::endRange() {
  lastProgress = rangeStart = 0;
  rangeWidth = 1;
}

bool QRVKProgressIndicator::scanned(int64_t transactions, int64_t ofAll) {
  const double done = 1.0 / ofAll * transactions * rangeWidth;
  const double progress = rangeStart + std::floor(done / progressStep) * progressStep;
  const bool isNew = progress > lastProgress;
  lastProgress = progress;
  return isNew ? report(progress) : goesOn();
}

bool QRVKProgressIndicator::goesOn() {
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
