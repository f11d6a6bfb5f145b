/*
 * Builds a prediction result with regions and a quantile, writes it as a document and loads that
 * into a second result for comparison. The quantiles are no part of this document; they are
 * written and read by calls of their own, and only after the document has given the reader its
 * fields. Other cases damage one piece of the text and expect a refusal with a telling message.
 */
#include "QRVDPredictionResult.h"

#include "results/customers.h"
#include "results/pmml.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

namespace {

// The colour is predicted by the hour and the children.
class PredictionTest : public Customers {
protected:
  // The fields must be given first, since the setters after them refer to fields by name and the
  // partitions hold one statistic for each field.
  PredictionTest() {
    giveFields(result);
    result.updateName("COLORS");
    result.setActiveFieldNames({"CHILDREN"});
    result.setPredictedFieldName("COLOR");
    result.setNbOfPredictedValues(3);  // one more than there are
    result.setMeanOfPredictedField(1 / 3.0);

    // The & in the quantile's name shows whether names are escaped in the XML.
    QRVDRegion leaf(early("2"), QRV_LEAF_REGION), quantile(late("R&D"), QRV_QUANTILE_REGION);
    // Refers to the region named 1, which is added first below.
    leaf.parentName = "1";
    leaf.weight = 0.5;
    leaf.centerCoordinates = {10, 1};
    leaf.variances = {4};
    quantile.setErrors({1.5, 1, 4, 0.25});
    // A plain partition becomes a region too: the document shows it as a BRANCH with weight 1 and
    // no parent.
    EXPECT_EQ(result.addPartition(early("1")), 0);
    for (const QRVDRegion &region : {leaf, quantile, QRVDRegion(late("3"), QRV_CONSTANT_REGION)})
      EXPECT_EQ(result.addRegion(region), 0);
  }
  short load(const std::string &document) { return read.loadResults(QRVDMemData{document}, nullptr); }

