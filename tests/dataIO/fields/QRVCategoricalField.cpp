/*
 * Drives single categorical fields by hand: a test sets a value, asks for its index, counts it or
 * writes it out. The index links the parts. Without a given range, values are numbered in the
 * order in which their indexes are asked for; setValueRange fixes the list instead, and
 * frequencies and descriptions follow the same numbering. Missing and unknown values have special
 * indexes. Where values are counted one by one, the statistics are initialised before the first
 * update.
 */
#include "QRVCategoricalField.h"

#include "QRVDNameMapping.h"
#include "dataIO/records.h"

using testing::ElementsAre;
using testing::IsEmpty;

TEST(CategoricalField, KnowsMissingValuesAndReplacesThem) {
  QRVCategoricalField field("JOB");
  field.setValue("baker");
  EXPECT_EQ(field.getIndexValue(), 0);
  // A blank text is missing for setValue, whereas setStringValue takes even the empty text as a
  // value, which then gets the next index.
  field.setValue("  ");
  EXPECT_EQ(field.getIndexValue(), QRVField::MissingValue);
  field.setStringValue("");  // from a table, where only NULL is missing
  EXPECT_EQ(field.getIndexValue(), 1);
  field.setMissing();
  EXPECT_FALSE(field.isValidValue());
  field.setReplacementOfMissingValues("none");
  // With a replacement at hand, setMissing leaves a valid value behind.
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
  // The values c, d and c find both places taken, but only the first of them raises the message.
  // The total of 7 is 2 + 1 in range, 3 out of range and 1 missing.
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
  // The value b keeps its 2, x starts at 0, and the count of a is dropped. As a given range is
  // closed, a is unknown afterwards.
  EXPECT_THAT(field.getDiscrStatistics()->frequencies, ElementsAre(0, 2));
  EXPECT_EQ(field.getIndexValue(), 1);
  field.setValue("a");
  EXPECT_EQ(field.getIndexValue(), QRVField::UnknownValue);
}

// A column with one value has it at index 0, whatever the order of the name mapping.
TEST(CategoricalField, DescribesItsValuesByTheNameMapping) {
  // M stands here twice and D has no description: the later row wins for M, and D has to describe
  // itself.
  auto names = std::make_unique<Records>(
      std::vector<std::vector<Records::Value>>{{"S", "single"}, {"M", "married"}, {"M", "wed"}, {"D", {}}});
  names->add<QRVCategoricalField>("CODE", QRV_CATEGORICAL);
  names->add<QRVCategoricalField>("NAME", QRV_CATEGORICAL);
  // Starts as a failure, so that the 0 below must come from the constructor.
  short rc = -1;
  const QRVDNameMapping mapping(rc, std::move(names), "CODE", "NAME");
  ASSERT_EQ(rc, 0);
  // The records were moved into the mapping, so their columns are reached through getSource.
  EXPECT_EQ(&mapping.getValueField(), mapping.getSource().findField("CODE"));
  EXPECT_EQ(&mapping.getDescriptionField(), mapping.getSource().findField("NAME"));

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
  // One description for two values is enough to make a full list, in which M stands in for its
  // own.
  EXPECT_THAT(field.getAllDescriptionsOnly(), ElementsAre("single", "M"));
  EXPECT_EQ(field.getDescriptionOfIndex(0), "single");
  EXPECT_EQ(field.getDescriptionOfIndex(1), "M");
  EXPECT_EQ(field.getDescriptionOfIndex(2), std::nullopt);
}

TEST(CategoricalField, FitsItsValuesToItsWidth) {
  QRVCategoricalField field("JOB", 4, QRV_CATEGORICAL);
  const auto put = [&field] {
    // The marks show that nothing is written behind the field's width.
    std::string place = "#########";
    EXPECT_EQ(field.putValue(place, true), field.getFieldWidth());
    return place;
  };
  // A long text given to setValue is cut to the four places. Given to setStringValue, it is
  // written as blanks rather than in part.
  field.setValue("painter");
  EXPECT_EQ(put(), "pain#####");
  field.setStringValue("painter");
  EXPECT_EQ(put(), "    #####");
  // The text sets the width to 6, its last blank included, although the value itself loses that
  // blank.
  field.setValueN("baker ", true);
  EXPECT_EQ(field.getValue(), "baker");
  EXPECT_EQ(put(), "baker ###");
  field.setReplacementOfMissingValues("none");
  // Unlike setMissing, this does not bring in the replacement, so six blanks are written.
  field.setValidity(false);
  EXPECT_EQ(put(), "      ###");
}

