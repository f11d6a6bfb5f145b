#include "QRVSampleFilter.h"

#include "dataIO/records.h"

TEST(SampleFilter, DeliversTheSamePartInEveryPass) {
  Records records;
  const auto &number = records.add<QRVNumericField>("N", QRV_NUMERIC);
  for (int i = 0; i < 10000; ++i) records.append({std::to_string(i)});
  QRVInSampleFilter filter(records);
  EXPECT_EQ(filter.getInputSize(), 10000);
  filter.setSamplePercent(25.7);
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
