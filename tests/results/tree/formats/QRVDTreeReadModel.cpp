/*
 * Reads whole PMML tree models, the program's own and foreign ones, and checks the resulting tree
 * or the messages of a failed read. Cases are made by replacing a piece of two sample texts, so a
 * test shows just what differs from a readable model. A read starts with a new model, and the
 * messages are fetched after it, before the next case. The last test loads the same text as a
 * classification result, which needs only the frame around the nodes.
 */
#include "results/tree/reading.h"

using testing::ElementsAre;
using TreeReader = TreeReadingTest;

TEST_F(TreeReader, AnOwnModelGetsItsIdsFromTheDictionaryAndItsSplitsFromFirstChildren) {
  ASSERT_EQ(read(ownTree), 0);
  EXPECT_THAT(raised(), ElementsAre());
  EXPECT_FALSE(model->ivForeignModel);
  ASSERT_EQ(model->ivNumberOfFeatures, 2);
  EXPECT_EQ(model->classFeature().name(), "C");
  // The counts of two children add up to those of their parent: 20 + 8 = 28 and 1 + 11 = 12.
  EXPECT_EQ(nodes(), "lo(28 12)[lo(20 1)hi(8 11)[hi(0 10)lo(8 1)]]");
  // The XML has predicates at the children, while the tree keeps one test at the parent, taken
  // from the first child.
  EXPECT_EQ(model->ivRoot->_test->ivThreshold, 21.5f);
  EXPECT_THAT(model->ivRoot->child(1)._test->ivSet.ids(), ElementsAre(3, 1));
  // The root has depth 0.
  EXPECT_EQ(model->ivRoot->child(1).child(0)._depth, 2);
  EXPECT_EQ(hasScoreDistributions, 1);
  EXPECT_FALSE(model->ivGlobal->ivCostMatrixGiven);

  EXPECT_TRUE(model->ivGlobal->ivCollectStatistics);
  EXPECT_EQ(model->ivFeatures[0]->mmax(), 40);
  // An unreadable statistic does not stop the reading; it only switches the collecting of
  // statistics off.
  ASSERT_EQ(read(replaced(ownTree, "maximum=\"40\"", "maximum=\"x\"")), 0);
  EXPECT_FALSE(model->ivGlobal->ivCollectStatistics);
}

TEST_F(TreeReader, AnotherMakersModelGetsItsIdsFromItsNodesAndDummiesForFurtherChildren) {
  ASSERT_EQ(read(foreignTree), 0);
  EXPECT_TRUE(model->ivForeignModel);
  EXPECT_THAT(model->ivFeatures[0]->ivHashTable.gen_map(), ElementsAre("sunny", "rain"));
  // The tree stays binary: the second child of the root is a dummy that holds the further
  // children. It has the score of its parent and the counts that the first child leaves over: 10 -
  // 4, 6 - 6 and 4 - 0.
  EXPECT_EQ(nodes(), "no(10 6 4)[yes(4 6 0)no(6 0 4)[maybe(0 0 1)no(1 0 0)]]");
  // A foreign tree is led by the predicates of its nodes, so there is no test at the parent.
  EXPECT_TRUE(model->ivRoot->child(1)._predicate && !model->ivRoot->_test);
  EXPECT_EQ(hasScoreDistributions, 0);

  const std::string regression = replaced(foreignTree, "\"categorical\"", "\"continuous\"");
  // With a continuous target the score is a number; what follows the number is ignored.
  ASSERT_EQ(read(replaced(regression, "score=\"no\"", "score=\"17.25 kg\"")), 0);
  EXPECT_EQ(model->ivNumberOfClasses, 1);
  EXPECT_EQ(model->ivRoot->_label, 17.25f);
}

TEST_F(TreeReader, AnOwnModelOfTheOldVersionHasItsOwnElementName) {
  std::string old = replaced(ownTree, "\"2.0\"", "\"1.1\"");
  // Version 1.1 expects Predicate as the element name, so the newer name is refused until the loop
  // below has replaced it everywhere.
  EXPECT_EQ(read(old), -2);
  EXPECT_THAT(raised(), ElementsAre(8645, 8660));
  while (old.find("SimplePredicate") != old.npos) old = replaced(old, "SimplePredicate", "Predicate");
  ASSERT_EQ(read(old), 0);
  // Here the table has just these two categories, while the same field had an id of 3 when read in
  // the newer version.
  EXPECT_THAT(model->ivFeatures[1]->ivHashTable.gen_map(), ElementsAre("a", "c"));
}

