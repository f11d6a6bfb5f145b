#include "QRVDTreeClassifier.h"

#include "dataIO/records.h"

namespace {

class TreeModel : public testing::Test {
protected:
  TreeModel() {
    data.add<QRVCategoricalField>("C", QRV_CATEGORICAL).setAlias("old");
    data.add<QRVCategoricalField>("D", QRV_BINARY).setAlias("C");
    data.add<QRVNumericField>("X", QRV_NUMERIC);
    global.ivParameters = {.data = &data, .fieldNames = {"C", "D", "X"}, .targetFieldName = "C"};
  }
  std::string features() const {
    std::ostringstream out;
    for (const auto &each : model.ivFeatures)
      out << each->ivNumber << ' ' << each->name() << ' ' << QRVDTreeFeature::typeString(each->ivType) << ';';
    return out.str();
  }

  Messages messages;
  Records data;
  QRVDTreeClassifier model{std::make_shared<QRVDTreeGlobal>()};
  QRVDTreeGlobal &global = *model.ivGlobal;
};

}  // namespace

TEST_F(TreeModel, FindsItsClassByAliasAndPutsItLast) {
  ASSERT_EQ(model.readSettings(), 0);
  EXPECT_EQ(features(), "0 C Categorical;1 X Continuous;-1 D Classification;");
  EXPECT_EQ(data.getState(), QRVDataInput::OPEN);
  EXPECT_FALSE(global.ivAddNewClassLabels);
  for (const int position : {-1, 1, 3}) EXPECT_EQ(model.getFtrHashTable(position), nullptr) << position;
  EXPECT_EQ(model.getFtrHashTable(2), &model.classFeature().ivHashTable);
}

TEST_F(TreeModel, PredictsANumberFromValidationData) {
  global.ivParameters = {.data = &data, .validationData = &data, .fieldNames = {"X"}, .targetFieldName = "X"};
  global.ivUseValidationData = true;
  ASSERT_EQ(model.readSettings(), 0);
  EXPECT_EQ(features(), "-1 X Regression;");
  EXPECT_TRUE(global.ivClassIsContinuous && !global.ivClassIsCategorical && global.ivAddNewClassLabels);
  model.createTestResult();
  EXPECT_EQ(global.ivTestResult, nullptr);
}

TEST_F(TreeModel, NeedsItsFields) {
  global.ivParameters.targetFieldName = "D";
  EXPECT_EQ(model.readSettings(), -2);
  EXPECT_EQ(messages.take(), 8450);
  global.ivParameters.fieldNames.push_back("Y");
  EXPECT_EQ(model.readSettings(), -2);
  EXPECT_EQ(messages.take(), 2666);
}
