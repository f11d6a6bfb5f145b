// The clusters of a ClusteringModel, written and read:
//
//   <CenterFields><DerivedField/> ...</CenterFields>     the coordinates of the centres
//   <Cluster name="1" x-quality="0.75">                  a cluster for application:
//    <Extension name="X-FieldQuality"/>                  its quality by field,
//    <Extension name="Cluster"><Cluster/></Extension>    the same cluster for visualisation,
//    <Array/>                                            its centre,
//    <Partition/>                                        the statistics of its records
#include <algorithm>

#include "QRVArrayXML.h"
#include "QRVDClusteringXML.h"
#include "QRVMessages.h"

// ---- CenterFields -----------------------------------------------------------------------------------------

void QRVDClusteringResult::saveCenterFields(QRVUXMLostream &out) const {
  // Without centre fields the element is left out altogether, not written empty.
  if (ivCenterFields.empty()) return;
  out.startElem("CenterFields");
  for (const QRVDNormalizedField &center : ivCenterFields) writeNormalizedField(out, center);
  out.endElem("CenterFields");
}

// Must run before the clusters are read: readOneCluster keeps a centre only if it has as many
// coordinates as there are fields in this list. Fields are appended, so those read before an error
// stay in the list.
short QRVDClusteringResult::readCenterFields(const QRVDOMDocument &document, const DOM_Element &model) {
  const DOM_Element all = getFirstElementChildNamed(u"CenterFields", model);
  for (const DOM_Element &derived : getElementChildrenNamed(u"DerivedField", all)) {
    QRVDNormalizedField center;
    if (const short rc = readNormalizedField(document, derived, center); rc < 0) return rc;
    ivCenterFields.push_back(std::move(center));
  }
  return 0;
}

// ---- Writing clusters -------------------------------------------------------------------------------------

namespace {

void writeReals(QRVUXMLostream &out, const std::vector<double> &reals) {
  qrvWriteArrayXML(out, reals.size(), [&reals](long i) { return reals[i]; });
}

}  // namespace

void QRVDClusteringResult::saveClustersXML(QRVUXMLostream &out) const {
  // Both lists have the same order, but a cluster without records in the last pass is missing in the second.
  auto next = ivForVisualization.begin();
  for (const QRVDCluster *cluster : ivForApplication) {
    // With clusters 1, 2, 3 for application and 1, 3 for visualisation, cluster 2 meets the name
    // 3: it is written alone, and the iterator waits there until cluster 3 comes.
    const bool isVisualized = next != ivForVisualization.end() && (*next)->name == cluster->name;
    out.startElem("Cluster");
    out.writeAttr("name", cluster->name.view());
    saveClusterXML(out, *cluster, isVisualized ? *next++ : nullptr);
    out.endElem("Cluster");
  }
}

// Writes the content only; the caller opens and closes the Cluster element. The call for the
// visualised twin passes null in its turn, so the nesting written here ends after one level.
void QRVDClusteringResult::saveClusterXML(QRVUXMLostream &out, const QRVDCluster &cluster,
                                          const QRVDCluster *visualization) const {
  qrvWriteQualityXML(out, cluster.score);
  // One flat list, discrete fields before continuous ones. setFieldQualities relies on this order
  // when it cuts the list in two again.
  std::vector<double> fieldQualities = cluster.discrFieldCondorcetValues;
  for (const double value : cluster.contFieldCondorcetValues) fieldQualities.push_back(value);
  if (!fieldQualities.empty()) {
    qrvStartExtensionXML(out, "X-FieldQuality");
    out.startElem("X-FieldQuality");
    writeReals(out, fieldQualities);
    out.endElem("X-FieldQuality");
    out.endElem("Extension");
  }
  if (visualization) {
    qrvStartExtensionXML(out, "Cluster");
    // This inner element gets no name attribute. When it is read, the name comes from its
    // partition or else from the cluster around it.
    out.startElem("Cluster");
    saveClusterXML(out, *visualization, nullptr);
    out.endElem("Cluster");
    out.endElem("Extension");
  }
  if (!cluster.center.empty()) writeReals(out, cluster.center);
  savePartitionXML(out, cluster);
}

// ---- Reading clusters -------------------------------------------------------------------------------------

short QRVDClusteringResult::readClustersXML(const QRVDOMDocument &document, const DOM_Element &model) {
  if (!model) return QRV_ERROR;
  const DOM_NodeList clusters = getElementChildrenNamed(u"Cluster", model);
  // A model without any cluster is an error here, not an empty clustering.
  if (clusters.empty()) return XWrongType(QRV_ERROR, {}, "Cluster");
  for (long i = 0; i < std::ssize(clusters); ++i) {
    // The default name is the position counted from 0, so a third cluster that names itself
    // nowhere becomes "2". The first failure ends the loop, but clusters adopted before it stay in
    // the result.
    const short rc =
        readClusterXML(document, clusters[i], QRV_CLUSTER_FOR_APPLICATION, QRVString::fromInt(i));
    if (rc < 0) return rc;
  }
  return 0;
}

