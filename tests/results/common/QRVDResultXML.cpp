/*
 * Reads PMML text into a result in the order header, settings, then dictionary with schema and
 * statistics, and last a partition. One large model serves as the correct input; the failure cases
 * each change a single piece of it and compare the status and the messages raised. Later sections
 * depend on earlier ones: the schema picks fields of the dictionary, and the statistics are
 * matched to those fields and their values. The last tests call the statistics functions directly
 * on small documents.
 */
#include "QRVDBasicDescrStatsResult.h"
#include "QRVDDictionaryXML.h"
#include "QRVDReadXML.h"
#include "QRVDStatisticsXML.h"
#include "messaging/raised.h"
#include "results/pmml.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

// Holds many special cases at once: a wrong numberOfFields, a value given twice, missing and
// invalid values, a field that the schema does not use, statistics with and without a field name,
// and an Extension with a second, empty model that must not replace the first.
const std::string model = R"(<PMML version="2.0">
<Header><Application name="VYK HRX Veldrin" version="7.5"/></Header>
<MiningBuildTask><Extension>&lt;DataMining/></Extension></MiningBuildTask>
<DataDictionary numberOfFields="99">
 <DataField name="JOB" displayName="Job" optype="categorical">
  <Value value="c" displayValue="clerk"/><Value value="?" property="missing"/><Value value="n"/><Value value="c"/>
  <Value value="s" displayValue="smith"/></DataField>
 <DataField name="UNUSED" optype="continuous"/>
 <DataField name="MONTH" optype="continuous" isCyclic="1"><Value value="3"/><Value value="1"/><Value value="2"/></DataField>
 <DataField name="HOUR" optype="continuous" isCyclic="1"><Interval rightMargin="24"/></DataField>
 <DataField name="CAR" optype="categorical"><Value value="none" property="invalid"/></DataField>
</DataDictionary>
<AnyModel>
 <MiningSchema>
  <MiningField name="HOUR" outliers="asExtremeValues" lowValue="-5"/>
  <MiningField name="MONTH" usageType="Active" outliers="asMissingValues" lowValue="1" highValue="2.5"/>
  <MiningField name="JOB" usageType="predicted" missingValueReplacement="n"/>
  <MiningField name="CAR" usageType="group"/>
 </MiningSchema>
 <ModelStats><Extension/>
  <UnivariateStats><Counts totalFreq="10" missingFreq="1"/><NumericInfo minimum="-5" maximum="23"/>
   <ContStats totalValuesSum="90"><Interval closure="o" rightMargin="0"/><Interval closure="o" leftMargin="0" rightMargin="10"/>
    <Interval closure="o" leftMargin="10"/><Array>1 3 5</Array><Array>-5 15 80</Array><Array>25 90 1400</Array></ContStats></UnivariateStats>
  <UnivariateStats field="MONTH"><DiscrStats><Array>2.0 3</Array><Array n="2">4 6</Array></DiscrStats></UnivariateStats>
  <UnivariateStats><Counts totalFreq="10" invalidFreq="1" missingFreq="2"/><DiscrStats><Array>3 4</Array></DiscrStats></UnivariateStats>
  <UnivariateStats field="CAR"><DiscrStats><Array>van "sports car"</Array><Array>1 2</Array></DiscrStats></UnivariateStats>
 </ModelStats>
 <Partition name="P">
  <PartitionFieldStats field="JOB"><Array>1 2</Array></PartitionFieldStats>
  <PartitionFieldStats field="HOUR"><Counts totalFreq="3"/><Array>0 2</Array><Array>0 7</Array></PartitionFieldStats>
  <PartitionFieldStats field="MONTH"><Counts totalFreq="3" missingFreq="1"/><Array>2</Array></PartitionFieldStats>
 </Partition>
 <Extension><AnyModel><MiningSchema/><ModelStats/></AnyModel></Extension>
</AnyModel></PMML>)";

