/*
 * Builds clustering results by hand and checks what they accept and what they write. A result
 * takes its fields once, then clusters that must match the statistics of these fields, and then a
 * similarity matrix with enough rows for the clusters meant for visualisation. Writing gives a
 * PMML document, or -2 where a text or a statistic cannot be represented. The remaining tests
 * check how empty clusters are removed and how the result type decides which parts of the document
 * appear.
 */
#include "QRVDClusteringResult.h"

#include "QRVDOMDocument.h"
#include "results/customers.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

namespace {

// Holds an empty result next to the customers' fields and a cluster that fits them. Tests call
// initialize themselves, so that they can set up the fields or the result beforehand.
class ClusteringTest : public Customers {
protected:
  void initialize() { giveFields(result); }
  std::string written(short expected = 0) { return documentOf(result, expected); }
  // Names in the order in which the result holds the clusters, so that the tests compare both
  // selection and order.
  std::vector<QRVString> names(QRV_ClusterUseMode useMode) {
    std::vector<QRVString> found;
    for (const QRVDCluster *each : result.getClusters(useMode)) found.push_back(each->name);
    return found;
  }

  QRVDClusteringResult result;
  QRVDCluster cluster{early()};
};

TEST_F(ClusteringTest, IsWrittenAsAPmmlDocument) {
  result.updateName("SEGMENTS");
  result.setMiningSettings("<DataMining type=\"DM_Task\">R&amp;D</DataMining>");
  children.setAlias("Number of children");
  children.setLimits(0, 10);
  hour.setCycle(0, 24);
  hour.setOutlierTreatment(QRV_AS_MISSING);
  hour.setReplacementOfMissingValues("12");
  initialize();

  QRVDSymmMatrix<double> colors(2), similarities(2);
  colors.setElement(1, 0, 0.25);
  similarities.setElement(1, 0, 0.125);
  // Each assignment replaces the whole setting of the field, and members not named here go back to
  // their defaults.
  result.getClusteringField(color) = {.weight = 2, .valueWeighting = QRV_COMP_PROB, .similarities = colors};
  result.getClusteringField(hour) = {.distanceUnit = 7.5, .quality = 0.5};
  // The entries of each cluster's center follow this order: hour, red, blue. The center 0.3, 0.85,
  // 0.15 below therefore belongs to 0.3 on the scaled hour, where 5 counts as 0 and 23 as 1.
  result.setAndManageCenterFields({{&hour, {}, {{5, 0}, {23, 1}}}, {&color, "red"}, {&color, "blue"}});
  result.setCondorcetValue(2 / 3.0);

  // The last pass left the second cluster without records.
  cluster.score = 0.75;
  cluster.discrFieldCondorcetValues = {0.5};
  cluster.contFieldCondorcetValues = {1};
  cluster.center = {0.3, 0.85, 0.15};
  const QRVDCluster second(late());
  QRVDCluster seen({"1", {{{6, 3}, 0, 10}, {{4, 3, 3}, 0, 10}}, {hours({5, 23}, 8)}});
  seen.score = 0.5;
  seen.center = {1, 0, 0};
  EXPECT_EQ(result.addCluster(cluster, QRV_CLUSTER_FOR_APPLICATION), 0);
  EXPECT_EQ(result.addCluster(second, QRV_CLUSTER_FOR_APPLICATION), 0);
  EXPECT_EQ(result.addCluster(seen, QRV_CLUSTER_FOR_VISUALIZATION), 0);
  // The matrix has two rows for one cluster for visualisation; more rows than needed are accepted,
  // fewer are not.
  EXPECT_EQ(result.setClusterSimilarities(similarities), 0);

  EXPECT_EQ(written(), contentOf(DOCUMENTS "/clustering.pmml"));

  EXPECT_EQ(result.saveResultsXMLFile(file), 0);
  // Two thirds are written with six digits.
  EXPECT_THAT(contentOf(file), HasSubstr("x-quality=\"0.666667\""));
  EXPECT_EQ(result.saveResultsXMLFile(folder / "no/file"), -2);
  // save needs the name of a file and is refused with 2024 until updateResultFile has given one.
  // After that it writes the same text as the stream.
  EXPECT_EQ(refusal(result.save()), 2024);
  result.updateResultFile(file);
  EXPECT_EQ(result.save(), 0);
  EXPECT_EQ(contentOf(file), written());
}

TEST_F(ClusteringTest, NamesAndValuesSurviveTheDocument) {
  // A parser turns a plain tab or carriage return in an attribute into a blank, and quotes,
  // ampersands and angle brackets would break the markup. The text comes back unchanged only if
  // such characters are written as references.
  const QRVString text = "\t\"R\" & <D>\rM\u00FCller ";
  result.updateName(text);
  result.setMiningSettings("<a>" + text + "</a>");
  color.setAlias(text);
  // The text is the first of the two values, which is why the first child of the field is looked
  // up below.
  color.setValueRange({text, "blue"});
  initialize();

  const std::string document = written(1);
  QRVDOMDocument parsed;
  ASSERT_EQ(QRVDOMDocument::parseDocument({document}, {}, parsed), 0);
  DOM_Node dictionary, field, value;
  parsed.getFirstElementChildWithName(parsed.getDOMDocumentElement(), "DataDictionary", dictionary);
  parsed.getFirstElementChild(dictionary, field);
  parsed.getFirstElementChild(field, value);
  const auto attribute = [&](const DOM_Node &node, const char *name) {
    QRVString found;
    parsed.getAttributeValue(node, name, found);
    return found;
  };
  EXPECT_EQ(attribute(parsed.getUniqueElementByTagName("ClusteringModel"), "modelName"), text);
  EXPECT_EQ(attribute(field, "displayName"), text);
  EXPECT_EQ(attribute(value, "value"), text);
}

TEST_F(ClusteringTest, IsNotWrittenWhenSomethingWouldBeLost) {
  initialize();
  // The alias is changed after initialize and still reaches the document, so the result works with
  // the field itself. A line feed is refused here, whereas the model name further down may contain
  // one.
  for (const char *text : {"a\nb", "a\x01", "a\uFFFF"}) {
    color.setAlias(text);
    written(-2);
    EXPECT_EQ(message(), 2213);
  }
  // Restores a good alias, so that the next refusal can only come from the name.
  color.setAlias("COLOR");
  result.updateName("a\x01");
  written(-2);
  EXPECT_EQ(message(), 2213);
  result.updateName("a\nb");
  written(1);

  std::ostringstream full;
  // A stream that is already broken takes no output, and writing reports this with -2.
  full.setstate(std::ios::badbit);
  QRVUXMLostream xml(full);
  EXPECT_EQ(result.saveResults(xml), -2);

  // Statistics that were started but not completed make the field unfit for writing.
  color.initDiscrStatistics();
  written(-2);
  EXPECT_EQ(message(), 2025);
}

TEST_F(ClusteringTest, TakesItsFieldsOnceAndWithStatistics) {
  QRVCategoricalField text("TEXT");
  QRVNumericField open("OPEN"), number("NUMBER", QRV_CONTINUOUS), relative("RELATIVE", QRV_CONTINUOUS);
  open.initDiscrStatistics();
  relative.setStatistics(QRVContinuousStatistics({.unit = QRV_RANGE}));
  const struct {
    QRVDDiscreteFields discrete;
    QRVDContinuousFields continuous;
    int32_t message;
  } cases[] = {{{}, {}, 2068},
               {{{&color}, {&text}}, {}, 2111},
               {{{&open}}, {}, 2114},
               {{}, {{&number}}, 2112},
               {{}, {{&relative}}, 2113}};
  for (const auto &[discrete, continuous, expected] : cases) {
    EXPECT_EQ(result.initialize(discrete, continuous), -2);
    EXPECT_EQ(message(), expected);
  }
  initialize();
  EXPECT_EQ(result.initialize({{&color}}, {}), -2);
  EXPECT_EQ(message(), 2115);
}

TEST_F(ClusteringTest, TakesOnlyClustersThatDescribeItsFields) {
  // Turns a refusal into its message number and success into 0, so that each case below is one
  // comparison.
  const auto add = [&](const QRVDCluster &added) {
    return result.addCluster(added, QRV_CLUSTER_FOR_APPLICATION) < 0 ? message() : 0;
  };
  initialize();
  // Changes a copy of the good cluster in one place, so that the refusal can be put down to that
  // change.
  const auto with = [&](auto change) {
    QRVDCluster changed = cluster;
    change(changed);
    return changed;
  };
  const auto withLimits = [&](std::vector<double> limits) {
    return with([&](QRVDCluster &changed) {
      changed.continuousStatistics[0] = QRVContinuousStatistics({.limits = std::move(limits)});
    });
  };
  EXPECT_EQ(add(with([](QRVDCluster &changed) { changed.discreteStatistics.pop_back(); })), 2070);
  EXPECT_EQ(add(with([](QRVDCluster &changed) {
              changed.discreteStatistics[0].frequencies = {1, 1, 1};
            })),
            2071);
  EXPECT_EQ(add(with([](QRVDCluster &changed) { changed.continuousStatistics.clear(); })), 2072);
  // The three cases differ from the limits 6, 12, 18 in one way each: one limit is missing, the
  // first is 5 and not 6, or the last is 18.1 and not 18. Each has its own message.
  EXPECT_EQ(add(withLimits({6, 18})), 2073);
  EXPECT_EQ(add(withLimits({5, 12, 18})), 2074);
  EXPECT_EQ(add(withLimits({6, 12, 18.1})), 2075);
  EXPECT_EQ(add(cluster), 0);

  // Only clusters for visualisation need a row.
  EXPECT_EQ(result.setClusterSimilarities(QRVDSymmMatrix<double>(0)), 0);
  // A general matrix is refused even at 1 by 1, where the symmetric one of size 0 was accepted.
  EXPECT_EQ(result.setClusterSimilarities(QRVDMatrix<double>(1, 1)), -2);
  EXPECT_EQ(message(), 2080);
  EXPECT_EQ(result.addCluster(cluster, QRV_CLUSTER_FOR_VISUALIZATION), 0);
  // The same empty matrix as before now lacks a row, because a cluster for visualisation has been
  // added in between.
  EXPECT_EQ(result.setClusterSimilarities(QRVDSymmMatrix<double>(0)), -2);
  EXPECT_EQ(message(), 2081);
}

TEST_F(ClusteringTest, EmptyClustersLeaveThePartitionsButKeepTheirRoles) {
  initialize();
  // The empty partition takes part in both roles, as the lists below show.
  EXPECT_EQ(result.addEmptyPartition("0"), 0);
  EXPECT_EQ(result.addCluster(cluster, QRV_CLUSTER_FOR_APPLICATION), 0);
  EXPECT_EQ(result.addCluster(QRVDCluster({"2", result}), QRV_CLUSTER_FOR_VISUALIZATION), 0);
  EXPECT_THAT(names(QRV_CLUSTER_FOR_BOTH), ElementsAre("0", "1", "2"));
  // Only the list for both uses shrinks. It holds cluster 1, which is for application alone, so it
  // is no intersection of the two roles; these still list the empty clusters 0 and 2.
  result.removeEmptyClusters();
  EXPECT_THAT(names(QRV_CLUSTER_FOR_BOTH), ElementsAre("1"));
  EXPECT_THAT(names(QRV_CLUSTER_FOR_APPLICATION), ElementsAre("0", "1"));
  EXPECT_THAT(names(QRV_CLUSTER_FOR_VISUALIZATION), ElementsAre("0", "2"));
  EXPECT_EQ(refusal(result.setNbOfPasses(0)), 2079);
}

TEST_F(ClusteringTest, SaysOfItsKindOnlyWhatItsTypeTells) {
  initialize();
  result.setClusterSimilarities(QRVDSymmMatrix<double>(0));
  result.setResultType(QRV_ResultType(15));
  result.setVersionNumber(6.2);
  for (const char *piece : {"centerBased", "<squaredEuclidean/>", "\"absDiff\"", "version=\"6.2\""})
    EXPECT_THAT(written(1), HasSubstr(piece));
  // The same result, with its fields and its matrix still set, loses the parts that describe a
  // clustering as soon as its type is another.
  for (const QRV_ResultType type : {QRV_TREE_CLASSIFICATION, QRV_RBF_PREDICTION}) {
    result.setResultType(type);
    for (const char *piece : {"modelClass", "functionName", "ComparisonMeasure", "compareFunction", "Matrix"})
      EXPECT_THAT(written(1), Not(HasSubstr(piece)));
  }
}

}  // namespace
