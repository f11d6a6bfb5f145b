#include "QRVDClusteringResult.h"

#include "QRVArrayXML.h"
#include "QRVDMatrixXML.h"
#include "QRVMsg.h"

short QRVDClusteringResult::addCluster(QRVDCluster cluster, QRV_ClusterUseMode useMode) {
  if (const short rc = checkPartition(cluster); rc < 0) return rc;
  ivClusters[useMode].push_back(std::move(cluster));
  return 0;
}

short QRVDClusteringResult::setClusterSimilarities(const QRVDSymmMatrix<double> &similarities) {
  const long rows = similarities.getNbRows(), clusters = std::ssize(ivClusters[QRV_CLUSTER_FOR_APPLICATION]);
  if (rows < clusters)
    return QRVMsg::exception(QRV_ERROR, QRV_DATA_ACCESS, 2081, {rows, getName(), clusters});
  ivClusterSimilarities = similarities;
  return 0;
}

// ---- The document -----------------------------------------------------------------------------------------
//
//   <ClusteringModel>
//    <Extension name="Matrix"/>      how similar the clusters are
//    <MiningSchema/> <ModelStats/>
//    <ComparisonMeasure/>            how records are compared: as a whole,
//    <ClusteringField/> ...          and by each field
//    <CenterFields/>                 the coordinates of the centres
//    <Cluster>                       a cluster for application
//     <Extension name="Cluster"/>    the same for visualisation
//     <Array/>                       its centre
//     <Partition/>                   the statistics of its records

namespace {

// What the two kinds of clustering say of themselves.
struct Kind {
  const char *modelClass, *algorithm, *comparison, *measure;
};
constexpr Kind cvDemographic = {"distributionBased", "Demographic", "similarity", "cityBlock"};
constexpr Kind cvNeural = {"centerBased", "neuralNetwork", "distance", "squaredEuclidean"};

void writeQuality(QRVUXMLostream &out, double quality) {
  if (quality > 0) out.writeAttr("x-quality", quality);
}

void writeReals(QRVUXMLostream &out, const std::vector<double> &reals) {
  qrvWriteArrayXML(out, reals.size(), [&reals](long i) { return reals[i]; });
}

void startExtension(QRVUXMLostream &out, const char *name) {
  out.startElem("Extension");
  out.writeAttr("name", name);
}

void writeCenterField(QRVUXMLostream &out, const QRVDNormalizedField &center) {
  const char *element = center.category ? "NormDiscrete" : "NormContinuous";
  out.startElem("DerivedField");
  out.startElem(element);
  out.writeAttr("field", center.field->getName().view());
  if (center.category) out.writeAttr("value", center.category->view());
  for (const auto &[value, normalized] : center.points) {
    out.startElem("LinearNorm");
    out.writeAttr("orig", value);
    out.writeAttr("norm", normalized);
    out.endElem("LinearNorm");
  }
  out.endElem(element);
  out.endElem("DerivedField");
}

}  // namespace

short QRVDClusteringResult::saveModelXML(QRVUXMLostream &out) const {
  const Kind &kind = getResultType() < QRV_NEURAL_CLUSTERING ? cvDemographic : cvNeural;
  out.startElem("ClusteringModel");
  out.writeAttr("modelName", getName().view());
  out.writeAttr("modelClass", kind.modelClass);
  out.writeAttr("functionName", "clustering");
  out.writeAttr("algorithmName", kind.algorithm);
  out.writeAttr("numberOfClusters", getClusters(QRV_CLUSTER_FOR_APPLICATION).size());
  writeQuality(out, ivQuality);
  if (ivClusterSimilarities) {
    startExtension(out, "Matrix");
    saveXML(*ivClusterSimilarities, out);
    out.endElem("Extension");
  }

  writeMiningSchema(out);
  if (const short rc = writeModelStats(out); rc < 0) return rc;

  out.startElem("ComparisonMeasure");
  out.writeAttr("kind", kind.comparison);
  out.startElem(kind.measure);
  out.endElem(kind.measure);
  out.endElem("ComparisonMeasure");
  for (const auto &[field, usage] : getFields())
    if (usage != QRV_SUPPLEMENTARY) saveClusteringField(out, *field);

  if (!ivCenterFields.empty()) {
    out.startElem("CenterFields");
    for (const QRVDNormalizedField &center : ivCenterFields) writeCenterField(out, center);
    out.endElem("CenterFields");
  }
  saveClustersXML(out);
  out.endElem("ClusteringModel");
  return 0;
}

void QRVDClusteringResult::saveClusteringField(QRVUXMLostream &out, const QRVField &field) const {
  static constexpr const char *weightings[] = {nullptr, "info", "prob", "compInfo", "compProb"};
  static const QRVDClusteringField nothing;
  const auto found = ivClusteringFields.find(&field);
  const QRVDClusteringField &use = found == ivClusteringFields.end() ? nothing : found->second;

  out.startElem("ClusteringField");
  out.writeAttr("field", field.getName().view());
  if (use.weight) out.writeAttr("fieldWeight", *use.weight);
  if (use.distanceUnit) out.writeAttr("similarityScale", *use.distanceUnit);
  out.writeAttr("compareFunction", getResultType() >= QRV_NEURAL_CLUSTERING ? "absDiff"
                                   : use.similarities                       ? "table"
                                   : field.isNumeric()                      ? "gaussSim"
                                                                            : "equal");
  if (const char *weighting = weightings[use.valueWeighting]) out.writeAttr("x-weightingType", weighting);
  writeQuality(out, use.quality);
  if (use.similarities) {
    out.startElem("Comparisons");
    saveXML(*use.similarities, out);
    out.endElem("Comparisons");
  }
  out.endElem("ClusteringField");
}

void QRVDClusteringResult::saveClustersXML(QRVUXMLostream &out) const {
  // Both lists have the same order, but a cluster without records in the last pass is missing in the second.
  const std::vector<QRVDCluster> &visualized = getClusters(QRV_CLUSTER_FOR_VISUALIZATION);
  auto next = visualized.begin();
  for (const QRVDCluster &cluster : getClusters(QRV_CLUSTER_FOR_APPLICATION)) {
    const bool isVisualized = next != visualized.end() && next->name == cluster.name;
    out.startElem("Cluster");
    out.writeAttr("name", cluster.name.view());
    saveClusterXML(out, cluster, isVisualized ? &*next++ : nullptr);
    out.endElem("Cluster");
  }
}

void QRVDClusteringResult::saveClusterXML(QRVUXMLostream &out, const QRVDCluster &cluster,
                                          const QRVDCluster *visualization) const {
  writeQuality(out, cluster.quality);
  if (!cluster.fieldQualities.empty()) {
    startExtension(out, "X-FieldQuality");
    out.startElem("X-FieldQuality");
    writeReals(out, cluster.fieldQualities);
    out.endElem("X-FieldQuality");
    out.endElem("Extension");
  }
  if (visualization) {
    startExtension(out, "Cluster");
    out.startElem("Cluster");
    saveClusterXML(out, *visualization, nullptr);
    out.endElem("Cluster");
    out.endElem("Extension");
  }
  if (!cluster.center.empty()) writeReals(out, cluster.center);
  savePartitionXML(out, cluster);
}
