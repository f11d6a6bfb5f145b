/*
 * Reads clustering models from PMML text and checks what arrives in the result. One model, with
 * odd values placed on purpose, serves the tests of this reader; each test edits its text, loads
 * it and compares fields, clusters and raised messages. Reading goes through header, dictionary,
 * schema, statistics, comparison settings and clusters. An error gives -2 and keeps the clusters
 * read up to then, while lesser faults only raise messages. At the end, documents of both kinds
 * are read and written back unchanged.
 */
#include "QRVDClusteringResult.h"
#include "messaging/raised.h"
#include "results/customers.h"
#include "results/pmml.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

// Its supplementary field stands before the active ones, and a partition has the fields in reverse order.
const std::string clusters = R"(
 <Cluster name="A" x-quality="0.75"><Partition name="P">STATISTICS</Partition><Array>0.5</Array>
  <Extension><X-FieldQuality><Array>0.1 0.2 0.3</Array></X-FieldQuality>
   <Cluster x-quality="0.25"><Partition>STATISTICS</Partition></Cluster></Extension></Cluster>
 <Extension/>
 <Cluster x-quality="0.5x"><Partition name="Q">STATISTICS</Partition></Cluster>
 <Cluster><Partition>STATISTICS</Partition></Cluster>
 <Cluster name=""><Partition name="R">STATISTICS</Partition></Cluster>)";
// These statistics carry no field names and belong to the fields by their order in the mining
// schema: LAND, JOB, ROOMS, AGE. JOB has the two values c and n and therefore two counts, 4 and 5.
// The interval of AGE has a right margin only.
const std::string modelStats = R"(<ModelStats>
  <UnivariateStats><DiscrStats><Array>9</Array></DiscrStats></UnivariateStats>
  <UnivariateStats><DiscrStats><Array>4 5</Array></DiscrStats></UnivariateStats>
  <UnivariateStats><DiscrStats><Array>9</Array></DiscrStats></UnivariateStats>
  <UnivariateStats><ContStats><Interval closure="" rightMargin="5"/><Array>4 5</Array></ContStats></UnivariateStats>
 </ModelStats>)";
// Several values are wrong or unusual, and the tests below state what becomes of them: a weight
// that is no number, a negative one, a quality beyond the range of a double, and nine announced
// clusters where fewer follow. The clustering fields stand in another order than the schema, so
// they have to be found by name.
const std::string model = R"(<PMML version="2.0">
<Header><Application name="VYK HRX Veldrin" version="7.5"/></Header>
<DataDictionary>
 <DataField name="LAND" optype="categorical"><Value value="D"/></DataField>
 <DataField name="JOB" optype="categorical"><Value value="c"/><Value value="n"/></DataField>
 <DataField name="ROOMS" optype="continuous"><Value value="1"/></DataField>
 <DataField name="AGE" optype="continuous"/>
</DataDictionary>
<ClusteringModel modelName="M" modelClass="distributionBased" functionName="clustering" numberOfClusters="9" x-quality="0.37">
 <Extension><Matrix kind="symmetric" nbRows="1" nbCols="1"><Array>0.5</Array></Matrix></Extension>
 <MiningSchema><MiningField name="LAND" usageType="supplementary"/><MiningField name="JOB"/>
  <MiningField name="ROOMS"/><MiningField name="AGE"/></MiningSchema>
 )" + modelStats + R"(
 <ComparisonMeasure kind="similarity" compareFunction="gaussSim"><Extension/><cityBlock/></ComparisonMeasure>
 <ClusteringField field="AGE" fieldWeight="abc" similarityScale="7" x-weightingType="info" x-quality="0.5"/>
 <ClusteringField field="JOB" fieldWeight="2.5" similarityScale="3" x-weightingType="log" compareFunction="table">
  <Comparisons><Matrix kind="symmetric"><MatCell row="1" col="0">0.25</MatCell></Matrix></Comparisons></ClusteringField>
 <Extension><ClusteringField field="ROOMS" fieldWeight="-1" similarityScale="2" x-quality="1e999"/></Extension>
 <CenterFields><DerivedField><NormDiscrete field="JOB" value="c"/></DerivedField></CenterFields>)" +
                          clusters + R"(
