/*
 * Counts numbers into buckets and keeps their sum, extremes and variance, with the bucket limits
 * given by a layout or derived from the data. update() takes a value, and complete() ends the
 * first pass and settles the buckets; if the counts do not fit these, the values must come again
 * through update2() and complete2(). Parts that were counted apart are joined with mergeWith(),
 * whose flag tells the second pass from the first. In a list of frequencies the first entry stands
 * for what lies below the lowest limit and the last one for what lies above the buckets.
 */
#include "QRVContinuousStatistics.h"

#include <sstream>

#include "dataIO/texts.h"

using testing::Each;
using testing::ElementsAre;

namespace {

// The frequencies after one or two passes over the values.
std::vector<long> countAll(QRVContinuousStatistics &statistics, const std::vector<double> &values) {
  for (const double value : values) statistics.update(value, true);
  statistics.complete();
  // After complete() the buckets may still lack their final counts, as when the limits depend on a
  // mean that is known just at the end. The same values are then counted once more.
  if (!statistics.isComplete()) {
    for (const double value : values) statistics.update2(value, true);
    statistics.complete2();
  }
  return {statistics.getListedFrequencies().begin(), statistics.getListedFrequencies().end()};
}

}  // namespace

TEST(ContinuousStatistics, LaysOutBucketsByTheirUnit) {
  const struct {
    // Limits in units of the deviation or the range count from the mean: with mean 4 and deviation
    // 2, -1 to 1 becomes 2 to 6. If the values are equal, as 7 and 7, there is no spread to
    // divide, and one bucket from 7 to 8 replaces the 10 asked for. A width alone gives limits
    // that are multiples of it: 2 with data from -3 to 1.5 gives -4 to 2.
    QRVBucketLayout layout;
    std::vector<double> values;
    double lowest, highest;
    // One more than the inner buckets at either end. For 0 to 0.4 in four buckets, -1 is counted
    // in the first entry and 0.4, being the highest limit, in the last. If the limits are the
    // extremes of the data, the maximum is counted in the last inner bucket: 1, 2.5 and 3 in two
    // buckets give 0, 1, 2, 0.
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
      // A width: as many buckets as are asked for, as reach the limit, or as the data needs.
      {{.nbBuckets = 2, .lowestLimit = 1, .highestLimit = 5, .width = 2}, {1, 4, 5}, 1, 5, {0, 1, 1, 1}},
      {{.highestLimit = 5, .width = 2}, {1, 5.5, 6}, 0, 6, {0, 1, 0, 1, 1}},
      {{.width = 2}, {-3, -2, 0, 1.5}, -4, 2, {0, 1, 1, 2, 0}},
      // Around the mean.
      {{.unit = QRV_STAND_DEV, .width = 0.75}, {2, 4, 6}, 1, 7, {0, 1, 0, 1, 1, 0}},
      {{.unit = QRV_RANGE, .width = 0.5}, {7, 7}, 7, 8, {0, 2, 0}},
      {{.unit = QRV_NICE_STAND_DEV, .width = 0.75}, {2, 4, 6}, 2, 6, {0, 1, 0, 1, 0, 1}},
      {{.unit = QRV_NICE_RANGE, .width = 0.5}, {2, 4, 6}, 2, 6, {0, 1, 0, 1, 0, 1}},
      {{.unit = QRV_STAND_DEV, .lowestLimit = -5, .highestLimit = 5}, {2, 4, 6}, 2, 8, {0, 1, 1, 1, 0}},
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
    EXPECT_NEAR(statistics.getListedLimits().front(), lowest, 1e-6);
    EXPECT_NEAR(statistics.getListedLimits().back(), highest, 1e-6);

    // The layout taken from finished statistics must lead to the same buckets when the values are
    // counted afresh.
    QRVContinuousStatistics same(statistics.getLayout());
    EXPECT_EQ(countAll(same, values), frequencies);
  }
}

