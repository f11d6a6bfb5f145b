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
#include "QRVDNormalizedField.h"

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

enum QRV_ClusterUseMode : int {
  QRV_CLUSTER_FOR_VISUALIZATION,
  QRV_CLUSTER_FOR_APPLICATION,
};

struct QRVDCluster : QRVDBasicPartition {
  double quality = 0;  // the Condorcet value: how much alike the members are
  // The same by field: the active discrete fields, then the continuous ones.
  std::vector<double> fieldQualities = {};
  std::vector<double> center = {};  // a coordinate for each centre field of the result
};

// How the clustering uses one field. What is not there is not written.
struct QRVDClusteringField {
  std::optional<double> weight = {};
  std::optional<double> distanceUnit = {};  // numbers so far apart are half alike
  QRV_WeightingType valueWeighting = QRV_NO_WEIGHTING;
  double quality = 0;  // the Condorcet value of the field in the whole clustering
  std::optional<QRVDSymmMatrix<double>> similarities = {};  // of the field's values, when the task gives them
};

class QRV_EXPORT QRVDClusteringResult : public QRVDBasicDescrStatsResult {
public:
  QRVDClusteringResult() : QRVDBasicDescrStatsResult(QRV_DEMOGRAPHIC_CLUSTERING) {}

  // After initialize.
  short addCluster(QRVDCluster cluster, QRV_ClusterUseMode useMode);
  const std::vector<QRVDCluster> &getClusters(QRV_ClusterUseMode useMode) const {
    return ivClusters[useMode];
  }
  // A row and a column for each cluster for application, in their order; after the last of them.
  short setClusterSimilarities(const QRVDSymmMatrix<double> &similarities);

  QRVDClusteringField &getClusteringField(const QRVField &field) { return ivClusteringFields[&field]; }
  void setCenterFields(std::vector<QRVDNormalizedField> fields) { ivCenterFields = std::move(fields); }
  void setQuality(double quality) { ivQuality = quality; }  // the Condorcet value of the whole clustering

protected:
  short saveModelXML(QRVUXMLostream &out) const override;

private:
  void saveClusteringField(QRVUXMLostream &out, const QRVField &field) const;
  void saveClustersXML(QRVUXMLostream &out) const;
  void saveClusterXML(QRVUXMLostream &out, const QRVDCluster &cluster,
                      const QRVDCluster *visualization) const;

  std::vector<QRVDCluster> ivClusters[2];  // by use mode
  std::optional<QRVDSymmMatrix<double>> ivClusterSimilarities;
  std::unordered_map<const QRVField *, QRVDClusteringField> ivClusteringFields;
  std::vector<QRVDNormalizedField> ivCenterFields;
  double ivQuality = 0;
};
