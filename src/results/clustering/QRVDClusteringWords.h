// The words by which a PMML document tells how a clustering compares records, for its writer and its reader.
#pragma once

#include "QRVDClusteringResult.h"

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
  return qrvIsDemographic(type) ? &cvQRVDemographic : qrvIsNeuralClustering(type) ? &cvQRVNeural : nullptr;
}

// The compare function of a discrete field that has a matrix of similarities.
inline constexpr const char *cvQRVCompareByTable = "table";

inline constexpr std::pair<QRV_WeightingType, const char *> cvQRVWeightings[] = {
    {QRV_LOG, "info"}, {QRV_PROB, "prob"}, {QRV_COMP_LOG, "compInfo"}, {QRV_COMP_PROB, "compProb"}};
