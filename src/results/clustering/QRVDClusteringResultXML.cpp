// A clustering as PMML:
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
#include "QRVArrayXML.h"
#include "QRVDClusteringResult.h"
#include "QRVDClusteringWords.h"
#include "QRVDMatrixXML.h"
#include "QRVDResultFile.h"

namespace {

const char *compareFunction(QRV_ResultType type, const QRVField &field, const QRVDClusteringField &use) {
  if (qrvIsNeuralClustering(type)) return cvQRVNeural.forNumbers;  // its texts are coordinates, too
  if (!qrvIsDemographic(type)) return nullptr;
  if (use.similarities) return cvQRVCompareByTable;
  return field.isNumeric() ? cvQRVDemographic.forNumbers : cvQRVDemographic.forTexts;
}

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

}  // namespace

short QRVDClusteringResult::saveResults(QRVUXMLostream &out) const {
  return writeDocument(out, {.applicationVersion = getVersionNumber()});
}

short QRVDClusteringResult::saveResultsXMLFile(const QRVString &fileName) const {
  return qrvWriteXMLFile(fileName, cvQRVShortPrecision, [this](auto &out) { return saveResults(out); });
}

short QRVDClusteringResult::writeModelElement(QRVUXMLostream &out) const {
  const QRVDClusteringKind *kind = qrvClusteringKindOf(getResultType());
  out.startElem("ClusteringModel");
  out.writeAttr("modelName", getName().view());
  if (kind) {
    out.writeAttr("modelClass", kind->modelClass);
    out.writeAttr("functionName", "clustering");
    out.writeAttr("algorithmName", kind->algorithm);
  }
  out.writeAttr("numberOfClusters", ivForApplication.size());
  writeQuality(out, ivScore);
  if (ivClusterSimilarities.diagonalSize() > 0) {
    startExtension(out, "Matrix");
    saveXML(ivClusterSimilarities, out);
    out.endElem("Extension");
  }

  writeMiningSchema(out);
  if (const short rc = writeModelStats(out); rc < 0) return rc;

  if (kind) {
    out.startElem("ComparisonMeasure");
    out.writeAttr("kind", kind->comparison);
    out.startElem(kind->measure);
    out.endElem(kind->measure);
    out.endElem("ComparisonMeasure");
  }
  for (const auto &[field, usage] : getFields())
    if (usage != QRV_SUPPLEMENTARY) saveClusteringField(out, *field);

  if (!ivCenterFields.empty()) {
    out.startElem("CenterFields");
    for (const QRVDNormalizedField &center : ivCenterFields) writeNormalizedField(out, center);
    out.endElem("CenterFields");
  }
  saveClustersXML(out);
  out.endElem("ClusteringModel");
  return ivForApplication.empty() ? 1 : 0;
}

void QRVDClusteringResult::saveClusteringField(QRVUXMLostream &out, const QRVField &field) const {
  const QRVDClusteringField &use = getClusteringField(field);

  out.startElem("ClusteringField");
  out.writeAttr("field", field.getName().view());
  if (use.weight) out.writeAttr("fieldWeight", *use.weight);
  if (use.distanceUnit) out.writeAttr("similarityScale", *use.distanceUnit);
  if (const char *function = compareFunction(getResultType(), field, use))
    out.writeAttr("compareFunction", function);
  for (const auto &[type, word] : cvQRVWeightings)
    if (use.valueWeighting == type) out.writeAttr("x-weightingType", word);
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
  auto next = ivForVisualization.begin();
  for (const QRVDCluster *cluster : ivForApplication) {
    const bool isVisualized = next != ivForVisualization.end() && (*next)->name == cluster->name;
    out.startElem("Cluster");
    out.writeAttr("name", cluster->name.view());
    saveClusterXML(out, *cluster, isVisualized ? *next++ : nullptr);
    out.endElem("Cluster");
  }
}

void QRVDClusteringResult::saveClusterXML(QRVUXMLostream &out, const QRVDCluster &cluster,
                                          const QRVDCluster *visualization) const {
  writeQuality(out, cluster.score);
  std::vector<double> fieldQualities = cluster.discrFieldCondorcetValues;
  for (const double value : cluster.contFieldCondorcetValues) fieldQualities.push_back(value);
  if (!fieldQualities.empty()) {
    startExtension(out, "X-FieldQuality");
    out.startElem("X-FieldQuality");
    writeReals(out, fieldQualities);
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
