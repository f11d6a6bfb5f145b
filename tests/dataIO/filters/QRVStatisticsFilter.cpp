/*
 * Reads records through a filter that counts field statistics on the way, and checks them after
 * one or more passes. A numeric field starts undecided: with few distinct values it ends up
 * discrete, with too many it becomes continuous and gets buckets. Buckets may need a second pass,
 * so tests read to the end, rewind and read again. Statistics of two readers can be merged between
 * the passes and given back to their filters.
 */
#include "QRVStatisticsFilter.h"

#include "dataIO/records.h"

using testing::ElementsAre;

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
    // The first pass finds the field continuous but does not finish its buckets; the second
    // completes them, and the third must change nothing.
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
  // The variance divides by n - 1: 200 * 201 / 12 = 3350, whose root is 57.879. Dividing by n
  // would give 57.734.
  EXPECT_NEAR(std::sqrt(statistics.getVariance()), 57.879, 0.001);
  // The first and last entries count values outside the buckets. Ten buckets of width 20 include
  // their lower limit but not the upper: the first holds 1 to 19, and 200 itself falls beyond the
  // last.
  EXPECT_THAT(statistics.getListedFrequencies(), ElementsAre(0, 19, 20, 20, 20, 20, 20, 20, 20, 20, 20, 1));
  EXPECT_EQ(statistics.getBucket(1).lowerLimit, 0);
  EXPECT_EQ(statistics.getBucket(10).upperLimit, 200);
}

// 101 values that fill the range, then more of the same range: their buckets fit all data.
TEST(StatisticsFilter, NeedsOnePassWhenTheFirstValuesTellTheRange) {
  Records records;
  auto &amount = records.add<QRVNumericField>("AMOUNT", QRV_NUMERIC);
  auto &job = records.add<QRVCategoricalField>("JOB", QRV_CATEGORICAL);
  auto &price = records.add<QRVNumericField>("PRICE", QRV_CONTINUOUS);
  price.setLimits(0, 10);
  // 211 is prime, so i * 37 % 211 runs through 211 different values before it repeats. Every fifth
  // record is a cook, and every hundredth lacks a price.
  for (int i = 0; i < 500; ++i)
    records.append({std::to_string(i * 37 % 211), i % 5 ? "baker" : "cook",
                    i % 100 ? Records::Value("3") : std::nullopt});
  QRVInStatisticsFilter filter(records);

  filter.open();
  readAll(filter);
  EXPECT_TRUE(filter.completedStatsInThisPass());
  filter.rewind();
  EXPECT_TRUE(amount.getContStatistics()->isComplete());
  EXPECT_EQ(amount.getContStatistics()->getTotalFrequency(), 500);
  EXPECT_THAT(job.getDiscrStatistics()->frequencies, ElementsAre(100, 400));
  EXPECT_TRUE(job.getDiscrStatistics()->complete);
  // The 495 prices of 3 share one bucket; the five missing ones count only in the total frequency
  // of 500.
  EXPECT_EQ(price.getContStatistics()->getBucket(4).frequency, 495);

  readAll(filter);  // counts nothing any more
  filter.close();
  EXPECT_EQ(price.getContStatistics()->getTotalFrequency(), 500);
  EXPECT_EQ(price.getContStatistics()->getBucket(4).frequency, 495);
}

TEST(StatisticsFilter, KnowsBeforehandThatFixedBucketsTakeOnePass) {
  Records records;
  auto &price = records.add<QRVNumericField>("PRICE", QRV_CONTINUOUS);
  QRVInStatisticsFilter filter(records);
  filter.open();
  EXPECT_FALSE(filter.completeStatsInNextPass());
  price.setLimits(0, 10);
  filter.open();
  // With limits given, the buckets stand before any value is read.
  EXPECT_TRUE(filter.completeStatsInNextPass());
}

TEST(StatisticsFilter, WatchesTheChosenFieldsOnly) {
  Records records({{"1", "2"}, {"1", "3"}});
  auto &size = records.add<QRVNumericField>("SIZE", QRV_NUMERIC);
  auto &age = records.add<QRVNumericField>("AGE", QRV_NUMERIC);
  QRVInStatisticsFilter filter(records);
  filter.defineStatsFields({&age});
  filter.open();
  filter.skipRecord(1);
  readAll(filter);
  filter.close();
  EXPECT_EQ(size.getDiscrStatistics(), nullptr);
  EXPECT_EQ(age.getDiscrStatistics()->totalFrequency, 1);
  EXPECT_EQ(age.getFieldType(), QRV_DISCRETE_NUMERIC);
}

