/*
 * Exercises a classification result from its labels to its document. Labels come first, since
 * predictions are counted per pair of known classes and are refused without them. Refused calls
 * return -2, and their messages are compared in the order in which they were raised. The last test
 * changes the type of one result and watches which sections its document gains or loses; a test of
 * a tree can be written only after it has been given a tree.
 */
#include "QRVDClassificationResult.h"

#include "QRVCategoricalField.h"
#include "QRVDTreeClassifier.h"
#include "messaging/raised.h"

using testing::ElementsAre;

namespace {

class ClassificationResult : public RaisingTest {
protected:
  // The elements that are near the top of the document.
  std::string outline(short expected = 0) const {
    // Writes the result and picks the names of the elements indented by one blank, leaving out
    // closing tags. In a line that starts with a blank and <TreeModel, the name begins at position
    // 2 and the next blank is at 11, so nine characters are taken. The full text stays in document
    // for closer checks.
    std::stringstream text;
    QRVUXMLostream out(text);
    EXPECT_EQ(result.saveResults(out), expected);
    std::string all;
    for (std::string line; std::getline(text, line);) {
      const size_t indent = line.find('<');
      if (indent == 1 && line[2] != '/') all += line.substr(2, line.find_first_of(" >", 2) - 2) + " ";
    }
    document = text.str();
    return all;
  }

  QRVDClassificationResult result;
  mutable std::string document;
};

}  // namespace

TEST_F(ClassificationResult, TakesEachLabelOnce) {
  // The empty label and the second a are passed over, which gives 1 and not an error. Once there
  // are labels, a further list is refused even though c is new; c gets in through addLabel.
  EXPECT_EQ(result.setLabels({"a", "", "b", "a"}), 1);
  EXPECT_EQ(result.setLabels({"c"}), -2);
  EXPECT_EQ(result.addLabel("b"), 1);
  EXPECT_EQ(result.addLabel(""), 1);
  EXPECT_EQ(result.addLabel("c"), 0);
  EXPECT_THAT(result.getLabels(), ElementsAre("a", "b", "c"));
  EXPECT_THAT(raised(), ElementsAre(2042, 2039, 2042, 2042));
}

TEST_F(ClassificationResult, CountsOnlyClassesThatItKnows) {
  QRVArray<long> counts;
  counts.addAsLast(7);
  EXPECT_EQ(result.updatePrediction(0, 0), -2);
  EXPECT_EQ(result.setPredictions("a", &counts), -2);
  for (const char *label : {"a", "b"}) result.addLabel(label);
  // With two labels the valid indexes are 0 and 1, so 2 is refused both as actual and as predicted
  // class. None of the refused calls leaves counts for a.
  EXPECT_EQ(result.updatePrediction(2, 0), -2);
  EXPECT_EQ(result.updatePrediction(0, 2), -2);
  EXPECT_EQ(result.setPredictions("", &counts), -2);
  EXPECT_EQ(result.setPredictions("c", &counts), -2);
  EXPECT_THAT(raised(), ElementsAre(2046, 2046, 2047, 2047, 2041, 2040));
  EXPECT_EQ(result.getPredictions("a"), nullptr);

  // The row of b starts as 7 alone and grows when class 1 is predicted: two records that are b
  // make it 7, 2. The record that is a creates the row 0, 1. The first argument of
  // updatePrediction is the actual class, the second the predicted one.
  EXPECT_EQ(result.setPredictions("b", &counts), 0);
  for (const long actual : {0, 1, 1}) EXPECT_EQ(result.updatePrediction(actual, 1), 0);
  EXPECT_THAT(*result.getPredictions("a"), ElementsAre(0, 1));
  EXPECT_THAT(*result.getPredictions("b"), ElementsAre(7, 2));
  // A null array drops the row, so the 7 counted before is gone and the count reads 0.
  result.setPredictions("b", nullptr);
  EXPECT_EQ(result.getCount(1, 0), 0);
}

TEST_F(ClassificationResult, LosesItsSensitivitiesToANamelessField) {
  EXPECT_EQ(result.setSensitivity({"A"}, {0.5, 0.25}), 0);
  EXPECT_THAT(result.getSensitivity(), ElementsAre(0.5, 0.25));
  // The refused call does not keep the former values: names and sensitivities are both empty
  // afterwards. The call above shows that the two lists need not be equally long.
  EXPECT_EQ(result.setSensitivity({"A", ""}, {1}), -2);
  EXPECT_TRUE(result.getFieldNames().empty() && result.getSensitivity().empty());
  EXPECT_THAT(raised(), ElementsAre(2065));
}

TEST_F(ClassificationResult, WritesWhatItsTypeHas) {
  QRVCategoricalField field("C");
  field.initDiscrStatistics();
  field.completeDiscrStatistics();
  ASSERT_EQ(result.initialize({{&field}}, {}), 0);
  result.setMiningSettings("<DataMining/>");
  result.setResultType(static_cast<QRV_ResultType>(6));
  EXPECT_EQ(outline(), "Header DataDictionary ");
  result.setResultType(static_cast<QRV_ResultType>(9));
  EXPECT_EQ(outline(), "Header DataDictionary MiningSchema ModelStats ");
  // This type needs a tree, and the result has none yet, so writing fails.
  result.setResultType(QRV_TREE_CLASSIFICATION_TEST);
  outline(-2);

  auto tree = std::make_unique<QRVDTreeClassifier>(std::make_shared<QRVDTreeGlobal>());
  tree->ivGlobal->ivMode = QRV_TEST_MODE;
  tree->addFeature("C", QRV_FTR_CLASSIFICATION).ivHashTable.convert("only", false);
  // The node gets a plain pointer to the global data, which the tree owns through its shared
  // pointer. Moving the tree into the result leaves that object where it is, so the pointer stays
  // valid.
  tree->ivRoot = std::make_unique<QRVDTreeNodeCl>(1, 0, tree->ivGlobal.get());
  result.setTreeClassifier(std::move(tree));
  EXPECT_EQ(outline(), "Header DataDictionary TreeModel ");
  // The cost rate is written as 100 although none has been set yet, and an empty model name is
  // still written.
  EXPECT_THAT(document, testing::HasSubstr(
                            R"(<TreeModel modelName="" functionName="classification" )"
                            R"(splitCharacteristic="binarySplit" x-type="validation" x-costRate="100">)"));
  EXPECT_THAT(document, Not(testing::HasSubstr("ScoreDistribution")));
  result.setErrorRate(12.5);
  result.setCostRate(80);
  EXPECT_EQ(std::pair(result.getErrorRate(), result.getCostRate()), std::pair(12.5, 80.0));
}
