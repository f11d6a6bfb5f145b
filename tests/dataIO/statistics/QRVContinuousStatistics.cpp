#include "QRVContinuousStatistics.h"

#include "dataIO/records.h"

using testing::Each;
using testing::ElementsAre;

namespace {

// The frequencies after one or two passes over the values.
std::vector<long> countAll(QRVContinuousStatistics &statistics, const std::vector<double> &values) {
  for (const double value : values) statistics.update(value, true);
  statistics.complete();
  if (!statistics.isComplete()) {
    for (const double value : values) statistics.update2(value, true);
    statistics.complete2();
  }
  return {statistics.getFrequencies().begin(), statistics.getFrequencies().end()};
}

}  // namespace

TEST(ContinuousStatistics, LaysOutBucketsByTheirUnit) {
  const struct {
    QRVBucketLayout layout;
    std::vector<double> values;
    double lowest, highest;
    std::vector<long> frequencies;
  } cases[] = {
      // A value on a limit belongs to the bucket above it, also where 0.3 / 0.1 is less than 3.
      {{.nbBuckets = 4, .highestLimit = 0.4}, {-1, 0, 0.1, 0.3, 0.4}, 0, 0.4, {1, 1, 1, 0, 1, 1}},
      {{.limits = {0, 1, 10}}, {-1, 0, 1, 5, 10}, 0, 10, {1, 1, 2, 1}},
      // Without limits: the extremes of the data.
      {{.nbBuckets = 2}, {1, 2.5, 3}, 1, 3, {0, 1, 2, 0}},
      {{.nbBuckets = 2}, {-3, -2, 0}, -3, 0, {0, 2, 1, 0}},
      // Mean 4 and standard deviation 2; the range is 4.
      {{.unit = QRV_STAND_DEV, .nbBuckets = 2, .lowestLimit = -1, .highestLimit = 1},
       {2, 4, 6},
       2,
       6,
       {0, 1, 1, 1}},
      {{.unit = QRV_STAND_DEV, .limits = {-0.5, 0, 0.5}}, {2, 4, 6}, 3, 5, {1, 0, 1, 1}},
      {{.unit = QRV_RANGE, .nbBuckets = 2, .lowestLimit = -1, .highestLimit = 1},
       {2, 4, 6},
       0,
       8,
       {0, 1, 2, 0}},
      {{.unit = QRV_STAND_DEV, .nbBuckets = 10, .lowestLimit = -1, .highestLimit = 1},
       {7, 7},
       7,
       8,
       {0, 2, 0}},
      // 0.66 becomes 0.5.
      {{.unit = QRV_NICE_ABSOLUTE, .nbBuckets = 10, .lowestLimit = -3.3, .highestLimit = 3.3},
       {-3.4, 0, 3},
       -3.5,
       3.5,
       {0, 1, 0, 0, 0, 0, 0, 0, 1, 0, 0, 0, 0, 0, 1, 0}},
  };
  for (const auto &[layout, values, lowest, highest, frequencies] : cases) {
    SCOPED_TRACE(testing::Message() << layout.unit << ' ' << testing::PrintToString(values));
    QRVContinuousStatistics statistics(layout);
    EXPECT_EQ(countAll(statistics, values), frequencies);
    EXPECT_NEAR(statistics.getLimits().front(), lowest, 1e-6);
    EXPECT_NEAR(statistics.getLimits().back(), highest, 1e-6);

    QRVContinuousStatistics same(statistics.getLayout());
    EXPECT_EQ(countAll(same, values), frequencies);
  }
}

TEST(ContinuousStatistics, CountsHugeNumbersThatAreCloseTogether) {
  QRVContinuousStatistics statistics({.unit = QRV_NICE_STAND_DEV, .lowestLimit = -3, .highestLimit = 3});
  std::vector<double> ids;
  for (int i = 0; i < 100; ++i) ids.push_back(9e15 + i);
  long sum = 0;
  for (const long frequency : countAll(statistics, ids)) sum += frequency;
  EXPECT_EQ(sum, 100);
  EXPECT_EQ(statistics.getMean(), 9e15 + 49.5);
  EXPECT_NEAR(statistics.getVariance(), 841.667, 0.001);
}

TEST(ContinuousStatistics, RefusesStoredCountsThatCannotBeRight) {
  Messages messages;
  QRVContinuousStatistics statistics({.limits = {0, 10}});
  const QRVContinuousStatistics::Totals totals = {
      .records = 5, .validValues = 4, .maximum = 9, .valuesSum = 20};
  EXPECT_EQ(statistics.set(totals, std::vector<long>{0, 4, 0}, std::vector<double>{0, 20, 0}, {}), 0);
  EXPECT_EQ(statistics.getMean(), 5);
  EXPECT_EQ(statistics.getBucket(1).frequency, 4);
  EXPECT_EQ(statistics.getBucket(1).valuesSum, 20);

  EXPECT_LT(statistics.set(totals, std::vector<long>{-1, 4, 0}, {}, {}), 0);
  EXPECT_EQ(messages.take(), 2051);
  EXPECT_LT(statistics.set(totals, std::vector<long>{2, 4, 0}, {}, {}), 0);
  EXPECT_EQ(messages.take(), 2052);
  EXPECT_THAT(statistics.getFrequencies(), Each(0));
}
