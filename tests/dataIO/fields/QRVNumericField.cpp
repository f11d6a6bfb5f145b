/*
 * Follows numeric fields from setting a value to counting, summing up and writing it. A value
 * passes through several stages: it may be refused as missing, moved onto a cycle, or treated as
 * an outlier when the caller asks for that. Counted values are first kept as frequencies of single
 * numbers; forceContinuous then turns these into buckets without another pass over the data. Most
 * tests need no records, as they set the field directly.
 */
#include "QRVNumericField.h"

#include <limits>

#include "dataIO/records.h"

using testing::ElementsAre;

namespace {

// Needs initialised statistics; each value is set and counted at once.
void count(QRVNumericField &field, std::initializer_list<double> values) {
  for (const double value : values) {
    field.setValue(value);
    field.updateDiscrStatistics();
  }
}

}  // namespace

TEST(NumericField, TakesNumbersOnlyAsValues) {
  QRVNumericField field("AGE");
  // Refusing such numbers keeps sums of squares finite.
  for (const double value : {std::numeric_limits<double>::infinity(), -1e300}) {  // whose square is infinite
    field.setValue(value);
    EXPECT_EQ(field.getIndexValue(), QRVField::MissingValue) << value;
  }
  // A replacement that is no number has no effect, so the field stays missing.
  field.setReplacementOfMissingValues("x");
  field.setMissing();
  EXPECT_FALSE(field.isValidValue());
  field.setReplacementOfMissingValues("7.5");
  field.setMissing();
  EXPECT_TRUE(field.isValidValue());
  EXPECT_EQ(field.getStringValue(), "7.5");
}

TEST(NumericField, ReadsValuesOnACycle) {
  QRVNumericField hour("HOUR");
  // A cycle needs a length above 0.
  EXPECT_LT(hour.setCycle(0, 0), 0);
  EXPECT_EQ(hour.setCycle(0, 24), 0);
  // The cycle includes its begin but not its end: 24 becomes 0, and -1 becomes 23. The original
  // value stays available.
  for (const auto &[value, onCycle] : {std::pair{25, 1}, {-1, 23}, {24, 0}, {5, 5}}) {
    hour.setValue(value);
    EXPECT_EQ(hour.getRealValue(), onCycle) << value;
    EXPECT_EQ(hour.getRealValueOriginal(), value);
  }
}

TEST(NumericField, TreatsValuesOutsideItsLimits) {
  Messages messages;
  QRVNumericField field("AGE");
  field.setOutlierTreatment(QRV_AS_MISSING);
  // Limits in the wrong order are reported and not taken over.
  field.setLimits(1234567.5, 10);
  EXPECT_THAT(messages.text(), testing::HasSubstr("1.23457e+06"));
  EXPECT_EQ(messages.take(), 1293);
  EXPECT_EQ(field.getOutlierValueOfValue(9), 9);  // there are no limits

  field.setLimits(10, 20);
  const struct {
    QRV_OutlierTreatment treatment;
    double value;
    std::optional<double> result;
  } cases[] = {
      {QRV_AS_IS, 9, 9},       {QRV_AS_MISSING, 9, std::nullopt}, {QRV_AS_MISSING, 20, 20},
      {QRV_AS_EXTREME, 9, 10}, {QRV_AS_EXTREME, 21, 20},
  };
  // The limits themselves are inside, so 20 stays even when outliers count as missing.
  for (const auto &[treatment, value, result] : cases) {
    field.setOutlierTreatment(treatment);
    EXPECT_EQ(field.getOutlierValueOfValue(value), result) << treatment << ' ' << value;
  }
}

