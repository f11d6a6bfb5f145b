// Reads the fields of a result from the document of any model, and the statistics of a partition.
#include <map>

#include "QRVDBasicDescrStatsResult.h"
#include "QRVDReadXML.h"
#include "QRVMsg.h"

// Rebuilds the fields of a result from the dictionary, the mining schema and the model statistics,
// in this order, after clearing what was there; an error in one of the first two ends the reading,
// while absent model statistics only cause a warning. Partitions are read against these fields, so
// the fields must be complete before the first partition.
short QRVDBasicDescrStatsResult::readDataDictionaryMiningSchemaModelStats(const QRVDOMDocument &document) {
  resetResults();
  short rc = readDataDictionary(document, qrvFindSection(document, "DataDictionary"));
  if (rc >= 0) rc = readMiningSchema(document, qrvFindSection(document, "MiningSchema"));
  if (rc < 0) return rc;
  if (const DOM_Element statistics = qrvFindSection(document, "ModelStats"))
    return readModelStats(document, statistics);
  XWrongType(QRV_WARNING, {}, "ModelStats");
  return rc;
}

short QRVDBasicDescrStatsResult::readPartitionXML(const QRVDOMDocument &document, const DOM_Element &element,
                                                  QRVDBasicPartition &partition) const {
  if (!document.elementHasTagName(element, "Partition")) return XWrongType(QRV_ERROR, element, "Partition");
  // By the place of their field.
  std::map<long, QRVDiscreteStatistics> discrete;
  std::map<long, QRVContinuousStatistics> continuous;
  for (const DOM_Element &child : qrvElementChildren(element)) {
    // A foreign element is skipped with a warning, whereas a missing or unknown field name below
    // ends the reading.
    if (child.getNodeName() != u"PartitionFieldStats") {
      XWrongType(QRV_WARNING, child, "PartitionFieldStats");
      continue;
    }
    QRVString name;
    if (document.getAttributeValue(child, "field", name) < 0)
      return QRVMsg::exception(QRV_ERROR, QRV_DATA_ACCESS, 2170);
    if (const long place = findIndexOfField(ivDiscreteFields, name); place >= 0) {
      // emplace keeps the first entry for a place, so a repeated field does not replace its
      // earlier statistics.
      discrete.emplace(place, readPartitionStatsDiscr(document, child, *ivDiscreteFields[place].field));
      continue;
    }
    const long place = findIndexOfField(ivContinuousFields, name);
    if (place < 0) return QRVMsg::exception(QRV_ERROR, QRV_DATA_ACCESS, 2534, {name});
    const QRVNumericField &field = *ivContinuousFields[place].field;
    // The statistics of the whole field are handed to the reading of the partition's, so they must
    // exist by now.
    if (!field.getContStatistics()) return QRVMsg::exception(QRV_ERROR, QRV_DATA_ACCESS, 2109, {name});
    continuous.emplace(place, readPartitionStatsCont(document, child, field, *field.getContStatistics()));
  }

  // Assigned only after all children were read, so an error above leaves the caller's partition
  // untouched.
  partition = QRVDBasicPartition(document.DOMStringToQRVString(element.getAttribute(u"name")));
  // A map yields rising keys, so the statistics follow the order of the result's fields: places
  // met as 2, 0, 1 come out as 0, 1, 2.
  for (auto &[place, statistics] : discrete) partition.discreteStatistics.push_back(std::move(statistics));
  for (auto &[place, statistics] : continuous)
    partition.continuousStatistics.push_back(std::move(statistics));
  return 0;
}