class ResultReader : public RaisingTest {
protected:
  // Each step needs the one before it, so a negative status ends the reading at once.
  short read(const std::string &text) {
    const QRVDOMDocument document = parsed(text);
    short rc = result.readPMMLHeader(document, qrvFindSection(document, "Header"));
    if (rc < 0) return rc;
    // This status is kept apart because it is the one returned on success. A positive status of
    // the header is dropped, so a 1 in the tests below comes from the settings.
    const short settingsRc = result.readSettings(document, qrvFindSection(document, "MiningBuildTask"));
    if (settingsRc < 0) return settingsRc;
    rc = result.readDataDictionaryMiningSchemaModelStats(document);
    if (rc >= 0) rc = result.readPartitionXML(document, qrvFindSection(document, "Partition"), partition);
    return rc < 0 ? rc : settingsRc;
  }
  const QRVField &field(const char *name) { return *result.findFieldByName(name); }
  // The cast is unchecked, so the name must belong to a numeric field. As with field(), the name
  // must exist, since the pointer found is dereferenced at once.
  const QRVNumericField &number(const char *name) {
    return static_cast<const QRVNumericField &>(field(name));
  }

  QRVDBasicDescrStatsResult result;
  QRVDBasicPartition partition;
};

}  // namespace

// The discrete fields come first and the continuous ones after them, each in the order of the
// schema. HOUR is the first MiningField and still ends up last, while MONTH counts as discrete
// although its optype is continuous.
TEST_F(ResultReader, TheSchemaChoosesAndOrdersTheFieldsOfTheDictionary) {
  ASSERT_EQ(read(model), 0);
  EXPECT_THAT(raised(), ElementsAre());
  EXPECT_TRUE(result.isInitialized());
  std::vector<std::string> fields;
  for (const auto &[field, usage] : result.getFields())
    fields.push_back(field->getDisplayName().c_str() + std::to_string(usage));
  // The number is the usage. HOUR, without a usageType, has 0, but MONTH, where the word is
  // spelled Active, gets -1.
  EXPECT_THAT(fields, ElementsAre("MONTH-1", "Job-2", "CAR-3", "HOUR0"));
  // The missing value ? is left out and the second c adds nothing. A value without a displayValue,
  // such as n, is its own description.
  EXPECT_THAT(field("JOB").getAllStringValues(), ElementsAre("c", "n", "s"));
  EXPECT_THAT(field("JOB").getAllDescriptions(), ElementsAre("clerk", "n", "smith"));
  EXPECT_EQ(field("JOB").getReplacementOfMissingValues(), "n");
  // The dictionary gives CAR only an invalid value, so its two values come from the array in its
  // statistics, where quotes hold "sports car" together.
  EXPECT_THAT(field("CAR").getAllStringValues(), ElementsAre("van", "sports car"));
  // The cycle of MONTH runs from its smallest value 1 to its largest 3, which makes a length of 2,
  // although the values are listed as 3, 1, 2.
  EXPECT_EQ(std::pair(number("MONTH").getCycleBegin(), number("MONTH").getCycleLength()), std::pair(1., 2.));
  // The schema asks for asMissingValues, but this discrete field does not take it over; its limits
  // are kept all the same.
  EXPECT_EQ(number("MONTH").getOutlierTreatment(), QRV_AS_IS);
  EXPECT_EQ(number("HOUR").getCycleLength(), 24);
  EXPECT_EQ(number("MONTH").getOutlierLimits(), std::pair(1., 2.5));
  EXPECT_FALSE(number("HOUR").hasLimits());  // for a single one is none
  EXPECT_EQ(result.getOutlierTreatment(), QRV_AS_EXTREME);
  EXPECT_EQ(QRVDResult::cvtFieldUsageType("predicted", "class"), QRV_PREDICTED_CLASS);
}

TEST_F(ResultReader, EachSectionLeavesWhatTheOnesBeforeItHaveTold) {
  ASSERT_EQ(read(model), 0);
  EXPECT_EQ(result.getVersionNumber(), 7.5);
  EXPECT_EQ(result.getPMMLVersion(), 2);
  EXPECT_EQ(result.getMiningSettings(), "<DataMining/>");
  // Another application is no error: the status is 1 instead of 0 and the result is marked as not
  // its own.
  ASSERT_EQ(read(replaced(model, "VYK HRX Veldrin", "Other")), 1);
  EXPECT_FALSE(result.isOwnModel());
}

