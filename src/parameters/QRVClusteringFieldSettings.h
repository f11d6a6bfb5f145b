// What a clustering task says about a field of the training data.
#pragma once

#include "QRVDClusteringResult.h"
#include "QRVMiningParameters.h"

struct QRVClusteringFieldSettings : QRVFieldSettings {
  QRV_FieldUsage usage = QRV_ACTIVE;           // or QRV_SUPPLEMENTARY
  bool usageGiven = false;                     // by the task: an active field stays active then
  std::optional<double> similarityScale = {};  // numbers so far apart are half alike
  const QRVDValueMapping *similarities = {};   // of categories; null: each is like itself only
  QRV_WeightingType valueWeighting = QRV_NO_WEIGHTING;

  bool isSupplementary() const { return usage == QRV_SUPPLEMENTARY; }
};
