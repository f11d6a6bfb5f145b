/*
 * Reads a column of 200 numbers three times through the filter and checks that the field's turn to
 * continuous neither loses nor repeats a record.
 */
#include "QRVStatisticsFilter.h"

#include "records.h"

using testing::ElementsAre;
using testing::ElementsAreArray;

namespace {

void readAll(QRVDataInput &input) {
  while (input.getNextRecord()) continue;
}

}  // namespace

TEST(StatisticsFilter, CountsEachRecordOnceWhenAFieldTurnsContinuous) {
  Records records;
  auto &amount = records.add<QRVNumericField>("AMOUNT", QRV_NUMERIC);
  for (int i = 1; i <= 200; ++i) records.append({std::to_string(i)});
  QRVInStatisticsFilter filter(records);

  filter.open();
  EXPECT_FALSE(filter.completeStatsInNextPass());
  for (int pass = 0; pass < 3; ++pass) {
    readAll(filter);
    // The first pass ends without complete statistics; the second and the third have them.
    EXPECT_EQ(filter.completedStatsInThisPass(), pass > 0);
    filter.rewind();
  }

  const QRVContinuousStatistics &statistics = *amount.getContStatistics();
  EXPECT_TRUE(statistics.isComplete());
  EXPECT_EQ(statistics.getTotalFrequency(), 200);
  EXPECT_EQ(statistics.getNbValidValues(), 200);
  EXPECT_EQ(statistics.getMinimum(), 1);
  EXPECT_EQ(statistics.getMaximum(), 200);
  EXPECT_EQ(statistics.getMean(), 100.5);
  // The divisor is 199, one less than the count, which makes the variance 3350.
  EXPECT_NEAR(std::sqrt(statistics.getVariance()), 57.879, 0.001);
  // The outer entries lie beyond the ten buckets of width 20. The first bucket gets 1 to 19, and
  // 200, being an excluded upper limit, goes to the last entry.
  EXPECT_THAT(statistics.getFrequencies(), ElementsAre(0, 19, 20, 20, 20, 20, 20, 20, 20, 20, 20, 1));
  EXPECT_EQ(statistics.getBucket(1).lowerLimit, 0);
  EXPECT_EQ(statistics.getBucket(10).upperLimit, 200);
}
