#include "QRVDataInput.h"

#include "records.h"

using testing::ElementsAre;

TEST(DataInput, MovesOverItsRecords) {
  Messages messages;
  Records records({{"1"}, {"2"}, {"3"}, {"4"}});
  const auto &number = records.add<QRVNumericField>("N", QRV_NUMERIC);
  EXPECT_FALSE(records.getNextRecord());
  EXPECT_LT(records.rewind(), 0);
  EXPECT_EQ(messages.take(), 2049);

  EXPECT_EQ(records.open(), 0);
  EXPECT_TRUE(records.skipRecord(2));
  EXPECT_TRUE(records.skipRecord(-1));
  EXPECT_TRUE(records.getNextRecord());
  EXPECT_EQ(number.getRealValue(), 3);
  EXPECT_EQ(records.getRecordNumber(), 3);
  EXPECT_FALSE(records.skipRecord(2));
  EXPECT_EQ(records.getState(), QRVDataInput::END_OF_DATA);

  EXPECT_EQ(records.rewind(), 0);
  EXPECT_EQ(records.getRecordNumber(), 0);
  EXPECT_TRUE(records.getNextRecord());
  EXPECT_EQ(number.getRealValue(), 1);
  records.close();
  EXPECT_FALSE(records.getNextRecord());
}

TEST(DataInput, FiltersHaveTheNumericFieldsFirst) {
  Records records;
  QRVField &job = records.add<QRVCategoricalField>("JOB", QRV_CATEGORICAL);
  auto &size = records.add<QRVNumericField>("SIZE", QRV_DISCRETE_NUMERIC);
  auto &amount = records.add<QRVNumericField>("AMOUNT", QRV_CONTINUOUS);
  auto &age = records.add<QRVNumericField>("AGE", QRV_NUMERIC);

  EXPECT_THAT(records.getFields(), ElementsAre(&job, &size, &amount, &age));
  EXPECT_THAT(QRVInputFilter(records).getFields(), ElementsAre(&size, &amount, &age, &job));
}