</ClusteringModel></PMML>)";

using Edits = std::vector<std::pair<std::string, std::string>>;

class ClusteringReader : public RaisingTest {
protected:
  // The model with these changes, each made wherever it fits.
  short read(Edits edits = {}) {
    // Added last, so that the edits of a test still find the placeholder and can remove it or put
    // something in its place. The partitions that remain then get their statistics, in reverse
    // order of the schema.
    edits.emplace_back("STATISTICS",
                       R"(<PartitionFieldStats field="AGE"><Array>1 2</Array></PartitionFieldStats>
      <PartitionFieldStats field="ROOMS"><Array>3</Array></PartitionFieldStats>
      <PartitionFieldStats field="JOB"><Array>3 0</Array></PartitionFieldStats>
      <PartitionFieldStats field="LAND"><Array>3</Array></PartitionFieldStats>)");
    std::string text = model;
    for (const auto &[piece, other] : edits) {
      // An edit that fits nowhere fails the test, which would otherwise check the unchanged model.
      // The placeholder is exempt, because an edit may have removed the clusters altogether.
      EXPECT_TRUE(piece == "STATISTICS" || text.find(piece) != text.npos) << piece;
      // The search goes on behind the inserted text. Otherwise an edit whose new text contains the
      // old one, such as <X><ClusteringModel for <ClusteringModel, would never end.
      for (size_t at = text.find(piece); at != text.npos; at = text.find(piece, at + other.size()))
        text.replace(at, piece.size(), other);
    }
    // Calls the overload of the base class that takes the bytes of a document. The same result is
    // loaded again by later calls in a test.
    return static_cast<QRVDResult &>(result).loadResults(QRVDMemData{text}, nullptr);
  }
  // The field must exist, for the pointer found by name is followed without a check.
  const QRVDClusteringField &use(const char *name) {
    return result.getClusteringField(*result.findFieldByName(name));
  }
  std::vector<QRVString> names(QRV_ClusterUseMode useMode) {
    std::vector<QRVString> found;
    for (const QRVDCluster *cluster : result.getClusters(useMode)) found.push_back(cluster->name);
    return found;
  }

  QRVDClusteringResult result;
};

TEST_F(ClusteringReader, ReadsTheModelAndHowItComparesEachField) {
  ASSERT_EQ(read(), 0);
  EXPECT_THAT(raised(), IsEmpty());
  // The loader for the old format returns 0 and leaves what was read before, as the following
  // lines confirm.
  EXPECT_EQ(result.loadResultsXMLold({}), 0);
  EXPECT_EQ(result.getResultType(), QRV_DEMOGRAPHIC_CLUSTERING);
  EXPECT_EQ(result.getName(), "M");
  EXPECT_EQ(result.getVersionNumber(), 7.5);
  EXPECT_EQ(result.getCondorcetValue(), 0.37);
  EXPECT_EQ(result.getDefaultCompareFunction(), "gaussSim");
  EXPECT_EQ(result.getCenterFields().at(0).category, "c");

  const auto settings = [&](const char *name) {
    const QRVDClusteringField &found = use(name);
    return std::tuple(found.weight, found.distanceUnit, found.valueWeighting, found.quality);
  };
  // LAND has no clustering field and keeps the defaults. JOB is categorical, so its scale 3 gives
  // no distance unit, and the weighting log counts as none. ROOMS loses its weight -1 and its
  // quality 1e999 but keeps the scale 2. AGE gets weight 0 for abc, and its weighting info is read
  // as QRV_LOG.
  EXPECT_THAT(settings("LAND"), testing::FieldsAre(std::nullopt, std::nullopt, QRV_NO_WEIGHTING, 0));
  EXPECT_THAT(settings("JOB"), testing::FieldsAre(2.5, std::nullopt, QRV_NO_WEIGHTING, 0));
  EXPECT_THAT(settings("ROOMS"), testing::FieldsAre(std::nullopt, 2, QRV_NO_WEIGHTING, 0));
  EXPECT_THAT(settings("AGE"), testing::FieldsAre(0, 7, QRV_LOG, 0.5));
  // The document gives the cell in row 1, column 0; the symmetric matrix returns it for row 0,
  // column 1 as well.
  EXPECT_EQ(use("JOB").similarities.value().getElement(0, 1), 0.25);
}

