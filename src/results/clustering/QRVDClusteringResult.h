// A clustering: groups of records that are alike, and what makes records alike.
//
// The engine describes each cluster twice, under the same name. For application: as its passes over the data
// left it; records are compared with that. For visualisation: by the records that belong to it in one more
// pass; users look at that.
#pragma once

#include <optional>
#include <unordered_map>
#include <utility>

#include "QRVDBasicDescrStatsResult.h"
#include "QRVDMatrix.h"

// How much it counts that two records share a value. With p, the share of all records that have the value, it
// counts -log p or 1/p: a rare value says more. The last two also spread the weight of the field over its
// values.
enum QRV_WeightingType : int {
  QRV_NO_WEIGHTING = 0,
  QRV_LOG = 1,
  QRV_PROB = 2,
  QRV_COMP_LOG = 3,
  QRV_COMP_PROB = 4,
};
QRV_EXPORT std::istream &operator>>(std::istream &in, QRV_WeightingType &type);  // any number

// The numbers stand in text result files.
enum QRV_ClusterUseMode : int {
  QRV_CLUSTER_FOR_BOTH = 0,  // as is every number without a name
  QRV_CLUSTER_FOR_VISUALIZATION = 1,
  QRV_CLUSTER_FOR_APPLICATION = 2,
};

struct QRVDCluster : QRVDBasicPartition {
  explicit QRVDCluster(QRVDBasicPartition members = {}) : QRVDBasicPartition(std::move(members)) {}

  // The Condorcet value, how much alike the members are, is the cluster's score.
  double getCondorcetValue() const { return score; }
  void setCondorcetValue(double value) { score = value; }

  double score = 0;
  // The same for each field that is not supplementary, in their order.
  std::vector<double> discrFieldCondorcetValues, contFieldCondorcetValues;
  std::vector<double> center;                         // a coordinate for each centre field of the result
  QRV_ClusterUseMode useMode = QRV_CLUSTER_FOR_BOTH;  // that it was added with
};

// How the clustering uses one field. What is not there is not written.
struct QRVDClusteringField {
  std::optional<double> weight = {};
  std::optional<double> distanceUnit = {};  // numbers this far apart are half alike
  QRV_WeightingType valueWeighting = QRV_NO_WEIGHTING;
  double quality = 0;  // the Condorcet value of the field in the whole clustering
  std::optional<QRVDSymmMatrix<double>> similarities = {};  // of the field's values, when the task gives them
};

class QRV_EXPORT QRVDClusteringResult : public QRVDBasicDescrStatsResult {
public:
  QRVDClusteringResult();
  QRVDClusteringResult(short &rc, const QRVString &name, const QRVString &resultFile);
  // These read a text result file; only the first also what follows the sections.
  QRVDClusteringResult(short &rc, const QRVString &resultFile);
  QRVDClusteringResult(short &rc, const QRVString &resultFile, std::ifstream &in);  // opens the stream
  QRVDClusteringResult(short &rc, std::istream &in, const QRVString &resultFile);
  void resetMembers() override;
  QRVDKeyFigures getKeyFigures() const override;

  // ---- Clusters: they are the partitions ------------------------------------------------------------------
  using Clusters = std::vector<const QRVDCluster *>;
  short addCluster(QRVDCluster cluster, QRV_ClusterUseMode useMode);              // after initialize
  Clusters getClusters(QRV_ClusterUseMode useMode = QRV_CLUSTER_FOR_BOTH) const;  // for both: all partitions
  Clusters getSegments() const { return getClusters(QRV_CLUSTER_FOR_VISUALIZATION); }
  // The clusters for visualisation, or those for application where only these are known.
  std::vector<const QRVDBasicPartition *> getDisjointPartitions() const override;
  // Gives a cluster of this result one more role.
  void addToClustersForApplication(const QRVDCluster &cluster) { ivForApplication.push_back(&cluster); }
  void addToClustersForVisualization(const QRVDCluster &cluster) { ivForVisualization.push_back(&cluster); }
  // Clusters without records are no partitions any more. They keep their roles.
  void removeEmptyClusters();

  // Symmetric, with a row for each cluster; after the last of them. No rows: not known.
  short setClusterSimilarities(const QRVDMatrix<double> &similarities);
  const QRVDMatrix<double> &getClusterSimilarities() const { return ivClusterSimilarities; }

  // ---- Fields ---------------------------------------------------------------------------------------------
  QRVDClusteringField &getClusteringField(const QRVField &field) { return ivClusteringFields[&field]; }
  const QRVDClusteringField &getClusteringField(const QRVField &field) const;
  void setAndManageCenterFields(std::vector<QRVDNormalizedField> fields) {
    ivCenterFields = std::move(fields);
  }
  const std::vector<QRVDNormalizedField> &getCenterFields() const { return ivCenterFields; }
  // That of the fields that name none. Only a document that was read has one; otherwise it is empty.
  const QRVString &getDefaultCompareFunction() const { return ivDefaultCompareFunction; }

