#include "TreePruning.h"

#include "treeclass/growing.h"

using Pruning = GrowingTest;

// The grown tree: lo40 X<21.5(lo21 G=d(lo5 X<9(lo2 lo3) lo16) hi19 G=a=c(hi10 lo9 X<32(lo5 lo4))).
TEST_F(Pruning, GoesByItsMethodAndItsRules) {
  fortyRecords();
  const std::pair<const char *, const char *> cases[] = {
      {"-pruning m", "lo40 X<21.5(lo21* hi19 G=a=c(hi10 lo9*))"},
      {"-pruning M", "lo40 X<21.5(lo21* hi19 G=a=c(hi10* lo9*))"},
      {"-pruning m -pruneFactor 2", "lo40*"},
      {"-pruneFactor 0 -pruneDepth 0",
       "lo40 X<21.5(lo21 G=d(lo5 X<9(lo2 lo3) lo16) hi19 G=a=c(hi10 lo9 X<32(lo5 lo4)))"},
      {"-pruning m -pruneSize 20", "lo40 X<21.5(lo21* hi19*)"},
      {"-pruning m -pruneSize 19 -pruneDepth 2", "lo40 X<21.5(lo21* hi19 G=a=c(hi10 lo9*))"},
      {"-pruning m -pruneDepth 1", "lo40 X<21.5(lo21* hi19*)"},
      {"-pruning m -acc 70", "lo40*"},
  };
  for (const auto &[options, tree] : cases) {
    ASSERT_EQ(build(options), 0);
    EXPECT_EQ(shape(false), tree) << options;
  }
}

// Without the split there is an error for each b. Three of them take as much to describe as the split.
TEST_F(Pruning, PrefersALeafToASplitOfEqualLength) {
  for (const std::string classes : {"aaaaabbb", "aaaaabbbb"}) {
    columns({"X", "C"});
    for (size_t i = 0; i < classes.size(); ++i) data->append({std::to_string(i), std::string(1, classes[i])});
    for (const char *method : {"-pruning m", "-pruning M"}) {
      ASSERT_EQ(build(method), 0);
      EXPECT_EQ(root()._pruned, classes == "aaaaabbb") << method;
    }
  }
}

TEST_F(Pruning, AddsTheLengthsOfNodesTestsAndErrors) {
  fortyRecords();
  ASSERT_EQ(grow("-pruning M"), 0);
  // Two splits, the errors of the two children that are left out, and a leaf with its error.
  EXPECT_EQ(TreePruning(root(), *global).partialMdlPruning(root()), 3 + 1 + 3 + 0 + 2 + 1);
  EXPECT_TRUE(root().child(0)._deleted);
  clearDeleted(root());
  EXPECT_FALSE(root().child(0)._deleted);

  ASSERT_EQ(grow("-pruning m"), 0);
  root()._test = root().child(0)._test;  // the third on these categories
  const TreePruning pruning(root(), *global);
  EXPECT_EQ(pruning.solCost(root()), std::log(3.0F));
  EXPECT_EQ(pruning.leafLength(root(), {.leaf = 1, .split = 1}), 1 + 12);
  EXPECT_EQ(pruning.partialError(root().child(1)), 11);
  global->ivCostMatrix[1][0] = 0.5;
  EXPECT_EQ(pruning.info(root()), 6);
}

TEST_F(Pruning, LetsTheParentDecideForAChildThatIsLeftOut) {
  fortyRecords();
  ASSERT_EQ(grow("-growthDepth 2"), 0);
  root().child(1)._deleted = true;
  restoreChildren(root());
  EXPECT_EQ(shape(), "lo40 X<21.5(lo21 lo19*)");
}

TEST_F(Pruning, EndsASplitThatMovesNoRecord) {
  fortyRecords();
  ASSERT_EQ(grow("-pruning m"), 0);
  root().child(1).child(1)._points = 19;
  TreePruning(root(), *global).fullMdlPruning(root().child(1));
  EXPECT_TRUE(root().child(1)._pruned);
  removeSame(root(), *global);
  EXPECT_TRUE(root().child(1).isLeaf() && !root().child(1)._test);
}
