// What results with partitions write and read of PMML:
//
//   <Partition name="1" size="8">
//    <PartitionFieldStats field="COLOR">...     for each field, as QRVDStatisticsXML.h tells
//
//   <DerivedField><NormDiscrete field="COLOR" value="red"/></DerivedField>
//   <DerivedField><NormContinuous field="AGE"><LinearNorm orig="18" norm="0"/>...
#include <map>
#include <set>

#include "QRVDBasicDescrStatsResult.h"
#include "QRVDReadXML.h"
#include "QRVDResultFile.h"
#include "QRVDStatisticsText.h"
#include "QRVDStatisticsXML.h"
#include "QRVMessages.h"

short QRVDBasicDescrStatsResult::saveModelXML(const QRVString &fileName) const {
  return qrvWriteXMLFile(fileName, cvQRVShortPrecision, [this](QRVUXMLostream &out) {
    if (const short rc = startDocument(out, {}); rc < 0) return rc;
    out.startElem("BivariateStats");
    out.writeAttr("modelName", getName().view());
    writeMiningSchema(out);
    const short rc = writeModelStats(out);
    out.endElem("BivariateStats");
    // Both elements are closed even after a failure of the statistics, and the smaller status is
    // returned, so that a negative one from either step is not lost.
    return std::min(rc, endDocument(out));
  });
}

short QRVDBasicDescrStatsResult::readDataDictionaryMiningSchemaModelStats(const QRVDOMDocument &document) {
  // The old content goes before anything is read, so a failure below leaves none of it mixed with
  // the new.
  resetResults();
  short rc = readDataDictionary(document, qrvFindSection(document, "DataDictionary"));
  // The order matters: the dictionary supplies the fields, which the mining schema and then the
  // statistics refer to.
  if (rc >= 0) rc = readMiningSchema(document, qrvFindSection(document, "MiningSchema"));
  if (rc < 0) return rc;
  if (const DOM_Element statistics = qrvFindSection(document, "ModelStats"))
    return readModelStats(document, statistics);
  XWrongType(QRV_WARNING, {}, "ModelStats");
  return rc;
}

// ---- Partition --------------------------------------------------------------------------------------------

void QRVDBasicDescrStatsResult::savePartitionXML(QRVUXMLostream &out,
                                                 const QRVDBasicPartition &partition) const {
  // Leaves the element open, because the values still have to go into it behind the aggregates.
  // The loops below close it.
  const auto startField = [&out](const QRVField &field, const auto &statistics) {
    out.startElem("PartitionFieldStats");
    out.writeAttr("field", field.getName().view());
    writeAggregateXML(out, statistics);
  };
  out.startElem("Partition");
  out.writeAttr("name", partition.name.view());
  out.writeAttr("size", partition.getFrequency());
  // Field and statistics are paired by index, and the smaller size bounds the loop, so a partition
  // with fewer statistics than the result has fields is written as far as it goes.
  for (size_t i = 0; i < std::min(ivDiscreteFields.size(), partition.discreteStatistics.size()); ++i) {
    const QRVField &field = *ivDiscreteFields[i].field;
    startField(field, partition.discreteStatistics[i]);
    // The number of values is the field's own, as a partition may hold frequencies for fewer of
    // them.
    qrvWriteValuesXML(out, partition.discreteStatistics[i], field.getNbValues());
    out.endElem("PartitionFieldStats");
  }
  for (size_t i = 0; i < std::min(ivContinuousFields.size(), partition.continuousStatistics.size()); ++i) {
    startField(*ivContinuousFields[i].field, partition.continuousStatistics[i]);
    qrvWriteValuesXML(out, partition.continuousStatistics[i]);
    out.endElem("PartitionFieldStats");
  }
  out.endElem("Partition");
}

