#include "QRVNumericField.h"

#include <limits>

#include "dataIO/records.h"

using testing::ElementsAre;

namespace {

void count(QRVNumericField &field, std::initializer_list<double> values) {
  for (const double value : values) {
    field.setValue(value);
    field.updateDiscrStatistics();
  }
}

}  // namespace

TEST(NumericField, TakesNumbersOnlyAsValues) {
  QRVNumericField field("AGE");
  for (const double value : {std::numeric_limits<double>::infinity(), -1e300}) {  // whose square is infinite
    field.setValue(value);
    EXPECT_EQ(field.getIndexValue(), QRVField::MissingValue) << value;
  }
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
  EXPECT_LT(hour.setCycle(0, 0), 0);
  EXPECT_EQ(hour.setCycle(0, 24), 0);
  for (const auto &[value, onCycle] : {std::pair{25, 1}, {-1, 23}, {24, 0}, {5, 5}}) {
    hour.setValue(value);
    EXPECT_EQ(hour.getRealValue(), onCycle) << value;
  }
}

TEST(NumericField, TreatsValuesOutsideItsLimits) {
  Messages messages;
  QRVNumericField field("AGE");
  field.setOutlierTreatment(QRV_AS_MISSING);
  field.setLimits(20, 10);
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
  EXPECT_NEAR(summary.variance, 1.2, 1e-12);
  EXPECT_EQ(summary.minimum, 5);
  EXPECT_EQ(summary.maximum, 7);

  angle.setCycle(0, 360);  // 10 lies 20 behind 350
  angle.initDiscrStatistics();
  count(angle, {350, 350, 10, 350});
  EXPECT_EQ(angle.numericStats()->mean, 355);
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
  EXPECT_FALSE(field.secondPassNeeded());
  const QRVContinuousStatistics &statistics = *field.getContStatistics();
  EXPECT_TRUE(statistics.isComplete());
  EXPECT_EQ(statistics.getTotalFrequency(), 43);
  EXPECT_EQ(statistics.getNbValidValues(), 42);
  long sum = 0;
  for (const long frequency : statistics.getFrequencies()) sum += frequency;
  EXPECT_EQ(sum, 42);
}
