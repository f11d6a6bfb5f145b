#include "QRVDStatisticsXML.h"

#include <cmath>

#include "QRVArrayXML.h"

namespace {

void writeCounts(QRVUXMLostream &out, long total, long invalid, long missing) {
  out.startElem("Counts");
  out.writeAttr("totalFreq", total);
  out.writeAttr("invalidFreq", invalid);
  out.writeAttr("missingFreq", missing);
  out.endElem("Counts");
}

}  // namespace

void writeAggregateXML(QRVUXMLostream &out, const QRVDiscreteStatistics &statistics) {
  writeCounts(out, statistics.totalFrequency, statistics.outOfRange, statistics.missing());
}

void writeAggregateXML(QRVUXMLostream &out, const QRVContinuousStatistics &statistics) {
  const long total = statistics.getTotalFrequency();
  writeCounts(out, total, 0, total - statistics.getNbValidValues());
  out.startElem("NumericInfo");
  out.writeAttr("minimum", statistics.getMinimum());
  out.writeAttr("maximum", statistics.getMaximum());
  out.writeAttr("mean", statistics.getMean());
  out.writeAttr("standardDeviation", std::sqrt(statistics.getVariance()));
  out.endElem("NumericInfo");
}

void qrvWriteValuesXML(QRVUXMLostream &out, const QRVDiscreteStatistics &statistics, long nbValues) {
  const long n = std::max(nbValues, static_cast<long>(statistics.frequencies.size()));
  qrvWriteArrayXML(out, n, [&](long index) { return statistics.getFrequency(index); });
}

void qrvWriteValuesXML(QRVUXMLostream &out, const QRVContinuousStatistics &statistics) {
  const auto write = [&](auto values) {
    const long nbBuckets = statistics.getNbBuckets() + 2;  // with the two open ones
    qrvWriteArrayXML(out, nbBuckets, [&](long i) { return i < std::ssize(values) ? values[i] : 0; });
  };
  write(statistics.getFrequencies());
  write(statistics.getValuesSums());
  write(statistics.getSquaresSums());
}
