/*
 * Builds a small classification tree by hand and checks what its nodes count, what they write as
 * PMML and what they trace when they are destroyed. The fixture fills a model with three fields
 * and five nodes; the tests then change counts, flags, costs or distributions and ask for sums or
 * text. XML is folded into a single line first, so that it can be compared with plain strings. The
 * order of the fields matters, because the tests reach them by index.
 */
#include <gmock/gmock.h>

#include "QRVDTreeClassifier.h"
#include "kernelTrace.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

// X < 0.3 gives a pruned subtree, which splits on G; all else is hi.
class TreeNodes : public testing::Test {
protected:
  TreeNodes() {
    const QRVDTreeFeature &x = model.addFeature("X", QRV_FTR_CONTINUOUS);
    // The first call of g() adds G, which gets index 1 only because this runs after X and before
    // C. Ids count from 0 in the order of conversion, so b& is 1 and c is 2; its ampersand has to
    // be escaped in the XML.
    for (const char *text : {"a", "b&", "c"}) g().ivHashTable.convert(text, false);
    model.addFeature("C", QRV_FTR_CLASSIFICATION);
    for (const char *text : {"lo", "hi"}) model.classFeature().ivHashTable.convert(text, false);
    model.ivNumberOfClasses = 2;
    model.readCostMatrix();
    model.ivRoot = std::make_unique<QRVDTreeNodeCl>(2, 2, &global);
    root()._test.emplace(x, 0.3F);
    root().addChildren();
    QRVDTreeNodeCl &first = root().child(0);
    // The written predicates keep this order of ids: c comes before b&.
    first._test.emplace(g(), QRVDTreeSet({2, 1}));
    first.addChildren();
    first._pruned = first.child(0)._pruned = true;
    count(root(), 30, 10, 0);
    // The label 0.999 must still come out as lo, id 0: it is cut to a whole number, not rounded to
    // 1.
    count(first, 28, 2, 0.999F);
    count(first.child(0), 28, 0, 0);
    count(first.child(1), 0, 2, 1);
    count(root().child(1), 2, 8, 1);
  }
  QRVDTreeFeature &g() {
    return model.ivFeatures.size() > 1 ? *model.ivFeatures[1] : model.addFeature("G", QRV_FTR_CATEGORICAL);
  }
  QRVDTreeNodeCl &root() { return *model.ivRoot; }
  static void count(QRVDTreeNodeCl &node, int lo, int hi, float label) {
    node._grpCounts = {lo, hi};
    node._points = lo + hi;
    node._label = label;
  }

  // On one line, and with single quotes.
  template <class Write>
  static std::string written(Write write) {
    std::stringstream text;
    // Enough digits to show that the threshold is the float next to 0.3, written as
    // 0.300000011920929.
    text.precision(16);
    QRVUXMLostream out(text);
    write(out);
    out.flushPendingStuff();
    std::string all;
    // Drops the line ends and the blanks that start a line; blanks inside a line stay, such as the
    // one before the first item of an array.
    for (std::string line; std::getline(text >> std::ws, line);) all += line;
    std::ranges::replace(all, '"', '\'');
    return all;
  }
  std::string nodes() {
    return written([&](QRVUXMLostream &out) { EXPECT_EQ(root().saveNodeXML(out, model), 0); });
  }

  QRVDTreeClassifier model{std::make_shared<QRVDTreeGlobal>()};
  // Bound to the model above, so it must stay declared after it: members are initialised in the
  // order of their declaration.
  QRVDTreeGlobal &global = *model.ivGlobal;
};

std::string scores(int lo, int hi) {
  return "<ScoreDistribution recordCount='" + std::to_string(lo) +
         "' value='lo'/><ScoreDistribution recordCount='" + std::to_string(hi) + "' value='hi'/>";
}

}  // namespace

