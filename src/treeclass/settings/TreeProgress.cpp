/*
 * Each report is a small lambda that writes one status. report() runs it, raises the cancel error
 * when messaging is missing or answers with a cancel request, and otherwise restarts the clock
 * that lookAtClock() reads.
 */
#include "TreeProgress.h"

#include "QRVMessages.h"

template <class Write>
short TreeProgress::report(Write write) {
  QRVMsg *messaging = QRVMsg::getInstance();
  if (!messaging || write(*messaging) == QRV_CANCEL_REQUESTED) {
    ivCancelled = true;
    return QRVMsg::exception(QRV_ERROR, QRV_KERNEL, msg::treeRunCancelled);
  }
  ivLastReport = Clock::now();
  return 0;
}

short TreeProgress::reset() {
  return report([](QRVMsg &messaging) { return messaging.iwriteStatus({}); });
}

short TreeProgress::begin(msg::Number phase) {
  return report([=](QRVMsg &messaging) { return messaging.iupdateStatusPhase(phase, 0, 0); });
}

short TreeProgress::reached(double share) {
  return report([=](QRVMsg &messaging) { return messaging.iupdateStatusProgress(share); });
}

short TreeProgress::advanced(double share) {
  return report([=](QRVMsg &messaging) { return messaging.iincrementStatusProgress(share); });
}

short TreeProgress::grownLevels(int levels) {
  return report([=](QRVMsg &messaging) { return messaging.iupdateStatusMessage(msg::treeLevel, {levels}); });
}

// The step count starts anew even when it is too early to write. Advancing by 0 repeats the status
// without moving it.
short TreeProgress::lookAtClock() {
  ivSteps = 0;
  return Clock::now() - ivLastReport < LongestSilence ? 0 : advanced(0);
}
