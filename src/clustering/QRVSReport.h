// Reports of a build. They return 0, or a negative status when somebody wants it to stop, which has been raised then.
#pragma once

#include "QRVMessages.h"
#include "QRVMsg.h"
#include "QRVTimer.h"

template <class Report>
short qrvsReport(Report makeReport) {
  QRVMsg *messaging = QRVMsg::getInstance();
  if (!messaging) return QRV_ERROR;
  return makeReport(*messaging) == QRV_NO_CANCEL
             ? 0
             : QRVMsg::exception(QRV_ERROR, QRV_KERNEL, msg::clusteringRunCancelled);
}

// For a long step that has nothing to report: repeats the last report when there was none for a while, so that a cancel
// request never waits long.
class QRVSWatch {
public:
  short look() {
    if (ivSinceReport.getElapsedTime() < cvLongestSilence) return 0;
    ivSinceReport.reset();
    return qrvsReport([](QRVMsg &to) { return to.iincrementStatusProgress(0); });
  }

private:
  static constexpr double cvLongestSilence = 0.1;  // seconds
  QRVTimer ivSinceReport;
};