// Collects everything in local maps first and assigns the partition only at the end, so a refusal
// leaves the caller's object as it was. Each name is looked up among the discrete fields, then
// among the continuous ones; one found in neither is an error, while a child element of another
// kind only brings a warning.
short QRVDBasicDescrStatsResult::readPartitionXML(const QRVDOMDocument &document, const DOM_Element &element,
                                                  QRVDBasicPartition &partition) const {
  if (!document.elementHasTagName(element, "Partition")) return XWrongType(QRV_ERROR, element, "Partition");
  // By the place of their field.
  std::map<long, QRVDiscreteStatistics> discrete;
  // A map runs through its keys in ascending order, which restores the order of the result:
  // elements for the places 2 and 0 come out as 0 and 2.
  std::map<long, QRVContinuousStatistics> continuous;
  std::set<QRVString> names;
  for (const DOM_Element &child : qrvElementChildren(element)) {
    if (child.getNodeName() != u"PartitionFieldStats") {
      XWrongType(QRV_WARNING, child, "PartitionFieldStats");
      continue;
    }
    QRVString name;
    if (document.getAttributeValue(child, "field", name) < 0) return qrvRefuse(msg::fieldNameMissing);
    // Without this test a second element for a field would be lost silently, since emplace keeps
    // the entry that is there.
    if (!names.insert(name).second) return qrvRefuse(msg::fieldGivenTwice, {name});
    if (const long place = findIndexOfField(ivDiscreteFields, name); place >= 0) {
      discrete.emplace(place, readPartitionStatsDiscr(document, child, *ivDiscreteFields[place].field));
      continue;
    }
    const long place = findIndexOfField(ivContinuousFields, name);
    if (place < 0) return qrvRefuse(msg::noFieldInModel, {name});
    const QRVNumericField &field = *ivContinuousFields[place].field;
    // The field's own statistics are passed on to the reader of the partition's and dereferenced
    // for that, so they have to exist.
    if (!field.getContStatistics()) return qrvRefuse(msg::continuousStatisticsNotUsable, {name});
    continuous.emplace(place, readPartitionStatsCont(document, child, field, *field.getContStatistics()));
  }

  partition = QRVDBasicPartition(document.DOMStringToQRVString(element.getAttribute(u"name")));
  // The entries close up: if only the places 0 and 2 were read, the vector has two entries, and
  // for a result with three such fields checkPartition would refuse that count.
  for (auto &[place, statistics] : discrete) partition.discreteStatistics.push_back(std::move(statistics));
  for (auto &[place, statistics] : continuous)
    partition.continuousStatistics.push_back(std::move(statistics));
  return 0;
}

void QRVDBasicDescrStatsResult::saveDiscrFieldXML(std::ostream &out, long nbValues,
                                                  std::span<const QRVDiscreteStatistics *const> statistics) {
  QRVDStatisticsText::saveDiscrField(out, nbValues, statistics);
}

// ---- DerivedField -----------------------------------------------------------------------------------------

short QRVDBasicDescrStatsResult::writeNormalizedField(QRVUXMLostream &out, const QRVDNormalizedField &field) {
  // Returns before anything is written, so the caller's document gets no empty DerivedField.
  if (!field.field) return 1;
  const char *element = field.category ? "NormDiscrete" : "NormContinuous";
  out.startElem("DerivedField");
  out.startElem(element);
  out.writeAttr("field", field.field->getName().view());
  // Attributes have to be written before the first LinearNorm, as they belong to the start tag of
  // the element around it.
  if (field.category) out.writeAttr("value", field.category->view());
  for (const auto &[value, normalized] : field.points) {
    out.startElem("LinearNorm");
    out.writeAttr("orig", value);
    out.writeAttr("norm", normalized);
    out.endElem("LinearNorm");
  }
  out.endElem(element);
  out.endElem("DerivedField");
  return 0;
}

short QRVDBasicDescrStatsResult::readNormalizedField(const QRVDOMDocument &document,
                                                     const DOM_Element &derived,
                                                     QRVDNormalizedField &field) const {
  DOM_Element norm;
  // PMML allows Extension elements in front of the content, so the first child of another name is
  // the one to read.
  document.getFirstElementChildWithoutName(derived, "Extension", norm);
  const QRVString name = getAttributeText(norm, u"field", document);
  // Assigns a whole new object, so a category or points from an earlier use of the same variable
  // do not survive.
  field = {findFieldByName(name)};
  if (!field.field) return qrvRefuse(msg::noFieldInModel, {name});
  // The category is what tells the two kinds apart later: writeNormalizedField chooses
  // NormDiscrete when there is one, and NormContinuous otherwise.
  if (norm.getNodeName() == u"NormDiscrete") field.category = getAttributeText(norm, u"value", document);
  for (const DOM_Element &element : getElementChildrenNamed(u"LinearNorm", norm)) {
    double orig = 0, mapval = 0;
    qrvReadReal(document, element, "orig", orig);
    qrvReadReal(document, element, "norm", mapval);
    // Each pair goes in as it is met, so the points arrive in the order of the document.
    field.setNumMap(orig, mapval);
  }
  return 0;
}
