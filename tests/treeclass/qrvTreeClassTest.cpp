/*
 * Joins the model of a training with that of a test by placing the test's TreeModel in an
 * Extension at the end of the training's TreeModel. The training keeps its name and type. If
 * either model holds no tree, the call returns -2 with message 8519 and leaves the training's
 * model object in place.
 */
#include "qrvTreeClassTest.h"

#include "messaging/raised.h"

namespace {

using CombinedModel = RaisingTest;

std::unique_ptr<QRVHeadedModel> modelOf(const std::string &content) {
  return QRVHeadedModel::fromBuffer("<?xml version='1.0' encoding='UTF-8'?><PMML version='2.0'>" + content +
                                    "</PMML>");
}

}  // namespace

TEST_F(CombinedModel, EndsWithTheTreeModelOfTheTest) {
  std::unique_ptr<QRVHeadedModel> training = modelOf("<Header/><TreeModel modelName='A'><Node/></TreeModel>");
  // The score is one letter of two bytes in UTF-8, so a wrong conversion on the way to UTF-16BE
  // would show in the comparison.
  const std::string test =
      "<TreeModel modelName='B' x-type='validation'><Node score='\xC3\xA4'/></TreeModel>";
  ASSERT_EQ(qrvTreeClassCombineTrainingAndTest(*modelOf("<Header/>" + test), training), 0);
  const auto expected =
      modelOf("<Header/><TreeModel modelName='A'><Node/><Extension>" + test + "</Extension></TreeModel>");
  EXPECT_EQ(training->getPMMLUTF16BEInBuffer(), expected->getPMMLUTF16BEInBuffer());
  EXPECT_EQ(training->getName(), "A");
  EXPECT_EQ(training->getType(), QRV_TREE_CLASSIFICATION);
}

TEST_F(CombinedModel, NeedsTwoTrees) {
  std::unique_ptr<QRVHeadedModel> tree = modelOf("<TreeModel></TreeModel>"),
                                  other = modelOf("<AssociationModel/>");
  // The second argument is a pointer that the call may exchange, so its address tells whether the
  // model was replaced.
  const QRVHeadedModel *before = tree.get();
  EXPECT_EQ(qrvTreeClassCombineTrainingAndTest(*other, tree), -2);
  EXPECT_EQ(qrvTreeClassCombineTrainingAndTest(*tree, other), -2);
  EXPECT_EQ(tree.get(), before);
  EXPECT_THAT(raised(), testing::ElementsAre(8519, 8519));
}
