// What the sections of a ClusteringModel share. QRVDClusteringResultXML.cpp shows the element.
#pragma once

#include "QRVDClusteringResult.h"
#include "QRVDReadXML.h"

// The words by which a document tells how its clustering compares records.
struct QRVDClusteringKind {
  const char *modelClass, *algorithm;
  const char *comparison, *measure;   // of whole records
  const char *forNumbers, *forTexts;  // the compare functions of fields
};
inline constexpr QRVDClusteringKind cvQRVDemographic = {"distributionBased", "Demographic", "similarity",
                                                        "cityBlock",         "gaussSim",    "equal"};
inline constexpr QRVDClusteringKind cvQRVNeural = {"centerBased",      "neuralNetwork", "distance",
                                                   "squaredEuclidean", "absDiff",       "delta"};

// Null for a result that is of neither.
inline const QRVDClusteringKind *qrvClusteringKindOf(QRV_ResultType type) {
  if (qrvIsDemographic(type)) return &cvQRVDemographic;
  return qrvIsNeuralClustering(type) ? &cvQRVNeural : nullptr;
}

inline void qrvWriteQualityXML(QRVUXMLostream &out, double quality) {
  if (quality > 0) out.writeAttr("x-quality", quality);
}

inline void qrvStartExtensionXML(QRVUXMLostream &out, const char *name) {
  out.startElem("Extension");
  out.writeAttr("name", name);
}

// Reads a Matrix element: nothing when it cannot be read or is not square. The order is the number of rows of
// one that does not tell it.
std::optional<QRVDSymmMatrix<double>> qrvReadSimilaritiesXML(const QRVDOMDocument &document,
                                                             const DOM_Element &element, long order);