TEST_F(ClusteringReader, ReadsClustersWithTheirNamesAndQualities) {
  ASSERT_EQ(read(), 0);
  // A name of the cluster goes before that of its partition, so A wins over P, and even an empty
  // name wins over R. Without one the partition's name Q is taken, and without either the number
  // of the cluster, counted from 0 and not counting the extension between them. The cluster inside
  // the extension gets the name of the one around it.
  EXPECT_THAT(names(QRV_CLUSTER_FOR_APPLICATION), ElementsAre("A", "Q", "2", ""));
  EXPECT_THAT(names(QRV_CLUSTER_FOR_VISUALIZATION), ElementsAre("A"));
  const QRVDClusteringResult::Clusters all = result.getClusters();
  // The cluster for visualisation comes directly after the one that contains it, hence 0.25 in
  // second place. The quality 0.5x is no number and becomes 0.
  EXPECT_THAT((std::array{all[0]->score, all[1]->score, all[2]->score}), ElementsAre(0.75, 0.25, 0));
  // Index 1 is JOB, in the order of the schema, although the partition lists its fields the other
  // way round.
  EXPECT_THAT(all[0]->discreteStatistics[1].frequencies, ElementsAre(3, 0));
  EXPECT_THAT(all[0]->center, ElementsAre(0.5));

  // Three values are for the active fields: JOB and ROOMS are discrete and get 1 and 2, AGE is
  // continuous and gets 3. Four values include the supplementary LAND in front. Any other number
  // fits neither reading, and an array that announces four values but holds three is dropped too.
  const struct {
    const char *array;
    std::vector<double> discrete, continuous;
  } cases[] = {{"<Array>1 2 3", {1, 2}, {3}},
               {"<Array>1 2 3 4", {1, 2, 3}, {4}},
               {"<Array>1 2", {}, {}},
               {"<Array n='4'>1 2 3", {}, {}}};
  for (const auto &[array, discrete, continuous] : cases) {
    ASSERT_EQ(read({{"<Array>0.1 0.2 0.3", array}}), 0);
    EXPECT_EQ(result.getClusters()[0]->discrFieldCondorcetValues, discrete) << array;
    EXPECT_EQ(result.getClusters()[0]->contFieldCondorcetValues, continuous) << array;
  }
}

TEST_F(ClusteringReader, PassesOverTheExtensionsOfAnotherApplication) {
  // With another application's name the version 7.5 is not taken over, and 8 stands instead. Field
  // qualities, similarity matrix and the cluster for visualisation are ignored, and so is the
  // center, although its array stands outside the extension.
  ASSERT_EQ(read({{"VYK HRX", "Other"}, {"</Header>", "</Header><MiningBuildTask/>"}}), 1);
  EXPECT_EQ(result.getVersionNumber(), 8);
  ASSERT_THAT(names(QRV_CLUSTER_FOR_BOTH), ElementsAre("A", "Q", "2", ""));
  EXPECT_THAT(result.getClusters()[0]->discrFieldCondorcetValues, IsEmpty());
  EXPECT_THAT(result.getClusters()[0]->center, IsEmpty());
  EXPECT_EQ(result.getClusterSimilarities().getNbRows(), 0);
}