  // ---- The run --------------------------------------------------------------------------------------------
  // The Condorcet value of the whole clustering is its score.
  double getScore() const { return *ivScore; }
  void setScore(double score) { ivScore.set(score); }
  double getCondorcetValue() const { return *ivScore; }
  void setCondorcetValue(double value) { ivScore.set(value); }
  long getNbOfPasses() const { return *ivNbOfPasses; }
  short setNbOfPasses(long passes);  // at least one
  double getAccuracy() const { return *ivAccuracy; }
  void setAccuracy(double accuracy) { ivAccuracy.set(accuracy); }

  // ---- PMML (QRVDClusteringResultXML.cpp) -----------------------------------------------------------------
  // Both return 1 for a document without clusters.
  using QRVDBasicDescrStatsResult::saveResults;
  short saveResults(QRVUXMLostream &out) const override;
  short saveResultsXMLFile(const QRVString &fileName) const;  // with six digits
  // Unlike other results, a clustering puts its document into the result file. It refuses when it has read
  // data samples, or the file has some. What load reads is the text file that save(true) writes.
  short save() const override;

  // The result starts anew, unless the bytes are no XML at all.
  using QRVDBasicDescrStatsResult::loadResults;
  short loadResults(const QRVDMemData &data, const QRVLangContext *context) override;
  short loadResults(const QRVDOMDocument &document);
  short loadResultsXMLold(const QRVDMemData &) { return 0; }  // that form is passed over

  // The sections of the element ClusteringModel behind the common ones, in their order. Given any other
  // element they return -2 without a message. A demographic model must describe all active fields.
  short readComparisonMeasure(const QRVDOMDocument &document, const DOM_Node &model);
  short readClusteringFields(const QRVDOMDocument &document, const DOM_Node &model);
  short readClustersXML(const QRVDOMDocument &document, const DOM_Node &model);
  // One Cluster, and for visualisation those that its extensions hold. Its name is its own, or that of its
  // partition, or the default.
  short readClusterXML(const QRVDOMDocument &document, const DOM_Node &element, QRV_ClusterUseMode useMode,
                       const QRVString &defaultName);

  // ---- The text form (QRVDClusteringResultText.cpp) -------------------------------------------------------
  static constexpr const char *cvTextKeyword = "QRV-CLUSTERING-RESULTS";
  using QRVDBasicDescrStatsResult::save;
  using QRVDBasicDescrStatsResult::saveResultsV6;
  short saveResultsV6(std::ostream &out) const override;
  short loadResultsV6(std::istream &in) { return QRVDBasicDescrStatsResult::loadResults(in); }

private:
  void forgetTold() override;
  short readText(QRVDTextReader &in) override;
  short readTextV1(QRVDTextReader &in);

  short readModelAttributes(const QRVDOMDocument &document, const DOM_Node &model);
  void readClusteringField(const QRVDOMDocument &document, const DOM_Node &element, const QRVField &field);
  short readCenterFields(const QRVDOMDocument &document, const DOM_Node &model);
  short readOneCluster(const QRVDOMDocument &document, const DOM_Node &element, QRV_ClusterUseMode useMode,
                       const QRVString &defaultName);
  short readClusterSimilarities(const QRVDOMDocument &document, const DOM_Node &model);

  void adoptPartition(QRVDBasicPartition partition) override;
  void adoptCluster(QRVDCluster cluster);

  short writeModelElement(QRVUXMLostream &out) const override;
  void saveClusterSimilarities(QRVUXMLostream &out) const;
  void saveComparisonMeasure(QRVUXMLostream &out) const;
  void saveClusteringFields(QRVUXMLostream &out) const;
  void saveClusteringField(QRVUXMLostream &out, const QRVField &field) const;
  void saveCenterFields(QRVUXMLostream &out) const;
  void saveClustersXML(QRVUXMLostream &out) const;
  void saveClusterXML(QRVUXMLostream &out, const QRVDCluster &cluster,
                      const QRVDCluster *visualization) const;

  Clusters ivForApplication, ivForVisualization;  // among the partitions and the removed clusters
  Partitions ivRemovedClusters;
  QRVDMatrix<double> ivClusterSimilarities{0, 0};
  std::unordered_map<const QRVField *, QRVDClusteringField> ivClusteringFields;
  std::vector<QRVDNormalizedField> ivCenterFields;
  QRVString ivDefaultCompareFunction;
  QRVDToldValue<double> ivScore, ivAccuracy;
  QRVDToldValue<long> ivNbOfPasses;
};
