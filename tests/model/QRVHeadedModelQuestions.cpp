/*
 * Asks models single questions and compares the answers, for models built from a result, read from
 * a document or packed without a look at the document. ask calls any of the optional-valued
 * questions through a member pointer and turns the outcome into one string, checking on the way
 * that return code and message agree. A built model answers from its result and a read one from
 * its document, so the two may differ for the same data. Messaging is set up and shut down around
 * each test.
 */
#include <gtest/gtest.h>

#include <cstring>
#include <sstream>

#include "QRVCategoricalField.h"
#include "QRVDClassificationResult.h"
#include "QRVDClusteringResult.h"
#include "QRVHeadedModel.h"
#include "QRVModelPacker.h"
#include "QRVMsg.h"

namespace {

class QuestionsTest : public testing::Test {
protected:
  QuestionsTest() { QRVMsg::init({.errorFile = "NONE"}); }
  ~QuestionsTest() override { QRVMsg::exit(); }

  static std::unique_ptr<QRVHeadedModel> model(const std::string &content) {
    return QRVHeadedModel::fromBuffer("<PMML version='2.0'>" + content + "</PMML>");
  }

  // The answer; "-" when there is none, and the number of the message when the question fails.
  template <class Answer, class... Arguments>
  static std::string ask(QRVHeadedModel &model,
                         std::optional<Answer> (QRVHeadedModel::*question)(short &, Arguments...),
                         std::type_identity_t<Arguments>... arguments) {
    // A message left by an earlier question would be taken for this one's. Arguments is deduced
    // from the member pointer alone, because type_identity_t keeps the values out of it; a plain 2
    // is then converted to the parameter's type.
    QRVMsg::getInstance()->iresetMessage();
    // Starts at 1 so that a question that succeeds without setting rc is noticed.
    short rc = 1;
    const std::optional<Answer> answer = (model.*question)(rc, arguments...);
    const int32_t message = QRVMsg::getInstance()->currentError().number;
    EXPECT_EQ(rc, message ? QRV_ERROR : 0);
    if (message) return std::to_string(message);
    std::ostringstream text;
    if (answer) text << *answer;
    return answer ? text.str() : "-";
  }
};

using M = QRVHeadedModel;

TEST_F(QuestionsTest, AreAnsweredForAClusteringThatWasJustBuilt) {
  QRVCategoricalField color("COLOR"), size("SIZE");
  for (QRVCategoricalField *field : {&color, &size}) {
    field->initDiscrStatistics();
    field->setValue("red");
    field->updateDiscrStatistics();
    field->completeDiscrStatistics();
  }
  color.setAlias("R & D");
  QRVDClusteringResult result;
  result.updateName("SEGMENTS");
  result.setMiningSettings("<DataMining type=\"DM_Task\">a &lt; b</DataMining>");
  ASSERT_EQ(result.initialize({{&color}, {&size, QRV_SUPPLEMENTARY}}, {}), 0);
  result.setResultType(QRV_ResultType(11));
  // Cluster 2 is for application alone. The document lists all three, but the built model counts
  // just 1 and 3, so its second cluster is named 3 while that of the read model is named 2.
  for (const QRVString name : {"1", "2", "3"}) {
    const QRVDCluster cluster({name, {{{1}, 0, 1}, {{1}, 0, 1}}});
    EXPECT_EQ(result.addCluster(cluster, name == "2" ? QRV_CLUSTER_FOR_APPLICATION : QRV_CLUSTER_FOR_BOTH),
              0);
  }

  // The model that is built answers from the result, one that is read from the document.
  const auto built = QRVHeadedModel::fromResult(result);
  ASSERT_TRUE(built);
  const auto read = QRVHeadedModel::fromBuffer(std::string(built->getHeadedModelInBuffer()));
  EXPECT_EQ(ask(*read, &M::getTask), result.getMiningSettings().c_str());
  EXPECT_EQ(ask(*read, &M::getNumberOfClusters), "3");
  EXPECT_EQ(ask(*read, &M::getClusterName, 2), "2");
  short rc;
  EXPECT_EQ(built->getFields(rc).at(0).ivName, size.getName());
  EXPECT_EQ(built->getFields(rc).at(1).ivDisplayName, std::nullopt);
  EXPECT_EQ(built->getType(), 11);
  EXPECT_EQ(ask(*built, &M::getPMMLVersion), "2");
  EXPECT_EQ(ask(*built, &M::getTask), "-");
  EXPECT_EQ(ask(*built, &M::getNumberOfClusters), "2");
  EXPECT_EQ(ask(*built, &M::getClusterName, 2), "3");
  // Clusters are numbered from 1, so with two of them both 0 and 3 are out of range.
  EXPECT_EQ(ask(*built, &M::getClusterName, 0), "1822");
  EXPECT_EQ(ask(*built, &M::getClusterName, 3), "1822");
  EXPECT_EQ(ask(*built, &M::getClusteringModelType), "distributionBased");
  // The supplementary field SIZE is left out. COLOR appears under its alias, with the ampersand
  // escaped.
  EXPECT_EQ(ask(*read, &M::getLogicalDataSpec),
            "<DataMining><LogicalDataSpec><MiningField name=\"R &amp; D\" type=\"categorical\"></MiningField>"
            "</LogicalDataSpec></DataMining>");
  // Questions that do not fit the kind of model have no answer, which is not an error: rc is 0 and
  // no message is raised.
  for (const auto question : {&M::getErrorRate, &M::getCostRate}) EXPECT_EQ(ask(*built, question), "-");
  EXPECT_EQ(ask(*built, &M::getTargetField), "-");
  EXPECT_EQ(ask(*built, &M::getNumberOfAssocRules), "-");
}

TEST_F(QuestionsTest, AreAnsweredForAClassificationThatWasJustBuilt) {
  QRVDClassificationResult result(QRV_ResultType(6));  // a tree whose document needs no nodes
  result.setClassFieldName("RISK");
  result.setErrorRate(12.5);
  const auto built = QRVHeadedModel::fromResult(result);
  EXPECT_EQ(ask(*built, &M::getTargetField), "RISK");
  EXPECT_EQ(ask(*built, &M::getErrorRate), "12.5");
  // No cost rate was set on the result; 100 is what it then gives.
  EXPECT_EQ(ask(*built, &M::getCostRate), "100");
}

TEST_F(QuestionsTest, TheErrorRateComesFromAWholeConfusionMatrix) {
  // The rate is the share of the counts off the diagonal, in percent: (10 + 5) / (50 + 10 + 5 +
  // 35) = 15. Two rows of three are not square, a sum of 0 allows no division, and a negative size
  // or no rows give no matrix; in these cases there is no rate, yet no message either.
  const std::pair<const char *, const char *> cases[] = {
      {"<Array n='2'>50 10</Array><Array n='2'>5 35</Array>", "15"},
      {"<Array n='3'>50 10 0</Array><Array n='3'>5 35 0</Array>", "-"},
      {"<Array n='1'>0</Array>", "-"},
      {"<Array n='-1'>7</Array>", "-"},
      {"", "-"},
  };
  for (const auto &[rows, rate] : cases) {
    const auto tree = model("<TreeModel x-costRate='0'><X-ConfusionMatrix>" + std::string(rows) +
                            "</X-ConfusionMatrix></TreeModel>");
    EXPECT_EQ(ask(*tree, &M::getErrorRate), rate) << rows;
    // A rate of 0 that the document states is an answer, unlike a missing one.
    EXPECT_EQ(ask(*tree, &M::getCostRate), "0");
  }
}

TEST_F(QuestionsTest, FailWhenTheModelLacksWhatItMustHave) {
  EXPECT_EQ(ask(*model("<ClusteringModel modelClass='centerBased'/>"), &M::getNumberOfClusters), "1821");
  EXPECT_EQ(
      ask(*model("<ClusteringModel modelClass='centerBased' numberOfClusters='1'/>"), &M::getClusterName, 1),
      "1827");
  // A clustering result given a regression type has no target field to offer.
  QRVDClusteringResult withoutTarget;
  withoutTarget.setResultType(QRV_LINEAR_REGRESSION);
  EXPECT_EQ(ask(*M::fromResult(withoutTarget), &M::getTargetField), "1825");
  EXPECT_EQ(ask(*model("<AssociationModel/>"), &M::getNumberOfAssocRules), "1823");
  EXPECT_EQ(ask(*model("<DataField name='a' optype='ordinal'/>"), &M::getLogicalDataSpec), "1222");
  // The display name of b equals the name of a, so the two fields could not be told apart in the
  // specification.
  EXPECT_EQ(ask(*model("<DataField name='a' optype='continuous'/><DataField name='b' displayName='a'"
                       " optype='continuous'/>"),
                &M::getLogicalDataSpec),
            "1200");
}

TEST_F(QuestionsTest, TheFirstTellsThatTheScanFailedAndTheNextWhatItFound) {
  // Packs the text without scanning it, so the first question that needs the content has to set
  // off the scan. Kind and name come from the caller, whatever the document says.
  const auto stored = [](const char *pmml) {  // by a tool that did not look into the document
    QRVModelPacker packer(QRVString::getDefaultConverter());
    packer.sputc(*pmml);  // a stream hands over single characters too
    packer.sputn(pmml + 1, strlen(pmml) - 1);
    return QRVHeadedModel::fromBuffer(packer.finish(QRV_LINEAR_REGRESSION, "M"));
  };
  const auto regression = stored("<PMML version='2.0'><RegressionModel targetFieldName='t'/></PMML>");
  EXPECT_EQ(regression->getType(), QRV_LINEAR_REGRESSION);  // needs no scan
  // The first question reports the failed scan with 1829. What the scan found is kept, so the same
  // question then gets its answer; the version is a number and prints as 2.
  EXPECT_EQ(ask(*regression, &M::getPMMLVersion), "1829");
  EXPECT_EQ(ask(*regression, &M::getPMMLVersion), "2");

  // What the XML library only warns of does not end the scan.
  const auto warned = stored(
      "<!DOCTYPE PMML [<!ATTLIST PMML a CDATA #IMPLIED a CDATA #IMPLIED>]>"
      "<PMML version='2.0'><RegressionModel targetFieldName='t'/></PMML>");
  EXPECT_EQ(ask(*warned, &M::getPMMLVersion), "1829");
  EXPECT_EQ(ask(*warned, &M::getPMMLVersion), "2");

  // There is no PMML element to take a version from, so asking again does not help.
  const auto other = stored("<html/>");
  for (int i = 0; i < 2; ++i) {
    short rc = 0;
    EXPECT_FALSE(other->getPMMLVersion(rc));
    EXPECT_EQ(rc, QRV_ERROR);
  }
}

}  // namespace
