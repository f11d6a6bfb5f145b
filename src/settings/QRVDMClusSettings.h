// The settings of a clustering run.
#pragma once

#include "QRVDMMiningSettings.h"

// Each constant holds a setting's name, its allowed range and the members that lead to its value.
// The setter and the getter both go through that constant, so they reach the same place. The two
// overrides translate the field usage types of clustering for the base class.
class QRV_EXPORT QRVDMClusSettings : public QRVDMMiningSettings {
  using All = QRVMiningSettings;
  using Clus = QRVClusSettings;
  static constexpr QRVDMSetting maxNOClus{"maxNumberOfClusters", QRV_NOT_NEGATIVE, &All::clusSettings,
                                          &Clus::maxNumberOfClusters};
  static constexpr QRVDMSetting simThresh{"similarityThreshold", QRV_FRACTION, &All::clusSettings,
                                          &Clus::demClusSettings, &QRVDemClusSettings::similarityThreshold};

public:
  using QRVDMMiningSettings::QRVDMMiningSettings;

  // With 0 the engine decides.
  short setMaxNOClus(std::optional<int32_t> number) { return set(__func__, maxNOClus, number); }
  std::optional<int32_t> getMaxNOClus() const { return maxNOClus.in(settings()).get(); }
  // How similar records have to be to share a cluster.
  short setSimThresh(std::optional<double> threshold) { return set(__func__, simThresh, threshold); }
  std::optional<double> getSimThresh() const { return simThresh.in(settings()).get(); }

protected:
  std::optional<int32_t> convertUsageTypeToDTD(int32_t code) const override;
  // Any type above SUPPLEMENTARY has no SQL code and gives -1, whereas the opposite direction
  // answers an unknown code with nothing.
  int32_t convertUsageTypeFromDTD(int32_t type) const override;
};
