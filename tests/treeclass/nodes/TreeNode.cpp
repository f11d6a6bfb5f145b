/*
 * Checks on trees grown from forty fixed records where growth ends, how a level of nodes gets its
 * children, how classes are ordered by size and how a tree gives its memory back. The tests share
 * the fixture's settings and memory count in global and the tree that classifier holds, so grow
 * has to run before root or shape is used. Failures show as -2 and as a message number taken from
 * raised.
 */
#include "kernelTrace.h"
#include "treeclass/growing.h"

using testing::ElementsAre;

using KernelNode = GrowingTest;

TEST_F(KernelNode, StopsWhenItIsSmallDeepOrPureEnough) {
  fortyRecords();
  // A node may split while it has at least growthSize records: lo21 splits at 21, but lo40 stays
  // whole at 41. Purity ends growth in the same way: at 80 lo21 stays whole, while 200, which no
  // share can reach, lets it split.
  const std::pair<const char *, const char *> cases[] = {
      {"-growthSize 21", "lo40 X<21.5(lo21 G=d(lo5 lo16) hi19)"},
      {"-growthSize 41", "lo40"},
      {"-growthDepth 2", "lo40 X<21.5(lo21 hi19)"},
      {"-growthPurity 70", "lo40"},
      {"-growthPurity 80", "lo40 X<21.5(lo21 hi19 G=a=c(hi10 lo9))"},
      {"-growthPurity 200 -growthSize 10", "lo40 X<21.5(lo21 G=d(lo5 lo16) hi19 G=a=c(hi10 lo9))"},
  };
  for (const auto &[options, tree] : cases) {
    ASSERT_EQ(grow(options), 0);
    EXPECT_EQ(shape(), tree) << options;
  }
}

TEST_F(KernelNode, GetsChildrenWithItsLevel) {
  fortyRecords();
  ASSERT_EQ(grow("-growthSize 21"), 0);
  // The tree stopped at 21 records, so the limit has to fall to 5 before the leaf lo5 can split.
  global->growthSize = 5;
  std::vector<TreeNode *> leaves = collectLeafNodes(root()), children;
  ASSERT_EQ(leaves.size(), 3U);
  EXPECT_EQ(expand(*leaves[0], *global), NotSplit);  // without a test
  EXPECT_EQ(applyTest(*leaves[0], 1), nullptr);
  for (TreeNode *leaf : leaves) leaf->_test.emplace(*classifier->ivFeatures[0], 9.0F);

  const long before = global->memoryInUse;
  EXPECT_EQ(expandLevel(root(), 2, children, *global), 0);  // the second leaf is pure, the third is higher
  EXPECT_THAT(children, ElementsAre(applyTest(*leaves[0], 8), applyTest(*leaves[0], 9)));
  EXPECT_TRUE(children[1]->_depth == 3 && !leaves[1]->_test && leaves[2]->isLeaf());
  // Two children at 126 each and 8 more make 260. Once the root's children are deleted, the 126 of
  // the root alone remain booked.
  EXPECT_EQ(global->memoryInUse - before, 2 * (116 + 5 * 2) + 8);
  EXPECT_EQ(expandLevel(root(), 1, children, *global), -2);
  EXPECT_THAT(raised(), ElementsAre(8420));
  deleteChildrenT(root(), *global);
  EXPECT_EQ(global->memoryInUse, 116 + 5 * 2);
}

TEST_F(KernelNode, SortsItsClassesBySize) {
  TreeNode node(3, 0, nullptr);
  node._grpCounts = {2, 9, 4};
  std::vector<int> order;
  EXPECT_EQ(sortGroupsAccSize(node, order), 0);
  EXPECT_THAT(order, ElementsAre(1, 2, 0));
  EXPECT_EQ(sortGroupsAccSize(TreeNode(0, 0, nullptr), order), -2);
  EXPECT_THAT(raised(), ElementsAre(8621));
}

TEST_F(KernelNode, TracesItsEnd) {
  fortyRecords();
  ASSERT_EQ(grow("-growthDepth 2"), 0);
  const KernelTrace trace(QRVTRC_ALL);
  classifier.reset();
  EXPECT_EQ(global->memoryInUse, 0);
  std::vector<std::string> lines = trace.lines();
  // The full trace may hold lines of other code too, so just those of the node are compared. Each
  // child ends before the next one is deleted, and the parent's own end comes last.
  std::erase_if(lines, [](const std::string &line) { return !line.starts_with("TreeNode::"); });
  const std::string begin = "TreeNode::~TreeNode() begin :", end = "TreeNode::~TreeNode() end   :";
  const std::string children = "TreeNode::deleteChildrenT() ";
  EXPECT_THAT(
      lines, ElementsAre(begin, children + "begin _numChildren: 2", children + "delete _childrenT[0]:", begin,
                         end, children + "null _children[0]:", children + "delete _childrenT[1]:", begin, end,
                         children + "null _children[1]:", children + "end", end));
}