TEST(NumericField, SumsUpWhatWasCounted) {
  QRVNumericField field("SIZE"), angle("ANGLE");
  EXPECT_FALSE(field.numericStats());
  field.initDiscrStatistics();
  count(field, {5, 7, 5, 5, 7});
  const QRVNumericField::Summary summary = *field.numericStats();
  EXPECT_EQ(summary.count, 5);
  EXPECT_EQ(summary.mean, 5.8);
  // The squared deviations add up to 3 * 0.64 + 2 * 1.44 = 4.8, divided by 4, one less than the
  // count.
  EXPECT_NEAR(summary.variance, 1.2, 1e-12);
  EXPECT_EQ(summary.minimum, 5);
  EXPECT_EQ(summary.maximum, 7);

  angle.setCycle(0, 360);  // 10 lies 20 behind 350
  angle.initDiscrStatistics();
  count(angle, {350, 350, 10, 350});
  // On the cycle 10 counts as 370, so the mean is (3 * 350 + 370) / 4.
  EXPECT_EQ(angle.numericStats()->mean, 355);
  angle.initDiscrStatistics();
  count(angle, {10, 10, 10, 190});  // half a cycle away stays where it is
  // The 190 is exactly 180 away from 10 and is not moved, so the mean is 220 / 4.
  EXPECT_EQ(angle.numericStats()->mean, 55);
}

// The engine may decide so after a whole pass. More than two of a hundred values lie far outside here.
TEST(NumericField, TurnsContinuousWithAllItsFrequencies) {
  QRVNumericField field("SIZE");
  field.initDiscrStatistics();
  for (int i = 0; i < 10; ++i) count(field, {1, 2, 3, 4});
  count(field, {1000, 1000});
  field.setMissing();
  field.updateDiscrStatistics();
  field.completeDiscrStatistics();
  EXPECT_EQ(field.getFieldType(), QRV_DISCRETE_NUMERIC);

  field.forceContinuous();
  EXPECT_EQ(field.getFieldType(), QRV_CONTINUOUS);
  // The frequencies of the single values are enough to fill the buckets.
  EXPECT_FALSE(field.secondPassNeeded());
  const QRVContinuousStatistics &statistics = *field.getContStatistics();
  EXPECT_TRUE(statistics.isComplete());
  // Ten rounds of four values, the two of 1000 and one missing value make 43, of which 42 are
  // valid.
  EXPECT_EQ(statistics.getTotalFrequency(), 43);
  EXPECT_EQ(statistics.getNbValidValues(), 42);
  long sum = 0;
  for (const long frequency : statistics.getListedFrequencies()) sum += frequency;
  EXPECT_EQ(sum, 42);
}

TEST(NumericField, TurnsContinuousWithoutTheValuesThatNeverCame) {
  QRVNumericField field("SIZE");
  field.initStatistics();
  count(field, {1, 2, 3});
  field.setValueRange({1, 2, 3, 1000});
  field.forceContinuous();
  // The range contains 1000, but with frequency 0 it must not become the maximum.
  EXPECT_EQ(field.getContStatistics()->getMaximum(), 3);
  EXPECT_EQ(field.getNbValues(), -1);
}

TEST(NumericField, TurnsContinuousWithoutTheValuesOutsideItsRange) {
  Messages messages;
  QRVNumericField field("SIZE");
  field.setValueRange({1, 3});
  field.setBucketLayout({.limits = {0, 2, 4}});
  field.initStatistics();
  count(field, {1, 3, 99});
  field.forceContinuous();
  EXPECT_EQ(messages.take(), 2091);
  const QRVNumericField::Summary summary = *field.numericStats();
  // The 99 is outside the range and is left out with a message. For 1 and 3 the mean is 2 and the
  // variance (1 + 1) / 1.
  EXPECT_THAT((std::vector<double>{1.0 * summary.count, summary.mean, summary.variance, summary.minimum,
                                   summary.maximum}),
              ElementsAre(2, 2, 2, 1, 3));

  field.setOutlierTreatment(QRV_AS_EXTREME);  // the limits are those of its buckets now
  field.setValue(99);
  EXPECT_EQ(field.getOutlierValue(), 4);
  // Statistics counted without the cycle do not hold on it, so they are gone afterwards.
  field.setCycle(0, 24);
  EXPECT_FALSE(field.numericStats());
}