TEST_F(TreeReader, ATestTakesOnlyOwnModelsThatKnowItsCategoricalFields) {
  // The checks come in this order: maker, version, fields. OTHER is lacking in the third model
  // too, yet only its version is reported. The second case shows that the maker is recognised by a
  // word whose case matters.
  const std::pair<std::string, int> cases[] = {{foreignTree, 8668},
                                               {replaced(ownTree, "Copyright", "copyright"), 8668},
                                               {replaced(ownTree, "\"2.0\"", "\"1.1\""), 8669},
                                               {ownTree, 8664}};
  for (const auto &[text, message] : cases) {
    startAnew();
    model->addFeature("OTHER", QRV_FTR_CATEGORICAL);
    model->addFeature("C", QRV_FTR_CLASSIFICATION);
    // The last argument is false for a test, which brings its own features; the read() of the
    // fixture passes true.
    EXPECT_EQ(model->readTreeXML(parsed(text), hasScoreDistributions, false), -2);
    EXPECT_THAT(raised(), ElementsAre(message));
  }
}

TEST_F(TreeReader, CostsStayInsideTheirMatrixAndCountsAreNotTakenForCosts) {
  // Too much on purpose: a 3 on the diagonal, a third column, an empty row, a comment before a
  // number, letters after it and a row too many.
  const std::string costs =
      "<X-CostMatrix><Matrix><Array>3 2.5 7</Array><Array/><Array><!-- -->4x</Array>"
      "<Array>9 9</Array></Matrix></X-CostMatrix>";
  // When recordCount holds a negative cost, the count has to come from x-recordCount.
  const std::string text =
      replaced(ownTree, "recordCount=\"28\"", "recordCount=\"-48\" x-recordCount=\"27\"");
  ASSERT_EQ(read(replaced(text, "<X-ConfusionMatrix/>", costs)), 0);
  const QRVDTreeGlobal &global = *model->ivGlobal;
  EXPECT_TRUE(global.ivCostMatrixGiven);
  for (const QRVDTreeMatrix &matrix : {global.ivCostMatrix, global.ivGivenCostMatrix})
    EXPECT_THAT(std::vector(matrix[0], matrix[0] + 4), ElementsAre(0, 2.5, 4, 0));
  EXPECT_THAT(model->ivRoot->_modelGrpCounts, ElementsAre(27, 12));
}

TEST_F(TreeReader, WhatCannotBeReadHasItsMessage) {
  const char *threshold = "<SimplePredicate field=\"X\" operator=\"lessThan\" value=\"21.5\"/>";
  const struct {
    const std::string &model;
    std::string piece, other;
    std::vector<int> messages;
  } cases[] = {
      {ownTree, "<TreeModel m", "<TreeModel/><TreeModel m", {8660}},
      {ownTree, "\"continuous\"", "\"Continuous\"", {8657}},
      {ownTree, "\"supplementary\"", "\"predicted\"", {8652}},
      {ownTree, "\"predicted\"", "\"active\"", {8659}},
      {ownTree,
       "<MiningSchema>",
       "<MiningSchema><MiningField name='A'/><MiningField name='B'/>",
       {8664, 8664}},
      {ownTree, "<Node score=\"lo\">", "<Node>", {8654, 8660}},
      {ownTree, "<Node score=\"lo\">", "<Node score='unknown'>", {8654, 8660}},
      {ownTree, "<Extension name", "<Node score='lo'/><Extension name", {8656, 8660}},
      {ownTree, "\"or\"", "\"and\"", {8644, 8660}},
      {ownTree, threshold, "<True/>", {8645, 8660}},
      {ownTree, "field=\"X\" op", "field=\"x\" op", {8405, 8660}},
      {ownTree, "field=\"X\" op", "field=\"C\" op", {8662, 8660}},
      {ownTree, threshold, std::string(threshold) + threshold, {8646, 8660}},
      {ownTree, "lessThan", "lessOrEqual", {8647, 8660}},
      {ownTree, "21.5", "21,5", {8648, 8660}},
      {ownTree, "\"G\" operator=\"equal\" value=\"c\"", "\"X\"", {8649, 8660}},
      {ownTree, "\"equal\"", "\"notEqual\"", {8650, 8660}},
      {foreignTree, "field=\"WIND\"", "field=\"RAIN\"", {8665}},
      {foreignTree, "<SimplePredicate field=\"SKY\"", "<SimpleSetPredicate field=\"SKY\"", {8645, 8660}},
  };
  for (const auto &[text, piece, other, messages] : cases) {
    EXPECT_EQ(read(replaced(text, piece, other)), -2) << other;
    EXPECT_EQ(raised(), messages) << other;
  }
}

