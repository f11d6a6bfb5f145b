#include "QRVFieldsStatistics.h"

#include "dataIO/records.h"

using testing::ElementsAre;
using testing::EndsWith;

namespace {

const std::string cvColor = "COLOR\n0\n3\nA\n B \n\n3\nred\ngreen\nnone\n57 2 20 30 5 \n";
const std::string cvSize = "SIZE\n4\n2\n1.5\n7\n0\n4 0 1 3 \n";
const std::string cvAmount = "AMOUNT\n1\n2 0 10\n0.5 9.5 51 422\n8 0 3 5 0 + 0 6 45 0 + 0 16.5 405.5 0 \n";

QRVFieldsStatistics loaded(const std::string &text) {
  short rc = -1;
  QRVFieldsStatistics statistics(rc, text);
  EXPECT_EQ(rc, 0) << text;
  return statistics;
}

std::string saved(const QRVFieldsStatistics &statistics) {
  std::string text;
  EXPECT_EQ(statistics.saveToBuffer(text), 0);
  return text;
}

}  // namespace

TEST(FieldsStatisticsText, WritesWhatItHasRead) {
  for (const std::string &text : {
           "\n3\n1\n 1\n" + cvColor + cvSize + cvAmount,
           "\n1\n0\n\n" + cvSize,
           std::string("\n1\n1\n 0\nX\n1\n-3 0 10 20\n1 15 16 226\n3 0 1 1 0 - - \n"),
           std::string("\n1\n1\n 0\nX\n1\n0 0.5 4\n1 15 16 226\n3 -1 2 - - \n"),
           std::string("\n1\n1\n 0\nX\n1\n10 -3 3 1\n0.1 1e+20 1e+20 1e+40\n3 -1 2 - - \n"),
       })
    EXPECT_EQ(saved(loaded(text)), text);
  EXPECT_THAT(
      saved(loaded("\n1\n1\n 1\nX\n1\n0 2\n5 5 5 25\n1 0 1 - - \n")),  // a grid ends with the extremes
      EndsWith("1 4 6\n5 5 5 25\n1 0 1 0 - - \n"));
  EXPECT_EQ(saved(loaded("")), "\n0\n0\n\n");
  EXPECT_EQ(saved({}), "");
  EXPECT_EQ(loaded("\n2\n1\n 1\n" + cvSize + cvAmount).estimateSize(),
            28 + (31 + 4 + 6 + 4 * 2) + (101 + 6 + 30 * 4));
}

TEST(FieldsStatisticsText, KeepsTheCountsOfAGridAndRefusesLineEnds) {
  Messages messages;
  QRVNumericField field("X", QRV_CONTINUOUS);
  field.setBucketLayout({.width = 2});
  const QRVFieldsStatistics statistics({&field}, {});
  field.setValue(5);
  field.updateStatistics();
  EXPECT_THAT(saved(statistics), EndsWith("1 4 6\n5 5 5 25\n1 0 1 0 + 0 5 0 + 0 25 0 \n"));

  QRVCategoricalField color("COLOR");
  color.setValueRange({"two\nlines"});
  std::string text;
  EXPECT_LT(QRVFieldsStatistics({}, {&color}).saveToBuffer(text), 0);
  EXPECT_EQ(messages.take(), 2213);
}

TEST(FieldsStatisticsText, TellsWhereItIsWrong) {
  Messages messages;
  const std::pair<const char *, const char *> cases[] = {
      {"", "FieldsStatistics (438)"},
      {"X\n0\n999999999999\na\n", "FieldsStatistics (438)"},
      {"X\n2\n999999999999\n1\n", "FieldsStatistics  (473)"},
      {"X\n2\n1\n1\n0\n5 0", "FieldsStatistics  (520)"},
      {"X\n1\n-2000000000 1 2\n", "FieldsStatistics  (565)"},
      {"X\n1\n2 0 10\n1 2 x", "FieldsStatistics  (609)"},
      {"X\n1\n2000000000 0 10\n1 2 3 5\n2 0 2", "FieldsStatistics  (609)"},
      {"X\n0\n0\n0\n9223372036854775807 0 \n", "FieldsStatistics (438)"},
      {"X\n3\n", "E 2003: Unknown field type: 3"},
      {"X\n0\n1\na\n0\n5 0 6 \n", "E 2083"},
      {"X\n1\n1 0 10\n1 2 3 5\n2 0 3 0 - - \n", "E 2052"},
  };
  for (const auto &[record, message] : cases) {
    short rc = 0;
    const QRVFieldsStatistics statistics(rc, std::string("\n1\n0\n\n") + record);
    EXPECT_LT(rc, 0) << record;
    EXPECT_THAT(messages.text(), testing::HasSubstr(message));
    messages.take();
  }
}

