#include "TreeProgress.h"

template <class Write>
short TreeProgress::report(Write write) {
  QRVMsg *messaging = QRVMsg::getInstance();
  if (!messaging || write(*messaging) == QRV_CANCEL_REQUESTED) {
    ivCancelled = true;
    return QRVMsg::exception(QRV_ERROR, QRV_KERNEL, 8667);
  }
  ivLastReport = Clock::now();
  return 0;
}

short TreeProgress::reset() {
  return report([](QRVMsg &messaging) { return messaging.iwriteStatus({}); });
}

short TreeProgress::begin(Phase phase) {
  return report([=](QRVMsg &messaging) { return messaging.iupdateStatusPhase(phase, 0, 0); });
}

short TreeProgress::reached(double share) {
  return report([=](QRVMsg &messaging) { return messaging.iupdateStatusProgress(share); });
}

short TreeProgress::advanced(double share) {
  return report([=](QRVMsg &messaging) { return messaging.iincrementStatusProgress(share); });
}

short TreeProgress::grownLevels(int levels) {
  constexpr int32_t levelMessage = 8632;
  return report([=](QRVMsg &messaging) { return messaging.iupdateStatusMessage(levelMessage, {levels}); });
}

short TreeProgress::lookAtClock() {
  ivSteps = 0;
  return Clock::now() - ivLastReport < LongestSilence ? 0 : advanced(0);
}