// Mean 50 and standard deviation 7: the width 3.5 becomes 2.5, between the extremes.
TEST(ContinuousStatistics, NiceBucketsAroundTheMeanEndWithTheData) {
  const QRVBucketLayout::Data data = {.minimum = 30, .maximum = 70, .mean = 50, .deviation = 7};
  // Buckets are laid from the mean to both sides. With 3.5, six on each side are needed to cover
  // 30 and 70, so they reach from 50 - 21 = 29 to 71. With 2.5, eight on each side end exactly at
  // 30 and 70, which makes 16.
  for (const auto &[unit, lowest, highest, nbBuckets] :
       {std::tuple{QRV_STAND_DEV, 29, 71, 12}, {QRV_NICE_STAND_DEV, 30, 70, 16}}) {
    const QRVHistogram buckets = QRVBucketLayout{.unit = unit, .width = 0.5}.makeAbsoluteLimits(data);
    EXPECT_EQ(buckets.getLowestLimit(), lowest);
    EXPECT_EQ(buckets.getHighestLimit(), highest);
    EXPECT_EQ(buckets.getNbBuckets(), nbBuckets);
  }
}

TEST(ContinuousStatistics, KeepsTheBucketsOfItsFirstValuesUnlessMoreThanTwoPercentLieOutside) {
  for (const long outside : {2, 3}) {
    QRVContinuousStatistics statistics({.nbBuckets = 2});
    // The buckets are laid over 0 to 10, and 20 falls outside them. The counts add up to 100, so 2
    // outside is just two percent and the pass suffices, while 3 asks for another.
    statistics.startWith(std::vector<double>{0, 10}, std::vector<long>{50, 50 - outside});
    statistics.update(20, true, outside);
    statistics.complete();
    EXPECT_EQ(statistics.isComplete(), outside == 2);
  }
}

TEST(ContinuousStatistics, ACountStandsForSoManyEqualValues) {
  QRVContinuousStatistics statistics;
  statistics.update(1, true);
  statistics.update(5, true, 3);
  // The values are 1, 5, 5 and 5: their mean is 16 / 4, and the squared deviations 9 + 1 + 1 + 1
  // are divided by 3, one less than their number.
  EXPECT_EQ(statistics.getMean(), 4);
  EXPECT_EQ(statistics.getVariance(), 4);
}

TEST(ContinuousStatistics, CountsHugeNumbersThatAreCloseTogether) {
  // Doubles near 9e15 are still exact integers, but their squares, about 8.1e31, are not. A
  // variance taken from plain sums of squares would lose the small differences; for 100
  // consecutive integers it is 100 * 101 / 12 = 841.667.
  QRVContinuousStatistics statistics({.unit = QRV_NICE_STAND_DEV, .lowestLimit = -3, .highestLimit = 3});
  std::vector<double> ids;
  for (int i = 0; i < 100; ++i) ids.push_back(9e15 + i);
  long sum = 0;
  for (const long frequency : countAll(statistics, ids)) sum += frequency;
  // No value may be lost between the buckets, wherever their limits lie.
  EXPECT_EQ(sum, 100);
  EXPECT_EQ(statistics.getMean(), 9e15 + 49.5);
  EXPECT_NEAR(statistics.getVariance(), 841.667, 0.001);
}

TEST(ContinuousStatistics, RefusesStoredCountsThatCannotBeRight) {
  Messages messages;
  QRVContinuousStatistics statistics({.limits = {0, 10}});
  const QRVContinuousStatistics::Totals totals = {
      .records = 5, .validValues = 4, .maximum = 9, .valuesSum = 20};
  // Four of the five records are valid, so the mean is 20 / 4.
  EXPECT_EQ(statistics.set(totals, std::vector<long>{0, 4, 0}, std::vector<double>{0, 20, 0}, {}), 0);
  EXPECT_EQ(statistics.getMean(), 5);
  EXPECT_EQ(statistics.getBucket(1).frequency, 4);
  EXPECT_EQ(statistics.getBucket(1).valuesSum, 20);

  EXPECT_LT(statistics.set(totals, std::vector<long>{-1, 4, 0}, {}, {}), 0);
  EXPECT_EQ(messages.take(), 2051);
  // The frequencies add up to 6, more than the 5 records.
  EXPECT_LT(statistics.set(totals, std::vector<long>{2, 4, 0}, {}, {}), 0);
  EXPECT_EQ(messages.take(), 2052);
  // A refused call leaves neither the new counts nor those stored before.
  EXPECT_THAT(statistics.getListedFrequencies(), Each(0));
  EXPECT_FALSE(statistics.isComplete());

  QRVContinuousStatistics withoutLimits;
  EXPECT_LT(withoutLimits.set({.records = 7}, std::vector<long>{1, -1, 2}, {}, {}), 0);
  // No number of valid values is given here, so the frequencies provide it: 1 + 4 + 2 = 7 and 14 /
  // 7 = 2.
  EXPECT_EQ(withoutLimits.set({.records = 7, .valuesSum = 14}, std::vector<long>{1, 4, 2}, {}, {}), 0);
  EXPECT_EQ(withoutLimits.getMean(), 2);

  // Takes the numbers as they come, even -1, and puts 0 for the frequency that is not given. The
  // number of valid values is still 4.
  statistics.setBuckets(3, std::vector<long>{-1, 9}, {}, {});  // unchecked
  EXPECT_THAT(statistics.getListedFrequencies(), ElementsAre(-1, 9, 0));
  EXPECT_EQ(statistics.getTotalFrequency(), 3);
  EXPECT_EQ(statistics.getNbValidValues(), 4);
}

