#include "QRVSTimeBudget.h"

#include <algorithm>

#include "QRVMessages.h"
#include "QRVMsg.h"
#include "QRVTrace.h"
#include "hrxadmin.h"

namespace {

// By QRVSPhase.
constexpr const char *phaseNames[] = {"STARTING", "STATISTICS", "SEGMENTATION", "WRITING_RESULT", "FINISHED"};

void traceTime(const char *name, double seconds) {
  QRVTRACE(QRV_KERNEL, QRVTRC_ALL, "   + " << name << " = " << seconds);
}

}  // namespace

QRVSTimeBudget::Answer QRVSTimeBudget::calcExecTimeIsEnough(QRVSPhase phase, const QRVSWork &work,
                                                            double elapsed) {
  if (!hasLimit()) return {};
  QRVTRACE(QRV_KERNEL, QRVTRC_BASIC, phaseNames[phase] << " after " << elapsed << " sec");
  if (phase == QRVS_STARTING) retrieveCpuSpeed();
  if (phase == QRVS_SEGMENTATION) measureFieldSegmentCost(work, elapsed);

  const auto [statTime, trainTime, resultTime] = timeLeft(phase, work, elapsed);
  if (phase <= QRVS_STATISTICS) traceTime("statTime", statTime);
  if (phase <= QRVS_SEGMENTATION) traceTime("trainTime", trainTime);
  if (phase <= QRVS_WRITING_RESULT) traceTime("resultTime", resultTime);
  const long predicted = static_cast<long>(elapsed + statTime + trainTime + resultTime);
  if (phase <= QRVS_WRITING_RESULT)
    QRVTRACE(
        QRV_KERNEL, QRVTRC_BASIC,
        "   => predicted time = " << predicted << " sec, allowed time = " << ivDesiredExecTime << " sec");

  Answer answer;
  const bool isInTime = predicted <= ivDesiredExecTime;
  if (phase == QRVS_STARTING && !isInTime) {
    answer.samplePercent = samplePercent(predicted);
    if (answer.samplePercent > 0) {
      QRVTRACE(QRV_KERNEL, QRVTRC_BASIC, "   => sampling to " << answer.samplePercent << "%");
      return answer;
    }
  }
  if (phase == QRVS_SEGMENTATION) {
    const double left = ivDesiredExecTime - predicted;
    constexpr double reserve = 1.2;  // predictions may be too low
    answer.morePasses = static_cast<long>(resultTime > 0 ? left / (reserve * resultTime) : left);
    if (answer.morePasses != 0)
      QRVTRACE(QRV_KERNEL, QRVTRC_BASIC,
               "   => extended predicted time = " << static_cast<long>(elapsed + trainTime + 2 * resultTime)
                                                  << " sec");
  }
  if (!isInTime)
    answer.rc = QRVMsg::exception(QRV_ERROR, QRV_KERNEL, msg::clusteringTooSlow,
                                  {predicted, ivDesiredExecTime, static_cast<long>(elapsed)});
  return answer;
}

// Before the first training pass, times are estimated from the number of work units; from then on they are
// measured.
QRVSTimeBudget::TimeLeft QRVSTimeBudget::timeLeft(QRVSPhase phase, const QRVSWork &work,
                                                  double elapsed) const {
  const double records = std::max(work.records, work.recordsInPass);  // the number may be an estimate
  const double unread = phase == QRVS_STARTING ? records : records - work.recordsInPass;
  switch (phase) {
    case QRVS_STARTING:
    case QRVS_STATISTICS: {
      const double secondPrePass =
          phase == QRVS_STARTING || work.statsComplete ? 0 : records * work.continuousFields;
      const double wholePass =
          records * (work.allFields + ivFieldSegmentCost * work.activeFields * work.expectedSegments);
      return {ivCpuSpeed * (unread * work.allFields + secondPrePass), ivCpuSpeed * wholePass,
              ivCpuSpeed * wholePass};
    }
    case QRVS_SEGMENTATION: {
      const double comparisons = work.segments * scoringCost(work);
      const double perRecord = secondsPerRecord(work, elapsed);
      return {0, unread * perRecord, records * perRecord * (1 + comparisons)};
    }
    case QRVS_WRITING_RESULT:
      return {0, 0, unread * secondsPerRecord(work, elapsed)};
    case QRVS_FINISHED:
      break;
  }
  return {};
}

void QRVSTimeBudget::retrieveCpuSpeed() {
  constexpr double serversUnits = 5;  // make one of our work units
  float speed = 0;
  const HRXSystemItem item = {HRX_PROCESSOR_SPEED, &speed};
  HRXStatusArea status = {};
  sqlfxsys(1, &item, &status);
  if (status.code >= 0) ivCpuSpeed = speed * serversUnits;
}

// The time so far went into reading the records, which is estimated, and into comparing them with segments.
void QRVSTimeBudget::measureFieldSegmentCost(const QRVSWork &work, double elapsed) {
  const double prePassFields = work.allFields + (work.prePasses > 1 ? work.continuousFields : 0);
  const double comparing = elapsed - prePassFields * work.records * ivCpuSpeed;
  const double assigned = work.processedRecords - work.prePasses * work.records;
  const double units = static_cast<double>(work.activeFields) * work.scorings + work.allFields * assigned;
  if (work.scorings > 0 && units > 0)  // a single record is compared with nothing
    ivFieldSegmentCost = std::max(0.0, comparing / (ivCpuSpeed * units));
}

// The cost of comparing one record with one segment, as a part of the cost of handling the record.
double QRVSTimeBudget::scoringCost(const QRVSWork &work) const {
  return ivFieldSegmentCost * work.activeFields / work.allFields;
}

double QRVSTimeBudget::secondsPerRecord(const QRVSWork &work, double elapsed) const {
  return elapsed / (work.processedRecords + work.scorings * scoringCost(work));
}

// Somewhat less than the prediction allows, since that may be too low. 0: no sample would be large enough.
long QRVSTimeBudget::samplePercent(double predicted) const {
  const double inTime = ivDesiredExecTime / predicted * 100;
  return inTime < ivMinPercData ? 0 : static_cast<long>(std::max(0.8 * inTime, ivMinPercData));
}
