/*
 * Checks which records a sampling filter lets through and what it reports about them. The filter
 * wraps a lower input, is given a rule and is then read like any other input. pass() turns what
 * comes out into a text of numbers, or "!" after a failure, and the tests compare such texts
 * between passes, rules and their complements.
 */
#include "QRVSampleFilter.h"

#include <iterator>
#include <set>

#include "dataIO/texts.h"

TEST(SampleFilter, DeliversTheSamePartInEveryPass) {
  Records records;
  const auto &number = records.add<QRVNumericField>("N", QRV_NUMERIC);
  for (int i = 0; i < 10000; ++i) records.append({std::to_string(i)});
  QRVInSampleFilter filter(records);
  EXPECT_EQ(filter.getInputSize(), 10000);
  filter.setSamplePercent(25.7);
  // The percentage is cut to a whole number, 25.7 to 25, hence 2500 and not 2570. The size is what
  // the rule leads one to expect, not a count of delivered records.
  EXPECT_EQ(filter.getInputSize(), 2500);

  const auto readAll = [&] {
    std::vector<double> sample;
    while (filter.getNextRecord()) sample.push_back(number.getRealValue());
    EXPECT_EQ(filter.getRecordNumber(), std::ssize(sample));
    return sample;
  };
  filter.open();
  const std::vector<double> first = readAll();
  EXPECT_NEAR(first.size(), 2500, 400);
  filter.rewind();
  EXPECT_EQ(readAll(), first);
}

namespace {

using Choose = void (*)(QRVSampleFilter &);

std::multiset<int> numbersIn(const std::string &records) {
  std::istringstream text(records);
  return {std::istream_iterator<int>(text), {}};
}

}  // namespace

TEST(SampleFilter, EachRulePicksItsRecordsAndTheComplementAllOthers) {
  const struct {
    Choose choose;
    const char *sample;  // null: by chance
    long size;
  } cases[] = {
      {[](auto &f) { f.setSampleEveryNth(3); }, "3 6 9 12", 4},
      {[](auto &f) { f.setSampleAlternate(2, 3); }, "1 2 6 7 11 12", 6},
      {[](auto &f) { f.setSampleFirstN(2); }, "1 2", 2},
      {[](auto &f) { f.setSampleRange(5, 7); }, "5 6 7", 3},
      {[](auto &f) { f.setSampleRange(11, 20); }, "11 12", 2},
      {[](auto &f) { f.setSampleLastN(5); }, "8 9 10 11 12", 5},
      {[](auto &f) { f.setSampleLastN(0); }, "", 0},
      {[](auto &f) { f.setSampleFirstMLastN(2, 3); }, "1 2 10 11 12", 5},
      {[](auto &f) { f.setSampleRandomSize(20); }, "1 2 3 4 5 6 7 8 9 10 11 12", 12},
      {[](auto &f) { f.setSampleRandomSize(4); }, nullptr, 4},
      {[](auto &f) { f.setSampleRandomNth(3); }, nullptr, 4},
      {[](auto &f) { f.setSamplePercent(30); }, nullptr, 4},
  };
  // Alternate(2, 3) takes two and leaves three: 1 2, 6 7, 11 12. A range that ends at 20 is cut at
  // 12, and 30 percent of 12, which is 3.6, is reported as 4.
  for (const auto &[choose, expected, size] : cases) {
    Numbers numbers(12);
    QRVInSampleFilter filter(numbers);
    choose(filter);
    filter.setRandomReproducible(7);
    const std::string sample = pass(filter);
    SCOPED_TRACE(sample);
    EXPECT_EQ(sample, expected ? expected : pass(filter));
    EXPECT_TRUE(expected || filter.modeUsesRand());
    EXPECT_EQ(filter.getInputSize(), size);

    filter.complementBehavior();
    // Sample and complement together must give 1 to 12 once each; an overlap would double a number
    // and a gap would lose one.
    EXPECT_EQ(numbersIn(pass(filter) + ' ' + sample), numbersIn(pass(numbers)));
    EXPECT_EQ(filter.getInputSize(), 12 - size);

    filter.setComplementBehavior(false);
    // Now the records outside the sample come through too, and isInSample() tells them apart.
    filter.getAll(true);
    std::string marked;
    filter.forEachRecord([&] { marked += filter.isInSample() ? ' ' + currentRecord(filter) : ""; });
    EXPECT_EQ(marked.erase(0, 1), sample);
    EXPECT_EQ(filter.getRecordNumber(), 12);
  }
}