TEST_F(ResultReader, StatisticsFindTheirFieldsAndValues) {
  ASSERT_EQ(read(model), 0);
  // Frequencies follow the dictionary's order 3, 1, 2, not that of the array. The array gives 4
  // for 2.0 and 6 for 3, and 1 is not mentioned, hence 6, 0, 4.
  EXPECT_THAT(field("MONTH").getDiscrStatistics()->frequencies, ElementsAre(6, 0, 4));
  EXPECT_EQ(field("MONTH").getDiscrStatistics()->totalFrequency, 10);
  // These statistics name no field. They stand third, and JOB is the third field of the schema.
  EXPECT_THAT(field("JOB").getDiscrStatistics()->frequencies, ElementsAre(3, 4));
  EXPECT_EQ(field("JOB").getDiscrStatistics()->outOfRange, 1);
  // The counts add up to the stated total: 3 + 4 + 1 invalid + 2 missing = 10.
  EXPECT_EQ(field("JOB").getDiscrStatistics()->missing(), 2);
  const QRVContinuousStatistics &hours = *number("HOUR").getContStatistics();
  EXPECT_THAT(hours.getListedLimits(), ElementsAre(0, 10));
  EXPECT_THAT(hours.getListedFrequencies(), ElementsAre(1, 3, 5));
  // The sum 90 is divided by the 1 + 3 + 5 = 9 valid values; the missing tenth does not count. The
  // squares are 25 + 90 + 1400 = 1515.
  EXPECT_EQ(hours.getMean(), 10);
  EXPECT_EQ(hours.getSquaresSum(), 1515);

  EXPECT_EQ(partition.name, "P");
  ASSERT_EQ(partition.discreteStatistics.size(), 2u);
  EXPECT_THAT(partition.discreteStatistics[0].frequencies, ElementsAre(2));  // MONTH stands before JOB
  // JOB has no Counts in the partition, so its total is the sum of its array, 1 + 2.
  EXPECT_EQ(partition.discreteStatistics[1].totalFrequency, 3);
  // The partition states no intervals for HOUR and takes the limits of the model's statistics.
  // These make three buckets, and the one its arrays do not mention is filled with 0.
  EXPECT_THAT(partition.continuousStatistics.at(0).getListedLimits(), ElementsAre(0, 10));
  EXPECT_THAT(partition.continuousStatistics.at(0).getListedValuesSums(), ElementsAre(0, 7, 0));
}