TEST(ContinuousStatistics, KeepsOnlyTheFilledOnesOfVeryManyBuckets) {
  Messages messages;
  QRVContinuousStatistics statistics({.width = 1});
  // With the width 1 a grid from -1e12 to 1e12 would need far too many buckets. It stops at 2^32,
  // and a value beyond either end raises a message of its own.
  for (const auto &[value, message] : {std::pair{0.5, 0}, {-1e12, 2126}, {1e12, 2127}}) {
    statistics.update(value, true);
    EXPECT_EQ(messages.take(), message);
  }
  statistics.complete();
  ASSERT_EQ(statistics.getNbBuckets(), 1L << 32);
  // Half of the buckets lie below 0, so number 2^31 + 1 begins at 0 and holds 0.5. The two far
  // values are counted in the outermost buckets, 1 and 2^32.
  for (const long number : {1L, (1L << 31) + 1, 1L << 32})
    EXPECT_EQ(statistics.getBucket(number).frequency, 1) << number;
  EXPECT_EQ(statistics.getBucket((1L << 31) + 1).lowerLimit, 0);
}

TEST(ContinuousStatistics, NeedsOneMorePassForOtherBuckets) {
  Messages messages;
  const std::vector<double> values = {1, 3, 9};
  // The start is two buckets from 0 to 10. With the limits 0 and 4 these become 2 wide, and 9 lies
  // above them. The width 4 does not divide 10, so a third bucket reaches up to 12.
  const struct {
    void (*change)(QRVContinuousStatistics &);
    std::vector<long> frequencies;
  } cases[] = {
      {[](auto &each) { each.updateLimits(0, 4); }, {0, 1, 1, 1}},
      {[](auto &each) {
         each.updateBucketLimits({2, 20});
       },
       {1, 2, 0}},
      {[](auto &each) { each.updateBucketWidth(4); }, {0, 2, 0, 1, 0}},
      {[](auto &each) { each.updateNumberOfHistoBuckets(1); }, {0, 3, 0}},
  };
  for (const auto &[change, frequencies] : cases) {
    QRVContinuousStatistics statistics({.nbBuckets = 2, .highestLimit = 10});
    countAll(statistics, values);
    // An empty range is refused and must change nothing.
    EXPECT_LT(statistics.updateLimits(1, 1), 0);
    EXPECT_EQ(messages.take(), 2103);
    // These are the limits and the width that hold already, and a number of 0 is ignored, so the
    // counts stay valid.
    statistics.updateLimits(0, 10);
    statistics.updateBucketWidth(5);
    statistics.updateNumberOfHistoBuckets(0);
    EXPECT_TRUE(statistics.isComplete());

    change(statistics);
    // The first round leaves complete2() false and a pass still needed; the second one finishes.
    // The total must stay 3, so the rounds do not add up.
    for (const bool isLast : {false, true}) {
      EXPECT_TRUE(statistics.isSecondPassNeeded());
      for (const double value : values) statistics.update2(value, true);
      EXPECT_EQ(statistics.complete2(), isLast);
    }
    EXPECT_THAT(statistics.getListedFrequencies(), testing::ElementsAreArray(frequencies));
    EXPECT_EQ(statistics.getTotalFrequency(), 3);
  }
}

