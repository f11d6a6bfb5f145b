// The settings of a run for a classification tree.
#pragma once

#include "QRVDMMiningSettings.h"

class QRV_EXPORT QRVDMClasSettings : public QRVDMMiningSettings {
  using All = QRVMiningSettings;
  using Clas = QRVClasSettings;
  using Tree = QRVTreeClasSettings;
  static constexpr QRVDMSetting costRate{"costRate", QRV_PERCENT, &All::clasSettings, &Clas::costRate};
  static constexpr QRVDMSetting maxPurity{"maxPurity", QRV_PERCENT, &All::clasSettings,
                                          &Clas::treeClasSettings, &Tree::maxPurity};
  static constexpr QRVDMSetting maxTreeDepth{"maxTreeDepth", QRV_NOT_NEGATIVE, &All::clasSettings,
                                             &Clas::treeClasSettings, &Tree::maxTreeDepth};
  static constexpr QRVDMSetting minRecords{"minRecords", QRV_NOT_NEGATIVE, &All::clasSettings,
                                           &Clas::treeClasSettings, &Tree::minRecords};

public:
  using QRVDMMiningSettings::QRVDMMiningSettings;

  // The field whose values are the classes.
  short setTarget(const Text &field) { return setUsageType(__func__, field, QRVFieldUsageEntry::TARGET); }
  Text getTarget() const { return getUsageType(QRVFieldUsageEntry::TARGET); }

  short setCostRate(std::optional<double> percent) { return set(__func__, costRate, percent); }
  std::optional<double> getCostRate() const { return costRate.in(settings()).get(); }
  // Where the tree stops to grow: at nodes with this share of one class, with fewer records, or this deep.
  short setMaxPurity(std::optional<double> percent) { return set(__func__, maxPurity, percent); }
  std::optional<double> getMaxPurity() const { return maxPurity.in(settings()).get(); }
  short setMaxTreeDepth(std::optional<int32_t> depth) { return set(__func__, maxTreeDepth, depth); }
  std::optional<int32_t> getMaxTreeDepth() const { return maxTreeDepth.in(settings()).get(); }
  short setMinRecords(std::optional<int32_t> records) { return set(__func__, minRecords, records); }
  std::optional<int32_t> getMinRecords() const { return minRecords.in(settings()).get(); }

  // What it costs to predict one class for another: a table, and its columns. There is all of it or none.
  short setCostMat(const Text &table, const Text &actualCol, const Text &predictedCol, const Text &weightCol);
  Text getCostMatTab() const { return getOfCostMat(&QRVDMClasSettings::getCmxTable); }
  Text getCostMatAV() const { return getOfCostMat(&QRVDMClasSettings::getCmxActCol); }
  Text getCostMatPV() const { return getOfCostMat(&QRVDMClasSettings::getCmxPredCol); }
  Text getCostMatWGT() const { return getOfCostMat(&QRVDMClasSettings::getCmxWeightCol); }

private:
  Text getOfCostMat(Text (QRVDMMiningSettings::*column)(const QRVString &) const) const;
};
