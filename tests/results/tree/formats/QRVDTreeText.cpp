/*
 * Reads and writes the plain text form of a tree, its distributions and its rules. The central
 * check is the round trip: a block that is read must be written again character for character.
 * Other tests damage the block at one place, or prepare a model with its own features before
 * reading into it. Reading does not replace the model, so a test that reads more than once starts
 * anew in between.
 */
#include "hostLocale.h"
#include "results/tree/reading.h"

using testing::ElementsAre;

namespace {

const std::string header = "Command Line: \nProgram Version: March 1, 1998\nOutput File Version: 2.0\n\n";
// Type 0 is a continuous feature with its range, 1 a categorical one with its labels and 2 the
// class. A node has its label, its numbers and, if it has children, the test that parts them; the
// children follow at once, first child first.
const std::string block =
    "\nTITLE\n" + header +
    "mode 0\nclasses 2 features 3\n"
    "age\n0 64 18 37.5\ncar type\n1 2\nvan\nsports\nrisk\n2 2\nlow\nhigh\n\n"
    "low\npoints 100 error 30 distribution 70 30  children 2 test \nage\n < 30.5\n"
    "high\npoints 40 error 15 distribution 15 25  children 0 \n"
    "low\npoints 60 error 5 distribution 55 5  children 2 test \ncar type\n in 1\nsports\n"
    "high\npoints 5 error 1 distribution 1 4  children 0 \n"
    "low\npoints 55 error 1 distribution 54 1  children 0 \n";

class TreeText : public TreeReadingTest {
protected:
  // Reads into the model as it stands, unlike read(), so that features can be added beforehand.
  short readBlock(const std::string &text, bool resetCounts = false) {
    std::istringstream in(text);
    return model->readTree("TITLE", in, resetCounts);
  }
  std::string written() {
    std::ostringstream out;
    model->printClassificationTree({}, "TITLE", out);
    return out.str();
  }
  void SetUp() override { startAnew(); }

  const HostLocale host;  // changes nothing in a file
};

}  // namespace

TEST_F(TreeText, WhatIsReadIsWrittenAgain) {
  // The numbers fit two records with the values 2 and 4: sum 6, sqSum 4 + 16 = 20, and around the
  // label 3 an error of 1 + 1 = 2.
  const std::string regression = "\nTITLE\n" + header + "mode 0\nclasses 1 features 1\nprice\n3 4 2 3\n\n" +
                                 "3\npoints 2 error 2 sum 6 sqSum 20 children 0 \n";
  for (const std::string &text : {block, regression}) {
    startAnew();
    // The block in front has a title that only begins like the wanted one; the reader must pass
    // over it.
    ASSERT_EQ(readBlock(replaced(regression, "TITLE", "TITLE 2") + text), 0);
    EXPECT_EQ(written(), text);
  }
}

TEST_F(TreeText, CountsCanBeResetAndAreNotWrittenForAnApplication) {
  ASSERT_EQ(readBlock(block, true), 0);
  // The reset clears the working counts, while the counts of the training are kept.
  EXPECT_EQ(nodes(), "low(70 30)[high(15 25)low(55 5)[high(1 4)low(54 1)]]");
  EXPECT_THAT(model->ivRoot->_grpCounts, ElementsAre(0, 0));
  model->ivGlobal->ivMode = QRV_APPLY_MODE;
  const std::string text = written();
  EXPECT_THAT(text, testing::EndsWith("low\npoints 0 error 0 children 0 \n"));
  // The whole subtree of a deleted node is left out, so the first child is now the last thing
  // written.
  model->ivRoot->child(1)._deleted = true;
  EXPECT_THAT(written(), testing::EndsWith("30.5\nhigh\npoints 0 error 0 children 0 \n"));
  startAnew();
  // This text was written before the deletion and has no distributions, yet it can be read with
  // all its leaves.
  ASSERT_EQ(readBlock(text), 0);
  EXPECT_EQ(model->ivRoot->countLeaves(), 3);
}

TEST_F(TreeText, WhatCannotBeReadIsToldByItsPlace) {
  // Gives the block up to a piece, to let the input end there.
  const auto cutAt = [](const char *piece) { return block.substr(0, block.find(piece)); };
  // The number in parentheses tells which part was being read. The huge counts of features and set
  // members must fail where the text ends or does not fit, not by asking for memory. A title must
  // match to its last blank.
  const struct {
    std::string text;
    int message;
    const char *told;
  } cases[] = {{"TITLE \n", 8404, "(6)"},
               {replaced(block, "2.0", "2.01"), 8408, ""},
               {replaced(block, "classes 2", "classes -1"), 8404, "(7)"},
               {replaced(cutAt("sports"), "features 3", "features 2000000000"), 8404, "(1)"},
               {cutAt("points"), 8404, "(2)"},
               {replaced(block, "70 30  children 2 test", "70"), 8404, "(2)"},
               {cutAt("age\n <"), 8404, "(3)"},
               {cutAt(" < 30"), 8404, "(4)"},
               {replaced(block, " < 30.5", " in 0"), 8404, "(4)"},
               {replaced(block, " in 1", " in 2000000000"), 8404, "(5)"},
               {replaced(block, "age\n <", "Age\n <"), 8405, "Age"}};
  for (const auto &[text, message, told] : cases) {
    startAnew();
    EXPECT_EQ(readBlock(text), -2) << text;
    EXPECT_EQ(raised().at(0), message) << text;
    EXPECT_THAT(raisedTexts, testing::HasSubstr(told)) << text;
  }
}