TEST(SampleFilter, RandomRulesGiveEachRecordItsChance) {
  Numbers numbers(20);
  QRVInSampleFilter filter(numbers);
  std::multiset<int> ofFixedSize;
  std::set<int> steps;
  for (int seed = 0; seed < 400; ++seed) {
    filter.setSampleRandomSize(5);
    filter.setRandomReproducible(seed);
    ofFixedSize.merge(numbersIn(pass(filter)));
    filter.setSampleRandomNth(3);
    filter.setRandomReproducible(seed);
    int last = 0;
    // exchange() hands back the previous number, so 2 5 6 gives the steps 2, 3 and 1, the first
    // counted from 0.
    for (const int number : numbersIn(pass(filter))) steps.insert(number - std::exchange(last, number));
  }
  EXPECT_EQ(ofFixedSize.size(), 2000u);
  // 400 seeds times 5 of 20 records make 100 hits expected for each number, with a standard
  // deviation near 9.
  for (int number = 1; number <= 20; ++number) EXPECT_NEAR(ofFixedSize.count(number), 100, 35) << number;
  // Steps for n = 3 spread from 1 to 2 * 3 - 1 = 5, which keeps 3 as their middle.
  EXPECT_THAT(steps, testing::ElementsAre(1, 2, 3, 4, 5));
}

TEST(SampleFilter, RefusesStepsOfNothingAndFailsWithItsBuffer) {
  Numbers numbers(3);
  QRVInSampleFilter filter(numbers);
  EXPECT_EQ(filter.setSampleEveryNth(0), -2);
  EXPECT_EQ(filter.setSampleAlternate(0, 0), -2);
  EXPECT_EQ(filter.setSampleRandomNth(0), -2);
  EXPECT_EQ(pass(filter), "1 2 3");
  filter.setSampleLastN(1L << 60);
  EXPECT_EQ(pass(filter), "!");
}

TEST(SampleFilter, SkipsRecordsOfTheSampleAndFailsWithItsInput) {
  Numbers numbers(9);
  Unreliable lower(numbers);
  QRVInSampleFilter filter(lower);
  filter.setSampleEveryNth(2);
  filter.open();
  // Two records of the sample 2 4 6 8 are skipped, not two of the input; a skip of 5 fails because
  // the sample has only four.
  EXPECT_TRUE(filter.skipRecord(2));
  EXPECT_EQ(rest(filter), "6 8");
  filter.rewind();
  EXPECT_FALSE(filter.skipRecord(5));

  lower.failsAfter = 5;
  filter.setSampleLastN(2);
  EXPECT_EQ(pass(filter), "!");  // and not the last two before the failure
}

TEST(SampleFilter, SplitsTheDataIntoTwoParts) {
  Messages messages;
  Numbers numbers(7);
  QRVInSampleFilter filter(numbers);
  EXPECT_EQ(filter.setSampleSplit(2, 0), -2);
  EXPECT_EQ(messages.take(), 2043);
  ASSERT_EQ(filter.setSampleSplit(2, 1), 0);

  const auto in = &QRVInSampleFilter::getNextInSampleRecord, out = &QRVInSampleFilter::getNextOutSampleRecord;
  filter.open();
  // Two in and one out take turns: 1 2, then 3, 4 5, then 6, 7. Once a pass has read one part,
  // asking for the other fails with -2 and a message, until rewind() opens the choice again.
  for (const auto &[next, other, expected, message] :
       {std::tuple{in, out, "12457", 2044}, {out, in, "36", 2045}}) {
    short rc = 0;
    std::string part;
    while ((filter.*next)(rc)) part += currentRecord(filter);
    EXPECT_EQ(part, expected);
    EXPECT_FALSE((filter.*other)(rc));
    EXPECT_EQ(rc, -2);
    EXPECT_EQ(messages.take(), message);
    filter.rewind();
  }
}