TEST_F(TreeNodes, AreMeasuredWithWhatIsPruned) {
  EXPECT_TRUE(root().child(0).isPruned());
  // The first number counts inner nodes, here the root and its pruned child; the second counts
  // leaves, including the two below the pruned child.
  EXPECT_THAT((std::array{root().countNodes(), root().countLeaves()}), ElementsAre(2, 3));
  // Taken as a leaf, the root misses its 10 hi records. The sum over the real leaves is 0 + 0 + 2;
  // stopping at the pruned node, which misses 2 itself, would give 4.
  EXPECT_THAT((std::array{root().nodeMisses(), root().misses()}), ElementsAre(10, 2));

  global.ivClassIsCategorical = false;
  root().child(0).child(1)._sum = 2;    // of two records that are predicted as 1
  root().child(0).child(1)._sqSum = 1;  // which cannot be
  root().child(1)._sum = 13;
  root().child(1)._sqSum = 25;
  // A leaf adds its squared error, sqSum - 2 * label * sum + points * label * label. The
  // impossible leaf gives 1 - 4 + 2 = -1, which is not raised to 0, and the root's second child
  // gives 25 - 26 + 10 = 9.
  EXPECT_THAT((std::array{root().misses(), root().diff(), root().diffSq()}), ElementsAre(-1 + 9, 3, 15));
}

TEST_F(TreeNodes, HideWhatIsPrunedInOneExtension) {
  // The pruned node stands there like a leaf, with its children inside its extension. Only the top
  // of the pruned part is marked, although its first child has the flag too. Second children get
  // True as their predicate, since a record comes to them only after the first child has refused
  // it.
  EXPECT_EQ(nodes(), "<Node score='lo' recordCount='40'><True/>" + scores(30, 10) +
                         "<Node score='lo' x-prunedByAlgorithm='yes' recordCount='30'>"
                         "<SimplePredicate field='X' operator='lessThan' value='0.300000011920929'/>" +
                         scores(28, 2) +
                         "<Extension name='prunedNodes'><Node score='lo' recordCount='28'><CompoundPredicate "
                         "booleanOperator='or'>"
                         "<SimplePredicate field='G' operator='equal' value='c'/>"
                         "<SimplePredicate field='G' operator='equal' value='b&amp;'/></CompoundPredicate>" +
                         scores(28, 0) + "</Node><Node score='hi' recordCount='2'><True/>" + scores(0, 2) +
                         "</Node></Extension></Node><Node score='hi' recordCount='10'><True/>" +
                         scores(2, 8) + "</Node></Node>");
  // A child writes the test of its parent, here as one set instead of two joined comparisons.
  EXPECT_EQ(
      written([&](QRVUXMLostream &out) { root().child(0).child(0).saveNodeCategSetPredicateXML(out); }),
      "<SimpleSetPredicate field='G' booleanOperator='isIn'><Array type='string' n='2'> c b&amp;</Array>"
      "</SimpleSetPredicate>");

  // G is tested only below the pruned node, so it becomes supplementary and not active.
  model.markActiveFields();
  EXPECT_EQ(written([&](QRVUXMLostream &out) { model.writeMiningSchemaXML(out); }),
            "<MiningSchema><MiningField usageType='active' name='X'/><MiningField usageType='supplementary' "
            "name='G'/>"
            "<MiningField usageType='predicted' name='C'/></MiningSchema>");

  root().deleteSolution();
  written([&](QRVUXMLostream &out) { EXPECT_EQ(root().saveNodeXML(out, model), -2); });
}