TEST_F(TreeText, ATestMatchesTheFeaturesThatItHas) {
  // Adds the features in another order than the block has them, and knows sports but not van.
  const auto readInTest = [&](QRVFTRTYPE typeOfAge, bool hasClassField) {
    startAnew();
    model->ivGlobal->ivAddNewClassLabels = true;
    model->ivGlobal->ivHasClassField = hasClassField;
    model->addFeature("car type", QRV_FTR_CATEGORICAL).ivHashTable.convert("sports", false);
    model->addFeature("age", typeOfAge);
    readBlock(block);
    return raised();
  };
  // First the type of age differs, then a class field is demanded that the test does not have.
  EXPECT_THAT(readInTest(QRV_FTR_CATEGORICAL, false), ElementsAre(8406));
  EXPECT_THAT(readInTest(QRV_FTR_CONTINUOUS, true), ElementsAre(8405));
  ASSERT_THAT(readInTest(QRV_FTR_CONTINUOUS, false), ElementsAre());
  // Indices and ids are those of the test: age is feature 1 instead of 0, and sports is id 0
  // instead of 1.
  EXPECT_EQ(model->ivRoot->_test->ftrNum(), 1);
  EXPECT_THAT(model->ivRoot->child(1)._test->ivSet.ids(), ElementsAre(0));
}

TEST_F(TreeText, DistributionsComeBackFromTheirSection) {
  ASSERT_EQ(readBlock(block), 0);
  model->ivRoot->addDistr(model->ivFeatures, false);
  // Neither reading nor printing gets here, because both stop at a node without distributions;
  // that is why the 9 9 9 is left alone.
  model->ivRoot->child(1).child(0).addDistr(model->ivFeatures, false);  // below a node without any
  // The first line has maximum, minimum and mean of age before its ten intervals; the others have
  // one count for each category.
  const std::string lines = "60 20 35.5 1 0 0 0 2 0 0 0 0 3 \n4 2 \n5 1 \n\n";
  std::istringstream in(lines + "9 9 9");
  model->ivRoot->readDistr(in);
  std::ostringstream out;
  model->printDistr("D", out);
  model->ivGlobal->ivCollectStatistics = false;
  // Adds nothing to the text, as no statistics are collected any more.
  model->printDistr("D", out);
  EXPECT_EQ(out.str(), "\n\nD\n" + lines);
}

TEST_F(TreeText, RulesNameTheWayToEachLeaf) {
  ASSERT_EQ(readBlock(block), 0);
  std::ostringstream out;
  const char *arguments[] = {"0", "1", "2", "3", "4", "secret", "6"};
  // Without a name for the rules nothing is written, so the text below comes from the second call
  // alone.
  model->printRules(arguments, out);
  model->ivGlobal->ivRulesName = "rules";
  model->printRules(arguments, out);
  // The sixth argument is masked whatever it contains. Each leaf gets one rule with the conditions
  // from the root down, and on the way to a second child the condition is turned round: < becomes
  // >=, and in becomes not in.
  EXPECT_EQ(out.str(), replaced(header, ": ", ": 0 1 2 3 4 XXXXXXXX 6 ") +
                           "\n        Classification Rules\n        ~~~~~~~~~~~~~~~~~~~~\n\n"
                           "\tIf ( age: < 30.5 )\n\tthen high\n\n"
                           "\tIf ( age: >= 30.5 )\n\tand ( car type: in  [ sports ] )\n\tthen high\n\n"
                           "\tIf ( age: >= 30.5 )\n\tand ( car type: not in  [ sports ] )\n\tthen low\n\n");
  out.str("");
  model->ivGlobal->ivOut = &out;
  model->ivRoot->deleteChildren();
  model->ivRoot->deleteSolution();
  model->ivRoot->printRules(model->ivFeatures);
  // A root without children has no conditions, so only its label is left.
  EXPECT_EQ(out.str(), "\tlabel = low\n\n");
  std::ostringstream given;
  out.str("");
  // Without a stream the text goes to ivOut, and it must be the same as on a given stream.
  model->ivRoot->print(model->ivFeatures);
  model->ivRoot->print(model->ivFeatures, given);
  EXPECT_EQ(out.str(), given.str());
}

TEST_F(TreeText, PartsHaveDisplays) {
  ASSERT_EQ(readBlock(block), 0);
  std::stringstream text;
  model->classFeature().print(text);
  QRVDTreeSet set;
  std::istringstream ids("4 2 ]");
  testing::internal::CaptureStderr();
  // Three ids are asked for and the bracket comes after two; the read fails but keeps 4 and 2, as
  // the print below shows.
  EXPECT_EQ(set.read(ids, 3), -2);
  EXPECT_EQ(testing::internal::GetCapturedStderr(), "QRVDTreeSet::read -  read error\n");
  set.print(text);
  EXPECT_EQ(text.str(), "risk\n2 2 items. \n(low -> 0)\t(high -> 1)\t\n [ 4 2 ]");

  testing::internal::CaptureStdout();
  model->ivGlobal->ivCostMatrix.print("M");
  EXPECT_EQ(testing::internal::GetCapturedStdout(),
            "matrix M size - 2 rows, 2 columns\n    values:\n"
            "        row 1  0.000000 1.000000\n        row 2  1.000000 0.000000\n");
}