short QRVDClusteringResult::readClusterXML(const QRVDOMDocument &document, const DOM_Element &element,
                                           QRV_ClusterUseMode useMode, const QRVString &defaultName) {
  if (!document.elementHasTagName(element, "Cluster")) return QRV_ERROR;
  struct Pending {
    DOM_Element element;
    QRV_ClusterUseMode useMode;
    QRVString defaultName;
  };
  // No recursion: a document may nest clusters to any depth. The next in document order is the last.
  std::vector<Pending> pending = {{element, useMode, defaultName}};
  while (!pending.empty()) {
    // Moved out, not referenced: the entry is popped at once, and the pushes below may reallocate
    // the stack.
    const Pending next = std::move(pending.back());
    pending.pop_back();
    if (const short rc = readOneCluster(document, next.element, next.useMode, next.defaultName); rc < 0)
      return rc;
    // Nested clusters are followed only for a model of our own; for others the first pass ends the
    // loop.
    if (!ivOwnModel) break;
    const DOM_NodeList extensions = getElementChildrenNamed(u"Extension", next.element);
    // Pushed from last to first, so that the first extension lies on top. With extensions A and B,
    // B is pushed before A; A is then read, with all that is nested in it, before B. The default
    // name is that of the enclosing cluster, which readOneCluster has just put at the end of the
    // partitions.
    for (auto extension = extensions.rbegin(); extension != extensions.rend(); ++extension)
      if (const DOM_Element nested = getFirstElementChildNamed(u"Cluster", *extension))
        pending.push_back({nested, QRV_CLUSTER_FOR_VISUALIZATION, ivPartitions.back()->name});
  }
  return 0;
}

namespace {

template <class Fields>
size_t countMined(const Fields &fields) {
  return std::ranges::count_if(fields, [](const auto &used) { return used.usage != QRV_SUPPLEMENTARY; });
}

// The discrete fields come first. The list has a value for each field, or for each that is not supplementary;
// one of another length is ignored.
void setFieldQualities(QRVDCluster &cluster, const std::vector<double> &qualities, const QRVDResult &result) {
  const QRVDDiscreteFields &discrete = result.getDiscreteFields();
  const QRVDContinuousFields &continuous = result.getContinuousFields();
  // Take three discrete fields, one of them supplementary, and two continuous ones. Five values
  // are one for each field and are cut after the third; four values leave out the supplementary
  // field and are cut after the second. Without supplementary fields both lengths agree, and so do
  // both cuts.
  const bool hasAll = qualities.size() == discrete.size() + continuous.size();
  if (!hasAll && qualities.size() != countMined(discrete) + countMined(continuous)) return;
  const auto border = qualities.begin() + (hasAll ? discrete.size() : countMined(discrete));
  cluster.discrFieldCondorcetValues.assign(qualities.begin(), border);
  cluster.contFieldCondorcetValues.assign(border, qualities.end());
}

}  // namespace

short QRVDClusteringResult::readOneCluster(const QRVDOMDocument &document, const DOM_Element &element,
                                           QRV_ClusterUseMode useMode, const QRVString &defaultName) {
  // An array that yields no values counts as an empty list, which the length checks below then
  // deal with.
  const auto readReals = [&document](const DOM_Element &array) {
    return qrvReadArray<double>(document, array).value_or(std::vector<double>());
  };
  QRVString name = defaultName;
  const DOM_Element partition = getFirstElementChildNamed(u"Partition", element);
  // The partition is asked only if the element itself has no name, because its name would
  // otherwise replace the element's.
  if (document.getAttributeValue(element, "name", name) < 0)
    document.getAttributeValue(partition, "name", name);

  QRVDCluster cluster;
  if (partition) {
    if (const short rc = readPartitionXML(document, partition, cluster); rc < 0) return rc;
    // Set after the partition is read, so that the name chosen above prevails over whatever the
    // reading left there. The check comes before the adoption: a cluster that fails it never
    // enters the result.
    cluster.name = name;
    if (const short rc = checkPartition(cluster); rc < 0) return rc;
  } else {
    XWrongType(QRV_WARNING, partition, "Partition");
    // A missing partition costs only a warning, but the substitute is built from the fields of
    // this result, so these must be there already.
    if (!ivInitialized) return qrvRefuse(msg::resultHasNoFieldsYet, {getName(), name});
    cluster = QRVDCluster({name, *this});
  }

  // Has to be set before adoptCluster, which chooses the lists for the cluster by it.
  cluster.useMode = useMode;
  qrvReadReal(document, element, "x-quality", cluster.score);
  if (ivOwnModel) {
    for (const DOM_Element &extension : getElementChildrenNamed(u"Extension", element)) {
      const DOM_Element qualities = getElementAtPath(extension, {u"X-FieldQuality", u"Array"});
      setFieldQualities(cluster, readReals(qualities), *this);
    }
    std::vector<double> center = readReals(getFirstElementChildNamed(u"Array", element));
    // A centre of another length is dropped, as its coordinates could not be matched to the centre
    // fields. The cluster itself is still kept, with an empty centre.
    if (center.size() == ivCenterFields.size()) cluster.center = std::move(center);
  }
  // Puts the cluster last among the partitions, where readClusterXML looks up its name for the
  // nested ones.
  adoptCluster(std::move(cluster));
  return 0;
}
