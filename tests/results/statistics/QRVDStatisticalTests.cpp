/*
 * Checks the chi-square test, the F test and the distribution functions under them against known
 * numbers. The two compute helpers fill one reused test object from plain counts or variances.
 * Other tests let a result set up the same objects from its partitions and fields, either by name
 * or with a first and next pair of calls. Those calls return whether there was something to test,
 * while rc tells whether that test succeeded, so a loop can go on after a failure.
 */
#include <cmath>

#include "QRVDChiSquareResult.h"
#include "QRVDClusteringResult.h"
#include "QRVDFTestResult.h"
#include "QRVDPredictionResult.h"
#include "QRVTrace.h"
#include "results/customers.h"

using testing::ElementsAre;

namespace {

class StatisticalTests : public Customers {
protected:
  StatisticalTests() { result.updateName("R"); }
  short compute(const std::vector<std::vector<long>> &rows) {
    // The object is used again and again, so the rows and names of the test before must go first.
    chi.reinit();
    chi.setFieldName("F");
    // No row in these tests needs to be as long as this list: columns without a count are taken as
    // 0.
    chi.setOccuringValues({"a", "never", "b"});
    for (long i = 0; i < std::ssize(rows); ++i)
      chi.setRowOfContingencyTable(i, rows[i], QRVString::fromInt(i));
    return chi.computeChiSquareTest("R");
  }
  short compute(const QRVDFTestResult::Sample &first, const QRVDFTestResult::Sample &second) {
    f.reinit();
    f.setNumFieldName(1, first.fieldName);
    f.setNumFieldName(2, second.fieldName);
    // Places are numbered 1 and 2. The name for a third place must not turn up in a report.
    f.setNumFieldName(3, "none");
    f.setNumFieldStatistics(1, first.count, first.variance);
    f.setNumFieldStatistics(2, second.count, second.variance);
    return f.computeFTest();
  }
  static std::string report(const auto &test) { return (std::ostringstream() << test).str(); }

