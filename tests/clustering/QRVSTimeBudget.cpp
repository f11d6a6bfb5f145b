/*
 * Checks how a time budget turns a limit, the work and the seconds spent into an answer: whether
 * the time is enough, how many more passes fit and what percentage of the data to read. Several
 * tests copy one common work and change a number or two, so that the result follows from that
 * change. Queries to the server pass through a wrapper that can make one of them fail.
 */
#include "QRVSTimeBudget.h"

#include <gtest/gtest.h>

#include <utility>

#include "hrxadmin.h"

namespace {

bool nextQueryFails = false;

// A million records of ten fields, one pass done in six seconds.
QRVSWork work() {
  // Two million records are processed because the pre-pass counts like the pass, and the scorings
  // are a million records times 10 segments.
  return {.records = 1'000'000,
          .activeFields = 10,
          .allFields = 10,
          .expectedSegments = 7,
          .segments = 10,
          .prePasses = 1,
          .statsComplete = true,
          .recordsInPass = 1'000'000,
          .processedRecords = 2'000'000,
          .scorings = 10'000'000};
}

}  // namespace

// The linker sends the calls of sqlfxsys here.
extern "C" decltype(sqlfxsys) __real_sqlfxsys, __wrap_sqlfxsys;
void __wrap_sqlfxsys(uint32_t count, const HRXSystemItem *items, HRXStatusArea *status) {
  __real_sqlfxsys(count, items, status);
  // The real query has run by now and only its status is overwritten. The exchange clears the
  // flag, so one failure is used up by one call.
  if (std::exchange(nextQueryFails, false)) status->code = -1;
}

TEST(TimeBudget, WithoutALimitThereIsOnePassOverAllData) {
  QRVSTimeBudget budget(0, 100);
  const QRVSTimeBudget::Answer answer = budget.calcExecTimeIsEnough(QRVS_SEGMENTATION, work(), 1e9);
  EXPECT_EQ(answer.rc, 0);
  EXPECT_EQ(answer.morePasses, 0);
  EXPECT_EQ(answer.samplePercent, 100);
}

TEST(TimeBudget, ReadsASampleWhenThereIsNoTimeForAll) {
  EXPECT_EQ(QRVSTimeBudget(1, 100).calcExecTimeIsEnough(QRVS_STARTING, work(), 0).rc, 0);
  QRVSWork much = work();
  much.records = 100'000'000;
  // The second argument is the least percentage accepted: 100 rules out a sample and gives -2,
  // while 1 permits it.
  EXPECT_EQ(QRVSTimeBudget(1, 100).calcExecTimeIsEnough(QRVS_STARTING, much, 0).rc, -2);
  const QRVSTimeBudget::Answer answer = QRVSTimeBudget(1, 1).calcExecTimeIsEnough(QRVS_STARTING, much, 0);
  EXPECT_EQ(answer.rc, 0);
  EXPECT_GE(answer.samplePercent, 1);
  EXPECT_LT(answer.samplePercent, 100);
}

// A million records take two seconds with two segments, and fifteen with three hundred.
TEST(TimeBudget, TheFirstEstimateHoldsForFewSegmentsAndForMany) {
  QRVSWork many = work(), few = work();
  many.expectedSegments = 212;
  EXPECT_EQ(QRVSTimeBudget(1, 100).calcExecTimeIsEnough(QRVS_STARTING, many, 0).rc, 0);
  few.expectedSegments = 1;
  // At two seconds a million these take 120 seconds, twice the limit, so at most half can be read.
  few.records = 60'000'000;
  EXPECT_LE(QRVSTimeBudget(1, 1).calcExecTimeIsEnough(QRVS_STARTING, few, 0).samplePercent, 50);
}

// Ten million records are 370 million work units.
TEST(TimeBudget, WithoutTheServersSpeedAUnitTakesAMicrosecond) {
  QRVSWork much = work();
  much.records = 10'000'000;
  EXPECT_EQ(QRVSTimeBudget(1, 1).calcExecTimeIsEnough(QRVS_STARTING, much, 0).samplePercent, 100);
  nextQueryFails = true;
  // 370 million microseconds are 370 seconds, of which the limit of 60 covers 16 percent.
  EXPECT_EQ(QRVSTimeBudget(1, 1).calcExecTimeIsEnough(QRVS_STARTING, much, 0).samplePercent, 12);  // of 16
}

TEST(TimeBudget, AllowsPassesAsLongAsTheFinalOneIsInTime) {
  QRVSTimeBudget budget(1, 100);
  const auto morePasses = [&](double elapsed) {
    return budget.calcExecTimeIsEnough(QRVS_SEGMENTATION, work(), elapsed).morePasses;
  };
  // Two million records in 6 seconds make 3 a pass, or 3.6 with the fifth. The 54 seconds left
  // hold 15 of these, and one is the final pass.
  EXPECT_EQ(morePasses(6), 14);  // of three seconds each, and a fifth to spare
  EXPECT_EQ(morePasses(30), 0);
  EXPECT_EQ(budget.calcExecTimeIsEnough(QRVS_SEGMENTATION, work(), 59).rc, -2);
  for (const QRVSPhase phase : {QRVS_WRITING_RESULT, QRVS_FINISHED}) {
    // No pass is to come in these phases, so only the elapsed time counts, and it is too late from
    // 61 seconds on.
    EXPECT_EQ(budget.calcExecTimeIsEnough(phase, work(), 60.9).rc, 0);
    EXPECT_EQ(budget.calcExecTimeIsEnough(phase, work(), 61).rc, -2);
  }
}

// However long it took to read.
TEST(TimeBudget, ASingleRecordDoesNotTellWhatComparisonsCost) {
  const QRVSWork single = {.records = 1,
                           .activeFields = 1,
                           .allFields = 1,
                           .segments = 1,
                           .prePasses = 1,
                           .recordsInPass = 1,
                           .processedRecords = 2};
  EXPECT_EQ(QRVSTimeBudget(1, 100).calcExecTimeIsEnough(QRVS_SEGMENTATION, single, 10).rc, 0);
}