TEST_F(TreeNodes, AreWrittenOnlyWhileTheirRunGoesOn) {
  struct ShortRun : QRVDTreeGlobal {
    // Answers true twice, for the root and its first child, and false from the third question on.
    bool goesOnWriting(long) override { return ++nodes < 3; }
    int nodes = 0;
  };
  QRVDTreeClassifier cancelled(std::make_shared<ShortRun>());
  cancelled.addFeature("C", QRV_FTR_CLASSIFICATION);
  // The run that is asked belongs to the model passed in, not to the global that the nodes were
  // made with.
  const std::string text =
      written([&](QRVUXMLostream &out) { EXPECT_EQ(root().saveNodeXML(out, cancelled), -2); });
  EXPECT_THAT(text, AllOf(HasSubstr("recordCount='30'>"), Not(HasSubstr("recordCount='28'>"))));
  cancelled.createTestResult();
  written([&](QRVUXMLostream &out) { EXPECT_EQ(cancelled.writeTreeModelExtXML(out), 0); });
  // The empty result above still ended with 0. With a label the writing fails, as the counter is
  // already past its limit.
  cancelled.ivGlobal->ivTestResult->addLabel("lo");
  written([&](QRVUXMLostream &out) { EXPECT_EQ(cancelled.writeTreeModelExtXML(out), -2); });
  cancelled.ivNumberOfClasses = 2;
  EXPECT_EQ(cancelled.readCostMatrix(), -2);
}

TEST_F(TreeNodes, ShowCostsInThePlaceOfCounts) {
  global.ivCostMatrix[1][0] = 2;
  global.ivCostMatrixAdjusted = true;
  // Rows are the actual class and columns the predicted one: calling all records lo costs 10 * 2 =
  // 20, calling them hi costs 30 * 1 = 30. Costs are written as negative numbers, so the cheapest
  // class has the highest one, and the real counts move to x-recordCount.
  EXPECT_THAT(nodes(), HasSubstr("<True/><ScoreDistribution recordCount='-20' x-recordCount='30' value='lo'/>"
                                 "<ScoreDistribution recordCount='-30' x-recordCount='10' value='hi'/>"));
}

TEST_F(TreeNodes, ShowTheirDistributions) {
  const auto statistics = [&] {
    return written([&](QRVUXMLostream &out) { root().writeModelStatsXML(out, model); });
  };
  EXPECT_EQ(statistics(), "");
  // Gives X the range from 0 to 10, which is written as ten intervals of width 1.
  for (const float value : {0.0F, 10.0F}) model.ivFeatures[0]->updateStats(value);
  // In _distr the first index is 0 for all records of a node and class id + 1 for the records of
  // one class; the second index is the feature.
  root().addDistr(model.ivFeatures, true);
  root().child(1).addDistr(model.ivFeatures, false);
  // These have the mean 4 and count in the first, third and last interval; the maximum gets no
  // eleventh one.
  for (const float value : {0.0F, 2.0F, 10.0F})
    static_cast<QRVDTreeContDistribution &>(*root()._distr[0][0]).addElem(value);
  // Class hi, feature G, category c: this is the 0 0 1 in the partition of size 10.
  root()._distr[2][1]->addElem(2);
  root().child(1)._distr[0][2]->addElem(1);

  // X has no value within class lo, so its minimum and maximum still stand at the opposite ends of
  // the float range, where any first value replaces both.
  for (const char *piece :
       {"<ModelStats><Extension><Partition name='lo' size='30'><PartitionFieldStats field='X'><Counts "
        "totalFreq='30'/>"
        "<NumericInfo mean='0' minimum='3.402823466385289e+38' maximum='-3.402823466385289e+38'/><Array",
        "<PartitionFieldStats field='G'><Counts totalFreq='10'/><Array type='int' n='3'> 0 0 1</Array>",
        "</Extension><UnivariateStats field='X'><Counts totalFreq='40'/><NumericInfo mean='4' minimum='0' "
        "maximum='10'/>"
        "<ContStats><Interval closure='openClosed' leftMargin='0' rightMargin='1'/>",
        "leftMargin='9' rightMargin='10'/><Array type='int' n='10'> 1 0 1 0 0 0 0 0 0 1</Array></ContStats>",
        "<UnivariateStats field='C'><Counts totalFreq='40'/><DiscrStats><Array type='int' n='2'> 0 "
        "0</Array>"})
    EXPECT_THAT(statistics(), HasSubstr(piece));
  // The name 1.2 is the way from the root, which is 1, to its second child.
  EXPECT_THAT(nodes(), HasSubstr("recordCount='10'><Extension><Partition name='1.2' size='10'>"
                                 "<PartitionFieldStats field='X'><Counts totalFreq='10'/><Array"));
  EXPECT_THAT(nodes(), HasSubstr("n='2'> 0 1</Array></PartitionFieldStats></Partition></Extension><True/>"));
  root().deleteDistr();
  EXPECT_EQ(statistics(), "");
}