TEST(ContinuousStatistics, ShowWhatIsLeftAfterARemoval) {
  QRVContinuousStatistics statistics({.nbBuckets = 1, .highestLimit = 10});
  for (const double value : {4, 2, 4, 6}) statistics.update(value, true);
  // A count of 0 adds nothing, not even a new maximum, which stays 6 below.
  statistics.update(100, true, 0);
  // Takes away one of the two fours. What is left is 2, 4 and 6, with the sum 12, the squares 4 +
  // 16 + 36 = 56 and the variance 8 / 2 = 4.
  statistics.updateRemove(4, true);
  statistics.complete();
  std::ostringstream out;
  out << statistics;
  EXPECT_EQ(out.str(), R"(Total frequency:    3
Sum of frequencies: 3
Nb of valid values: 3
Mean value:         4
Values sum:         12
Minimum value:      2
Maximum value:      6
Lowest limit:       0
Highest limit:      10
Variance:           4
Standard deviation: 2
Squares sum:        56
Basic statistics:   1
Complete:           1
Number of buckets: 1
Bucket width:      10
0 0 0 0 0 0
1 0 10 3 12 56
2 10 10 0 0 0
)");
  EXPECT_EQ(statistics.getBucketLimitsAsString(1), "[0.000000, 10.000000)");
  // One inner bucket makes 0, 1 and 2 the valid numbers, so 3 has no limits to show.
  EXPECT_EQ(statistics.getBucketLimitsAsString(3), std::nullopt);
}

TEST(ContinuousStatistics, LoadsStoredNumbersThatAgree) {
  Messages messages;
  using Stored = QRVContinuousStatistics::Stored;
  // The 99 valid values contradict the frequencies, which add up to 4. The frequencies win: the
  // mean is 20 / 4 = 5. The two inner buckets from 0 to 10 give the width 5.
  const Stored good = {{.records = 5, .validValues = 99, .minimum = 1, .maximum = 9, .valuesSum = 20},
                       0,
                       10,
                       {},
                       {0, 3, 1, 0}};
  QRVNumericField field("AMOUNT", QRV_CONTINUOUS);
  ASSERT_EQ(field.setStatistics(good), 0);
  EXPECT_TRUE(field.getContStatistics()->isComplete());
  EXPECT_EQ(field.getContStatistics()->getMean(), 5);
  EXPECT_EQ(field.getBucketLayout().width, 5);

  const std::pair<void (*)(Stored &), int32_t> cases[] = {
      {[](Stored &each) { each.totals.records = -1; }, 2051},
      {[](Stored &each) { each.frequencies[0] = -1; }, 2051},
      {[](Stored &each) { each.frequencies[0] = 2; }, 2052},
      {[](Stored &each) { each.totals.minimum = 10; }, 2053},
      {[](Stored &each) { each.highestLimit = 0; }, 2103},
      {[](Stored &each) { each = {.totals = {.validValues = -1}, .isComplete = false}; }, 2168},
      {[](Stored &each) { each.isComplete = false; }, 2169},
  };
  for (const auto &[spoil, message] : cases) {
    // Starts from good numbers again, so that a single change causes the refusal. For example, 2
    // in the first entry makes 6 values out of 5 records.
    Stored stored = good;
    spoil(stored);
    EXPECT_LT(field.setStatistics(stored), 0);
    EXPECT_EQ(messages.take(), message);
    // The field must not keep the good statistics loaded before.
    EXPECT_FALSE(field.getContStatistics()->isComplete());
  }
}

TEST(ContinuousStatistics, ARefusalNamesTheFieldWhenThereIsOne) {
  const auto raisedFor = [](const char *name) {
    // Stored numbers left at their defaults have no range between their limits, so they are
    // refused with 2103.
    return logOf([&] { QRVNumericField(name).setStatistics(QRVContinuousStatistics::Stored{}); });
  };
  EXPECT_THAT(raisedFor("AMOUNT"), testing::ContainsRegex("E 2109: .* AMOUNT\n.*E 2103"));
  EXPECT_THAT(raisedFor(""), testing::Not(testing::HasSubstr("E 2109")));
}

