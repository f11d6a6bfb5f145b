#include "QRVSTimeBudget.h"

#include <algorithm>
#include <cmath>

#include "QRVMsg.h"
#include "QRVTrace.h"
#include "hrxadmin.h"

namespace {

const char *nameOf(QRVSPhase phase) {
  switch (phase) {
    case QRVS_STARTING:
      return "STARTING";
    case QRVS_STATISTICS:
      return "STATISTICS";
    case QRVS_SEGMENTATION:
      return "SEGMENTATION";
    case QRVS_WRITING_RESULT:
      return "WRITING_RESULT";
    case QRVS_FINISHED:
      return "FINISHED";
  }
  return "";
}

double tracedTime(const char *name, double seconds) {
  QRVTRACE(QRV_KERNEL, QRVTRC_ALL, "   + " << name << " = " << seconds);
  return seconds;
}

}  // namespace

QRVSTimeBudget::Answer QRVSTimeBudget::calcExecTimeIsEnough(QRVSPhase phase, const QRVSWork &work,
                                                            double elapsed) {
  if (!hasLimit()) return {};
  QRVTRACE(QRV_KERNEL, QRVTRC_BASIC, nameOf(phase) << " after " << elapsed << " sec");
  if (phase == QRVS_STARTING) retrieveCpuSpeed();
  if (phase == QRVS_SEGMENTATION) measureFieldSegmentCost(work, elapsed);

  // What is left of the pass that runs, and the whole passes after it. The final pass is as long as a
  // training pass.
  const double records = std::max(work.records, work.recordsInPass), unread = records - work.recordsInPass;
  const double wholePass = records * ivCpuSpeed *
                           (work.allFields + work.activeFields * work.expectedSegments * ivFieldSegmentCost);
  double statTime = 0, trainTime = 0, resultTime = 0;
  if (phase == QRVS_STARTING || phase == QRVS_STATISTICS) {
    statTime = (phase == QRVS_STARTING ? records : unread) * work.allFields * ivCpuSpeed;
    if (phase == QRVS_STATISTICS && !work.statsComplete)
      statTime += records * work.continuousFields * ivCpuSpeed;
    tracedTime("statTime", statTime);
    trainTime = tracedTime("trainTime", wholePass);
    resultTime = tracedTime("resultTime", wholePass);
  } else if (phase == QRVS_SEGMENTATION) {
    const double perRecord = secondsPerRecord(work, elapsed);
    const double perSegment = work.activeFields / work.allFields * ivFieldSegmentCost;
    trainTime = tracedTime("trainTime", unread * perRecord);
    resultTime = tracedTime("resultTime", records * perRecord * (1 + work.segments * perSegment));
  } else if (phase == QRVS_WRITING_RESULT) {
    resultTime = tracedTime("resultTime", unread * secondsPerRecord(work, elapsed));
  }
  const long predicted = static_cast<long>(elapsed + statTime + trainTime + resultTime);
  if (phase != QRVS_FINISHED)
    QRVTRACE(
        QRV_KERNEL, QRVTRC_BASIC,
        "   => predicted time = " << predicted << " sec, allowed time = " << ivDesiredExecTime << " sec");

  Answer answer;
  if (phase == QRVS_SEGMENTATION) {
    const double left = ivDesiredExecTime - predicted;
    answer.morePasses = static_cast<long>(resultTime > 0 ? left / (1.2 * resultTime) : left);
    if (answer.morePasses != 0)
      QRVTRACE(QRV_KERNEL, QRVTRC_BASIC,
               "   => extended predicted time = " << static_cast<long>(elapsed + trainTime + 2 * resultTime)
                                                  << " sec");
  }
  if (predicted <= ivDesiredExecTime) return answer;

  if (phase == QRVS_STARTING) {
    answer.samplePercent = samplePercent(predicted);
    if (answer.samplePercent > 0) {
      QRVTRACE(QRV_KERNEL, QRVTRC_BASIC, "   => sampling to " << answer.samplePercent << "%");
      return answer;
    }
  }
  answer.rc = QRVMsg::exception(QRV_ERROR, QRV_KERNEL, 3181,
                                {predicted, ivDesiredExecTime, static_cast<long>(elapsed)});
  return answer;
}

void QRVSTimeBudget::retrieveCpuSpeed() {
  float speed = 0;
  const HRXSystemItem item = {HRX_PROCESSOR_SPEED, &speed};
  HRXStatusArea status = {};
  sqlfxsys(1, &item, &status);
  if (status.code >= 0) ivCpuSpeed = speed * 5.0;
}

// What remains of the time so far without the reading of the records is the time of the comparisons.
void QRVSTimeBudget::measureFieldSegmentCost(const QRVSWork &work, double elapsed) {
  const double prePassFields = work.allFields + (work.prePasses > 1 ? work.continuousFields : 0);
  const double comparing = elapsed - prePassFields * work.records * ivCpuSpeed;
  const double units = work.activeFields * work.scorings +
                       work.allFields * (work.processedRecords - work.prePasses * work.records);
  if (units > 0) ivFieldSegmentCost = std::max(0.0, comparing / (ivCpuSpeed * units));
}

// Measured, with each scoring counted as the part of a record that it costs.
double QRVSTimeBudget::secondsPerRecord(const QRVSWork &work, double elapsed) const {
  return elapsed /
         (work.processedRecords + work.scorings * work.activeFields / work.allFields * ivFieldSegmentCost);
}

// The sample is somewhat smaller than it could be, as predictions go. 0: none is large enough.
long QRVSTimeBudget::samplePercent(double predicted) const {
  const double inTime = ivDesiredExecTime / predicted * 100;
  return inTime < ivMinPercData ? 0 : static_cast<long>(std::max(0.8 * inTime, ivMinPercData));
}
