#include "QRVDiscreteStatistics.h"

#include <sstream>

#include "QRVCategoricalField.h"
#include "dataIO/texts.h"

TEST(DiscreteStatistics, RefuseStoredCountsThatCannotBeRight) {
  Messages messages;
  const struct {
    std::vector<long> frequencies;
    long outOfRange, total;
    int32_t message;
  } cases[] = {
      {{2, 3}, 1, 6, 0},
      {{2, 3}, 1, 5, 2083},
      {{2, -3}, 1, 6, 2051},
      {{2, 3}, -1, 6, 2082},
  };
  for (const auto &[frequencies, outOfRange, total, message] : cases) {
    QRVDiscreteStatistics statistics;
    EXPECT_EQ(statistics.set(frequencies, outOfRange, total, "JOB") < 0, message != 0);
    EXPECT_EQ(messages.take(), message);
    EXPECT_EQ(statistics.totalFrequency, message ? 0 : total);
  }

  QRVCategoricalField field("JOB");
  field.setValueRange({"a", "b"});
  EXPECT_EQ(field.setStatistics({.frequencies = {1, 2}}), 0);
  EXPECT_LT(field.setStatistics({.frequencies = {1, 2, 3}}), 0);
  EXPECT_EQ(messages.take(), 2050);
  EXPECT_EQ(field.getDiscrStatistics()->getMode(), 1);
}

TEST(DiscreteStatistics, ShowWhatIsLeftAfterARemoval) {
  QRVDiscreteStatistics statistics;
  ASSERT_EQ(statistics.set({1, 7}, 2, 11, ""), 0);
  statistics.updateRemove(0, true);
  EXPECT_EQ(statistics.getNumberOfValues(), 1);
  std::ostringstream out;
  out << statistics;
  EXPECT_EQ(out.str(),
            "Total frequency:    10\nSum of frequencies: 7\nComplete:           1\n"
            "Out of range freq.: 2\nMost frequent index:1\n0: 0\n1: 7\n");
}

TEST(DiscreteStatistics, ARefusalNamesTheFieldWhenThereIsOne) {
  const auto raisedFor = [](const char *name) {
    return logOf([&] { QRVDiscreteStatistics().set({2, 3}, 1, 5, name); });
  };
  EXPECT_THAT(raisedFor("JOB"), testing::ContainsRegex("E 2110: .* JOB\n.*E 2083"));
  EXPECT_THAT(raisedFor(""), testing::Not(testing::HasSubstr("E 2110")));
}
