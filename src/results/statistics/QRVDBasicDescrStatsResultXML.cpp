// What results with partitions write of PMML:
//
//   <Partition name="1" size="8">
//    <PartitionFieldStats field="COLOR">...     for each field, as QRVDStatisticsXML.h tells
//
//   <DerivedField><NormDiscrete field="COLOR" value="red"/></DerivedField>
//   <DerivedField><NormContinuous field="AGE"><LinearNorm orig="18" norm="0"/>...
#include "QRVDBasicDescrStatsResult.h"
#include "QRVDResultFile.h"
#include "QRVDStatisticsText.h"
#include "QRVDStatisticsXML.h"

short QRVDBasicDescrStatsResult::saveModelXML(const QRVString &fileName) const {
  return qrvWriteXMLFile(fileName, cvQRVShortPrecision, [this](QRVUXMLostream &out) {
    if (const short rc = startDocument(out, {}); rc < 0) return rc;
    out.startElem("BivariateStats");
    out.writeAttr("modelName", getName().view());
    writeMiningSchema(out);
    const short rc = writeModelStats(out);
    out.endElem("BivariateStats");
    return std::min(rc, endDocument(out));
  });
}

void QRVDBasicDescrStatsResult::savePartitionXML(QRVUXMLostream &out,
                                                 const QRVDBasicPartition &partition) const {
  const auto startField = [&out](const QRVField &field, const auto &statistics) {
    out.startElem("PartitionFieldStats");
    out.writeAttr("field", field.getName().view());
    writeAggregateXML(out, statistics);
  };
  out.startElem("Partition");
  out.writeAttr("name", partition.name.view());
  out.writeAttr("size", partition.getFrequency());
  for (size_t i = 0; i < getDiscreteFields().size(); ++i) {
    const QRVField &field = *getDiscreteFields()[i].field;
    startField(field, partition.discreteStatistics[i]);
    qrvWriteValuesXML(out, partition.discreteStatistics[i], field.getNbValues());
    out.endElem("PartitionFieldStats");
  }
  for (size_t i = 0; i < getContinuousFields().size(); ++i) {
    startField(*getContinuousFields()[i].field, partition.continuousStatistics[i]);
    qrvWriteValuesXML(out, partition.continuousStatistics[i]);
    out.endElem("PartitionFieldStats");
  }
  out.endElem("Partition");
}

short QRVDBasicDescrStatsResult::writeNormalizedField(QRVUXMLostream &out, const QRVDNormalizedField &field) {
  if (!field.field) return 1;
  const char *element = field.category ? "NormDiscrete" : "NormContinuous";
  out.startElem("DerivedField");
  out.startElem(element);
  out.writeAttr("field", field.field->getName().view());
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

void QRVDBasicDescrStatsResult::saveDiscrFieldXML(std::ostream &out, long nbValues,
                                                  std::span<const QRVDiscreteStatistics *const> statistics) {
  QRVDStatisticsText::saveDiscrField(out, nbValues, statistics);
}
