/*
 * Keeps the clusters of a result, their roles and the figures of the run. The partitions own the
 * clusters, while the lists for application and visualisation only point to them. New clusters
 * pass through adoptCluster, which stores them and enters them in the lists that their use mode
 * asks for. Clusters that turn out empty move to a list of their own, so that the role pointers
 * stay valid. Similarities are checked against the clusters for visualisation, so these must be
 * complete first.
 */
#include "QRVDClusteringResult.h"

#include "QRVDMessages.h"
#include "QRVMessages.h"

QRVDClusteringResult::QRVDClusteringResult() : QRVDBasicDescrStatsResult(QRV_DEMOGRAPHIC_CLUSTERING) {
  setVersionNumber(cvApplicationVersion);
}

QRVDClusteringResult::QRVDClusteringResult(short &rc, const QRVString &name, const QRVString &resultFile)
    : QRVDClusteringResult() {
  updateName(name);
  rc = updateResultFile(resultFile);
}

void QRVDClusteringResult::resetMembers() {
  // The role lists hold plain pointers and must not outlive the clusters they point to.
  ivForApplication.clear();
  ivForVisualization.clear();
  ivRemovedClusters.clear();
  ivClusterSimilarities = {0, 0};
  ivClusteringFields.clear();
  ivCenterFields.clear();
  ivDefaultCompareFunction = QRVString();
  QRVDBasicDescrStatsResult::resetMembers();
}

void QRVDClusteringResult::forgetTold() {
  ivScore.forget();
  ivAccuracy.forget();
  ivNbOfPasses.forget();
  QRVDBasicDescrStatsResult::forgetTold();
}

QRVDKeyFigures QRVDClusteringResult::getKeyFigures() const {
  std::vector<QRVString> names;
  for (const QRVDCluster *cluster : ivForVisualization) names.push_back(cluster->name);
  return {.clusterNames = std::move(names)};
}

short QRVDClusteringResult::setNbOfPasses(long passes) {
  if (passes <= 0) return qrvRefuse(msg::passCountNotValid, {passes, getName()});
  ivNbOfPasses.set(passes);
  return 0;
}

const QRVDClusteringField &QRVDClusteringResult::getClusteringField(const QRVField &field) const {
  // Never destroyed: calls may run while the process ends.
  static const QRVDClusteringField &nothing = *new QRVDClusteringField;
  // Looks up without inserting, unlike the overload that is not const. The key is the address of
  // the field, so an equal copy of a field finds nothing.
  const auto found = ivClusteringFields.find(&field);
  return found == ivClusteringFields.end() ? nothing : found->second;
}

// ---- Clusters ---------------------------------------------------------------------------------------------

short QRVDClusteringResult::addCluster(QRVDCluster cluster, QRV_ClusterUseMode useMode) {
  if (const short rc = checkPartition(cluster); rc < 0) return rc;
  cluster.useMode = useMode;
  adoptCluster(std::move(cluster));
  return 0;
}

void QRVDClusteringResult::adoptPartition(QRVDBasicPartition partition) {
  // The new cluster has the default use mode and so takes both roles.
  adoptCluster(QRVDCluster(std::move(partition)));
}

void QRVDClusteringResult::adoptCluster(QRVDCluster cluster) {
  // Each cluster has its own allocation, so its address holds when the vector grows.
  ivPartitions.push_back(std::make_unique<QRVDCluster>(std::move(cluster)));
  const auto &added = static_cast<const QRVDCluster &>(*ivPartitions.back());
  // Tested by exclusion: 0, or a number without a name such as 5, passes both tests and enters
  // both lists.
  if (added.useMode != QRV_CLUSTER_FOR_VISUALIZATION) addToClustersForApplication(added);
  if (added.useMode != QRV_CLUSTER_FOR_APPLICATION) addToClustersForVisualization(added);
}

QRVDClusteringResult::Clusters QRVDClusteringResult::getClusters(QRV_ClusterUseMode useMode) const {
  if (useMode == QRV_CLUSTER_FOR_APPLICATION) return ivForApplication;
  if (useMode == QRV_CLUSTER_FOR_VISUALIZATION) return ivForVisualization;
  Clusters all;
  for (const auto &partition : ivPartitions) all.push_back(static_cast<const QRVDCluster *>(partition.get()));
  return all;
}

std::vector<const QRVDBasicPartition *> QRVDClusteringResult::getDisjointPartitions() const {
  // One list only, since a record may be described in both and would then count twice.
  const Clusters &clusters = ivForVisualization.empty() ? ivForApplication : ivForVisualization;
  return {clusters.begin(), clusters.end()};
}

void QRVDClusteringResult::removeEmptyClusters() {
  for (auto &partition : ivPartitions)
    if (partition->getFrequency() <= 0) ivRemovedClusters.push_back(std::move(partition));
  std::erase(ivPartitions, nullptr);
}

short QRVDClusteringResult::setClusterSimilarities(const QRVDMatrix<double> &similarities) {
  if (!similarities.isSymmetric()) return qrvRefuse(msg::similaritiesNotSymmetric, {getName()});
  const long rows = similarities.getNbRows(), clusters = std::ssize(ivForVisualization);
  // More rows than clusters are accepted. After a refusal the former matrix stays.
  if (rows < clusters) return qrvRefuse(msg::tooFewSimilarities, {rows, getName(), clusters});
  ivClusterSimilarities = similarities;
  return 0;
}