TEST(FieldsStatistics, MergesFieldsThatAreContinuousInEitherOne) {
  QRVFieldsStatistics one = loaded("\n3\n1\n 1\n" + cvColor + cvSize + cvAmount);
  QRVFieldsStatistics other = loaded("\n3\n1\n 1\n" + cvColor + "AMOUNT\n2\n1\n4\n0\n2 0 2 \n" +
                                     "SIZE\n1\n1 0 10\n2 2 2 4\n1 0 1 0 - - \n");
  QRVFieldsStatistics *const others[] = {&other, nullptr};
  Messages messages;
  ASSERT_EQ(one.merge(others, false), 0);
  EXPECT_EQ(messages.take(), 2092);
  ASSERT_EQ(one.numberOfContinuousFields(), 2);
  EXPECT_THAT(one.getDiscreteFields()[0]->getDiscrStatistics()->frequencies, ElementsAre(40, 60, 10));
  const QRVContinuousStatistics &size = *one.getContinuousFields()[0]->getContStatistics();
  const QRVContinuousStatistics &amount = *one.getContinuousFields()[1]->getContStatistics();
  EXPECT_EQ(size.getValuesSum(), 24.5);
  EXPECT_EQ(size.getSumOfFrequencies(), 5);
  EXPECT_THAT(amount.getListedFrequencies(), ElementsAre(0, 5, 5, 0));

  const std::string before = saved(one);  // all was counted in the first pass
  EXPECT_EQ(one.mergeWith(&other, true), 0);
  EXPECT_EQ(saved(one), before);
}

TEST(FieldsStatistics, MergesFieldsByNameWhenTheirOrderDiffers) {
  QRVFieldsStatistics one = loaded("\n2\n0\n\n" + cvColor + cvSize),
                      other = loaded("\n2\n0\n\n" + cvSize + cvColor);
  ASSERT_EQ(one.mergeWith(&other, false), 0);
  EXPECT_THAT(one.getDiscreteFields()[1]->getDiscrStatistics()->frequencies, ElementsAre(2, 6));
}

TEST(FieldsStatistics, TurnsAFieldContinuousThatGetsTooManyValues) {
  QRVNumericField size("SIZE");
  QRVFieldsStatistics one({}, {&size}), other = loaded("\n1\n0\n\n" + cvSize);
  size.setMaxNbOfDiscreteValues(2);
  ASSERT_EQ(one.mergeWith(&other, false), 0);
  EXPECT_THAT(one.getDiscreteFields(), ElementsAre(&size));
  size.setMaxNbOfDiscreteValues(1);
  ASSERT_EQ(one.mergeWith(&other, false), 0);
  EXPECT_THAT(one.getContinuousFields(), ElementsAre(&size));
  EXPECT_EQ(size.getContStatistics()->getValuesSum(), 2 * 22.5);
}

TEST(FieldsStatistics, CopiesItselfIntoFieldsByName) {
  QRVFieldsStatistics statistics = loaded("\n3\n1\n 0\n" + cvColor + cvSize + cvAmount);
  QRVNumericField amount("AMOUNT"), size("SIZE", QRV_CONTINUOUS);
  QRVCategoricalField color("COLOR");
  ASSERT_EQ(statistics.updateFields({&size, &color, &amount}), 0);
  EXPECT_EQ(amount.getFieldType(), QRV_CONTINUOUS);
  EXPECT_EQ(amount.getContStatistics()->getValuesSum(), 51);
  EXPECT_FALSE(amount.getContStatistics()->freqInFirstPass());
  EXPECT_EQ(size.getContStatistics()->getValuesSum(), 22.5);
  EXPECT_THAT(color.getAllStringValues(), ElementsAre("A", " B ", ""));
  EXPECT_EQ(color.getDiscrStatistics()->getFrequency(1), 30);
  EXPECT_THAT(saved(statistics), testing::StartsWith("\n3\n2\n 0 1\n"));
}

TEST(FieldsStatistics, RefusesWhatDoesNotMatch) {
  Messages messages;
  const auto refusal = [&](short rc) {
    const int32_t message = messages.take();
    return rc < 0 ? message : -message;
  };
  QRVFieldsStatistics unset, none = loaded(""), color = loaded("\n1\n0\n\n" + cvColor),
                             size = loaded("\n1\n0\n\n" + cvSize), amount = loaded("\n1\n1\n 1\n" + cvAmount);
  EXPECT_EQ(refusal(unset.mergeWith(&color, false)), 2057);
  EXPECT_EQ(refusal(unset.merge({}, false)), 2057);
  EXPECT_EQ(refusal(unset.updateFields({})), 2057);
  EXPECT_EQ(refusal(color.mergeWith(&none, false)), 2058);
  EXPECT_EQ(refusal(color.mergeWith(&none, true)), 0);
  EXPECT_EQ(refusal(amount.mergeWith(&none, false)), 2059);
  EXPECT_EQ(refusal(color.mergeWith(&size, false)), 2060);

  QRVCategoricalField text("AMOUNT");
  QRVNumericField number("COLOR", QRV_CONTINUOUS);
  EXPECT_EQ(refusal(none.updateFields({&text})), -2093);  // it goes on
  EXPECT_EQ(refusal(amount.updateFields({&text})), 2094);
  EXPECT_EQ(refusal(color.updateFields({&number})), 2095);
  EXPECT_EQ(refusal(color.updateFields({&text})), 2096);
  EXPECT_EQ(refusal(QRVFieldsStatistics::exceptionMessageMPI(1, 2)), 2185);
  EXPECT_EQ(color.gatherMergeStatsFromSlaves(0, 1, 2), -2);
  EXPECT_FALSE(QRVFieldsStatistics::gatherMergeOtherStats(0, 1, 2));
}
