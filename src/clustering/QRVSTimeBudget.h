// Keeps a build within the time that its task allows. At certain points it predicts how long the whole build
// will take, and acts on that: a sample of the data may have to do, more passes fit in or not, and a build
// that cannot be in time ends with an error.
//
// The prediction counts work units. One is the handling of one field of one record; comparing that with a
// segment costs ivFieldSegmentCost of them, which is measured in each pass.
#pragma once

#include <cstdint>

#include "QRVTimer.h"
#include "export.h"

// The phases of a build, in their order.
enum QRVSPhase { QRVS_STARTING, QRVS_STATISTICS, QRVS_SEGMENTATION, QRVS_WRITING_RESULT, QRVS_FINISHED };

// What there is to do, and how much of it is done.
struct QRVSWork {
  long records = 0;  // in a whole pass
  long activeFields = 0, allFields = 0, continuousFields = 0;
  long expectedSegments = 0;  // that a record will be compared with
  long segments = 0;          // so far
  int prePasses = 0;          // for the statistics, the running one included
  bool statsComplete = false;

  long recordsInPass = 0;     // of the running pass
  long processedRecords = 0;  // of all passes
  long scorings = 0;          // of a record for a segment
};

class QRV_EXPORT QRVSTimeBudget {
public:
  QRVSTimeBudget(long minutes, double minPercData)  // without a limit when it is 0
      : ivDesiredExecTime(60 * minutes), ivMinPercData(minPercData) {}

  int32_t getMinutes() const { return static_cast<int32_t>(ivDesiredExecTime / 60); }
  bool hasLimit() const { return ivDesiredExecTime != 0; }

  struct Answer {
    short rc = 0;              // negative when the build will not be in time, which has been raised
    long samplePercent = 100;  // how much of the data to read; decided before the first record is read
    long morePasses = 0;       // how many fit in after this training pass; negative when the build is late
  };
  Answer calcExecTimeIsEnough(QRVSPhase phase, const QRVSWork &work) {
    return calcExecTimeIsEnough(phase, work, ivTimer.getElapsedTime());
  }
  Answer calcExecTimeIsEnough(QRVSPhase phase, const QRVSWork &work, double elapsed);

private:
  // Seconds for the rest of the statistics and of the training, and for the final pass.
  struct TimeLeft {
    double statTime = 0, trainTime = 0, resultTime = 0;
  };
  TimeLeft timeLeft(QRVSPhase phase, const QRVSWork &work, double elapsed) const;
  void retrieveCpuSpeed();
  void measureFieldSegmentCost(const QRVSWork &work, double elapsed);
  double scoringCost(const QRVSWork &work) const;
  double secondsPerRecord(const QRVSWork &work, double elapsed) const;
  long samplePercent(double predicted) const;

  QRVTimer ivTimer;          // since the build began
  long ivDesiredExecTime;    // seconds
  double ivMinPercData;      // a smaller sample says too little
  double ivCpuSpeed = 1e-6;  // seconds for a work unit, unless the server knows better
  // In work units; an estimate, until the first pass has measured it. It is so small because many segments
  // vote at once: a larger one would foretell too much time for many segments, or too little for a few.
  double ivFieldSegmentCost = 0.05;
};
