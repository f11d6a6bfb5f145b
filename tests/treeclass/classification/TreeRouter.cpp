/*
 * Sends single records through the tree that fortyRecords gives, and checks prediction, confidence
 * and counts. A record with a missing value goes down both sides of a test, and what its leaves
 * hold is added up for a class or averaged for a number. With update the record is also counted in
 * nodes and distributions, which leaves later predictions as they were.
 */
#include "treeclass/growing.h"

using testing::ElementsAre;

namespace {

class Routing : public GrowingTest {
protected:
  Routing() {
    fortyRecords();
    EXPECT_EQ(build(), 0);
    global->confidenceWanted = true;
  }
  // The groups are b, c, d, a.
  std::pair<float, float> classify(std::optional<float> x, std::optional<float> g, bool update = false) {
    const DataVector record{{x.value_or(0), g.value_or(0), 1}, {x.has_value(), g.has_value(), true}};
    const auto [value, confidence] = TreeRouter(*classifier, *global).classify(record, update);
    return {value, confidence};
  }
};

}  // namespace

TEST_F(Routing, PredictsWhatCostsLeastWhereARecordEnds) {
  EXPECT_EQ(classify(25, 3), std::pair(1.0F, 1.0F));
  EXPECT_EQ(classify(7, 2), std::pair(0.0F, 20 / 21.0F));
  // Without X both sides count: 20 lo and 1 hi from the first, and 10 hi from the leaf of group a,
  // so lo has 20 of 31.
  EXPECT_EQ(classify({}, 3), std::pair(0.0F, 20 / 31.0F));
  global->ivCostMatrix[1][0] = 8;
  // At 8 lo and 1 hi, predicting lo costs 1 * 8 and hi 8 * 1. With 9 in place of the cost 8, hi is
  // the cheaper one, though its confidence is only 1/9.
  EXPECT_EQ(classify(33, 0), std::pair(0.0F, 8 / 9.0F));  // the first of equal ones
  global->ivCostMatrix[1][0] = 9;
  EXPECT_EQ(classify(33, 0), std::pair(1.0F, 1 / 9.0F));
  root().child(0)._modelGrpCounts = {0, 0};
  EXPECT_EQ(classify(7, 2), std::pair(0.0F, 0.0F));
}

TEST_F(Routing, CountsARecordOnAllItsWaysButInOneDistributionOfALevel) {
  const std::vector<int32_t> population = savePopn(root());
  const QRVDTreeSavedDistributions distributions = saveDistr(root());
  TreeNode &first = root().child(0), &second = root().child(1);
  for (int i = 0; i < 30; ++i)
    EXPECT_EQ(classify({}, 0, true).first, 0);  // what is counted changes no prediction
  EXPECT_THAT(first._grpCounts, ElementsAre(20, 31));
  EXPECT_EQ(std::pair(second.points(), second.pointsClassified()), std::pair(49, 49));
  EXPECT_THAT(first._distr[0][2]->ivCounts, ElementsAre(20, 31));
  EXPECT_THAT(second._distr[0][2]->ivCounts, ElementsAre(8, 11));

  loadPopn(root(), population);
  loadDistr(root(), distributions);
  EXPECT_THAT(first._grpCounts, ElementsAre(20, 1));
  EXPECT_EQ(std::pair(second.points(), second.pointsClassified()), std::pair(19, 19));
  EXPECT_THAT(first._distr[0][2]->ivCounts, ElementsAre(20, 1));

  global->ivHasClassField = false;  // then the node's prediction stands for the class
  classify(25, 0);
  EXPECT_THAT(root()._distr[0][2]->ivCounts, ElementsAre(29, 12));
  EXPECT_THAT(second._distr[0][2]->ivCounts, ElementsAre(8, 12));
}

TEST_F(Routing, AveragesNumbersPairwise) {
  global->ivClassIsCategorical = false;
  global->ivClassIsContinuous = true;
  root().child(0)._label = 2;
  root().child(1).child(0)._label = 4;
  root().child(1).child(1)._label = 10;
  // The leaves 2, 4 and 10 are taken in turn: (2 + 4) / 2 is 3 and (3 + 10) / 2 is 6.5, where
  // their mean would be 5.33. The target is 1, so the error is -5.5.
  EXPECT_EQ(classify({}, {}), std::pair(6.5F, 0.0F));
  EXPECT_EQ(std::pair(global->ivErrorSum, global->ivSquaredErrorSum), std::pair(-5.5, 30.25));
}

// By these steps a run knows when to look for a cancel request.
TEST_F(GrowingTest, CountsTheStepsOfWeighingManyClassesForARecordWithAMissingValue) {
  constexpr long Classes = 1000;
  columns({"X", "C"});
  for (int i = 0; i < 2 * Classes; ++i) data->append({std::to_string(i), std::to_string(i % Classes)});
  ASSERT_EQ(build("-growthDepth 2 -pruneFactor 0"), 0);
  TreeRouter router(*classifier, *global);
  router.classify({{0, 0}, {false, true}}, false);
  // Each of the 1000 classes is weighed as the prediction against the 1000 that may be true.
  EXPECT_GE(router.steps(), Classes * Classes);
}