TEST_F(ResultReader, WhatIsWrongHasItsMessageAndStatus) {
  // Each row replaces the first occurrence of piece in the model by other. Status -2 means that
  // reading was refused. A row with status 0 and messages was read to the end in spite of them, as
  // with "2.0 x", where one array entry is not a number.
  const struct {
    const char *piece, *other;
    short status;
    // Compared exactly and in order, so one message too many fails the row as well.
    std::vector<int> messages;
  } cases[] = {
      {"VYK HRX Veldrin", "VYK HRX Veldrin ", 1, {}},
      {"VYK HRX Veldrin", "VYK Veldrin Scoring", 0, {}},
      {"\"2.0\"", "\"1.1\"", 1, {}},
      {"&lt;Data", " &lt;Data", 1, {}},
      {"<MiningBuildTask>", "<MiningBuildTask><Other/>", -2, {2530}},
      {"<Header>", "<Other><Header/></Other><Header>", -2, {2498, 2530}},
      {"name=\"UNUSED\"", "", -2, {2170}},
      {"\"UNUSED\"", "\"JOB\"", -2, {2216}},
      {"\"UNUSED\" optype=\"continuous\"", "\"UNUSED\"", -2, {2310}},
      {"\"continuous\"", "\"Continuous\"", -2, {2508}},
      {"\"continuous\"", "\"ordinal\" x-isNumeric=\"1\" taxonomy=\"T\"", 0, {2549, 2701}},
      {"isCyclic=\"1\"><Interval", "><Interval", 0, {2533}},
      {"<Value value=\"n\"/>", "<Value/>", 0, {2537}},
      {"<Value value=\"none\"", "<Value value=\"van\"", 0, {2537}},
      {"<Value value=\"none\"",
       "<Value value=\"van\" property=\"missing\"/><Value value=\"sports car\"",
       0,
       {2532}},
      {"<AnyModel>",
       "<TransformationDictionary><DerivedField/></TransformationDictionary><AnyModel>",
       -2,
       {2550}},
      {"<MiningSchema>", "<MiningSchema><Extension/>", 0, {2530}},
      {"<MiningField name=\"CAR\"", "<MiningField", -2, {2170}},
      {"<MiningField name=\"CAR\"", "<MiningField name=\"car\"", -2, {2534}},
      {"<MiningField name=\"CAR\"", "<MiningField name=\"JOB\"", -2, {2216}},
      {"<ModelStats>", "<ModelStats><Other/>", 0, {2530}},
      {"field=\"CAR\"", "field=\"UNUSED\"", -2, {2534}},
      {"</ModelStats>", "<UnivariateStats/></ModelStats>", -2, {2541}},
      {"totalFreq=\"10\" invalid", "invalid", 0, {2531, 2083}},
      {"2.0 3", "2.0 x", 0, {2537}},
      {"2.0 3", "2.0", 0, {2538}},
      {"n=\"2\"", "n=\"3\"", 0, {2538, 2110}},
      {"1 3 5", "1 x 5", 0, {2109}},
      {"closure=\"o\"", "", 0, {2531}},
      {"<PartitionFieldStats field=\"JOB\">", "<Extension/><PartitionFieldStats field=\"JOB\">", 0, {2530}},
      {"Stats field=\"JOB\"", "Stats", -2, {2170}},
      {"Stats field=\"JOB\"", "Stats field=\"X\"", -2, {2534}},
      {"Stats field=\"JOB\"", "Stats field=\"MONTH\"", -2, {2216}},
      {"<Array>0 2</Array><Array>0 7</Array>", "", 0, {2109}},
      {"<UnivariateStats><Counts totalFreq=\"10\" m",
       "<UnivariateStats field=\"CAR\"><Counts totalFreq=\"10\" m",
       -2,
       {2532, 2110, 2537, 2537, 2109}},
  };
  // All rows read into the same result, so a refused document must not disturb the reading of the
  // next.
  for (const auto &[piece, other, status, messages] : cases) {
    EXPECT_EQ(read(replaced(model, piece, other)), status) << other;
    EXPECT_EQ(raised(), messages) << piece << " -> " << other;
  }
  EXPECT_EQ(read("<PMML><Header/><DataDictionary/></PMML>"), -2);
  EXPECT_THAT(raised(), ElementsAre(2530));
  EXPECT_THAT(raisedTexts, HasSubstr("MiningSchema"));
  // With an empty schema and no ModelStats the message is raised, but the status stays 0.
  EXPECT_EQ(
      result.readDataDictionaryMiningSchemaModelStats(parsed("<P><DataDictionary/><MiningSchema/></P>")), 0);
  EXPECT_THAT(raised(), ElementsAre(2530));
}

TEST_F(ResultReader, OnlyDiscreteFieldsGetValuesFromTheStatistics) {
  const QRVDOMDocument document = parsed(model);
  QRVNumericField discrete("MONTH"), continuous("MONTH", QRV_CONTINUOUS), unknown("OTHER");
  // The values come from the array of the statistics, 2.0 and 3. The dictionary's third value, 1,
  // is not among them. A continuous field is refused with -2, and a name without statistics gives
  // 1.
  EXPECT_EQ(searchDiscrValues(document, discrete), 0);
  EXPECT_THAT(discrete.getAllRealValues(), ElementsAre(2, 3));
  EXPECT_EQ(searchDiscrValues(document, continuous), -2);
  EXPECT_EQ(searchDiscrValues(document, unknown), 1);
  std::ostringstream name;
  name << DOMString(u"MONTH");
  EXPECT_EQ(name.str(), "MONTH");
}

