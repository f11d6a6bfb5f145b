#include "QRVDMClusSettings.h"

// SQL counts the usage types of clustering from 1: active and supplementary.

std::optional<int32_t> QRVDMClusSettings::convertUsageTypeToDTD(int32_t code) const {
  switch (code) {
    case 1:
      return QRVFieldUsageEntry::ACTIVE;
    case 2:
      return QRVFieldUsageEntry::SUPPLEMENTARY;
    default:
      return std::nullopt;
  }
}

int32_t QRVDMClusSettings::convertUsageTypeFromDTD(int32_t type) const {
  return type <= QRVFieldUsageEntry::SUPPLEMENTARY ? type + 1 : -1;
}