TEST(NumericField, WritesItsValueInItsWidth) {
  Messages messages;
  QRVNumericField field("SIZE", 4, QRV_NUMERIC);
  const struct {
    double value;
    size_t room;
    const char *written;
    long result;
    int32_t message;
  } cases[] = {
      {2.5, 6, "2.5 ##", 4, 0},     {3.14159, 6, "3.14##", 4, 0},
      {3.14159, 3, "3.1", 3, 0},    {QRVNumericField::MissingMarker, 6, "    ##", 4, 0},
      {1e6, 6, "    ##", -1, 2215}, {1e6, 6, "    ##", -1, 0},
  };
  // The value is shortened to the width or the room, whichever is less, and the result is the
  // number of places filled. Digits before the decimal point cannot be dropped: 1e6 needs seven
  // places, so blanks and -1 come instead, with a message the first time only.
  for (const auto &[value, room, written, result, message] : cases) {
    std::string place(room, '#');
    field.setValueAndValidate(value);
    EXPECT_EQ(field.getValueOrMarker(), value);
    EXPECT_EQ(field.putValue(place, true), result) << value;
    EXPECT_EQ(place, written);
    EXPECT_EQ(messages.take(), message) << value;
  }

  // The default locale is shared by the whole program and must be put back.
  const QRVLocale own = QRVString::getDefaultLocale();
  QRVString::setDefaultLocale("de", "DE");
  std::string place = "####";
  field.setPrecision(2);
  field.setValue(3.14159);
  field.putValue(place, false);
  QRVString::setDefaultLocale(own);
  // Precision 2 means two digits in all, not two behind the comma.
  EXPECT_EQ(place, "3,1 ");
}

TEST(NumericField, GoesBetweenValuesAndIndexes) {
  QRVNumericField field("SIZE");
  field.setValueRange({5, 50});
  field.setDescriptions({"small"});
  field.setLimits(0, 10);
  field.setOutlierTreatment(QRV_AS_MISSING);
  EXPECT_EQ(field.getDescriptionOfValue(5), "small");
  // A value without a description is described by its own digits.
  EXPECT_EQ(field.getDescriptionOfValue(6), "6");
  EXPECT_EQ(field.setValueByIndex(0), 0);
  EXPECT_EQ(field.getOutlierIndexValue(), 0);
  EXPECT_EQ(field.setValueByIndex(1), 1);
  EXPECT_EQ(field.getRealValue(), 50);
  // The value 50 belongs to the range but exceeds the limit 10. Only the outlier calls treat it as
  // missing; getRealValue still gives 50.
  EXPECT_EQ(field.getOutlierIndexValue(), std::nullopt);
  EXPECT_EQ(field.setValueByIndex(2), QRVField::UnknownValue);
  EXPECT_FALSE(field.isValidValue());
}

// Who reads the texts must find as many values.
TEST(NumericField, WritesTheDigitsThatTellItsValuesApart) {
  QRVNumericField field("SIZE");
  field.setValueRange({0.1 + 0.2, 0.3, 1234567890123456, 2.5, 1234567890123457, 1.0 / 3});
  // With 15 digits the first two values would both read 0.3, and the two long numbers would also
  // coincide, so these get more. One third has no such neighbour and stays at 15.
  EXPECT_THAT(field.getAllStringValues(), ElementsAre("0.30000000000000004", "0.3", "1234567890123456", "2.5",
                                                      "1234567890123457", "0.333333333333333"));
}

TEST(NumericField, OfSeveralValuesKeepsNone) {
  QRVMultiNumericField field("SIZES");
  field.setValue(3);
  // A field of this type does not take a single number as its value.
  EXPECT_TRUE(field.getRealValues().empty());
}