TEST_F(ClusteringReader, TellsWhatIsWrongWithADocument) {
  // Turns the model into a center-based one. Its comparison has to change along with the class,
  // since kind, measure and function are checked against it.
  const Edits neural = {{"distributionBased", "centerBased"},
                        {"\"similarity\"", "'distance'"},
                        {"cityBlock", "squaredEuclidean"},
                        {"gaussSim", "absDiff"}};
  const auto neuralWith = [&](const char *piece, const char *other) {
    Edits edits = neural;
    edits.emplace_back(piece, other);
    return edits;
  };
  // Cases run in the order of the document: its frame, the comparison measure, the clustering
  // fields, the clusters. A code of -2 means that reading stopped, while 0 or 1 with messages
  // means that a default was used or the fault passed over. Some rules depend on other parts: a
  // missing functionName is an error in version 2.0 but not in 1.1, and a field without its
  // ClusteringField is an error only for the distribution-based class.
  const struct {
    Edits edits;
    short rc;
    std::vector<int> messages;
    // Part of the message text to look for. The empty default is found in any text, so cases
    // without it compare codes and numbers alone.
    const char *text = "";
  } cases[] = {
      {{{"Header", "X"}}, -2, {2530}, "expected Header"},
      {{{"DataDictionary", "X"}}, -2, {2530}, "expected DataDictionary"},
      {{{"<ClusteringModel", "<X><ClusteringModel"}, {"</PMML>", "</X></PMML>"}},
       -2,
       {2530},
       "ClusteringModel"},
      {{{"distributionBased", "DistributionBased"}}, -2, {2531}, "modelClass of ClusteringModel"},
      {{{"\"9\"", "'9.5'"}}, -2, {2531}, "numberOfClusters"},
      {{{"functionName", "x"}}, -2, {2531}, "functionName"},
      {{{"\"clustering\"", "'clustering '"}}, -2, {2537}, "functionName"},
      {{{"functionName", "x"}, {"\"2.0\"", "'1.1'"}}, 0, {}},
      {{{"MiningSchema", "X"}}, -2, {2530}, "expected MiningSchema"},
      {{{modelStats, ""}, {clusters, "<Cluster/>"}}, 0, {2530, 2530}, "expected Partition"},
      {{{modelStats, ""}}, -2, {2530, 2109}, "expected ModelStats"},

      {{{"ComparisonMeasure", "X"}}, -2, {2530}, "expected ComparisonMeasure"},
      {{{"kind=\"similarity\"", ""}}, -2, {2531}, "kind of ComparisonMeasure"},
      {{{"<cityBlock/>", ""}}, -2, {2530}, "expected cityBlock"},
      {{{"\"similarity\"", "'distance'"}, {"cityBlock", "x"}}, 1, {2505, 2506}, "x, expected cityBlock"},

      {{{"field=\"ROOMS\" f", "f"}}, -2, {2531}, "field of ClusteringField"},
      {{{"field=\"ROOMS\" f", "field='X' f"}}, -2, {2534, 2530}},
      {{{"<ClusteringField field=\"ROOMS\"", "<X"}}, -2, {2530}, "expected ClusteringField"},
      {neuralWith("<ClusteringField field=\"ROOMS\"", "<X"), 0, {}},
      {neuralWith("\"table\"", "'delta'"), 0, {}},
      {neuralWith("\"table\"", "'absDiff'"), 0, {}},
      {neuralWith("\"table\"", "'equal'"), 0, {2507}, "JOB, equal, expected delta"},
      {{{"compareFunction=\"table\"", ""}}, 0, {2507}, "JOB, gaussSim, expected equal"},
      {{{"compareFunction=\"table\"", ""}, {"compareFunction=\"gaussSim\"", ""}}, 0, {}},
      {{{"gaussSim", "table"}}, 0, {2507, 2530}, "AGE, table, expected gaussSim"},
      {{{"<Comparisons>", "<Comparisons/><Comparisons>"}}, 0, {2530}, "expected Matrix"},
      {{{"row=\"1\"", "row='2'"}}, 0, {2543}, "JOB"},
      {{{"\"symmetric\">", "'symmetric' nbRows='3' nbCols='3'>"}}, 0, {2543}},
      {{{"NormDiscrete field=\"JOB\"", "NormDiscrete field='X'"}}, -2, {2534}},

      {{{clusters, ""}}, -2, {2530}, "expected Cluster,"},
      {{{"\"Q\">STATISTICS", "'Q'>"}}, -2, {2070}},
      {{{"\"0.25\"><Partition>", "'0'><Partition><PartitionFieldStats/>"}}, -2, {2170}},
      {{{"nbRows=\"1\" nbCols=\"1\"><Array>0.5</Array>", "nbRows='0' nbCols='0'>"}}, -2, {2081}},
      {{{"nbRows=\"1\" nbCols=\"1\"><Array>0.5</Array>", "nbRows='999999' nbCols='999999'>"}}, -2, {2537}},
  };
  for (const auto &[edits, rc, messages, text] : cases) {
    SCOPED_TRACE(testing::PrintToString(edits));
    EXPECT_EQ(read(edits), rc);
    // The numbers must match in full and in order, so an additional message fails the case too.
    // They cover this case alone, since raised() does not return those of earlier ones.
    EXPECT_EQ(raised(), messages);
    EXPECT_THAT(raisedTexts, HasSubstr(text));
  }
}