TEST(StatisticsFilter, AddsToTheStatisticsThatItFindsOrLeavesThemAlone) {
  Records records;
  records.append({"a", "a"});
  auto &job = records.add<QRVCategoricalField>("JOB", QRV_CATEGORICAL);
  auto &sex = records.add<QRVCategoricalField>("SEX", QRV_CATEGORICAL);
  QRVInStatisticsFilter filter(records);
  // An unknown name is passed over, and a name given twice still counts each record once.
  filter.setWithStatistics(QRVDataInput::Names{"JOB", "NONE", "JOB"});
  const auto countedAfterAPass = [&] {
    filter.forEachRecord([] {});
    return job.getDiscrStatistics()->totalFrequency;
  };
  EXPECT_EQ(countedAfterAPass(), 1);
  EXPECT_EQ(countedAfterAPass(), 1);
  // Until now each pass began the statistics anew; from here they are taken as found and added to,
  // 1 + 1 = 2.
  filter.setStatsAreInitialized(true);
  EXPECT_EQ(countedAfterAPass(), 2);
  filter.setWithStatistics(false);
  EXPECT_EQ(countedAfterAPass(), 2);
  EXPECT_EQ(sex.getDiscrStatistics(), nullptr);
}

// Both passes, with a merge after each.
TEST(StatisticsFilter, ReadersOfTwoPartsCountEachRecordOnce) {
  // Members are initialised in the order of their declaration, and both amount and filter need
  // records, so records has to come first. The body runs after that and sets the limit of two
  // discrete values before the filter opens.
  struct Reader {
    explicit Reader(const std::vector<Records::Value> &values) {
      for (const Records::Value &value : values) records.append({value});
      amount.setMaxNbOfDiscreteValues(2);
      filter.open();
    }
    QRVFieldsStatistics read() {
      readAll(filter);
      filter.rewind();
      // The pass may have changed the type, so it is looked at only now. The first list takes
      // continuous fields, the second discrete ones.
      if (amount.getFieldType() == QRV_CONTINUOUS) return {{&amount}, {}};
      return {{}, {&amount}};
    }
    Records records;
    QRVNumericField &amount = records.add<QRVNumericField>("AMOUNT", QRV_NUMERIC);
    QRVInStatisticsFilter filter{records};
  };
  const std::vector<Records::Value> threes(15, "3"), misleading = {"1", "2", "3", "90", "91", "92", "93"};
  const std::pair<std::vector<Records::Value>, std::vector<Records::Value>> cases[] = {
      {{{}}, {"2.5", "-1", "7"}},  // the buckets of one fit, the other has none
      {threes, misleading},        // those of one have to be counted again
      {misleading, {}},            // nobody comes in the second pass
      {threes, {"0", "1e9", "2e9"}},
  };
  for (const auto &[first, second] : cases) {
    SCOPED_TRACE(testing::PrintToString(first));
    Reader one(first), other(second);
    QRVFieldsStatistics merged = one.read(), others = other.read();
    // The flag is false after the first pass and true after the last. Both filters get the merged
    // result before they read again, so that they count into the same buckets.
    ASSERT_EQ(merged.mergeWith(&others, false), 0);
    one.filter.updateStatsFields(merged);
    other.filter.updateStatsFields(merged);
    merged = one.read();
    others = other.read();
    ASSERT_EQ(merged.mergeWith(&others, true), 0);

    // The sums over both parts are found in the field of the first reader: merging works on its
    // statistics, not on a separate copy.
    const QRVContinuousStatistics &statistics = *one.amount.getContStatistics();
    const long missing = std::ranges::count(first, Records::Value());
    EXPECT_TRUE(statistics.isComplete());
    EXPECT_EQ(statistics.getTotalFrequency(), first.size() + second.size());
    EXPECT_EQ(statistics.getNbValidValues(), first.size() + second.size() - missing);
    EXPECT_EQ(statistics.getSumOfFrequencies(), statistics.getNbValidValues());
    // The number of buckets stays small even when fifteen values of 3 meet one of 2e9.
    EXPECT_LT(statistics.getNbBuckets(), 100);
  }
}

TEST(StatisticsFilter, CountsTheBucketsOfAFieldThatOthersFoundContinuous) {
  Records records({{"1"}, {"9"}});
  auto &amount = records.add<QRVNumericField>("AMOUNT", QRV_NUMERIC);
  QRVInStatisticsFilter filter(records);
  filter.open();
  readAll(filter);
  filter.rewind();
  EXPECT_THAT(filter.getDiscrStatisticsFields(), ElementsAre(&amount));

  short rc = 0;
  // With two values the field is still discrete here; the merged statistics make it continuous,
  // and the next pass counts into their buckets.
  QRVFieldsStatistics merged(rc, "\n1\n1\n 0\nAMOUNT\n1\n2 0 10\n1 9 15 107\n3 -1 3 - - \n");
  ASSERT_EQ(filter.updateStatsFields(merged), 0);
  EXPECT_THAT(filter.getContStatisticsFields(), ElementsAre(&amount));
  readAll(filter);
  filter.rewind();
  EXPECT_TRUE(amount.getContStatistics()->isComplete());
  EXPECT_THAT(amount.getContStatistics()->getListedFrequencies(), ElementsAre(0, 1, 1, 0));

  // There is no way to other processes.
  EXPECT_FALSE(filter.gatherMergeStatsFromSlaves(0, 1, 1) || filter.allgatherMergeStats(0, 1, 1) ||
               filter.receiveMergedStats(0));
  EXPECT_EQ(filter.sendStatsToMaster(0), -2);
  EXPECT_EQ(filter.broadcastMergedStats(0, merged), -2);
}
