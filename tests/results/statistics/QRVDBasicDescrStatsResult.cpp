/*
 * The statistics that the kinds of results have in common are counted, written as XML, given
 * quantiles and matched with the fields of new data. Most tests begin with giveFields, which hands
 * the fixture's COLOR, CHILDREN and HOUR to the result together with their statistics; before
 * that, counting and matching are refused with 2116. The result works on the fixture's own field
 * objects, so a value or a reset made on color takes effect inside the result. Matching goes the
 * other way and fills fields that know little more than their name.
 */
#include "QRVDDescrStatsQuantResult.h"
#include "results/customers.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

namespace {

using Statistics = QRVDBasicDescrStatsResult;

class StatisticsTest : public Customers {
protected:
  QRVDDescrStatsQuantResult result;
};

TEST_F(StatisticsTest, CountsRecordsInPartitionsThatItMakesOnTheWay) {
  EXPECT_EQ(refusal(result.updateStatsWithCreate("early", 0)), 2116);
  giveFields(result);
  color.setValue("blue");
  children.setMissing();
  hour.setValue(7);
  EXPECT_EQ(result.updateStatsWithCreate("early", 0), 0);
  hour.setValue(20);
  // Partition 0 exists by now, so the name "other" has no effect and the record is added to
  // "early".
  EXPECT_EQ(result.updateStatsWithCreate("other", 0), 0);
  // A new partition can only come next in order: with one partition, index 2 would leave a gap.
  // updateStatistics creates none, so it takes index 0 alone.
  EXPECT_EQ(refusal(result.updateStatsWithCreate("late", 2)), 2162);
  EXPECT_EQ(refusal(result.updateStatistics(1)), 2027);
  EXPECT_EQ(refusal(result.updateStatistics(-1)), 2027);
  result.completeStatistics();

  ASSERT_EQ(result.getPartitions().size(), 1);
  const QRVDPartition &partition = *result.getPartitions()[0];
  EXPECT_EQ(partition.name, "early");
  EXPECT_EQ(partition.getFrequency(), 2);
  EXPECT_THAT(partition.discreteStatistics[0].frequencies, ElementsAre(0, 2));
  EXPECT_EQ(partition.discreteStatistics[1].missing(), 2);
  // HOUR has buckets of six hours: 7 falls into the second and 20 into the fourth.
  EXPECT_THAT(partition.continuousStatistics[0].getListedFrequencies(), ElementsAre(0, 1, 0, 1));
  EXPECT_TRUE(partition.discreteStatistics[0].complete && partition.continuousStatistics[0].isComplete());

  // The total still comes from the fields' own statistics, not from the two records counted above.
  EXPECT_EQ(result.getTotalFrequency(), 10);
  // The head, COLOR, CHILDREN, HOUR.
  EXPECT_EQ(result.getResultSize(), 111 + 63 + 71 + 409);
  result.resetMembers();
  EXPECT_TRUE(result.getPartitions().empty() && result.getFields().empty());
}

TEST_F(StatisticsTest, WithoutAModelItWritesOnlyItsStatistics) {
  short rc;
  // The missing file name is reported, yet the result stays usable for writing to streams and
  // buffers.
  Statistics bare(rc, "BARE", "");
  EXPECT_EQ(refusal(rc), 2024);
  giveFields(bare);
  EXPECT_THAT(documentOf(bare), testing::StartsWith("<ModelStats>"));
  std::string buffer;
  EXPECT_EQ(bare.saveToBuffer(buffer), 0);
  EXPECT_THAT(buffer, testing::AllOf(testing::StartsWith("\n<ModelStats>"), HasSubstr("</ModelStats>")));
  EXPECT_EQ(documentOf(result, -2), "");
  EXPECT_EQ(result.loadResults(QRVDMemData{"<PMML/>"}, nullptr), -2);

  EXPECT_EQ(bare.saveModelXML(file), 0);
  EXPECT_THAT(contentOf(file),
              HasSubstr("</DataDictionary>\n <BivariateStats modelName=\"BARE\">\n  <MiningSchema>"));
  EXPECT_THAT(contentOf(file), HasSubstr("standardDeviation=\"6.18033\""));
  EXPECT_EQ(refusal(bare.saveModelXML(folder / "no/file")), 0);
  const std::string saved = contentOf(file);
  // This empties the statistics of COLOR, which the result shares, and makes them incomplete. The
  // save must notice that before it touches the file.
  color.initDiscrStatistics();
  EXPECT_EQ(refusal(bare.saveModelXML(file)), 2025);
  EXPECT_EQ(contentOf(file), saved);

  std::ostringstream lines;
  // A line holds the total, the missing records and then as many frequencies as asked for. With
  // three asked for, {5, 2} is filled up to "5 2 0", and empty statistics give zeros.
  const QRVDiscreteStatistics counted = {{5, 2}, 1, 9}, empty;
  Statistics::saveDiscrFieldXML(lines, 3, std::vector{&counted, &empty});
  EXPECT_EQ(lines.str(), "9 1 5 2 0 \n0 0 0 0 0 \n");
}

TEST_F(StatisticsTest, APartitionIsWrittenWithTheStatisticsThatItHas) {
  giveFields(result);
  QRVDBasicPartition partition = early();
  // CHILDREN is the last discrete field. The partition now has fewer statistics than the result
  // has fields, so the writer must stop at what the partition has.
  partition.discreteStatistics.pop_back();
  std::ostringstream text;
  QRVUXMLostream out(text);
  result.savePartitionXML(out, partition);
  EXPECT_THAT(text.str(), testing::AllOf(HasSubstr("COLOR"), Not(HasSubstr("CHILDREN")), HasSubstr("HOUR")));
}

TEST_F(StatisticsTest, TakesOnlyQuantilesThatCanBeRight) {
  giveFields(result);
  // Each entry names a field, levels and values. HOUR runs from 5 to 23, so 4.5 is too low and 24
  // too high. Levels must rise, as 50 twice shows, but values may repeat, as 5 and 5 do. "^$"
  // expects no message.
  const std::pair<QRVDQuantileResult, const char *> cases[] = {
      {{""}, "2151"},
      {{"HOUR", {-1.5}}, "2152.*level -1$"},
      {{"HOUR", {0, 50, 50}}, "2153"},
      {{"HOUR", {0, 50}, {5}}, "2154"},
      {{"HOUR", {0, 50}, {7, 6.123456789}}, "2155.* 6.12346 follows 7"},
      {{"HOUR", {0}, {4.5}}, "2156"},
      {{"HOUR", {0}, {24}}, "2157"},
      {{"HOUR", {}, {}, {4}, {24}}, "2158"},
      {{"HOUR", {}, {}, {5}, {24}}, "2159"},
      {{"HOUR", {0, 50, 100}, {5, 5, 23}}, "^$"},
      {{"CHILDREN", {0}, {100}}, "^$"},
      {{"HOUR"}, "2160"},
  };
  for (const auto &[quantiles, expected] : cases) {
    result.addQuantileResult(quantiles);
    EXPECT_THAT(messageText(), testing::ContainsRegex(expected));
  }
  // Just the two entries that raised no message are kept.
  EXPECT_EQ(result.getQuantileResults().size(), 2);
  result.removeQuantileResult("HOUR");
  EXPECT_EQ(result.getQuantileResult("HOUR"), nullptr);
  EXPECT_THAT(result.getQuantileResult("CHILDREN")->values, ElementsAre(100));

  EXPECT_EQ(refusal(result.setBivarStatsField("NONE")), 2161);
  EXPECT_EQ(refusal(QRVDQuantileResult{"HOUR"}.checkParameters(nullptr)), 2150);
  color.initDiscrStatistics();
  EXPECT_EQ(refusal(result.addQuantileResult({"HOUR"})), 2026);
}

// ---- The fields of new data -------------------------------------------------------------------------------

class MatchingTest : public StatisticsTest {
protected:
  QRVCategoricalField newColor{"COLOR"}, other{"OTHER"};
  QRVNumericField newChildren{"CHILDREN"}, newHour{"HOUR"};
  // Filled anew by each check; after a failure it may hold the fields that were matched until
  // then.
  Statistics::MatchedFields matched;
};

TEST_F(MatchingTest, NewFieldsAdoptValuesBucketsAndCounts) {
  giveFields(result);
  // OTHER is unknown to the result and raises a message, but the fields behind it in the list are
  // still matched.
  EXPECT_EQ(refusal(result.checkFieldsForStatistic({&other, &newHour, &newChildren, &newColor})), 2118);
  EXPECT_EQ(newChildren.getFieldType(), QRV_DISCRETE_NUMERIC);
  // The values come in the order of the stored field, which is not sorted, so that the indexes of
  // old and new data agree.
  EXPECT_THAT(newChildren.getAllRealValues(), ElementsAre(0, 2.5, 1));
  EXPECT_THAT(newColor.getDiscrStatistics()->frequencies, ElementsAre(6, 3));
  EXPECT_THAT(newHour.getContStatistics()->getListedFrequencies(), ElementsAre(1, 2, 3, 2));
  // The adopted values are the whole range: a further one gets no index of its own.
  newColor.setValue("green");
  EXPECT_EQ(newColor.getIndexValue(), QRVField::UnknownValue);
}

TEST_F(MatchingTest, AnApplicationNeedsTheActiveFields) {
  const auto check = [&](const std::vector<QRVField *> &fields) {
    // Here -2 is a failure and 1 a warning after which the fields can be used. The message number
    // tells the cases apart.
    const short rc = result.checkFieldsForApplication(fields, matched, Statistics::ADOPT_WITHOUT_COUNTS);
    return std::pair<int, int>(rc, message());
  };
  EXPECT_EQ(check({}), std::pair(-2, 2116));
  giveFields(result);
  EXPECT_EQ(check({&newHour, &newColor}), std::pair(0, 0));
  EXPECT_THAT(matched.discrete, ElementsAre(&newColor));
  EXPECT_THAT(matched.continuous, ElementsAre(&newHour));
  // Without counts the field gets the four buckets but no records in them.
  EXPECT_THAT(newHour.getContStatistics()->getListedFrequencies(), ElementsAre(0, 0, 0, 0));
  EXPECT_EQ(newColor.getNbValues(), 2);
  EXPECT_EQ(newColor.getDiscrStatistics(), nullptr);

  QRVNumericField numberedColor("COLOR");
  EXPECT_EQ(check({&newColor, &newHour, &newChildren}), std::pair(1, 2118));
  EXPECT_EQ(check({&newColor, &newHour, &numberedColor}), std::pair(1, 2216));
  EXPECT_EQ(check({&newColor, &other}), std::pair(-2, 2120));
  // A numeric COLOR cannot stand for the categorical one, so this fails. Two lines above it was
  // merely a second field of a name already matched, hence a warning.
  EXPECT_EQ(check({&numberedColor, &newHour}), std::pair(-2, 2117));
  EXPECT_TRUE(matched.discrete.empty() && matched.continuous.size() == 1);
  // As a predicted field HOUR is no longer an input, and passing it is worth a warning.
  result.setFieldIndicator("HOUR", QRV_PREDICTED);
  EXPECT_EQ(check({&newColor, &newHour}), std::pair(1, 2119));
}

TEST_F(MatchingTest, ThePredictedFieldIsCheckedByItself) {
  giveFields(result);
  EXPECT_EQ(refusal(result.checkPredictedField(newColor, Statistics::ADOPT_ALL)), 2125);
  result.setFieldIndicator("COLOR", QRV_PREDICTED_CLASS);
  result.setFieldIndicator("HOUR", QRV_PREDICTED);
  // ADOPT_NOTHING checks the field and leaves it as it is, without values.
  EXPECT_EQ(result.checkPredictedField(newColor, Statistics::ADOPT_NOTHING), 0);
  EXPECT_EQ(newColor.getNbValues(), 0);
  EXPECT_EQ(result.checkPredictedField(newHour, Statistics::ADOPT_ALL), 0);
  EXPECT_EQ(newHour.getContStatistics()->getMaximum(), 23);

  const QRVNumericField withoutStatistics("HOUR", QRV_CONTINUOUS);
  EXPECT_EQ(refusal(Statistics::checkTypeAndSetContStats(newHour, withoutStatistics, Statistics::ADOPT_ALL)),
            2109);
}

}  // namespace