TEST_F(TreeNodes, HaveConfusionsAndCostsInTheExtensionOfTheirModel) {
  const auto extension = [&] {
    return written([&](QRVUXMLostream &out) { model.writeTreeModelExtXML(out); });
  };
  EXPECT_EQ(extension(), "");
  model.createTestResult();
  // Three of four lo records are predicted as lo. That is the row 3 1, and later an error rate of
  // 25 percent.
  for (const int predicted : {0, 0, 0, 1}) global.ivTestResult->updatePrediction(0, predicted);
  // This matrix is written and not ivCostMatrix; a cost this small must not be rounded to 0.
  global.ivGivenCostMatrix[0][1] = 1e-5;
  global.ivCostMatrixGiven = true;
  EXPECT_EQ(
      extension(),
      "<Extension><X-TreeModelExtension><X-ConfusionMatrix><Matrix><Array type='int' n='2'> 3 1</Array>"
      "<Array type='int' n='2'> 0 0</Array></Matrix></X-ConfusionMatrix><X-CostMatrix><Matrix>"
      "<Array type='real' n='2'> 0 1e-05</Array><Array type='real' n='2'> 1 0</Array></Matrix></X-CostMatrix>"
      "</X-TreeModelExtension></Extension>");
  model.calculateErrorRate();
  EXPECT_EQ(global.ivErrorRate, 25);
  EXPECT_EQ(model.correctClassificationSum(), 3);
}

TEST_F(TreeNodes, NeedNoStackAndNoIndentationForTheirDepth) {
  constexpr int Depth = 60000;
  QRVDTreeNodeCl *node = &root().child(1);
  // Goes down through first and second children in turn, so a walk that saves the stack on one
  // side only would not pass.
  for (int i = 0; i < Depth; ++i, node = &node->child(i % 2)) {
    node->_test.emplace(*model.ivFeatures[0], 1.0F);
    node->addChildren();
  }
  EXPECT_EQ(root().countNodes(), Depth + 2);
  // The new leaves hold no records, and the leaf that had the 2 misses is now an inner node.
  EXPECT_EQ(root().misses(), 0);
  qrvForEachNode(root(), [](QRVDTreeNodeCl &each) { each._grpCounts.clear(); });  // for less text
  std::ostringstream text;
  QRVUXMLostream out(text);
  EXPECT_EQ(root().saveNodeXML(out, model), 0);
  // Even one blank of indentation for each level would add about 30000 characters to an average
  // line.
  EXPECT_LT(text.view().size(), 400U * Depth);
}

TEST_F(TreeNodes, TraceTheirEnd) {
  // Done before the trace starts, so its lines show only the end of a root with two leaves.
  root().child(0).deleteChildren();
  const KernelTrace trace(QRVTRC_ALL);
  model.ivRoot.reset();
  const std::string begin = "QRVDTreeNodeCl::~QRVDTreeNodeCl() begin :",
                    end = "QRVDTreeNodeCl::~QRVDTreeNodeCl() end   :";
  const std::string children = "QRVDTreeNodeCl::deleteChildren() ";
  // The destructor of the root calls deleteChildren, which destroys the children in order between
  // its own begin and end. Leaves write no deleteChildren lines.
  EXPECT_THAT(
      trace.lines(),
      ElementsAre(begin, children + "begin _numChildren: 2", children + "delete _children[0]:", begin, end,
                  children + "delete _children[1]:", begin, end, children + "end   _numChildren: 0", end));
}