  // The first is written, the second is what load() fills, so neither can hide what the document
  // lacks.
  QRVDPredictionResult result, read;
};

TEST_F(PredictionTest, IsWrittenAsADocumentWithoutItsQuantiles) {
  result.setMiningSettings("<DataMining/>");
  result.setVersionNumber(6.1);
  const std::string document = documentOf(result);
  // Positions count the written regions 1, 2 and 3 from 0, although the quantile was added between
  // the last two. One constant region is enough for hasConstantRegions.
  for (const char *piece :
       {R"(version="8.1")",
        R"(<RBFModel modelName="COLORS" meanPredictedValue="0.3333333333333333" hasConstantRegions="1">)",
        R"(<Region name="1" parentName="" position="0" type="BRANCH" weight="1" isConstant="0">)",
        R"(<Region name="3" parentName="" position="2" type="CONSTANT" weight="1" isConstant="1">)",
        R"(
  <Region name="2" parentName="1" position="1" type="LEAF" weight="0.5" isConstant="0">
   <Centers>
    <Array n="2" type="real"> 10 1</Array>
   </Centers>
   <Variances>
    <Array n="1" type="real"> 4</Array>
   </Variances>
   <CoVariances>
    <Array n="0" type="real"/>
   </CoVariances>
   <Partition name="2" size="8">)",
        R"(
  <categoricalPredictedValues>
   <Array n="2" type="string"> "red" "blue"</Array>)"})
    EXPECT_THAT(document, HasSubstr(piece));
  // The mining settings set above do not appear, nor does the quantile.
  for (const char *piece : {"MiningBuildTask", "R&amp;D"}) EXPECT_THAT(document, Not(HasSubstr(piece)));

  std::ostringstream out;
  QRVUXMLostream xml(out);
  EXPECT_EQ(result.saveResultsXML(xml), 0);
  EXPECT_THAT(out.str(), HasSubstr("<RBFModel "));
  EXPECT_EQ(result.saveResultsXMLFile(file), 0);
  EXPECT_EQ(contentOf(file), document);
  // A line break in the alias makes saving fail. The file must then still hold the document saved
  // before.
  color.setAlias("a\nb");
  documentOf(result, -2);
  EXPECT_EQ(result.saveResultsXMLFile(file), -2);
  EXPECT_EQ(contentOf(file), document);
}

TEST_F(PredictionTest, ComesBackFromItsDocument) {
  ASSERT_EQ(load(documentOf(result)), 0);
  EXPECT_EQ(documentOf(read), documentOf(result));
  EXPECT_EQ(read.getPredictedFieldName(), "COLOR");
  // Three predicted values were asked for, but the colour has only two.
  EXPECT_THAT(read.getPredictedValues(), ElementsAre("red", "blue"));
  EXPECT_EQ(read.getMaxError(), -1);
  EXPECT_EQ(read.getUseMode(), 2);
  EXPECT_EQ(read.getVersionNumber(), 6.1);
  read.setUseMode(QRV_BUILD_MODE);
  read.setPredictedValues({"green"});
  EXPECT_EQ(read.getUseMode(), 0);
  EXPECT_THAT(read.getPredictedValues(), ElementsAre("green"));

  // Active fields are numbered by their first coordinate.
  result.setActiveFieldNames({"COLOR"});
  // A mean that is not wholly a number does not stop the loading; it becomes 0, not 1.
  ASSERT_EQ(load(replaced(documentOf(result), "0.3333333333333333", "1abc")), 0);
  std::vector<int> usages;
  for (const auto &[field, usage] : read.getFields()) usages.push_back(usage);
  // HOUR takes coordinate 0, COLOR takes 1 and 2 for its two values, and so CHILDREN begins at 3.
  // The fields are listed with the discrete ones first.
  EXPECT_THAT(usages, ElementsAre(1, 3, 0));
  EXPECT_EQ(read.getNbOfPredictedValues(), 0);
  EXPECT_EQ(read.getMeanOfPredictedField(), 0);
}

// Ten missing values leave no frequency and no value from which the reader could see that the
// field is discrete, yet its type must survive.
TEST_F(PredictionTest, DiscreteNumbersThatAreAllMissingStayDiscrete) {
  QRVNumericField debt("DEBT", QRV_DISCRETE_NUMERIC);
  debt.setStatistics(QRVDiscreteStatistics{{}, 0, 10});
  debt.completeDiscrStatistics();
  QRVDPredictionResult sparse;
  ASSERT_EQ(sparse.initialize({{&debt}}, {{&hour}}), 0);
  ASSERT_EQ(sparse.addPartition({"1", {{{}, 0, 2}}, {hours({18, 23})}}), 0);

  ASSERT_EQ(load(documentOf(sparse)), 0);
  EXPECT_EQ(message(), 0);
  EXPECT_EQ(read.findFieldByName("DEBT")->getFieldType(), QRV_DISCRETE_NUMERIC);
  EXPECT_EQ(documentOf(read), documentOf(sparse));
}

// Here every occurrence is replaced, so that start and end tags still match and the document stays
// well-formed. An empty parentName is accepted, as region 1 has one, but an absent attribute is
// not.
TEST_F(PredictionTest, RefusesADocumentThatLacksSomething) {
  const struct {
    const char *piece, *other, *message;
  } cases[] = {
      {"RBFModel", "Model", "2530.*expected RBFModel"},
      {"Region", "Area", "2530.*expected Region"},
      {"Centers>", "Middles>", "2530.*expected Centers"},
      {"<Variances>", "<Variances/><Variances>", "2530.*expected Array"},
      {"Partition", "Part", "2530.*expected Partition"},
      {"weight=\"0.5\"", "weight=\"abc\"", "2531.*weight of Region"},
      {"type=\"LEAF\"", "type=\"leaf\"", "2531.*type of Region"},
      {"parentName=\"1\"", "", "2531.*parentName of Region"},
      {"<Region name=\"2\"", "<Region", "2531.*name of Region"},
      {"> 10 1<", "> 10<", "2537.*Centers"},
      {"> \"red\" \"blue\"<", "> \"red\"<", "2537.*categoricalPredictedValues"},
      {"FieldStats field=\"HOUR\"", "FieldStats field=\"DAY\"", "2534"},
  };
  for (const auto &[piece, other, expected] : cases) {
    EXPECT_EQ(load(QRVString(documentOf(result)).replaceAll(piece, other).c_str()), -2) << piece;
    // Taking the message also resets it, so each case sees only its own.
    EXPECT_THAT(messageText(), testing::ContainsRegex(expected));
  }
}

TEST_F(PredictionTest, ReadsQuantilesFromADocumentWithLabels) {
  std::ostringstream out;
  QRVUXMLostream xml(out);
  result.saveQuantilesXML(xml);
  xml.flushPendingStuff();
  const std::string regions = out.str(), labels = "<QuantileLabels><Array>25 75</Array></QuantileLabels>",
                    values = "<QuantileValues><Array n='0'/></QuantileValues>";
  EXPECT_THAT(regions, testing::StartsWith(R"(<QuantileRegion name="R&amp;D">
 <RBFErrors rootMeanSquaredError="1.5" averageError="1" maxError="4" normalizedError="0.25"/>
 <Partition name="R&amp;D" size="2">)"));
  ASSERT_EQ(load(documentOf(result)), 0);
  const auto readQuantiles = [&](const std::string &text) {
    // The pieces have no common root, so one is put around them.
    return read.readQuantilesXML(parsed("<A>" + text + "</A>"));
  };

  // Without labels the quantile regions are passed over, and this is no error.
  EXPECT_EQ(readQuantiles(regions), 0);
  EXPECT_EQ(refusal(readQuantiles(labels + regions)), 2530);
  // A refusal does not undo what was read before it: the labels are already there, the quantiles
  // are not.
  EXPECT_TRUE(read.getQuantileLabels() && !read.getQuantiles());
  EXPECT_EQ(refusal(readQuantiles(labels + values)), 2530);
  EXPECT_EQ(refusal(readQuantiles(labels + values + replaced(regions, "RBFErrors", "Other"))), 2530);
  EXPECT_EQ(refusal(readQuantiles(labels + values + replaced(regions, "\"4\"", "\"x\""))), 2531);
  // None of the refused readings has left a region behind, not even those that failed inside one.
  EXPECT_TRUE(read.getQuantileRegions().empty());

  // The regions are also found inside an Extension.
  EXPECT_EQ(readQuantiles(labels + values + "<Extension>" + regions + "</Extension>"), 0);
  EXPECT_THAT(*read.getQuantileLabels(), ElementsAre(25, 75));
  ASSERT_EQ(read.getQuantileRegions().size(), 1);
  const QRVDRegion &region = *read.getQuantileRegions()[0];
  EXPECT_EQ(region.name, "R&D");
  EXPECT_EQ(region.getErrors(), result.getQuantileRegions()[0]->getErrors());
  EXPECT_THAT(
      (std::array{region.getRootMeanSquaredError(), region.getAvgError(), region.getNormalizedError()}),
      ElementsAre(1.5, 1, 0.25));
  EXPECT_EQ(region.getFrequency(), 2);
  // A QuantileRegion element states no weight, and the region comes back with 0.
  EXPECT_EQ(region.weight, 0);
}

TEST_F(PredictionTest, KeepsItsThreeListsOfQuantilesApart) {
  result.setQuantileLabels(std::vector{25.0});
  result.setQuantiles(std::vector{0.5});
  result.setOriginalQuantiles(std::vector{7.0});
  EXPECT_THAT(result.getQuantileLabels().value(), ElementsAre(25));
  EXPECT_THAT(result.getQuantiles().value(), ElementsAre(0.5));
  EXPECT_THAT(result.getOriginalQuantiles().value(), ElementsAre(7));
}

}  // namespace
