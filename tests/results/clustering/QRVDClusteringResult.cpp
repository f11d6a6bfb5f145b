#include "QRVDClusteringResult.h"

#include <gtest/gtest.h>

#include <fstream>
#include <sstream>

#include "QRVCategoricalField.h"
#include "QRVDOMDocument.h"
#include "QRVMsg.h"

namespace {

QRVContinuousStatistics hours(const std::vector<double> &values, long missing = 0) {
  QRVContinuousStatistics statistics({.limits = {6, 12, 18}});
  for (const double value : values) statistics.update(value, true);
  statistics.update(0, false, missing);
  statistics.complete();
  return statistics;
}

// What the engine knows of ten customers: it groups them by colour and hour, and only describes their
// children.
class ClusteringTest : public testing::Test {
protected:
  ClusteringTest() {
    QRVMsg::init({.errorFile = "NONE"});
    QRVString::setDefaultConverter(QRVString("UTF-8"));
    const char *colors[] = {"red", "blue", "red", "red", "", "blue", "red", "red", "blue", "red"};
    const double numbers[] = {0, 2.5, 1, 0, 0, 1, 0, 2.5, 2.5, 1};
    color.initDiscrStatistics();
    children.initDiscrStatistics();
    for (int i = 0; i < 10; ++i) {
      color.setValue(colors[i]);
      color.updateDiscrStatistics();
      children.setValue(numbers[i]);
      children.updateDiscrStatistics();
    }
    color.completeDiscrStatistics();
    children.completeDiscrStatistics();
    hour.setStatistics(hours({5, 6, 9.5, 12, 12.5, 17, 18, 23}, 2));
  }
  ~ClusteringTest() override { QRVMsg::exit(); }

  void initialize() {
    ASSERT_EQ(result.initialize({{&color}, {&children, QRV_SUPPLEMENTARY}}, {{&hour}}), 0);
  }
  std::string written(short expected = 0) {
    std::ostringstream out;
    out.precision(16);
    QRVUXMLostream xml(out);
    EXPECT_EQ(result.saveResults(xml), expected);
    return out.str();
  }
  // The number of the last message since the last call.
  static int32_t message() {
    const int32_t number = QRVMsg::getInstance()->currentError().number;
    QRVMsg::getInstance()->iresetMessage();
    return number;
  }

  QRVCategoricalField color{"COLOR"};
  QRVNumericField children{"CHILDREN", QRV_DISCRETE_NUMERIC}, hour{"HOUR", QRV_CONTINUOUS};
  QRVDClusteringResult result;
  QRVDCluster cluster{{"1", {{{6, 1}, 0, 8}, {{4, 2, 2}, 0, 8}}, {hours({5, 6, 9.5, 12, 12.5, 17}, 2)}}};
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
  result.getClusteringField(color) = {.weight = 2, .valueWeighting = QRV_COMP_PROB, .similarities = colors};
  result.getClusteringField(hour) = {.distanceUnit = 7.5, .quality = 0.5};
  result.setAndManageCenterFields({{&hour, {}, {{5, 0}, {23, 1}}}, {&color, "red"}, {&color, "blue"}});
  result.setCondorcetValue(2 / 3.0);

  // The last pass left the second cluster without records.
  cluster.score = 0.75;
  cluster.discrFieldCondorcetValues = {0.5};
  cluster.contFieldCondorcetValues = {1};
  cluster.center = {0.3, 0.85, 0.15};
  const QRVDCluster second({"3", {{{0, 2}, 0, 2}, {{0, 2}, 0, 2}}, {hours({18, 23})}});
  QRVDCluster seen({"1", {{{6, 3}, 0, 10}, {{4, 3, 3}, 0, 10}}, {hours({5, 23}, 8)}});
  seen.score = 0.5;
  seen.center = {1, 0, 0};
  EXPECT_EQ(result.addCluster(cluster, QRV_CLUSTER_FOR_APPLICATION), 0);
  EXPECT_EQ(result.addCluster(second, QRV_CLUSTER_FOR_APPLICATION), 0);
  EXPECT_EQ(result.addCluster(seen, QRV_CLUSTER_FOR_VISUALIZATION), 0);
  EXPECT_EQ(result.setClusterSimilarities(similarities), 0);

  std::stringstream expected;
  expected << std::ifstream(DOCUMENTS "/clustering.pmml").rdbuf();
  EXPECT_EQ(written(), expected.str());
}

TEST_F(ClusteringTest, NamesAndValuesSurviveTheDocument) {
  const QRVString text = "\t\"R\" & <D>\rM\u00FCller ";
  result.updateName(text);
  result.setMiningSettings("<a>" + text + "</a>");
  color.setAlias(text);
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
  for (const char *text : {"a\nb", "a\x01", "a\uFFFF"}) {
    color.setAlias(text);
    written(-2);
    EXPECT_EQ(message(), 2213);
  }
  color.setAlias("COLOR");
  result.updateName("a\x01");
  written(-2);
  EXPECT_EQ(message(), 2213);
  result.updateName("a\nb");
  written(1);

  std::ostringstream full;
  full.setstate(std::ios::badbit);
  QRVUXMLostream xml(full);
  EXPECT_EQ(result.saveResults(xml), -2);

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
  const auto add = [&](const QRVDCluster &added) {
    return result.addCluster(added, QRV_CLUSTER_FOR_APPLICATION) < 0 ? message() : 0;
  };
  initialize();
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
  EXPECT_EQ(add(withLimits({6, 18})), 2073);
  EXPECT_EQ(add(withLimits({5, 12, 18})), 2074);
  EXPECT_EQ(add(withLimits({6, 12, 18.1})), 2075);
  EXPECT_EQ(add(cluster), 0);

  // Only clusters for visualisation need a row.
  EXPECT_EQ(result.setClusterSimilarities(QRVDSymmMatrix<double>(0)), 0);
  EXPECT_EQ(result.setClusterSimilarities(QRVDMatrix<double>(1, 1)), -2);
  EXPECT_EQ(message(), 2080);
  EXPECT_EQ(result.addCluster(cluster, QRV_CLUSTER_FOR_VISUALIZATION), 0);
  EXPECT_EQ(result.setClusterSimilarities(QRVDSymmMatrix<double>(0)), -2);
  EXPECT_EQ(message(), 2081);
}

}  // namespace