TEST_F(ClusteringReader, ASectionIsReadFromItsOwnElementOnly) {
  // The element looked for is inside, but under a TreeModel. The readers return -2 for a wrong or
  // null element without searching further and without a message of their own.
  const QRVDOMDocument document =
      parsed("<TreeModel><ComparisonMeasure kind=''><x/></ComparisonMeasure></TreeModel>");
  const DOM_Element other = document.getDOMDocumentElement();
  EXPECT_EQ(result.readComparisonMeasure(document, other), -2);
  EXPECT_EQ(result.readClusteringFields(document, other), -2);
  EXPECT_EQ(result.readClustersXML(document, {}), -2);
  EXPECT_EQ(result.readClusterXML(document, other, QRV_CLUSTER_FOR_BOTH, "0"), -2);
  EXPECT_THAT(raised(), IsEmpty());
}

TEST_F(ClusteringReader, KeepsWhatWasReadBeforeAnError) {
  // The second cluster names an unknown field, and A, read before it, stays.
  EXPECT_EQ(read({{"\"Q\">", "'Q'><PartitionFieldStats field='X'/>"}}), -2);
  EXPECT_THAT(names(QRV_CLUSTER_FOR_APPLICATION), ElementsAre("A"));
  // This text is not well-formed and fails in the parser, before the result is touched, so A is
  // still the one from the previous call.
  EXPECT_EQ(read({{"</PMML>", ""}}), -2);
  EXPECT_THAT(names(QRV_CLUSTER_FOR_APPLICATION), ElementsAre("A"));
  // Here the document can be parsed, and loading clears the old content before it misses the
  // header. Clusters and the default comparison are gone.
  EXPECT_EQ(read({{"Header", "X"}}), -2);
  EXPECT_THAT(names(QRV_CLUSTER_FOR_BOTH), IsEmpty());
  EXPECT_EQ(result.getDefaultCompareFunction(), "");
}

TEST_F(ClusteringReader, GivesBackTheDocumentOfEitherKind) {
  const std::string document = contentOf(DOCUMENTS "/clustering.pmml");
  // Reading and writing must give back the stored document character for character, so anything
  // lost on either way shows.
  ASSERT_EQ(result.loadResults(parsed(document)), 0);
  EXPECT_EQ(documentOf(result), document);

  // The center-based document is made from the same result by changing its type and dropping the
  // similarities of COLOR. A second, empty result reads it, so that nothing left from the first
  // reading can hide a loss.
  result.setResultType(QRV_NEURAL_CLUSTERING);
  result.getClusteringField(*result.findFieldByName("COLOR")).similarities.reset();
  const std::string neural = documentOf(result);
  QRVDClusteringResult second;
  ASSERT_EQ(second.loadResults(parsed(neural)), 0);
  EXPECT_EQ(documentOf(second), neural);
  EXPECT_THAT(raised(), IsEmpty());
}

}  // namespace