  QRVDBasicDescrStatsResult result;
  QRVDChiSquareResult chi;
  QRVDFTestResult f;
};

TEST(Distributions, GiveTheNumbersOfTheTables) {
  using Chi = QRVDChiSquareResult;
  // Starts with a value that no call here should leave, so the checks for 0 show that success is
  // written too.
  long error = -1;
  const struct {
    double x;
    long degrees;
    double p;
  } chiSquares[] = {
      {3, 2, 0.7768698399}, {0.5, 1, 0.5204998778}, {30, 25, 0.7757109952},  {1e-6, 1, 0},
      {2000.5, 10, 1},      {150, 1500, 0},         {1500, 1500, 0.5048558}, {1000, 1000, 0.5059471462}};
  for (const auto &[x, degrees, p] : chiSquares) {
    // chipcum gives the lower tail: for x = 3 and 2 degrees that is 1 - exp(-1.5) = 0.7769. Above
    // 1000 degrees a coarser result is accepted.
    EXPECT_NEAR(Chi::chipcum(x, degrees, error), p, degrees > 1000 ? 1e-6 : 1e-10) << x;
    EXPECT_EQ(error, 0);
  }
  // NAN compares false with everything, so a plain range check could let it through; error 8 shows
  // that it is caught.
  EXPECT_EQ(Chi::chipcum(NAN, 3, error), 0);
  EXPECT_EQ(error, 8);
  EXPECT_NEAR(Chi::loggamma(0.5, error), 0.57236494292, 1e-11);
  EXPECT_EQ(Chi::loggamma(-1, error), 0);
  EXPECT_EQ(error, 1);
  EXPECT_EQ(Chi::loggamma(1e306, error), 0);
  EXPECT_EQ(error, 2);
  // erff is the complement of the error function: 1 at 0, falling to 0 on the right and rising to
  // 2 on the left.
  EXPECT_NEAR(Chi::erff(1), 0.15729920705, 1e-11);
  EXPECT_THAT((std::array{Chi::erff(0), Chi::erff(13), Chi::erff(-7)}), ElementsAre(1, 0, 2));
  EXPECT_NEAR(Chi::norpcum(1), 0.8413447461, 1e-10);

  // Some rows can be checked by hand: with 2 and 2 degrees the lower tail is x / (1 + x), so 3
  // gives 0.75, and with equal degrees x = 1 gives 0.5.
  const struct {
    double x;
    long m, n;
    double p;
  } ratios[] = {{4, 10, 10, 0.98041856}, {2, 6, 11, 0.84883997},    {3, 2, 2, 0.75}, {1, 1, 1, 0.5},
                {3, 1, 1, 2 / 3.0},      {5e-8, 3, 3, 0},           {11, 25, 25, 1}, {700, 2, 1000, 1},
                {1, 5000, 5000, 0.5},    {1, 999'999, 999'999, 0.5}};
  for (const auto &[x, m, n, p] : ratios)
    EXPECT_NEAR(QRVDFTestResult::fpcum(x, m, n), p, 1e-8) << x << ' ' << m << ' ' << n;
}

TEST_F(StatisticalTests, ChiSquareLeavesOutRowsAndColumnsWithoutRecords) {
  // Without the empty row and column a table of two by two is left. Each sum is 30 of 60, so each
  // cell expects 30 * 30 / 60 = 15 and adds 25 / 15, in all 6.67 with one degree of freedom. The
  // report keeps the old numbers of the rows, 0 and 2.
  ASSERT_EQ(compute({{10, 0, 20}, {}, {20, 0, 10}}), 0);
  EXPECT_DOUBLE_EQ(chi.getChiSquare(), 6.666666666666667);
  EXPECT_NEAR(chi.getProbability(), 0.00982327, 1e-8);
  EXPECT_EQ(report(chi),
            "Field name:                F\n"
            "Is valid result:           1\n"
            "Is reliable result:        1\n"
            "Degree of freedom:         1\n"
            "Chi Square Stat:           6.66667\n"
            "Probability > C:           0.00982327\n"
            "Expected values  < 1:      0\n"
            "Expected values  < 5:      0\n"
            "Contingency table with expected values: \n"
            "     a  b  : \n"
            "0: 10(15) 20(15) : 30\n"
            "2: 20(15) 10(15) : 30\n"
            "----------------\n"
            "  30    30  : 60\n");
}

TEST_F(StatisticalTests, ChiSquareTestsEachFieldOverThePartitions) {
  giveFields(result);
  result.addPartition(early());
  result.addEmptyPartition("2");
  result.addPartition(late(""));
  EXPECT_EQ(result.numberOfChiSquareResults(), 3);
  std::vector<QRVString> tested;
  short rc = -1;
  // The end of the fields and a failed test are kept apart: "more" ends the loop, rc only marks
  // the field.
  for (bool more = result.getFirstChiSquareResult(rc, chi); more;
       more = result.getNextChiSquareResult(rc, chi))
    tested.push_back(rc == 0 ? chi.getFieldName() : "failed");
  EXPECT_THAT(tested, ElementsAre("HOUR", "COLOR", "CHILDREN"));

  ASSERT_TRUE(result.getFirstChiSquareResult(rc, chi));
  // Two groups that share no bucket reach the greatest value there is, the number of records, here
  // 8. The empty partition adds no row, so the degrees are (2 - 1) * (4 - 1) = 3.
  EXPECT_DOUBLE_EQ(chi.getChiSquare(), 8);  // the partitions share no bucket
  EXPECT_EQ(chi.getDegreesOfFreedom(), 3);
  EXPECT_EQ(chi.getOccuringValue(1), "[6.000000, 12.000000)");
  EXPECT_EQ(chi.getPartitionName(1), "2");
  EXPECT_EQ(chi.getNbExpectedBelow1(), 5);
  // All eight cells, two rows of four buckets, expect fewer than 5 records; that makes the test
  // unreliable.
  EXPECT_EQ(chi.getNbExpectedBelow5(), 8);
  EXPECT_FALSE(chi.isReliable());

  result.resetMembers();
  giveFields(result);
  // One partition has nothing to be compared with, so no field can be tested.
  result.addPartition(early());
  EXPECT_EQ(result.numberOfChiSquareResults(), 0);
  EXPECT_FALSE(result.getFirstChiSquareResult(rc, chi));
}

TEST_F(StatisticalTests, ChiSquareCountsEachRecordOnce) {
  const auto total = [&](QRVDBasicDescrStatsResult &tested) {
    EXPECT_EQ(tested.numberOfChiSquareResults(), 3);
    EXPECT_EQ(tested.chiSquareTest("COLOR", chi), 0);
    return chi.getTotal();
  };
  QRVDClusteringResult clusters, foreign;
  giveFields(clusters);
  giveFields(foreign);
  for (const QRVDBasicPartition &members : {early(), late()}) {
    // The same members are added for both uses. Counting the two lists together would give 18
    // instead of 9.
    clusters.addCluster(QRVDCluster(members), QRV_CLUSTER_FOR_APPLICATION);
    clusters.addCluster(QRVDCluster(members), QRV_CLUSTER_FOR_VISUALIZATION);
    foreign.addCluster(QRVDCluster(members), QRV_CLUSTER_FOR_APPLICATION);
  }
  EXPECT_EQ(total(clusters), 9);  // without the colour that is missing
  EXPECT_EQ(total(foreign), 9);

  // The regions 1 and 2 divide the region "all"; the two of the quantiles divide the records once more.
  QRVDPredictionResult regions, quantiles;
  giveFields(regions);
  giveFields(quantiles);
  regions.addPartition({"all", {{{6, 3}, 0, 10}, {{4, 3, 3}, 0, 10}}, {*hour.getContStatistics()}});
  for (const QRVDBasicPartition &members : {early(), late()}) {
    QRVDRegion leaf(members, QRV_LEAF_REGION);
    // The name of the parent is what tells that "all" is divided further and must not be counted
    // beside its leaves.
    leaf.parentName = "all";
    regions.addRegion(leaf);
    regions.addRegion(QRVDRegion(members, QRV_QUANTILE_REGION));
    quantiles.addRegion(QRVDRegion(members, QRV_QUANTILE_REGION));
  }
  EXPECT_EQ(total(regions), 9);
  EXPECT_EQ(total(quantiles), 9);
}

TEST_F(StatisticalTests, ChiSquareTestsAFieldWithAMillionBuckets) {
  QRVNumericField seconds("SECONDS", QRV_CONTINUOUS);
  const auto count = [](const std::vector<double> &values) {
    QRVContinuousStatistics statistics({.nbBuckets = 1'000'000, .lowestLimit = 0, .highestLimit = 1'000'000});
    for (const double value : values) statistics.update(value, true);
    statistics.complete();
    return statistics;
  };
  seconds.setStatistics(count({5, 5, 5, 999'999, 999'999, 999'999}));
  // The field brings the counts over all records and each partition its own part, with the same
  // buckets.
  ASSERT_EQ(result.initialize({}, {{&seconds}}), 0);
  ASSERT_EQ(result.addPartition({"1", {}, {count({5, 5, 5})}}), 0);
  ASSERT_EQ(result.addPartition({"2", {}, {count({999'999, 999'999, 999'999})}}), 0);
  ASSERT_EQ(result.chiSquareTest("SECONDS", chi), 0);
  // Two buckets are left of the million. The partitions share none, so the value equals the six
  // records, and column 1 is the last bucket.
  EXPECT_DOUBLE_EQ(chi.getChiSquare(), 6);
  EXPECT_EQ(chi.getOccuringValue(1), "[999999.000000, 1000000.000000)");
}

TEST_F(StatisticalTests, TheLargerVarianceIsTheNumerator) {
  // B has the larger variance and moves to the numerator although it came second. The probability
  // covers both tails: 2 * (1 - 0.98041856) = 0.03916288 for a ratio of 4 with 10 and 10 degrees.
  ASSERT_EQ(compute({"A", 11, 1}, {"B", 11, 4}), 0);
  EXPECT_NEAR(f.getProbability(), 0.03916288, 1e-8);
  EXPECT_EQ(report(f),
            "Numerator field:          B\n"
            "      Variance:           4\n"
            "      Degree of freedom:  10\n"
            "Denominator field:        A\n"
            "      Variance:           1\n"
            "      Degree of freedom:  10\n"
            "FStatistic:               4\n"
            "Probability > F:          0.0391629\n");
  ASSERT_EQ(compute({"A", 6, 2}, {"B", 4, 2}), 0);
  EXPECT_NEAR(f.getProbability(), 1.07029042, 1e-8);
}

TEST_F(StatisticalTests, FTestsEachPairOfNumericFields) {
  QRVNumericField closing("CLOSING", QRV_CONTINUOUS);
  // Two equal hours have no variance, which makes the pair of HOUR and CLOSING fail further down.
  closing.setStatistics(hours({18, 18}));
  result.initialize({{&color}, {&children}}, {{&hour}, {&closing}});
  EXPECT_EQ(result.numberOfFTestResults(), 3);
  QRVString first, second;
  std::vector<QRVString> pairs;
  while (result.getNextFTestFields(first, second)) pairs.push_back(first + " " + second);
  // Continuous fields come before numeric fields with discrete values, and COLOR takes no part as
  // it is not numeric.
  EXPECT_THAT(pairs, ElementsAre("HOUR CLOSING", "HOUR CHILDREN", "CLOSING CHILDREN"));

  short rc = 0;
  // Starts from the first pair again. The pair is there, so the call returns true, and only rc
  // tells that it could not be tested.
  EXPECT_TRUE(result.getFirstFTestResult(rc, f));
  EXPECT_EQ(rc, -2);
  EXPECT_TRUE(result.getNextFTestResult(rc, f));
  EXPECT_EQ(rc, 0);
  // Each variance is the sum of squared deviations over the count less one. For HOUR that sum is
  // 1593.5 - 103 * 103 / 8 = 267.375, with 8 records.
  EXPECT_NEAR(f.getFStatistic(), (267.375 / 7) / (10.725 / 9), 1e-12);
  EXPECT_EQ(f.getNumerator().count, 8);
  EXPECT_TRUE(result.getNextFTestResult(rc, f));
  EXPECT_FALSE(result.getNextFTestResult(rc, f));
}

TEST_F(StatisticalTests, WrongNamesAreAlwaysRaisedAndPoorDataOnlyWithATrace) {
  giveFields(result);
  EXPECT_EQ(refusal(result.chiSquareTest("", chi)), 2170);
  EXPECT_EQ(refusal(result.chiSquareTest("X", chi)), 2118);
  EXPECT_EQ(refusal(result.fTest("HOUR", "", f)), 2170);
  EXPECT_EQ(refusal(result.fTest("HOUR", "COLOR", f)), 2171);
  EXPECT_EQ(refusal(compute({{0, 5, 0, 5}, {0, 0, 0, 5}, {5}})), 2176);  // a row only beyond the columns

  // These inputs leave one row, one column, a single record or a variance of 0. No test is
  // possible then, but data may well be like that, so a message comes only with a trace.
  for (const bool isTraced : {false, true}) {
    QRVTrace::getInstance()->setTraceLevel(isTraced ? QRVTRC_MINIMUM : QRVTRC_NONE);
    EXPECT_EQ(refusal(compute({{1, 2}, {0, 0}})), isTraced ? 2174 : 0);
    EXPECT_EQ(refusal(compute({{1, 0}, {2}})), isTraced ? 2175 : 0);
    EXPECT_EQ(refusal(compute({"A", 5, 0}, {"B", 1, 0})), isTraced ? 2172 : 0);
    EXPECT_EQ(refusal(compute({"A", 5, 0}, {"B", 5, 1})), isTraced ? 2173 : 0);
  }
  EXPECT_THAT(report(chi), testing::EndsWith("Expected values  < 5:      0\n"));
  EXPECT_EQ(report(f), "The F-Test result is not valid.\n");
}

}  // namespace