TEST(ContinuousStatistics, MergedPartsAreLikeTheWhole) {
  const std::vector<double> first = {11, 12, 15}, second = {3, 12.5, 21};
  std::vector<double> all = first;
  all.insert(all.end(), second.begin(), second.end());
  for (const QRVBucketLayout &layout :
       {QRVBucketLayout{.width = 2}, {.limits = {0, 12, 20}}, {.nbBuckets = 3}}) {
    QRVContinuousStatistics whole(layout), merged(layout), one(layout), other(layout);
    const std::vector<long> frequencies = countAll(whole, all);
    for (const double value : first) one.update(value, true);
    for (const double value : second) other.update(value, true);
    one.complete();
    other.complete();
    // An invalid value counts as a record, hence the total of 7 below for six numbers, but does
    // not touch the mean.
    merged.update(0, false);
    merged.mergeWith(one, false);
    merged.mergeWith(other, false);
    if (!merged.isComplete()) {
      // The parts may have settled on different buckets, as with three buckets from 11 to 15 and
      // from 3 to 21. Both readers go on from the merged state, so that they count into the same
      // buckets in the second pass, each with its own values.
      other = merged;
      for (const double value : first) merged.update2(value, true);
      for (const double value : second) other.update2(value, true);
      merged.complete2();
      other.complete2();
      // Both sides hold the totals of all six numbers already, so the flag keeps them from being
      // added again.
      merged.mergeWith(other, true);
    }
    EXPECT_EQ(merged.getTotalFrequency(), 7);
    EXPECT_DOUBLE_EQ(merged.getMean(), whole.getMean());
    EXPECT_DOUBLE_EQ(merged.getVariance(), whole.getVariance());
    EXPECT_THAT(merged.getListedFrequencies(), testing::ElementsAreArray(frequencies));
    // The limits must agree exactly, not nearly, whether the data came in parts or at once.
    EXPECT_TRUE(std::ranges::equal(merged.getListedLimits(), whole.getListedLimits()));
    EXPECT_TRUE(std::ranges::equal(merged.getListedSquaresSums(), whole.getListedSquaresSums()));
  }
}

TEST(ContinuousStatistics, AreNotCompleteAfterAMergeUnlessBothWere) {
  for (const bool isFirst : {false, true}) {
    QRVContinuousStatistics one({.nbBuckets = 2, .highestLimit = 10}), other = one;
    one.update(1, true);
    other.update(9, true);
    (isFirst ? one : other).complete();
    // The limits are fixed and equal, so the merge itself needs no new buckets; it is the part
    // that was not completed that leaves the result open.
    one.mergeWith(other, false);
    EXPECT_FALSE(one.isComplete());
  }
}

TEST(ContinuousStatistics, MergesGridsThatAreStillCounting) {
  QRVContinuousStatistics one({.width = 2}), other({.width = 2});
  one.update(1, true);
  other.update(-1, true, 2);
  // Neither side has been completed. Grids of one width share their limits, the multiples of 2, so
  // their counts can be added: -1 twice in the bucket from -2 to 0, and 1 in the one from 0 to 2.
  one.mergeWith(other, false);
  one.complete();
  EXPECT_THAT(one.getListedFrequencies(), ElementsAre(0, 2, 1, 0));
  EXPECT_EQ(one.getHistoBucket(-1), 1);
}

// The buckets of one value are tiny.
TEST(ContinuousStatistics, AMergeMakesNoMoreBucketsThanAnybodyCanUse) {
  QRVContinuousStatistics constant({.nbBuckets = 10}), wide({.nbBuckets = 10});
  countAll(constant, {7, 7});
  countAll(wide, {0, 5e8, 1e9});
  // Keeping the width that suits 7 and 7 over a range up to 1e9 would take a huge number of
  // buckets. There are ten inner ones instead, and 0 shares the first with both sevens.
  constant.mergeWith(wide, false);
  EXPECT_THAT(constant.getListedFrequencies(), ElementsAre(0, 3, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0));
}

TEST(ContinuousStatistics, MergesTheSecondPassOfThreeReaders) {
  QRVContinuousStatistics totals({.nbBuckets = 2});
  // The extremes 1 and 12 with two buckets put the inner limit at 6.5: 1 and 3 fall below it, 8
  // and 12 above.
  for (const double value : {1, 3, 8, 12}) totals.update(value, true);
  totals.complete();
  // Each reader starts with the totals of all four values and counts just its own share in the
  // second pass.
  QRVContinuousStatistics readers[] = {totals, totals, totals};
  // The value 2 is the mean of 1 and 3. Their squares have to be given, as twice 2 * 2 would make
  // 8 and not 10.
  readers[0].update2(2, true, 2, 1 * 1 + 3 * 3);  // both at once
  readers[1].update2(8, true);
  readers[2].update2(12, true);
  for (QRVContinuousStatistics &reader : readers) reader.complete2();
  readers[0].mergeWith(readers[1], true);
  readers[0].mergeWith(readers[2], true);
  // The squares are 1 + 9 = 10 and 64 + 144 = 208. The three copies of the totals must not be
  // added, so there are still 4 values with the mean 24 / 4 = 6.
  EXPECT_THAT(readers[0].getListedSquaresSums(), ElementsAre(0, 10, 208, 0));
  EXPECT_EQ(readers[0].getNbValidValues(), 4);
  EXPECT_EQ(readers[0].getMean(), 6);
}