TEST_F(ResultReader, WhatIsToldOfTheMeanOnlyRefinesTheSums) {
  // One limit at 0 makes two buckets, and the array puts three values into the upper one. So the
  // count is 3 in each call, and sums are divided by 3.
  const auto statisticsOf = [](const std::string &info, const std::string &sums,
                               const std::string &arrays = "") {
    const QRVDOMDocument document = parsed("<U><NumericInfo " + info + "/><ContStats " + sums +
                                           "><Interval closure='' rightMargin='0'/>" + "<Array>0 3</Array>" +
                                           arrays + "</ContStats></U>");
    return readUnivariateStatsCont(document, document.getDOMDocumentElement(), QRVNumericField("X"));
  };
  // Three times in milliseconds, a second apart: sixteen digits of their squares do not show it.
  QRVContinuousStatistics times = statisticsOf("mean='1.7e12' standardDeviation='1000'",
                                               "totalValuesSum='5.1e12' totalSquaresSum='8.67e24'");
  // The squares alone would give 8.67e24 / 3 - 1.7e12² = 0. The variance can only come from the
  // deviation told, 1000² = 1e6.
  EXPECT_EQ(times.getVariance(), 1e6);
  // A fourth value must enter the mean through the sum, not be lost behind the mean that was told.
  times.update(0, true);
  EXPECT_EQ(times.getMean(), 5.1e12 / 4);

  // The mean told, 2.5, contradicts the sum, and 6 / 3 = 2 wins.
  EXPECT_EQ(
      statisticsOf("mean='2.5' standardDeviation='1'", "totalValuesSum='6' totalSquaresSum='14'").getMean(),
      2);
  // The total also wins over sums listed for the buckets: these are 0 and 0, yet the mean is -6 /
  // 3.
  EXPECT_EQ(statisticsOf("", "totalValuesSum='-6'", "<Array>0 0</Array>").getMean(), -2);
}

TEST(StatisticsXML, WritesTheCountsOfVeryManyBuckets) {
  QRVContinuousStatistics statistics({.nbBuckets = 100'001, .highestLimit = 100'001});
  // The buckets are about 1 wide, so the value 1.5, counted 7 times, lies in the one from 1 to 2.
  // Before it come the bucket below the lowest limit and the one from 0 to 1, both with 0.
  statistics.update(1.5, true, 7);
  std::ostringstream text;
  QRVUXMLostream out(text);
  qrvWriteValuesXML(out, statistics);
  EXPECT_THAT(text.str(), HasSubstr("\"int\"> 0 0 7 0 "));
}

// A left margin at or below the minimum of -5 gives no limit, nor does an infinite right margin.
// Neighbours may overlap or differ by a trifle, as 1000 and 1000.0005 do, but a gap from 10 to
// 10.5 is refused.
TEST_F(ResultReader, IntervalsBecomeTheLimitsOfBuckets) {
  using Margins = std::vector<std::pair<const char *, const char *>>;  // an empty one is absent
  const struct {
    Margins intervals;
    std::vector<double> limits;
    std::vector<int> messages = {};
  } cases[] = {
      {{{"0", "1000"}}, {0, 1000}},
      {{{"-5", "1000"}}, {1000}},
      {{{"-9", "-5"}, {"-5", "0"}}, {-5, 0}},
      {{{"3", ""}}, {3}},
      {{{"0", "1000"}, {"1000.0005", "2000"}}, {0, 1000, 2000}},
      {{{"0", "10"}, {"9", "20"}, {"20", "inf"}}, {0, 10, 20}},
      {{{"", ""}}, {}, {2539}},
      {{{"0", "10"}, {"10", "5"}}, {}, {2539}},
      {{{"0", "10"}, {"10.5", "20"}}, {}, {2540}},
      {{{"0", "10"}, {"", "20"}}, {}, {2540}},
      {{{"0", "10"}, {"10", ""}, {"10", "20"}}, {}, {2540}},
  };
  for (const auto &[intervals, limits, messages] : cases) {
    std::string text = "<U><NumericInfo minimum='-5'/><ContStats totalValuesSum='-8'><Array>4</Array>";
    for (const auto &[left, right] : intervals)
      text += std::string("<Interval closure='' leftMargin='") + left + "' rightMargin='" + right + "'/>";
    const QRVDOMDocument document = parsed(text + "</ContStats></U>");
    const auto statistics =
        readUnivariateStatsCont(document, document.getDOMDocumentElement(), QRVNumericField("X"));
    // Unusable intervals drop all limits, even those of a good first interval, but not the sums:
    // four values with the sum -8 still have the mean -2.
    EXPECT_THAT(statistics.getListedLimits(), testing::ElementsAreArray(limits)) << text;
    EXPECT_EQ(raised(), messages) << text;
    EXPECT_EQ(statistics.getMean(), -2);
  }
}
