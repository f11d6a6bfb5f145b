#include "QRVSTimeBudget.h"

#include <gtest/gtest.h>

namespace {

// A million records of ten fields, one pass done in six seconds.
QRVSWork work() {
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
  few.records = 60'000'000;
  EXPECT_LE(QRVSTimeBudget(1, 1).calcExecTimeIsEnough(QRVS_STARTING, few, 0).samplePercent, 50);
}

TEST(TimeBudget, AllowsPassesAsLongAsTheFinalOneIsInTime) {
  QRVSTimeBudget budget(1, 100);
  const auto morePasses = [&](double elapsed) {
    return budget.calcExecTimeIsEnough(QRVS_SEGMENTATION, work(), elapsed).morePasses;
  };
  EXPECT_GT(morePasses(6), 0);
  EXPECT_EQ(morePasses(30), 0);
  EXPECT_EQ(budget.calcExecTimeIsEnough(QRVS_SEGMENTATION, work(), 59).rc, -2);
  EXPECT_EQ(budget.calcExecTimeIsEnough(QRVS_WRITING_RESULT, work(), 59).rc, 0);
}