TEST_F(TreeReader, AnotherMakersSetOfCategoriesIsRefusedWhereverARecordCouldComeToIt) {
  // The place of first is one where records are compared; the False in last can be replaced by a
  // set without any message.
  const std::string first = R"(<SimplePredicate field="SKY" operator="equal" value="sunny"/>)",
                    last = "<False/>", set = "<SimpleSetPredicate field='SKY' booleanOperator='isIn'/>";
  const auto either = [](const std::string &operands) {
    return "<CompoundPredicate booleanOperator='surrogate'>" + operands + "</CompoundPredicate>";
  };
  const struct {
    std::string piece, other;
    std::vector<int> messages;
  } cases[] = {{first, either(first + set), {8645, 8660}},
               {first, either(first + either(either(set) + first)), {8645, 8660}},
               {first, either("<Predicate field='SKY'/>"), {8645, 8660}},  // of the other version
               {first, either(first + "<Extension>" + set + "</Extension>"), {}},
               {first, "<Extension>" + set + "</Extension>" + first, {}},
               {last, set, {}},
               {last, either(set), {}}};
  for (const auto &[piece, other, messages] : cases) {
    // In a surrogate the set counts even behind a comparison that can be evaluated, because that
    // one may be unknown for some record. Inside an extension it is not an operand and does no
    // harm.
    EXPECT_EQ(read(replaced(foreignTree, piece, other)), messages.empty() ? 0 : -2) << other;
    EXPECT_EQ(raised(), messages) << other;
  }
}

TEST_F(TreeReader, NoDepthIsTooMuchButClassesCanBe) {
  std::string children, classes;
  // Each further child adds a dummy, so a long row of siblings becomes an equally deep tree. The
  // sample brings the other 3 leaves.
  for (int i = 0; i < 30000; ++i) children += "<Node score='no'><False/></Node>";
  ASSERT_EQ(read(replaced(foreignTree, "<Node score=\"yes\">", children + "<Node score='yes'>")), 0);
  EXPECT_EQ(model->ivRoot->countLeaves(), 30003);

  // These labels alone reach the limit, and the words that the sample uses as scores come on top.
  for (int i = 0; i < QRVDTreeClassifier::cvMaxClasses; ++i)
    classes += "<ScoreDistribution value='" + std::to_string(i) + "'/>";
  EXPECT_EQ(read(replaced(foreignTree, "<True/>", classes)), -2);
  EXPECT_THAT(raised(), ElementsAre(8660));
}

TEST_F(TreeReader, AClassificationResultLoadsTheFrameOfTheModel) {
  QRVDClassificationResult result;
  ASSERT_EQ(result.loadResults({ownTree}, nullptr), 0);
  EXPECT_THAT(raised(), ElementsAre());
  EXPECT_EQ(result.getName(), "T40");
  EXPECT_EQ(result.findFieldByIndicator(QRV_PREDICTED)->getName(), "C");
  EXPECT_EQ(result.getContinuousFields().at(0).field->getContStatistics()->getMaximum(), 40);

  // Each text has what the one before it lacked, and the message names the next lacking element.
  // The model element is found by its place, since T is accepted for it, and the last case shows
  // that ModelStats may come before MiningSchema.
  const std::pair<const char *, const char *> lacking[] = {
      {"<P/>", "DataDictionary"},
      {"<P><DataDictionary/></P>", "TreeModel"},
      {"<P><DataDictionary/><T/></P>", "MiningSchema"},
      {"<P><DataDictionary/><T><MiningSchema/></T></P>", "ModelStats"},
      {"<P><DataDictionary/><T><ModelStats/><MiningSchema/></T></P>", "Node"}};
  for (const auto &[text, element] : lacking) {
    EXPECT_EQ(result.loadResults({text}, nullptr), -2);
    EXPECT_THAT(raised(), ElementsAre(2530));
    EXPECT_THAT(raisedTexts, testing::HasSubstr(element));
  }
}
