#include "QRVCategoricalField.h"

#include "QRVDNameMapping.h"
#include "dataIO/records.h"

using testing::ElementsAre;
using testing::IsEmpty;

TEST(CategoricalField, KnowsMissingValuesAndReplacesThem) {
  QRVCategoricalField field("JOB");
  field.setValue("baker");
  EXPECT_EQ(field.getIndexValue(), 0);
  field.setValue("  ");
  EXPECT_EQ(field.getIndexValue(), QRVField::MissingValue);
  field.setStringValue("");  // from a table, where only NULL is missing
  EXPECT_EQ(field.getIndexValue(), 1);
  field.setMissing();
  EXPECT_FALSE(field.isValidValue());
  field.setReplacementOfMissingValues("none");
  field.setMissing();
  EXPECT_TRUE(field.isValidValue());
  EXPECT_EQ(field.getStringValue(), "none");
}

TEST(CategoricalField, CountsValuesBeyondItsMaximumAsOutOfRange) {
  Messages messages;
  QRVCategoricalField field("JOB");
  field.setMaxNbOfDiscreteValues(2);
  field.initDiscrStatistics();
  std::vector<int32_t> raised;
  for (const char *value : {"a", "b", "c", "a", "d", "c", ""}) {
    field.setValue(value);
    EXPECT_FALSE(field.updateDiscrStatistics());
    if (const int32_t number = messages.take()) raised.push_back(number);
  }
  EXPECT_THAT(raised, ElementsAre(2700));
  EXPECT_THAT(field.getAllStringValues(), ElementsAre("a", "b"));
  const QRVDiscreteStatistics &statistics = *field.getDiscrStatistics();
  EXPECT_THAT(statistics.frequencies, ElementsAre(2, 1));
  EXPECT_EQ(statistics.outOfRange, 3);
  EXPECT_EQ(statistics.missing(), 1);
  EXPECT_EQ(statistics.totalFrequency, 7);
}

TEST(CategoricalField, KeepsTheFrequenciesOfValuesInItsNewRange) {
  QRVCategoricalField field("JOB");
  field.initDiscrStatistics();
  for (const char *value : {"a", "b", "b"}) {
    field.setValue(value);
    field.updateDiscrStatistics();
  }
  field.setValueRange({"x", "b"});
  EXPECT_THAT(field.getDiscrStatistics()->frequencies, ElementsAre(0, 2));
  EXPECT_EQ(field.getIndexValue(), 1);
  field.setValue("a");
  EXPECT_EQ(field.getIndexValue(), QRVField::UnknownValue);
}

// A column with one value has it at index 0, whatever the order of the name mapping.
TEST(CategoricalField, DescribesItsValuesByTheNameMapping) {
  auto names = std::make_unique<Records>(
      std::vector<std::vector<Records::Value>>{{"S", "single"}, {"M", "married"}, {"M", "wed"}, {"D", {}}});
  names->add<QRVCategoricalField>("CODE", QRV_CATEGORICAL);
  names->add<QRVCategoricalField>("NAME", QRV_CATEGORICAL);
  short rc = -1;
  const QRVDNameMapping mapping(rc, std::move(names), "CODE", "NAME");
  ASSERT_EQ(rc, 0);

  QRVCategoricalField field("STATUS");
  EXPECT_THAT(field.getAllDescriptionsOnly(), IsEmpty());
  field.setNameMapping(&mapping);
  field.setValue("M");
  EXPECT_EQ(field.getIndexValue(), 0);
  EXPECT_THAT(field.getAllDescriptions(), ElementsAre("wed"));
  field.setValue("D");
  EXPECT_EQ(field.getIndexValue(), 1);
  EXPECT_THAT(field.getAllDescriptions(), ElementsAre("wed", "D"));
}

TEST(CategoricalField, KeepsTheDescriptionsThatItIsGiven) {
  QRVCategoricalField field("STATUS");
  field.setValueRange({"S", "M"});
  EXPECT_THAT(field.getAllDescriptionsOnly(), IsEmpty());
  EXPECT_THAT(field.getAllDescriptions(), ElementsAre("S", "M"));
  field.setDescriptions({"single"});
  EXPECT_THAT(field.getAllDescriptionsOnly(), ElementsAre("single", "M"));
  EXPECT_EQ(field.getDescriptionOfIndex(0), "single");
  EXPECT_EQ(field.getDescriptionOfIndex(1), "M");
  EXPECT_EQ(field.getDescriptionOfIndex(2), std::nullopt);
}