TEST(CategoricalField, FindsAValueAgainByItsStableIndex) {
  QRVCategoricalField field("JOB");
  std::vector<int32_t> kept;
  for (const char *value : {"a", "", "b", "a"}) {
    field.setValue(value);
    kept.push_back(field.getStableIndex());
  }
  EXPECT_THAT(kept, ElementsAre(0, QRVField::MissingValue, 1, 0));
  // Stable indexes are a numbering of their own; asking for them adds nothing to the field's
  // values.
  EXPECT_EQ(field.getNbValues(), 0);

  const auto indexes = [&] {
    std::vector<long> all;
    for (const int32_t stableIndex : {1, -2, 0, 1, 7}) {
      field.setValueByStableIndex(stableIndex);
      all.push_back(field.getIndexValue());
    }
    return all;
  };
  // Stable index 1 means b, which is asked for first and so gets index 0, while a gets 1. The 7
  // was never given out and ends as -2.
  EXPECT_THAT(indexes(), ElementsAre(0, -2, 1, 0, -2));
  field.setValueRange({"a"});
  // The new range has a only, so b is unknown (-1), yet its stable index still leads to its text.
  EXPECT_THAT(indexes(), ElementsAre(-1, -2, 0, -1, -2));
  field.setValueByStableIndex(1);
  EXPECT_EQ(field.getStringValueStable(), "b");
}

TEST(CategoricalField, GoesBetweenValuesAndIndexes) {
  QRVCategoricalField field("JOB");
  field.setValueRange({"a", "7"});
  field.setDescriptions({"artist"});
  field.setValueByIndex(1);
  EXPECT_EQ(field.getValue(), "7");
  EXPECT_EQ(field.getRealValue(), 7);
  EXPECT_EQ(field.getStringWithIndex(0), "a");
  field.setValueByIndex(2);
  EXPECT_FALSE(field.isValidValue());
  EXPECT_EQ(field.getStringWithIndex(2), std::nullopt);
  EXPECT_EQ(field.getDescriptionOfValue("a"), "artist");
  EXPECT_EQ(field.getDescriptionOfValue("z"), "z");
  EXPECT_EQ(field.getIndexValue(*QRVNumericField::constant(7)), 1);
  EXPECT_EQ(field.getIndexValue(QRVCategoricalField("NO VALUE")), QRVField::MissingValue);

  EXPECT_EQ(field.getRangeIndexValue("z"), QRVField::UnknownValue);
  EXPECT_TRUE(field.valueRangeIsClosed());
  field.openValueRange();
  // Even in an open range this call only looks the value up. It is getRangeIndexValue that adds z,
  // at index 2.
  EXPECT_EQ(field.getIndexValue(*QRVCategoricalField::constant("z")), QRVField::UnknownValue);
  EXPECT_EQ(field.getRangeIndexValue("z"), 2);
  // The real values are the indexes here, even for "7", which could be read as a number.
  EXPECT_THAT(field.getAllRealValues(), ElementsAre(0, 1, 2));
}

TEST(CategoricalField, MergesFrequenciesUpToItsMaximum) {
  Messages messages;
  QRVCategoricalField field("JOB"), other("JOB");
  field.setValueRange({"a"});
  field.setMaxNbOfDiscreteValues(2);
  ASSERT_EQ(field.setStatistics({1}, 0, 1), 0);
  other.setValueRange({"b", "c", "a", "d"});
  ASSERT_EQ(other.setStatistics({2, 4, 8, 16}, 32, 100), 0);

  EXPECT_EQ(field.mergeWith(other), 0);
  EXPECT_EQ(messages.take(), 2700);
  EXPECT_FALSE(field.hasCompleteStatistics());
  // The frequency of a becomes 1 + 8, and b takes the last free place with 2. The values c and d
  // find none, so 4 + 16 join the 32 already out of range. The 38 missing are 100 - 30 - 32.
  EXPECT_THAT(field.getDiscrStatistics()->frequencies, ElementsAre(9, 2));
  EXPECT_EQ(field.getDiscrStatistics()->outOfRange, 52);
  EXPECT_EQ(field.getDiscrStatistics()->missing(), 38);

  // The value that was one too many has no frequency of its own.
  EXPECT_EQ(field.setStatistics({1, 2, 4}, 8, 20), 0);
  EXPECT_THAT(field.getDiscrStatistics()->frequencies, ElementsAre(1, 2));
  // The third frequency, 4, is added to the 8 that were given as out of range.
  EXPECT_EQ(field.getDiscrStatistics()->outOfRange, 12);

  // Names are compared with their case, so "job" is another field and is refused.
  EXPECT_LT(field.mergeWith(QRVCategoricalField("job")), 0);
  EXPECT_EQ(messages.take(), 2060);
}

TEST(CategoricalField, HasOnlyDiscreteStatistics) {
  QRVCategoricalField field("JOB");
  field.initStatistics();
  for (const char *value : {"a", "b", "a"}) {
    field.setValue(value);
    field.updateStatistics();
  }
  field.completeStatistics();
  EXPECT_THAT(field.getDiscrStatistics()->frequencies, ElementsAre(2, 1));
}

TEST(CategoricalField, ThatIsOnlyWrittenTellsOfNoColumn) {
  const QRVCategoricalField field("JOB", 12, QRV_CATEGORICAL);
  const QRVFieldDescr &descr = *field.getFieldDescr();
  EXPECT_EQ(descr.fieldDescrType(), QRVFieldDescr::OUTPUT);
  EXPECT_EQ(descr.getNullInd(), '0');
  // Joining the four texts shows in one comparison that each of them is empty.
  EXPECT_EQ(descr.getName() + descr.getType() + descr.getUdtSchema() + descr.getUdt(), "");
  EXPECT_FALSE(descr.getFCType() || descr.getFSqlType() || descr.getLength() || descr.getScale());
}
