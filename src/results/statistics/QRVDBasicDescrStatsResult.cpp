#include "QRVDBasicDescrStatsResult.h"

#include <cmath>

#include "QRVDStatisticsXML.h"
#include "QRVMsg.h"

long QRVDBasicPartition::getFrequency() const {
  long frequency = 0;
  for (const auto &statistics : discreteStatistics)
    frequency = std::max(frequency, statistics.totalFrequency);
  for (const auto &statistics : continuousStatistics)
    frequency = std::max(frequency, statistics.getTotalFrequency());
  return frequency;
}

short QRVDBasicDescrStatsResult::checkPartition(const QRVDBasicPartition &partition) const {
  const auto &[name, discrete, continuous] = partition;
  const auto refuse = [](int32_t message, const QRVInserts &inserts) {
    return QRVMsg::exception(QRV_ERROR, QRV_DATA_ACCESS, message, inserts);
  };
  if (findFieldWithoutStatistics()) return refuse(2026, {getName()});

  const size_t nbDiscrete = getDiscreteFields().size(), nbContinuous = getContinuousFields().size();
  if (discrete.size() != nbDiscrete) return refuse(2070, {name, discrete.size(), getName(), nbDiscrete});
  for (size_t i = 0; i < nbDiscrete; ++i) {
    const QRVField &field = *getDiscreteFields()[i].field;
    const size_t given = discrete[i].frequencies.size(), own = field.getDiscrStatistics()->frequencies.size();
    if (given > own) return refuse(2071, {field.getName(), name, given, getName(), own});
  }

  if (continuous.size() != nbContinuous)
    return refuse(2072, {name, continuous.size(), getName(), nbContinuous});
  for (size_t i = 0; i < nbContinuous; ++i) {
    const QRVNumericField &field = *getContinuousFields()[i].field;
    const QRVContinuousStatistics &given = continuous[i], &own = *field.getContStatistics();
    const struct {
      int32_t number;
      double given, own;
    } messages[] = {
        {2073, double(given.getNbBuckets()), double(own.getNbBuckets())},
        {2074, given.getLowestLimit(), own.getLowestLimit()},
        {2075, given.getHighestLimit(), own.getHighestLimit()},
    };
    for (const auto &message : messages) {
      if (std::abs(message.given - message.own) <= 1e-6) continue;
      int ok;
      return refuse(message.number, {field.getName(), name, QRVString::fromRealC(message.given, ok, 6),
                                     getName(), QRVString::fromRealC(message.own, ok, 6)});
    }
  }
  return 0;
}

void QRVDBasicDescrStatsResult::savePartitionXML(QRVUXMLostream &out,
                                                 const QRVDBasicPartition &partition) const {
  const auto startField = [&out](const QRVField &field, const auto &statistics) {
    out.startElem("PartitionFieldStats");
    out.writeAttr("field", field.getName().view());
    qrvWriteAggregateXML(out, statistics);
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
