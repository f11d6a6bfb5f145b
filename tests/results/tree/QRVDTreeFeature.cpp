#include "QRVDTreeFeature.h"

#include <gmock/gmock.h>

#include "QRVDTreeTestCondition.h"
#include "results/pmml.h"

using testing::ElementsAre;

TEST(TreeCategories, GetTheirIdsInTheOrderOfTheirTexts) {
  QRVDTreeHashTable table;
  EXPECT_EQ(table.maxSize(), 0);
  EXPECT_EQ(table.convert("abc", false), 0);
  EXPECT_EQ(table.convert("", false), 1);
  EXPECT_EQ(table.convert("abc", false), 0);
  EXPECT_EQ(table.convert("ABC", true), 3);
  EXPECT_EQ(table.lookup("ABC"), -1);
  EXPECT_EQ(table.maxSize(), 4);
  EXPECT_EQ(table.convert(2.5F, false), 2);
  table.addAttrValues(parsed("<A><N s='y'><N s=''/><M s='m'/><N/></N><N s='abc'/><N s='x'/></A>"), u"N",
                      u"s");
  EXPECT_THAT(table.gen_map(), ElementsAre("abc", "", "2.500000", "y", "x"));
  EXPECT_STREQ(table.lookup(4), "x");
  EXPECT_EQ(table.lookup(5), nullptr);
  EXPECT_EQ(table.lookup(-1), nullptr);
}

TEST(TreeFeature, KeepsTheRangeOfItsValues) {
  QRVDTreeFeature feature("X", QRV_FTR_CONTINUOUS);
  EXPECT_TRUE(std::isnan(feature.avg()));
  for (const float value : {-5.0F, -3.0F}) feature.updateStats(value);
  EXPECT_THAT((std::array{feature.mmin(), feature.mmax(), feature.avg()}), ElementsAre(-5, -3, -4));
  feature.setName("Y");
  EXPECT_EQ(feature.name(), "Y");
  EXPECT_EQ(feature.count(), 2);
  feature.setAvg(2.5);
  EXPECT_EQ(feature.avg(), 2.5);
  feature.setSum(12);
  feature.setCount(3);
  EXPECT_EQ(feature.avg(), 4);
  EXPECT_EQ(QRVDTreeFeature::typeString(QRV_FTR_REGRESSION), "Regression");
  EXPECT_EQ(QRVDTreeFeature::typeString(static_cast<QRVFTRTYPE>(7)), "Unknown QRVDTreeFeature type");
}

TEST(TreeFeature, RefusesNumbersOutOfRangeAndBlankOrInvalidCategories) {
  QRVDTreeFeature number("X", QRV_FTR_CONTINUOUS), category("G", QRV_FTR_CATEGORICAL);
  for (const char *text : {"12.5", "abc", ""}) EXPECT_TRUE(number.valid(text)) << text;
  EXPECT_FALSE(number.valid("1e999"));
  category.readInvalidValues(" n/a ?");
  for (const char *text : {" A", "A  ", "xy"}) EXPECT_TRUE(category.valid(text)) << text;
  for (const char *text : {"", " \t ", "x?y", "n/a "}) EXPECT_FALSE(category.valid(text)) << text;
}

TEST(TreeFeature, IsFoundByItsExactName) {
  QRVDTreeFeatures features;
  FeatureDOMList names;
  for (const char *name : {"A", "B", "B"}) {
    features.push_back(std::make_unique<QRVDTreeFeature>(name, QRV_FTR_CONTINUOUS));
    names.insert(QRVString(name).asUTF16());
  }
  int index = 0;
  EXPECT_EQ(findFeature(features, "B", index), 0);
  EXPECT_EQ(index, 1);
  EXPECT_EQ(findFeature(features, "b", index), -2);
  EXPECT_EQ(index, -1);
  EXPECT_EQ(names.getIndex(u"B"), 1);
  EXPECT_EQ(names.getIndex(u"B "), -1);
}

TEST(TreeCondition, HoldsBelowItsThresholdOrInItsSet) {
  QRVDTreeFeature number("X", QRV_FTR_CONTINUOUS), category("G", QRV_FTR_CATEGORICAL);
  number.ivNumber = 1;
  const QRVDTreeTestCondition below(number, 5);
  EXPECT_TRUE(below.apply(4.999F));
  EXPECT_FALSE(below.apply(5));
  EXPECT_EQ(below.index(std::array{7.0F, -1.5F}), -1);

  QRVDTreeSet set({900, 3, 63});
  for (const int id : {64, 1}) set.addAsLast(id);
  const QRVDTreeTestCondition in(category, set);
  for (const float id : {1.0F, 3.7F, 63.0F, 64.0F, 900.0F}) EXPECT_TRUE(in.apply(id)) << id;
  for (const float id : {0.0F, 2.0F, 65.0F, 67.0F, -1.0F}) EXPECT_FALSE(in.apply(id)) << id;
  EXPECT_EQ(set, QRVDTreeSet({1, 3, 63, 64, 900}));
  EXPECT_NE(QRVDTreeSet({1, 3}), set);

  const QRVDTreeFeature target("C", QRV_FTR_REGRESSION);
  EXPECT_FALSE(QRVDTreeTestCondition(target, 5).apply(1));
}
